// Race control: sessions, flags, standings.
#pragma once

#include <cstdint>

#include "foundation/engineerror.h"

class Steward : public GameComponent {
  public:
    void Setup();
    void Init();
    void Restart();
    void UpdateFrame();  // main thread, every frame
    void UpdateStep();   // simulation thread, step A
    void StoreSessionBests();
    void BuildStartingGrid(int32_t session);  // of that session
    void WriteSessionResults();
    void Post();

    int32_t startType = 0;  // 0 standing start, 1 formation lap then standing start, 2 rolling start
};

inline Steward* steward = nullptr;
