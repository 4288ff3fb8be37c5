// What drivers, race control and the pit crew do to a vehicle.
#include "foundation/random.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/vehicleslot.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"
#include "world/specialfx.h"

// --- gears and engine -----------------------------------------------------------------------------

namespace {

// True for less than one second after the green phase of a race began: with a phase start of 60 s,
// up to but not including 61 s.
bool IsRaceStarting() {
    constexpr double span = 1;  // s
    return game->IsRaceSession() && game->GetSessionPhase() == SessionPhase::green &&
           game->GetSimTime() < steward->times.phaseStart + span;
}

}  // namespace

// A shift that takes time puts the car in neutral and keeps the wanted gear in requestedGear; one
// that takes no time engages it at once. Neutral is let through even during a shift and ends it,
// since it sets the timer to 0.
void Vehicle::ShiftToGear(int32_t newGear) {
    // A request that comes during a shift leaves that shift's launch alone.
    if (newGear != 0 && shiftTimer > 0) return;
    launching = false;
    clutchEngagement = 1;
    // The launch has been ended and the clutch closed by now, so a stuck gearbox blocks the change
    // of gear but not that reset.
    if (gearboxStuck) return;
    newGear = std::clamp(newGear, -1, forwardGears);
    // The comparison is by number, so reverse to first counts as a shift up (1 > -1), and neutral
    // to reverse as a shift down.
    shiftingUp = newGear != 0 && newGear > gear;
    if (newGear == 0) {
        shiftTimer = 0;
    } else if (shiftingUp) {
        PostShiftSound(true);
        shiftTimer = upshiftTime;
        // A launch needs neutral before first gear; coming from reverse, the clutch stays closed.
        // The reaction time replaces the normal upshift time just while the race is starting.
        if (newGear == 1 && gear == 0) {
            if (IsRaceStarting()) shiftTimer = 0.22f + 0.03f * NextRandomSigned();  // the driver's reaction
            launching = true;
            clutchEngagement = 0;
        }
    } else {
        PostShiftSound(false);
        shiftTimer = downshiftTime;
        // A backfire needs a forward gear, a pressed brake, fuel left and more than half the rev
        // limit: with a limit of 800 rad/s, above 400. PostBackfireEvent then drops those that
        // come too close together.
        if (newGear > 0 && brake > 0 && fuel > 0 && engineSpeed > revLimit / 2) PostBackfireEvent();
    }
    requestedGear = newGear;
    gear = shiftTimer > 0 ? 0 : newGear;
}

// With local physics the model starts the engine and the timer is 0 for an instant start, the
// override if that is positive, or else 1. Other cars are raised to idle speed at once, or get a
// random starter time if the engine stands still.
void Vehicle::StartEngine(bool instant) {
    if (controlMode == localPhysics) {
        starterTimer = instant ? 0 : starterOverride > 0 ? starterOverride : 1;
        model->StartEngine(instant);
    } else if (instant || controlMode == replayPlayback) {
        engineSpeed = std::max(engineSpeed, idleSpeed);
    } else if (engineSpeed == 0) {
        const float time = starterTiming[0] + starterTiming[1] * NextRandomSigned() + starterTiming[2];
        // The random part may bring the sum to zero or below; FLT_MIN keeps the timer positive
        // even then.
        starterTimer = std::max(time, FLT_MIN);
    }
}

// Without the model an engine speed of 0 is what marks a stopped engine: StartEngine tests for
// exactly that before it sets the starter time.
void Vehicle::StopEngine() {
    if (controlMode == localPhysics)
        model->StopEngine();
    else
        engineSpeed = 0;
}

// --- motion ---------------------------------------------------------------------------------------

void Vehicle::StopMotion() {
    velocity = localVelocity = angularVelocity = {};
    for (VehicleWheelState& wheel : wheels) wheel.spinSpeed = 0;
    drivenWheelSpeed = 0;
    if (controlMode != localPhysics) return ShiftToGear(0);
    constexpr int directChoice = 1;
    model->StopMotion();
    model->RequestGear(0, directChoice);
}

