// What the impulses of a collision do to a vehicle: dents, lost parts and wheels, a broken engine.
#include "collision/objects/looseobjects.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "game/events/effectevents.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/failurerate.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/vehiclescoring.h"
#include "scene/instance.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehiclecollision.h"
#include "vehicle/vehiclegeometry.h"
#include "vehicledata/setup/garagesetup.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

bool TakesDamage(const Vehicle& car) {
    if (car.controlMode == remoteVehicle) return false;  // the computer that drives it reports its damage
    if (car.slot->IsPlayer())
        return !car.model->GetDriverAid(aidInvulnerability) &&
               !(car.slot->pitState->inPitLane && car.model->GetDriverAid(aidAutopit));
    if (car.slot->IsSafetyCar()) return false;  // without the safety car a caution would never end
    const int32_t phase = game->GetSessionPhase();
    return car.controlMode == aiKinematic && !car.slot->playerControl && phase != SessionPhase::pitsOpen &&
           phase != SessionPhase::formationLap;
}

Vec3 PickVector() { return Vec3{NextRandomSigned(), NextRandomSigned(), NextRandomSigned()}; }
Vec3 PickToss() { return PickVector() * 2 + Vec3(0, 5, 0); }  // m/s

void Launch(Vehicle& car, int part, const PartMassInertia& properties, const Vec3& place,
            const Vec3& velocity, float spin = 0) {
    const Vec3 turning = car.orientation * (car.angularVelocity + Vec3(spin, 0, 0)) + PickVector() * 2;
    SpawnVehiclePart(car.slot->index, part, properties,
                     {float(car.lastStepTime), Vec3d(car.orientation * place + car.position), Vec3d(velocity),
                      ConvertMatrix<double>(car.orientation), Vec3d(turning)});
}

// Shows a dent on the damage display, and sends it to other players and into the replay.
void ShowDent(Vehicle& car, const Vec3& point, const Vec3& depth) {
    const auto before = car.graphics->impactSectors;
    car.graphics->AddImpact(point, depth);
    if (car.graphics->impactSectors == before) return;
    const EventHandle event = eventQueues->stepB.AddEvent();
    FillEvent(*event, Delivery::reliable, EventCategory::vfx, float(game->GetSimTime()), VfxEvent::DentBody,
              DentBody{point, depth}, car.slot->index);
}

bool BreaksOff(const Vehicle& car, int part, const DetachablePart& piece, const Vec3& impulse) {
    return car.partStates[size_t(part)] == Vehicle::partOn && impulse.Length() > piece.Detach &&
           NextRandomUnit() < piece.Random;
}

void LoseBodyPart(Vehicle& car, int part, const Vec3& velocity) {
    const DetachablePart& piece = car.damage.parts[size_t(part - Vehicle::firstBodyPart)];
    car.DetachPart(part);
    // The radiator's setting is applied again when its cover is lost.
    if (part == car.graphics->radiatorCover)
        car.SetModelSetting(GarageSetup::Radiator, car.model->GetDamageScale());
    Launch(car, part, piece.massInertia, piece.Pos, velocity);
}

void LoseWheel(Vehicle& car, size_t i) {
    const VehicleWheelState& wheel = car.wheels[i];
    car.DetachPart(int(i));
    const Vec3 velocity = PickToss();
    Launch(car, int(i), car.damage.wheels[i], wheel.wheelPosition, velocity, wheel.spinSpeed / 3);
    if (car.IsDriven(i)) car.DamageEngine();

    const std::string& suspension = car.damage.suspensionInstances[i];
    for (int part = Vehicle::firstBodyPart; part < Vehicle::partCount && !suspension.empty(); ++part) {
        const Instance* const instance = car.graphics->GetPart(part).instance;
        if (car.partStates[size_t(part)] == Vehicle::partOn && instance &&
            TextEqualNoCase(instance->name, suspension))
            LoseBodyPart(car, part, velocity / 2 + PickVector());
    }
}

void DamageWheel(Vehicle& car, size_t i, float impulse) {
    const DamageDefinition& limits = car.damage;
    const bool hasModel = car.controlMode == localPhysics;
    if (impulse > limits.WheelBend) {
        const float range = limits.WheelDetach - limits.WheelBend;
        if (impulse > limits.WheelDetach && NextRandomUnit() < limits.WheelRandom)
            LoseWheel(car, i);
        else if (hasModel && range > 0)
            car.model->SetWheelDamage(int(i), std::min((impulse - limits.WheelBend) / range, 1.f));
    }
    if (impulse > limits.TireCutDull[0] && NextRandomUnit() < limits.TireCutDull[1] && hasModel)
        car.model->PunctureTire(int(i));
}

}  // namespace

