// The program's window, its splash picture, and that only one instance runs.
#include "game/osman.h"

#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/commandline.h"
#include "game/framelock.h"
#include "game/game.h"
#include "input/forcefeedback.h"
#include "input/hwinput.h"
#include "ui/options.h"

void ShowMessage(std::string_view text, std::string_view caption) {
    platform::ShowMessageBox(TranslateText(text), TranslateText(caption));
}

int OSMan::Enter() {
    TRACE(2, "Entered OSMan::Enter()");
    if (!HasOption("+multiple") && !instanceLock.Take(FormatText("Global\\%s_APP_MUTEX_", programName))) {
        ShowMessage(FormatText("Another instance of %s is already running.", programName), "Error");
        return 1;
    }
    return 0;
}

void OSMan::Exit() {
    TRACE(2, "Entered OSMan::Exit()");
    if (mainWindow) platform::KeepDisplayAwake(false);
    mainWindow.reset();
    splash.reset();
    instanceLock.Release();
}

bool OSMan::CreateMainWindow(int32_t width, int32_t height, bool visible) {
    mainWindow = platform::Window::Create(programName, {width, height}, visible);
    if (!mainWindow) return false;
    platform::KeepDisplayAwake(true);
    return true;
}

void OSMan::PlaceMainWindow(const platform::WindowPlacement& placement) {
    if (mainWindow) mainWindow->Place(placement);
}

void OSMan::ShowSplash(std::string_view bitmapFile) {
    splash.reset();
    if (bitmapFile.empty()) return;
    if (const auto picture = ReadWholeFile(bitmapFile)) splash = platform::Window::CreateSplash(*picture);
}

void OSMan::PumpMessages() {
    const FrameUnlock stepsGoOn;
    platform::PumpMessages([this](const platform::WindowMessage& message) { WindowProc(message); });
}

void OSMan::WindowProc(const platform::WindowMessage& message) {
    using Message = platform::WindowMessage;
    // The game always gets the release of a key, even when a tool bar takes it: the key may have been pressed
    // in the game, and would stay down.
    const bool keyReleased = message.kind == Message::key && !message.value;
    if (offerToToolBars && offerToToolBars(message) && !keyReleased) return;
    hwInput->HandleVendorMessage(message);
    switch (message.kind) {
        case Message::quit:
            options->endAtOnce = options->endProgram.exchange(true);
            break;
        case Message::keyboardFocus:
            keyboardFocus = applicationActive = message.value != 0;
            hwInput->mouse.OnMessage(message);
            if (applicationActive && game->IsRunning()) {
                forceFeedback->ResetEffects();
                hwInput->SetWheelRange();
            }
            break;
        case Message::deviceChange:
            hwInput->OnDeviceChange();
            break;
        case Message::mouseMove:
        case Message::mouseButton:
        case Message::mouseWheel:
            hwInput->mouse.OnMessage(message);
            lastInputTime = platform::PerformanceTime();
            break;
        case Message::key:
            // Without a window manager no message announces the focus. So a pressed key counts as the focus.
            if (message.value) keyboardFocus = true;
            hwInput->keyboard.OnKeyMessage(message.index, message.value != 0);
            lastInputTime = platform::PerformanceTime();
            break;
        default:
            break;
    }
}
