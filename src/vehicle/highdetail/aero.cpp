// The aerodynamics of the whole car, and what crashes do to them.
//
// Each part sees the air at its own place: the car's motion there, less the air's own speed, which the wind
// and the wake of other cars make. Behind another car a part's lift loses more of its speed than its drag.
#include <cfloat>

#include "foundation/random.h"
#include "game/vehicleslot.h"
#include "vehicle/highdetail/highdetailvehicle.h"

namespace {

// Parts of the vehicle by their numbers.
enum Part { frontWingPart = 4, rearWingPart = 5 };

bool IsOff(const VehicleSlot* slot, Part part) { return slot && slot->vehicle->partStates[part] == 1; }

}  // namespace

// A place on the chassis and its motion through the air, in the chassis frame.
struct HighDetailVehicle::AirAt {
    Vec3d offset;      // world axes, from the centre of mass
    Vec3d air;         // m/s
    double liftSpeed;  // m/s ahead, negative
};

HighDetailVehicle::AirAt HighDetailVehicle::FindAir(const Vec3d& place, const Vec3d& velocity,
                                                    double draftLiftMult) const {
    const Vec3d speed = chassis->orientation.TransposeTimes(velocity), flow = airFlow.At(place.z);
    return {chassis->orientation * place, speed - flow, speed.z - draftLiftMult * std::min(0.0, flow.z)};
}

HighDetailVehicle::AirAt HighDetailVehicle::FindAir(const Vec3d& place, double draftLiftMult) const {
    const Vec3d offset = chassis->orientation * place;
    return FindAir(place, chassis->velocity + Cross(chassis->angularVelocity, offset), draftLiftMult);
}

void HighDetailVehicle::FindAirFlow() {
    airFlow = {};
    if (!owner) return;
    const Vec3d front = chassis->orientation.TransposeTimes(Vec3d(owner->vehicle->windFront));
    const Vec3d rear = chassis->orientation.TransposeTimes(Vec3d(owner->vehicle->windRear));
    const double balance = bodyAero.draftBalance;
    airFlow.slope = (rear - front) * (balance * 0.5);
    airFlow.base = front + (rear - front) * ((1 - balance * referencePoint.z) * 0.5);
}

void HighDetailVehicle::ComputeAeroForces() {
    const Vec3d forceBefore = chassis->force, torqueBefore = chassis->torque;
    const Vec3d spin = chassis->orientation.TransposeTimes(chassis->angularVelocity);
    const auto height = [this](int point) {
        return std::clamp((undertray[size_t(point)].height + undertray[size_t(point) + 1].height) / 2, 0.0,
                          bodyAero.maxHeight);
    };
    const double front = height(0), rear = height(2);
    FindAirFlow();

    bodyAero.body.SetDrag(bodyAero.currentDrag + (front + rear) / 2 * bodyAero.dragPerHeight +
                          std::fabs(front - rear) * bodyAero.dragPerDifference);
    // The body turns about itself: that has a drag of its own.
    const AirAt at = FindAir(bodyAero.centre, chassis->velocity, bodyAero.draftLiftMult);
    AddAeroForces(at, bodyAero.body.Compute(spin, at.air, at.liftSpeed));
    ComputeDiffuserForce(front, rear, at.air);
    for (const AeroElement& fender : fenders)
        if (fender.present) ComputeFenderForce(fender);
    if (frontWing.present && !IsOff(owner, frontWingPart)) {
        const double h = frontWingHeight = std::clamp(frontWingHeight, 0.0, frontWingMaxHeight);
        const auto& ground = frontWingGroundEffect;
        ComputeWingForce(frontWing, ground[0] * std::sqrt(h) + ground[1] * h + ground[2] * h * h);
    }
    if (rearWing.present && !IsOff(owner, rearWingPart)) ComputeWingForce(rearWing, 0);

    TakeAeroReadout(chassis->force - forceBefore, chassis->torque - torqueBefore, front, rear);
    const AirAt ram = FindAir(ramPoint, 0);
    ramSpeed = ramDraftMult * std::min(0.0, airFlow.At(ramPoint.z).z) - ram.liftSpeed;
}

