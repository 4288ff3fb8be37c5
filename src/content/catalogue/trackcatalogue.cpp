#include "content/catalogue/trackcatalogue.h"

#include <set>

#include "content/catalogue/filterexpression.h"
#include "content/contentfaults.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/keyvalue.h"
#include "foundation/masmanager.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"

namespace {

constexpr std::string_view allTracksKey = "SeasonRaces";
constexpr int longestTrackFileName = 35;  // the name has to fit into replays and network messages

std::vector<TrackEntry> tracks;
int currentTrack = 0;

template <class Test>
int FindIndex(Test matches) {
    const auto found = std::find_if(tracks.begin(), tracks.end(), matches);
    return found == tracks.end() ? -1 : int(found - tracks.begin());
}
int FindIndexByName(std::string_view name) {
    return FindIndex([&](const TrackEntry& track) { return TextEqualNoCase(track.name, name); });
}
void SelectIfFound(int i) {
    if (i >= 0) currentTrack = i;
}

// --- building -------------------------------------------------------------------------------------

void ClearTracks() {
    if (KeyValueNode* all = contentSettings.root.Find(allTracksKey))
        for (const TrackEntry& track : tracks)
            if (KeyValueNode* node = all->Find(track.name)) contentSettings.RemoveNode(node);
    tracks.clear();
    currentTrack = 0;
}

bool PassesTrackFilter(const std::string& database) {
    KeyValueTree tree;
    const KeyValueNode* block = tree.ReadFile(database) ? tree.root.GetChild(0) : nullptr;
    const auto properties = block ? block->GetValue("Filter Properties") : std::nullopt;
    return !properties ||
           ParseFilterExpression(*properties, contentSettings.root.GetValue("Track Filter").value_or("*"));
}

void AddTrack(std::string_view scenePath) {
    TrackEntry track;
    track.path = StripExtension(scenePath);
    track.name = GetPathFileName(track.path);
    const std::string database = track.path + ".gdb";
    if (!PassesTrackFilter(database)) return;

    track.archive = MasFindArchiveFor(database);
    KeyValueNode* all = contentSettings.root.Find(allTracksKey);
    if (!all) all = contentSettings.AddNode(allTracksKey, std::nullopt, database);
    if (!contentSettings.ReadFile(database, all))
        TRACE(1, "WARNING: Unable to find track-specific gdb file for: %s.scn", track.path.c_str());
    else if (const KeyValueNode* block = all->Find(track.name))
        ReportContentFaults(*block, database);
    else
        TRACE(1, "%s has no effect: its block must have the scene's name, \"%s\"", database.c_str(),
              track.name.c_str());
    if (!GetTrackProperty("Filter Properties", track.name))
        TRACE(1, "%s gives no \"Filter Properties\": no menu and no server offers the track",
              database.c_str());
    track.checksum = GetTrackChecksum(scenePath);
    track.venue = GetTrackProperty("VenueName", track.name).value_or("");
    track.vehicleConfigs =
        ReadUpgradeConfigs("vehicleconfig*.ini", StripToFolder(scenePath), "VehicleConfigs");
    tracks.push_back(std::move(track));
}

bool IsUsableSceneName(const std::string& fileName) {
    if (IsTrackName(StripExtension(fileName))) {
        TRACE(1, "ATTENTION: Skipping scene because the filename %s matches an existing scene",
              fileName.c_str());
        return false;
    }
    const int excess = int(fileName.size()) - longestTrackFileName;
    if (excess > 0)
        TRACE(
            1,
            "ATTENTION: Skipping scene because the filename %s exceeds the maximum length by %d character(s)",
            fileName.c_str(), excess);
    return excess <= 0;
}

void SortTracks() {
    const auto key = [](const TrackEntry& track) {
        return track.venue + GetTrackProperty("EventName", track.name).value_or("");
    };
    std::stable_sort(tracks.begin(), tracks.end(),
                     [&](const TrackEntry& a, const TrackEntry& b) { return key(a) < key(b); });

    currentTrack = std::max(GetTrackCount() - 1, 0);
    if (const KeyValueNode* order = contentSettings.root.Find("SceneOrder"); order && order->GetChild(0))
        SelectTrackByName(order->GetChild(0)->name);
    SelectTrackByName(playerFile->sceneDescription.current);
}

// Reports the tracks that the series and its seasons name but that do not exist, each of them once.
void ReportMissingScenes(const KeyValueNode& series, std::set<std::string, LessNoCase>& told) {
    for (const auto& child : series.children) {
        if (TextEqualNoCase(child->name, "Season")) ReportMissingScenes(*child, told);
        if (!TextEqualNoCase(child->name, "SceneOrder")) continue;
        for (const auto& scene : child->children)
            if (FindIndexByName(scene->name) < 0 && told.insert(scene->name).second)
                TRACE(1, "SceneOrder names %s, but the series has no such track (%s, line %d)",
                      scene->name.c_str(), playerFile->gameDescription.current.c_str(), scene->line);
    }
}

}  // namespace

