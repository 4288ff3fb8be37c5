// Finds which collision objects may touch each other.
#pragma once

#include "foundation/engineerror.h"

class SearchGrid : public GameComponent {
  public:
    void Init();
    void Post();
};

inline SearchGrid* searchGrid = nullptr;
