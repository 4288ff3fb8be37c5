// Finding the game controllers and reading their states.
#include "platform/devices.h"

#include <SDL.h>

#include <algorithm>
#include <tuple>

#include "platform/filename.h"
#include "platform/window.h"

namespace platform {

namespace {

constexpr Uint32 subsystems = SDL_INIT_GAMECONTROLLER | SDL_INIT_HAPTIC;

// Locks the list of controllers, which changes in whichever thread polls them.
struct HeldJoysticks {
    HeldJoysticks() { SDL_LockJoysticks(); }
    ~HeldJoysticks() { SDL_UnlockJoysticks(); }
};

int32_t GetHatAngle(Uint8 directions) {
    constexpr Uint8 clockwise[] = {SDL_HAT_UP,   SDL_HAT_RIGHTUP,  SDL_HAT_RIGHT, SDL_HAT_RIGHTDOWN,
                                   SDL_HAT_DOWN, SDL_HAT_LEFTDOWN, SDL_HAT_LEFT,  SDL_HAT_LEFTUP};
    constexpr int32_t eighth = 4500;
    const Uint8* found = std::ranges::find(clockwise, directions);
    return found == std::end(clockwise) ? ControllerState::centred : int32_t(found - clockwise) * eighth;
}

ControllerInfo::Kind GetKind(int index) {
    const SDL_JoystickType type = SDL_JoystickGetDeviceType(index);
    return type == SDL_JOYSTICK_TYPE_WHEEL            ? ControllerInfo::wheel
           : type == SDL_JOYSTICK_TYPE_GAMECONTROLLER ? ControllerInfo::pad
                                                      : ControllerInfo::other;
}

constexpr SDL_GameControllerAxis padAxes[] = {
    SDL_CONTROLLER_AXIS_LEFTX,  SDL_CONTROLLER_AXIS_LEFTY,  SDL_CONTROLLER_AXIS_TRIGGERLEFT,
    SDL_CONTROLLER_AXIS_RIGHTX, SDL_CONTROLLER_AXIS_RIGHTY, SDL_CONTROLLER_AXIS_TRIGGERRIGHT};

ControllerInfo Describe(int index) {
    const char* const name = SDL_JoystickNameForIndex(index);
    ControllerInfo info{SDL_JoystickGetDeviceInstanceID(index), name ? name : "",
                        SDL_JoystickGetDeviceVendor(index), SDL_JoystickGetDeviceProduct(index),
                        GetKind(index)};
    BringToProgramLetters(info.name);                              // it is compared with names from files
    if (SDL_Joystick* const joystick = SDL_JoystickOpen(index)) {  // only an open device tells its axes
        info.axes =
            info.kind == ControllerInfo::pad ? int(std::size(padAxes)) : SDL_JoystickNumAxes(joystick);
        info.buttons = SDL_JoystickNumButtons(joystick);
        SDL_JoystickClose(joystick);
    }
    return info;
}

// A wheel whose pedals are a device of their own has a single axis too, but a dozen buttons or more.
bool IsHandBrake(const ControllerInfo& info) { return info.axes == 1 && info.buttons < 12; }

constexpr float axisRange = SDL_JOYSTICK_AXIS_MAX - SDL_JOYSTICK_AXIS_MIN;

// Reads a pad through the library, which knows how its make and driver number the axes and buttons.
ControllerState ReadPad(SDL_GameController* pad) {
    ControllerState state;
    for (size_t i = 0; i < std::size(padAxes); ++i) {
        const Sint16 value = SDL_GameControllerGetAxis(pad, padAxes[i]);
        const bool isTrigger = padAxes[i] >= SDL_CONTROLLER_AXIS_TRIGGERLEFT;
        state.axes[i] = isTrigger ? float(value) / SDL_JOYSTICK_AXIS_MAX
                                  : float(value - SDL_JOYSTICK_AXIS_MIN) / axisRange;
    }

    const auto isDown = [&](SDL_GameControllerButton button) {
        return SDL_GameControllerGetButton(pad, button) != 0;
    };
    state.hats[0] = GetHatAngle(Uint8(isDown(SDL_CONTROLLER_BUTTON_DPAD_UP) * SDL_HAT_UP |
                                      isDown(SDL_CONTROLLER_BUTTON_DPAD_RIGHT) * SDL_HAT_RIGHT |
                                      isDown(SDL_CONTROLLER_BUTTON_DPAD_DOWN) * SDL_HAT_DOWN |
                                      isDown(SDL_CONTROLLER_BUTTON_DPAD_LEFT) * SDL_HAT_LEFT));
    constexpr SDL_GameControllerButton buttons[] = {
        SDL_CONTROLLER_BUTTON_A,
        SDL_CONTROLLER_BUTTON_B,
        SDL_CONTROLLER_BUTTON_X,
        SDL_CONTROLLER_BUTTON_Y,
        SDL_CONTROLLER_BUTTON_LEFTSHOULDER,
        SDL_CONTROLLER_BUTTON_RIGHTSHOULDER,
        SDL_CONTROLLER_BUTTON_BACK,
        SDL_CONTROLLER_BUTTON_START,
        SDL_CONTROLLER_BUTTON_GUIDE,
        SDL_CONTROLLER_BUTTON_LEFTSTICK,
        SDL_CONTROLLER_BUTTON_RIGHTSTICK,
        SDL_CONTROLLER_BUTTON_MISC1,
        SDL_CONTROLLER_BUTTON_PADDLE1,
        SDL_CONTROLLER_BUTTON_PADDLE2,
        SDL_CONTROLLER_BUTTON_PADDLE3,
        SDL_CONTROLLER_BUTTON_PADDLE4,
        SDL_CONTROLLER_BUTTON_TOUCHPAD,
    };
    std::ranges::transform(buttons, state.buttons.begin(), isDown);
    return state;
}

}  // namespace

std::unique_ptr<DeviceLibrary> DeviceLibrary::Start() {
    SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
    if (SDL_InitSubSystem(subsystems) != 0) return nullptr;
    // States are polled; as messages they would only fill the queue.
    for (const Uint32 type :
         {SDL_JOYAXISMOTION, SDL_JOYBALLMOTION, SDL_JOYHATMOTION, SDL_JOYBUTTONDOWN, SDL_JOYBUTTONUP})
        SDL_EventState(type, SDL_IGNORE);
    SDL_GameControllerEventState(SDL_IGNORE);
    return std::unique_ptr<DeviceLibrary>(new DeviceLibrary);
}

DeviceLibrary::~DeviceLibrary() { SDL_QuitSubSystem(subsystems); }

void GrabKeyboard(Window& window, bool on) {
    SDL_SetWindowKeyboardGrab(static_cast<SDL_Window*>(window.GetLibraryWindow()), SDL_bool(on));
}

// The library lists controllers in the order in which they were plugged in. But assignments go by a
// controller's number, so the same controllers must get the same numbers every time. They are sorted: wheels
// and pedals, hand brakes, pads, and boxes of buttons last. A new one then does not change the numbers of
// those that drive the car.
std::vector<ControllerInfo> ListGameControllers() {
    std::vector<ControllerInfo> list;
    {
        const HeldJoysticks held;
        for (int i = 0; i < SDL_NumJoysticks(); ++i) list.push_back(Describe(i));
    }
    std::ranges::sort(list, {}, [](const ControllerInfo& info) {
        return std::tuple(info.axes == 0, info.kind, IsHandBrake(info), info.vendor, info.product, info.name,
                          info.id);
    });
    return list;
}

std::unique_ptr<GameController> GameController::Open(int32_t id) {
    const HeldJoysticks held;
    for (int i = 0; i < SDL_NumJoysticks(); ++i) {
        SDL_Joystick* handle = SDL_JoystickGetDeviceInstanceID(i) == id ? SDL_JoystickOpen(i) : nullptr;
        if (!handle) continue;
        std::unique_ptr<GameController> controller(new GameController);
        controller->joystick = std::shared_ptr<SDL_Joystick>(handle, SDL_JoystickClose);
        if (SDL_GameController* pad = GetKind(i) == ControllerInfo::pad ? SDL_GameControllerOpen(i) : nullptr)
            controller->pad = std::shared_ptr<SDL_GameController>(pad, SDL_GameControllerClose);
        return controller;
    }
    return nullptr;
}

std::optional<ControllerState> GameController::Read() {
    auto* handle = static_cast<SDL_Joystick*>(joystick.get());
    SDL_JoystickUpdate();
    const HeldJoysticks held;
    if (!SDL_JoystickGetAttached(handle)) return {};
    if (pad) return ReadPad(static_cast<SDL_GameController*>(pad.get()));

    ControllerState state;
    const auto fill = [](auto& values, int count, auto read) {
        for (int i = 0; i < std::min(count, int(values.size())); ++i) values[size_t(i)] = read(i);
    };
    fill(state.axes, SDL_JoystickNumAxes(handle),
         [&](int i) { return float(SDL_JoystickGetAxis(handle, i) - SDL_JOYSTICK_AXIS_MIN) / axisRange; });
    fill(state.hats, SDL_JoystickNumHats(handle),
         [&](int i) { return GetHatAngle(SDL_JoystickGetHat(handle, i)); });
    fill(state.buttons, SDL_JoystickNumButtons(handle),
         [&](int i) { return SDL_JoystickGetButton(handle, i) != 0; });
    return state;
}

}  // namespace platform
