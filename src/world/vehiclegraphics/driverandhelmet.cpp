// The driver as he is seen in his car: his arms steer, and his helmet leans and shakes.
#include <algorithm>

#include "foundation/random.h"
#include "scene/animation.h"
#include "scene/instance.h"
#include "world/vehiclegraphics/movingparts.h"

void Helmet::Init(Instance* helmet, const CockpitInfo& info) {
    instance = helmet;
    if (helmet) restPosition = helmet->GetPosition();
    maxAngles = info.headMaxAngles;
    sidePerRoll = maxAngles.z > 0 ? -info.headMaxPosition.x / maxAngles.z : 0;
    forwardPerPitch = maxAngles.x > 0 ? info.headMaxPosition.z / maxAngles.x : 0;
    PlaceHelmet({});
}

void Helmet::UpdateHeadMotion(const Vec3& acceleration, float speed, float frameTime) {
    constexpr float pitchPerAcceleration = -0.01f, rollPerAcceleration = -0.03f;  // rad s2/m
    constexpr float buffeting = 3.156167e-5f;                                     // s2/m2
    const auto limit = [](float angle, float most) { return std::max(-most, std::min(most, angle)); };
    const float share = std::min(0.1f, frameTime) * 8;
    const float shake = maxAngles.z * speed * speed * buffeting * (RunTimeRandom() % 2 == 0 ? 1.f : -1.f);
    const float pitch = limit(acceleration.z * pitchPerAcceleration, maxAngles.x);
    const float roll = limit(shake + acceleration.x * rollPerAcceleration, maxAngles.z) + shake;
    PlaceHelmet({limit(angles.x + (pitch - angles.x) * share, maxAngles.x), angles.y,
                 limit(angles.z + (roll - angles.z) * share, maxAngles.z)});
}

void Helmet::PlaceHelmet(const Vec3& newAngles) {
    angles = newAngles;
    const Vec3 lean(sidePerRoll * angles.z, 0, forwardPerPitch * angles.x);
    if (instance) instance->SetPositionAndOrientation(restPosition + lean, angles);
}

void DriverFigure::FindAnimations() {
    constexpr std::string_view roleNames[roleCount] = {"STEER", "SHIFT", "RESV2", "RESV3", "RESV4"};
    for (const auto& mesh : instance->meshes) {
        if (!mesh->skeleton) continue;
        for (const auto& animation : mesh->skeleton->animations) {
            const auto role = std::ranges::find_if(roleNames, [&](std::string_view name) {
                return animation->file->name.find(name) != std::string::npos;
            });
            if (role != std::end(roleNames)) animations[size_t(role - roleNames)] = animation.get();
        }
    }
}

void DriverFigure::ShowSteering(float steering) const {
    Animation* const animation = animations[steer];
    if (!animation) return;
    // After its last key the animation runs back to the first one, which would take the arms to the other
    // lock.
    const float lastKey = animation->GetLength() - animation->file->frameTime;
    const float share = (std::clamp(steering, -1.f, 1.f) + 1) / 2;
    animation->SetTime(std::min(share * animation->GetLength(), lastKey));
}
