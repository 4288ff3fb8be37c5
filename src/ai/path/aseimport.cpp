#include "ai/path/aseimport.h"

#include <algorithm>
#include <cstdio>
#include <numbers>
#include <optional>

#include "ai/editor/waypointeditor.h"
#include "ai/path/ground.h"
#include "ai/path/restructure.h"
#include "foundation/directoryscan.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "hud/editormessages.h"

namespace {

using Points = std::vector<Vec3>;
using Kind = AIDatabase::ImportedLocations;

constexpr float dropHeight = 8;  // m: waypoints find the ground from above

std::optional<std::string> FindExport(const AIDatabase& path) {
    const std::string_view folder = StripToFolder(path.aiwPath);
    DirectoryScan scan;
    if (!folder.empty()) scan.Scan("*.ASE", folder);
    scan.Sort();
    return scan.Count() > 0 ? std::optional(scan.GetPath(0)) : std::nullopt;
}

// Opens the export at the shape of that name, or at the end of the file when it has no such shape.
SmartFile OpenShape(const std::string& fileName, std::string_view name) {
    SmartFile file;
    if (file.OpenRead(fileName)) std::ignore = SkipToShape(file, name);
    return file;
}

// The next list of vertices; none when no list follows. In an ASE file the y axis lies level, and the z axis
// points up.
std::optional<Points> ReadVertices(SmartFile& file) {
    constexpr float farthest = 1e5f;  // m
    if (!SkipToShape(file, "SHAPE_VERTEXCOUNT")) return std::nullopt;
    Points vertices;
    for (std::string line; file.Gets(line) && line.find('}') == line.npos;) {
        Vec3 v;
        if (std::sscanf(line.c_str(), "%*s %*d %f %f %f", &v.x, &v.z, &v.y) == 3 && v.Length() < farthest)
            vertices.push_back(v);
        else if (!TrimBlanks(line).empty())
            TRACE(1, "Not a vertex of the ASE file, and skipped: %s", line.c_str());
    }
    return vertices;
}

// A point every five metres along the vertices, raised by `dropHeight`; nothing for a shape of absurd length.
Points Resample(const Points& vertices) {
    constexpr float spacing = 5;  // m
    Points points{vertices.front()};
    float ahead = 0;  // m from the last point to the vertex
    for (size_t i = 1; i < vertices.size(); ++i) {
        const Vec3 back = vertices[i - 1] - vertices[i];
        for (ahead += back.Length(); ahead >= spacing; ahead -= spacing) {
            if (std::ssize(points) >= mostWaypoints / 4) return {};
            points.push_back(vertices[i] + back.Normalized() * (ahead - spacing));
        }
    }
    for (Vec3& point : points) point.y += dropHeight;
    return points;
}

bool ImportMainPathFromASE(AIDatabase& path, SmartFile& file) {
    constexpr size_t shortestLoop = 3;
    constexpr float samePlace = 0.1f;  // m
    const std::optional<Points> vertices = ReadVertices(file);
    if (!vertices || vertices->empty()) {
        TRACE(1, "invaild ASE.  No vertex data.  we have entered a bad state");
        return false;
    }
    Points points = Resample(*vertices);
    if (points.size() > 1 && (points.back() - points.front()).Length() < samePlace) points.pop_back();
    if (points.size() < shortestLoop) {
        TRACE(1, "invaild ASE.  Not enough vertex data.  we have entered a bad state");
        return false;
    }
    TRACE(1, "completed reading of main path vertex data");
    AppendChain(path, points, Waypoint::mainPath, true);
    path.pits.front().position = points.back() - straightUp * dropHeight;
    TRACE(1, "default pit location set.");
    return true;
}

// Adds the pit lane; gives the indices of its first and last waypoint.
std::optional<std::pair<int32_t, int32_t>> ImportPitPathFromASE(AIDatabase& path, SmartFile& file) {
    const Points vertices = ReadVertices(file).value_or(Points());
    const Points points = vertices.size() < 2 ? Points() : Resample(vertices);
    if (points.empty()) {
        TRACE(1, "not enough pit path data found.  we have entered a bad state");
        return std::nullopt;
    }
    const int32_t first = AppendChain(path, points, Waypoint::firstPitLane, false);
    return std::pair(first, path.WaypointCount() - 1);
}

// Joins the pit lane to the main path. To make the turns gentle, it leaves the path two waypoints before the
// one nearest to its start, and comes back two waypoints after the one nearest to its end. The main path is
// closed, so there always are such waypoints.
void ConnectPitLane(AIDatabase& path, Waypoint& first, Waypoint& last) {
    Waypoint* const entry = path.ScanNearestWaypoint(first.position, Waypoint::mainPath);
    Waypoint* const exit = path.ScanNearestWaypoint(last.position, Waypoint::mainPath);
    if (!entry || !exit) {
        TRACE(1, "error auto connecting pit path.  we have entered a bad state");
        return;
    }
    first.SetPrev(entry->prev->prev);
    first.prev->SetBranch(&first);
    last.SetNext(exit->next->next);
}

void AddSpareSlots(AIDatabase& path) {
    constexpr size_t firstCapacity = 5000, roomForSpurs = 600;
    size_t capacity = firstCapacity;
    for (; capacity < path.waypoints.size() + roomForSpurs; capacity *= 2)
        TRACE(1, "Overran inital buffers....reallocated with double the size");
    GrowWaypoints(path, capacity - path.waypoints.size());
}

// --- places ---------------------------------------------------------------------------------------

// The direction in which the row of pit spots goes on from this one, not measured across a gap in the row.
Vec3 GetRowDirection(const Points& spots, size_t j) {
    constexpr float gap = 30;  // m
    constexpr size_t firstOfRear = 41, lastOfRear = 43;
    const auto at = [&](size_t i) { return spots[std::min(i, spots.size() - 1)]; };
    if (j == 0) return at(1) - at(0);
    if (j >= firstOfRear && j <= lastOfRear && spots.size() > firstOfRear + 1)
        return at(firstOfRear + 1) - at(firstOfRear);
    Vec3 direction = at(j + 2) - at(j - 1);
    if (direction.Length() > gap) direction = at(j) - at(j - 1);
    if (direction.Length() > gap && j + 1 < spots.size()) direction = at(j + 1) - at(j);
    return direction;
}

bool SetPitSpots(AIDatabase& path, const Points& spots) {
    for (size_t j = 0; j < spots.size(); ++j) {
        path.pits[j].position = spots[j];
        path.pits[j].orientation = FaceAwayFrom(GetRowDirection(spots, j));
    }
    path.trackState |= TrackState::pitLocationsDone;
    return true;
}

// Lays out the grid from a point that was drawn beside the pit lane or the main path, along the nearer of the
// two.
bool SetGridStart(AIDatabase& path, const Vec3& point) {
    constexpr float rowSpacing = 9;  // m
    const Waypoint* at = path.ScanNearestWaypoint(point, Waypoint::firstPitLane);
    const Waypoint* const main = path.ScanNearestWaypoint(point, Waypoint::mainPath);
    const auto away = [&](const Waypoint& waypoint) { return Level(waypoint.position - point).Length(); };
    if (!at || (main && away(*main) < away(*at))) at = main;
    if (!at) return false;
    std::tie(path.grid[0].position, path.grid[1].position) = GetPlacesAbreast(path, *at);
    path.grid[0].orientation = path.grid[1].orientation = FaceAwayFrom(-at->lines.front().direction);
    WaypointEditor::GenerateGrid(path, path.grid, at->branchId, rowSpacing);
    return true;
}

bool SetTeleportStart(AIDatabase& path, const Vec3& point) {
    const Waypoint* const at = path.ScanNearestWaypoint(point, Waypoint::mainPath);
    if (!at) return false;
    path.teleportwp = at->index;
    WaypointEditor::BuildTeleportPlaces(path);
    return true;
}

}  // namespace

