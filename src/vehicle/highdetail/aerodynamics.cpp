/*
 * Turns the car's motion, the wind and the wake into forces and torques on the chassis, and keeps
 * the coefficients that the garage, the flap and crashes change. `Setup` has to come first; after
 * that `AddForces` finds the air flow, lets each part add its force at its own place, and records
 * a readout of the sum. Ahead is negative z and up is positive y, so drag is a positive force and
 * downforce a negative lift. Crashes change constant terms; for the wings and the body,
 * `ApplySetting` and `SetRadiator` must then rebuild the values that the forces use.
 */
#include "vehicle/highdetail/aerodynamics.h"

#include <cfloat>

#include "foundation/random.h"
#include "physics/modelbody.h"
#include "vehicledata/definition/vehicledefinition.h"

// A place on the chassis and its motion through the air, in the chassis frame.
struct CarAerodynamics::AirAt {
    Vec3d offset;      // world axes, from the centre of mass
    Vec3d air;         // m/s
    double liftSpeed;  // the speed ahead that counts for lift: m/s, negative
};

// In a wake the air moves along with the car. So everything that presses the car down has less speed to work
// with: the floor and the diffuser like the wings.
CarAerodynamics::AirAt CarAerodynamics::FindAir(const pmModelBody& chassis, const Vec3d& place,
                                                const Vec3d& velocity, double draftLiftMult) const {
    // With a speed of -80, a flow of -10 and a multiplier of 1.5, the air comes at -70 but lift
    // counts only -65. A headwind has a positive `flow.z`: it adds to `air`, while the `min` keeps
    // it out of the lift speed.
    const Vec3d speed = chassis.orientation.TransposeTimes(velocity), flow = airFlow.At(place.z);
    return {chassis.orientation * place, speed - flow, speed.z - draftLiftMult * std::min(0.0, flow.z)};
}

// Finds the air at a point that moves with the chassis.
CarAerodynamics::AirAt CarAerodynamics::FindAir(const pmModelBody& chassis, const Vec3d& place,
                                                double draftLiftMult) const {
    // The turning of the chassis adds to the speed at the point, so a wing at the end of a
    // spinning car meets other air than the body does.
    const Vec3d offset = chassis.orientation * place;
    return FindAir(chassis, place, chassis.velocity + Cross(chassis.angularVelocity, offset), draftLiftMult);
}

// Lays a straight line through the air's speed along the car, for `AirFlow::At` to read. Where z
// equals that of the centre of mass it gives the mean of both ends; `draftBalance` sets how fast
// it moves towards either end. With -4 in front, -8 at the rear, a balance of 0.5 and the centre
// of mass at z = 0, the base is -6 and the slope -1, so one metre further back the air moves at
// -7.
void CarAerodynamics::FindAirFlow(const pmModelBody& chassis, const Surroundings& around) {
    const Vec3d front = chassis.orientation.TransposeTimes(around.windFront);
    const Vec3d rear = chassis.orientation.TransposeTimes(around.windRear);
    const double balance = body.draftBalance;
    airFlow.slope = (rear - front) * (balance * 0.5);
    airFlow.base = front + (rear - front) * ((1 - balance * around.centreOfMass.z) * 0.5);
}

// --- forces ---------------------------------------------------------------------------------------

namespace {

// Both parts of `forces` are in the chassis frame and are turned into world axes here, while
// `offset` must already be in world axes.
void AddAeroForces(pmModelBody& chassis, const Vec3d& offset, const AeroBody::Forces& forces) {
    chassis.AddForceAtPoint(offset, chassis.orientation * forces.force);
    chassis.torque += chassis.orientation * forces.torque;
}

Vec3d GetSpin(const pmModelBody& chassis) {
    return chassis.orientation.TransposeTimes(chassis.angularVelocity);
}

}  // namespace

