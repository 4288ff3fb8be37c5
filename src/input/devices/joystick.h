// One game controller: wheel, pedals, stick, gamepad or gear lever. It turns the device's state into the
// values of its input elements. All functions need the input lock, except those that concern the frame.
#pragma once

#include <array>
#include <memory>
#include <span>

#include "input/assignment.h"
#include "input/inputelement.h"
#include "platform/devices.h"

class JoystickDevice {
  public:
    using Elements = std::span<InputElement, JoystickElement::count>;
    explicit JoystickDevice(Elements inputElements) : elements(inputElements) {}

    void Create(const platform::ControllerInfo& attached);
    void Release();
    bool HasDevice() const { return device != nullptr; }
    bool IsReady() const { return ready; }  // the device has answered when it was opened
    const platform::ControllerInfo& GetInfo() const { return info; }
    std::unique_ptr<platform::ForceDevice> motors;  // null without force feedback

    void ApplyZone(int axis, const AxisZone& zone) { zones[size_t(axis)] = zone; }
    void Update(double time);  // `time` is that of the sample, in s
    void TakeFrame() { framePositions = state.axes; }

    // Positions are 0 to 1. A `sign` below 0 stands for the lower half of the axis.
    float GetFramePosition(int axis) const { return framePositions[size_t(axis)]; }
    [[nodiscard]] float GetCentredHalf(int axis, float position, int sign) const;
    [[nodiscard]] float GetHalfWithSensitivity(int axis, float position, int sign, float sensitivity) const;

    struct Snapshot {  // the state of the controller in a frame
        std::array<float, axisCount> positions{};
        std::array<bool, JoystickElement::count> down{};
    };
    [[nodiscard]] Snapshot TakeSnapshot() const;
    Snapshot captureBaseline;

  private:
    bool Poll(double time);
    void Reacquire();
    void Clear();
    float GetHalf(int axis, float position, int sign) const;
    void SetHat(int hat, int32_t angle);

    Elements elements;
    platform::ControllerInfo info;
    std::unique_ptr<platform::GameController> device;
    bool ready = false;
    double lastReacquireTime = 0;  // s
    std::array<AxisZone, axisCount> zones;
    platform::ControllerState state;
    std::array<float, axisCount> framePositions{};
};
