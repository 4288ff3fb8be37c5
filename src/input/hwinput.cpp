// The start and end of the input component, and its work between.
#include "input/hwinput.h"

#include <algorithm>

#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "input/capture.h"
#include "input/controller.h"
#include "input/controltable.h"
#include "input/devices/keyboardlayout.h"
#include "input/forcefeedback.h"
#include "platform/window.h"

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
    // The device library stays until `Exit`, because starting it reports every controller as just plugged in.
    if (!deviceLibrary) deviceLibrary = platform::DeviceLibrary::Start();
    if (deviceLibrary)
        seenJoysticks = platform::ListGameControllers();
    else
        TRACE(1, "The host offers no game controllers");
    NumberJoysticks();
    for (size_t i = 0; i < joysticks.size(); ++i)
        i < numberedJoysticks.size() ? joysticks[i].Create(numberedJoysticks[i]) : joysticks[i].Release();
    devicesExist = true;
    controller->FollowDevices();
    if (controller->firstSetWaits) controller->LoadFirstSet();
    SetDefaultControlModes();
    GiveWheelsToVendorLink();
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
    Expect(!physicsThread->IsCurrentThread());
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
