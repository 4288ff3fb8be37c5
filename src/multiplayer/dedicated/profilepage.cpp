// The first setup page: profile and mod.
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/dedicated/frontend.h"

ProfilePage::ProfilePage(DedicatedServer& server)
    : ServerPage("Select Player File And Game Database", 420, 210, [&] { server.RequestExit(); }) {
    constexpr int width = 396, longestPassword = 26;
    profiles =
        &AddList(Control::choice,
                 "Select which player file to use for this server:", {margin, 8, width, 2 * rowHeight});
    mods = &AddList(Control::choice,
                    "Select which game database to use for this server:", {margin, 62, width, 2 * rowHeight});
    Bind(AddField(Control::secretEdit, "Administrator Password:", {margin, 126, width, rowHeight}, 170),
         mpFile->adminPassword, longestPassword);
    AddButton("Exit", {margin, 172, 110, buttonHeight}, [&] { server.RequestExit(); });
    AddButton(
        "Vehicles >>", {278, 172, 130, buttonHeight},
        [this, &server] {
            StoreSettings();
            LoadChoices();
            server.frontEnd->InitPagesOfMod();
            server.frontEnd->ShowPage(server.frontEnd->pages->vehicles);
        },
        true);
}

void ProfilePage::Init() {
    ServerPage::Init();
    DirectoryScan scan;
    scan.Scan("*.PLR", MakePath(Folder::userData), {.recursive = true});
    scan.Sort();
    profileFiles.assign(scan.begin(), scan.end());
    profiles->items.clear();
    for (const std::string& path : profileFiles) {
        const std::string_view name = StripExtension(GetPathFileName(path));
        if (TextEqualNoCase(name, playerFile->GetProfileName()))
            profiles->value = int(profiles->items.size());
        profiles->items.push_back(UnescapeFileName(name));
    }

    FolderRegistry& registry = FolderRegistry::Get();
    registry.ScanComponents();
    modVersions.clear();
    mods->items.clear();
    bool sameVersion = false;
    for (const InstalledComponent& mod : registry.GetComponents()) {
        if (!(mod.flags & InstalledComponent::modFlag) || mod.name == "All Tracks & Cars") continue;
        if (registry.IsComponentMissingOrEmpty(mod.name, mod.version)) continue;
        if (TextEqualNoCase(mod.name, registry.modName) && !sameVersion) {
            mods->value = int(mods->items.size());
            sameVersion = mod.version == registry.modVersion;
        }
        modVersions.emplace_back(mod.name, mod.version);
        mods->items.push_back(mod.name + " v" + mod.version);
    }
}

// A profile or mod that cannot be loaded is reported in the log, and the current one stays.
void ProfilePage::LoadChoices() const {
    if (size_t(profiles->value) < profileFiles.size())
        (void)playerFile->LoadFile(profileFiles[size_t(profiles->value)]);
    if (size_t(mods->value) < modVersions.size()) {
        const auto& [name, version] = modVersions[size_t(mods->value)];
        (void)game->LoadMod(name, version);
    }
}
