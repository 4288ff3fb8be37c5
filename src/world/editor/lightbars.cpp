/*
 * Builds two tool bars with which the lamps, wipers and rain of the viewed car can be adjusted
 * while it is shown. Tables of numbers and a few single entries are bound to getter and setter
 * functions, and each binding looks up its object at the moment of use. No pointer to a car is
 * therefore kept between calls, and the bars can stay open while the view changes. The bars
 * themselves are found again by name when they are closed or asked about.
 */
#include "world/editor/lightbars.h"

#include <numbers>

#include "foundation/text.h"
#include "game/dynman.h"
#include "game/vehicleslot.h"
#include "scene/scene.h"
#include "vehicle/vehicle.h"
#include "world/editor/weatherbars.h"
#include "world/vehiclegraphics/vehiclefittings.h"

using platform::BarColor;
using platform::BarDirection;
using platform::BarVariable;
using platform::ToolBar;

namespace {

constexpr const char *headlightsBar = "Headlights", *wipersBar = "Wipers";
constexpr int width = 200, height = 150;

// Makes an entry that looks for its object each time it is read or changed: the view goes from car to car,
// and cars go with their session.
template <class Value, class Owner>
BarVariable Bind(Owner* (*find)(), Value (*get)(const Owner&), void (*set)(Owner&, const Value&)) {
    // Without an object an entry reads as `Value()`, so 0 for a number, and a change is dropped.
    // The lambdas copy three plain function pointers, so nothing here can outlive what it refers
    // to.
    return BarVariable::With<Value>([=] { return find() ? get(*find()) : Value(); },
                                    [=](const Value& value) {
                                        if (Owner* const owner = find()) set(*owner, value);
                                    });
}

VehicleSlot* FindSlot() { return dynMan->GetViewedSlot(); }
// Null without a viewed car, and also when the car's graphics hold no fittings; each user has to
// check. A slot that is found must have a vehicle with graphics.
VehicleGraphics::Fittings* FindFittings() {
    return FindSlot() ? FindSlot()->vehicle->graphics->fittings.get() : nullptr;
}

// --- head lights ----------------------------------------------------------------------------------

Projector* FindBeam() { return FindFittings() ? FindFittings()->lights.beam : nullptr; }
// The side is a template argument because Bind takes a plain function without parameters: each
// side becomes a function of its own.
template <size_t side>
Light* FindLight() {
    return FindFittings() ? FindFittings()->lights.headLights[side] : nullptr;
}

// One line of a lamp's table. `set` takes its number by reference only to match the type that Bind
// expects, and `limits` is passed on as text to the bar's definition.
template <class Owner>
struct LampNumber {
    const char* name;
    float (*get)(const Owner&);
    void (*set)(Owner&, const float&);
    const char* limits;
};

// Apart from the intensity, which is a bare field, changes go through the projector's setters.
// Reading asks the projector itself, so the bar shows what the setter has made of a number, not
// what was typed.
constexpr LampNumber<Projector> beamNumbers[] = {
    {"Intensity", [](const Projector& p) { return p.intensity; },
     [](Projector& p, const float& value) { p.intensity = value; }, "min=0 max=100 step=0.05"},
    {"Radius", [](const Projector& p) { return p.radius; },
     [](Projector& p, const float& value) { p.SetRadius(value); }, "min=0.01 max=1000 step=0.1"},
    {"Offset", [](const Projector& p) { return p.offset; },
     [](Projector& p, const float& value) { p.SetOffset(value); }, "min=0 max=1000 step=0.1"},
    {"Near", [](const Projector& p) { return p.GetNear(); },
     [](Projector& p, const float& value) { p.SetNear(value); }, "min=0.01 max=1000 step=0.1"},
    {"Far", [](const Projector& p) { return p.view->farClip; },
     [](Projector& p, const float& value) { p.SetFar(value); }, "min=1 max=1000 step=1"},
};

// Degrees in a radian, about 57.3: multiply to show an angle, divide to store it.
constexpr float degrees = 180 / std::numbers::pi_v<float>;

// The light keeps its angles in radians while the bar and its limits are in degrees: 90 entered as
// the cone is stored as about 1.571 and read back as 90. The intensity is that of the diffuse
// colour alone.
constexpr LampNumber<Light> headLightNumbers[] = {
    {"Intensity", [](const Light& light) { return light.GetIntensity(ColorKind::diffuse); },
     [](Light& light, const float& value) { light.SetIntensity(ColorKind::diffuse, value); },
     "min=0 max=100 step=0.05"},
    {"Range", [](const Light& light) { return light.outerRange; },
     [](Light& light, const float& value) { light.SetOuterRange(value); }, "min=0 max=1000 step=0.5"},
    {"Hotspot", [](const Light& light) { return light.hotspotAngle * degrees; },
     [](Light& light, const float& value) { light.SetHotspot(value / degrees); }, "min=0 max=170 step=0.5"},
    {"Cone", [](const Light& light) { return light.coneAngle * degrees; },
     [](Light& light, const float& value) { light.SetConeAngle(value / degrees); }, "min=0 max=170 step=0.5"},
    {"Falloff", [](const Light& light) { return light.falloff; },
     [](Light& light, const float& value) { light.SetFalloff(value); }, "min=0 max=10 step=0.05"},
};

BarDirection ToBar(const Vec3& direction) { return {direction.x, direction.y, direction.z}; }
Vec3 FromBar(const BarDirection& direction) { return Vec3(Vec3d(direction.x, direction.y, direction.z)); }

// The group is part of the entry's name because labels recur: "Left Light Cone" and "Right Light
// Cone" are separate entries, though both are labelled "Cone" within their groups.
void AddEntry(ToolBar& bar, const std::string& group, const char* label, const BarVariable& variable,
              const char* limits = "") {
    bar.AddVariable(group + " " + label, variable,
                    FormatText("group='%s' label='%s' %s", group.c_str(), label, limits));
}

void AddBeam(ToolBar& bar) {
    constexpr const char* group = "Beam";
    // `Owner` is deduced from the function pointers in the table. The direction below uses
    // lambdas, from which it cannot be deduced, so both types are written out there.
    for (const auto& [name, get, set, limits] : beamNumbers)
        AddEntry(bar, group, name, Bind<float>(FindBeam, get, set), limits);
    AddEntry(bar, group, "Direction",
             Bind<BarDirection, Projector>(
                 FindBeam, [](const Projector& p) { return ToBar(p.localDirection); },
                 [](Projector& p, const BarDirection& value) { p.SetDirection(FromBar(value), 0); }));
}

// Both head lights share one table; only `find` tells them apart, and `group` keeps their entries'
// names distinct.
void AddLight(ToolBar& bar, const char* group, Light* (*find)()) {
    for (const auto& [name, get, set, limits] : headLightNumbers)
        AddEntry(bar, group, name, Bind<float>(find, get, set), limits);
    AddEntry(bar, group, "Color",
             Bind<BarColor, Light>(
                 find,
                 [](const Light& light) {
                     // The colour kinds count from 1 and the array from 0, hence the minus one.
                     // The setter takes the kind itself.
                     const Vec3& color = light.colors[ColorKind::diffuse - 1].color;
                     return BarColor{color.x, color.y, color.z};
                 },
                 [](Light& light, const BarColor& value) {
                     light.SetColor(ColorKind::diffuse, {value.r, value.g, value.b});
                 }));
    AddEntry(bar, group, "Direction",
             Bind<BarDirection, Light>(
                 find, [](const Light& light) { return ToBar(light.localDirection); },
                 [](Light& light, const BarDirection& value) { light.SetDirection(FromBar(value)); }));
}

// --- wipers and rain ------------------------------------------------------------------------------

BarVariable BindRate(float& (*locate)(VehicleGraphics::Fittings&, size_t), size_t n) {
    // `locate` returns a reference into the fittings, so the same function serves to read and to
    // write. Without fittings the rate reads as 0.
    return BarVariable::With<float>([=] { return FindFittings() ? locate(*FindFittings(), n) : 0; },
                                    [=](float rate) {
                                        VehicleGraphics::Fittings* const fittings = FindFittings();
                                        if (!fittings) return;
                                        locate(*fittings, n) = rate;
                                        // Whichever rate was changed, all wipers have their speed
                                        // set to 0 and all panes are given the current wiper state
                                        // again, so wipers and glass are handled together.
                                        for (WiperSlot& wiper : fittings->wipers) wiper.speed = 0;
                                        // The slot needs no check of its own here, since the
                                        // fittings were found through it.
                                        for (RainGlassZone& zone : fittings->rainGlass)
                                            zone.SetWiperMode(FindSlot()->wiperState);
                                    });
}

void AddSwitches(ToolBar& bar) {
    // The choices are defined before the entries that use them, and `From` finds them by this
    // name, so both spellings must agree.
    platform::DefineBarChoices("Wiper States",
                               {{wiperOff, "Off"}, {wiperNormal, "Normal"}, {wiperFast, "Fast"}});
    platform::DefineBarChoices(
        "Glass Rain",
        {{RainGlassZone::none, "None"}, {RainGlassZone::light, "Light"}, {RainGlassZone::heavy, "Heavy"}});
    bar.AddVariable("Wipers", Bind<int32_t, VehicleSlot>(
                                  FindSlot, [](const VehicleSlot& slot) { return int32_t(slot.wiperState); },
                                  [](VehicleSlot& slot, const int32_t& state) {
                                      // The state changes under the vehicle's lock, so code that
                                      // holds the lock sees one state throughout.
                                      const std::lock_guard lock(slot.vehicle->frameStateLock);
                                      slot.wiperState = state;
                                  })
                                  .From("Wiper States"));
    bar.AddVariable(
        "Rain on Glass",
        Bind<int32_t, VehicleGraphics::Fittings>(
            FindFittings, [](const auto& fittings) { return int32_t(fittings.rain); },
            [](auto& fittings, const int32_t& rain) { fittings.SetRain(RainGlassZone::Rain(rain)); })
            .From("Glass Rain"));
}

void AddRates(ToolBar& bar) {
    // `-> float&` is needed: without it the lambda would return a copy, and BindRate could not
    // write to the rate. Neither lambda captures anything, which lets it become a function
    // pointer.
    const auto wiper = [](VehicleGraphics::Fittings& fittings, size_t n) -> float& {
        return fittings.wipers[n / 2].rates[n % 2];
    };
    const auto glass = [](VehicleGraphics::Fittings& fittings, size_t n) -> float& {
        return fittings.rainGlass[n / 2].textureRates[n % 2];
    };
    constexpr const char *speeds[] = {"Normal", "Fast"}, *panes[] = {"Cockpit", "Body"};
    constexpr const char* limits = "min=0 max=20 step=0.05";
    // Four wipers with two speeds each: n = 5 is `wipers[2].rates[1]`, labelled "3 Fast", since
    // the labels count from 1.
    for (size_t n = 0; n < 8; ++n)
        AddEntry(bar, "Wiper Rates", FormatText("%zu %s", n / 2 + 1, speeds[n % 2]).c_str(),
                 BindRate(wiper, n), limits);
    // Two panes with two speeds each: n = 2 is `rainGlass[1].textureRates[0]`, labelled "Body
    // Normal".
    for (size_t n = 0; n < 4; ++n)
        AddEntry(bar, "Glass Rates", FormatText("%s %s", panes[n / 2], speeds[n % 2]).c_str(),
                 BindRate(glass, n), limits);
}

}  // namespace

// Does not look whether the bars exist already; AreLightBarsOpen tells that. No car is needed,
// because the entries look for one only when used.
void OpenLightBars() {
    ToolBar& lights = NewPlacedBar(headlightsBar, width, height, "label='Headlights' fontsize=2");
    AddBeam(lights);
    AddLight(lights, "Left Light", FindLight<0>);
    AddLight(lights, "Right Light", FindLight<1>);
    ToolBar& wipers = NewPlacedBar(wipersBar, width, height, "label='Wipers' fontsize=2");
    AddSwitches(wipers);
    AddRates(wipers);
}

void CloseLightBars() {
    for (const char* name : {headlightsBar, wipersBar}) platform::DeleteToolBar(name);
}

// One remaining bar is enough to count as open.
bool AreLightBarsOpen() { return platform::FindToolBar(headlightsBar) || platform::FindToolBar(wipersBar); }
