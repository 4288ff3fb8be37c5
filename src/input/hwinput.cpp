// The input component's life and its devices, which may come and go.
#include "input/hwinput.h"

#include <algorithm>

#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "hud/onscreen.h"
#include "input/capture.h"
#include "input/controller.h"
#include "input/controltable.h"
#include "input/devices/keyboardlayout.h"
#include "input/forcefeedback.h"
#include "platform/window.h"
#include "ui/options.h"

void HWInput::Enter() {
    TRACE(2, "Entered HWInput::Enter()");
    TRACE(1, "HKL=0x%08x", platform::GetKeyboardLanguage());
    mouse.LoadCursors();
    HideMouseCursor();
    BuildControlNames();
    if (controller->startHardwareEventMonitor) {
        const std::lock_guard held(lock);
        if (!vendorLink.emplace(wheelDriver).IsAvailable()) vendorLink.reset();
    }
}

void HWInput::Setup() {
    TRACE(2, "Entered HWInput::Setup()");
    const std::lock_guard held(lock);
    keyboard.Create();
    // The device library stays until Exit, because starting it reports every controller as just plugged in.
    if (!deviceLibrary) deviceLibrary = platform::DeviceLibrary::Start();
    if (deviceLibrary)
        seenJoysticks = platform::ListGameControllers();
    else
        TRACE(1, "The host offers no game controllers");
    NumberJoysticks();
    for (size_t i = 0; i < joysticks.size(); ++i)
        i < numberedJoysticks.size() ? joysticks[i].Create(numberedJoysticks[i]) : joysticks[i].Release();
    devicesExist = true;
    if (controller->firstSetWaits) controller->LoadFirstSet();
    SetDefaultControlModes();
    GiveWheelsToVendorLink();
}

// A wheel that is pulled out leaves its number free until it is back, or the pedals would take it and steer.
// Only with a new controller do all stand as the host lists them.
void HWInput::NumberJoysticks() {
    constexpr int32_t pulledOut = -1;  // in place of the device's number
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

void HWInput::Init() {
    TRACE(2, "Entered HWInput::Init()");
    ApplyAxisZones();
    SetDefaultControlModes();
    SetDefaultKeyModes();
    SetWheelRange();
}

void HWInput::Restart() {
    TRACE(2, "Entered HWInput::Restart()");
    mouse.SetRangeToScreen();
    keyboard.FlushTypedKeys();
    forceFeedback->ResetEffects();
}

void HWInput::Update() {
    if (controller->realtimeControllerDetection) CheckDeviceChange();
    TakeFrameInput();
}

void HWInput::Post() {
    TRACE(2, "Entered HWInput::Post()");
    forceFeedback->CloseTweakBar();
    keyboard.SetAllKeyModes(TriggerMode::Repeat);
    ReleaseDevices();
}

void HWInput::Exit() {
    TRACE(2, "Entered HWInput::Exit()");
    const std::lock_guard held(lock);
    vendorLink.reset();
    ReleaseDevices();
    mouse.ReleaseCursors();
    deviceLibrary.reset();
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
    // Without this the rest of a typed line would work the game.
    if (typing) keyboard.ownerMask = KeyboardDevice::ownedByTextEntry;
}

// --- texts ----------------------------------------------------------------------------------------

void HWInput::BuildControlNames() {
    for (const ControlInfo& control : GetControlsInFileOrder())
        controlNames[control.id] = control.displayName;
    for (int control = CC_QuickChat01; control <= CC_QuickChat12; ++control)
        controlNames[size_t(control)] = GetQuickChatLabel(control - CC_QuickChat01 + 1);
}

uint8_t HWInput::ScanCodeToChar(uint16_t code) {
    if (!keyboardLanguage) keyboardLanguage = platform::GetKeyboardLanguage();
    return ConvertTypedKey(code, {platform::IsCapsLockOn(), platform::IsNumLockOn()}, *keyboardLanguage,
                           controller->keyboardLayoutOverride);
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
