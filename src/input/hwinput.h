// Input devices: keyboard, mouse, game controllers.
#pragma once

#include <array>
#include <cstdint>
#include <mutex>
#include <string>

#include "foundation/engineerror.h"
#include "input/controlreader.h"
#include "input/keyboard.h"
#include "input/mouse.h"

namespace platform {
struct WindowMessage;
}

class HWInput : public GameComponent {
    std::array<InputElement, scanCodeCount + joystickCount * JoystickElement::count> elements;

  public:
    std::recursive_mutex lock;
    KeyboardDevice keyboard{std::span(elements).first<scanCodeCount>(), lock};
    MouseState mouse;

    void SetDefaultControlModes();
    void SetDefaultKeyModes();
    void Enter();
    void Setup();
    void Init();
    void Restart();
    void Update();  // main thread, every frame
    void Sample(double step,
                double time);  // simulation thread, every step: its length and the thread's time, s
    // What the player does with the car at that simulation time; the step's length is that of the key ramps.
    [[nodiscard]] VehicleControls ReadControlsAtTime(double time, float step);
    float GetForceFeedbackValue() const;  // of the last sample
    void TakeFrameInput();                // main-thread loops outside Run, before they read input
    // From the window's messages.
    void OnDeviceChange();
    void OnMouseMessage(const platform::WindowMessage& message);
    void SetWheelRange();  // from the setting "Steering Wheel Range"
    void Post();
    void Exit();
};

inline HWInput* hwInput = nullptr;

// 0 to 1, at the last sample: on the simulation thread.
[[nodiscard]] float GetControlValue(int32_t control);
// The control was not active at the previous sample and is now: on the simulation thread.
[[nodiscard]] bool IsControlActive(int32_t control);
// The same from frame to frame, on the main thread.
[[nodiscard]] bool IsFrameControlActive(int32_t control);
// 0 to 1, in this frame: for held controls, on the main thread.
[[nodiscard]] float GetFrameControlValue(int32_t control);
[[nodiscard]] bool IsControlAssigned(int32_t control);
// What a driver calls the key or button of a control; "" or "-EMPTY-" without one.
[[nodiscard]] std::string GetControlDescription(int32_t control);