void CarAerodynamics::AddForces(pmModelBody& chassis, const Surroundings& around) {
    // The chassis may already carry other forces. The difference from these values at the end
    // gives the readout the air's share alone.
    const Vec3d forceBefore = chassis.force, torqueBefore = chassis.torque;
    // Corners 0 and 1 make the front height, 2 and 3 the rear one. The lower limit of 0 also keeps
    // the square roots in the lift of the diffuser valid.
    const auto height = [&](size_t corner) {
        return std::clamp((around.floorHeights[corner] + around.floorHeights[corner + 1]) / 2, 0.0,
                          body.maxHeight);
    };
    const double front = height(0), rear = height(2);
    // Has to run before the parts below, as each of them reads `airFlow` through `FindAir`.
    FindAirFlow(chassis, around);

    // Starts again from `currentDrag` at each call, so the share of the heights doesn't pile up.
    body.surface.SetDrag(body.currentDrag + (front + rear) / 2 * body.dragPerHeight +
                         std::fabs(front - rear) * body.dragPerDifference);
    // The speed is that of the centre of mass: the turning of the body has a drag of its own.
    const AirAt at = FindAir(chassis, body.centre, chassis.velocity, body.draftLiftMult);
    AddAeroForces(chassis, at.offset, body.surface.Compute(GetSpin(chassis), at.air, at.liftSpeed));
    AddDiffuserForce(chassis, around, front, rear, at.air);
    for (const AeroElement& fender : fenders)
        if (fender.present) AddFenderForce(chassis, fender);
    if (frontWing.present && !around.frontWingOff) {
        // The limited height is written back, so the readout shows it as well. Above
        // `highestFrontWing` the ground effect stays at its value for that height.
        const double h = frontWingHeight = std::clamp(frontWingHeight, 0.0, highestFrontWing);
        const auto& ground = frontWingGroundEffect;
        AddWingForce(chassis, frontWing, ground[0] * std::sqrt(h) + ground[1] * h + ground[2] * h * h);
    }
    if (rearWing.present && !around.rearWingOff) AddWingForce(chassis, rearWing, 0);

    TakeReadout(chassis, around, chassis.force - forceBefore, chassis.torque - torqueBefore, front, rear);
}

// Gives the speed of the air into an opening, positive when the car moves ahead. The multiplier of
// 0 makes `liftSpeed` the plain speed of the place: with -80 there, a flow of -10 and a
// `draftMult` of 1, the result is 70. It uses the air flow that the last `AddForces` left.
double CarAerodynamics::FindRamSpeed(const pmModelBody& chassis, const Vec3d& opening,
                                     double draftMult) const {
    return draftMult * std::min(0.0, airFlow.At(opening.z).z) - FindAir(chassis, opening, 0).liftSpeed;
}

void CarAerodynamics::AddWingForce(pmModelBody& chassis, Wing& wing, double groundEffect) const {
    const AirAt at = FindAir(chassis, wing.centre, wing.draftLiftMult);
    // The yaw factor scales the lift with its ground effect, but not the drag. Both must be set
    // before `Compute`, as they change with the flap, the height and the yaw.
    wing.body.SetLift(wing.yaw.Factor(at.air.x, at.air.z) * (groundEffect + wing.Lift()));
    wing.body.SetDrag(wing.Drag());
    AddAeroForces(chassis, at.offset, wing.body.Compute(GetSpin(chassis), at.air, at.liftSpeed));
}

void CarAerodynamics::AddFenderForce(pmModelBody& chassis, const AeroElement& fender) const {
    const AirAt at = FindAir(chassis, fender.centre, fender.draftLiftMult);
    // Squaring loses the sign, so air from behind would push the fender backwards as well. It
    // gives no force instead.
    if (at.air.z >= 0) return;
    const double lift = fender.yaw.Factor(at.air.x, at.air.z) * fender.currentLift;
    AddAeroForces(chassis, at.offset,
                  {{0, lift * at.liftSpeed * at.liftSpeed, fender.currentDrag * at.air.z * at.air.z}, {}});
}

// Limits a height of the floor: above this limit the diffuser's lift no longer changes.
double CarAerodynamics::Diffuser::LimitFront(double height) const {
    // A limit of 0 or less means that the front has none of its own, and only `secondLimit` holds.
    const double own = definition.frontHeight[3];
    return std::min({height, definition.secondLimit, own > 0 ? own : DBL_MAX});
}

