// Switches a track's lamps, lightning and night scenery.
#include "world/weather/nightlights.h"

#include "foundation/text.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "world/sky/weathergfx.h"
#include "world/weather/namedlights.h"

namespace {

// `lampDelays`: s until a lamp begins to switch. `flickers`: s from then until a lamp that comes on goes on,
// off, on, off, and on for good.
constexpr double lampDelays[] = {2.3, 1.3, 4.4, 0.8, 2.6, 4.0, 2.0, 0};
constexpr std::array<double, 5> flickers[] = {
    {0, 0.05, 0.35, 0.5, 0.65}, {0, 0.15, 0.3, 0.5, 0.55}, {0, 0.1, 0.4, 0.5, 0.6}};

struct LampState {
    bool on, settled;
};

LampState GetLampState(size_t lamp, bool comingOn, double elapsed) {
    const double since = elapsed - lampDelays[lamp % std::size(lampDelays)];
    if (!comingOn) return {since <= 0, since > 0};
    const auto& changes = flickers[lamp % std::size(flickers)];
    const auto passed = size_t(std::ranges::count_if(changes, [&](double change) { return since > change; }));
    return {passed % 2 == 1, passed == changes.size()};
}

// With a drawn sky, the scene's first light may be the moon's. So the sky is asked where the sun is.
bool IsSunDown(const WeatherGfx& gfx) {
    if (gfx.sky) return !gfx.IsSunUp();
    const Light* sun = gfx.scene.GetSun();
    return sun && sun->GetDirection().y >= 0;
}

}  // namespace

void NightLights::Update(Scene& scene, bool dark, double time) {
    if (on == dark) {
        changeTime = time;
        return;
    }
    size_t lamp = 0;
    bool settled = true;
    ForEachLight(scene, "NIGHTLIGHT", [&](Light& light) {
        const LampState state = GetLampState(lamp++, dark, std::fabs(time - changeTime));
        settled = settled && state.settled;
        if (on && light.IsActive() == state.on) return;
        light.SetActive(state.on);
        if (Instance* glow = scene.FindInstance(light.name + "GLOW"))
            glow->SetVisibility(state.on, state.on, true);
    });
    if (settled) on = dark;
}

void DayNightSwitch::Restart(const WeatherGfx& gfx) {
    night = IsSunDown(gfx);
    materials = GetMaterialLibrary().Count();
    Apply();
}

void DayNightSwitch::Update(const WeatherGfx& gfx) {
    if (IsSunDown(gfx) != night || GetMaterialLibrary().Count() != materials) Restart(gfx);
}

// The materials are looked up anew each time: those of a car go when it leaves.
void DayNightSwitch::Apply() const {
    constexpr uint32_t dayGroup = 0x200, nightGroup = 0x400;
    SetVisGroups(dayGroup, !night);
    SetVisGroups(nightGroup, night);
    for (const auto& material : GetMaterialLibrary().materials)
        if (ContainsNoCase(material->name, "NIGHT_"))
            material->SetColor(ColorKind::emissive, night ? 0xFFFFFF : 0);
}
