// The game controllers that are plugged in: their numbers, and what happens when one comes or goes.
#include <algorithm>

#include "foundation/text.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "hud/onscreen.h"
#include "input/controller.h"
#include "input/forcefeedback.h"
#include "input/hwinput.h"
#include "platform/window.h"
#include "ui/options.h"

// When a wheel is pulled out, its number stays free until it is back. Otherwise the pedals would get that
// number, and steer. Only when a new controller is plugged in are all numbered as the host lists them.
void HWInput::NumberJoysticks() {
    constexpr int32_t pulledOut = -1;  // instead of the id that the host gave the device
    std::vector<platform::ControllerInfo> places = numberedJoysticks;
    for (platform::ControllerInfo& place : places)
        if (std::ranges::count(seenJoysticks, place) == 0) place.id = pulledOut;
    for (const platform::ControllerInfo& joystick : seenJoysticks) {
        if (std::ranges::count(places, joystick) > 0) continue;
        platform::ControllerInfo before = joystick;
        before.id = pulledOut;
        const auto place = std::ranges::find(places, before);
        if (place == places.end()) {
            numberedJoysticks = seenJoysticks;
            return;
        }
        *place = joystick;
    }
    numberedJoysticks = std::move(places);
}

// --- game controllers -----------------------------------------------------------------------------

void HWInput::ApplyAxisZones() {
    const std::lock_guard held(lock);
    for (int index = 0; index < joystickCount; ++index)
        for (int axis = 0; axis < axisCount; ++axis)
            joysticks[size_t(index)].ApplyZone(axis, controller->AxisZoneOf(index, axis).current);
}

std::optional<std::string> HWInput::GetDeviceName(int joystick) {
    constexpr int longestName = 127;
    const std::lock_guard held(lock);
    if (!joysticks[size_t(joystick)].HasDevice()) return {};
    return CopyStringN(joysticks[size_t(joystick)].GetInfo().name, longestName);
}

bool HWInput::IsPluggedIn(const ControlAssignment& input) {
    if (!input.IsOnJoystick()) return true;
    const std::lock_guard held(lock);
    const JoystickDevice& joystick = joysticks[size_t(input.device - 1)];
    return joystick.HasDevice() && (!input.IsAxis() || input.element / 2 < joystick.GetInfo().axes);
}

int32_t HWInput::GetVendorId(int joystick) {
    const std::lock_guard held(lock);
    return joysticks[size_t(joystick)].HasDevice() ? joysticks[size_t(joystick)].GetInfo().vendor : -1;
}

int32_t HWInput::GetProductId(int joystick) {
    const std::lock_guard held(lock);
    return joysticks[size_t(joystick)].HasDevice() ? joysticks[size_t(joystick)].GetInfo().product : -1;
}

void HWInput::OnDeviceChange() { deviceChangeCountdown = 2; }

void HWInput::CheckDeviceChange() {
    if (deviceChangeCountdown <= 0) return;
    --deviceChangeCountdown;
    const std::lock_guard held(lock);
    if (!devicesExist || !deviceLibrary || platform::ListGameControllers() == seenJoysticks) return;

    if (game->IsRunning() && !options->monitorMode) {
        constexpr int detailLevel = 3;
        const std::string text = TranslateText("Input controller change was detected!");
        physicsThread->IsCurrentThread() ? PostAddMessageEvent(text)
                                         : AddMessageCenterMessage(text, detailLevel);
    }
    options->inputReinitRequested = false;
    Reinitialise();
}

void HWInput::ReleaseDevices() {
    const std::lock_guard held(lock);
    forceFeedback->ReleaseEffects();
    for (JoystickDevice& joystick : joysticks) joystick.Release();
    keyboard.Release();
    devicesExist = false;
}

void HWInput::Reinitialise() {
    const std::lock_guard held(lock);
    const bool typing = keyboard.ownerMask & KeyboardDevice::ownedByTextEntry;
    Post();
    Setup();
    Init();
    Restart();
    // Otherwise the rest of a line that is being typed would control the game.
    if (typing) keyboard.ownerMask = KeyboardDevice::ownedByTextEntry;
}
