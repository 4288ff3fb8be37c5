// The tread as a brush: every element on the ground is a bristle that is pressed in, and bent until its tip
// slides. What that costs heats and wears the rubber.
#include "tyre/edgegrip.h"
#include "tyre/quasistatic/elements.h"
#include "tyre/rigidring/rigidringtire.h"
#include "world/terrainmaterial.h"

using tyre_physics::tiny;
using Parameters = RigidRingRealtimeParameters;

// One element on the ground in one step.
struct RigidRingTire::Touch {
    struct Pair {  // in the ground's plane
        double lateral = 0, longitudinal = 0;

        double Squared() const { return lateral * lateral + longitudinal * longitudinal; }
        Pair operator*(double factor) const { return {lateral * factor, longitudinal * factor}; }
    };

    Vec3d point, across, along;  // world
    double depth = 0;            // m
    double uprightness = 1;      // cosine of the angle at which the tyre leans
    Vec3d velocity;
    Pair slip;                         // m/s
    double elasticLoad = 0, load = 0;  // N
    double grippingLoad = 0;           // N, less what the marbles carry
    RoadCondition road;
    double temperature = 0;             // K where rubber and road meet
    double baseFriction = 0, grip = 0;  // the factor on all friction; N that it can hold without sliding
    Pair force;                         // N
    double dampingPower = 0, slidingPower = 0;  // W

    double Weathering(const Parameters& p, Parameters::Mechanism mechanism) const {
        return (p.grooveEffects[mechanism] * road.groove + 1) *
               (p.dampnessEffects[mechanism] * road.dampness + 1);
    }
};

void RigidRingTire::ComputeTreadForces(bool report, double step) {
    totalLoad = powers.normalDamping = powers.tangentialDamping = powers.sliding = 0;
    if (report) lastReport = {.radius = FindRadius()};
    const Vec3d axle = ring.orientation.Column(0), up = ring.orientation.Column(1),
                back = ring.orientation.Column(2);
    Vec3d force, torque, elasticTorque;
    for (const uint16_t index : contacts) {
        TreadElement& element = elements[index];
        const Strip strip = GetStrip(element.strip);
        const double worn = heat.zones[element.strip + 1u].wearableDepth - ColumnOf(element).remainingDepth;
        const auto [sine, cosine] = ringAngleTable[element.angle];
        const Vec3d tip = ring.position + axle * (strip.x - strip.normalX * worn) +
                          (up * sine + back * cosine) * (strip.y - strip.normalY * worn);
        const double depth = element.planeOffset - Dot(element.normal, tip);
        if (element.state == TreadElement::inAir && depth <= 0) continue;

        Touch touch;
        touch.depth = depth;
        touch.point = tip + element.normal * depth;
        touch.along = Cross(axle, element.normal);
        touch.uprightness = std::sqrt(touch.along.LengthSquared() + tiny);
        touch.along *= 1 / touch.uprightness;
        touch.across = Cross(element.normal, touch.along);
        PressOnGround(element, touch, step);
        if (!(touch.grippingLoad > 0)) {
            element.state = TreadElement::inAir;
            continue;
        }
        FindFriction(element, touch);
        BendBristle(element, touch, step);

        const Vec3d onRing = touch.across * touch.force.lateral + touch.along * touch.force.longitudinal +
                             element.normal * touch.load;
        const Vec3d arm = element.anchor - ring.position;
        force += onRing;
        torque += Cross(arm, onRing);
        elasticTorque += Cross(arm, element.normal * touch.elasticLoad);
        powers.tangentialDamping += touch.dampingPower;
        powers.sliding += touch.slidingPower;
        if (touch.slidingPower > 0) Wear(element, touch.slidingPower * step);
        HeatByDamping(element, touch.dampingPower * step);
        if (report) AddToReport(element, touch);
    }
    // A round tyre's springs turn it neither way; a ring of single bristles would.
    torque -= axle * Dot(axle, elasticTorque);
    ring.force += force;
    ring.torque += torque;
    if (!report) return;
    lastReport.sideLoad = Dot(axle, force) / 240000;
    lastReport.axleTorqueLoad = Dot(axle, torque) / 360000;
}

