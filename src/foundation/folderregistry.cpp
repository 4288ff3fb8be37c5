#include "foundation/folderregistry.h"

#include "foundation/directoryscan.h"
#include "foundation/keyvalue.h"
#include "foundation/masmanager.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "platform/system.h"

namespace {

// Indexed by `Folder`.
constexpr const char* defaultFolders[size_t(Folder::count)] = {
    "Forgeyard\\KVN\\",
    "Forgeyard\\Vehicles\\",
    "Forgeyard\\Locations\\",
    "Forgeyard\\Helmets\\",
    "Forgeyard\\Talent\\",
    "Forgeyard\\Showroom\\",
    "Forgeyard\\Sounds\\",
    "Forgeyard\\Music\\",
    "Forgeyard\\Commentary\\",
    "Forgeyard\\HUD\\",
    "Forgeyard\\Options\\",
    "Forgeyard\\MovieFiles\\",
    "Forgeyard\\UserData\\",
    "Forgeyard\\UserData\\Log\\",
    "Forgeyard\\UserData\\Controller\\",
    "Forgeyard\\UserData\\ScreenShots\\",
    "Plugins\\",
    "Packages\\",
    "Forgeyard\\UserData\\Replays\\",
    "Forgeyard\\",
    "Core\\",
    "Installed\\Shared\\",
    "Forgeyard\\PitCrew\\",
    "DevFiles\\",
    "Forgeyard\\UserData\\Fonts\\",
    "Forgeyard\\Options\\",
    "Forgeyard\\Options\\",
    "Forgeyard\\UserData\\",
};

// Plug-ins and core data come with the program and lie beside it, not below the user-data root.
bool IsInStartFolder(Folder kind) { return kind == Folder::plugins || kind == Folder::coreData; }

// "Installed" replaced by "Core"; empty when the path lacks it.
std::string ReplaceInstalled(std::string_view path) {
    constexpr std::string_view installed = "Installed";
    const size_t at = FindTextNoCase(path, installed);
    if (at == std::string_view::npos) return {};
    return std::string(path).replace(at, installed.size(), "Core");
}

constexpr uint32_t signatureSeedA = 17, signatureSeedB = 5;

}  // namespace

FolderRegistry::FolderRegistry() : settings(std::begin(defaultFolders), std::end(defaultFolders)) {}

FolderRegistry& FolderRegistry::Get() {
    static FolderRegistry registry;
    return registry;
}

bool FolderRegistry::Prepare() {
    startFolder = platform::GetWorkingFolder();
    SmartFile file;
    std::string line;
    if (!file.OpenRead(startFolder + "Core\\data.path") || !file.Gets(line) || TrimBlanks(line).empty()) {
        TRACE(1, "%sCore\\data.path does not name the data folder", startFolder.c_str());
        return false;
    }
    SetUserDataRoot(platform::ProgramPath(TrimBlanks(line)));
    MakeDirectoryTree(MakePath(Folder::packages));
    const bool made = platform::FolderExists(MakePath(Folder::packages));
    if (!made) TRACE(1, "The data folder %s cannot be created", root.c_str());
    return made;
}

void FolderRegistry::SetUserDataRoot(std::string_view path) {
    root = path;
    if (root.empty() || root.back() != '\\') root += '\\';
}

void FolderRegistry::SetSetting(Folder kind, std::string_view text) {
    std::string& setting = settings[size_t(kind)];
    setting = platform::ProgramPath(text);
    if (!setting.empty() && setting.back() != '\\') setting += '\\';
}

std::string FolderRegistry::MakePath(Folder kind, std::string_view name) const {
    return (IsInStartFolder(kind) ? startFolder : root) + GetSetting(kind) + std::string(name);
}

std::string FolderRegistry::MakeCorePath(Folder kind, std::string_view name) const {
    const std::string core = ReplaceInstalled(GetSetting(kind));
    return startFolder + (core.empty() ? GetSetting(kind) : core) + std::string(name);
}

std::string FolderRegistry::GetCoreCounterpart(std::string_view folder) const {
    if (StartsWithNoCase(folder, root)) folder.remove_prefix(root.size());
    const std::string core = ReplaceInstalled(folder);
    return core.empty() ? core : startFolder + core;
}

std::string FolderRegistry::GetReplayFolder() const {
    const std::string folder = MakePath(Folder::replays, replaySubFolder);
    return folder.ends_with('\\') ? folder : folder + '\\';
}

// --- installed components -------------------------------------------------------------------------

void FolderRegistry::ScanComponents() {
    components.clear();
    // Mods are also loaded from sub-folders and from archives, so both are searched.
    const std::string mods = MakePath(Folder::mods);
    const FolderArchives archives(mods);
    DirectoryScan scan;
    scan.Scan("*.kvn", mods, {.recursive = true});
    for (const std::string& path : scan) {
        KeyValueTree definition;
        const auto checksum = ComputeFileChecksum(path, signatureSeedA, signatureSeedB);
        if (!checksum || !definition.ReadFile(path)) {
            TRACE(1, "%s cannot be read", path.c_str());
            continue;
        }
        InstalledComponent component;
        component.name = StripExtension(GetPathFileName(path));
        component.id = component.name;
        component.version = definition.root.GetValue("Mod Version").value_or("");
        component.signature = FormatText("%08x", checksum->whole);
        component.lists[0].push_back(path);
        component.flags = InstalledComponent::modFlag;
        const std::string package = MakePath(Folder::packages, component.name + ".kvmod");
        if (platform::FileExists(package)) component.packagePath = package;
        components.push_back(std::move(component));
    }

    // Menus can be installed as an archive or as a folder of loose files. Only the archives are listed here.
    DirectoryScan menus;
    menus.Scan("*.mas", MakePath(Folder::uiPackages), {.archives = false});
    menus.Sort();
    for (const std::string& path : menus) {
        constexpr uint32_t uiPackageFlag = 0x400;
        InstalledComponent& component = components.emplace_back();
        component.id = component.name = StripExtension(GetPathFileName(path));
        component.packagePath = path;
        component.flags = uiPackageFlag;
    }
}

const InstalledComponent* FolderRegistry::FindComponent(std::string_view name, std::string_view version,
                                                        std::string_view signature) const {
    for (const InstalledComponent& component : components)
        if (TextEqualNoCase(component.name, name) && TextEqualNoCase(component.version, version) &&
            (signature.empty() || TextEqualNoCase(component.signature, signature)))
            return &component;
    return nullptr;
}

bool FolderRegistry::IsComponentMissingOrEmpty(std::string_view name, std::string_view version) const {
    const InstalledComponent* component = FindComponent(name, version);
    return !component || std::all_of(std::begin(component->lists), std::end(component->lists),
                                     [](const auto& list) { return list.empty(); });
}

int FolderRegistry::OpenComponentArchive(std::string_view name, std::string_view version,
                                         std::string_view path) {
    std::string archivePath(path);
    if (!name.empty() || !version.empty()) {
        const InstalledComponent* component = FindComponent(name, version);
        if (!component) return -1;
        archivePath = component->packagePath;
    }
    if (archivePath.empty()) return -1;
    if (MasIsPackageOpen(archivePath)) return 0;
    MasArchive* archive = nullptr;
    return MasOpenArchive(archive, archivePath, true) == 0 ? 0 : -1;
}
