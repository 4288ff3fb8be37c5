// The one place where the toolkit meets the game's components.
#include <cstdlib>

#include "foundation/folderregistry.h"
#include "game/framelock.h"
#include "game/osman.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "hud/scene/networkicons.h"
#include "input/hwinput.h"
#include "platform/system.h"
#include "platform/window.h"
#include "render/shaders/shadersystem.h"
#include "ui/drawing/drawing.h"
#include "ui/flow/introandracemovies.h"
#include "ui/menubuffers.h"
#include "ui/options.h"
#include "ui/optionsscreens.h"
#include "world/render.h"
#include "world/vidman.h"

namespace {

class GameMenuHost : public MenuHost {
  public:
    float GetFrameTime() const override { return float(vidMan->frameTime); }

    MenuMouse ReadMouse() override {
        osMan->PumpMessages();
        MouseState& mouse = hwInput->mouse;
        // A frame in which the wheel was turned tells of no click: that waits for the next one.
        const int wheel = std::exchange(mouse.wheel, 0);
        const auto [x, y] = wheel ? std::pair(mouse.x, mouse.y) : mouse.TakePlace();
        const MenuPoint position{(x - vidMan->uiLeft) * designSize.width / std::max(vidMan->uiWidth, 1),
                                 (y - vidMan->uiTop) * designSize.height / std::max(vidMan->uiHeight, 1)};
        if (wheel) return {position, mouse.leftButton, mouse.middleButton, mouse.rightButton, wheel};
        using enum MouseState::Button;
        return {position, mouse.TakeButton(left), mouse.TakeButton(middle), mouse.TakeButton(right)};
    }
    void SetCursorShape(int index) override { hwInput->mouse.SetCursorShape(index); }

    void TakeFrameInput() override {
        osMan->PumpMessages();
        hwInput->TakeFrameInput();
        if (options->endProgram) menuResult = MenuResult::quit;  // the window was closed
    }
    KeyCodes GetMenuKeys() const override { return GetFrameTypedKeys(); }
    KeyCodes GetTextKeys() const override {
        return IsTextEntry() ? hwInput->keyboard.GetFrameTypedKeys() : KeyCodes();
    }
    bool IsTextEntry() const override {
        return hwInput->keyboard.ownerMask & KeyboardDevice::ownedByTextEntry;
    }
    void SetTextEntry(bool on) override {
        hwInput->keyboard.ownerMask = on ? KeyboardDevice::ownedByTextEntry : KeyboardDevice::ownedByGame;
        on ? hwInput->keyboard.SetTextEntryKeyModes() : hwInput->SetDefaultKeyModes();
    }
    bool IsKeyDown(int scanCode) const override { return IsKeyDownInFrame(scanCode); }
    bool WasKeyPressed(int scanCode) const override {
        return hwInput->keyboard.WasKeyPressedInFrame(scanCode);
    }
    char ScanCodeToChar(uint16_t code) const override { return char(hwInput->ScanCodeToChar(code)); }

    // Without a limit a fast graphics card draws thousands of frames a second of a page that stands still.
    // Where a caller steps the simulation, time goes by steps, and there is nothing to wait for.
    void WaitMenuFrame() override {
        // With vertical sync the screen sets the pace. A limit near its own would leave out pictures.
        const double shortestFrame = config->VSync == Config::videoSync ? 0.002 : 0.007;  // s
        vidMan->WaitFrame();
        if (!vidMan->HasScreen() || physicsThread->steppedByCaller) return;
        const FrameUnlock stepsGoOn;
        platform::SleepUntil(lastFrame + shortestFrame);
        lastFrame = platform::PerformanceTime();
    }
    void Pause(int milliseconds) override {
        const FrameUnlock stepsGoOn;
        platform::SleepMs(milliseconds);
    }
    void FadeIn(float seconds) override {
        render->FadeGamma(render->gammaRamp, GammaRamp::identity, seconds);
    }
    bool DrawBusyIndicator() override { return GetMenuTarget() && ::DrawBusyIndicator(); }
    void PurgeChangedShaders() override {
        if (std::exchange(vidMan->shaderPurgePending, false)) PurgeShaderObjectCache();
    }

    void PlayIntro() override {
        if (!std::exchange(introPlayed, true) && vidMan->HasScreen()) PlayIntroMovies();
    }
    void ShowTitlePicture() override {
        if (vidMan->HasScreen()) vidMan->ShowImage("Gametitle.jpg", 0, false);
    }
    void ShowMessageBox(std::string_view caption, std::string_view text) override {
        const FrameUnlock stepsGoOn;
        platform::ShowMessageBox(text, caption);
    }
    // Ends without destroying static objects, which other threads still use.
    [[noreturn]] void EndWithError() override {
        std::fflush(nullptr);
        std::_Exit(EXIT_FAILURE);
    }

    std::string GetUIFolder() const override { return playerFile->GetUIFolder(); }
    std::string GetOptionsFolder() const override { return MakePath(Folder::options); }
    std::string GetLogFolder() const override { return MakePath(Folder::log); }
    bool ShowsToolTips() const override { return playerFile->messageCenterDetail != 0; }
    bool AnimatesBackgrounds() const override { return playerFile->uiBackgroundAnimation != 0; }
    int GetTextureFilter() const override { return playerFile->textureFilter; }
    float GetClickVolume() const override { return playerFile->menuVolume; }
    void SetStartMode(bool multiplayer) override {
        playerFile->SetGameMode(multiplayer ? multiplayerMode : grandPrixMode, false);
    }

  private:
    bool introPlayed = false;
    double lastFrame = 0;  // s
};

}  // namespace

MenuHost& GetGameMenuHost() {
    static GameMenuHost host;
    return host;
}

void CreateMenuBuffers() { SetMenuViewport(GetHudArea()); }

void DestroyMenuBuffers() {
    SetMenuViewport(std::nullopt);
    ReleaseStatusBitmaps();  // a page without a picture may have loaded the picture of the busy indicator
    if (optionsScreens) optionsScreens->ReleaseDeviceObjects();
}

void RefreshMenuLayout() {
    if (optionsScreens) optionsScreens->ReloadFonts();
}
