// The plane in which a wet road mirrors a vehicle.
#include "collision/trackheight.h"
#include "foundation/linear.h"
#include "scene/instance.h"
#include "world/vehiclegraphics/vehiclefittings.h"

namespace {

// The plane y = a x + b z + c that lies nearest to the ground under the four wheels.
Plane FitPlaneUnderWheels(const VehicleGraphics& graphics) {
    double equations[3][4] = {};
    for (const WheelGraphics& wheel : graphics.wheels) {
        const Vec3d hub(graphics.ToWorld(wheel.tyre.position));
        const GroundHit ground = QueryTrackGroundHeight(hub, 1);
        const double terms[4] = {hub.x, hub.z, 1,
                                 ground ? ground.height : hub.y - wheel.tyreBounds.maximum.y};
        for (int row = 0; row < 3; ++row)
            for (int column = 0; column < 4; ++column) equations[row][column] += terms[row] * terms[column];
    }
    if (SolveLinear3(equations) != 0) return {{0, 1, 0}, 0};
    const Vec3 normal = Vec3(Vec3d(-equations[0][3], 1, -equations[1][3]).Normalized());
    return {normal, -float(equations[2][3]) * normal.y};
}

}  // namespace

void SetReflectionPlane(const VehicleGraphics& graphics) {
    const Plane plane = FitPlaneUnderWheels(graphics);
    const auto set = [&](Instance& instance) {
        if (instance.flags & Instance::reflected)
            instance.SetReflectPlane(plane.normal.x, plane.normal.y, plane.normal.z, plane.d);
    };
    set(*graphics.body.instance);
    for (const auto& child : graphics.body.instance->children) set(*child);
}
