#include "vehicledata/setup/setupfolders.h"

#include <cctype>

#include "content/catalogue/trackcatalogue.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/keyvalue.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "platform/system.h"
#include "vehicledata/setup/setupselection.h"

namespace {

std::string CapitalizeWords(std::string_view text) {
    std::string result = LowerCase(text);
    bool inWord = false;
    for (char& c : result) {
        // A letter with an accent has several bytes, all of them 0x80 or more.
        const bool letter = uint8_t(c) >= 0x80 || std::isalpha((unsigned char)c);
        if (letter && !inWord) c = char(std::toupper((unsigned char)c));
        inWord = letter;
    }
    return result;
}

std::string MakeFolderName(std::string_view settingsFolder) {
    return EscapeFileName(TranslateText(CapitalizeWords(settingsFolder)));
}

void CopySetup(std::string_view source, const std::string& folder) {
    const std::string target = folder + std::string(GetPathFileName(source));
    if (!CopyFileContents(source, target))
        TRACE(1, "Cannot copy the setup \"%s\" to \"%s\"", std::string(source).c_str(), target.c_str());
}

// A setup of the same name that the player has already stays as it is.
void CopySetupOnce(std::string_view source, const std::string& folder) {
    if (!platform::FileExists(folder + std::string(GetPathFileName(source)))) CopySetup(source, folder);
}

}  // namespace

std::string GetTrackSettingsFolder(std::string_view track) {
    const TrackEntry* current = track.empty() ? GetCurrentTrackEntry() : nullptr;
    const std::string name(current ? std::string_view(current->name) : track);
    return GetTrackProperty("SettingsFolder", name).value_or(name);
}

std::string GetCurrentTrackSetupFolder() { return MakeFolderName(GetTrackSettingsFolder()); }

bool CreateTrackSettingsFolder(const TrackEntry& track, bool rootIsNew) {
    const std::string settingsFolder = GetTrackSettingsFolder(track.name);
    const std::string folder = setupBrowser.GetRoot() + MakeFolderName(settingsFolder) + "\\";
    if (!platform::FolderExists(folder)) {
        MakeDirectoryTree(folder);
        DirectoryScan setups;
        setups.Scan("*.svm", StripToFolder(track.path));
        for (const std::string& path : setups) CopySetup(path, folder);
    }
    const bool findDefault =
        playerFile->findDefaultSetup && TextEqualNoCase(track.name, playerFile->sceneDescription.current);
    if (!rootIsNew && !findDefault) return false;

    const KeyValueNode* node = GetSeasonRacesNode(track.name);
    bool first = true;
    for (int i = 0; node && i < node->CountChildren(); ++i) {
        const KeyValueNode& property = *node->GetChild(i);
        if (!TextEqualNoCase(property.name, "SettingsCopy") || !property.value) continue;
        const std::string source = MakePath(Folder::replays, *property.value);
        if (std::exchange(first, false) && findDefault) {
            const std::string target = folder + std::string(GetPathFileName(source));
            if (SetFavoriteSetup(target, settingsFolder, false)) CopySetupOnce(source, folder);
            if (!rootIsNew) break;
        } else {
            CopySetupOnce(source, folder);
        }
    }
    return true;
}

void InitSettingsFolders() {
    setupBrowser.OpenSettingsRoot();
    if (setupBrowser.GetRoot().empty()) return;
    const bool rootIsNew = !platform::FolderExists(setupBrowser.GetRoot());
    MakeDirectoryTree(setupBrowser.GetRoot());
    for (int i = 0; const TrackEntry* track = GetTrackEntry(i); ++i)
        CreateTrackSettingsFolder(*track, rootIsNew);
    setupBrowser.Scan();
    if (setupBrowser.EnterFolder(UnescapeFileName(GetCurrentTrackSetupFolder()))) setupBrowser.Scan();
}

// --- browser --------------------------------------------------------------------------------------
void SetupBrowser::OpenSettingsRoot() {
    const std::string profile = playerFile->GetProfileFolder();
    root = profile.empty() ? profile : profile + "Settings\\";
    subfolder.clear();
}

void SetupBrowser::Scan() {
    folders.clear(), files.clear();
    ++scans;
    if (root.empty()) return;
    for (const platform::FolderEntry& entry : platform::ListFolder(GetPath())) {
        if (entry.folder)
            folders.push_back(UnescapeFileName(entry.name));
        else if (EndsWithNoCase(entry.name, ".svm"))
            files.push_back(UnescapeFileName(entry.name));
    }
    std::sort(folders.begin(), folders.end());
    std::sort(files.begin(), files.end());
}

bool SetupBrowser::EnterFolder(std::string_view name) {
    const auto found = std::find_if(folders.begin(), folders.end(),
                                    [&](const std::string& folder) { return TextEqualNoCase(folder, name); });
    if (found == folders.end()) return false;
    subfolder += EscapeFileName(*found) + "\\";
    return true;
}

void SetupBrowser::GoUp() {
    if (!subfolder.empty())
        subfolder = StripToFolder(std::string_view(subfolder).substr(0, subfolder.size() - 1));
}