double CarAerodynamics::Diffuser::Lift(double front, double rear, double mean) const {
    const DiffuserDefinition& d = definition;
    const double f = LimitFront(front), r = LimitRear(rear);
    // Only the rake's distance from `DiffuserRake[0]` counts. It comes from the heights before
    // `LimitFront` and `LimitRear`, so it can still change when those have reached their limits.
    // `rakeLimit` must not be negative, or the clamp has no valid range.
    const double rake = std::clamp(rear - front - d.DiffuserRake[0], -d.rakeLimit, d.rakeLimit);
    double lift = d.base[0] + d.base[1] * std::sqrt(r) + d.base[2] * r + d.base[3] * r * r +
                  d.frontHeight[0] * std::sqrt(f) + d.frontHeight[1] * f + d.frontHeight[2] * f * f +
                  d.DiffuserRake[1] * rake + d.DiffuserRake[2] * rake * rake;
    // Close to the ground the flow breaks off.
    const double stallHeight = d.firstLimit, lowest = std::min(front, rear);
    // `DiffuserStall[0]` picks the height that decides the stall: 0 takes the lower end of the
    // car, 1 the mean of the four corners.
    const double h = lowest + (mean - lowest) * d.DiffuserStall[0];
    if (stallHeight > 0 && stallHeight > h) {
        // The loss grows with the square of the missing height. At half the stall height and with
        // `DiffuserStall[1]` at 0.8, the lift keeps 1 - 0.8 * 0.25 = 0.8 of its value. A height
        // below 0 counts as 0, which is the largest loss.
        const double x = std::max(h / stallHeight, 0.0);
        lift *= 1 - d.DiffuserStall[1] * (1 - x) * (1 - x);
    }
    return lift;
}

void CarAerodynamics::AddDiffuserForce(pmModelBody& chassis, const Surroundings& around, double front,
                                       double rear, const Vec3d& air) const {
    if (!diffuser.definition.present) return;
    const DiffuserDefinition& d = diffuser.definition;
    // Same place and velocity as for the body, but the diffuser has its own loss in a wake, so the
    // body's lift speed can't be used again.
    const double liftSpeed =
        FindAir(chassis, body.centre, chassis.velocity, d.DiffuserDraftLiftMult).liftSpeed;
    if (liftSpeed >= 0) return;
    double mean = 0;
    for (const double height : around.floorHeights) mean += height / 4;
    const double lift = diffuser.yaw.Factor(air.x, air.z) * diffuser.Lift(front, rear, mean);
    // The diffuser can only press the car down; a positive coefficient is dropped.
    if (lift >= 0) return;
    Vec3d place = diffuser.centre;
    const double f = diffuser.LimitFront(front), r = diffuser.LimitRear(rear);
    // The force moves along the car with the mean height and with the rake, which shifts the load
    // between the axles. It acts along the chassis' up axis and has no drag part.
    place.z += (f + r) * d.DiffuserOffsetZ[0] / 2 + (r - f) * d.DiffuserOffsetZ[1];
    chassis.AddForceAtPoint(chassis.orientation * place,
                            chassis.orientation.Column(1) * (lift * liftSpeed * liftSpeed));
}

void CarAerodynamics::TakeReadout(const pmModelBody& chassis, const Surroundings& around, const Vec3d& force,
                                  const Vec3d& torque, double front, double rear) {
    const double lift = Dot(force, chassis.orientation.Column(1));
    const double drag = Dot(force, chassis.orientation.Column(2));
    const double pitch = Dot(torque, chassis.orientation.Column(0));
    // Takes downforce and drag together as one force on the road. The place where it acts tells how the axles
    // share it.
    const Vec3d& ref = around.centreOfMass;
    // `lift` is negative for downforce, so this adds the sizes of drag and downforce.
    const double total = drag - lift;
    const double centre = total != 0 ? (pitch + lift * ref.z - ref.y * drag) / total : 0;
    const double frontZ = around.frontAxle, rearZ = around.rearAxle;
    const double share = frontZ != rearZ ? (centre + ref.z - rearZ) / (frontZ - rearZ) : 0.5;
    // Without drag this is simply the front's share: 4000 N of downforce and a share of 0.4 give
    // (-0.2 * 4000 + 4000) / 2 = 1600 N, and the rear gets the other 2400 N.
    const double frontDownforce = ((2 * share - 1) * total - lift) / 2;
    readouts[nextReadout] = {frontWingHeight, front, rear, drag, frontDownforce, -lift - frontDownforce};
    nextReadout = (nextReadout + 1) % readouts.size();
}

// Divides by the full size even when `Setup` has just cleared the readouts: after two calls with a
// drag of 400, the mean is 100.
double CarAerodynamics::GetMean(double Readout::*value) const {
    double sum = 0;
    for (const Readout& readout : readouts) sum += readout.*value;
    return sum / double(readouts.size());
}

// --- damage ---------------------------------------------------------------------------------------

