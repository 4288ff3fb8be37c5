// The pit speed limiter: switching it, how it holds the car back, and the reminder to a driver who has left
// it on.
#include "foundation/text.h"
#include "game/vehicleslot.h"
#include "hud/onscreen.h"
#include "input/controls.h"
#include "input/hwinput.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "sound/vehicle/soundslots.h"
#include "vehicle/highdetail/highdetailvehicle.h"

// Holds the car to the pit speed limit by capping the throttle, and keeps the limiter's state.
// ToggleSpeedLimiter passes through SetSpeedLimiter, which ignores a state already set and clears
// reminded, so that the driver can be reminded again after each switch.
void HighDetailVehicle::HoldPitSpeed() {
    if (!pitLimiter.on || gearbox.gear == CarGearbox::neutral) return;
    constexpr double foresight = 0.04;  // s
    const Vec3d next = chassis->velocity + chassis->force * (chassis->inverseMass * foresight);
    // The larger of the present speed and the one expected 0.04 s ahead counts, so the throttle
    // starts to close before the limit is reached.
    const double speed = std::max(chassis->velocity.Length(), next.Length());
    const double band = pitLimiter.fitted ? 0.85 : 1.7;  // m/s
    // With a fitted limiter the cap is 0.5 at 0.425 m/s below the limit and 0 from the limit on.
    throttle = std::min(throttle, std::max(0.0, (double(steward->rules.pitSpeedLimit) - speed) / band));
}

void HighDetailVehicle::RemindOfSpeedLimiter() {
    if (!owner || owner->pitState->inPitLane) return;
    if (specialControl) {
        ToggleSpeedLimiter();
        return;
    }
    pitLimiter.reminded = true;
    const std::string control = GetControlDescription(CC_SpeedLimiter);
    PostAddMessageEvent(
        control.empty() || control == "-EMPTY-"
            ? TranslateText("Your speed limiter is on but you haven't assigned a control to turn it off")
            : TranslateText("Turn off speed limiter:") + " " + TranslateText(control));
}

void HighDetailVehicle::ToggleSpeedLimiter() {
    if (engine.running && aids[aidAutopit] == 0 && pitLimiter.fitted) SetSpeedLimiter(!pitLimiter.on, false);
}

void HighDetailVehicle::SetSpeedLimiter(bool on, bool silent) {
    if (on == pitLimiter.on) return;
    pitLimiter.on = on;
    pitLimiter.reminded = false;
    if (!silent && pitLimiter.fitted) PostVehicleSound(SoundSlot::speedLimiterToggle);
}
