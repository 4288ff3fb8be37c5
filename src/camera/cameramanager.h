// The cameras and the viewed vehicle.
#pragma once

#include "foundation/engineerror.h"

class CameraManager : public GameComponent {
  public:
    void Init();
    void Restart();
    void Update();  // main thread, every frame
    void Post();
};

inline CameraManager* cameraManager = nullptr;
