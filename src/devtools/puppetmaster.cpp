#include "devtools/puppetmaster.h"

#include <algorithm>
#include <utility>

#include "ai/editor/waypointeditor.h"
#include "camera/editor/adjustbar.h"
#include "camera/editor/cameraeditor.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/config.h"
#include "hud/editor/hudeditor.h"
#include "hud/hudstate.h"
#include "input/devices/mouse.h"
#include "input/forcefeedback.h"
#include "sound/soundeditor.h"
#include "ui/options.h"
#include "world/postfx/postfx.h"
#include "world/render.h"
#include "world/sky/weathergfx.h"
#include "world/vidman.h"
#include "world/weather/weather.h"

namespace {

struct Editor {
    PuppetMaster::EditorMode mode;
    const char* button;
    void (*enter)();
    void (*leave)();
    bool (*isOpen)();
};
constexpr Editor editors[] = {
    {PuppetMaster::waypoints, "Enter AIW Editor", EnterWaypointEditor, LeaveWaypointEditor,
     [] { return waypointEditor->IsActive(); }},
    {PuppetMaster::cameras, "Enter Camera Editor", EnterCameraEditor, LeaveCameraEditor,
     IsCameraEditorActive},
    {PuppetMaster::hud, "Enter HUD Editor", OpenHudEditor, CloseHudEditor,
     [] { return hudState.editorOpen; }},
    {PuppetMaster::sound, "Enter Sound Editor", OpenSoundEditor, CloseSoundEditor, IsSoundEditorOpen},
};

// The menu's other buttons; an editor's has the value of its mode.
enum Toggle : int32_t { forceFeedbackBar = 4, weatherBars = 5, postFxBar = 6, cameraAdjustBar = 7 };

void ToggleBars(int32_t command) {
    if (command >= forceFeedbackBar && command <= cameraAdjustBar)
        TRACE(2, "Editor bars toggled: %d", command);
    if (command == forceFeedbackBar) {
        forceFeedback->IsTweakBarOpen() ? forceFeedback->CloseTweakBar() : forceFeedback->OpenTweakBar();
    } else if (command == weatherBars && weather->gfx) {
        weather->gfx->ShowBars(!weather->gfx->AreBarsOpen());
    } else if (command == postFxBar && render->postFX) {
        render->postFX->IsBarOpen() ? render->postFX->DeleteBar() : render->postFX->CreateBar();
    } else if (command == cameraAdjustBar) {
        ToggleCameraAdjustBar(!IsCameraAdjustBarOpen());
    }
}

void LeaveEditorsBut(PuppetMaster::EditorMode mode) {
    for (const Editor& editor : editors)
        if (editor.mode != mode && editor.isOpen()) editor.leave();
}

}  // namespace

void PuppetMaster::Update() {
    if (!menuOpen) {
        if (options->monitorMode || std::ranges::any_of(editors, [](const Editor& e) { return e.isOpen(); }))
            return;
        OpenMainMenu();
    }
    const int32_t command = hub.Poll();
    for (const Editor& editor : editors)
        if (command == editor.mode) SelectEditor(editor.mode);
    ToggleBars(command);
}

void PuppetMaster::Post() {
    TRACE(2, "Entered PuppetMaster::Post()");
    CloseMainMenu();
    CloseSoundEditor();  // the others go with what they edit
}

void PuppetMaster::SelectEditor(EditorMode mode) {
    LeaveEditorsBut(mode);
    mode == mainMenu ? OpenMainMenu() : CloseMainMenu();
    for (const Editor& editor : editors)
        if (editor.mode == mode) editor.enter();
}

void PuppetMaster::CloseAllEditors() {
    CloseMainMenu();
    LeaveEditorsBut(mainMenu);
}

void PuppetMaster::OpenMainMenu() {
    if (std::exchange(menuOpen, true)) return;
    ShowMouseCursor();
    DevToolBox::CreateBar();
    ShowMainMenu();
    RequestMouseCursor(true);
}

void PuppetMaster::CloseMainMenu() {
    if (!std::exchange(menuOpen, false)) return;
    if (const platform::ToolBar* bar = platform::FindToolBar(DevToolBox::barName))
        menuFolded = bar->GetParameter("", "iconified") == "true";
    HideMouseCursor();
    DevToolBox::DeleteBar();
    RequestMouseCursor(false);
}

void PuppetMaster::ShowMainMenu() {
    hub.Reset("Main Editor Menu");
    const int besideLogo = vidMan->screenHeight / 6;
    hub.Define(FormatText(" position='%d 16' size='220 170' iconified=%s", besideLogo,
                          menuFolded ? "true" : "false"));
    for (const Editor& editor : editors) hub.AddItem("", editor.mode, editor.button);
    hub.AddItem("", forceFeedbackBar, "Toggle Force Feedback Menu");
    hub.AddItem("", weatherBars, "Toggle Weather gfx Menus");
    if (config->UseHDRProcess) hub.AddItem("", postFxBar, "Toggle Post fx Menus");
    if (vidMan->HasSideViews()) hub.AddItem("", cameraAdjustBar, "Toggle Camera Adjust Menu");
}

PuppetMaster::BarPosition PuppetMaster::FindFreeBarPosition(int width, int height) const {
    constexpr std::string_view neighbours[] = {
        DevToolBox::barName, "CamAdjBar", "Headlights", "FFBBar",  "WetBar",
        "TimeBar",           "WindBar",   "ShadowBar",  "MatProps"};
    int left = 99999, right = 0;
    for (const std::string_view name : neighbours) {
        const platform::ToolBar* const bar = platform::FindToolBar(name);
        if (!bar) continue;
        left = std::min(left, int(bar->GetRect().left));
        right = std::max(right, int(bar->GetRect().right));
    }
    if (right < vidMan->screenWidth - width) return {right + 1, 0};
    if (left > width) return {left - width, 0};
    return {vidMan->uiWidth - width - 1, vidMan->uiHeight - height - 1};
}
