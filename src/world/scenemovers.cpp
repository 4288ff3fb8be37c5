#include "world/scenemovers.h"

#include "foundation/units.h"
#include "render/textures/texturestage.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "world/weather/weather.h"

namespace {

constexpr std::string_view rotatorPrefix = "ROTATE";

TextureStage* GetFirstStage(const Mesh& mesh) {
    Material* material = mesh.parts.empty() ? nullptr : mesh.parts.front().material;
    return material ? material->GetStage(0) : nullptr;
}

// Takes the next number off a text like "30_P90_D2".
std::optional<float> TakeNumber(std::string_view& text) {
    constexpr std::string_view separators = "_PD";
    text.remove_prefix(std::min(text.find_first_not_of(separators), text.size()));
    if (text.empty()) return std::nullopt;
    const std::string token(text.substr(0, text.find_first_of(separators)));
    text.remove_prefix(token.size());
    const float number = std::strtof(token.c_str(), nullptr);
    return std::isfinite(number) ? number : 0;
}

}  // namespace

void Rotator::ReadName(std::string_view name) {
    name.remove_prefix(name.find(rotatorPrefix) + rotatorPrefix.size());
    if (!name.empty() && name[0] >= 'X' && name[0] <= 'Z') {
        axis = name[0] - 'X';
        name.remove_prefix(1);
    }
    if (name.find('_') == std::string_view::npos) return;
    if (const auto rpm = TakeNumber(name)) speed = *rpm * piF / 30;
    if (const auto degrees = TakeNumber(name); degrees && speed != 0)
        runTime = std::fabs(*degrees * piF / 180 / speed);
    pause = TakeNumber(name).value_or(0);
}

void SceneMovers::SetupRotators(Scene& scene) {
    for (Instance* const instance : scene.ListInstances()) {
        if (!instance->IsMoveable() || instance->name.find(rotatorPrefix) == std::string::npos) continue;
        Rotator& rotator = rotators.emplace_back();
        rotator.instance = instance;
        rotator.ReadName(instance->name);
    }
}

// A turn ends where it should, whatever the frames and pauses in it: boards that turn on and on would else
// soon stand askew.
void SceneMovers::UpdateRotators(double step) {
    for (Rotator& rotator : rotators) {
        const double run = rotator.runTime, period = run + std::max(rotator.pause, 0.0f);
        const double before = rotator.time, now = before + step;
        const double finished = period > 0 ? std::floor(now / period) : 0;
        rotator.time = now - finished * period;
        const double turning = finished * run + std::min(rotator.time, run) - std::min(before, run);
        if (turning == 0) continue;
        Vec3 turn;
        turn[rotator.axis] = float(turning) * rotator.speed;
        rotator.instance->Rotate(turn);
    }
}

void SceneMovers::FindClockHands(Scene& scene) {
    constexpr std::string_view words[] = {"HOUR", "MINUTE", "SECOND"};
    for (int n = 0; n < scene.GetInstanceCount(); ++n) {
        Instance* instance = scene.GetInstance(n);
        for (size_t i = 0; i < hands.size(); ++i) {
            if (instance->name.find(words[i]) == std::string::npos || instance->meshes.empty()) continue;
            if (hands[i].instances.empty()) hands[i].stage = GetFirstStage(*instance->meshes.front());
            hands[i].instances.push_back(instance);
        }
    }
}

float SceneMovers::ClockHands::CountFrames() const {
    return stage ? float(std::max(stage->frameCount, 1)) : 1;
}

void SceneMovers::ClockHands::Show(float fraction) const {
    constexpr float roundingMargin = 0.001f;
    const int frame = int(fraction * CountFrames() + roundingMargin);
    for (const Instance* instance : instances)
        for (const auto& mesh : instance->meshes) {
            if (mesh->parts.empty()) continue;
            mesh->parts.front().SetStageFlags(0, TextureStage::held);
            mesh->SetTextureAnimationFrame(frame, mesh->parts.front().material);
        }
}

void SceneMovers::UpdateClockHands(const ClockTime& time) {
    const auto& [hours, minutes, seconds] = hands;
    const float ofHour = time.minutes / minutes.CountFrames();
    hours.Show((std::fmod(time.hours, 12.f) + std::min(ofHour, 0.99f)) / hours.CountFrames());
    minutes.Show(ofHour);
    seconds.Show(time.seconds / seconds.CountFrames());
}
