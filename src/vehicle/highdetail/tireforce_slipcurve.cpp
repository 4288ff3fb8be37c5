// The slip-curve tyre: finds where the tyre meets the ground, and what it pushes there.
//
// The tyre's shape is a ball about the wheel's centre, cut to the tread's width by two larger balls on the
// axle. It is pressed into eight triangles over the nine ground points around it; the deepest counts.
#include "foundation/units.h"
#include "game/vehicleslot.h"
#include "physics/modelbody.h"
#include "tyre/edgegrip.h"
#include "vehicle/groundpoint.h"
#include "vehicle/highdetail/highdetailwheel.h"
#include "vehicle/vehicle.h"
#include "world/terrainmaterial.h"

namespace {

constexpr double halfPi = pi / 2;

struct Contact {
    double depth = 0;  // m
    Vec3d point;
    const TerrainMaterial* surface = nullptr;
    const CollisionTriangle* triangle = nullptr;
};

// --- shape and ground -----------------------------------------------------------------------------

class TireShape {
  public:
    TireShape(const Vec3d& wheelCentre, const Vec3d& axle, double radius, double halfWidth)
        : centre(wheelCentre), outerRadius(radius) {
        double crown = 0;
        if (radius <= halfWidth) {
            centre += axle * (halfWidth - radius);
            outerRadius = halfWidth;
        } else {
            crown = std::sqrt(radius * radius - halfWidth * halfWidth);
        }
        const Vec3d away = axle * (halfWidth + 1);
        ends = {wheelCentre + away, wheelCentre - away};
        const double reach = 2 * halfWidth + 1;
        endRadius = std::sqrt(crown * crown + reach * reach);
    }

    // How deep the tyre is in a triangle, and where.
    Contact Penetrate(const Vec3d& a, const Vec3d& b, const Vec3d& c) const {
        Contact contact;
        contact.point = ClosestPoint(centre, a, b, c);
        contact.depth = outerRadius - (contact.point - centre).Length();
        for (size_t i = 0; i < ends.size() && contact.depth > 0; ++i) {
            const Vec3d point = ClosestPoint(ends[i], a, b, c);
            const double depth = endRadius - (point - ends[i]).Length();
            if (depth < contact.depth) contact.depth = depth, contact.point = point;
        }
        return contact;
    }

  private:
    static Vec3d ClosestPoint(const Vec3d& p, const Vec3d& a, const Vec3d& b, const Vec3d& c);

