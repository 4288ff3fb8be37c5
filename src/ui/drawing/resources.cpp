#include "ui/drawing/resources.h"

#include <algorithm>

#include "foundation/masmanager.h"
#include "platform/system.h"
#include "sound/soundsystem.h"

namespace {

template <class Named>
Named* FindNamed(const std::vector<std::unique_ptr<Named>>& list, std::string_view name) {
    if (name.empty()) return nullptr;
    for (const auto& each : list)
        if (TextEqualNoCase(each->name, name)) return each.get();
    return nullptr;
}

}  // namespace

MenuResources::MenuResources(MenuHost& menuHost) : host(menuHost) {}
MenuResources::~MenuResources() { ReleaseResources(); }

void MenuResources::ReleaseResources() {
    attributeSets.clear();
    surfaces.clear();
    sounds.clear();
    UnloadFonts();
    toolTipFont.reset();
    for (const OptionsArchiveEntry& entry : std::exchange(archives, {})) MasReleaseArchive(entry.archive);
    for (MasArchive* archive : std::exchange(folderArchives, {})) MasReleaseArchive(archive);
    for (const std::string& folder : std::exchange(mountedFolders, {})) MasRemoveSearchPath(folder);
}

void MenuResources::ReleaseDeviceObjects() {
    for (const auto& [name, surface] : surfaces) surface->Unload();
    for (const auto& font : fonts) font->Unload();
    toolTipFont.reset();
}

// --- archives -------------------------------------------------------------------------------------

// The archives are not opened as packages: those are closed whenever a car or a track has been read, but the
// menus load pictures later, too.
void MenuResources::MountFolder(std::string_view folder) {
    const auto same = [&](const std::string& each) { return TextEqualNoCase(each, folder); };
    if (std::ranges::any_of(mountedFolders, same) || !platform::FolderExists(folder)) return;
    MasAddSearchPath(mountedFolders.emplace_back(folder));
    for (const platform::FolderEntry& entry : platform::ListFolder(folder)) {
        MasArchive* archive = nullptr;
        if (!entry.folder && EndsWithNoCase(entry.name, ".mas") &&
            MasOpenArchive(archive, std::string(folder) + entry.name) == 0)
            folderArchives.push_back(archive);
    }
}

bool MenuResources::OpenUIArchive(std::string_view file, std::string_view folder, ScriptFile script) {
    MasArchive* archive = nullptr;
    std::string path = folder.empty() ? host.GetUIFolder() : std::string(folder);
    if (MasOpenArchive(archive, path.append(file)) != 0) return false;
    archives.push_back({std::string(file), archive, script});
    return true;
}

// --- pictures -------------------------------------------------------------------------------------

// A surface whose name is taken replaces the content of the old one, so that pointers to that stay good.
OptionsSurface& MenuResources::Register(OptionsSurface surface) {
    std::unique_ptr<OptionsSurface>& place = surfaces[surface.name];
    if (!place) place = std::make_unique<OptionsSurface>();
    place->Unload();
    return *place = std::move(surface);
}

OptionsSurface* MenuResources::LoadSurface(std::string_view path, const SurfaceRequest& request) {
    constexpr size_t longestMessage = 127;
    if (path.empty()) return nullptr;
    const std::string_view name = request.lookupName.empty() ? path : request.lookupName;
    if (OptionsSurface* known = FindSurface(name)) return known;
    OptionsSurface surface;
    bool found = surface.SetFile(path);
    std::optional<FolderArchives> archives;
    if (!found && request.ofContent) {
        archives.emplace(StripToFolder(path));
        found = surface.SetFile(path);
    }
    if (!found) return nullptr;
    surface.name = name;
    if ((request.loadNow || archives) && !surface.Load() && request.mustLoad) {
        const std::string message = FormatText("Unable to load surface \"%s\"", std::string(path).c_str());
        host.ShowMessageBox("Options Error", message.substr(0, longestMessage));
        host.EndWithError();
    }
    return &Register(std::move(surface));
}

OptionsSurface* MenuResources::AddRenderSurface(std::string_view name, int width, int height) {
    if (OptionsSurface* known = FindSurface(name)) return known;
    OptionsSurface surface;
    return surface.CreateBlank(name, width, height) ? &Register(std::move(surface)) : nullptr;
}

OptionsSurface* MenuResources::FindSurface(std::string_view name) const {
    const auto found = surfaces.find(name);
    return found != surfaces.end() && found->second->registered ? found->second.get() : nullptr;
}

bool MenuResources::UnloadSurface(std::string_view name) {
    OptionsSurface* surface = FindSurface(name);
    if (!surface) return false;
    surface->Unload();
    surface->registered = false;
    return true;
}

bool MenuResources::ReleaseSurfaceTexture(std::string_view name) {
    OptionsSurface* surface = FindSurface(name);
    if (surface) surface->Unload();
    return surface != nullptr;
}

// --- attribute sets -------------------------------------------------------------------------------

Options_GizmoBaseAttributes& MenuResources::AppendAttributeSet(std::string_view name) {
    auto& set = *attributeSets.emplace_back(std::make_unique<Options_GizmoBaseAttributes>(*this));
    set.name = name;
    return set;
}

Options_GizmoBaseAttributes* MenuResources::FindAttributeSet(std::string_view name) const {
    return FindNamed(attributeSets, name);
}

void MenuResources::SortAttributeSets() {
    std::ranges::stable_sort(attributeSets, LessNoCase(), &Options_GizmoBaseAttributes::name);
}

// --- fonts: the rest is in menufont.cpp -----------------------------------------------------------

OptionsFont* MenuResources::FindFont(std::string_view name) const { return FindNamed(fonts, name); }
