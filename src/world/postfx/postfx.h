// What happens to the picture after the scene is drawn: exposure, glow and smoothed edges.
#pragma once

#include <vector>

#include "foundation/masmanager.h"

class Scene;

class PostFX {
  public:
    void Init(Scene* scene, bool usePostFX, bool useHDR, const std::vector<FoundFile>& profiles);
    void Restart();
    void Update(double step);  // s
    void ResetHistory();
    void Release();

    bool enabled = false;
    void* window = nullptr;
};