    Vec3d centre;
    double outerRadius;
    std::array<Vec3d, 2> ends;
    double endRadius;
};

// The closest point on a triangle, by its Voronoi regions (Ericson, "Real-Time Collision Detection", 5.1.5):
// the point lies over a corner, an edge or the face.
Vec3d TireShape::ClosestPoint(const Vec3d& p, const Vec3d& a, const Vec3d& b, const Vec3d& c) {
    const Vec3d ab = b - a, ac = c - a, ap = p - a;
    const double d1 = Dot(ab, ap), d2 = Dot(ac, ap);
    if (d1 <= 0 && d2 <= 0) return a;
    const Vec3d bp = p - b;
    const double d3 = Dot(ab, bp), d4 = Dot(ac, bp);
    if (d3 >= 0 && d4 <= d3) return b;
    const double vc = d1 * d4 - d3 * d2;
    if (vc <= 0 && d1 >= 0 && d3 <= 0) return a + ab * (d1 / (d1 - d3));
    const Vec3d cp = p - c;
    const double d5 = Dot(ab, cp), d6 = Dot(ac, cp);
    if (d6 >= 0 && d5 <= d6) return c;
    const double vb = d5 * d2 - d1 * d6;
    if (vb <= 0 && d2 >= 0 && d6 <= 0) return a + ac * (d2 / (d2 - d6));
    const double va = d3 * d6 - d5 * d4;
    if (va <= 0 && d4 >= d3 && d5 >= d6) return b + (c - b) * ((d4 - d3) / ((d4 - d3) + (d5 - d6)));
    const double scale = 1 / (va + vb + vc);
    return a + ab * (vb * scale) + ac * (vc * scale);
}

Contact FindContact(const Vec3d& wheelCentre, const TireShape& shape) {
    constexpr double spacing = 0.35, searchRange = 0.7;  // m
    constexpr double bottomless = -3.4028234663852886e38;
    const double middleX = std::nearbyint(wheelCentre.x / spacing) * spacing;
    const double middleZ = std::nearbyint(wheelCentre.z / spacing) * spacing;
    std::array<Vec3d, 9> points;
    std::array<std::optional<GroundPoint>, 9> ground;
    for (size_t i = 0; i < points.size(); ++i) {
        points[i] = {middleX + (double(i / 3) - 1) * spacing, wheelCentre.y,
                     middleZ + (double(i % 3) - 1) * spacing};
        ground[i] = FindGround(points[i], searchRange);
        points[i].y = ground[i] ? ground[i]->height : bottomless;
    }
    struct Triangle {
        uint8_t a, b, c, surface;  // corners, and the point whose surface it has
    };
    constexpr Triangle triangles[] = {{0, 3, 1, 0}, {3, 4, 1, 4}, {1, 4, 2, 1}, {4, 5, 2, 5},
                                      {3, 6, 4, 3}, {6, 7, 4, 7}, {4, 7, 5, 4}, {7, 8, 5, 8}};
    Contact deepest;
    if (ground[4]) deepest.surface = ground[4]->surface;  // also for a wheel in the air
    for (const Triangle& t : triangles) {
        if (!ground[t.a] || !ground[t.b] || !ground[t.c]) continue;
        Contact contact = shape.Penetrate(points[t.a], points[t.b], points[t.c]);
        if (contact.depth <= deepest.depth) continue;
        contact.surface = ground[t.surface]->surface;
        contact.triangle = ground[t.surface]->triangle;
        deepest = contact;
    }
    return deepest;
}

// --- friction -------------------------------------------------------------------------------------

// The slip at which the tyre grips best under a load.
double PeakSlip(const TireLoadCurve& curve, double load) {
    return load > curve.LoadFactor
               ? curve.Mid - curve.HalfRange
               : curve.Mid + curve.HalfRange * std::cos(curve.InverseLoadFactor * load * pi);
}

double EvaluateCurve(const TireSlipCurve* curve, double slip, double peak) {
    return curve ? curve->Evaluate(slip, peak) : 0;  // a tyre without its curve has no grip
}

// Braking and driving have a curve each, blended where the wheel hardly moves.
double EvaluateLongitudinal(const HighDetailWheel& wheel, double slip, double peak, double slipLong) {
    const double speed = std::fabs(wheel.longitudinalVelocity);
    const bool brakes = slipLong * wheel.longitudinalVelocity > 0;
    if (speed >= 1) return EvaluateCurve(brakes ? wheel.brakingCurve : wheel.tractiveCurve, slip, peak);
    const double braking = EvaluateCurve(wheel.brakingCurve, slip, peak);
    const double tractive = EvaluateCurve(wheel.tractiveCurve, slip, peak);
    return braking + (tractive - braking) * (brakes ? 1 - speed : 1 + speed) * 0.5;
}

// The road's directions under the wheel.
struct ContactFrame {
    Vec3d normal, rolling, lateral;
};

ContactFrame MakeContactFrame(HighDetailWheel& wheel, const Vec3d& normal) {
    const Vec3d axle = wheel.wheelBody->orientation.Column(0);
    const double lean = Dot(axle, normal);
    constexpr double lyingFlat = 0.99609375;
    ContactFrame frame{normal, {}, {}};
    if (std::fabs(lean) > lyingFlat) {
        frame.lateral = Cross(normal, wheel.wheelBody->orientation.Column(2)).Normalized();
        frame.rolling = Cross(frame.lateral, normal);
        wheel.camber = lean > 0 ? halfPi : -halfPi;
    } else {
        frame.rolling = Cross(axle, normal).Normalized();
        frame.lateral = Cross(normal, frame.rolling);
        wheel.camber = std::asin(lean);
    }
    return frame;
}

void ComputeSlipForces(HighDetailWheel& wheel, const Contact& contact, double slipLat, double slipLong,
                       double speed) {
    const double slip = std::hypot(slipLat, slipLong);
    double inverse = 0, shareLat = 1, shareLong = 1;  // 1 / slip; squares of the slip's direction
    if (slip > 0) {
        inverse = 1 / slip;
        shareLat = slipLat * slipLat * inverse * inverse;
        shareLong = slipLong * slipLong * inverse * inverse;
    }
    const double peakLoad = wheel.tireLoad + wheel.peakLoadSpeedGain * speed;
    const double peakLat = PeakSlip(wheel.latPeakSlip, peakLoad),
                 peakLong = PeakSlip(wheel.longPeakSlip, peakLoad);
    const double peak = std::sqrt(peakLong * peakLong * shareLong + peakLat * peakLat * shareLat);

    const double curveLat = EvaluateCurve(wheel.latCurve, slip, peak);
    const double curveLong = EvaluateLongitudinal(wheel, slip, peak, slipLong);
    const double perSlip =
        std::sqrt(curveLong * curveLong * shareLong + curveLat * curveLat * shareLat) * inverse;
    wheel.gripUsed = std::min(1.0, wheel.gripUsedScale * perSlip * peak);
    wheel.slipHeatFactor =
        (wheel.slipHeatPeakGain * peak + wheel.slipHeatBase) * wheel.gripUsedScale * perSlip;

    const RoadState road = FindRoadState(*contact.triangle);
    const double water = wheel.wetness = road.water;
    wheel.surfaceGrip =
        contact.surface ? double(contact.surface->dryGrip - contact.surface->wetLoss * float(water)) : 1;
    const double lat = wheel.latLoad.At(wheel.tireLoad) * (wheel.latGripDry - wheel.latGripWetLoss * water);
    const double lon =
        wheel.longLoad.At(wheel.tireLoad) * (wheel.longGripDry - wheel.longGripWetLoss * water);
    wheel.gripLimit = std::sqrt(lon * lon * shareLong + lat * lat * shareLat) *
                      (1 + (road.groove - road.marbles) * 0.0625) * wheel.surfaceGrip * wheel.thermalGrip *
                      GetEdgeGrip(std::cos(wheel.camber)) * wheel.tireLoad;
    if (wheel.gripSpeedFalloff > 0)
        wheel.gripLimit *= wheel.gripSpeedFalloff / (wheel.gripSpeedFalloff + speed);

    wheel.longitudinalForce = -wheel.gripLimit * perSlip * slipLong;
    wheel.lateralForce = -wheel.gripLimit * perSlip * slipLat;
}

// A leaning wheel pulls to the side that it leans to, most at its optimum camber.
void AddCamberForces(HighDetailWheel& wheel) {
    const double thrust = wheel.camberLatEffect * wheel.gripLimit * wheel.gripUsed,
                 lean = std::fabs(wheel.camber);
    if (lean < wheel.optimumCamber) {
        wheel.lateralForce -= thrust * std::sin(wheel.camberRiseScale * wheel.camber);
    } else if (lean < halfPi) {
        const double fading =
            thrust * (std::cos((lean - wheel.optimumCamber) * wheel.camberFallScale) + 1) * 0.5;
        wheel.lateralForce += wheel.camber > 0 ? -fading : fading;
    }
    wheel.longitudinalForce *= 1 - wheel.camberLongEffect * lean;
}

// Soft ground slows a wheel that rolls through it, the more the deeper the tyre is pressed in.
void AddRollingResistance(pmModelBody& body, double perDepth, double depth) {
    body.torque -= body.angularVelocity / std::max(body.angularVelocity.Length(), 1.0) * (perDepth * depth);
}

struct Friction {
    double lateral, longitudinal;
};

// A wheel that stands has no slip to hold it: a spring to the place where it stopped does.
Friction HoldByAnchor(HighDetailWheel& wheel, const ContactFrame& frame, const Contact& contact,
                      double radius, double slideLat, double slideLong, double speed, double time) {
    Friction friction{wheel.lateralForce, wheel.longitudinalForce};
    const Vec3d& centre = wheel.wheelBody->position;
    if (wheel.anchorTime != wheel.noAnchor) {
        Vec3d& anchor = wheel.anchorPoint;
        if (wheel.spinRate != 0) {  // the anchor rolls on with the wheel
            const double way = (radius - contact.depth / 2) * (time - wheel.anchorTime) * wheel.spinRate;
            anchor = {anchor.x + frame.rolling.x * way, contact.point.y, anchor.z + frame.rolling.z * way};
        }
        wheel.anchorTime = time;
        const Vec3d offset(anchor.x - centre.x, anchor.y - contact.point.y, anchor.z - centre.z);
        const double distance = offset.Length();
        constexpr double longest = 0.03, fastest = 5;  // m, m/s
        if (distance >= longest || wheel.slideSpeed >= fastest) {
            wheel.anchorTime = wheel.noAnchor;
        } else {
            const double hold = (1 - wheel.lowSpeedInverse * speed) * (1 - wheel.slideSpeed / fastest);
            const double limit = wheel.gripLimit * (hold * 0.1 + 1);
            double stiffness = wheel.gripLimit * hold * 75;
            if (distance > longest / 2) stiffness *= 2 - distance * 2 / longest;
            const double damping = 2 * std::sqrt(stiffness * wheel.tireLoad);
            const double alongLat = Dot(offset, frame.lateral), alongLong = Dot(offset, frame.rolling);
            friction.lateral += stiffness * alongLat - 0.4 * damping * slideLat;
            friction.longitudinal += stiffness * alongLong - 0.1 * damping * slideLong;
            if (const double total = std::hypot(friction.lateral, friction.longitudinal); total > limit) {
                const double scale = limit / total;
                friction.lateral *= scale, friction.longitudinal *= scale;
                anchor = centre + (frame.lateral * alongLat + frame.rolling * alongLong) * scale;
                anchor.y = contact.point.y;
            }
        }
    }
    if (wheel.anchorTime == wheel.noAnchor) {
        wheel.anchorPoint = {centre.x, contact.point.y, centre.z};
        wheel.anchorTime = time;
    }
    return friction;
}

// The load on the contact, with the rim's share once the tyre is pressed flat.
double ComputeLoad(const HighDetailWheel& wheel, const Vec3d& contactPoint, const Vec3d& normal,
                   double radius, VehicleSlot* owner) {
    const pmModelBody& body = *wheel.wheelBody;
    const double away = Dot(normal, body.velocity);
    const double rate = wheel.speedRadiusBase > 0
                            ? wheel.speedSpringGain * body.velocity.Length() +
                                  wheel.pressureSpringRate * wheel.tirePressure + wheel.pressureSpringBase
                            : wheel.tireSpring;
    double load = rate * wheel.penetration - wheel.tireDamper * away;
    const double rimDepth = wheel.rimRadius - (radius - wheel.penetration);
    if (rimDepth <= 0) return load;
    load += wheel.rimSpring * rimDepth - wheel.rimDamper * away;
    if (wheel.surface && wheel.surface->sparks && owner) {
        const Vec3d rim = contactPoint - normal * wheel.penetration;
        const Vec3d speed = body.velocity + Cross(body.angularVelocity, rim - body.position);
        const Vec3d slide = speed - normal * Dot(speed, normal);
        if (slide.LengthSquared() > wheel.rimSparkSpeed2)
            owner->vehicle->EmitWheelSparks(
                wheel.wheelIndex, {float(slide.x * 0.5), float(slide.y * 0.5 + 2), float(slide.z * 0.5)});
    }
    return load;
}

}  // namespace