// The car looks along -z, so a positive speed needs the minus: 20 m/s in an unturned car gives a
// velocity of (0, 0, -20).
void Vehicle::SetForwardSpeed(float speed) { SetVelocity(orientation.Column(2) * -speed); }

void Vehicle::SetVelocity(const Vec3& newVelocity) {
    velocity = newVelocity;
    localVelocity = orientation.TransposeTimes(velocity);
    angularVelocity = {};
    for (VehicleWheelState& wheel : wheels) wheel.spinSpeed = localVelocity.z / wheel.rollingRadius;
    UpdateDrivenWheelSpeed();

    // The lowest gear that leaves some room to the rev limit: more of it at low speed.
    const float highest = revLimit * std::min(0.01f * std::fabs(localVelocity.z) + 0.45f, 0.85f);
    // The loop runs from the top gear down without stopping, so the last gear that fits, the
    // lowest, is the one that stays. If none fits, it is the top gear, and the limiter caps the
    // engine speed. The share of the rev limit is 0.55 at 10 m/s and 0.85 from 40 m/s on.
    gear = forwardGears;
    for (int32_t lower = forwardGears; lower >= 1; --lower)
        if (GetGearEngineSpeed(lower) < highest) gear = lower;
    engineSpeed = std::min(GetGearEngineSpeed(gear), limiter.upper);
    if (engineSpeed < idleSpeed) gear = 0, engineSpeed = idleSpeed;
    // -2 is outside the range from -1 up that ShiftToGear clamps to, so it can't be taken for a
    // gear. With the timer at 0, a shift under way is dropped too.
    pendingGear = -2;
    shiftTimer = 0;
    if (controlMode == localPhysics) model->SetVelocity(Vec3d(velocity));
}

// --- in the pits ----------------------------------------------------------------------------------

void Vehicle::SetFuel(float litres) {
    fuel = litres;
    if (controlMode == localPhysics) model->SetFuel(litres);
}

// Without a tyre brand, or with a compound it doesn't have, nothing changes. The vehicle's own
// `compound` takes that of the wheel fitted last, whatever the other wheels carry.
void Vehicle::SetTyreCompound(int wheel, int newCompound, bool recompute, bool notifyModel) {
    const TireCompound* const found = tireBrand ? tireBrand->GetCompound(newCompound) : nullptr;
    if (!found) return;
    VehicleWheelState& state = wheels[size_t(wheel)];
    compound = state.compound = newCompound;
    state.FitTyre(*tireBrand, found->wheels[size_t(wheel)], performance.strength, specialFX->aiTireWear);

    constexpr float insensitive = 1e9f;
    // The mean of the four wheels: 40, 40, 50 and 50 give 45. A single wheel with exactly 0 makes
    // the whole car insensitive instead, by the huge value.
    speedSensitivity = 0;
    for (const VehicleWheelState& each : wheels) speedSensitivity += each.speedSensitivity / 4;
    if (std::ranges::count(wheels, 0.f, &VehicleWheelState::speedSensitivity) > 0)
        speedSensitivity = insensitive;
    if (recompute) ComputePerformanceTables();
    // The physics model gets them even while the AI drives: the player may take the car back.
    if (notifyModel) model->SetTireCompound(wheel, newCompound);
}

// A negative compound leaves that axle's tyres as they are. The tables are computed once after the
// loop, not for each wheel.
void Vehicle::SetTyreCompounds(int front, int rear, bool recompute, bool notifyModel) {
    for (int wheel = 0; wheel < 4; ++wheel)
        if (const int chosen = wheel < 2 ? front : rear; chosen >= 0)
            SetTyreCompound(wheel, chosen, false, notifyModel);
    if (recompute) ComputePerformanceTables();
}

// Tread runs from 1 when new to 0 when worn through. A puncture is known to the physics model
// alone, so for other cars wear decides.
bool Vehicle::NeedsTyreChange(int wheel) const {
    constexpr float bald = 0.05f;
    return wheels[size_t(wheel)].tread < bald ||
           (controlMode == localPhysics && model->IsTirePunctured(wheel));
}

