// What the game adds to the menu toolkit.
#include "screens/appoptions.h"

#include "foundation/folderregistry.h"
#include "game/commandline.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "input/scancodes.h"
#include "multiplayer/netcomm.h"
#include "screens/menustate.h"
#include "screens/multiplayer/joining.h"
#include "screens/widgetfactory.h"
#include "ui/menucommands.h"
#include "ui/options.h"

namespace {

constexpr std::string_view buildFolder = "UIDATA\\", defaultScript = "ui.osc";

}  // namespace

// --- widgets --------------------------------------------------------------------------------------

GizmoPointer AppOptions::CreateGizmo(std::string_view typeName) {
    const std::optional<WidgetType> type = FindWidgetType(typeName);
    if (!type || uniqueWidgets[*type]) return nullptr;
    GizmoPointer widget = CreateWidget(*type);
    if (IsUniqueWidgetType(*type)) uniqueWidgets[*type] = widget.get();
    return widget;
}

Options_BaseGizmo* AppOptions::GetRegisteredGizmo(int typeIndex) const {
    return typeIndex >= 0 && typeIndex < widgetTypeCount ? uniqueWidgets[size_t(typeIndex)] : nullptr;
}

void AppOptions::ForgetGizmo(const Options_BaseGizmo& gizmo) {
    std::ranges::replace(uniqueWidgets, &gizmo, nullptr);
    Options_Screens::ForgetGizmo(gizmo);
}

int AppOptions::RunCode(std::string_view command, Options_BaseGizmo& gizmo) {
    return ::RunCode(command, &gizmo);
}

// Forgets that the last page was left with a cancelled choice, or with a carousel in motion.
void AppOptions::OnPageEntered() {
    menuState.PageOutAction = PageAction::normal;
    menuState.CarouselScrolling = false;
    menuState.sessionPage = game->IsRunning() ? GetCurrentPage() : nullptr;
    if (!HasTurnedFromJoin()) return;
    netComm->LeaveSession();
    // Enters the page again, since its widgets still show the host's series and track.
    GetTopLayer()->RequestPageEnter();
}

int AppOptions::SetStatusText(std::string_view text) {
    constexpr int longest = 127;
    statusText = CopyStringN(text, longest);
    return int(statusText.size());
}

// --- the script and the dictionary ----------------------------------------------------------------

std::string AppOptions::GetDefaultScriptPath() {
    return MakePath(Folder::options, buildFolder).append(defaultScript);
}

// The first menus of a run are always the program's own.
std::string AppOptions::GetScriptPath() {
    if (playerFile->useBuildFolder) {
        playerFile->optionsDir.Set(buildFolder);
        playerFile->optionsFile.Set(defaultScript);
        return GetDefaultScriptPath();
    }
    return playerFile->GetUIFolder() + (options->altScript ? "ui_dev.osc" : playerFile->optionsFile.current);
}

std::string AppOptions::GetDictionaryPath() {
    return playerFile->GetUIFolder() + (options->altScript ? "options_dev.osc" : "ui.dic");
}

// --- keys for developers --------------------------------------------------------------------------

void AppOptions::OnKeys(KeyCodes keys, bool) {
    constexpr uint16_t ctrlAlt = TypedKey::ctrl | TypedKey::alt;
    for (const uint16_t key : keys) {
        if (key == (ctrlAlt | ScanCode::f12)) showsVersion = !showsVersion;
        if (key == (ctrlAlt | ScanCode::q) && game->IsRunning() && !IsNetworkGame())
            options->requestedSession = SessionNumber::qualifying;
    }
}

// --- the version line -----------------------------------------------------------------------------

void AppOptions::DrawOverlay() {
    constexpr int reach = 100;  // design units; the version line makes way for a pointer that is nearer
    constexpr int margin = 4;   // scaled letters are drawn a little wider than they measure
    if (!showsVersion) return;
    static const std::string line =
        FormatText("Kelvane2Editor v%1.3f %s %s %s", ProgramVersion, "Dev Build", __DATE__, __TIME__);
    const int pointerY = GetMousePosition().y;
    versionAtBottom = versionAtBottom ? pointerY <= designSize.height - reach : pointerY < reach;

    UseDefaultFont();
    const MenuSize size = MeasureText(line);
    const int top = versionAtBottom ? designSize.height - size.height - 1 : 0;
    DrawRightAlignedText(line, designSize.width - margin, top, top + size.height);
}
