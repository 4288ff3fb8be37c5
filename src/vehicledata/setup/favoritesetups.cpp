// The player's favourite setup for each track and car, which is loaded automatically. A setup that the
// command line names comes before it.
#include <algorithm>

#include "content/catalogue/filterexpression.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/configline.h"
#include "foundation/safefile.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/commandline.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "vehicledata/setup/setupfolders.h"
#include "vehicledata/setup/setupselection.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

namespace {

constexpr std::string_view setupExtension = ".svm";

bool CanRead(std::string_view path) {
    SmartFile file;
    return !path.empty() && file.OpenRead(path);
}

std::string GetClasses(const VehicleSlot* slot) {
    const VehicleEntry* entry = slot ? GetVehicleEntry(slot->vehicleIndex) : nullptr;
    return entry ? GetVehicleClasses(*entry, slot->upgrades.get(), true) : "Unknown";
}

// The classes of a list that stay the same when the car's upgrades change.
std::string DropUpgradeClasses(const VehicleSlot& slot, std::string_view classes) {
    const VehicleEntry* entry = GetVehicleEntry(slot.vehicleIndex);
    std::string left;
    for (const std::string_view word : SplitClassWords(classes))
        if (!entry || !entry->upgrades || !entry->upgrades->FindClass(word)) left.append(word) += ' ';
    return left;
}

std::string GetFavoritesFile() {
    const std::string folder = playerFile->GetProfileFolder();
    return folder.empty() ? folder : folder + "FavoriteAndFixedSetups.gal";
}

// Each profile has favourites of its own, and the player may change to another profile at any time.
void LoadFavoritesOfProfile() {
    if (setupSelection.favoritesFile != GetFavoritesFile()) LoadFavorites();
}

AutoLoadEntry ReadAutoLoadEntry(SmartFile& file) {
    AutoLoadEntry entry;
    ConfigLine line;
    for (std::string text; file.Gets(text) && line.Normalize(text) != ConfigLine::empty;) {
        if (line.ReadQuoted("Track", entry.Track) || line.ReadQuoted("File", entry.File)) continue;
        if (line.ReadQuoted("Classes", entry.Classes) && entry.Classes.ends_with(' '))
            entry.Classes.pop_back();
        (void)line.ReadInts("Session", entry.Session);
    }
    return entry;
}

// The setup that the command line names. It may be a path, or a file in the settings, in the track's folder
// or outside it.
std::optional<std::string> FindCommandLineSetup() {
    auto name = FindOptionValue(GetCommandLineText(), "+setup");
    if (!name) return {};
    if (!ContainsNoCase(*name, setupExtension)) *name += setupExtension;
    setupBrowser.OpenSettingsRoot();
    const std::string& root = setupBrowser.GetRoot();
    const std::string track = GetCurrentTrackSetupFolder();
    const std::string inTrackFolder = track.empty() ? track : root + track + "\\" + *name;
    for (const std::string& path : {*name, inTrackFolder, root + *name})
        if (CanRead(path)) return path;
    TRACE(1, "The setup \"%s\" of the command line is nowhere", name->c_str());
    return {};
}

}  // namespace

void LoadFavorites() {
    setupSelection.favorites.clear();
    setupSelection.favoritesFile = GetFavoritesFile();
    SmartFile file;
    if (!file.OpenRead(setupSelection.favoritesFile)) return;
    for (std::string line; file.Gets(line);)
        if (TextEqualNoCase(TrimBlanks(line), "AutoLoadEntry"))
            setupSelection.favorites.push_back(ReadAutoLoadEntry(file));
}

bool SaveFavorites() {
    const std::string path = GetFavoritesFile();
    const bool written = !path.empty() && WriteSafely(path, [](SmartFile& file) {
        for (const AutoLoadEntry& entry : setupSelection.favorites)
            file.Printf(
                "AutoLoadEntry\n{\n  Track=\"%s\"\n  Classes=\"%s\"\n  Session=%d // not currently used\n"
                "  File=\"%s\"\n}\n\n",
                entry.Track.c_str(), entry.Classes.c_str(), entry.Session, entry.File.c_str());
    });
    if (!written) TRACE(1, "Cannot write the favourite setups \"%s\"", path.c_str());
    return written;
}

std::optional<std::string> FindFavoriteSetup(const VehicleSlot& slot) {
    if (const auto named = FindCommandLineSetup()) return named;
    LoadFavoritesOfProfile();
    const std::string classes = GetClasses(&slot), track = GetTrackSettingsFolder();
    const int kind = GetSetupSessionKind();
    const auto choose = [&](auto fits) {
        const AutoLoadEntry* taken = nullptr;
        for (const AutoLoadEntry& entry : setupSelection.favorites) {
            if (!TextEqualNoCase(entry.Track, track)) continue;
            if (!entry.Classes.empty() && !fits(entry.Classes)) continue;
            if (!taken || (entry.Session == kind && taken->Session != kind)) taken = &entry;
        }
        return taken;
    };
    const AutoLoadEntry* taken =
        choose([&](const std::string& its) { return TextEqualNoCase(its, classes); });
    if (!taken) {  // after buying an upgrade the player keeps the setup that he chose for the car
        const std::string car = DropUpgradeClasses(slot, classes);
        taken = choose(
            [&](const std::string& its) { return TextEqualNoCase(DropUpgradeClasses(slot, its), car); });
    }
    if (!taken) return {};
    std::string file = taken->File;
    if (CanRead(file)) return file;
    RemoveFavoriteSetup(file);
    return {};
}

bool SetFavoriteSetup(std::string_view file, std::string_view trackFolder, bool replace) {
    LoadFavoritesOfProfile();
    const std::string track = trackFolder.empty() ? GetTrackSettingsFolder() : std::string(trackFolder);
    const VehicleSlot* player = dynMan->GetPlayerSlot();
    const std::string classes = GetClasses(HasDrivenVehicle(player) ? player : nullptr);
    auto& favorites = setupSelection.favorites;
    const auto found = std::find_if(favorites.begin(), favorites.end(), [&](const AutoLoadEntry& entry) {
        return TextEqualNoCase(entry.Track, track) &&
               (entry.Classes.empty() || TextEqualNoCase(entry.Classes, classes));
    });
    if (found == favorites.end())
        favorites.push_back({track, classes, GetSetupSessionKind(), std::string(file)});
    else if (!replace)
        return false;
    else
        found->File = file, found->Classes = classes;
    setupSelection.FavoriteSetupFile = file;
    return SaveFavorites();
}

void RemoveFavoriteSetup(std::string_view file) {
    const std::string removed(file);  // `file` may be the text of an entry that goes
    std::erase_if(setupSelection.favorites,
                  [&](const AutoLoadEntry& entry) { return TextEqualNoCase(entry.File, removed); });
    if (TextEqualNoCase(setupSelection.FavoriteSetupFile, removed)) setupSelection.FavoriteSetupFile.clear();
}
