// How vehicles push particles out of their way.
#pragma once

#include "foundation/vector.h"

// The air goes over a vehicle as over a sphere that is sunk into the ground below it.
struct FlowSphere {
    float radius = 4, offset = 3.1f;  // m; `offset` leads from the vehicle's centre down to the sphere's

    float GetReach() const { return radius + offset; }
    // Lifts a cloud, and flattens it, until its lower edge lies on the sphere.
    void PushOutOfFlowSphere(const Vec3& groundNormal, const Vec3& centre, float& height,
                             Vec3& position) const;
};

struct VehicleBox {
    Vec3 origin;
    Matrix33 axes;
    Vec3 low, high;
};

// Moves a particle whose next step would meet the box to the nearer of its two sides.
void PushOutOfVehicleBox(const VehicleBox& box, const Vec3& step, Vec3& position);
