// The path database's life: a track is loaded, and its paths are made ready for each session.
#include "ai/path/aidatabase.h"

#include "ai/editor/waypointeditor.h"
#include "ai/path/opponentstrength.h"
#include "ai/path/restructure.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "racecontrol/steward.h"

void AIDatabase::Init() {
    TRACE(2, "Entered AIDatabase::Init()");
    static_cast<PathSettings&>(*this) = {};
    static_cast<TrackLocations&>(*this) = {};
    waypoints.clear();
    deletedLines.clear();
    surfaceCursor = -1;
    trackState = 0;
    lapTimeEstimate = -1;
    pathState = PathState::saved;
    waypointEditor->OnTrackLoaded();

    const TrackEntry* const track = GetCurrentTrackEntry();
    aiwPath = track ? track->path + ".AIW" : "";
    // When a file has too many waypoints, the track is used with those that have been read.
    std::ignore = ReadAIW(aiwPath);
    aiSpeedFactor = GetSpeedFactor(*this, GetStrength());
}

void AIDatabase::Restart() {
    TRACE(2, "Entered AIDatabase::Restart()");
    useAlternateGrid = steward->rules.startLocation != 0;
    aiSpeedFactor = GetSpeedFactor(*this, GetStrength());  // the player may have set a new strength
    waypointEditor->OnSessionStart();
    const bool unsaved = waypointEditor->HasUnsavedWork();
    DropSpursOfSession();

    if (!(trackState & TrackState::corridorsFound)) {
        LayOnGround(hoverHeight);
        WaypointEditor::FindAllCorridors(*this, false);
    }
    // Editing during the last session may have moved grid places and pits, or removed the spurs to them. The
    // spurs are made anew, but not while the editor is still open.
    if (waypointEditor->HasEdited() && !waypointEditor->IsActive()) {
        InitLocationWaypoints();
        VoidWaypointPointers(*this);
    }
    LayOnGround(0);
    pathState = unsaved ? PathState::changed : PathState::saved;
    ignoreHint = false;

    PrepareWaypoints();
    ComputeLapDistances();
    ComputeAllRoomTables();
    FindPartners();
    ComputePitEntryDistance();
    ComputeLineGeometry();

    bool imported = false;
    if (!IsGridPlaceGiven(0)) imported |= ImportLocationsFromASE(ImportedLocations::gridStart);
    if (teleportwp == -1) imported |= ImportLocationsFromASE(ImportedLocations::teleportStart);
    if (imported) ComputeLineGeometry();
    ComputeGridSide();
    if (GetTeleportLocation(0).IsZero()) WaypointEditor::BuildTeleportPlaces(*this);
    FillLineOrientations();
    if (imported && !WriteAIW()) pathState = PathState::changed;
    if (steward->startType == StartType::formationLap) JoinGridOfSession();
    ClassifyTurns();
}

void AIDatabase::Post() {
    TRACE(2, "Entered AIDatabase::Post()");
    static_cast<TrackLocations&>(*this) = {};
    waypoints = std::vector<Waypoint>();
    trackState = 0;
    lapTimeEstimate = -1;
    waypointEditor->OnTrackReleased();
}

void AIDatabase::LayOnGround(float height) {
    for (Waypoint& waypoint : InUse()) waypoint.position.y = GroundHeightAt(waypoint.position) + height;
}

void AIDatabase::PrepareWaypoints() {
    for (Waypoint& waypoint : InUse()) {
        if (waypoint.branchId > Waypoint::firstPitLane)
            for (WaypointLine& line : waypoint.lines) line.lateral = 0;
        waypoint.UpdateLinePoints();
        waypoint.ClearOccupants();
        waypoint.lastCarSpeed = waypoint.learnedOffset = waypoint.learnedSpeed = 0;
    }
    for (Waypoint& waypoint : InUse()) waypoint.UpdateDerived();
}

void AIDatabase::ComputeAllRoomTables() {
    for (Waypoint& waypoint : InUse()) waypoint.ComputeRoomTables();
}

void AIDatabase::FillLineOrientations() {
    Vec3 angles;  // a line without a direction takes the angles of the one before
    for (Waypoint& waypoint : InUse()) {
        for (WaypointLine& line : waypoint.lines) {
            if (line.orientation != Vec3()) continue;
            std::ignore = OrientationFromVectors(line.direction, line.gravity, angles);
            line.orientation = angles;
        }
    }
}
