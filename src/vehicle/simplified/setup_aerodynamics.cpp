// The simplified model's aerodynamics, and where the body has its parts.
#include "foundation/random.h"
#include "game/vehicleslot.h"
#include "sound/vehiclesound.h"
#include "vehicle/simplified/setup.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehiclecollision.h"
#include "vehicledata/definition/vehicledefinition.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

// The front and rear ride height at a racing speed, under the air's forces at the given heights.
std::array<float, 2> SimplifiedSetup::SettleRideHeights(const std::array<float, 2>& heights) const {
    // The forces are coefficients of speed squared, taken here at 60 m/s.
    constexpr float pressure = 60 * 60;  // (m/s)2
    const float rearZ = GetAxleCentre(false).z, wheelbase = std::max(0.001f, rearZ - GetAxleCentre(true).z);
    // 1 puts all downforce on the front axle and 0 all on the rear. With the axles at -1.3 and 1.2
    // and the pressure centre at 0.2, the front gets 0.4. Drag, downforce and both centres are
    // those that SumAeroForces last stored, so it must run first.
    const float frontShare = (rearZ - car.pressureCentre) / wheelbase;
    // How high the body's origin is above the ground: its height at rest, which is the negative of
    // lowestPoint, plus the change from the set ride height.
    const float aboveGround = car.MeanOfDriven(
        [&](size_t i) { return heights[i / 2] - GetRideHeight(i < 2) - car.wheels[i].lowestPoint; });
    // Drag acts at this height and tips the car back, taking load off the front axle and adding it
    // to the rear.
    const float transfer = (car.dragCentreHeight + aboveGround) * car.drag * pressure / wheelbase;

    std::array<float, 2> settled;
    for (const size_t axle : {0, 1}) {
        const bool front = axle == 0;
        const float down = (front ? frontShare : 1 - frontShare) * car.downforce * pressure;
        const float load = (front ? down - transfer : down + transfer) / 2;
        // The lower bound on the rate avoids a division by zero for a wheel without a spring.
        const auto sag = [&](size_t i) { return load / std::max(car.wheels[i].springRate, 0.001f); };
        const float atRest = GetRideHeight(front), loaded = atRest - (sag(2 * axle) + sag(2 * axle + 1)) / 2;
        // Keeps the floor between the ground and twice its height at rest. With 0.05 m at rest, a
        // sag of 0.03 m leaves 0.02 m, and one of 0.08 m leaves 0.
        settled[axle] = std::max(0.f, std::min(loaded, 2 * atRest));
    }
    return settled;
}

// Builds its sums afresh and overwrites the car's values, so it can be repeated with better
// heights.
void SimplifiedSetup::SumAeroForces(const std::array<float, 2>& heights) {
    const auto [front, rear] = heights;
    AeroForces sum;
    float dragMoment = 0, liftMoment = 0;
    // Adds up the forces and their moments, so that dividing by the total force later gives the
    // point where drag and lift act. Each centre is given from the middle of the front or rear
    // axle at floor level.
    const auto add = [&](const AeroForces& forces, const Vec3d& centre, bool fromFront) {
        const Vec3 place = FromAxle(centre, fromFront);
        sum.lift += forces.lift, sum.drag += forces.drag;
        sum.side += forces.side, sum.vertical += forces.vertical;
        dragMoment += forces.drag * place.y, liftMoment += forces.lift * place.z;
    };
    using S = GarageSetup;
    const FenderDefinition &left = definition.leftFender, &right = definition.rightFender;
    add(left.Forces(setup.GetValue(S::LeftFenderFlare)), left.FenderCenter, true);
    add(right.Forces(setup.GetValue(S::RightFenderFlare)), right.FenderCenter, true);
    const BodyAeroDefinition& body = definition.body;
    add(body.BodyForces(setup.GetValue(S::BrakeDuct), setup.GetValue(S::Radiator), front, rear),
        body.BodyCenter, false);
    add({.lift = float(definition.diffuser.DiffuserDownforce(front, rear))},
        definition.diffuser.DiffuserCenter, false);
    // Taken before the wings are added, so these two must stay below this line. Lift counts
    // upwards, hence the minus sign.
    car.winglessDownforce = -sum.lift;
    const AeroForces frontWing = definition.frontWing.FrontWingForces(front, setup.GetValue(S::FW));
    const AeroForces rearWing = definition.rearWing.RearWingForces(setup.GetValue(S::RW));
    add(frontWing, definition.frontWing.centre, true);
    add(rearWing, definition.rearWing.centre, false);

    car.drag = car.baseDrag = sum.drag;
    car.downforce = car.fullDownforce = -sum.lift;
    car.sideDrag = sum.side, car.verticalDrag = sum.vertical;
    car.wingDrag = {frontWing.drag, rearWing.drag};
    car.dragPerHeight = float(body.BodyDragHeightAvg), car.dragPerRake = float(body.BodyDragHeightDiff);
    // The rake counts without its sign. Heights of 0.02 m and 0.05 m give a rake of 0.03 m and a
    // mean of 0.035 m.
    car.heightDrag = std::fabs(front - rear) * car.dragPerRake + (front + rear) / 2 * car.dragPerHeight;
    // Without drag, or below without lift, there is no point of action to find, and 0 avoids the
    // division.
    car.dragCentreHeight = sum.drag != 0 ? dragMoment / sum.drag : 0;
    const double centre = sum.lift != 0 ? liftMoment / sum.lift : 0;
    // The bias moves the computed centre towards the given arm: 0 keeps it and 1 takes the arm. A
    // centre of 0.2, an arm of 0.1 and a bias of 0.5 give 0.15.
    car.pressureCentre =
        float(centre + (definition.ai.AIDownforceZArm - centre) * definition.ai.AIDownforceBias);
}

