#include "camera/basecameramanager.h"

#include "game/dynman.h"
#include "scene/view.h"
#include "vehicle/vehicle.h"

void BaseCameraManager::PlaceView(View& placed, const oxaCam::oxaBaseCam& camera, const FieldOfView& fov,
                                  const Vec3& position, const Vec3& angles) {
    // For a camera whose file names no lens, the view keeps its clip planes and angles.
    const oxaCam::oxaBaseCam::Lens& lens = camera.lens;
    if (lens.nearClip > 0 && lens.farClip > lens.nearClip) placed.SetClipPlanes(lens.nearClip, lens.farClip);
    if (fov.vertical > 0 && fov.vertical < 180)
        placed.SetFOV(fov.horizontal * radiansPerDegreeF, fov.vertical * radiansPerDegreeF);
    placed.lodFactor = lens.lodMultiplier;
    if (position.IsFinite() && angles.IsFinite()) placed.SetPositionAndOrientation(position, angles);
}

VehicleGraphics* GetSlotGraphics(const VehicleSlot* slot) {
    return slot && slot->IsInUse() ? slot->vehicle->graphics.get() : nullptr;
}

VehicleGraphics* GetViewedGraphics() { return GetSlotGraphics(dynMan->GetViewedSlot()); }
