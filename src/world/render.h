// Draws the world each frame.
#pragma once

#include "foundation/engineerror.h"

class Render : public GameComponent {
  public:
    void Enter();
    void Setup();
    void Init();
    void Restart();
    void DrawFrame();
    void Update(bool live);    // the updates before drawing; live: the simulation runs
    void RestoreAfterReset();  // after the render device was reset
    void Post();
    void Exit();
    bool drawing = true;  // the drawing switch
};

inline Render* render = nullptr;
