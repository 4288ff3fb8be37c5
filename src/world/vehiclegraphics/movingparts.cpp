/*
 * Moves the small parts of a vehicle's model from a few numbers per frame: target, speed, heat,
 * acceleration or steering. Each struct keeps its own state between calls, such as a flap's
 * position or the helmet's angles, and steps it by the frame time before passing it to its
 * instance. Flaps and helmet must go through Init first, because their poses are offsets from the
 * rest pose read there.
 */
#include "world/vehiclegraphics/movingparts.h"

#include <algorithm>

#include "foundation/random.h"
#include "scene/animation.h"
#include "scene/instance.h"
#include "scene/material.h"

void FlapAnimator::Init(Instance* flap, const CockpitInfo::FlapChange& byHowMuch) {
    instance = flap;
    change = byHowMuch;
    if (flap) restPosition = flap->GetPosition(), restAngles = flap->GetOrientation();
}

void FlapAnimator::Step(float target, float frameTime) {
    if (current == target) return;
    // Clamping to the target prevents overshoot: from 0.2 towards 1 at a rate of 2 and 0.1 s, the
    // flap gets to 0.4. The huge default rates make it jump there in one ordinary frame.
    current = target > current ? std::min(current + frameTime * rateUp, target)
                               : std::max(current - frameTime * rateDown, target);
    if (instance)
        instance->SetPositionAndOrientation(restPosition + change.position * current,
                                            restAngles + change.angles * current);
}

void Backfire::Reset(float framesPerSecond) {
    constexpr float mostFrames = 32;
    // So far in the past that no flame is burning. The frame of -1 differs from any that Update
    // can want, so the next Update is sure to set the texture.
    start = -FLT_MAX;
    frame = -1;
    duration = mostFrames / std::max(1.f, framesPerSecond);
}

void Backfire::Update(double time, float framesPerSecond) {
    if (!instance) return;
    const double age = time - start;
    // Frame 0 stands for no flame, and the added half makes a burning one start at 1: an age of
    // 0.12 s at 20 frames per second gives 2.9, so frame 3.
    const int wanted = age > 0 && age < duration ? RoundFloatToInt(float(age) * framesPerSecond + 0.5f) : 0;
    if (std::exchange(frame, wanted) == wanted) return;
    instance->SetTextureAnimationFrame(0);
    const bool burntOut = instance->SetTextureAnimationFrame(frame) != 0;
    if (burntOut) instance->SetVisibility(0, 0, true);
}

void Chain::Update(float speed, float frameTime) {
    if (!instance) return;
    position = std::fmod(position - frameTime * speed * 10, float(frameCount));
    // fmod keeps the sign of its first operand: with 8 frames, -3 stays -3 and becomes 5 here.
    if (position < 0) position += float(frameCount);
    // A NaN would otherwise carry over into every later frame.
    if (!std::isfinite(position)) position = 0;
    instance->SetTextureAnimationFrame(RoundFloatToInt(position));
}

void HeatHaze::Update(float heat, float speed, float fadeSpeed, float frameTime) {
    constexpr float followRate = 5, faintest = 0.05f;
    if (!instance) return;
    // At rest the target is nearly the heat itself, at fadeSpeed half of it. The small constant
    // prevents 0 / 0 when both speeds are 0.
    const float target = heat * fadeSpeed * fadeSpeed / (speed * speed + fadeSpeed * fadeSpeed + 0.001f);
    level = std::clamp(level + std::fabs(frameTime) * (target - level) * followRate, 0.f, 1.f);
    const bool seen = level > faintest;
    instance->SetVisibility(seen, seen, true);
    if (!seen) return;
    for (const auto& mesh : instance->meshes)
        for (const MeshPart& part : mesh->parts)
            part.material->SetAlpha(ColorKind::ambient, int(level * 255));
}

void Helmet::Init(Instance* helmet, const CockpitInfo& info) {
    instance = helmet;
    if (helmet) restPosition = helmet->GetPosition();
    maxAngles = info.headMaxAngles;
    // Metres of lean per radian, chosen so that the greatest angle brings the greatest
    // displacement. A maximum of 0 gives no lean instead of a division by zero.
    sidePerRoll = maxAngles.z > 0 ? -info.headMaxPosition.x / maxAngles.z : 0;
    forwardPerPitch = maxAngles.x > 0 ? info.headMaxPosition.z / maxAngles.x : 0;
    PlaceHelmet({});
}

void Helmet::UpdateHeadMotion(const Vec3& acceleration, float speed, float frameTime) {
    constexpr float pitchPerAcceleration = -0.01f, rollPerAcceleration = -0.03f;  // rad s2/m
    constexpr float buffeting = 3.156167e-5f;                                     // s2/m2
    const auto limit = [](float angle, float most) { return std::max(-most, std::min(most, angle)); };
    // The cap on the frame time keeps the share at 0.8 or less, so a long frame cannot carry the
    // head past its target.
    const float share = std::min(0.1f, frameTime) * 8;
    const float shake = maxAngles.z * speed * speed * buffeting * (RunTimeRandom() % 2 == 0 ? 1.f : -1.f);
    const float pitch = limit(acceleration.z * pitchPerAcceleration, maxAngles.x);
    // The shake is added again after the limit, so the target may exceed the maximum; the limit in
    // the next statement still holds the resulting angle.
    const float roll = limit(shake + acceleration.x * rollPerAcceleration, maxAngles.z) + shake;
    PlaceHelmet({limit(angles.x + (pitch - angles.x) * share, maxAngles.x), angles.y,
                 limit(angles.z + (roll - angles.z) * share, maxAngles.z)});
}

void Helmet::PlaceHelmet(const Vec3& newAngles) {
    // Kept even without an instance, since the next head motion starts from these angles.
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
            // A later animation with the same role replaces an earlier one.
            if (role != std::end(roleNames)) animations[size_t(role - roleNames)] = animation.get();
        }
    }
}

void DriverFigure::ShowSteering(float steering) const {
    Animation* const animation = animations[steer];
    if (!animation) return;
    // From the last key the way leads back to the first, and the arms to the other lock.
    const float lastKey = animation->GetLength() - animation->file->frameTime;
    // Maps -1 to 1 onto 0 to 1. With a length of 2 s and a frame time of 0.1 s, straight ahead is
    // 1 s, and full lock is held at 1.9 s.
    const float share = (std::clamp(steering, -1.f, 1.f) + 1) / 2;
    animation->SetTime(std::min(share * animation->GetLength(), lastKey));
}
