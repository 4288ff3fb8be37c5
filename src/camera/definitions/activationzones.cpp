// The zones in which a trackside camera becomes the active one.
#include <algorithm>

#include "camera/definitions/staticcam.h"

namespace oxaCam {

float oxaStaticCam::GetActivationDistance(const Vec3& target) const {
    float smallest = noZone;
    for (const ActivationZone& zone : zones)
        smallest = std::min(smallest, (zone.location + target).LengthSquared() - zone.radius * zone.radius);
    return smallest;
}

void oxaStaticCam::SetActivationLocation(const Vec3& location) {
    if (current.zone < zones.size()) zones[current.zone].location = location;
}

bool oxaStaticCam::DeleteActivationLocation() {
    if (zones.size() <= 1 || current.zone >= zones.size()) return false;
    zones.erase(zones.begin() + ptrdiff_t(current.zone));
    current.zone = 0;
    return true;
}

void oxaStaticCam::CollapseActivationZone() {
    if (current.zone < zones.size()) zones[current.zone].radius = 1;
}

ActivationZone& oxaStaticCam::GetActivationZone(int32_t n) {
    const size_t index = n < 0 ? current.zone : size_t(n);
    return index < zones.size() ? zones[index] : zoneBeingRead;
}

}  // namespace oxaCam
