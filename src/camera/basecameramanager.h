// What the manager of the cameras on the vehicle and that of the trackside cameras have in common.
#pragma once

#include <numbers>
#include <string_view>

#include "camera/definitions/basecam.h"
#include "foundation/units.h"

class VehicleGraphics;
class VehicleSlot;
class View;

class BaseCameraManager {
  public:
    virtual ~BaseCameraManager() = default;

    View* view = nullptr;  // that it places

    virtual void Update() = 0;       // reads its keys and places the view for this frame
    virtual void ResetCamera() = 0;  // the active camera starts afresh
    virtual oxaCam::oxaBaseCam* GetActiveCamera() = 0;
    virtual oxaCam::oxaBaseCam* FindCamera(std::string_view name) = 0;
    static void PlaceView(View& placed, const oxaCam::oxaBaseCam& camera, const FieldOfView& fov,
                          const Vec3& position, const Vec3& angles);
};

// A view looks along +z and turns the other way than a vehicle: from the angles of either to the other's.
[[nodiscard]] inline Vec3 SwapViewAngles(const Vec3& angles) {
    return {angles.x, std::numbers::pi_v<float> - angles.y, angles.z};
}

// None for a slot without a vehicle. Cameras follow a vehicle as it is drawn, not as it is simulated.
[[nodiscard]] VehicleGraphics* GetSlotGraphics(const VehicleSlot* slot);
[[nodiscard]] VehicleGraphics* GetViewedGraphics();

// What a vehicle shows, and how it sounds, depends on the view and on whose it is.
void RefreshVehicleViews();
// A `ForcedView`: what the server allows the player while he drives and watches himself.
[[nodiscard]] int32_t GetForcedView();
void LimitFreeMove(Vec3& offset);              // of the eye, as far as a forced view lets it
[[nodiscard]] int32_t GetShownStartingView();  // the `StartingView` that the present camera would be
[[nodiscard]] bool IsDrivingOwnView();         // the player drives, and watches his own vehicle
