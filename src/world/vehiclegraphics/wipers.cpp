#include "world/vehiclegraphics/wipers.h"

#include "foundation/text.h"
#include "input/devices/keyboard.h"
#include "input/scancodes.h"
#include "render/textures/texturestage.h"
#include "scene/animation.h"
#include "scene/instance.h"
#include "scene/material.h"
#include "world/vehiclegraphics/vehiclefittings.h"

namespace {

constexpr int wetStage = 1, dropStage = 2;
constexpr uint8_t standing = TextureStage::firstFrame | TextureStage::held;

void PlayFrames(MeshPart& part, int stage, const RainFrames& frames) {
    part.SetStageMode(stage, uint8_t(frames.mode));
    part.SetStageLoopStart(stage, uint8_t(frames.first));
    part.SetStageLoopEnd(stage, uint8_t(frames.last));
    part.ClearStageFlags(stage, standing);
}

}  // namespace

void WiperSlot::Find(const Instance* own, const Instance* cockpit) {
    const auto take = [&](const Mesh& mesh) {
        Animation* animation = mesh.FindAnimation("WIPER.ANM");
        if (animation) animations.push_back(animation);
        return animation != nullptr;
    };
    if (own && !own->meshes.empty()) take(*own->meshes.front());
    if (!cockpit) return;
    for (const auto& mesh : cockpit->meshes)
        if (take(*mesh)) break;
}

void WiperSlot::Update(float frameTime) {
    if (state == wiperOff) speed = 0;
    for (Animation* animation : animations) {
        if (state == wiperOff) {
            if (animation->IsPlaying()) animation->PlayToEnd();
        } else if (speed < rates[state == wiperFast]) {
            animation->flags &= ~Animation::rewindAtEnd;  // it may have been told to stop after this sweep
            if (!animation->IsPlaying()) animation->Start();
            speed += frameTime / 2;
            animation->rate = speed;
        }
    }
}

void RainGlassZone::Find(Instance* owner, const CockpitInfo& info, size_t zone) {
    frames = info.rainFrames;
    textureRates = info.wiperTexRates[zone];
    if (!owner) return;
    for (const auto& mesh : owner->meshes) {
        if (!ContainsNoCase(mesh->name, "rain_plane")) continue;
        mesh->flags |= Mesh::hidden;
        rainPlane = mesh.get();
        for (MeshPart& part : mesh->parts) {
            auto state = std::ranges::find(materials, part.material, &RainMaterialState::material);
            if (state == materials.end()) state = materials.insert(state, {part.material, {}});
            state->parts.push_back(&part);
        }
    }
    SetWiperMode(wiperOff);
    SetRain(none);
}

void RainGlassZone::SetRain(Rain rain) {
    if (!rainPlane) return;
    if (rain == none) {
        rainPlane->flags |= Mesh::hidden;
        restart = true;
        return;
    }
    rainPlane->flags &= ~Mesh::hidden;
    for (const RainMaterialState& state : materials)
        for (MeshPart* part : state.parts) ShowRain(*part, rain);
    restart = false;
}

// Rain begins with one sequence of the drops' frames and goes on with the next sequence.
void RainGlassZone::ShowRain(MeshPart& part, Rain rain) const {
    const size_t beginning = rain == light ? 0 : 2;
    const auto play = [&](size_t stretch) {
        PlayFrames(part, dropStage, frames[stretch]);
        if (wiperMode != wiperOff) return;
        part.SetStageFlags(wetStage, TextureStage::held);
        part.stageFrames[wetStage] = int8_t(stretch + 1);
    };
    if (restart) {
        play(beginning);
        part.stageFrames[dropStage] = int8_t(frames[beginning].first);
    } else if (part.stageFrames[dropStage] == frames[beginning].last - 1) {
        play(beginning + 1);
    } else {
        part.ClearStageFlags(dropStage, standing);
    }
}

void RainGlassZone::SetWiperMode(int mode) {
    constexpr int firstSweepFrame = 6;
    wiperMode = mode;
    for (const RainMaterialState& state : materials) {
        TextureStage* stage = state.material->GetStage(wetStage);
        if (!stage || !TextEqualNoCase(state.material->name, "wiped_zone")) continue;
        if (mode != wiperOff) stage->animationSpeed = textureRates[mode == wiperFast];
        for (MeshPart* part : state.parts) {
            if (mode == wiperOff)
                part->SetStageFlags(wetStage, TextureStage::held);
            else
                PlayFrames(*part, wetStage, {firstSweepFrame, stage->frameCount - 1, TextureStage::loop});
        }
    }
}

void ShowRainAndWipers(VehicleGraphics::Fittings& fittings, float frameTime) {
    for (const uint16_t key : GetFrameTypedKeys()) {
        if (key != (TypedKey::alt | uint16_t(ScanCode::d))) continue;  // a key for makers of vehicles
        fittings.SetRain(RainGlassZone::Rain((fittings.rain + 1) % 3));
    }
    for (RainGlassZone& zone : fittings.rainGlass) zone.SetRain(fittings.rain);
    for (WiperSlot& wiper : fittings.wipers) wiper.Update(frameTime);
}

void VehicleGraphics::SetWiperState(int wiper, int state) {
    if (size_t(wiper) >= fittings->wipers.size() || fittings->wipers[size_t(wiper)].animations.empty())
        return;
    WiperSlot& changed = fittings->wipers[size_t(wiper)];
    if (state < changed.state) changed.speed = 0;  // `Update` only raises the speed, so it begins from 0
    changed.state = state;
    for (RainGlassZone& zone : fittings->rainGlass) zone.SetWiperMode(state);
}

void VehicleGraphics::Fittings::SetRain(RainGlassZone::Rain falling) {
    rain = falling;
    for (RainGlassZone& zone : rainGlass) zone.restart = true;
}
