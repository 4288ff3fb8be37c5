// The tread as a brush: every element on the ground is a bristle that is pressed in, and bent until its tip
// slides. Grip: treadfriction.cpp. What the sliding costs: treadwear.cpp.
#include "tyre/quasistatic/elements.h"
#include "tyre/rigidring/rigidringtire.h"
#include "tyre/rigidring/treadtouch.h"

using tyre_physics::tiny;
using Parameters = RigidRingRealtimeParameters;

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
    // The springs of a round tyre do not turn it about its axle. Those of a ring of single bristles would, so
    // that part of the torque is taken off.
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

    // On the ground an element's temperatures change too fast to wait for its section's turn.
    const LateralZone& zone = heat.zones[element.strip + 1u];
    ThermalColumn& column = ColumnOf(element);
    const double toRoad = touch.road.temperature - column.Surface();
    column.Conduct(step, zone);
    column.pendingTime -= step;
    if (touch.load > 0)
        column.Surface() +=
            zone.area * parameters.groundContactConductance[0] * toRoad * step * zone.surfaceWarming;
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
        case TreadElement::inAir: {  // the element came down during the step
            const double rising = Dot(element.normal, touch.velocity);
            const double since =
                rising < 0 ? std::min(touch.depth / (step * -rising), 1.0) : 0;  // share of the step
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
