// Reads a track's path file (.aiw): sections of counts and fixed places, then tuning keys and the waypoints.
#include <algorithm>

#include "ai/path/aidatabase.h"
#include "ai/path/linkcheck.h"
#include "ai/path/restructure.h"
#include "foundation/keywordfile.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/physicsthread.h"

namespace {

constexpr int32_t spareWaypoints = 500;
// These limits are far beyond any track. They keep a damaged number from taking all memory.
constexpr int32_t mostPlaces = 1000, mostPitLanes = 100;
constexpr float largestValue = 1e7f;

bool IsSound(float value) { return std::fabs(value) <= largestValue; }
bool IsSound(const Vec3& v) { return IsSound(v.x) && IsSound(v.y) && IsSound(v.z); }
template <size_t count>
bool IsSound(const std::array<float, count>& values) {
    return std::ranges::all_of(values, [](float value) { return IsSound(value); });
}

class PathReader {
  public:
    PathReader(AIDatabase& database, KeywordFile& opened) : path(database), file(opened) {}

    // False when reading had to stop before the end of the file.
    bool Read() {
        while (!overflow && file.NextLine()) {
            if (ReadSection() || (!path.waypoints.empty() && ReadWaypointKey())) continue;
            if (file.Key().ends_with("INDEX")) file.ReportIfCutOff();  // of a grid place or a pit
            ReadGlobalKey();
        }
        if (cursor < announced) file.Report("The file ends after %d of %d waypoints", cursor, announced);
        return !overflow;
    }

    // Completes what has been read. This is called for a missing file as well.
    void Finish() {
        SettleLines();
        for (size_t k = 0; k < path.drivingLines.size(); ++k) path.drivingLines[k].bestTime = bestTimes[k];
        for (Waypoint& waypoint : path.waypoints) waypoint.lines.resize(path.drivingLines.size());
        const std::array<float, 4>& spec = path.AISpec;
        if (!hasSpec || spec[0] + spec[1] + spec[2] + spec[3] < 0.01f)
            path.AISpec =
                path.drivinglines > 1 ? std::array<float, 4>{0, 1, 0, 0} : std::array<float, 4>{0, 0, 1, 0};
    }

    bool HasWaypoints() const { return announced > 0; }
    std::vector<int> linkLines;  // for each waypoint, the line of the file that links it

  private:
    // Reads numbers as `KeywordFile::Floats` does, but refuses one so large that it would spoil every sum
    // that it enters.
    template <class... Outputs>
    bool Floats(std::string_view key, Outputs&... outputs) {
        std::tuple<Outputs...> values(outputs...);
        if (!std::apply([&](auto&... value) { return file.Floats(key, value...); }, values)) return false;
        if (!std::apply([](const auto&... value) { return (IsSound(value) && ...); }, values)) {
            file.Report("%s is out of range and keeps its value", std::string(key).c_str());
            return false;
        }
        std::tie(outputs...) = values;
        return true;
    }

    bool Count(std::string_view key, int32_t& count, int32_t least, int32_t most) {
        if (!file.Ints(key, count)) return false;
        if (count > most) file.Report("%s is lowered to %d", std::string(key).c_str(), most);
        count = std::clamp(count, least, most);
        return true;
    }

    // --- sections ---------------------------------------------------------------------------------
    bool ReadSection() {
        if (!file.Contains("[")) return false;
        const std::span<LocationEntry> grids[] = {path.grid, path.altGrid, path.teleport};
        const char* const gridHeaders[] = {"[GRID]", "[ALTGRID]", "[TELEPORT]"};
        for (size_t i = 0; i < std::size(grids); ++i) {
            if (!file.Contains(gridHeaders[i])) continue;
            ReadPlaces("GridIndex", grids[i]);
            return true;
        }
        if (file.Contains("[FEATURES]"))
            ReadFeatures();
        else if (file.Contains("[AUX]"))
            ReadPlaces("LocationIndex", path.aux);
        else if (file.Contains("[PITS]"))
            ReadPits();
        else
            return false;
        return true;
    }

