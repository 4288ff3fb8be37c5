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

    View* view = nullptr;  // the view that the manager places

    virtual void Update() = 0;       // reads its keys and places the view for this frame
    virtual void ResetCamera() = 0;  // the active camera starts afresh
    virtual oxaCam::oxaBaseCam* GetActiveCamera() = 0;
    virtual oxaCam::oxaBaseCam* FindCamera(std::string_view name) = 0;
    static void PlaceView(View& placed, const oxaCam::oxaBaseCam& camera, const FieldOfView& fov,
                          const Vec3& position, const Vec3& angles);
};

// Turns a view's angles into a vehicle's, and back: a view looks along +z and turns the other way.
[[nodiscard]] inline Vec3 SwapViewAngles(const Vec3& angles) {
    return {angles.x, std::numbers::pi_v<float> - angles.y, angles.z};
}

// None for a slot without a vehicle. Cameras follow a vehicle as it is drawn, not as it is simulated.
[[nodiscard]] VehicleGraphics* GetSlotGraphics(const VehicleSlot* slot);
[[nodiscard]] VehicleGraphics* GetViewedGraphics();

// Brings up to date what the vehicles show and how they sound. Both depend on the view.
void RefreshVehicleViews();
// A `ForcedView`: what the server allows the player while he drives and watches himself.
[[nodiscard]] int32_t GetForcedView();
void LimitFreeMove(Vec3& offset);              // keeps the eye near its place in a forced view
[[nodiscard]] int32_t GetShownStartingView();  // the present camera's; `firstOnboard` for any onboard one
[[nodiscard]] bool IsDrivingOwnView();         // the player drives, and watches his own vehicle