// Without the model a hold just clears the velocity at the moment of the call. Nothing is
// remembered, so letting go has nothing to undo.
void Vehicle::SetHold(bool hold) {
    if (controlMode == localPhysics)
        model->SetHoldState(hold ? AdvancedVehicleModelBase::heldByCrew : AdvancedVehicleModelBase::notHeld);
    else if (hold)
        velocity = localVelocity = {};
}

void Vehicle::SetJackLift(const std::array<float, 4>& heights) {
    for (size_t i = 0; i < wheels.size(); ++i) wheels[i].jackLift = heights[i];
    settling = true;
    // The choice is by the player's slot and not by the control mode, so the model gets the lift
    // even while the AI drives his car.
    if (slot->IsPlayer()) model->SetAnchors({heights[0], heights[1], heights[2], heights[3]});
}

void Vehicle::SetPitLimiter(bool on) {
    if (controlMode == localPhysics && model->HasSpeedLimiter()) model->SetSpeedLimiter(on, false);
}

// Without the model the answer is derived from the pit state, which relies on the order of
// PitStatus. From `approaching` on the limiter counts as on, except for a car in its garage that
// moves at less than 1 m/s.
bool Vehicle::IsSpeedLimiterOn() const {
    if (controlMode == localPhysics) return model->IsSpeedLimiterOn();
    if (!hasPitLimiter || slot->pitState->state < PitStatus::approaching) return false;
    return velocity.LengthSquared() >= 1 || !IsInGarage();
}

// The physics model gets these too while the AI drives.
void Vehicle::SetModelSetting(int kind, double value) { model->SetSetupValue(kind, value); }

void Vehicle::SetModelWheelSetting(int wheel, int kind, double value) {
    model->SetWheelSetupValue(wheel, kind, value);
}

float Vehicle::GetModelEngineValue() const {
    return controlMode == localPhysics ? float(model->GetForceFeedbackTorque()) : 0;
}

// --- what is heard of it --------------------------------------------------------------------------

void Vehicle::PostSoundEvent(int priority, float level, uint8_t number, float pitch) const {
    const auto payload = PackLevelAndRatio(priority, level, number, pitch);
    const EventHandle event = eventQueues->stepB.AddEvent();
    event->Init(Delivery::repeated, EventCategory::vfx, float(game->GetSimTime()), VfxEvent::VehSoundStart,
                int(payload.size()), slot->index);
    std::ranges::copy(payload, event->payload.begin());
}

void Vehicle::PostShiftSound(bool up) {
    // For a random number from 0 to 32767 the division gives 0, 1 or 2: sounds 30, 29 or 28 for a
    // shift up, and 33, 32 or 31 for one down.
    constexpr int lastUpshiftSound = 30, lastDownshiftSound = 33, perVariant = 10923;  // of three
    const float pace = GetDrivenSpeedRatio(), revs = revLimit > 0 ? std::min(engineSpeed / revLimit, 1.f) : 0;
    // A shift up is louder with the revs, one down with the speed. Before the random part the
    // level runs from 0.3 to 1 for a ratio from 0 to 1, and the pitch is 1 at a ratio of 0.25 and
    // 1.375 at 1.
    const float level = 0.7f * (up ? revs : pace) + 0.3f + 0.05f * NextRandomSigned();
    const float pitch = 1 + (pace - 0.25f) / 2 + 0.05f * NextRandomSigned();
    PostSoundEvent(1, level,
                   uint8_t((up ? lastUpshiftSound : lastDownshiftSound) - RunTimeRandom() / perVariant),
                   pitch);
}

void Vehicle::PostBackfireEvent() {
    constexpr float pause = 2.5f;  // s
    const auto now = float(game->GetSimTime());
    // The absolute difference lets a backfire through after the clock was set back: with the last
    // at 100 s and the time now 5 s, 95 is more than the pause.
    if (std::fabs(now - lastBackfire) < pause) return;
    lastBackfire = now;
    eventQueues->stepB.AddEvent()->Init(Delivery::repeated, EventCategory::vfx, float(lastStepTime),
                                        VfxEvent::Backfire, 0, slot->index);
}
