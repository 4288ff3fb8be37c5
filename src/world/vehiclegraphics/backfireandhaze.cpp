// The flame at the exhaust, and the air that shimmers over a hot engine.
#include <algorithm>

#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "scene/instance.h"
#include "scene/material.h"
#include "scene/mesh.h"
#include "vehicle/vehicle.h"
#include "world/effects/effectsclock.h"
#include "world/vehiclegraphics/movingparts.h"
#include "world/vehiclegraphics/vehiclefittings.h"

void Backfire::Reset(float framesPerSecond) {
    constexpr float mostFrames = 32;
    start = -FLT_MAX;
    frame = -1;
    duration = mostFrames / std::max(1.f, framesPerSecond);
}

void Backfire::Update(double time, float framesPerSecond) {
    if (!instance) return;
    const double age = time - start;
    const int wanted = age > 0 && age < duration ? RoundFloatToInt(float(age) * framesPerSecond + 0.5f) : 0;
    if (std::exchange(frame, wanted) == wanted) return;
    instance->SetTextureAnimationFrame(0);
    const bool burntOut = instance->SetTextureAnimationFrame(frame) != 0;
    if (burntOut) instance->SetVisibility(0, 0, true);
}

void HeatHaze::Update(float heat, float speed, float fadeSpeed, float frameTime) {
    constexpr float followRate = 5, faintest = 0.05f;
    if (!instance) return;
    const float target = heat * fadeSpeed * fadeSpeed / (speed * speed + fadeSpeed * fadeSpeed + 0.001f);
    level = std::clamp(level + std::fabs(frameTime) * (target - level) * followRate, 0.f, 1.f);
    const bool seen = level > faintest;
    instance->SetVisibility(seen, seen, true);
    if (!seen) return;
    for (const auto& mesh : instance->meshes)
        for (const MeshPart& part : mesh->parts)
            part.material->SetAlpha(ColorKind::ambient, int(level * 255));
}

void ShowEngine(VehicleGraphics& graphics, float frameTime) {
    VehicleGraphics::Fittings& fittings = *graphics.fittings;
    fittings.backfire.Update(GetEffectsTime(), playerFile->backfireAnimSpeed);
    fittings.chain.Update(fittings.chainSpeed, frameTime);
    const float revLimit = graphics.slot->vehicle->revLimit;
    const float heat = revLimit > 0 ? graphics.engineSpeed / revLimit * fittings.throttle : 0;
    fittings.heatHaze.Update(heat, graphics.velocity.Length(), playerFile->heatFXFadeSpeed, frameTime);
    // The haze is left out together with a vehicle that is not drawn.
    if (Instance* haze = fittings.heatHaze.instance; haze && !graphics.body.instance->IsRendered())
        haze->SetVisibility(0, 0, true);
}

void VehicleGraphics::StartBackfire() {
    Backfire& backfire = fittings->backfire;
    backfire.start = GetEffectsTime();
    if (backfire.instance && backfire.start > 0 && body.instance->IsRendered()) backfire.instance->Show();
}
