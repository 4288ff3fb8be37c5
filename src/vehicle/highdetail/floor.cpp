#include "vehicle/highdetail/floor.h"

#include "foundation/units.h"
#include "physics/modelbody.h"
#include "vehicle/vehicle.h"
#include "vehicledata/definition/vehicledefinition.h"
#include "world/terrainmaterial.h"

namespace {

constexpr double anchorStiffness = 160000, anchorDamping = 6500;  // N/m, N s/m

}  // namespace

std::optional<GroundPoint> FindGroundBelowChassis(const Vec3d& point) {
    constexpr double rise = 0.15, range = 0.35;  // m
    return FindGround(point + Vec3d(0, rise, 0), range);
}

void CarFloor::Setup(const GarageSetup& setup, const VehicleDefinition& definition, const Vec3d& frontAxle,
                     const Vec3d& rearAxle, double centreHeight) {
    double meanHeight = 0;
    for (int i = 0; i < 4; ++i) meanHeight += setup.GetValue(i, GarageSetup::RideHeight) / 4;
    for (size_t k = 0; k < points.size(); ++k) {
        // Points that were given one by one count from the middle of the car.
        Vec3d origin = (frontAxle + rearAxle) * 0.5;
        if (definition.cornerUndertray && k < 4) origin = k < 2 ? frontAxle : rearAxle;
        origin.y = -centreHeight;
        Point& point = points[k] = {};
        point.place = definition.undertray[k] + origin;
        point.height = point.restHeight =
            k < 4 ? setup.GetValue(int(k), GarageSetup::RideHeight) : meanHeight;
    }
    stiffness = -std::fabs(definition.UndertrayParams[0]);
    damping = -std::fabs(definition.UndertrayParams[1]);
    friction = std::fabs(definition.UndertrayParams[2]);
    anchored = false;
}

void CarFloor::AddForces(pmModelBody& chassis, Vehicle* vehicle) {
    for (Point& point : points) PressOnGround(point, chassis, vehicle);
    for (size_t k = 0; anchored && k < anchors.size(); ++k) {
        const Vec3d offset = chassis.orientation * points[k].place;
        const Vec3d stretch = anchors[k] - chassis.position - offset;
        chassis.AddForceAtPoint(offset,
                                stretch * anchorStiffness - chassis.GetVelocityAt(offset) * anchorDamping);
    }
}

void CarFloor::PressOnGround(Point& point, pmModelBody& chassis, Vehicle* vehicle) const {
    const Vec3d offset = chassis.orientation * point.place, place = chassis.position + offset;
    const auto ground = FindGroundBelowChassis(place);
    point.surface = ground ? ground->surface : nullptr;
    if (!ground) return;
    point.height = place.y - ground->height;
    if (point.height >= 0) return;
    const Vec3d speed = chassis.GetVelocityAt(offset);
    const double away = Dot(speed, ground->normal);
    const double push = stiffness * point.height + damping * away;
    if (push <= 0) return;
    const Vec3d slide = speed - ground->normal * away;
    const double slideSpeed = slide.Length();
    // Below 1 m/s the friction fades with the speed.
    const Vec3d direction = slide / std::max(slideSpeed, 1.0);
    const double held = friction * (point.surface ? double(point.surface->collisionFriction) : 0);
    chassis.AddForceAtPoint(offset, (ground->normal - direction * held) * push);

    if (!vehicle || !point.surface || !point.surface->scraping) return;
    const float intensity = std::min(float(push * slideSpeed / (2048 * 128)), 1.0f);
    if (intensity > vehicle->scrape.intensity)
        vehicle->scrape = {intensity, std::min(float(slideSpeed * 0.01 + 0.5), 2.0f), Vec3(point.place)};
}

void CarFloor::SetAnchors(const pmModelBody& chassis, const std::array<double, 4>& heights) {
    anchored = std::ranges::any_of(heights, [](double h) { return h != 0; });
    if (!anchored) return;
    constexpr double sagPerMass = gravity / (4 * anchorStiffness);  // m/kg
    for (size_t k = 0; k < anchors.size(); ++k) {
        const Point& point = points[k];
        anchors[k] = chassis.orientation * point.place + chassis.position;
        anchors[k].y += heights[k] - point.height + point.restHeight + chassis.mass * sagPerMass;
    }
}