    void ReadFeatures() {
        while (file.NextKeyLine()) {
            Count("pitlanes", path.pitlanes, 0, mostPitLanes);
            if (Count("startinggrid", path.startinggrid, TrackLocations::minGridPlaces, mostPlaces))
                gridRoom = path.startinggrid;
            if (Count("pitspots", path.pitspots, TrackLocations::minPitSpots, mostPlaces))
                pitRoom = path.pitspots;
            Count("garagespots", path.garagespots, TrackLocations::minGarageSpots, mostPlaces);
            Count("auxspots", path.auxspots, TrackLocations::minAuxSpots, mostPlaces);
            Floats("waypointspan", path.waypointspan);
            Floats("acceptabledriverlinenoise", path.acceptabledriverlinenoise);
            Floats("StartingStretch", path.StartingStretch);
            if (float time = 0; file.Floats("pathtime", time)) bestTimes.push_back(time);
            if (std::string name; file.Quoted("definepath", name)) AddLine(name);
        }
        path.AllocateLocationTables();
    }

    void AddLine(const std::string& name) {
        if (std::ssize(path.drivingLines) < Waypoint::maxLines)
            path.drivingLines.push_back({name});
        else
            file.Report("More than %d driving lines: \"%s\" is ignored", Waypoint::maxLines, name.c_str());
    }

    void ReadPlaces(std::string_view indexKey, std::span<LocationEntry> table) {
        int32_t index = -1;
        while (file.NextKeyLine()) {
            file.Ints(indexKey, index);
            LocationEntry ignored;
            LocationEntry& entry = size_t(index) < table.size() ? table[size_t(index)] : ignored;
            Floats("Pos", entry.position);
            Floats("Ori", entry.orientation);
        }
    }

    void ReadPits() {
        constexpr int32_t roomPerTeam = 4;
        int32_t team = -1;
        while (file.NextKeyLine()) {
            if (file.Ints("TeamIndex", team)) teamRoom = std::min(teamRoom + roomPerTeam, mostWaypoints);
            LocationEntry ignored;
            LocationEntry& pit =
                team >= 0 && team < TrackLocations::minPitSpots ? path.pits[size_t(team)] : ignored;
            Floats("PitPos", pit.position);
            Floats("PitOri", pit.orientation);

            float number = 0;
            Vec3 v;
            const auto garage = [&]() -> LocationEntry& {
                const auto g = int32_t(number);
                if (team < 0 || team >= path.pitspots || g < 0 || g >= path.garagespots) return ignored;
                return path.garages[size_t(team + g * path.pitspots)];
            };
            if (Floats("GarPos", number, v.x, v.y, v.z)) garage().position = v;
            if (Floats("GarOri", number, v.x, v.y, v.z)) garage().orientation = v;
        }
    }

    // --- keys of the whole track ------------------------------------------------------------------
    void ReadGlobalKey() {
        if (Count("number_waypoints", announced, 0, mostWaypoints)) AllocateWaypoints();
        file.Ints("trackstate", path.trackState);
        file.Ints("autogengrid", path.autogengrid);
        file.Ints("autogenaltgrid", path.autogenaltgrid);
        file.Ints("teleportwp", path.teleportwp);
        file.Ints("PitExtensionsStart", path.PitExtensionsStart);
        file.Ints("drivinglines", path.drivinglines);
        file.Ints("ultracarefulyellow", path.ultracarefulyellow);
        file.Ints("DelayPitCrewLoad", path.DelayPitCrewLoad);
        if (int32_t left = 0; file.Ints("LeftHandedPits", left)) path.LeftHandedPits = left != 0;
        Floats("MidAdjust", path.MidAdjust);
        Floats("RaceQualRatio", path.RaceQualRatio);
        Floats("AIRange", path.AIRange);
        Floats("AIDraftStickiness", path.AIDraftStickiness);
        Floats("AIBrakingStiffness", path.AIBrakingStiffness);
        Floats("lap_length", path.lap_length);
        Floats("sector_1_length", path.sector_1_length);
        Floats("sector_2_length", path.sector_2_length);
        Floats("FuelUse", path.FuelUse);
        Floats("GrooveWidth", path.GrooveWidth);
        Floats("GrooveHeightOffset", path.GrooveHeightOffset);
        Floats("GrooveWidthWet", path.GrooveWidthWet);
        Floats("LaneSpacing", path.LaneSpacing);
        ReadLimitedKey();

        float first = 0, second = 0;
        if (file.Floats("times", first, second)) SetBestTime(0, first);
        if (file.Floats("multilinetimes", first, second)) SetBestTime(1, first), SetBestTime(2, second);
    }

