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
};

inline Steward* steward = nullptr;
