#include "support/testinput.h"

#include <SDL.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <stdexcept>

#include "game/osman.h"
#include "input/controller.h"
#include "input/hwinput.h"

void HoldKey(int scanCode, bool down) {
    osMan->WindowProc({.kind = platform::WindowMessage::key, .index = scanCode, .value = down});
}

void TapKey(int scanCode) {
    HoldKey(scanCode, true);
    HoldKey(scanCode, false);
}

void HoldControl(Control control, bool down) {
    ControlAssignment& assignment = controller->assignments[control].current;
    if (!assignment.IsKey()) {
        ControlAssignment spare{0, scanCodeCount - 1};
        while (std::ranges::count(controller->assignments, spare, &PFController::current)) --spare.element;
        assignment = spare;
        hwInput->SetDefaultControlModes();
    }
    HoldKey(assignment.element, down);
}

void TapControl(Control control) {
    HoldControl(control, true);
    HoldControl(control, false);
}

VirtualController::VirtualController(const Make& make) {
    SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
    SDL_InitSubSystem(SDL_INIT_JOYSTICK);
    SDL_VirtualJoystickDesc description{};
    description.version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION;
    if (make.isPad) description.type = SDL_JOYSTICK_TYPE_GAMECONTROLLER;
    description.name = make.name.c_str();
    description.naxes = Uint16(make.axes), description.nhats = Uint16(make.hats);
    description.nbuttons = Uint16(make.buttons);
    description.vendor_id = make.vendor, description.product_id = make.product;
    description.userdata = this;
    if (make.rumbles)
        description.Rumble = [](void* self, Uint16 heavy, Uint16 light) {
            static_cast<VirtualController*>(self)->heavyMotor = heavy / double(UINT16_MAX);
            static_cast<VirtualController*>(self)->lightMotor = light / double(UINT16_MAX);
            // An SDL2 that is made of SDL3 sets this variable, and takes 0 for a failure.
            return std::getenv("SDL2_COMPAT") ? 1 : 0;
        };
    joystick = SDL_JoystickOpen(SDL_JoystickAttachVirtualEx(&description));
    if (!joystick) throw std::runtime_error(SDL_GetError());
}

VirtualController::~VirtualController() {
    for (int i = 0; i < SDL_NumJoysticks(); ++i)
        if (SDL_JoystickGetDeviceInstanceID(i) == SDL_JoystickInstanceID(joystick))
            SDL_JoystickDetachVirtual(i);
    SDL_JoystickClose(joystick);
    SDL_QuitSubSystem(SDL_INIT_JOYSTICK);
}

void VirtualController::SetAxis(int axis, double position) {
    const auto value = std::lround(std::clamp(position, 0.0, 1.0) * UINT16_MAX) + INT16_MIN;
    SDL_JoystickSetVirtualAxis(joystick, axis, Sint16(value));
}

void VirtualController::SetButton(int button, bool pressed) {
    SDL_JoystickSetVirtualButton(joystick, button, pressed);
}
void VirtualController::SetHat(int hat, int bits) { SDL_JoystickSetVirtualHat(joystick, hat, Uint8(bits)); }

TestWheel::TestWheel() {
    // The machine may have controllers of its own: the test wheel is the newest.
    const std::vector<platform::ControllerInfo> all = platform::ListGameControllers();
    const int index = int(std::ranges::max_element(all, {}, &platform::ControllerInfo::id) - all.begin());
    const auto assign = [&](Control control, int element) {
        controller->assignments[control].current = {index + 1, element};
    };
    assign(CC_SteerLeft, JoystickElement::LowerHalf(0));
    assign(CC_SteerRight, JoystickElement::UpperHalf(0));
    controller->AxisZoneOf(index, 0).current = {0, 0.49999f, 0.5f, 0.50001f,
                                                1};  // no raw value is just 0.5, so the middle is a range
    for (int axis = 1; const Control pedal : {CC_Throttle, CC_Brake, CC_ClutchIn}) {
        assign(pedal, JoystickElement::UpperHalf(axis));
        controller->AxisZoneOf(index, axis++).current = {0, 0, 0, 0, 1};
    }
    Drive(0, 0, 0);
    hwInput->Reinitialise();
}

void TestWheel::Drive(double steering, double throttle, double brake, double clutch) {
    for (int axis = 0; const double position : {(steering + 1) / 2, throttle, brake, clutch})
        SetAxis(axis++, position);
}