    void ReadLimitedKey() {
        const PathSettings defaults;
        if (Floats("WorstAdjust", path.WorstAdjust))
            path.WorstAdjust = std::max(path.WorstAdjust, defaults.WorstAdjust);
        if (Floats("BestAdjust", path.BestAdjust))
            path.BestAdjust = std::min(path.BestAdjust, defaults.BestAdjust);
        if (Floats("slowwhenpushed", path.slowwhenpushed))
            path.slowwhenpushed = std::clamp(path.slowwhenpushed, 0.0f, 1.0f);
        if (Floats("AISpec", path.AISpec)) {
            hasSpec = true;
            for (float& share : path.AISpec) share = std::clamp(share, 0.0f, 1.1f);
        }
        if (Floats("SafetyCarReleaseDist", path.SafetyCarReleaseDist) &&
            std::ranges::any_of(path.SafetyCarReleaseDist,
                                [](float share) { return share < 0 || share > 1; }))
            path.SafetyCarReleaseDist = defaults.SafetyCarReleaseDist;
    }

    void SetBestTime(size_t line, float time) {
        if (bestTimes.size() <= line) bestTimes.resize(line + 1, DrivingLine::noTime);
        bestTimes[line] = time;
    }

    void SettleLines() {
        if (path.drivingLines.size() < 3) path.drivingLines = {{"Fastest"}, {"Left"}, {"Right"}};
        if (bestTimes.size() < path.drivingLines.size())
            bestTimes.assign(path.drivingLines.size(), DrivingLine::noTime);
    }

    // --- waypoints --------------------------------------------------------------------------------
    void AllocateWaypoints() {
        const bool hasSpurs = path.trackState & TrackState::hasLocationWaypoints;
        const int32_t spare = spareWaypoints + (hasSpurs ? 0 : gridRoom + pitRoom + teamRoom);
        SettleLines();
        current.Reset();
        current.AllocateLines(int(path.drivingLines.size()));
        path.waypoints.assign(size_t(announced + spare), current);
        cursor = 0;
        linkLines.clear();
    }

    // False for a key that is not one of a waypoint.
    bool ReadWaypointKey() {
        if (!file.Key().starts_with("WP_")) return false;
        Waypoint& w = current;
        float value = 0;
        int32_t number = 0, unused = 0;
        Floats("wp_pos", w.position);
        Floats("wp_perp", w.perpendicular);
        Floats("wp_normal", w.normal);
        const bool hasWidth = Floats("wp_width", w.roadLeft, w.roadRight, w.wallLeft, w.wallRight);
        if (Floats("wp_dwidth", w.wallLeft, w.wallRight, w.cutLeft, w.cutRight) || hasWidth) {
            w.cutEdgeLeft = w.roadLeft + w.cutLeft;
            w.cutEdgeRight = w.roadRight + w.cutRight;
        }
        Floats("wp_test_speed", w.testSpeed);
        if (Floats("wp_score", value, w.lapDistance)) w.sectorId = std::clamp(int32_t(value), 0, 2);
        file.Ints("wp_lockedAlpha", w.lockedAlpha);
        file.Ints("wp_branchID", w.branchId);
        file.Ints("wp_bitfields", w.bitfields);
        file.Ints("wp_pitlane", w.pitLane);
        if (file.Ints("wp_reverb", number)) w.reverb.word = uint32_t(number);
        constexpr int32_t olderSpeedLimit = 7;
        if (file.Ints("wp_wpse", number, unused))
            w.specialEvent = number == olderSpeedLimit ? Waypoint::speedLimit : number;
        ReadLineKey();
        if (file.Ints("WP_PTRS", w.prevIndex, w.nextIndex, w.branchIndex, unused)) EndWaypoint();
        return true;
    }

