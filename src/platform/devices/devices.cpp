/*
 * Lists, opens and polls joysticks through SDL, whose joystick and haptic parts run from
 * DeviceLibrary::Start until that object is destroyed. A caller picks an id from
 * ListGameControllers, passes it to GameController::Open and then calls Read for each new state.
 * SDL's indices shift as devices come and go, so they are used only under the joystick lock, while
 * the instance id identifies a device between calls.
 */
#include "platform/devices.h"

#include <SDL.h>

#include <algorithm>
#include <tuple>

#include "platform/window.h"

namespace platform {

namespace {

// Start and the destructor must name the same parts, because SDL counts the starts and stops of
// each.
constexpr Uint32 subsystems = SDL_INIT_JOYSTICK | SDL_INIT_HAPTIC;

// The list of controllers changes in whichever thread polls them.
struct HeldJoysticks {
    HeldJoysticks() { SDL_LockJoysticks(); }
    ~HeldJoysticks() { SDL_UnlockJoysticks(); }
};

// The position in the clockwise table gives the angle: right is entry 2, so 2 * 4500 = 9000. A hat
// at rest, or an impossible mix of directions, is not in the table and counts as centred.
int32_t GetHatAngle(Uint8 directions) {
    constexpr Uint8 clockwise[] = {SDL_HAT_UP,   SDL_HAT_RIGHTUP,  SDL_HAT_RIGHT, SDL_HAT_RIGHTDOWN,
                                   SDL_HAT_DOWN, SDL_HAT_LEFTDOWN, SDL_HAT_LEFT,  SDL_HAT_LEFTUP};
    constexpr int32_t eighth = 4500;
    const Uint8* found = std::ranges::find(clockwise, directions);
    return found == std::end(clockwise) ? ControllerState::centred : int32_t(found - clockwise) * eighth;
}

}  // namespace

std::unique_ptr<DeviceLibrary> DeviceLibrary::Start() {
    // Lets states arrive while the window lacks the focus. It is set before the start so that it
    // holds from the beginning.
    SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
    if (SDL_InitSubSystem(subsystems) != 0) return nullptr;
    // States are polled; as messages they would only fill the queue.
    for (const Uint32 type :
         {SDL_JOYAXISMOTION, SDL_JOYBALLMOTION, SDL_JOYHATMOTION, SDL_JOYBUTTONDOWN, SDL_JOYBUTTONUP})
        SDL_EventState(type, SDL_IGNORE);
    // The constructor is private, which rules out make_unique.
    return std::unique_ptr<DeviceLibrary>(new DeviceLibrary);
}

DeviceLibrary::~DeviceLibrary() { SDL_QuitSubSystem(subsystems); }

void GrabKeyboard(Window& window, bool on) {
    SDL_SetWindowKeyboardGrab(static_cast<SDL_Window*>(window.GetLibraryWindow()), SDL_bool(on));
}

// The library lists them as they were plugged in. But assignments go by a controller's number, and the same
// controllers must have the same ones again. Pads stand last: one more does not move a wheel or its pedals.
std::vector<ControllerInfo> ListGameControllers() {
    // Wheels get 0, other devices 1 and pads 2. The tuples below compare this rank first and the
    // id last, so the id decides only between devices that are otherwise alike.
    const auto getRank = [](SDL_JoystickType type) {
        return type == SDL_JOYSTICK_TYPE_WHEEL ? 0 : type == SDL_JOYSTICK_TYPE_GAMECONTROLLER ? 2 : 1;
    };
    std::vector<std::tuple<int, uint16_t, uint16_t, std::string, int32_t>> found;
    {
        const HeldJoysticks held;
        for (int i = 0; i < SDL_NumJoysticks(); ++i) {
            const char* name = SDL_JoystickNameForIndex(i);
            found.emplace_back(getRank(SDL_JoystickGetDeviceType(i)), SDL_JoystickGetDeviceVendor(i),
                               SDL_JoystickGetDeviceProduct(i), name ? name : "",
                               SDL_JoystickGetDeviceInstanceID(i));
        }
    }
    std::ranges::sort(found);
    std::vector<ControllerInfo> list;
    for (const auto& [rank, vendor, product, name, id] : found) list.push_back({id, name, vendor, product});
    return list;
}

std::unique_ptr<GameController> GameController::Open(int32_t id) {
    const HeldJoysticks held;
    for (int i = 0; i < SDL_NumJoysticks(); ++i) {
        // A device that matches but cannot be opened is passed over, and the search ends with
        // none.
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
    // Fills no more than the array holds; entries that the device lacks keep their defaults, such
    // as a centred hat.
    const auto fill = [](auto& values, int count, auto read) {
        for (int i = 0; i < std::min(count, int(values.size())); ++i) values[size_t(i)] = read(i);
    };
    // The range is 65535: a raw -32768 becomes 0, 32767 becomes 1, and a stick at 0 lands just
    // above 0.5.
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
