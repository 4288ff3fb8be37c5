/*
 * Scans the replay folder into a selection list and lets buttons play, delete or rename the
 * selected file. The buttons keep no file of their own: they ask the list widget for the data of
 * its selected row and take "" as no selection. Playing needs two steps, a click that sets a flag
 * and a later UpdateButton that acts on it once the game is in Setup. The page name stored at that
 * point tells LeaveFailedReplay that the session now running was meant to be a replay. Deleting
 * and renaming rebuild the list at once instead of waiting for its next timed scan.
 */
#include "screens/replay/replayfiles.h"

#include "camera/replay/replayman.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "platform/system.h"
#include "screens/frontend.h"
#include "screens/gamemessage.h"
#include "screens/menustate.h"
#include "screens/replay/replaydescription.h"
#include "ui/sessionflow.h"

namespace {

constexpr std::string_view cannotPlay = "The replay cannot be played:";

std::string fileAskedAbout;  // the player's permission to overwrite holds for this file alone

std::string GetReplayFolder() { return FolderRegistry::Get().GetReplayFolder(); }

Options_ReplayList* GetList() {
    return GetUniqueWidget<Options_ReplayList>(APP_Unique_Selbox_ReplayFileList);
}

Options_ReplayDescription* GetDescription() {
    return GetUniqueWidget<Options_ReplayDescription>(APP_Selbox_ReplayDescription);
}

// "" while none is selected.
std::string GetSelectedFile() {
    // A missing list reads the same as no selection, so code that has received a file name here
    // may use GetList() without testing it.
    const Options_ReplayList* list = GetList();
    return std::string(list ? list->GetSelectedData() : "");
}

// Only the failure text is translated. The detail is a replay's name or a load fault and is
// appended as it stands.
void Report(std::string_view failure, std::string_view detail) {
    ShowGameMessage(TranslateText(failure) + " " + std::string(detail), false);
}

// Touches the button only on a change, so repeated calls with the same condition do nothing.
void DisableIf(Options_ClickButton& button, bool condition) {
    if (button.IsDisabled() != condition) button.SetDisabled(condition);
}

}  // namespace

// --- the list -------------------------------------------------------------------------------------

void Options_ReplayList::Update() {
    constexpr float refreshPeriod = 3.5f;  // s
    // OnPageEnter sets the countdown to 0, so the first update on the page scans at once.
    if ((refreshCountdown -= GetFrameTime()) <= 0) {
        // The name is copied before Rebuild clears the row that it belongs to.
        Rebuild(std::string(GetSelectedText()));
        refreshCountdown = refreshPeriod;
    }
    Options_ScrollingSelect::Update();
}

void Options_ReplayList::Rebuild(std::string nameToSelect) {
    ClearItems();
    DirectoryScan files;
    files.Scan("*.Vcr", GetReplayFolder());
    files.Sort(DirectoryScan::byName);
    for (const std::string& file : files) {
        // The row shows the name without folder, extension and escapes, while data2 keeps the file
        // as scanned, which the buttons then open, rename or delete. Files with an empty name are
        // left out, so an empty nameToSelect, as after a deletion, matches no row.
        const std::string shownName = UnescapeFileName(StripExtension(GetPathFileName(file)));
        if (!shownName.empty() && ReplayMan::IsValidReplayFile(file)) AddItem(shownName, {.data2 = file});
    }
    // If the wanted row is gone, its description must not stay on the screen.
    if (Options_ReplayDescription* description = GetDescription(); !SelectByText(nameToSelect) && description)
        description->ClearItems();
}

void Options_ReplayList::Apply() {
    if (GetSelectedItem()) menuState.replayName = GetSelectedText();
}

void Options_ReplayList::OnSelect(const Options_SelectBoxItem&) {
    if (Options_ReplayDescription* description = GetDescription()) description->Describe(GetSelectedData());
}

// --- deleting -------------------------------------------------------------------------------------

void Options_ToDeleteReplayButton::UpdateButton() { DisableIf(*this, GetSelectedFile().empty()); }

