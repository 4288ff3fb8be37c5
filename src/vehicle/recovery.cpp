// Vehicles that cannot go on by themselves: on their roof, stranded, fallen off the world or stuck.
#include "ai/driver/aidriver.h"
#include "ai/path/aidatabase.h"
#include "collision/trackheight.h"
#include "foundation/units.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/sessiontypes.h"
#include "racecontrol/vehiclescoring.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehiclecollision.h"

namespace {

constexpr float checkStep = 0.1f;  // s

bool IsUpright(const Vehicle& car) { return car.orientation[1][1] >= 0.5f; }

// The width in m over the outer sides of the tyres.
float GetOuterTrack(const Vehicle& car) {
    const auto& w = car.wheels;
    return (w[0].wheelPosition.x - w[1].wheelPosition.x + w[2].wheelPosition.x - w[3].wheelPosition.x) / 2 +
           0.4f;
}

void PutInGarage(Vehicle& car) {
    const VehicleSlot::Place garage = car.slot->GetGarageLocation();
    car.StopMotion();
    car.SetReferencePose(garage.angles, garage.position, false);
    car.slot->pitState->SetState(PitStatus::none);
}

// The side over which a car is rolled: the shorter way onto its wheels, unless it would then stand off the
// road.
float ChooseFlipDirection(const Vehicle& car) {
    float lean = -car.orientation[1][0];
    if (const Waypoint* const at = car.GetNearestWaypoint()) {
        constexpr float margin = 1;  // m
        for (const size_t side : {0, 1}) {
            const float sign = side == 0 ? 1 : -1;  // a car pushed up on its left rolls to the right
            Vec3 landing = (car.wheels[side].contactPoint + car.wheels[side + 2].contactPoint) / 2;
            landing.x = (car.wheels[side].wheelPosition.x + car.wheels[side + 2].wheelPosition.x +
                         sign * GetOuterTrack(car)) /
                        2;
            const float right =
                Dot(at->perpendicular, car.orientation * landing + car.position - at->position);
            lean +=
                sign * std::max({0.f, right - (at->roadRight - margin), -right - (at->roadLeft - margin)});
        }
    }
    return lean > 0 ? 1 : -1;
}

void RecoverFromFlip(Vehicle& car) {
    constexpr float marshalsCome = 4, marshalsLift = 14, lift = 0.33f;  // s, s, m
    const bool pushed = car.flipDirection != 0;
    if (IsUpright(car) || (pushed ? car.GetSpeed() > 10 : car.GetSpeed() >= 4)) {
        car.flipTimer = car.flipDirection = 0;
        return;
    }
    car.flipTimer += checkStep;
    if (!pushed && car.flipTimer > marshalsCome) car.flipDirection = ChooseFlipDirection(car);
    if (car.flipTimer <= marshalsLift) return;
    car.StopMotion();
    const Vec3 back = car.orientation.Column(2);
    car.SetReferencePose({0, std::atan2(back.x, back.z), 0}, car.GetReferencePosition() + Vec3(0, lift, 0),
                         false);
}

// The push timer counts up while the car stands. Below 0 it is the time for which the marshals still push.
void UpdatePushTimer(Vehicle& car) {
    constexpr float slow = 3.5f, underWay = 8, patience = 5, pushTime = 20, gridReach = 5;  // m/s, s, m
    float& timer = car.pushTimer;
    const auto isStranded = [&] {
        return car.collision->damagePending &&
               (car.GetReferencePosition() - car.slot->GetGridLocation().position).Length() > gridReach;
    };
    if (timer >= 0) {
        timer = car.GetSpeed() < slow ? timer + checkStep : 0;
        if (timer > patience && isStranded()) timer = -pushTime;
    } else if (car.GetSpeed() > underWay) {
        timer = 0;
    } else {
        timer = isStranded() ? -pushTime : std::min(timer + checkStep, 0.f);
    }
}

bool HasGround(const Vehicle& car, const VehicleWheelState& wheel) {
    constexpr double range = 1.2;  // m
    if (wheel.surface) return true;
    if (car.controlMode != localPhysics) return false;
    const Vec3d centre(car.orientation * wheel.wheelPosition + car.position);
    const GroundHit hit = QueryTrackGroundHeight(centre, range);
    return hit && centre.y - hit.height <= range;
}

void RecoverFromFall(Vehicle& car) {
    float attached = 0, falling = 0;
    for (size_t i = 0; i < car.wheels.size(); ++i)
        if (!car.IsPartOff(i)) ++attached, falling += !HasGround(car, car.wheels[i]);
    const bool falls = falling > 1 || (falling == 1 && attached == 1);
    car.offTrackTimer = falls ? car.offTrackTimer + falling * falling / (attached * attached) * checkStep : 0;
    if (car.offTrackTimer > 1.5f) car.StopMotion();
    if (car.offTrackTimer <= 2) return;

    car.offTrackTimer = 0;
    if (game->IsRaceSession()) car.slot->scoring->PostDNF();
    car.damageState = Vehicle::majorDamage;
    car.slot->scoring->Reset();
    PutInGarage(car);
    car.HoldAtStart();
}

}  // namespace

