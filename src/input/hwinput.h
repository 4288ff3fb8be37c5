// The input component. It owns the keyboard, the mouse and the game controllers, samples the controls in
// every step of the simulation thread, and once a frame copies them for the main thread.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "foundation/engineerror.h"
#include "input/controlshaping.h"
#include "input/devices/joystick.h"
#include "input/devices/keyboard.h"
#include "input/devices/mouse.h"
#include "input/devices/wheelvendorlink.h"

class HWInput : public GameComponent {
    // Declared before the devices, which hold references to it.
    std::array<InputElement, scanCodeCount + joystickCount * JoystickElement::count> elements;
    std::unique_ptr<platform::DeviceLibrary> deviceLibrary;

  public:
    // Guards devices, bindings and force feedback. A thread that has this lock may take the plug-in lock, but
    // not the other way round.
    std::recursive_mutex lock;
    KeyboardDevice keyboard{std::span(elements).first<scanCodeCount>(), lock};
    MouseState mouse;
    std::array<JoystickDevice, joystickCount> joysticks{MakeJoystick(0), MakeJoystick(1), MakeJoystick(2),
                                                        MakeJoystick(3)};
    platform::WheelDriver wheelDriver;

    // --- life: devices exist from Setup to Post ---
    void Enter();
    void Setup();
    void Init();
    void Restart();
    void Update();  // main thread, every frame
    void Post();
    void Exit();
    void Reinitialise();  // finds the devices anew and applies the settings

    // --- controls ---
    // Simulation thread, every step: `step` is its length, `time` the thread's time, both in s.
    void Sample(double step, double time);
    void TakeFrameInput();                     // called by loops of the main thread before they read input
    static constexpr double frameTime = -333;  // `ReadControlsAtTime` gives the frame's values for it
    // What the player does with the car at that simulation time. Each call moves the ramps of keys on by
    // `step`.
    [[nodiscard]] VehicleControls ReadControlsAtTime(double time, float step);
    const ControlEntry& GetControl(int32_t control) const { return controls[size_t(control)]; }
    float GetForceFeedbackValue() const;  // the steering force; see `ForceFeedback::GetSteeringOutput`

    // --- applying the controller settings ---
    void BindControl(Control control, TriggerMode mode);
    void SetDefaultControlModes();
    void SetDefaultKeyModes();
    void ApplyAxisZones();

    // --- texts ---
    std::array<std::string, controlCount> controlNames;
    void BuildControlNames();
    [[nodiscard]] uint8_t ScanCodeToChar(uint16_t code);  // the character of a typed key; 0 for none

    // --- game controllers, by their index from 0 ---
    bool AreDevicesKnown() const { return devicesExist; }
    int GetUsedJoystickCount() const { return std::min(int(seenJoysticks.size()), joystickCount); }
    [[nodiscard]] std::optional<std::string> GetDeviceName(int joystick);
    [[nodiscard]] bool IsPluggedIn(const ControlAssignment& input);  // always true for keys
    [[nodiscard]] int32_t GetVendorId(int joystick);                 // -1 when there is no device
    [[nodiscard]] int32_t GetProductId(int joystick);
    void OnDeviceChange();  // called for messages of the window
    void CheckDeviceChange();

    // --- a steering wheel's range of rotation, in degrees ---
    bool SetWheelRange(int32_t degrees);  // false when no wheel can have taken the range
    bool SetWheelRange();                 // sets the range of the setting "Steering Wheel Range"
    [[nodiscard]] std::optional<int32_t> GetWheelRange();
    void HandleVendorMessage(const platform::WindowMessage& message);

  private:
    JoystickDevice MakeJoystick(size_t index) {
        constexpr size_t count = JoystickElement::count;
        return JoystickDevice(std::span(elements).subspan(scanCodeCount + index * count).first<count>());
    }
    const InputElement* GetInputElement(ControlAssignment assignment) const;
    void ApplyPluginControls();
    double GetSampleTime(double simulationTime) const;
    void NumberJoysticks();
    void ReleaseDevices();
    void GiveWheelsToVendorLink();

    ControlEntries controls;
    ControlSampleRing ring;
    ControlShapingState shaping;
    // All that are plugged in, also those beyond the four that are used.
    std::vector<platform::ControllerInfo> seenJoysticks;
    // In the order of their numbers; the device of a number may have been pulled out.
    std::vector<platform::ControllerInfo> numberedJoysticks;
    bool devicesExist = false;
    int deviceChangeCountdown = 0;  // frames in which a change is still looked for
    std::optional<WheelVendorLink> vendorLink;
    std::optional<uint16_t> keyboardLanguage;
};

inline HWInput* hwInput = nullptr;

// Simulation thread: the value in the latest sample, 0 to 1, and whether the control became active in that
// sample.
[[nodiscard]] float GetControlValue(int32_t control);
[[nodiscard]] bool IsControlActive(int32_t control);
// Main thread: the value in the latest frame, and whether the control became active in that frame.
[[nodiscard]] float GetFrameControlValue(int32_t control);
[[nodiscard]] bool IsFrameControlActive(int32_t control);

[[nodiscard]] bool IsControlAssigned(int32_t control);
// What drivers call the key or button that is assigned to a control; "" or "-EMPTY-" without one.
[[nodiscard]] std::string GetControlDescription(int32_t control);