void RigidRingTire::PressOnGround(TreadElement& element, Touch& touch, double step) {
    touch.velocity = ring.velocity + Cross(ring.angularVelocity, touch.point - ring.position);
    touch.slip = {Dot(touch.across, touch.velocity), Dot(touch.along, touch.velocity)};
    const double rising = Dot(element.normal, touch.velocity);
    const double elastic = parameters.bristleSpring.normal * touch.depth;
    if (const double damping = parameters.bristleDamper.normal * rising; elastic >= damping) {
        touch.elasticLoad = elastic;
        touch.load = elastic - damping;
        totalLoad += touch.load;
        powers.normalDamping += rising * damping;
        HeatByDamping(element, rising * damping * step);
    }
    touch.road = element.road.GetCondition(touch.point);
    touch.grippingLoad = touch.load * (1 + parameters.marbleEffectOnEffectiveLoad * touch.road.marbles);
    if (!thermodynamics) return;

    // On the ground its temperatures change too fast to wait for its section's turn.
    const LateralZone& zone = heat.zones[element.strip + 1u];
    ThermalColumn& column = ColumnOf(element);
    const double toRoad = touch.road.temperature - column.Surface();
    column.Conduct(step, zone);
    column.pendingTime -= step;
    if (touch.load > 0)
        column.Surface() +=
            zone.area * parameters.groundContactConductance[0] * toRoad * step * zone.surfaceWarming;
}

void RigidRingTire::FindFriction(const TreadElement& element, Touch& touch) const {
    constexpr double lossInWater = 0.375;
    const TerrainMaterial& terrain = element.road.GetTerrain();
    const double surface = ColumnOf(element).Surface();
    touch.temperature =
        surface + parameters.terrainWeightOnContactTemperature * (touch.road.temperature - surface);
    const double pressure = touch.load / heat.zones[element.strip + 1u].area;
    touch.baseFriction = pressureSensitivity.Evaluate(float(pressure)) *
                         (1 - lossInWater * touch.road.standingWater) * terrain.dryGrip *
                         GetEdgeGrip(touch.uprightness);
    touch.grip = touch.grippingLoad * touch.baseFriction * parameters.staticBaseCoefficient *
                 (terrain.roughnessSum * parameters.staticRoughnessEffect + 1) *
                 touch.Weathering(parameters, Parameters::sticking) *
                 parameters.curves[Parameters::sticking].Evaluate(touch.temperature);
}

// Rubber sticks to the road, and is kneaded by its fine and its coarse roughness; each is best at its own
// speed.
double RigidRingTire::SlidingFriction(const TreadElement& element, const Touch& touch) const {
    const auto& wlf = parameters.wlf;
    const double warmth = touch.temperature - (wlf.glassTemperature + wlf.offset);
    const double logSpeed =
        0.5 * std::log(float(touch.slip.Squared() + tiny)) + wlf.c1 * warmth / (wlf.offset + wlf.c2 + warmth);
    const auto part = [&](Parameters::Mechanism mechanism, double share) {
        return share * touch.Weathering(parameters, mechanism) *
               parameters.curves[mechanism].Evaluate(logSpeed);
    };
    const TerrainMaterial& terrain = element.road.GetTerrain();
    return touch.baseFriction * parameters.slidingBaseCoefficient *
           (part(Parameters::adhesion, terrain.smoothFraction) +
            part(Parameters::microDeformation, terrain.roughnessA) +
            part(Parameters::macroDeformation, terrain.roughnessB));
}

