/*
 * Finds a vehicle's lamps in the scene by name and keeps their textures, lights and projector in
 * step with the vehicle's switches. Find comes first, since it fills the pointers that the other
 * methods test for null. Update compares each switch with the value applied last and touches the
 * scene only where they differ. SwitchOff clears some of those stored values, so that the next
 * Update applies them afresh. Tail and brake lights may be the same objects, which is why their
 * setters look at both switches.
 */
#include "world/vehiclegraphics/vehiclelights.h"

#include "foundation/random.h"
#include "scene/scene.h"

namespace {

// An empty optional differs from both true and false, so the first call after a reset reports a
// change even when false is wanted.
bool TakeChange(std::optional<bool>& applied, bool wanted) {
    return std::exchange(applied, wanted) != wanted;
}

void SetLight(Light* light, bool on, float intensity) {
    if (!light) return;
    light->SetActive(on);
    light->SetIntensity(ColorKind::diffuse, intensity);
}

}  // namespace

void VehicleLights::LampPair::ShowFrame(int frame) const {
    for (Mesh* glow : glows)
        if (glow) glow->SetTextureAnimationFrame(frame);
}

void VehicleLights::Find(Scene& scene, const Instance& body) {
    const auto findPair = [&](const char* driver, const char* passenger, const char* driverGlow,
                              const char* passengerGlow) {
        const Instance *first = scene.FindInstance(driver, &body),
                       *second = scene.FindInstance(passenger, &body);
        // A pair is complete when both lamp instances exist; a missing glow mesh doesn't matter,
        // because ShowFrame skips it. Update never switches an incomplete pair, which keeps the
        // dark frame set here.
        const LampPair pair{first && second,
                            {first ? first->FindMesh(driverGlow) : nullptr,
                             second ? second->FindMesh(passengerGlow) : nullptr}};
        pair.ShowFrame(0);
        return pair;
    };
    headLamps = findPair("HLIGHTDS", "HLIGHTPS", "HLGLO_DS", "HLGLO_PS");
    brakeLamps = findPair("BLIGHTDS", "BLIGHTPS", "BLGLO_DS", "BLGLO_PS");
    rainLamp = scene.FindInstance("RAINLIGHT", &body);
    reverseLamp = scene.FindInstance("REVERSELIGHT", &body);
    if (reverseLamp) reverseLamp->SetTextureAnimationFrame(0);
    warningLamp = scene.FindInstance("WARNINGLIGHT", &body);
    beam = scene.FindProjector("HEADLIGHT", &body, true);
    if (!beam) beam = scene.FindProjector("HEADLIGHT", &body, false);

    const auto findLights = [&](const char* single, const char* left, const char* right) {
        Light* only = scene.FindLight(single, &body);
        // A single light takes the left place. A model with just "HEADLIGHT" gets that light and a
        // null on the right.
        return std::array{only ? only : scene.FindLight(left, &body), scene.FindLight(right, &body)};
    };
    headLights = findLights("HEADLIGHT", "HEADLIGHTL", "HEADLIGHTR");
    tailLights = findLights("TAILLIGHT", "TAILLIGHTL", "TAILLIGHTR");
    brakeLights = findLights("BRAKELIGHT", "BRAKELIGHTL", "BRAKELIGHTR");
    // Each side that lacks one kind borrows the other kind, so from here on both arrays may point
    // to one light.
    for (size_t side = 0; side < 2; ++side) {
        if (!tailLights[side]) tailLights[side] = brakeLights[side];
        if (!brakeLights[side]) brakeLights[side] = tailLights[side];
    }
    // A random value of 0 gives 0.67 s, twice the flash length in Update, so the lamp is then lit
    // for half of each period.
    blinkPeriod = (NextRandomSigned() / 32 + 1) * 0.67f;
}

void VehicleLights::Reset(float rainLampWetness) {
    // The stored value and the texture frame are set together; otherwise Update could miss the
    // next change.
    appliedRain = false;
    if (rainLamp) rainLamp->SetTextureAnimationFrame(0);
    wetnessThreshold = rainLampWetness;
}

void VehicleLights::Update(const Switches& switches, double time, double wetness) {
    constexpr double flashLength = 0.335;  // s
    // With a period of 0.67 s, time 10.1 leaves 0.05, which is below 0.335, so the lamp is lit;
    // time 10.0 leaves 0.62 and it is dark.
    const bool flashing =
        (switches.rain || wetness > wetnessThreshold) && std::fmod(time, blinkPeriod) < flashLength;
    if (TakeChange(appliedRain, flashing) && rainLamp) rainLamp->SetTextureAnimationFrame(flashing);

    if (brakeLamps.complete && TakeChange(appliedBrake, switches.brake)) {
        ShowBrakeGlow(switches);
        SetBrakeLights(switches.brake, switches.head);
    }
    if (reverseLamp && TakeChange(appliedReverse, switches.reverse))
        reverseLamp->SetTextureAnimationFrame(switches.reverse);
    if (headLamps.complete && TakeChange(appliedHead, switches.head)) {
        headLamps.ShowFrame(switches.head);
        // The brake glow has a dimmed frame for when the head lamps are on, so it depends on this
        // switch too.
        ShowBrakeGlow(switches);
        // The brake lights come first, because the tail lights may be the same ones.
        if (brakeLamps.complete) SetBrakeLights(switches.brake, switches.head);
        SetHeadAndTailLights(switches.head, switches.brake);
        if (beam) switches.head ? beam->Activate() : beam->Deactivate();
    }
    if (warningLamp && TakeChange(appliedWarning, switches.warning)) {
        warningLamp->SetTextureAnimationFrame(switches.warning);
        switches.warning ? warningLamp->PlayTextureAnimations() : warningLamp->FreezeTextureAnimations();
    }
}

// The cleared values make the next Update switch the lights on again if their switches are still
// on. Textures keep their frames, as only lights and the beam reach the rest of the scene.
void VehicleLights::SwitchOff() {
    const auto darken = [](const std::array<Light*, 2>& lights) {
        for (Light* light : lights)
            if (light) light->SetActive(false);
    };
    if (headLamps.complete) {
        darken(headLights), darken(tailLights);
        if (beam) beam->Deactivate();
        appliedHead.reset();
    }
    if (brakeLamps.complete) darken(brakeLights), appliedBrake.reset();
}

void VehicleLights::ShowBrakeGlow(const Switches& switches) const {
    enum Frame { dark, dimmed, bright };
    // Braking wins over the head lamps: both on gives frame 2, the head lamps alone frame 1,
    // neither frame 0.
    brakeLamps.ShowFrame(switches.brake ? bright : switches.head ? dimmed : dark);
}

void VehicleLights::SetHeadAndTailLights(bool on, bool braking) const {
    for (Light* light : headLights)
        if (light) light->SetActive(on);
    // Braking keeps the tail lights on even without head lamps, since a tail light may also serve
    // as the brake light.
    for (Light* light : tailLights) SetLight(light, on || braking, braking ? 2.5f : 1);
}

void VehicleLights::SetBrakeLights(bool braking, bool withHeadLights) const {
    SetLight(brakeLights[0], braking || withHeadLights, braking ? 2.5f : 1);
    SetLight(brakeLights[1], braking || withHeadLights, braking ? 5 : 3);
}
