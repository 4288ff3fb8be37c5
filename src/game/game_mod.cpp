// Loading a mod: its definition, its AI drivers, tyres and vehicles, and the player's career in it.
#include "ai/driver/chatphrases.h"
#include "ai/driver/talent.h"
#include "content/career/career.h"
#include "content/catalogue/contentlists.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/contentfaults.h"
#include "foundation/directoryscan.h"
#include "foundation/expect.h"
#include "foundation/folderregistry.h"
#include "foundation/keyvalue.h"
#include "foundation/masmanager.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "tyre/tiremanager.h"
#include "world/weather/weatherschedule.h"

namespace {

constexpr std::string_view talentExtension = ".rcd";

std::string GetText(const KeyValueTree& tree, std::string_view key) {
    return std::string(tree.root.GetValue(key).value_or(""));
}
std::string GetModTitle(const KeyValueTree& definition) {
    const std::string name = GetText(definition, "Mod Name");
    return name.empty() ? GetText(definition, "Game Name") : name;
}

struct FoundMod {
    std::string file;  // path within the mods folder
    std::string text;
    KeyValueTree definition;
};

// Finds a mod by its path, which tells apart versions of one mod in different folders. Else by its file name,
// with or without extension: replays and profiles may come from a machine where the mod lies in another
// folder. Else by the name that its definition gives.
std::unique_ptr<FoundMod> SearchMods(std::string_view mod, std::string_view version) {
    DirectoryScan scan;
    scan.Scan("*.kvn", MakePath(Folder::mods), {.recursive = true, .relativeNames = true});
    scan.Sort();
    const auto matchesVersion = [&](const FoundMod& found) {
        return version.empty() || GetText(found.definition, "Mod Version") == version;
    };
    const std::string_view fileName = GetPathFileName(mod);
    std::unique_ptr<FoundMod> byName, byTitle;
    for (const std::string& path : scan) {
        std::optional<std::string> text = ReadTextFile(MakePath(Folder::mods, path));
        if (!text) continue;
        auto found = std::make_unique<FoundMod>();
        found->file = path;
        found->text = std::move(*text);
        found->definition.ReadText(found->text, path);
        if (!matchesVersion(*found)) continue;
        if (TextEqualNoCase(path, mod)) return found;
        const std::string_view name = GetPathFileName(path);
        if (!byName && (TextEqualNoCase(name, fileName) || TextEqualNoCase(StripExtension(name), fileName)))
            byName = std::move(found);
        else if (!byTitle && TextEqualNoCase(GetModTitle(found->definition), mod))
            byTitle = std::move(found);
    }
    return byName ? std::move(byName) : std::move(byTitle);
}

// Also finds mods in archives, since the list of mods shows those too.
std::unique_ptr<FoundMod> FindMod(std::string_view mod, std::string_view version) {
    const FolderArchives archives(MakePath(Folder::mods));
    return SearchMods(mod, version);
}

void ReadTalent() {
    const std::string folder = MakePath(Folder::talent);
    DirectoryScan scan;
    scan.Scan("*" + std::string(talentExtension), folder);
    scan.Sort();
    for (const std::string& path : scan)
        if (!talentTree.ReadFile(path)) TRACE(1, "Cannot read \"%s\"", path.c_str());
}

// When a mod is loaded again for another season, the career stays as it is: the season is a part of it.
void TakeUpCareer(std::string_view oldMod) {
    const bool sameMod = TextEqualNoCase(oldMod, FolderRegistry::Get().modName);
    if (sameMod && TextEqualNoCase(career.GetFileName(), playerFile->GetCareerFile())) {
        career.ReadModSettings();
        career.GrantAllVehicles();
        return;
    }
    playerFile->LoadCareer();
    // The career's last choices go into the profile, except at the program's start: the profile already has
    // them then, or those of the command line.
    if (!oldMod.empty() && !sameMod) career.GiveToProfile();
}

}  // namespace

