// The lights of a dashboard: shift lights by the revs, and lamps for flags, fuel, pit limiter and the like.
#include "foundation/text.h"
#include "hud/layout/hudlayout.h"
#include "hud/readouts/lampsandgauges.h"
#include "scene/instance.h"
#include "scene/material.h"
#include "scene/mesh.h"
#include "world/cockpit/cockpitdisplay.h"

namespace {

// Gives true only while the lamp is on and the blink is in its lit phase.
bool Blinks(int32_t lamp) { return IsLampOn(lamp) && IsBlinkOn(); }

// A row's place is its lamp's number: the third row is bit 2 of GetStatusLightPattern, and
// SetUpLights lists the materials in the same order.
constexpr struct {
    const char* material;
    bool (*isLit)();
} statusLightKinds[] = {
    {"LEDSL", [] { return Blinks(LampKind::SpeedLimiterEngaged); }},
    {"LEDPSY", IsVehicleStatusActive},
    {"LEDPSR", [] { return false; }},  // this lamp is never lit
    {"LEDLF", [] { return Blinks(LampKind::LowFuel); }},
    {"LEDFR",
     [] {
         // The black flag comes first and blinks; without it, a drive-through or stop-and-go
         // lights the lamp steadily.
         if (IsLampOn(LampKind::BlackFlagActive)) return IsBlinkOn();
         return IsLampOn(LampKind::DriveThruActive) || IsLampOn(LampKind::StopGoActive);
     }},
    {"LEDFY", [] { return IsLampOn(LampKind::YellowFlagActive); }},
    {"LEDFB", [] { return IsLampOn(LampKind::BlueFlagActive); }},
    {"LEDRFS", [] { return IsLampOn(LampKind::RearFlapStatus); }},
};

uint32_t GetStatusLightPattern() {
    uint32_t pattern = 0;
    for (int bit = 0; const auto& kind : statusLightKinds) pattern |= uint32_t(kind.isLit()) << bit++;
    return pattern;
}

Material* FindMaterial(std::string_view name, const Instance& body) {
    return GetMaterialLibrary().FindMaterial(name, &body, true);
}

// A slot's index is its bit in the shift light mask, so a material that is not found leaves a null
// in place and the rest keep their numbers.
std::vector<const Material*> FindRpmMaterials(const std::string& prefix, const Instance& body) {
    constexpr const char* lastFour[] = {"LED165", "LED170", "LED175", "LED182"};
    std::vector<const Material*> materials(32);
    for (size_t i = 0; i < materials.size(); ++i) {
        if (!prefix.empty()) materials[i] = FindMaterial(prefix + FormatText("%02d", int(i)), body);
        // The fallback names serve only slots 28 to 31: slot 28 gives k = 0, "LED165". For lower
        // slots the unsigned sum wraps to a huge number and fails the test.
        if (const size_t k = i + std::size(lastFour) - materials.size();
            !materials[i] && k < std::size(lastFour))
            materials[i] = FindMaterial(lastFour[k], body);
    }
    return materials;
}

}  // namespace

void CockpitDisplay::SetUpLights(const CockpitInfo& info, Instance& body) {
    FindLights(body, FindRpmMaterials(info.rpmLights, body), rpmLights);
    Materials materials;
    for (const auto& kind : statusLightKinds) materials.push_back(FindMaterial(kind.material, body));
    FindLights(body, materials, statusLights);
}

// Searches the whole tree below the instance. The list may hold nulls, so without the check of
// `part.material` a part that has no material would match one.
void CockpitDisplay::FindLights(Instance& instance, const Materials& materials, std::vector<Light>& lights) {
    for (const auto& mesh : instance.meshes)
        for (const MeshPart& part : mesh->parts)
            if (const auto found = std::ranges::find(materials, part.material);
                part.material && found != materials.end())
                lights.push_back({mesh.get(), part.material, int(found - materials.begin())});
    for (const auto& child : instance.children) FindLights(*child, materials, lights);
}

// A group that is not wanted gets pattern 0, which puts its lights at frame 0 instead of leaving
// them as they were.
void CockpitDisplay::UpdateLights(bool withStatus, bool withRevs) const {
    SwitchLights(statusLights, withStatus ? GetStatusLightPattern() : 0);
    SwitchLights(rpmLights, withRevs ? GetShiftLightMask() : 0);
}

void CockpitDisplay::SwitchLights(const std::vector<Light>& lights, uint32_t pattern) {
    // The shift binds before the `&`: with pattern 0b1010, light 3 gets frame 1 and light 2 frame
    // 0.
    for (const auto& [mesh, material, number] : lights)
        mesh->SetTextureAnimationFrame(pattern >> number & 1, material);
}