void BuildTrackCatalogue() {
    ClearTracks();
    const std::string folder = MakePath(Folder::locations);
    const FolderArchives archives(folder);
    DirectoryScan scan;
    scan.Scan("*.scn", folder, {.recursive = true});
    if (scan.Count() == 0) {
        TRACE(1, "Could not find any scene files.  Possible problems:");
        TRACE(1, "  1) Incorrect season or tracks directory specified in config.ini");
        TRACE(1, "  2) We do not have read permission for those directories");
        TRACE(1, "  3) There are no scene files!");
    }
    for (const std::string& path : scan)
        if (IsUsableSceneName(std::string(GetPathFileName(path))) && MasOpenFile(path)) AddTrack(path);
    if (tracks.empty())
        TRACE(1, "Number of SCN files found was %d, but those passing KVN filter were %d", scan.Count(), 0);
    SortTracks();
    std::set<std::string, LessNoCase> told;
    ReportMissingScenes(contentSettings.root, told);
}

// --- finding and selecting ------------------------------------------------------------------------

int GetTrackCount() { return int(tracks.size()); }
const TrackEntry* GetCurrentTrackEntry() { return GetTrackEntry(currentTrack); }
const TrackEntry* GetTrackEntry(int i) {
    return i >= 0 && i < GetTrackCount() ? &tracks[size_t(i)] : nullptr;
}

int FindTrackIndexByFile(std::string_view path) {
    const std::string_view fileName = GetPathFileName(path);
    // Looks for the whole name first: what follows a dot may be a part of the name, not an extension.
    const int found = FindIndexByName(fileName);
    return found >= 0 ? found : FindIndexByName(StripExtension(fileName));
}
const TrackEntry* FindTrackEntryByFile(std::string_view path) {
    return GetTrackEntry(FindTrackIndexByFile(path));
}
bool IsTrackName(std::string_view name) { return FindIndexByName(name) >= 0; }

void SetCurrentTrackIndex(int i) { currentTrack = i; }
void SelectTrackByName(std::string_view name) { SelectIfFound(FindIndexByName(name)); }
void SelectTrackByFile(std::string_view path) { SelectIfFound(FindTrackIndexByFile(path)); }

void SetCurrentTrackFiles(PlayerFile& profile) {
    const TrackEntry* track = GetCurrentTrackEntry();
    if (!track) return;
    profile.sceneFile.Set(track->path + ".SCN");
    profile.sceneDescription.Set(track->name);
    profile.aiDatabaseFile.Set(track->path + ".AIW");
}

// --- properties -----------------------------------------------------------------------------------

const KeyValueNode* GetSeasonRacesNode(std::string_view trackName) {
    if (const TrackEntry* current = GetCurrentTrackEntry(); current && trackName.empty())
        trackName = current->name;
    const KeyValueNode* all = contentSettings.root.Find(allTracksKey);
    return all && !trackName.empty() ? all->Find(trackName) : nullptr;
}

std::optional<std::string> GetTrackProperty(std::string_view key, std::string_view trackName) {
    const KeyValueNode* track = GetSeasonRacesNode(trackName);
    const auto value = track ? track->GetValue(key) : std::nullopt;
    return value ? std::optional<std::string>(*value) : std::nullopt;
}
std::string GetEventName() { return GetTrackProperty("EventName").value_or(""); }
std::string GetTrackName() {
    const TrackEntry* current = GetCurrentTrackEntry();
    return GetTrackProperty("TrackName").value_or(current ? current->name : "");
}
std::string GetVenueName() { return GetTrackProperty("VenueName").value_or(""); }

int32_t GetTrackChecksum(std::string_view path) {
    constexpr uint32_t seedA = 0x7261636B, seedB = 0x2E676462;  // these are used for track databases only
    const auto sum = ComputeFileChecksum(std::string(StripExtension(path)) + ".gdb", seedA, seedB);
    return sum ? int32_t(sum->whole) : -1;
}
