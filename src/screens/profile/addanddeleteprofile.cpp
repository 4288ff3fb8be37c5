#include "screens/profile/addanddeleteprofile.h"

#include "content/career/career.h"
#include "content/catalogue/contentlists.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "input/hwinput.h"
#include "platform/system.h"
#include "screens/appoptions.h"
#include "screens/frontend.h"
#include "screens/gamemessage.h"
#include "screens/garage/garagestate.h"
#include "screens/menustate.h"
#include "sound/soundman.h"

namespace {

// True when a profile of that name would have its folder at, or around, one of the program's own.
bool IsReserved(std::string_view fileName) {
    if (fileName.find_first_not_of(". ") == std::string_view::npos) return true;
    const std::string folder = MakePath(Folder::userData, fileName) + '\\';
    for (int kind = 0; kind < int(Folder::count); ++kind)
        if (StartsWithNoCase(MakePath(Folder(kind)), folder)) return true;
    return false;
}

// Whether the folder has nothing but the first files of a profile, as when the program was killed while it
// made one.
bool HoldsOnlyBeginnings(const std::string& folder) {
    return std::ranges::all_of(platform::ListFolder(folder + '\\'), [](const platform::FolderEntry& entry) {
        return !entry.folder &&
               (TextEqualNoCase(entry.name, "Controller.ini") || EndsWithNoCase(entry.name, ".TMP"));
    });
}

bool HasSettings(const std::string& profile) {
    SmartFile file;
    if (!file.OpenRead(profile)) return platform::FileExists(profile);  // an unreadable file may have some
    return std::make_unique<ProfileSettings>()->settings.Read(file) > 0;
}

// Whether the folder is that of a profile whose settings were removed or damaged, but whose career is still
// there. A new profile of that name goes on with this career.
bool HoldsCareerWithoutSettings(const std::string& folder) {
    if (HasSettings(folder + '\\' + std::string(GetPathFileName(folder)) + ".plr")) return false;
    return std::ranges::any_of(platform::ListFolder(folder + '\\'), [](const platform::FolderEntry& entry) {
        return EndsWithNoCase(entry.name, ".cch");
    });
}

// A folder that is no profile's counts too: it would be deleted with the profile.
bool IsTaken(std::string_view fileName) {
    const std::string path = MakePath(Folder::userData, fileName);
    if (IsReserved(fileName)) return true;
    if (platform::FolderExists(path)) return !HoldsOnlyBeginnings(path) && !HoldsCareerWithoutSettings(path);
    return platform::FileExists(path);
}

bool CreateProfileFiles(std::string_view name) {
    career.Reset();
    // The presets must be applied here: the menus have applied them only to the old profile's settings.
    const auto fresh = std::make_unique<PlayerFile>();
    fresh->ApplyBasicRules();
    fresh->ApplyDifficulty();
    fresh->ApplyDisplayPreset();
    return fresh->CreateProfile(name);
}

bool DeleteProfileFiles(const std::string& fileName) {
    if (IsReserved(fileName)) return platform::RemoveFile(playerFile->GetProfileFolder() + fileName + ".plr");
    return platform::RemoveFolderTree(MakePath(Folder::userData, fileName));
}

int Fail(std::string_view message) {
    ShowGameMessage(TranslateText(message), false);
    return Options_BaseGizmo::refused;
}

}  // namespace

void TakeUpProfile() {
    optionsScreens->ReleaseSceneDisplays();
    garageState.comparedCar.clear();  // that setup is another player's, in his units
    playerFile->SetGameMode(grandPrixMode, false);
    game->LoadStartMod();
    hwInput->BuildControlNames();  // the quick chats are named by the profile
    hwInput->ApplyAxisZones();
    hwInput->SetDefaultControlModes();
    SetMusicVolume(playerFile->musicVolume);
    RefreshCareerStatistics();
}

// --- a new one ------------------------------------------------------------------------------------

int Options_AddProfileButton::OnClick() {
    const std::string name = SanitizeFileName(TrimBlanks(menuState.newProfileName));
    if (name.empty() || game->IsRunning()) return refused;
    if (IsTaken(EscapeFileName(name))) {
        GetAppOptions()->SetStatusText(TranslateText("Profile already exists"));
        GoToPage("PROFILE EXISTS PAGE");
        return refused;
    }
    if (!playerFile->Save()) return Fail("The profile cannot be saved");

    const std::string previous = playerFile->GetProfileFolder() + playerFile->GetProfileName() + ".plr";
    const bool created = CreateProfileFiles(name) && playerFile->LoadProfile();
    if (!created && !playerFile->LoadFile(previous)) playerFile->firstProfile = true;
    // The new career may have been given a vehicle after the profile was written.
    if (created && FindVehicleIndex(career.SinglePlayerVehicle) >= 0)
        playerFile->SetVehicle(career.SinglePlayerVehicle);
    TakeUpProfile();
    if (!created) return Fail("The profile cannot be created. Is UserData read-only, or the disk full?");
    teamManager.Select(0);
    helmetManager.Select(0);
    nationalityManager.Select(0);
    menuState.newProfileName.clear();
    menuState.GameMessageText.clear();  // it may tell that an earlier attempt failed
    return handled;
}

void Options_AddProfileButton::UpdateButton() {
    const bool nameMissing = needsName && TrimBlanks(menuState.newProfileName).empty();
    if (nameMissing != disabled) SetDisabled(nameMissing);
}

void Options_AddProfileButton::SetNewProfileMode(bool on) {
    needsName = on;
    if (!page) return;
    for (const GizmoPointer& gizmo : page->gizmos)
        if (gizmo->HasName("ADD PROFILE TEXT BOX") || gizmo->HasName("TEXT NAME")) gizmo->SetVisible(on);
}

// --- one less -------------------------------------------------------------------------------------

int Options_DeleteProfileButton::OnClick() {
    const std::string name = playerFile->GetProfileName();
    if (name.empty() || game->IsRunning()) return refused;
    (void)playerFile->Save();  // matters only when the files cannot be deleted
    const bool deleted = DeleteProfileFiles(name);
    if (!playerFile->LoadProfile()) return Fail("No profile can be read");
    TakeUpProfile();
    if (!deleted) return Fail("The profile cannot be deleted");
    // Without another profile, the menus' next frame asks for the name of a first one.
    return playerFile->firstProfile ? refused : handled;
}

// --- the name -------------------------------------------------------------------------------------

void Options_TextValueProfileName::Initialize() {
    playerFile->displayDriverStats.SetClamped(false);
    Update();
}

void Options_TextValueProfileName::Update() {
    constexpr size_t longest = 63;
    SetText(std::string_view(playerFile->GetDriverName()).substr(0, longest));
}

int Options_TextValueProfileName::OnRightPress() {
    playerFile->displayDriverStats.SetClamped(!playerFile->displayDriverStats);
    return handled;
}
