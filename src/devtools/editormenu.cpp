/*
 * Runs the menu from which the editors are opened, and sees to it that one gives way to another.
 * `Update` polls the menu's buttons and looks the command up in two tables: an editor goes through
 * `SelectEditor`, which closes the menu, while a bar toggle leaves the menu open. A new editor or
 * toggle therefore needs only a table row. `menuOpen` guards opening and closing, so that repeated
 * calls do nothing.
 */
#include "devtools/editormenu.h"

#include <algorithm>
#include <utility>

#include "ai/editor/waypointeditor.h"
#include "camera/editor/cameraeditor.h"
#include "camera/editor/threescreensbar.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/config.h"
#include "hud/editor/hudeditor.h"
#include "hud/hudstate.h"
#include "hud/onscreen.h"
#include "input/devices/mouse.h"
#include "input/forcefeedback.h"
#include "sound/developerpanel.h"
#include "ui/options.h"
#include "world/editor/lightbars.h"
#include "world/postfx/postfx.h"
#include "world/render.h"
#include "world/sky/weathergfx.h"
#include "world/vehiclegraphics/vehiclegenfile.h"
#include "world/vidman.h"
#include "world/weather/weather.h"

namespace {

// What the menu needs to know of an editor. `isOpen` asks the editor itself, so the menu also
// notices when one was closed by other means.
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

// A button of the menu that opens a tool bar, and closes it again.
struct BarToggle {
    int32_t command;  // differs from every `EditorMode`
    const char* button;
    bool (*isOffered)();
    void (*toggle)();
};
bool Always() { return true; }
constexpr BarToggle barToggles[] = {
    {4, "Toggle Force Feedback Menu", Always,
     [] {
         forceFeedback->IsTweakBarOpen() ? forceFeedback->CloseTweakBar() : forceFeedback->OpenTweakBar();
     }},
    {5, "Toggle Weather gfx Menus", Always,
     [] {
         // The weather may have no graphics, and then the button does nothing.
         if (weather->gfx) weather->gfx->ShowBars(!weather->gfx->AreBarsOpen());
     }},
    {6, "Toggle Post fx Menus", [] { return bool(config->UseHDRProcess); },
     [] {
         if (render->postFX)
             render->postFX->IsBarOpen() ? render->postFX->DeleteBar() : render->postFX->CreateBar();
     }},
    {7, "Toggle Camera Adjust Menu", [] { return vidMan->HasSideViews(); },
     [] { ToggleCameraAdjustBar(!IsCameraAdjustBarOpen()); }},
    {9, "Toggle Light & Wiper Menus", Always,
     [] { AreLightBarsOpen() ? CloseLightBars() : OpenLightBars(); }},
};

// The table has no row for `mainMenu`, so passing that mode closes all four editors. Only open
// ones are left, which spares `leave` a call for an editor that was never entered.
void LeaveEditorsBut(PuppetMaster::EditorMode mode) {
    for (const Editor& editor : editors)
        if (editor.mode != mode && editor.isOpen()) editor.leave();
}

}  // namespace

void PuppetMaster::Update() {
    // With the menu closed and no editor open, the menu comes back by itself, so leaving an editor
    // leads back to it. Monitor mode prevents that. While an editor is open, the function returns
    // before `Poll` and takes no button press away from it.
    if (!menuOpen) {
        if (options->monitorMode || std::ranges::any_of(editors, [](const Editor& e) { return e.isOpen(); }))
            return;
        OpenMainMenu();
    }
    // Kept in a local variable, since `SelectEditor` closes the menu and deletes the bar while the
    // loops still compare the command.
    const int32_t command = hub.Poll();
    for (const Editor& editor : editors)
        if (command == editor.mode) SelectEditor(editor.mode);
    for (const BarToggle& bars : barToggles)
        if (command == bars.command) {
            TRACE(2, "Editor bars toggled: %d", command);
            bars.toggle();
        }
}

void PuppetMaster::Post() {
    TRACE(2, "Entered PuppetMaster::Post()");
    CloseMainMenu();
    CloseSoundEditor();  // the other editors close together with what they edit
}

void PuppetMaster::SelectEditor(EditorMode mode) {
    // The order matters because the tool bar is shared. The other editors leave first, then the
    // menu deletes its bar, and only then does the new editor enter; entered earlier, it could
    // lose a bar it had just filled.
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
    // A second call stops here, so each request for the mouse cursor is matched by one release in
    // `CloseMainMenu`.
    if (std::exchange(menuOpen, true)) return;
    ShowMouseCursor();
    // Must come before `ShowMainMenu`: without a bar the buttons would be dropped, and that would
    // count as success.
    DevToolBox::CreateBar();
    ShowMainMenu();
    RequestMouseCursor(true);
    // Taking the lines out while showing them empties the list, so reopening the menu does not
    // repeat them.
    for (const std::string& line : std::exchange(vehicleFaultLines, {})) AddMessageCenterMessage(line);
}

void PuppetMaster::CloseMainMenu() {
    if (!std::exchange(menuOpen, false)) return;
    // Whether the menu is folded has to be read before the bar is deleted. `ShowMainMenu` puts it
    // back, so the menu reopens as it was left.
    if (const platform::ToolBar* bar = platform::FindToolBar(DevToolBox::barName))
        menuFolded = bar->GetParameter("", "iconified") == "true";
    HideMouseCursor();
    DevToolBox::DeleteBar();
    RequestMouseCursor(false);
}

void PuppetMaster::ShowMainMenu() {
    hub.Reset("Main Editor Menu");
    const int besideLogo = vidMan->screenHeight / 6;
    hub.Define(FormatText(" position='%d 16' size='220 190' iconified=%s", besideLogo,
                          menuFolded ? "true" : "false"));
    for (const Editor& editor : editors) hub.AddItem("", editor.mode, editor.button);
    // Asked each time the menu is built, so a changed setting shows when the menu is next opened.
    for (const BarToggle& bars : barToggles)
        if (bars.isOffered()) hub.AddItem("", bars.command, bars.button);
}

// Treats all open bars in the list as one block and tries the space to its right, then to its
// left, then the lower right corner. Gaps between bars are not used.
PuppetMaster::BarPosition PuppetMaster::FindFreeBarPosition(int width, int height) const {
    constexpr std::string_view neighbours[] = {
        DevToolBox::barName, "CamAdjBar", "Headlights", "Wipers",  "FFBBar", "WetBar",
        "TimeBar",           "WindBar",   "ShadowBar",  "MatProps"};
    // Start values that the first bar found will replace. With none open, `right` stays 0 and the
    // new bar goes to column 1, if the screen is wider than the bar.
    int left = 99999, right = 0;
    for (const std::string_view name : neighbours) {
        const platform::ToolBar* const bar = platform::FindToolBar(name);
        if (!bar) continue;
        left = std::min(left, int(bar->GetRect().left));
        right = std::max(right, int(bar->GetRect().right));
    }
    // On a screen 1920 wide, a bar of 200 fits beside a block that ends at 300 and goes to 301. If
    // the block runs from 250 to 1800, it goes to the left, at 50.
    if (right < vidMan->screenWidth - width) return {right + 1, 0};
    if (left > width) return {left - width, 0};
    return {vidMan->uiWidth - width - 1, vidMan->uiHeight - height - 1};
}
