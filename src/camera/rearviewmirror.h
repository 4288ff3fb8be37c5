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
    // Values of the setting "Rearview".
    enum Mode : int32_t { off, centreAndSides, centre, sides, modeCount };

    RearviewMirror() = default;
    RearviewMirror(const RearviewMirror&) = delete;
    RearviewMirror& operator=(const RearviewMirror&) = delete;
    ~RearviewMirror();

    // Called in every frame until it succeeds. False while no vehicle has brought the mirror's texture.
    [[nodiscard]] bool SetupMirror(View* mainView);
    bool HasView() const { return rearView != nullptr; }
    void UpdateMirrorView(bool on, View* parent);  // the mirror's view is drawn before the parent
    void SetMirrorMode();                          // called after the setting "Rearview" has changed
    void Place(const VehicleGraphics& vehicle) const;
    void DrawPanels() const;
    void RestoreAfterReset() const;  // called after a reset of the render device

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

// The right edge of the virtual mirror's left panel, or the display's left edge while that panel does not
// show; in pixels.
[[nodiscard]] float GetLeftMirrorEnd();
