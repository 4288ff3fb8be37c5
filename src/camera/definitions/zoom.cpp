// How cameras zoom: by the keys, and a tracking camera by itself with the distance of its target.
#include <algorithm>

#include "camera/definitions/trackingcam.h"

namespace oxaCam {

void oxaBaseCam::Zoom(float amount, float time) {
    constexpr float widest = 170, narrowest = 3;
    const float factor = 1 - amount * time;
    const FieldOfView zoomed{fov.horizontal * factor, fov.vertical * factor};
    if (zoomed.horizontal <= widest && zoomed.vertical > narrowest) fov = zoomed;
}

// From 44 m on the lens narrows with the distance, so that the target keeps its size in the picture. It
// narrows to a tenth at most.
void oxaTrackingCam::ZoomToDistance(float distance) {
    constexpr float fullLensDistance = 35, narrowest = 0.1f, bendFrom = 0.8f, bendTo = 1.2f;
    float factor = std::clamp(fullLensDistance / distance, narrowest, bendTo);
    if (const float bend = factor - bendFrom; bend > 0) factor -= 1.25f * bend * bend;
    fov = {lens.baseFov.horizontal * factor, lens.baseFov.vertical * factor};
}

}  // namespace oxaCam