Vec3 Vehicle::GetRightingPoint() const { return {flipDirection * GetOuterTrack(*this) / 2, 0, 0}; }

// The impulse brings one side of the car to a steady speed within 0.6 s, and carries half of the car's weight
// until it rolls at that speed.
Vehicle::Wrench Vehicle::ComputeRightingImpulse(bool toWorld) const {
    constexpr float time = 0.6f;
    const Vec3 point = GetRightingPoint();
    const Vec3 lacking = Vec3(0, -0.7f * GetOuterTrack(*this), 0) - GetPointVelocity(point);
    Vec3 force;
    for (int axis = 0; axis < 3; ++axis)
        force[axis] = lacking[axis] * GetInverseEffectiveMass(point, Matrix33().Column(axis)) / time;
    force.y -= mass * gravityF * std::min(1 - orientation[1][1], 1.f) / 2;
    const Vec3 torque = Cross(point, force);
    return toWorld ? Wrench{orientation * force, orientation * torque} : Wrench{force, torque};
}

void Vehicle::HoldAtStart() {
    Expect(HoldsSteps());
    if (controlMode != localPhysics) return;
    model->SetHoldState(playerFile->holdBrakes ? AdvancedVehicleModelBase::heldByBrakes
                                               : AdvancedVehicleModelBase::notHeld);
}

void Vehicle::UpdateRecovery() {
    Expect(HoldsSteps());
    if ((controlMode != localPhysics && controlMode != aiKinematic) || !IsLoaded() || !slot->inSession)
        return;
    enum Help { keepOnTrack = 1, flipUpright = 2 };
    const int32_t help = playerFile->Current().crashRecovery;
    if (help & flipUpright) RecoverFromFlip(*this);
    UpdatePushTimer(*this);
    if (help & keepOnTrack) RecoverFromFall(*this);
    CheckRetirement();
}

// --- retirement -----------------------------------------------------------------------------------

namespace {

// Whether a car that stands has a good reason for it, and is not to be taken away.
bool IsExcused(const Vehicle& car) {
    if (car.slot->pitState->state == PitStatus::stopped || car.IsInGarage()) return true;
    const int32_t phase = game->GetSessionPhase();
    if (phase < SessionPhase::green && phase != SessionPhase::formationLap)
        return true;  // all wait for the start
    const DriverState driver = car.slot->aiDriver->GetState();
    // In the pit lane an AI driver may have to wait long for his team-mate's place. He knows himself when to
    // give up.
    if (car.controlMode != localPhysics)
        return driver == DriverState::tryingToLeavePit || driver == DriverState::onGridAfterFormation ||
               driver == DriverState::pitLaneDriving;
    const bool onItsWheels =
        std::ranges::all_of(car.wheels, [](const auto& wheel) { return wheel.load > 0; });
    return playerFile->noAIControl || (onItsWheels && std::fabs(car.engineSpeed) > 0.1f);
}

// Retires a car that is stuck, and takes it away unless it stands far from the road.
void RemoveStuckVehicle(Vehicle& car) {
    constexpr float safeDistance = 7;  // m
    if (const Waypoint* const at = car.GetNearestWaypoint()) {
        const float right = Dot(at->perpendicular, car.position - at->position);
        const float road = right < 0 ? at->roadLeft : at->roadRight,
                    wall = right < 0 ? at->wallLeft : at->wallRight;
        car.slot->scoring->PostDNF();
        if (std::fabs(right) - road < safeDistance || road >= wall) {
            car.damageState = Vehicle::majorDamage;
            if (game->IsRaceSession()) PutInGarage(car);
        }
    }
    if (car.controlMode == localPhysics) options->RealtimeExitRequest = RealtimeExit::leaveNow;
}

}  // namespace

void Vehicle::CheckRetirement() {
    const float stuckFor = std::exchange(stuckTimer, 0.f) + checkStep;
    if (velocity.LengthSquared() > 2 * 2) return;
    const int32_t status = slot->scoring->finishStatus;
    const bool running = status == runningVehicle;
    if (!running && (status == retiredVehicle || controlMode != aiKinematic)) return;

    const float patience = running ? float(playerFile->vehicleRemoval) : 15;  // s
    if ((position - stuckPosition).Length() > patience * 0.08f + 1 && (!running || IsUpright(*this))) {
        stuckPosition = position;
        return;
    }
    if (running && (!IsQualifyingOrRaceSession() || IsExcused(*this))) return;
    if (stuckFor <= patience) {
        stuckTimer = stuckFor;
        return;
    }
    engineFailureEffects = {};
    if (running)
        RemoveStuckVehicle(*this);
    else if (game->IsRaceSession() && !slot->pitState->inPitLane)
        slot->Restart(false, false);  // into its garage, since others are still racing
}
