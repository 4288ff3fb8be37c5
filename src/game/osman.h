// The program among others on the machine: its single instance, its main window and the messages to it.
#pragma once

#include <atomic>
#include <memory>
#include <string_view>

#include "foundation/engineerror.h"
#include "platform/system.h"
#include "platform/window.h"

class OSMan : public GameComponent {
  public:
    // Fails when another instance runs and "+multiple" isn't given.
    [[nodiscard]] int Enter();
    void Exit();

    // Replaces a window that is there already.
    [[nodiscard]] bool CreateMainWindow(int32_t width, int32_t height, bool visible = true);
    void PlaceMainWindow(const platform::WindowPlacement& placement);
    platform::Window* GetMainWindow() const { return mainWindow.get(); }

    // Shows a picture while the program starts; without a name, takes it away.
    void ShowSplash(std::string_view bitmapFile = {});

    // Handles every waiting message of the program's windows.
    void PumpMessages();
    void WindowProc(const platform::WindowMessage& message);
    // Offers a message to the open tool bars before the game gets it; true when one of them has taken it.
    std::function<bool(const platform::WindowMessage&)> offerToToolBars;

    double lastInputTime = 0;  // s of the performance clock at the last key, mouse button or mouse movement
    bool applicationActive = true;
    std::atomic<bool> keyboardFocus = true;  // the simulation thread reads it

  private:
    platform::NamedLock instanceLock;
    std::unique_ptr<platform::Window> mainWindow, splash;
};

inline OSMan* osMan = nullptr;

// An OK box; text and caption are translated.
void ShowMessage(std::string_view text, std::string_view caption);
