// The car drives without its driver: through the pit lane to its stall and out again, and to its place before
// the start of a race.
#include "ai/path/aidatabase.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/vehicleslot.h"
#include "hud/onscreen.h"
#include "racecontrol/field.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicle/vehiclegeometry.h"

namespace {

// Turns every aid fully on, for a car that the game drives.
void TakeFullAids(StepInput& input) {
    input.aids[aidThrottleControl] = 3;
    input.aids[aidAntilockBrakes] = 2;
    input.aids[aidStabilityControl] = 2;
    input.aids[aidShiftMode] = upshifts | downshifts;
    input.aids[aidAutoClutch] = 1;
    input.aids[aidSteeringHelp] = 3;
    input.aids[aidBrakeHelp] = 2;
    input.aids[aidSpinRecovery] = 2;
    input.flags = 3;
}

}  // namespace

// In the pit lane the car may drive by itself, with full aids.
void HighDetailVehicle::DriveInPits(StepInput& input) {
    constexpr const char* message = "AUTOPIT ACTIVE";
    const bool inPitLane = owner && owner->pitState->inPitLane;
    // On a track without a path the car would drive straight into a wall.
    const bool active = input.aids[aidAutopit] > 0 && inPitLane && aiDatabase->IsMainPathComplete();
    // If the aid is switched off in the pit lane, the speed limiter stays on in a car whose driver can switch
    // it off himself.
    const bool keepsLimiter = !active && inPitLane && pitLimiter.fitted;
    if (input.aids[aidAutopit] > 0 || (autopitActive && !keepsLimiter)) SetSpeedLimiter(active, false);
    if (active != autopitActive) {
        autopitActive = active;
        if (active)
            PostAddMessageEvent(TranslateText(message));
        else
            PostRemoveMessageEvent(TranslateText(message));
    }
    if (!active) return;
    input.inPits = true;
    input.wantsToLeave = input.controls.throttle > 0;
    input.controls.throttle = 1 - input.controls.brake;
    input.shift = 0;
    TakeFullAids(input);
}

void HighDetailVehicle::DriveByItself(StepInput& input) {
    input.controls = VehicleControls();
    input.controls.throttle = 1;
    input.shift = 0;
    TakeFullAids(input);
    AidPedals pedals;
    constexpr double sideways = 6, ahead = 50;  // m
    ForEachCarAhead(sideways, ahead, [&](double distance, double itsSpeed) {
        const double margin = 2 * (std::max(itsSpeed, 5.0) - GetForwardSpeed()) + distance / 4 - 2;
        pedals.KeepMargin(margin);
    });
    input.controls.throttle = float(pedals.gas);
    input.controls.brake = float(pedals.braking);
}

// Drives to the stall when there is a stop to make, else to the exit. Returns how far the way lies to the
// right of the racing line.
double HighDetailVehicle::DriveThroughPits(StepInput& input, double pathOffset) {
    if (gearbox.gear < 0) RequestGear(0, GearReason::automatic);
    const VehiclePitState& pit = *owner->pitState;
    const bool passesStall = pit.passesStall && !pit.stopMade;
    const std::optional<Vec3> exitLight = steward->GetClosedPitExit();
    AidPedals pedals{throttle, brake};
    const StallPlace stall = FindStall(pathOffset);
    const double shift = passesStall ? 0 : stall.GetShift();
    if (!passesStall && (pit.state == PitStatus::approaching || pit.state == PitStatus::stopped)) {
        input.stallDistance = stall.distance;
        pedals.KeepMargin((stall.distance + 0.5) / 2 - stall.closingSpeed);
    } else {  // a stop requested in the garage or the lane does not count yet
        LeavePits(input, exitLight.has_value(), pedals);
    }
    constexpr double sideways = 3, range = 25, queueing = 0, flowing = 9;  // m, m, m/s, m/s
    ForEachCarAhead(sideways, range, [&](double, double itsSpeed) {
        pedals.KeepMargin(itsSpeed - GetForwardSpeed() + (exitLight ? queueing : flowing));
    });
    throttle = pedals.gas, brake = pedals.braking;
    return shift;
}