void HighDetailVehicle::AddAeroForces(const AirAt& at, const AeroBody::Forces& forces) {
    chassis->AddForceAtPoint(at.offset, chassis->orientation * forces.force);
    chassis->torque += chassis->orientation * forces.torque;
}

void HighDetailVehicle::ComputeWingForce(Wing& wing, double groundEffect) {
    const AirAt at = FindAir(wing.centre, wing.draftLiftMult);
    wing.body.SetLift(wing.yaw.Factor(at.air.x, at.air.z) * (groundEffect + wing.Lift()));
    wing.body.SetDrag(wing.Drag());
    AddAeroForces(at, wing.body.Compute(chassis->orientation.TransposeTimes(chassis->angularVelocity), at.air,
                                        at.liftSpeed));
}

void HighDetailVehicle::ComputeFenderForce(const AeroElement& fender) {
    const AirAt at = FindAir(fender.centre, fender.draftLiftMult);
    if (at.air.z >= 0) return;
    const double lift = fender.yaw.Factor(at.air.x, at.air.z) * fender.currentLift;
    AddAeroForces(at,
                  {{0, lift * at.liftSpeed * at.liftSpeed, fender.currentDrag * at.air.z * at.air.z}, {}});
}

// Higher floors than that make no difference any more.
double HighDetailVehicle::Diffuser::LimitFront(double height) const {
    const double own = definition.frontHeight[3];
    return std::min({height, definition.secondLimit, own > 0 ? own : DBL_MAX});
}

double HighDetailVehicle::Diffuser::Lift(double front, double rear, double mean) const {
    const DiffuserDefinition& d = definition;
    const double f = LimitFront(front), r = LimitRear(rear);
    const double rake = std::clamp(rear - front - d.DiffuserRake[0], -d.rakeLimit, d.rakeLimit);
    double lift = d.base[0] + d.base[1] * std::sqrt(r) + d.base[2] * r + d.base[3] * r * r +
                  d.frontHeight[0] * std::sqrt(f) + d.frontHeight[1] * f + d.frontHeight[2] * f * f +
                  d.DiffuserRake[1] * rake + d.DiffuserRake[2] * rake * rake;
    // Close to the ground the flow breaks off.
    const double stallHeight = d.firstLimit, lowest = std::min(front, rear);
    const double h = lowest + (mean - lowest) * d.DiffuserStall[0];
    if (stallHeight > 0 && stallHeight > h) {
        const double x = std::max(h / stallHeight, 0.0);
        lift *= 1 - d.DiffuserStall[1] * (1 - x) * (1 - x);
    }
    return lift;
}

void HighDetailVehicle::ComputeDiffuserForce(double front, double rear, const Vec3d& air) {
    if (!diffuser.definition.present) return;
    const DiffuserDefinition& d = diffuser.definition;
    const double liftSpeed = FindAir(bodyAero.centre, chassis->velocity, d.DiffuserDraftLiftMult).liftSpeed;
    if (liftSpeed >= 0) return;
    double mean = 0;
    for (int k = 0; k < 4; ++k) mean += undertray[size_t(k)].height / 4;
    const double lift = diffuser.yaw.Factor(air.x, air.z) * diffuser.Lift(front, rear, mean);
    if (lift >= 0) return;
    Vec3d place = diffuser.centre;
    const double f = diffuser.LimitFront(front), r = diffuser.LimitRear(rear);
    place.z += (f + r) * d.DiffuserOffsetZ[0] / 2 + (r - f) * d.DiffuserOffsetZ[1];
    chassis->AddForceAtPoint(chassis->orientation * place,
                             chassis->orientation.Column(1) * (lift * liftSpeed * liftSpeed));
}