    void ReadLineKey() {
        float k = 0, a = 0, b = 0, c = 0;
        WaypointLine ignored;
        const auto line = [&]() -> WaypointLine& {
            return size_t(int32_t(k)) < current.lines.size() ? current.lines[size_t(int32_t(k))] : ignored;
        };
        if (Floats("wp_pathinfo2", k, a, b, c))
            line().lateral = a, line().recordedTime = b, line().recordedSpeed = c;
        if (Floats("wp_oriantation", k, a, b, c)) line().orientation = {a, b, c};
        if (Floats("wp_pathrecrad", k, a)) line().turnCurvature = a, line().flags |= WaypointLine::turnLocked;
        if (Floats("wp_pathcrest", k, a))
            line().crestCurvature = a, line().flags |= WaypointLine::crestLocked;
        if (int32_t index = 0, flags = 0; file.Ints("wp_pathflags", index, flags))
            if (size_t(index) < current.lines.size()) current.lines[size_t(index)].flags |= uint32_t(flags);

        // Keys of older files.
        if (Floats("wp_path", a, b)) current.lines[0].lateral = a;
        if (Floats("wp_multipathlat", a, b)) current.lines[1].lateral = a, current.lines[2].lateral = b;
        if (Floats("wp_pathinfo", k, a)) line().lateral = a;
    }

    void EndWaypoint() {
        if (cursor == path.WaypointCount()) {
            file.Report("There are more waypoints than number_waypoints leaves room for");
            overflow = true;
            return;
        }
        current.index = cursor;
        current.inUse = true;
        std::swap(current, path.waypoints[size_t(cursor++)]);  // `current` is a blank one again
        linkLines.push_back(file.LineNumber());
    }

    AIDatabase& path;
    KeywordFile& file;
    std::vector<float> bestTimes;
    Waypoint current;  // the waypoint whose keys are being read
    int32_t announced = 0, cursor = 0;
    // How many waypoints are kept free for the spurs to grid places and pits, when the file has none.
    int32_t gridRoom = 0, pitRoom = 0, teamRoom = 0;
    bool hasSpec = false, overflow = false;
};

}  // namespace

bool AIDatabase::ReadAIW(std::string_view fileName) {
    Expect(HoldsSteps());
    const StepLock lock;
    ReleaseWaypoints();
    AllocateLocationTables();
    LeftHandedPits = true;
    drivingLines.clear();
    pathState = PathState::saved;

    KeywordFile file;
    bool opened = false;
    if (!fileName.empty()) {
        const FolderArchives archives(StripToFolder(fileName));
        opened = file.Open(fileName);
        if (!opened) TRACE(1, "The track has no path file \"%s\"", std::string(fileName).c_str());
    }
    PathReader reader(*this, file);
    const bool complete = !opened || reader.Read();
    reader.Finish();
    if (reader.HasWaypoints()) {
        CheckLinks(*this, fileName, reader.linkLines);
    } else {
        pathState = PathState::none;
        trackState &= ~TrackState::mainPathComplete;
        BuildPathFromASE();
    }
    ComputePitSides();
    ++editCounter;  // the drivers find their waypoints anew
    return complete;
}