namespace {

// Bent parts have more drag and less downforce, up to a limit.
void Bend(double& drag, double baseDrag, double& lift, double baseLift, double amount) {
    // An amount of 1 adds 0.23 to the drag and 0.18 to the lift; a second such hit stops at 0.25
    // and 0.2. Lift is negative for downforce, so raising it takes downforce away.
    drag = std::clamp(drag + 0.23 * amount, baseDrag, baseDrag + 0.25);
    lift = std::clamp(lift + 0.18 * amount, baseLift, baseLift + 0.2);
}

}  // namespace

void CarAerodynamics::Wing::Damage(double amount) {
    Bend(drag[0], baseDrag, lift[0], baseLift, amount);
    // The current coefficients and the offsets of the open flap are derived from the constant
    // terms, so they must be found again.
    ApplySetting(setting);
}

void CarAerodynamics::Wing::Repair() {
    drag[0] = baseDrag;
    lift[0] = baseLift;
    ApplySetting(setting);
}

void CarAerodynamics::DamageBody(double amount) {
    Bend(body.drag, body.undamagedDrag, body.lift, body.undamagedLift, amount);
    SetRadiator(radiator);
}

void CarAerodynamics::Diffuser::Damage(double amount) {
    // `Lift` reads this term directly, so nothing has to be rebuilt afterwards.
    definition.base[0] = std::clamp(definition.base[0] + 0.37 * amount, undamagedBase, undamagedBase + 0.4);
}

void CarAerodynamics::DamageFront(double amount) {
    frontWing.Damage(0.25 * amount);
    DamageBody(0.75 * amount);
}

void CarAerodynamics::DamageMiddle(double amount) {
    // The body and the diffuser split the whole amount between them, differently at each hit.
    const double share = double(NextRandomUnit());
    DamageBody(share * amount);
    diffuser.Damage((1 - share) * amount);
}

void CarAerodynamics::DamageRear(double amount) {
    rearWing.Damage(0.25 * amount);
    diffuser.Damage(0.75 * amount);
}

void CarAerodynamics::Repair() {
    frontWing.Repair();
    rearWing.Repair();
    // Only cuts damage down to a limit: 0.2 of extra drag becomes 0.15, while 0.1 stays as it is.
    body.drag = std::min(body.drag, body.undamagedDrag + 0.15);
    body.lift = std::min(body.lift, body.undamagedLift + 0.12);
    diffuser.definition.base[0] = std::min(diffuser.definition.base[0], diffuser.undamagedBase + 0.25);
    SetRadiator(radiator);
}

double CarAerodynamics::GetRepairableDamage() const {
    // Counts how far the terms of the body and the wings lie above their undamaged values. The
    // diffuser doesn't enter, and what `Repair` leaves on the body still counts.
    double sum = body.drag - body.undamagedDrag + body.lift - body.undamagedLift;
    for (const Wing* wing : {&frontWing, &rearWing})
        sum += wing->drag[0] - wing->baseDrag + wing->lift[0] - wing->baseLift;
    return sum;
}

CarAerodynamics::DamagedTerms CarAerodynamics::GetDamagedTerms() const {
    // `SetDamagedTerms` reads the same order by index, so both must change together.
    return {frontWing.drag[0],           frontWing.lift[0], body.drag,       body.lift,
            diffuser.definition.base[0], rearWing.drag[0],  rearWing.lift[0]};
}

void CarAerodynamics::SetDamagedTerms(const DamagedTerms& terms) {
    frontWing.drag[0] = terms[0], frontWing.lift[0] = terms[1];
    body.drag = terms[2], body.lift = terms[3];
    diffuser.definition.base[0] = terms[4];
    rearWing.drag[0] = terms[5], rearWing.lift[0] = terms[6];
    // The terms are taken as they come, without limits; these calls bring the derived values in
    // line with them.
    frontWing.ApplySetting(frontWing.setting);
    rearWing.ApplySetting(rearWing.setting);
    SetRadiator(radiator);
}

// --- setting up -----------------------------------------------------------------------------------

void CarAerodynamics::Wing::Setup(const WingDefinition& definition, const Vec3d& place) {
    constexpr double smallest = 1.1754943508222875e-38;  // keeps a flap without times from dividing by 0
    *this = {};
    // The reset above also clears the setting and the flap, so `place` must not refer to this
    // wing's own `centre`, and `ApplySetting` has to follow before the wing has any lift or drag.
    centre = place;
    present = definition.present;
    body.Set(definition.surface);
    yaw.Set(definition.yaw);
    draftLiftMult = definition.draftLiftMult;
    lift = definition.lift;
    drag = definition.drag;
    baseLift = lift[0], baseDrag = drag[0];
    flapLift = definition.FlapLift;
    flapDrag = definition.FlapDrag;
    flapMinThrottle = definition.FlapRules[0], flapMaxBrake = definition.FlapRules[1];
    // A time of 0.25 s gives a rate of 4 per second. A time of 0 gives a huge but finite one.
    flapOpenRate = 1 / std::max(definition.FlapTimes[1], smallest);
    flapCloseRate = 1 / std::max(definition.FlapTimes[3], smallest);
}

