// The camera editor's own views of the track: the one that is flown, and a camera's picture in a corner.
#pragma once

#include <array>
#include <optional>

#include "camera/editor/selection.h"
#include "devtools/mouserectangle.h"

class View;

class FlyView {
  public:
    enum Mode : int32_t {
        tripod,  // the view moves on the level
        free,    // the view moves along and turns about its own axes
        hybrid   // the view moves along its own axes and keeps its horizon
    };
    enum Axis : size_t { pitch, yaw, roll, rightLeft, upDown, foreAft, axisCount };

    int32_t mode = hybrid;
    std::array<bool, axisCount> locks{};

    void Begin();  // starts where the main view stands; does nothing without a scene
    void End();
    View* GetView() const { return view; }  // none while nobody flies
    void Fly(float seconds);
    void ZeroAngle(Axis axis);

  private:
    void TurnWithMouse(float speedFactor, float seconds);
    void Accelerate(float speedFactor, float seconds);
    Vec3 GetMove(const Vec3& along) const;

    View* view = nullptr;                       // owned by the scene
    std::array<float, axisCount> velocities{};  // rad/s and m/s
    std::optional<MouseRectangle::Pixel> anchor;
};

class CameraPreview {
  public:
    void Begin(const CameraPlace& shown);
    void End();
    bool IsOn() const { return view != nullptr; }
    void Follow(const CameraSelection& selection);  // ends when its camera is no longer selected

  private:
    View* view = nullptr;  // owned by the scene
    CameraPlace place;
};