void HighDetailVehicle::LeavePits(const StepInput& input, bool exitClosed, AidPedals& pedals) const {
    constexpr double stands = 1;  // m: this near to its garage the car waits for its driver
    if (!input.wantsToLeave &&
        (Vec3d(owner->GetGarageLocation().position) - GetReferencePointWorld()).Length() < stands)
        pedals = {0, 1};
    if (!exitClosed) return;
    constexpr double seen = 100, stops = 10;  // m
    const TrackLights& lights = steward->lights;
    const float official =
        lights.pitOutOfficial.figure ? lights.pitOutOfficial.lapDistance : lights.pitExitDistance;
    for (const float stop : {lights.pitExitDistance, official}) {
        const double ahead = field::ShorterWay(stop - owner->vehicle->GetTrackDistance());
        const double distance = ahead > 0 ? std::min(ahead, seen) : seen;
        pedals.KeepMargin((distance + stops) * 0.2 - GetForwardSpeed());
        if (distance < stops) pedals = {0, 1};
    }
}

HighDetailVehicle::StallPlace HighDetailVehicle::FindStall(double pathOffset) const {
    const VehicleSlot::Place stall = owner->GetPitLocation();
    Matrix33 orientation;
    orientation.SetEuler(stall.angles);
    const Vec3d ahead(-orientation.Column(2));
    const Vec3d offset = Vec3d(stall.position) - GetReferencePointWorld();
    return {Dot(offset, ahead), Dot(offset, Vec3d(-orientation.Column(0))) + pathOffset,
            Dot(chassis->velocity, ahead)};
}

// The car swings into the stall and out of it along a cosine, and runs straight just before it stops.
double HighDetailVehicle::StallPlace::GetShift() const {
    constexpr double straight = 7.5;  // m
    const double reach = 2 * std::fabs(side) + 11.5;
    const double left = distance > straight ? distance - straight : std::min(distance, 0.0);
    const double wave = std::fabs(left) / (reach - straight);
    return wave < 1 ? side * std::cos(pi / 2 * wave) : 0;
}

// Before the start of a race the car goes to its place on the grid, or follows the car ahead. Returns how
// fast it may be for that.
double HighDetailVehicle::FindStartPlace(Vec3d& target) const {
    constexpr double anySpeed = 1000;  // m/s
    if (!owner || !steward || !game->IsRaceSession()) return anySpeed;
    const int phase = game->GetSessionPhase();
    const bool formationLap = phase == SessionPhase::formationLap;
    constexpr double leavesTheGrid = 20;  // s
    if (phase == SessionPhase::before || phase == SessionPhase::countdown ||
        (formationLap && steward->startType == StartType::formationLap &&
         simTime - steward->times.phaseStart > leavesTheGrid)) {
        const Vec3d place(owner->GetGridLocation().position);
        const double distance = Flat(place - GetReferencePointWorld()).Length();
        constexpr double near = 50.5;  // m
        if (distance >= near) return anySpeed;
        target = place;
        return 3.5 * std::sqrt(std::max(0.0, distance - 0.5));
    }
    if (!formationLap || steward->startType != StartType::rolling) return anySpeed;
    const VehicleSlot* ahead = trackOrder.GetFollowedSlot(*owner);
    if (!ahead && safetyCar.deployed) ahead = &dynMan->GetSafetyCar();
    if (!ahead) return anySpeed;
    const Vec3d gap = Vec3d(ahead->vehicle->GetReferencePosition()) - GetReferencePointWorld();
    return std::max(5.0, double(ahead->vehicle->GetWorldVelocity().Length())) *
           std::min(1.5, 0.6 + 0.02 * gap.Length());
}

void HighDetailVehicle::KeepStartSpeed(double limit) {
    const double excess = chassis->velocity.Length() + 0.5 - limit;
    if (excess > 1) {
        throttle = 0, brake = 1;
    } else if (excess > 0) {
        throttle = std::min(throttle, std::max(0.0, 0.5 - excess));
        brake = std::max(brake, excess);
    }
}