void CarAerodynamics::Wing::ApplySetting(double value) {
    setting = value;
    currentLift = Evaluate(lift, value);
    currentDrag = Evaluate(drag, value);
    // An open flap scales the wing's own forces, but not what a crash has added to them.
    openLiftOffset = (lift[0] - baseLift) * (1 - flapLift[1]) + flapLift[0];
    openDragOffset = (drag[0] - baseDrag) * (1 - flapDrag[1]) + flapDrag[0];
}

double CarAerodynamics::Wing::Lift() const {
    // Goes in a straight line from the closed to the open coefficient, so a flap that is half open
    // gives their mean.
    return currentLift + flap * (flapLift[1] * currentLift + openLiftOffset - currentLift);
}

double CarAerodynamics::Wing::Drag() const {
    return currentDrag + flap * (flapDrag[1] * currentDrag + openDragOffset - currentDrag);
}

void CarAerodynamics::Setup(const GarageSetup& setup, const VehicleDefinition& definition,
                            const AxlePoint& find) {
    for (size_t side = 0; side < fenders.size(); ++side) {
        const FenderDefinition& from = side == 0 ? definition.leftFender : definition.rightFender;
        fenders[side].Setup(from);
        // `AeroElement::Setup` clears the whole element, so the centre and the setting must come
        // after it.
        fenders[side].centre = find(from.FenderCenter, true);
        fenders[side].ApplySetting(
            setup.GetValue(side == 0 ? GarageSetup::LeftFenderFlare : GarageSetup::RightFenderFlare));
    }
    frontWing.Setup(definition.frontWing, find(definition.frontWing.centre, true));
    frontWing.ApplySetting(setup.GetValue(GarageSetup::FW));
    // A negative limit would give the clamp in `AddForces` a range that ends before it starts.
    highestFrontWing = std::max(definition.frontWing.FWMaxHeight, 0.0);
    frontWingGroundEffect = definition.frontWing.FWLiftHeight;
    rearWing.Setup(definition.rearWing, find(definition.rearWing.centre, false));
    rearWing.ApplySetting(setup.GetValue(GarageSetup::RW));

    const BodyAeroDefinition& from = definition.body;
    body = {};
    body.surface.Set(from.surface);
    body.centre = find(from.BodyCenter, false);
    const double duct = setup.GetValue(GarageSetup::BrakeDuct);
    // The brake duct belongs to the undamaged values, so it neither counts as damage nor goes away
    // with a repair.
    body.drag = body.undamagedDrag = from.BodyDragBase + from.BrakeDuctDrag * duct;
    body.lift = body.undamagedLift = from.surface.directions[AeroSurface::Fore].y + from.BrakeDuctLift * duct;
    body.dragPerHeight = from.BodyDragHeightAvg;
    body.dragPerDifference = from.BodyDragHeightDiff;
    body.maxHeight = std::max(from.BodyMaxHeight, 0.0);
    body.radiatorDrag = from.RadiatorDrag;
    body.radiatorLift = from.RadiatorLift;
    body.draftBalance = from.DraftBalanceMult;
    body.draftLiftMult = from.BodyDraftLiftMult;
    // Needs the drag, the lift and the radiator's factors from above, and must follow
    // `surface.Set`, which would replace the lift set here.
    SetRadiator(setup.GetValue(GarageSetup::Radiator));

    // A copy of its own, as damage changes the constant term in it.
    diffuser.definition = definition.diffuser;
    diffuser.yaw.Set(definition.diffuser.yaw);
    diffuser.centre = find(definition.diffuser.DiffuserCenter, false);
    diffuser.undamagedBase = definition.diffuser.base[0];
    readouts = {};
    nextReadout = 0;
}

// Must also run after each change to `body.drag` or `body.lift`. Lift goes straight to the
// surface, while `AddForces` still adds the share of the heights to `currentDrag`.
void CarAerodynamics::SetRadiator(double value) {
    radiator = value;
    body.currentDrag = body.drag + body.radiatorDrag * value;
    body.surface.SetLift(body.lift + body.radiatorLift * value);
}