void Vehicle::AddCollisionImpulse(const Vec3& point, const Vec3& impulse) {
    VehicleCollision::Impulses& sums = collision->impulses;
    if (!std::exchange(collision->damagePending, true)) sums = {};
    const float size = impulse.Length();
    sums.pointSum += point * size;
    sums.weight += size;
    sums.sum += impulse;
    if (!TakesDamage(*this)) return;

    const float scale = float(playerFile->Current().damageMultiplier) / 100;
    const float radius = std::min(scale * size * damage.RadiusMult + damage.RadiusAdd, damage.RadiusMax);
    const Vec3 harm = impulse * scale;
    const auto share = [&](Vec3& sum, size_t part, const Vec3& away) {
        if (partStates[part] == partOn && away.LengthSquared() < radius * radius)
            sum += harm * (1 - away.LengthSquared() / (radius * radius));
    };
    const auto beside = [&](const Vec3& wing) { return Vec3(0, point.y - wing.y, point.z - wing.z); };
    share(sums.frontWing, frontWingPart, beside(damage.frontWing.Pos));
    share(sums.rearWing, rearWingPart, beside(damage.rearWing.Pos));
    for (size_t i = 0; i < sums.parts.size(); ++i)
        share(sums.parts[i], firstBodyPart + i, point - damage.parts[i].Pos);
    for (size_t i = 0; i < wheels.size(); ++i) share(sums.wheels[i], i, point - wheels[i].wheelPosition);
    sums.total += harm;
    (point.z < -1 ? sums.frontZone : point.z < 1 ? sums.middleZone : sums.rearZone) += harm;
}

void Vehicle::ApplyCollisionDamage() {
    Expect(HoldsSteps());
    const VehicleCollision::Impulses& sums = collision->impulses;
    if (sums.weight > 0) lastImpact = {lastStepTime, sums.pointSum / sums.weight, sums.sum};
    if (sums.total.Length() > damage.Engine) DamageEngine();
    if (sums.total.Length() > damage.AeroMin) ShowDent(*this, lastImpact.point, sums.total * damage.AeroDiv);

    for (const auto& [zone, impulse] : {std::pair{Zone::front, sums.frontZone.Length()},
                                        {Zone::middle, sums.middleZone.Length()},
                                        {Zone::rear, sums.rearZone.Length()}}) {
        if (!(impulse > damage.AeroMin)) continue;
        DamageZone(zone, std::min(impulse * damage.AeroDiv, 1.f));
        slot->pitState->RaiseDamageRepair(RepairLevel::body);
    }
    for (const int part : {frontWingPart, rearWingPart}) {
        const DetachablePart& wing = part == frontWingPart ? damage.frontWing : damage.rearWing;
        if (!BreaksOff(*this, part, wing, part == frontWingPart ? sums.frontWing : sums.rearWing)) continue;
        DetachPart(part);
        Launch(*this, part, wing.massInertia, wing.Pos, PickToss());
    }
    for (size_t i = 0; i < sums.parts.size(); ++i)
        if (const int part = firstBodyPart + int(i); BreaksOff(*this, part, damage.parts[i], sums.parts[i]))
            LoseBodyPart(*this, part, PickToss() + velocity * 0.3f);
    for (size_t i = 0; i < wheels.size(); ++i)
        if (partStates[i] == partOn) DamageWheel(*this, i, sums.wheels[i].Length());
}

void Vehicle::DetachPart(int part) {
    Expect(HoldsSteps());
    if (partStates[size_t(part)] != partOn) return;
    partStates[size_t(part)] = partOff;
    VehiclePitState& pit = *slot->pitState;
    if (part < frontWingPart) {
        SetFailureReason(FailureReason::accident);
        if (pit.params.Damage >= RepairLevel::all) pit.RaiseDamageRepair(RepairLevel::all);
        damageState = majorDamage;
        if (controlMode == localPhysics) model->DetachPart(part);
    } else if (part < firstBodyPart) {
        pit.RaiseDamageRepair(RepairLevel::body);
        damageState = std::max<int32_t>(damageState, aeroDamage);
        downforce = winglessDownforce;
        ComputePerformanceTables();
    }
}

void Vehicle::AddBodyDamage(float amount) {
    Expect(HoldsSteps());
    constexpr float worst = 0.45f;  // N s2/m2 of added drag
    drag = std::min(drag + amount * worst / 2, baseDrag + worst);
    if (drag > baseDrag + worst / 3) {
        damageState = std::max<int32_t>(damageState, aeroDamage);
        downforce = std::min(downforce, (winglessDownforce + downforce) / 2);
    }
    if (drag > baseDrag + worst * 2 / 3) downforce = winglessDownforce;
    ComputePerformanceTables();
}

void Vehicle::DamageZone(Zone zone, float amount) {
    Expect(HoldsSteps());
    AddBodyDamage(amount);
    // The physics model is damaged even while the AI drives: the player may take the car back.
    if (zone == Zone::front) model->ApplyDamage1(amount);
    if (zone == Zone::middle) model->ApplyDamage2(amount);
    if (zone == Zone::rear) model->ApplyDamage3(amount);
}

void Vehicle::DamageEngine() {
    Expect(HoldsSteps());
    if (playerFile->Current().failureRate == noFailures) return;
    if (controlMode == localPhysics)
        model->BlowEngine();
    else if (failureTimers[engineFailure] > 0)
        failureTimers[engineFailure] = FLT_MIN;
}

void Vehicle::SetFailureReason(FailureReason why) {
    Expect(HoldsSteps());
    if (int32_t& reason = slot->scoring->retirementReason; reason == 0) reason = int32_t(why);
}

void Vehicle::ClearFailureReason(FailureReason why) {
    Expect(HoldsSteps());
    if (int32_t& reason = slot->scoring->retirementReason; reason == int32_t(why)) reason = 0;
}