void HighDetailWheel::ComputeForce(bool onSlipCurves, double time, VehicleSlot* owner) {
    tireLoad = slipHeatFactor = 0;
    surfaceGrip = 1;
    lateralForce = longitudinalForce = penetration = 0;
    if (onSlipCurves) slideSpeed = gripLimit = gripUsed = 0;
    if (detached) {
        surface = nullptr;
        anchorTime = noAnchor;
        return;
    }
    pmModelBody& body = *wheelBody;
    const Vec3d axle = body.orientation.Column(0);
    if (!onSlipCurves) {  // the rigid-ring tyre has been stepped already
        body.force += ringForce;
        body.torque += ringTorque;
        anchorTime = noAnchor;
        tireLoad = std::max(0.0, ringForce.y);
        lateralForce = Dot(ringForce, axle);
        longitudinalForce = Dot(ringForce, rollingDirection);
        if (surface && tireSpring > 0)
            AddRollingResistance(body, double(surface->resistance), tireLoad / tireSpring);
        return;
    }

    const double radius = speedRadiusBase > 0
                              ? speedRadiusBase + speedRadiusGain * body.velocity.LengthSquared()
                              : tireRadius + std::fabs(spinRate) * radiusSpinGrowth;
    const Contact contact =
        FindContact(body.position, TireShape(body.position, axle, radius, treadHalfWidth));
    surface = contact.surface;
    penetration = contact.depth;
    const Vec3d normal = (body.position - contact.point).Normalized();
    if (contact.depth > 0) tireLoad = ComputeLoad(*this, contact.point, normal, radius, owner);
    if (contact.depth <= 0 || tireLoad < 0) {
        tireLoad = 0;
        anchorTime = noAnchor;
        return;
    }

    const ContactFrame frame = MakeContactFrame(*this, normal);
    Vec3d slipPoint = contact.point - normal * (contact.depth / 2);
    if (rollRadiusBase > 0) {
        const double rolling = rollRadiusBase + rollRadiusSpeedGain * body.velocity.LengthSquared() +
                               rollRadiusLoadScale * std::pow(tireLoad, rollRadiusLoadExponent);
        slipPoint = body.position - normal * rolling;
    }
    const Vec3d slide = body.velocity + Cross(body.angularVelocity, slipPoint - body.position);
    const double slideLat = Dot(slide, frame.lateral), slideLong = Dot(slide, frame.rolling);
    lateralSlideVelocity = slideLat, longitudinalSlideVelocity = slideLong;
    slideSpeed = std::hypot(slideLat, slideLong);
    lateralVelocity = Dot(body.velocity, frame.lateral);
    longitudinalVelocity = Dot(body.velocity, frame.rolling);
    const double speed = std::hypot(lateralVelocity, longitudinalVelocity);
    const bool slow = speed < lowSpeedLimit;
    if (!slow) anchorTime = noAnchor;
    const double slipScale = slow ? lowSpeedInverse : 1 / speed;

    ComputeSlipForces(*this, contact, slideLat * slipScale, slideLong * slipScale, speed);
    AddCamberForces(*this);
    const Friction friction =
        slow ? HoldByAnchor(*this, frame, contact, radius, slideLat, slideLong, speed, time)
             : Friction{lateralForce, longitudinalForce};

    body.force += normal * tireLoad;
    AddRollingResistance(body,
                         (contact.surface ? double(contact.surface->resistance) : 0) + tireRollResistance,
                         contact.depth);
    const double trail = std::sqrt(gripUsed) * trailFactor * tireLoad;
    body.AddForceAtWorldPoint(contact.point + frame.rolling * trail,
                              frame.lateral * friction.lateral + frame.rolling * friction.longitudinal);
}
