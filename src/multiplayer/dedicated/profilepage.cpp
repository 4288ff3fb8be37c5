// The first two setup pages: profile and mod, and the vehicles of that mod that may race.
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/filterexpression.h"
#include "content/catalogue/vehicleentry.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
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

// What cannot be loaded says so in the log, and leaves the current one.
void ProfilePage::LoadChoices() const {
    if (size_t(profiles->value) < profileFiles.size())
        (void)playerFile->LoadFile(profileFiles[size_t(profiles->value)]);
    if (size_t(mods->value) < modVersions.size()) {
        const auto& [name, version] = modVersions[size_t(mods->value)];
        (void)game->LoadMod(name, version);
    }
}

// --- vehicles -------------------------------------------------------------------------------------

VehiclePage::VehiclePage(DedicatedServer& server)
    : ServerPage("Select Vehicle Filters", 620, 500, [&] { server.RequestExit(); }) {
    constexpr size_t longestFilter = 399;
    available = &AddList(Control::multipleList, "Available Vehicle Filters:", {margin, 8, 240, 190});
    selected = &AddList(Control::multipleList, "Selected Vehicle Filters:", {368, 8, 240, 190});
    AddButton("Add >>", {262, 70, 96, buttonHeight}, [this, &server] {
        const auto fits = [&](const std::string& word) {
            return (MakeFilter() + '|' + word).size() <= longestFilter;
        };
        if (!MoveListItems(*available, *selected, fits))
            server.frontEnd->Warn("Could not add vehicle filter(s): maximum length reached");
        SortListItems(*selected);
        RebuildVehicleFilter();
    });
    AddButton("<< Remove", {262, 110, 96, buttonHeight}, [this] {
        MoveListItems(*selected, *available);
        SortListItems(*available);
        RebuildVehicleFilter();
    });
    opponents = &AddList(Control::list, "Available Opponents:", {margin, 208, 280, 240});
    AddRestrictions(230);

    AddButton("Exit", {margin, 462, 110, buttonHeight}, [&] { server.RequestExit(); });
    AddButton(
        "Config >>", {478, 462, 130, buttonHeight},
        [&] { server.frontEnd->GoOnTo(server.frontEnd->pages->events); }, true);
}

void VehiclePage::AddRestrictions(int top) {
    const auto nextRow = [&] {
        return Control::Place{308, std::exchange(top, top + rowStep), 300, rowHeight};
    };
    const auto addField = [&](Control::Kind kind, std::string_view caption) -> Control& {
        return AddField(kind, caption, nextRow(), 140);
    };
    addField(Control::edit, "Upgrade Credits").enabled = false;

    Control& view = addField(Control::choice, "Forced Driving View");
    SetItems(view, {"None", "No Swingman", "Nose", "Cockpit", "Tracking Cameras"});
    view.items[2] += ", " + view.items[3];
    Bind(view, mpFile->forcedDrivingView);
    Bind(Add(Control::checkBox, "Fixed Setups", nextRow()), playerFile->fixedSetups);
    Bind(Add(Control::checkBox, "Fixed Upgrades", nextRow()), playerFile->fixedUpgrades);

    Control& rankType = addField(Control::choice, "RC Rank Type");
    SetItems(rankType, {"None", "Overall", "Series", "Vehicle"});
    Bind(rankType, mpFile->rcRankType);
    const auto addRank = [&](std::string_view caption, PFFloat& rank) {
        const auto toPercent = [](float share) { return int(std::lround(share * 100)); };
        Control& field = addField(Control::numberEdit, caption);
        field.minimum = toPercent(rank.minimum), field.maximum = toPercent(rank.maximum);
        Bind(
            field, [&rank, toPercent] { return toPercent(rank); },
            [&rank](int percent) { rank.SetClamped(float(percent) / 100); });
    };
    addRank("Min Rank x100", mpFile->rcRankMinimum);
    addRank("Max Rank x100", mpFile->rcRankMaximum);
}

void VehiclePage::Init() {
    ServerPage::Init();
    SetItems(*available, {});
    SetItems(*selected, {});
    const std::string& filter = playerFile->mode[multiplayerMode].allowedVehicles;
    for (const std::string& word : filteredVehicles.classNames) {
        if (IsAIClassWord(word) || TextEqualNoCase(word, "PaceCar")) continue;
        (ParseFilterExpression(word, filter) ? selected : available)->items.push_back(word);
    }
    SortListItems(*available);
    RebuildVehicleFilter();
}

std::string VehiclePage::MakeFilter() const {
    std::string filter;
    for (const std::string& word : selected->items) filter += '|' + word;
    return filter;
}

void VehiclePage::RebuildVehicleFilter() {
    const std::string filter = selected->items.empty() ? "|" : MakeFilter();
    playerFile->mode[multiplayerMode].allowedVehicles.Set(filter);
    filteredVehicles.Build(filter, FilteredVehicleList::excludeNoAI);
    SetItems(*opponents, {});
    for (int i = 0; const VehicleEntry* vehicle = filteredVehicles.GetEntry(i); ++i)
        opponents->items.push_back(vehicle->description);
}