void HighDetailVehicle::TakeAeroReadout(const Vec3d& force, const Vec3d& torque, double front, double rear) {
    const double lift = Dot(force, chassis->orientation.Column(1));
    const double drag = Dot(force, chassis->orientation.Column(2));
    const double pitch = Dot(torque, chassis->orientation.Column(0));
    // Downforce and drag seen as one force on the road: where it acts tells how the axles share it.
    const Vec3d& ref = referencePoint;
    const double total = drag - lift;
    const double centre = total != 0 ? (pitch + lift * ref.z - ref.y * drag) / total : 0;
    const double frontZ = AxleCentre(true).z, rearZ = AxleCentre(false).z;
    const double share = frontZ != rearZ ? (centre + ref.z - rearZ) / (frontZ - rearZ) : 0.5;
    const double frontDownforce = ((2 * share - 1) * total - lift) / 2;
    readouts[nextReadout] = {frontWingHeight, front, rear, drag, frontDownforce, -lift - frontDownforce};
    nextReadout = (nextReadout + 1) % readouts.size();
}

// --- damage ---------------------------------------------------------------------------------------

namespace {

// Bent parts have more drag and less downforce, up to a point.
void Bend(double& drag, double baseDrag, double& lift, double baseLift, double amount) {
    drag = std::clamp(drag + 0.23 * amount, baseDrag, baseDrag + 0.25);
    lift = std::clamp(lift + 0.18 * amount, baseLift, baseLift + 0.2);
}

}  // namespace

void HighDetailVehicle::Wing::Damage(double amount) {
    Bend(drag[0], baseDrag, lift[0], baseLift, amount);
    ApplySetting(setting);
}

void HighDetailVehicle::Wing::Repair() {
    drag[0] = baseDrag;
    lift[0] = baseLift;
    ApplySetting(setting);
}

void HighDetailVehicle::DamageBody(double amount) {
    Bend(bodyAero.drag, bodyAero.undamagedDrag, bodyAero.lift, bodyAero.undamagedLift, amount);
    ApplyRadiator(radiatorSetting);
}

void HighDetailVehicle::Diffuser::Damage(double amount) {
    definition.base[0] = std::clamp(definition.base[0] + 0.37 * amount, undamagedBase, undamagedBase + 0.4);
}

void HighDetailVehicle::ApplyDamage1(double amount) {
    frontWing.Damage(0.25 * amount);
    DamageBody(0.75 * amount);
}

void HighDetailVehicle::ApplyDamage2(double amount) {
    const double share = double(NextRandomUnit());
    DamageBody(share * amount);
    diffuser.Damage((1 - share) * amount);
}

void HighDetailVehicle::ApplyDamage3(double amount) {
    rearWing.Damage(0.25 * amount);
    diffuser.Damage(0.75 * amount);
}

// The pit crew changes the wings but only straightens the rest.
void HighDetailVehicle::Repair(bool full) {
    frontWing.Repair();
    rearWing.Repair();
    bodyAero.drag = std::min(bodyAero.drag, bodyAero.undamagedDrag + 0.15);
    bodyAero.lift = std::min(bodyAero.lift, bodyAero.undamagedLift + 0.12);
    diffuser.definition.base[0] = std::min(diffuser.definition.base[0], diffuser.undamagedBase + 0.25);
    ApplyRadiator(radiatorSetting);
    for (int i = 0; full && i < 4; ++i) SetWheelDamage(i, -1);
}

double HighDetailVehicle::GetRepairableDamage() const {
    double sum = bodyAero.drag - bodyAero.undamagedDrag + bodyAero.lift - bodyAero.undamagedLift;
    for (const Wing* wing : {&frontWing, &rearWing})
        sum += wing->drag[0] - wing->baseDrag + wing->lift[0] - wing->baseLift;
    return sum;
}

double HighDetailVehicle::GetSuspensionDamage() const {
    constexpr double perTenDegrees = 5.729577951308232;
    double most = 0;
    for (const HighDetailWheel& wheel : wheels) most = std::max(most, wheel.bend);
    return std::clamp(most * perTenDegrees, 0.0, 1.0);
}