void RigidRingTire::BendBristle(TreadElement& element, Touch& touch, double step) const {
    const Parameters::Bristle &spring = parameters.bristleSpring, &damper = parameters.bristleDamper;
    const Touch::Pair &slip = touch.slip,
                      damping{damper.lateral * slip.lateral, damper.longitudinal * slip.longitudinal};
    const double dampingPower = damping.lateral * slip.lateral + damping.longitudinal * slip.longitudinal;
    Touch::Pair& force = touch.force;

    const auto pullToAnchor = [&] {
        const Vec3d bend = element.anchor - touch.point;
        force = {spring.lateral * Dot(bend, touch.across) - damping.lateral,
                 spring.longitudinal * Dot(bend, touch.along) - damping.longitudinal};
    };
    const auto dragAnchor = [&] {
        element.anchor = touch.point + touch.across * (force.lateral / spring.lateral) +
                         touch.along * (force.longitudinal / spring.longitudinal);
    };
    const auto slide = [&] {
        force =
            slip * (-SlidingFriction(element, touch) * touch.grippingLoad * FastInverseRoot(slip.Squared()));
        dragAnchor();
        element.lateralSlide = slip.lateral, element.longitudinalSlide = slip.longitudinal;
    };
    const auto limitToGrip = [&] {
        const bool over = force.Squared() > touch.grip * touch.grip;
        if (over) force = force * (touch.grip / std::sqrt(force.Squared()));
        return over;
    };

    switch (element.state) {
        case TreadElement::inAir: {  // it came down during the step
            const double rising = Dot(element.normal, touch.velocity);
            const double since =
                rising < 0 ? std::min(touch.depth / (step * -rising), 1.0) : 0;  // of the step
            element.anchor = touch.point - touch.velocity * (since * step);
            element.state = TreadElement::sticking;
            pullToAnchor();
            limitToGrip();
            touch.dampingPower = dampingPower * since;
            break;
        }
        case TreadElement::sticking:
            pullToAnchor();
            touch.dampingPower = dampingPower;
            if (force.Squared() < touch.grip * touch.grip) break;
            element.state = TreadElement::sliding;
            slide();
            break;
        case TreadElement::sliding: {
            const bool goesOn =
                slip.lateral * element.lateralSlide + slip.longitudinal * element.longitudinalSlide > 0;
            slide();
            if (goesOn) {
                touch.slidingPower = -(force.lateral * slip.lateral + force.longitudinal * slip.longitudinal);
                break;
            }
            element.state = TreadElement::sticking;
            force = {force.lateral - damping.lateral, force.longitudinal - damping.longitudinal};
            if (limitToGrip()) dragAnchor();
        }
    }
}

void RigidRingTire::HeatByDamping(const TreadElement& element, double energy) {
    if (!thermodynamics) return;
    const LateralZone& zone = heat.zones[element.strip + 1u];
    auto& temperatures = ColumnOf(element).temperatures;
    temperatures[0] += parameters.dampingHeatEnergy.carcass * zone.carcassWarming * energy;
    temperatures[3] += parameters.dampingHeatEnergy.tread * zone.underWarming * energy;
}

// By the work of sliding. The layers move inwards with the surface, into cooler rubber.
void RigidRingTire::Wear(const TreadElement& element, double energy) {
    const LateralZone& zone = heat.zones[element.strip + 1u];
    ThermalColumn& column = ColumnOf(element);
    const double abrasion = wearFactor * parameters.abrasion * double(element.road.GetTerrain().wear);
    const double lost = std::min(column.remainingDepth, abrasion * energy / zone.area);
    auto& [t0, t1, t2, t3, t4] = column.temperatures;
    t4 += lost * (t3 - t4) / parameters.thermalDepthAtSurface;
    t3 += lost * (t2 - t3) / parameters.thermalDepthBelowSurface;
    t2 += lost * (t1 - t2) * column.inverseDepth;
    column.SetRemainingDepth(column.remainingDepth - lost, zone);
    if (thermodynamics) t4 += energy * zone.surfaceWarming;
}

void RigidRingTire::AddToReport(const TreadElement& element, const Touch& touch) {
    Report& sums = lastReport;
    sums.load += touch.grippingLoad;
    if (touch.grippingLoad > sums.heaviest) {
        sums.heaviest = touch.grippingLoad;
        sums.surface = &element.road.GetTerrain();
        sums.normal = element.normal;
    }
    sums.grip += touch.grip;
    sums.slideSpeed += std::sqrt(touch.slip.Squared()) * touch.grippingLoad;
    sums.lateralSlide += touch.slip.lateral * touch.grippingLoad;
    sums.longitudinalSlide += touch.slip.longitudinal * touch.grippingLoad;
    if (element.state == TreadElement::sticking) sums.sticking += touch.grippingLoad;

    const LateralZone& zone = heat.zones[element.strip + 1u];
    const double flash = parameters.ignition.coefficient * touch.slidingPower * zone.surfaceWarming +
                         ColumnOf(element).Surface();
    sums.burning += zone.area * std::max(flash - parameters.ignition.temperature, 0.0);
}
