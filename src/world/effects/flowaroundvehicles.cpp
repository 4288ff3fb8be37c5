#include "world/effects/flowaroundvehicles.h"

#include "game/dynman.h"
#include "vehicle/vehicle.h"
#include "world/specialfx.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

#include <algorithm>

void FlowSphere::PushOutOfFlowSphere(const Vec3& groundNormal, const Vec3& centre, float& height,
                                     Vec3& position) const {
    const Vec3 lowerEdge = position - groundNormal * (height / 2) - (centre - groundNormal * offset);
    if (lowerEdge.LengthSquared() >= radius * radius) return;
    const float above = Dot(lowerEdge, groundNormal);
    const float surfaceSquared = radius * radius - (lowerEdge - groundNormal * above).LengthSquared();
    if (surfaceSquared <= 0) return;
    const float depth = std::sqrt(surfaceSquared) - above;
    if (depth <= 0) return;
    const Vec3 push = groundNormal * depth;
    const float flattening = std::min(height / 2, push.y);
    height -= flattening;
    position += {push.x, push.y - flattening / 2, push.z};
}

void PushOutOfVehicleBox(const VehicleBox& box, const Vec3& step, Vec3& position) {
    const Vec3 from = box.axes.TransposeTimes(position - box.origin),
               to = from + box.axes.TransposeTimes(step);
    for (int axis = 0; axis < 3; ++axis)
        if (std::min(from[axis], to[axis]) >= box.high[axis] ||
            std::max(from[axis], to[axis]) <= box.low[axis])
            return;
    const float sideways = to.x - from.x;
    const bool nearerToLow = box.low.x + box.high.x > from.x + to.x;
    const float x = nearerToLow ? box.low.x - std::max(sideways, 0.f) : box.high.x - std::min(sideways, 0.f);
    position += box.axes.Column(0) * (x - from.x);
}

void SpecialFX::SortVehiclesForFlow() {
    flowList.clear();
    for (int i = 0; i < dynMan->GetActiveCount(); ++i) {
        Vehicle& vehicle = *dynMan->GetSlot(i)->vehicle;
        const VehicleGraphics& graphics = *vehicle.graphics;
        const Vec3 centre = graphics.body.orientation * graphics.flowCentre + graphics.referencePosition;
        if (centre.IsFinite()) flowList.push_back({centre.x + centre.z, centre, &vehicle});
    }
    std::ranges::sort(flowList, {}, &FlowEntry::key);
}

std::span<const SpecialFX::FlowEntry> SpecialFX::FindVehiclesNear(float key, float halfWidth) const {
    const auto first = std::ranges::upper_bound(flowList, key - halfWidth, {}, &FlowEntry::key);
    return {first, std::ranges::upper_bound(first, flowList.end(), key + halfWidth, {}, &FlowEntry::key)};
}
