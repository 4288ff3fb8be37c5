// A person's hands for tests without a window. All goes through the real input code and shows with the next
// step (`hwInput->Sample`), on the main thread with the frame after it:
//
//     TestWheel wheel;                                  // once the session is loaded
//     session.beforeStep = [&] { wheel.Drive(steering, throttle, brake); };
//     TapControl(CC_SpeedLimiter), TapKey(ScanCode::escape), HoldControl(CC_LookLeft, true);
#pragma once

#include <cstdint>
#include <string>

#include "input/controls.h"
#include "input/scancodes.h"

// --- keys, as messages to the window --------------------------------------------------------------
void HoldKey(int scanCode, bool down);
void TapKey(int scanCode);  // down for one step
// Through the control's key; one that has none is given a spare key first.
void HoldControl(Control control, bool down);
void TapControl(Control control);

// --- game controllers -----------------------------------------------------------------------------
// Plugged in while it lives; the game finds it when it next looks.
class VirtualController {
  public:
    struct Make {
        std::string name = "Test Controller";
        int axes = 4, hats = 1, buttons = 8;
        uint16_t vendor = 0, product = 0;
        bool rumbles = false, isPad = false;
    };
    explicit VirtualController(const Make& make);
    VirtualController() : VirtualController(Make()) {}
    ~VirtualController();
    VirtualController(const VirtualController&) = delete;

    void SetAxis(int axis, double position);  // 0 to 1; they begin at 0.5
    void SetButton(int button, bool down);
    enum HatBits { up = 1, right = 2, down = 4, left = 8 };
    void SetHat(int hat, int bits);
    double heavyMotor = 0, lightMotor = 0;  // 0 to 1, as the game has set them

  private:
    struct _SDL_Joystick* joystick;
};

// A wheel and three pedals, plugged in and assigned: the car gets just the values that it is given.
class TestWheel : public VirtualController {
  public:
    TestWheel();
    void Drive(double steering, double throttle, double brake, double clutch = 0);  // steering: -1 left to 1
};