bool SkipToShape(SmartFile& file, std::string_view name) {
    const std::string longerName = "run" + std::string(name);  // "runstartLOC" is not "startLOC"
    for (std::string line; file.Gets(line);)
        if (line.find(name) != line.npos && line.find(longerName) == line.npos) return true;
    return false;
}

Vec3 FaceAwayFrom(Vec3 direction) {
    if (direction.Length() > 1) direction = direction.Normalized();
    const bool upright = direction.x == 0 && direction.z == 0;
    return {std::asin(std::clamp(direction.y, -1.0f, 1.0f)),
            upright ? 0 : std::numbers::pi_v<float> - std::atan2(direction.x, -direction.z), 0};
}

bool ImportLocationsFromASE(AIDatabase& path, SmartFile& file, Kind kind) {
    std::optional<Points> vertices = ReadVertices(file);
    if (!vertices || vertices->empty()) {
        ShowEditorMessage("vertex information not found in file");
        return false;
    }
    if (kind == Kind::pitSpots && vertices->size() > path.pits.size()) {
        ShowEditorMessage("More than 44 pit locations in file...please check max");
        vertices->resize(path.pits.size());
    } else {
        ShowEditorMessage(FormatText("completed load of %d pit locations", int(vertices->size())));
    }
    if (kind == Kind::pitSpots) return SetPitSpots(path, *vertices);
    return (kind == Kind::gridStart ? SetGridStart : SetTeleportStart)(path, vertices->back());
}

bool AIDatabase::ImportLocationsFromASE(ImportedLocations kind) {
    const std::optional<std::string> fileName = FindExport(*this);
    if (!fileName) return false;
    SmartFile file = OpenShape(*fileName, kind == Kind::pitSpots    ? "pitpositions"
                                          : kind == Kind::gridStart ? "startLOC"
                                                                    : "runstartLOC");
    return ::ImportLocationsFromASE(*this, file, kind);
}

bool AIDatabase::BuildPathFromASE() {
    TRACE(1, "No AIW path found...attempting to create one from max ASE export file");
    ReleaseWaypoints();
    if (pits.empty()) AllocateLocationTables();
    LeftHandedPits = true;
    const std::optional<std::string> fileName = FindExport(*this);
    if (!fileName) {
        TRACE(1, "No max ASE export file found: the track has no path until one is recorded");
        return false;
    }
    pathState = PathState::changed;
    SmartFile file;
    if (!file.OpenRead(*fileName) || !SkipToShape(file, "pace")) {
        TRACE(1, "No 'pace' path found in ASE file.  we have entered a bad state");
        return false;
    }
    if (!ImportMainPathFromASE(*this, file)) return false;
    file = OpenShape(*fileName, "pitlane");
    const auto lane = ImportPitPathFromASE(*this, file);
    ImportLocationsFromASE(Kind::pitSpots);
    AddSpareSlots(*this);
    trackState |= TrackState::hasPitLane | TrackState::mainPathComplete;
    if (lane)
        ConnectPitLane(*this, *GetWaypoint(lane->first), *GetWaypoint(lane->second));
    else
        TRACE(1, "no pit lane was found in your ASE file.  may experience random explosions");
    return true;
}
