/*
 * Lists the files of a folder under readable names and lets a spin box with an optional drop-down
 * list step through them. The shared box asks its subclass for the files, for the current name and
 * for the act of choosing one. After a choice it compares the name it shows with the current one,
 * and scans again if they differ. Choosing a profile saves the old one, loads the new one and
 * takes it up, while choosing a controller file only records its name in the menu state.
 */
#include "screens/profile/profileandcontrollerchoice.h"

#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "screens/gamemessage.h"
#include "screens/menustate.h"
#include "screens/profile/addanddeleteprofile.h"
#include "ui/optionsscreens.h"

namespace {

std::string_view GetStem(std::string_view path) { return StripExtension(GetPathFileName(path)); }

std::vector<ListedFile> ListFolder(Folder folder, std::string_view pattern,
                                   const DirectoryScan::Options& how) {
    DirectoryScan scan;
    scan.Scan(pattern, MakePath(folder), how);
    std::vector<ListedFile> files;
    for (const std::string& path : scan) files.push_back({path, UnescapeFileName(GetStem(path))});
    // The key is the stem in upper case, still with its escapes, so case does not affect the
    // order, and files with equal stems keep the order of the scan.
    std::ranges::stable_sort(files, {}, [](const ListedFile& file) { return UpperCase(GetStem(file.path)); });
    return files;
}

}  // namespace

// A profile lies in a folder of its own name. A copy of its file elsewhere does not count.
std::vector<ListedFile> ListProfiles() {
    std::vector<ListedFile> files =
        ListFolder(Folder::userData, "*.PLR", {.recursive = true, .archives = false});
    // The folder must bear the stem of the file, whatever the case: Ann\Ann.plr stays, while
    // Ann\Old.plr and Backup\Ann.plr are dropped.
    std::erase_if(files, [](const ListedFile& file) {
        return !TextEqualNoCase(StripToFolder(file.path),
                                MakePath(Folder::userData, GetStem(file.path)) + '\\');
    });
    return files;
}

// --- the files ------------------------------------------------------------------------------------

void Options_FileSelectBox::OnPageEnter() {
    Options_SpinBox::OnPageEnter();
    SetOpen(false);
    Rescan();
}

void Options_FileSelectBox::Rescan() {
    files = ListFiles();
    shownName = GetCurrentName();
    const auto found = std::ranges::find_if(
        files, [&](const ListedFile& file) { return TextEqualNoCase(file.name, shownName); });
    // An index of -1 means that no listed file bears the current name. The name is shown all the
    // same.
    index = found == files.end() ? -1 : int(found - files.begin());
    SetText(shownName);
}

// Reads the folder anew when another widget has made, deleted or loaded a file.
void Options_FileSelectBox::UpdateInput() {
    if (shownName != GetCurrentName()) Rescan();
}

void Options_FileSelectBox::Step(bool up) {
    const int count = int(files.size());
    if (count == 0) return;
    // Wraps at both ends: of three files, up from 2 gives 0 and down from 0 gives 2. From -1, up
    // gives the first file and down the last.
    const int next = up ? (index + 1) % count : index <= 0 ? count - 1 : index - 1;
    if (next == index) return;
    screens->ReleaseSceneDisplays();
    // The step counts even when the file cannot be loaded, so that the next step passes it over.
    index = next;
    Select(files[size_t(next)]);
    // If the choice changed the current name, this scans again and finds the index anew. If not,
    // the index stays on the file that was tried.
    UpdateInput();
}

// --- the drop-down --------------------------------------------------------------------------------

Options_BaseGizmo* Options_FileSelectBox::FindDropDown() const {
    return screens->FindGizmo(GetFriendGizmoName(0));
}

void Options_FileSelectBox::SetOpen(bool on) {
    constexpr int openLook = 5;
    open = on;
    if (Options_BaseGizmo* list = FindDropDown()) list->SetVisible(on);
    SetState(on ? openLook : IsUnderPointer() ? underPointer : idle);
}

// While the list is open, focus and mouse events are kept from the base class, so the look that
// SetOpen chose is not disturbed by them.
int Options_FileSelectBox::OnFocus() { return open ? handled : Options_SpinBox::OnFocus(); }

void Options_FileSelectBox::OnLostFocus() {
    if (!open) Options_SpinBox::OnLostFocus();
}

int Options_FileSelectBox::OnMousePress() {
    if (FindDropDown() && !disabled) SetOpen(!open);
    // The flag is read after the toggle, so the press that closes the list also goes to the base
    // class as an ordinary press.
    return open ? handled : Options_SpinBox::OnMousePress();
}

int Options_FileSelectBox::OnMouseRelease() { return open ? handled : Options_SpinBox::OnMouseRelease(); }

void Options_FileSelectBox::Update() {
    if (!open) return Options_SpinBox::Update();
    const MenuPointer& pointer = screens->GetCursorState();
    const Options_BaseGizmo* list = FindDropDown();
    const bool buttonDown = pointer.left || pointer.middle || pointer.right;
    // A press on the box itself is left out here because OnMousePress already toggles the list for
    // it.
    if (buttonDown && !IsUnderPointer() && !(list && list->IsUnderPointer())) SetOpen(false);
    UpdateInput();
}

// --- profiles -------------------------------------------------------------------------------------

std::string Options_PlayerProfileSelect::GetCurrentName() const {
    return UnescapeFileName(playerFile->GetProfileName());
}

void Options_PlayerProfileSelect::Select(const ListedFile& file) {
    if (game->IsRunning()) return;  // the session still needs its mod
    // A failed save ends the change here, since loading over the old profile would lose its
    // unsaved settings.
    if (!playerFile->Save())
        ShowGameMessage(TranslateText("The profile cannot be saved"), false);
    else if (!playerFile->LoadFile(file.path))
        ShowGameMessage(TranslateText("The profile cannot be read:") + " " + file.name, false);
    else
        TakeUpProfile();
}

// --- controller files -----------------------------------------------------------------------------

std::vector<ListedFile> Options_ControllerFileSelect::ListFiles() const {
    return ListFolder(Folder::controllers, "*.ini", {});
}

std::string Options_ControllerFileSelect::GetCurrentName() const {
    return UnescapeFileName(menuState.controllerFileName);
}

void Options_ControllerFileSelect::Select(const ListedFile& file) {
    // The stem keeps its escapes here. GetCurrentName removes them, to match the names in the
    // list.
    menuState.controllerFileName = GetStem(file.path);
}

void Options_ControllerFileSelect::OnPageEnter() {
    Options_FileSelectBox::OnPageEnter();
    // A recorded name that fits no file gives way to the first file. UpdateInput then notices the
    // new name and sets index and text.
    if (index < 0 && !files.empty()) Select(files.front());
    UpdateInput();
}
