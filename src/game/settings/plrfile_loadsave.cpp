// The profile's files: "NAME\NAME.plr" in the user-data folder.
#include "content/career/career.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/commandline.h"
#include "game/osman.h"
#include "game/settings/plrfile.h"
#include "game/settings/racechoice.h"
#include "input/controller.h"
#include "platform/system.h"

namespace {

constexpr std::string_view serverProfile = "DedicatedServer";

// The name of the profile that any `PlayerFile` has loaded, saved or made most recently.
std::string lastProfile;

std::string ProfilePath(std::string_view name) {
    return MakePath(Folder::userData, std::string(name) + "\\" + std::string(name) + ".plr");
}
std::string SafeName(std::string_view name) { return EscapeFileName(SanitizeFileName(TrimBlanks(name))); }

// The profiles of all players, the one that was written last first.
std::vector<std::string> FindProfiles() {
    DirectoryScan scan;
    scan.Scan("*.PLR", MakePath(Folder::userData), {.recursive = true, .archives = false});
    std::vector<std::pair<int64_t, std::string>> found;
    for (const std::string& path : scan) {
        const std::string_view name = StripExtension(GetPathFileName(path));
        const bool isCopy = !TextEqualNoCase(path, ProfilePath(name));
        if (!isCopy && !TextEqualNoCase(name, serverProfile))
            found.emplace_back(-platform::GetFileTimes(path).modification, path);
    }
    std::stable_sort(found.begin(), found.end(),
                     [](const auto& a, const auto& b) { return a.first < b.first; });
    std::vector<std::string> paths;
    for (auto& [age, path] : found) paths.push_back(std::move(path));
    return paths;
}

void LoadControls(std::string_view folder) {
    if (!controller) return;
    controller->LoadForProfile(folder);
    controller->settings.CommitAll();
}

}  // namespace

void PlayerFile::ParseCommandLine(std::string_view text) {
    const auto has = [&](std::string_view option) { return text.find(option) != std::string_view::npos; };
    noPlayer = has("+noplayer") || has("+batch");
    // Both "+profile NAME" and "+profile=NAME" are accepted.
    if (const auto name = FindOptionValue(text, "+profile"))
        wantedProfile = SafeName(name->starts_with('=') ? name->substr(1) : *name);
    if (has("+dedicated")) wantedProfile = serverProfile;
    commandLine = text;
}

bool PlayerFile::LoadProfile() {
    ClearEngineError();
    const auto refuse = [](const std::string& path, const char* text) {
        if (platform::FileExists(path)) SetEngineError(1, "%s %s", text, platform::DiskPath(path).c_str());
        return false;
    };
    // Multiplayer.ini comes first, since making a profile also saves it. Without the passwords in it a server
    // would be open to everybody.
    if (const std::string path = MakePath(Folder::userData, "Multiplayer.ini");
        mpFile && !mpFile->Load() && platform::FileExists(path)) {
        if (!mpFile->isAnothers)
            return refuse(path,
                          "The settings of network games cannot be read.\n"
                          "Repair their file, or delete it to begin with new ones:");
        if (wantedProfile == serverProfile)
            return refuse(path,
                          "The settings of network games, with their passwords, are another user's.\n"
                          "Only he can run a server in this start folder:");
        TRACE(1, "%s is another user's: network games have the default settings, and cannot be hosted",
              path.c_str());
    }
    if (!wantedProfile.empty()) {
        const std::string name = std::exchange(wantedProfile, {}), path = ProfilePath(name);
        if (platform::FileExists(path) ? !LoadFile(path) : !CreateProfile(name))
            return refuse(path, "This file cannot be read:");
    } else if (lastProfile.empty() || !LoadFile(ProfilePath(lastProfile))) {
        const std::vector<std::string> others = FindProfiles();
        const auto usable = std::find_if(others.begin(), others.end(),
                                         [&](const std::string& path) { return LoadFile(path); });
        if (usable != others.begin())  // the first one is the profile that was used last
            ShowMessage(TranslateText("The profile cannot be read:") + " " + others.front(), "Error");
        if (usable == others.end()) {
            TakeSettings(*std::make_unique<ProfileSettings>());
            SetProfileName({});
            LoadControls(MakePath(Folder::userData));
            career.Reset();
            firstProfile = true;
        }
    }
    ApplyCommandLine();
    return true;
}

void PlayerFile::TakeSettings(const ProfileSettings& from) {
    if (playerFile == this) ownRaceChoice.reset();
    const std::vector<BasePF*>& entries = settings.GetEntries();
    for (size_t i = 0; i < entries.size(); ++i) {
        entries[i]->TakeCurrent(*from.settings.GetEntries()[i]);
        entries[i]->comment = from.settings.GetEntries()[i]->comment;
    }
    settings.CommitAll();
}

bool PlayerFile::LoadFile(std::string_view path) {
    const bool relative = !StartsWithNoCase(path, MakePath(Folder::userData));
    const std::string full = relative ? MakePath(Folder::userData, path) : std::string(path);
    SmartFile file;
    const auto read = std::make_unique<ProfileSettings>();
    // A file without any setting is not a profile.
    if (!file.OpenRead(full) || read->settings.Read(file) == 0) {
        TRACE(1, "Profile %s cannot be read", full.c_str());
        return false;
    }
    TakeSettings(*read);
    SetProfileName(StripExtension(GetPathFileName(full)));
    LoadControls(GetProfileFolder());
    LoadCareer();
    return true;
}

bool PlayerFile::Save() {
    if (profileName.empty()) return true;
    const std::string path = ProfilePath(profileName);
    MakeDirectoryTree(StripToFolder(path));
    const RaceChoice shown(*this);
    if (playerFile == this && ownRaceChoice) ownRaceChoice->GiveTo(*this);
    const bool written = settings.Save(path, {});
    shown.GiveTo(*this);
    if (!written) {
        TRACE(1, "Profile %s cannot be written", path.c_str());
        return false;
    }
    settings.CommitAll();
    lastProfile = profileName;
    const bool controls = !controller || controller->Save(), network = !mpFile || mpFile->Save();
    return SaveCareerStatus() && controls && network;
}

bool PlayerFile::CreateProfile(std::string_view name) {
    const std::string safe = SafeName(name);
    if (safe.empty()) return false;
    // A new profile begins with the track and the vehicle of whoever played before.
    if (playerFile && playerFile != this) RaceChoice(*playerFile).GiveTo(*this);
    SetProfileName(safe);
    if (playerFile == this) career.Reset();
    if (controller) {
        if (!controller->CreateFile(GetProfileFolder(), "Controller", true)) return false;
        controller->LoadFirstSet();
    }
    return Save();
}

void PlayerFile::SetProfileName(std::string_view name) {
    profileName = name;
    driverName = UnescapeFileName(name);
    lastProfile = name;
}

std::string PlayerFile::GetProfileFolder() const {
    return profileName.empty() ? std::string() : MakePath(Folder::userData, profileName + "\\");
}

std::string PlayerFile::GetUIFolder() const {
    std::string folder = optionsDir.current;
    if (!folder.empty() && folder.back() != '\\') folder += '\\';
    const bool full = StartsWithNoCase(folder, FolderRegistry::Get().GetUserDataRoot());
    return full ? folder : MakePath(Folder::options, folder);
}