void SimplifiedSetup::SetUpAero() {
    // The first guess is that the car runs at 40% of its set ride height.
    std::array<float, 2> heights{0.4f * GetRideHeight(true), 0.4f * GetRideHeight(false)};
    SumAeroForces(heights);
    // Heights and forces depend on each other. Each pass settles the heights under the last forces
    // and sums the forces anew at the result, so the stored forces belong to the final heights.
    for (int pass = 0; pass < 2; ++pass) SumAeroForces(heights = SettleRideHeights(heights));

    // Turns a time into a rate, 0.5 s into 2 per second. A time of zero gives a huge but finite
    // rate.
    const auto rate = [](double time) { return float(1 / std::max(time, 1e-9)); };
    int flap = 0;
    for (const WingDefinition* wing : {&definition.frontWing, &definition.rearWing})
        car.graphics->SetFlapRates(flap++, rate(wing->FlapTimes[1]), rate(wing->FlapTimes[3]));

    const Vec3 front = GetAxleCentre(true), rear = GetAxleCentre(false);
    for (size_t i = 0; i < car.undertray.size(); ++i) {
        // With corner points, the first two are measured from the front axle and the next two from
        // the rear one. The others start midway between the axles.
        const bool atCorner = definition.cornerUndertray && i < 4;
        car.undertray[i] = (!atCorner ? (front + rear) / 2
                            : i < 2   ? front
                                      : rear) +
                           Vec3(definition.undertray[i]);
    }
    // Where a pair of undertray points lies along the wheelbase: 1 at the front axle, 0 at the
    // rear one and 0.5 midway. The axles must not share one z.
    const auto factor = [&](size_t left) {
        return ((car.undertray[left].z + car.undertray[left + 1].z) / 2 - rear.z) / (front.z - rear.z);
    };
    car.frontAxle.floorFactor = factor(0), car.rearAxle.floorFactor = factor(2);
}

void SimplifiedSetup::PlaceParts() {
    VehicleGraphics& graphics = *car.graphics;
    // Copied before the loop, which fills in missing positions in the car's own copy and leaves
    // the definition as it is.
    car.damage = definition.damage;
    for (int part = 0; part < Vehicle::partCount; ++part) {
        const VehiclePart& shown = graphics.GetPart(part);
        car.partStates[size_t(part)] = shown.instance ? Vehicle::partOff : Vehicle::partAbsent;
        car.ReattachPart(part);
        // The parts are numbered with the wings ahead of the body parts, and lower numbers have no
        // entry in the damage data. The index below relies on that order.
        if (part < Vehicle::frontWingPart || !shown.instance) continue;
        DetachablePart& piece = part == Vehicle::frontWingPart ? car.damage.frontWing
                                : part == Vehicle::rearWingPart
                                    ? car.damage.rearWing
                                    : car.damage.parts[size_t(part - Vehicle::firstBodyPart)];
        // A position of exactly zero counts as not given and is replaced by the place of the
        // graphics, shifted into the body's axes.
        if (piece.Pos == Vec3()) piece.Pos = shown.position + car.bodyOrigin;
    }

    const Vec3 rear = GetAxleCentre(false);
    const float noseZ = car.graphicsLayout.bodyFront + car.bodyOrigin.z;
    // In the middle of the car, at the ground's level under the front wheels.
    car.nose = {0, (car.wheels[0].lowestPoint + car.wheels[1].lowestPoint) / 2, noseZ};
    // Ends up half a metre behind the mean of the four wheels, as z grows to the rear.
    car.referenceCentre = {0, 0, 0.5f};
    for (const VehicleWheelState& wheel : car.wheels) car.referenceCentre += wheel.wheelPosition / 4;
    // The definition gives the engine's points from the middle of the rear axle at floor level.
    const auto onRearAxle = [&](const std::array<double, 3>& p) {
        return rear + Vec3(Vec3d(p[0], p[1], p[2]));
    };
    car.exhaustPosition = onRearAxle(definition.engine.EngineEmission);
    car.sound->enginePosition = car.engineSoundPosition = onRearAxle(definition.engine.EngineSound);
    car.rideHeight = car.centreHeight;
    car.collision->mass = float(definition.Mass);
    car.SetUpCollisionBody();

    car.pushLevel = float(definition.MarshalPushForce);
    car.slot->seatLimits = {float(definition.SeatRangeLongitudinal[0]),
                            float(definition.SeatRangeLongitudinal[1]),
                            float(definition.SeatRangeVertical[0]), float(definition.SeatRangeVertical[1])};
    car.stepCounter = uint8_t(RunTimeRandom());  // so that the field's slow checks fall on different steps
    car.collisionBodyChecksum = definition.CollisionBodyChecksum;
    car.rules = definition.Rules;
}
