// The view backwards. The scene's "REARVIEW" draws into the texture "MIRROR.BMP", which the vehicle's own
// mirrors show, and so do three panels over the picture: the virtual mirror.
#pragma once

#include <cstdint>

class Polygon;
class Texture;
class VehicleGraphics;
class View;

class RearviewMirror {
  public:
    enum Mode : int32_t { off, centreAndSides, centre, sides, modeCount };  // the setting "Rearview"

    RearviewMirror() = default;
    RearviewMirror(const RearviewMirror&) = delete;
    RearviewMirror& operator=(const RearviewMirror&) = delete;
    ~RearviewMirror();

    // Once a session. False while no vehicle has brought the texture.
    [[nodiscard]] bool SetupMirror(View* mainView);
    bool HasView() const { return rearView != nullptr; }
    void UpdateMirrorView(bool on, View* parent);  // it is drawn before its parent
    void SetMirrorMode();                          // after the setting has changed
    void Place(const VehicleGraphics& vehicle) const;
    void DrawPanels() const;
    void RestoreAfterReset() const;  // of the render device

  private:
    void ConfigureRearView();
    void BuildMirrorPolygons();
    void FillPlain() const;
    void HideOwnVehicleForMirror();
    void RestoreOwnVehicleAfterMirror() const;

    View* rearView = nullptr;
    Texture* texture = nullptr;
    Polygon *frame = nullptr, *image = nullptr;
    bool bodyWasVisible = false, bodyWasRendered = false;
};

// Of the virtual mirror, or where the display begins while it does not show; pixels from the left.
[[nodiscard]] float GetLeftMirrorEnd();
