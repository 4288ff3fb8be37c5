// The folders with the player's setups, one for each track, and the browser of the garage.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct TrackEntry;

// The name by which the favourites know a track, or the current track when none is given.
[[nodiscard]] std::string GetTrackSettingsFolder(std::string_view track = {});
// The current track's folder on disk. Its name is in the player's language, and safe for the file system.
[[nodiscard]] std::string GetCurrentTrackSetupFolder();

// Makes the folder of every track, with the setups that come with tracks and mod, and shows the current
// track's in the browser.
void InitSettingsFolders();
// Makes the track's folder. True when it also looked for the setups of the mod. It does so with `rootIsNew`,
// and for the player's current track when his profile asks for a default setup.
bool CreateTrackSettingsFolder(const TrackEntry& track, bool rootIsNew);

class SetupBrowser {
  public:
    void OpenSettingsRoot();  // goes to the profile's settings folder
    void Scan();
    bool EnterFolder(std::string_view name);  // one that the scan has found
    void GoUp();

    const std::string& GetRoot() const { return root; }
    const std::string& GetSubfolder() const { return subfolder; }
    std::string GetPath() const { return root + subfolder; }
    bool IsAtRoot() const { return subfolder.empty(); }
    const std::vector<std::string>& GetFolders() const { return folders; }  // as they are shown
    const std::vector<std::string>& GetFiles() const { return files; }
    int GetScanCount() const { return scans; }  // tells when to read the lists again

  private:
    std::string root, subfolder;
    std::vector<std::string> folders, files;
    int scans = 0;
};
inline SetupBrowser setupBrowser;
