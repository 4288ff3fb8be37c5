#include "platform/devices.h"

#include <SDL.h>

#include <algorithm>

#include "platform/window.h"

namespace platform {

namespace {

constexpr Uint32 subsystems = SDL_INIT_JOYSTICK | SDL_INIT_HAPTIC;

// The list of controllers changes in whichever thread polls them.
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

}  // namespace

std::unique_ptr<DeviceLibrary> DeviceLibrary::Start() {
    SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
    if (SDL_InitSubSystem(subsystems) != 0) return nullptr;
    // States are polled; as messages they would only fill the queue.
    for (const Uint32 type :
         {SDL_JOYAXISMOTION, SDL_JOYBALLMOTION, SDL_JOYHATMOTION, SDL_JOYBUTTONDOWN, SDL_JOYBUTTONUP})
        SDL_EventState(type, SDL_IGNORE);
    return std::unique_ptr<DeviceLibrary>(new DeviceLibrary);
}

DeviceLibrary::~DeviceLibrary() { SDL_QuitSubSystem(subsystems); }

void GrabKeyboard(Window& window, bool on) {
    SDL_SetWindowKeyboardGrab(static_cast<SDL_Window*>(window.GetLibraryWindow()), SDL_bool(on));
}

std::vector<ControllerInfo> ListGameControllers() {
    std::vector<ControllerInfo> list;
    const HeldJoysticks held;
    for (int i = 0; i < SDL_NumJoysticks(); ++i) {
        const char* name = SDL_JoystickNameForIndex(i);
        list.push_back({SDL_JoystickGetDeviceInstanceID(i), name ? name : "", SDL_JoystickGetDeviceVendor(i),
                        SDL_JoystickGetDeviceProduct(i)});
    }
    return list;
}

std::unique_ptr<GameController> GameController::Open(int32_t id) {
    const HeldJoysticks held;
    for (int i = 0; i < SDL_NumJoysticks(); ++i) {
        SDL_Joystick* handle = SDL_JoystickGetDeviceInstanceID(i) == id ? SDL_JoystickOpen(i) : nullptr;
        if (!handle) continue;
        std::unique_ptr<GameController> controller(new GameController);
        controller->joystick = std::shared_ptr<SDL_Joystick>(handle, SDL_JoystickClose);
        return controller;
    }
    return nullptr;
}

std::optional<ControllerState> GameController::Read() {
    auto* handle = static_cast<SDL_Joystick*>(joystick.get());
    SDL_JoystickUpdate();
    const HeldJoysticks held;
    if (!SDL_JoystickGetAttached(handle)) return {};

    ControllerState state;
    const auto fill = [](auto& values, int count, auto read) {
        for (int i = 0; i < std::min(count, int(values.size())); ++i) values[size_t(i)] = read(i);
    };
    constexpr float range = SDL_JOYSTICK_AXIS_MAX - SDL_JOYSTICK_AXIS_MIN;
    fill(state.axes, SDL_JoystickNumAxes(handle),
         [&](int i) { return float(SDL_JoystickGetAxis(handle, i) - SDL_JOYSTICK_AXIS_MIN) / range; });
    fill(state.hats, SDL_JoystickNumHats(handle),
         [&](int i) { return GetHatAngle(SDL_JoystickGetHat(handle, i)); });
    fill(state.buttons, SDL_JoystickNumButtons(handle),
         [&](int i) { return SDL_JoystickGetButton(handle, i) != 0; });
    return state;
}

}  // namespace platform
