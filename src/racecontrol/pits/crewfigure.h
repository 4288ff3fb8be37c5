// An animated person or prop in the pits. Only the main thread may use it; other threads may set when its
// tracks play.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "foundation/vector.h"

class Animation;
class Instance;
class Scene;

// A stretch of one animation, and when it plays.
struct AnimationTrack {
    static constexpr int32_t noCue = 24;

    float start = 0, end = 0;            // when it plays, in s of the figure's time
    float from = 0, to = 0;              // the stretch, in s of the animation's time
    std::vector<Animation*> animations;  // one for each mesh
    int32_t cue = noCue;

    void StartAt(float time) { start = time, end = time + (to - from); }
};

class Figure {
  public:
    Instance* instance = nullptr;  // none when it could not be loaded
    std::vector<AnimationTrack> tracks;
    Vec3 position, angles;

    // `Load` and `AddTrack` tell in the trace log why they fail.
    bool Load(Scene& scene, std::string_view name, std::string_view meshFile, bool castsShadow);
    AnimationTrack* AddTrack(std::string_view animationFile);

    void ApplyPose();
    void SetShown(bool on);
    void Evaluate(float time);
    void ForgetTime() { lastTrack = nullptr; }  // the next `Evaluate` poses the figure anew

  private:
    const AnimationTrack* lastTrack = nullptr;
    float lastTime = -1;  // s of the animation of `lastTrack`
};

void MakeShadowCaster(Instance& instance);
