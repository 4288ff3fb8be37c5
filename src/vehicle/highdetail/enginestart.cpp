// Starting the engine: by itself when it has stalled, if the car has a starter or the crew brings one.
#include <cfloat>

#include "foundation/text.h"
#include "game/vehicleslot.h"
#include "hud/onscreen.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "sound/vehicle/soundslots.h"
#include "vehicle/highdetail/highdetailvehicle.h"

bool HighDetailVehicle::CanStartEngine() const {
    if (condition.IsFailed() || tank.fuel <= 0 || !engine.running) return false;
    const bool inPits = owner && owner->pitState->inPitLane;  // the crew brings a starter
    return engine.onboardStarter || (inPits && GetVelocity().LengthSquared() < 1);
}

void HighDetailVehicle::StartStalledEngine(int shiftLevel) {
    constexpr double patience = -3;  // s: a value of `starterTime`, which counts on below 0
    const char* const message = "Select neutral or disengage clutch to start engine";
    if (shiftLevel >= 2) RequestGear(CarGearbox::neutral, GearReason::automatic);
    if (gearbox.gear == CarGearbox::neutral || driverClutch == 1) return StartEngine(false);
    const double before = engine.starterTime;
    engine.starterTime -= stepLength;
    if (engine.starterTime < patience && before >= patience) PostAddMessageEvent(TranslateText(message));
}

void HighDetailVehicle::TurnStarter() {
    const double before = engine.starterTime;
    engine.starterTime -= stepLength;
    if (before > engine.starterThreshold && engine.starterTime <= engine.starterThreshold &&
        engine.speed < engine.idleLow / CarEngine::stallShare)
        PostVehicleSound(SoundSlot::engineStarting);
    if (engine.starterTime > 0) return;
    engine.starterTime = 0;
    if (gearbox.gear != CarGearbox::neutral && driverClutch != 1) return;
    PostRemoveMessageEvent(TranslateText("Select neutral or disengage clutch to start engine"));
    if (engine.speed >= engine.idleHigh) return;
    engine.speed = std::min(engine.speed + stepLength * engine.idleHigh * 9, engine.idleHigh);
    if (engine.speed < engine.idleHigh) engine.starterTime = DBL_MIN;  // the starter goes on in the next step
}