int Options_DeleteReplayButton::OnClick() {
    const std::string file = GetSelectedFile();
    if (file.empty()) return refused;
    // The list may be seconds old, so a file that has vanished since the scan is reported like a
    // failed deletion.
    if (!platform::FileExists(file) || !DeleteFileForced(file)) {
        screens->DropPopups();  // the message would not show below them
        Report("The replay cannot be deleted:", GetList()->GetSelectedText());
        return refused;
    }
    GetList()->Rebuild({});
    return handled;
}

// --- playing --------------------------------------------------------------------------------------

int Options_PlayReplayButton::OnClick() {
    if (!GetVehicleEntry(0) || !GetTrackEntry(0)) {
        GoToPage("NO_CARS_OR_TRACKS");
        return refused;
    }
    playPending = true;
    return handled;
}

void Options_PlayReplayButton::UpdateButton() {
    // The state is tested first, so the flag survives until Setup is reached. The exchange then
    // clears it, and one click starts playback at most once.
    if (game->GetState() == GameState::Setup && std::exchange(playPending, false)) StartPlayback();
    DisableIf(*this, GetSelectedFile().empty());
}

void Options_PlayReplayButton::StartPlayback() {
    const std::string file = GetSelectedFile();
    if (file.empty()) return;
    // Checked again, since the file may have changed after the scan that listed it.
    if (!ReplayMan::IsValidReplayFile(file)) return Report(cannotPlay, GetList()->GetSelectedText());
    replayMan->playbackFile = file;
    replayMan->state = ReplayMan::playback;
    dynMan->keepCurrentField = true;
    playerFile->SetGameMode(replayMode);
    menuResult = MenuResult::startSession;
    // A stored page name marks the coming session as a replay attempt until LeaveFailedReplay
    // clears it.
    menuState.replayListPage = screens->GetCurrentPageName();
}

// When a replay cannot be loaded, an ordinary session is loaded in its place. This ends that session.
void LeaveFailedReplay(Options_Screens& screens) {
    if (menuState.replayListPage.empty() || !game->IsRunning()) return;
    // Cleared before the outcome is tested, so a replay that did load is not examined again in
    // later calls.
    const std::string listPage = std::exchange(menuState.replayListPage, {});
    if (replayMan->replayLoaded) return;
    AbandonSession();
    screens.GoToPage(listPage);
    Report(cannotPlay, replayMan->loadFault);
}

// --- renaming -------------------------------------------------------------------------------------

int Options_ButtonReplayRename::OnClick() {
    if (kind == confirm) return Rename();
    // Withdraws an earlier permission, so that a new renaming asks again before it overwrites.
    menuState.ReplayRenameConfirmed = false;
    return handled;
}

void Options_ButtonReplayRename::UpdateButton() {
    DisableIf(*this, GetSelectedFile().empty() || (kind == confirm && menuState.replayName.empty()));
}

int Options_ButtonReplayRename::Rename() {
    if (menuState.replayName.empty()) return refused;  // Escape has emptied it in this frame
    const std::string from = GetSelectedFile();
    if (from.empty()) return handled;
    menuState.replayName = SanitizeFileName(menuState.replayName);
    const std::string fileName = EscapeFileName(menuState.replayName) + ".Vcr";
    // A name that differs from the present one in case alone counts as unchanged, so the player is
    // not asked about overwriting the very file being renamed.
    if (TextEqualNoCase(fileName, GetPathFileName(from))) return handled;

    const std::string to = GetReplayFolder() + fileName;
    // The flag is set when the question is put, and the next call for the same path goes through.
    // If another existing name is typed in between, the path no longer matches and the question
    // comes again.
    if (platform::FileExists(to) && !(menuState.ReplayRenameConfirmed && to == fileAskedAbout)) {
        menuState.ReplayRenameConfirmed = true;
        fileAskedAbout = to;
        AskAbout(menuState.replayName, "REPLAY OVERWRITE CONFIRM");
        return refused;
    }
    menuState.ReplayRenameConfirmed = false;
    if (platform::RenameFile(from, to))
        GetList()->Rebuild(menuState.replayName);
    else
        Report("The replay cannot be renamed:", GetList()->GetSelectedText());
    return handled;
}