void Game::UnloadTalent() { talentTree.RemoveSourcesEnding(talentExtension); }

bool Game::LoadMod(std::string_view mod, std::string_view version, std::string_view season, bool full) {
    Expect(!IsRunning());
    std::unique_ptr<FoundMod> found = FindMod(mod, version);
    if (!found) {
        TRACE(1, "Cannot find the mod \"%s\" %s", std::string(mod).c_str(), std::string(version).c_str());
        return false;
    }
    PlayerFile& profile = *playerFile;
    FolderRegistry& folders = FolderRegistry::Get();
    const std::string oldMod = folders.modName;
    if (full && !oldMod.empty() && !profile.GetProfileName().empty() && !profile.SaveCareerStatus())
        TRACE(1, "Cannot save the career in \"%s\"", folders.modName.c_str());

    UnloadTalent();
    dialog.Clear();
    tireManager.Clear();
    currentContent = nullptr;
    contentSettings.Clear();
    contentSettings.ReadText(found->text, MakePath(Folder::mods, found->file));
    ReportContentFaults(contentSettings.root, found->file);
    currentSeason = season;
    profile.gameDescription.Set(found->file);
    profile.gameVersion.Set(GetText(contentSettings, "Mod Version"));
    profile.season.Set(season);
    profile.vehicleFilter.Set(contentSettings.root.GetValue("Vehicle Filter").value_or("*"));
    folders.modName = StripExtension(GetPathFileName(found->file));
    folders.modVersion = profile.gameVersion.current;

    ReadTalent();
    dialog.Load();
    tireManager.ScanBrands();

    ListMods();
    modManager.FindModFile(found->file, false);
    BuildTrackCatalogue();
    BuildVehicleCatalogue();
    ListTeams();
    ListHelmets();
    ListNationalities();

    TakeUpCareer(oldMod);

    // Where the profile's opponents are not vehicles of this mod, all vehicles of the mod become opponents.
    for (GameModeSettings& settings : profile.mode)
        if (filteredVehicles.Build(settings.allowedVehicles.current, FilteredVehicleList::excludeNoAI) == 0)
            settings.allowedVehicles.Set(contentSettings.root.GetValue("Vehicle Filter").value_or("*"));

    weatherSchedule.SetDefaults();
    weatherSchedule.random = {};  // the player may have had random weather in the mod before
    return true;
}

void Game::LoadStartMod() {
    LoadProfileMod();
    const std::string &scene = playerFile->sceneFile.current, &vehicle = playerFile->vehicleFile.current;
    // Names that the mod lacks are reported: those from the command line may be misspelt.
    if (!scene.empty() && FindTrackIndexByFile(scene) < 0)
        TRACE(1, "The mod has no track \"%s\"", scene.c_str());
    if (!vehicle.empty() && FindVehicleIndex(vehicle) < 0)
        TRACE(1, "The mod has no vehicle \"%s\"", vehicle.c_str());
    SelectTrackByFile(playerFile->sceneFile.current);
    SetCurrentTrackFiles(*playerFile);
    filteredVehicles.Build("*", FilteredVehicleList::excludeAIOnly | FilteredVehicleList::excludePaceCar);
    const VehicleEntry* wanted = GetVehicleEntry(FindVehicleIndex(playerFile->vehicleFile.current));
    if (filteredVehicles.SelectByFile(wanted ? wanted->file : "")) playerFile->SetVehicle(wanted->file);
}

void Game::LoadProfileMod() {
    const std::string wanted = playerFile->gameDescription;
    if (!wanted.empty() && LoadMod(wanted, {}, playerFile->season.current)) return;
    ListMods();
    const std::optional<std::string> first = modManager.GetModFile(0);
    if (!first || !LoadMod(*first)) TRACE(1, "There is no mod in \"%s\"", MakePath(Folder::mods).c_str());
}
