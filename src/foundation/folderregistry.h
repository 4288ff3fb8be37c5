// Where things lie: the user-data root, the folders by kind, the installed mods.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

enum class Folder {
    mods,
    vehicles,
    locations,
    helmets,
    talent,
    showroom,
    sounds,
    music,
    commentary,
    hud,
    options,
    movies,
    userData,
    log,
    controllers,
    screenshots,
    plugins,
    packages,
    replays,
    data,
    coreData,
    sharedContent,
    pitCrew,
    editorModels,
    fonts,
    uiSearch,
    uiPackages,
    batch,
    count
};

struct InstalledComponent {
    std::string name, version, signature, id, packagePath;
    std::vector<std::string> lists[12];
    uint32_t flags = 0;

    static constexpr uint32_t modFlag = 2, privateFlag = 0x800;
    bool IsUIPackage() const { return (flags & 0x402) == 0x400; }
};

class FolderRegistry {
  public:
    static FolderRegistry& Get();

    // Finds the root named in Core\data.path of the start folder and makes it and its package folder.
    [[nodiscard]] bool Prepare();
    void SetUserDataRoot(std::string_view root);  // gets a trailing back-slash
    const std::string& GetUserDataRoot() const { return root; }

    // The folder's path as configured, with a trailing back-slash; Config.ini can set it.
    const std::string& GetSetting(Folder kind) const { return settings[size_t(kind)]; }
    void SetSetting(Folder kind, std::string_view text);
    // The folder's full path, followed by the name.
    [[nodiscard]] std::string MakePath(Folder kind, std::string_view name = {}) const;
    // The full path of the folder's core counterpart: below the start folder, with "Installed" replaced by
    // "Core".
    [[nodiscard]] std::string MakeCorePath(Folder kind, std::string_view name = {}) const;
    // The core counterpart of a folder below the root; empty when its path lacks "Installed".
    [[nodiscard]] std::string GetCoreCounterpart(std::string_view folder) const;
    [[nodiscard]] std::string GetReplayFolder() const;  // with `replaySubFolder`

    void ScanComponents();
    const std::vector<InstalledComponent>& GetComponents() const { return components; }
    // An empty signature matches any.
    const InstalledComponent* FindComponent(std::string_view name, std::string_view version,
                                            std::string_view signature = {}) const;
    [[nodiscard]] bool IsComponentMissingOrEmpty(std::string_view name, std::string_view version) const;
    // Opens the archive of a known component, or with empty name and version the one at the path; -1 on
    // failure.
    int OpenComponentArchive(std::string_view name, std::string_view version, std::string_view path);

    std::string modName, modVersion;  // the current mod's
    std::string replaySubFolder;      // may be empty; replay files lie in the replay folder followed by it

  private:
    FolderRegistry();
    std::string startFolder;  // empty, the working folder, until `Prepare`
    std::string root = ".\\";
    std::vector<std::string> settings;
    std::vector<InstalledComponent> components;
};

[[nodiscard]] inline std::string MakePath(Folder kind, std::string_view name = {}) {
    return FolderRegistry::Get().MakePath(kind, name);
}
