// Cameras, activation zones and control points in the scene while the camera editor is open: meshes of the
// editors' folder, as particles. A set whose mesh is missing is left out.
#pragma once

#include <array>

#include "camera/editor/selection.h"

class ParticleSystem;

class CameraMarkers {
  public:
    void Load();
    void Unload();
    void Hide();
    void Show(const CameraSelection& selection, int32_t groupMask);

  private:
    // Cameras and control points look different while they are selected: `fixed` has the markers of the fixed
    // cameras that are not selected, `fixed + 1` those of the selected ones.
    enum Set : size_t {
        onboard = 0,
        fixed = 2,
        tracking = 4,
        controlPoint = 6,
        fixedZone = 8,
        trackingZone,
        otherZone,
        count
    };

    void Add(size_t set, const Vec3& viewPosition, const Vec3& viewAngles = {}, float radius = 1);
    void AddZones(const oxaCam::oxaStaticCam& camera, bool all);

    std::array<ParticleSystem*, count> systems{};  // owned by the scene
};
