// Terrain, particles, skid marks and other effects.
#pragma once

#include "foundation/engineerror.h"

class SpecialFX : public GameComponent {
  public:
    void Enter();
    void Setup();
    void Init();
    void Restart();
    void Update();             // main thread, every frame
    void ClearAllParticles();  // after the render device was reset
    void Post();
    void Exit();
};

inline SpecialFX* specialFX = nullptr;
