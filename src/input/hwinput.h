// The input component: it owns keyboard, mouse and game controllers, samples the controls in every step of
// the simulation thread, and gives the main thread a copy of them once a frame.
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
    // Before the devices, which need them.
    std::array<InputElement, scanCodeCount + joystickCount * JoystickElement::count> elements;
    std::unique_ptr<platform::DeviceLibrary> deviceLibrary;

  public:
    // Guards devices, bindings and force feedback. The plug-in lock may be taken inside it, never around it.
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
    void Reinitialise();  // Post to Restart: finds the devices anew and takes over the settings

    // --- controls ---
    // Simulation thread, every step: its length and the thread's time, s.
    void Sample(double step, double time);
    void TakeFrameInput();                     // main-thread loops outside Run call it before they read input
    static constexpr double frameTime = -333;  // in place of a time: the frame's values
    // What the player does with the car at that simulation time. Each call moves the key ramps by the step.
    [[nodiscard]] VehicleControls ReadControlsAtTime(double time, float step);
    const ControlEntry& GetControl(int32_t control) const { return controls[size_t(control)]; }
    float GetForceFeedbackValue() const;  // the steering force, -1 to 1

    // --- taking over the controller settings ---
    void BindControl(Control control, TriggerMode mode);
    void SetDefaultControlModes();
    void SetDefaultKeyModes();
    void ApplyAxisZones();

    // --- texts ---
    std::array<std::string, controlCount> controlNames;
    void BuildControlNames();
    [[nodiscard]] uint8_t ScanCodeToChar(uint16_t code);  // of a typed key; 0 for none

    // --- game controllers, by their index from 0 ---
    bool AreDevicesKnown() const { return devicesExist; }
    int GetUsedJoystickCount() const { return std::min(int(seenJoysticks.size()), joystickCount); }
    [[nodiscard]] std::optional<std::string> GetDeviceName(int joystick);
    [[nodiscard]] bool IsPluggedIn(const ControlAssignment& input);  // as keys always are
    [[nodiscard]] int32_t GetVendorId(int joystick);  // -1 without a device
    [[nodiscard]] int32_t GetProductId(int joystick);
    void OnDeviceChange();  // from the window's messages
    void CheckDeviceChange();

    // --- a steering wheel's range of rotation, in degrees ---
    bool SetWheelRange(int32_t degrees);  // false when nothing took it
    bool SetWheelRange();                 // from the setting "Steering Wheel Range"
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
    std::vector<platform::ControllerInfo> seenJoysticks;      // also those beyond the four that are used
    std::vector<platform::ControllerInfo> numberedJoysticks;  // in their places, some of which are free
    bool devicesExist = false;
    int deviceChangeCountdown = 0;  // frames
    std::optional<WheelVendorLink> vendorLink;
    std::optional<uint16_t> keyboardLanguage;
};

inline HWInput* hwInput = nullptr;

// Simulation thread: 0 to 1 at the latest sample, and whether it became active in it.
[[nodiscard]] float GetControlValue(int32_t control);
[[nodiscard]] bool IsControlActive(int32_t control);
// Main thread: the same for the frame.
[[nodiscard]] float GetFrameControlValue(int32_t control);
[[nodiscard]] bool IsFrameControlActive(int32_t control);

[[nodiscard]] bool IsControlAssigned(int32_t control);
// What a driver calls the key or button of a control; "" or "-EMPTY-" without one.
[[nodiscard]] std::string GetControlDescription(int32_t control);
