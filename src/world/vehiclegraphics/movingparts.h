// The small things that move on a vehicle's model. Each does nothing when the model lacks its instance.
#pragma once

#include <array>
#include <cfloat>
#include <vector>

#include "world/cockpit/cockpitinfo.h"

class Animation;
class Instance;

struct FlapAnimator {
    Instance* instance = nullptr;
    Vec3 restPosition, restAngles;
    CockpitInfo::FlapChange change;
    float current = 0;                       // 0 at rest, 1 changed
    float rateUp = 1e18f, rateDown = 1e18f;  // 1/s

    void Init(Instance* flap, const CockpitInfo::FlapChange& byHowMuch);
    void Step(float target, float frameTime);
};

// The flame at the exhaust: an animated texture that runs once.
struct Backfire {
    Instance* instance = nullptr;
    double start = -FLT_MAX;  // s, as `GetEffectsTime` has it
    float duration = 1;       // s
    int frame = -1;

    void Reset(float framesPerSecond);
    void Update(double time, float framesPerSecond);
};

// A drive chain, by the frames of its texture.
struct Chain {
    Instance* instance = nullptr;
    int frameCount = 1;
    float position = 0;  // frames

    void Update(float speed, float frameTime);
};

// The air over a hot engine, until the speed blows it away.
struct HeatHaze {
    Instance* instance = nullptr;
    float level = 0;  // 0 to 1

    void Update(float heat, float speed, float fadeSpeed, float frameTime);
};

// The helmet leans with the vehicle's accelerations and shakes in the wind.
struct Helmet {
    Instance* instance = nullptr;
    Vec3 restPosition, angles, maxAngles;
    float sidePerRoll = 0, forwardPerPitch = 0;  // m/rad

    void Init(Instance* helmet, const CockpitInfo& info);
    // `acceleration` is in the vehicle's axes.
    void UpdateHeadMotion(const Vec3& acceleration, float speed, float frameTime);
    void PlaceHelmet(const Vec3& newAngles);
};

struct DriverFigure {
    enum Role { steer, shift, reserved2, reserved3, reserved4, roleCount };

    Instance* instance = nullptr;
    std::array<Animation*, roleCount> animations{};

    void FindAnimations();
    void ShowSteering(float steering) const;  // from one lock, -1, to the other, 1
};

// An extra tyre that moves like one of the four.
struct AuxTyre {
    Instance* instance = nullptr;
    size_t wheel = 0;
    Vec3 offset;
};
