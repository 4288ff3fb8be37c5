// Saves a track's path file (.aiw).
#include <algorithm>

#include "ai/editor/waypointeditor.h"
#include "ai/path/aidatabase.h"
#include "ai/path/restructure.h"
#include "foundation/safefile.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "hud/editormessages.h"
#include "hud/onscreen.h"
#include "platform/system.h"
#include "racecontrol/steward.h"

namespace {

constexpr int32_t writtenGarages = TrackLocations::minGarageSpots;

void LayPlacesOnGround(AIDatabase& path) {
    constexpr float gridHeight = 0.025f;  // m
    const auto lay = [](LocationEntry& entry, float height) {
        if (AIDatabase::IsLocationSet(entry)) entry.position.y = GroundHeightAt(entry.position) + height;
    };
    for (size_t place = 0; place < path.grid.size(); ++place) {
        if (!AIDatabase::IsLocationSet(path.grid[place])) continue;
        lay(path.grid[place], gridHeight);
        lay(path.teleport[place], gridHeight);
    }
    for (size_t team = 0; team < path.pits.size(); ++team) {
        lay(path.pits[team], 0);
        for (size_t garage = 0; garage < writtenGarages; ++garage)
            lay(path.garages[team + garage * path.pits.size()], 0);
    }
}

class PathWriter {
  public:
    PathWriter(const AIDatabase& database, SmartFile& created) : path(database), file(created) {
        for (size_t k = 0; k < path.drivingLines.size(); ++k)
            if (std::ranges::count(path.deletedLines, path.drivingLines[k].name) == 0) keptLines.push_back(k);
    }

    void Write() {
        WriteFeatures();
        WritePlaces("[GRID]", "GridIndex", path.grid);
        WritePlaces("[ALTGRID]", "GridIndex", path.altGrid);
        WritePlaces("[TELEPORT]", "GridIndex", path.teleport);
        WritePits();
        WritePlaces("[AUX]", "LocationIndex", path.aux);
        WriteGlobalKeys();
        for (const Waypoint& waypoint : path.waypoints) WriteWaypoint(waypoint);
        file.Puts("\n");
    }

  private:
    void WriteFeatures() {
        file.Puts("[Features]\n");
        if (path.waypointspan != PathSettings().waypointspan)
            file.Printf("waypointspan=%.2f\n", path.waypointspan);
        file.Printf("pitlanes=%d\n", path.pitlanes);
        file.Printf("startinggrid=%d\n", path.startinggrid);
        file.Printf("pitspots=%d\n", path.pitspots);
        file.Printf("garagespots=%d\n", path.garagespots);
        file.Printf("auxspots=%d\n", path.auxspots);
        file.Printf("acceptabledriverlinenoise=%f\n", path.acceptabledriverlinenoise);
        file.Printf("StartingStretch=%f\n", path.StartingStretch);
        for (const size_t k : keptLines) {
            const DrivingLine& line = path.drivingLines[k];
            file.Printf("definepath=%s\n", line.name.c_str());
            if (line.bestTime == DrivingLine::noTime)
                file.Puts("pathtime=999999.9\n");
            else
                file.Printf("pathtime=%.4f\n", line.bestTime);
        }
        file.Puts("\n");
    }

    void WriteVector(const char* key, const Vec3& v) {
        file.Printf("%s=(%.3f,%.3f,%.3f)\n", key, v.x, v.y, v.z);
    }

    void WritePlaces(const char* header, const char* indexKey, const std::vector<LocationEntry>& table) {
        file.Printf("%s\n", header);
        for (size_t i = 0; i < table.size(); ++i) {
            if (!AIDatabase::IsLocationSet(table[i])) continue;
            file.Printf("%s=%zu\n", indexKey, i);
            WriteVector("Pos", table[i].position);
            WriteVector("Ori", table[i].orientation);
        }
        file.Puts("\n");
    }

    // A team's garages may be recorded before its pit, and are saved all the same.
    bool HasGarage(int32_t team) const {
        for (int32_t number = 0; number < writtenGarages; ++number)
            if (AIDatabase::IsLocationSet(path.GetGarageLocation(team, number))) return true;
        return false;
    }

    void WritePits() {
        file.Puts("[PITS]\n");
        for (int32_t team = 0; team < TrackLocations::minPitSpots; ++team) {
            const LocationEntry pit = path.GetPitLocation(team);
            const bool hasPit = AIDatabase::IsLocationSet(pit);
            if (!hasPit && !HasGarage(team)) continue;
            file.Printf("TeamIndex=%d\n", team);
            WriteVector("PitPos", pit.position);
            WriteVector("PitOri", pit.orientation);
            for (int32_t number = 0; number < writtenGarages; ++number) {
                const LocationEntry garage = path.GetGarageLocation(team, number);
                if (hasPit && !AIDatabase::IsLocationSet(garage)) ReportMissingGarage(team, number);
                const Vec3 &place = garage.position, &angles = garage.orientation;
                file.Printf("GarPos=(%d,%.3f,%.3f,%.3f)\n", number, place.x, place.y, place.z);
                file.Printf("GarOri=(%d,%.3f,%.3f,%.3f)\n", number, angles.x, angles.y, angles.z);
            }
        }
        file.Puts("\n");
    }

    void ReportMissingGarage(int32_t team, int32_t garage) const {
        constexpr int detail = 3;
        TRACE(1, "While saving \"%s\", garage %d for pit %d was not valid", path.aiwPath.c_str(), garage,
              team);
        TRACE(1,
              "This may be okay if %d is less than the number sharing pit (defined in the KVN or GDB file)",
              garage);
        AddMessageCenterMessage("Valid pit location is missing some valid garage locations", detail);
        AddMessageCenterMessage("See log file for more information", detail);
    }

    void WriteGlobalKeys() {
        file.Puts("[Waypoint]\n");
        file.Printf("trackstate=%d\n", path.trackState);
        file.Printf("drivinglines=%d\n", path.drivinglines);
        file.Printf("autogengrid=(%d,%d)\n", path.autogengrid[0], path.autogengrid[1]);
        file.Printf("autogenaltgrid=(%d,%d)\n", path.autogenaltgrid[0], path.autogenaltgrid[1]);
        if (path.PitExtensionsStart < PathSettings::noPitExtensions)
            file.Printf("PitExtensionsStart=(%d)\n", path.PitExtensionsStart);
        file.Printf("teleportwp=(%d)\n", path.teleportwp);
        file.Printf("pitlanepaths=(%d,%d)\n", path.pitlanepaths[0], path.pitlanepaths[1]);
        file.Printf("number_waypoints=%d\n", path.WaypointCount());
        file.Printf("lap_length=%f\n", path.lap_length);
        file.Printf("sector_1_length=%f\n", path.sector_1_length);
        file.Printf("sector_2_length=%f\n", path.sector_2_length);
        file.Printf("LeftHandedPits=%d\n", path.LeftHandedPits);
        file.Printf("FuelUse=%f\n", path.FuelUse);
        const std::array<float, 3>& stiffness = path.AIBrakingStiffness;
        file.Printf("AIBrakingStiffness=(%.4f,%.4f,%.4f)\n", stiffness[0], stiffness[1], stiffness[2]);
        file.Printf("slowwhenpushed=%.2f\n", path.slowwhenpushed);
        file.Printf("DelayPitCrewLoad=%d\n", path.DelayPitCrewLoad);
        file.Printf("LaneSpacing=%.2f\n", path.LaneSpacing);
        file.Printf("ultracarefulyellow=%d\n", path.ultracarefulyellow);
        file.Printf("GrooveWidth=%f\n", path.GrooveWidth);
        file.Printf("GrooveHeightOffset=%f\n", path.GrooveHeightOffset);
        file.Printf("SafetyCarReleaseDist=(%.4f, %.4f)\n", path.SafetyCarReleaseDist[0],
                    path.SafetyCarReleaseDist[1]);
        file.Printf("GrooveWidthWet=%f\n", path.GrooveWidthWet);
        file.Printf("WorstAdjust=(%.4f)\n", path.WorstAdjust);
        file.Printf("MidAdjust=(%.4f)\n", path.MidAdjust);
        file.Printf("BestAdjust=(%.4f)\n", path.BestAdjust);
        file.Printf("AIRange=(%.4f)\n", path.AIRange);
        file.Printf(
            "AISpec=(%.4f,%.4f,%.4f,%.4f)     // 4 ways to express AI speed on track, limit the acceration, "
            "max speed, their cornering speed, or their deceleration.  0.0 - 1.0\n",
            path.AISpec[0], path.AISpec[1], path.AISpec[2], path.AISpec[3]);
        file.Printf("AIDraftStickiness=(%.4f)\n", path.AIDraftStickiness);
    }

    void WriteLine(int number, const WaypointLine& line) {
        const Vec3& angles = line.orientation;
        file.Printf("wp_pathinfo2=(%d,%.4f,%.4f,%.4f)\n", number, line.lateral, line.recordedTime,
                    line.recordedSpeed);
        file.Printf("wp_oriantation=(%d,%.4f,%.4f,%.4f)\n", number, angles.x, angles.y, angles.z);
        // Curvatures need many digits: crests and fast bends have radii of kilometres, and a step of the
        // editor changes them by 1 %.
        if (line.flags & WaypointLine::turnLocked)
            file.Printf("wp_pathrecrad=(%d,%.8f)\n", number, line.turnCurvature);
        if (line.flags & WaypointLine::crestLocked)
            file.Printf("wp_pathcrest=(%d,%.8f)\n", number, line.crestCurvature);
        file.Printf("wp_pathflags=(%d,%d)\n", number, int(line.flags));
    }

    void WriteWaypoint(const Waypoint& w) {
        const auto comment = [&](const char* text) { return w.index == 0 ? text : ""; };
        file.Printf("wp_pos=(%.4f,%.4f,%.4f)\n", w.position.x, w.position.y, w.position.z);
        file.Printf("wp_perp=(%.4f,%.4f,%.4f)\n", w.perpendicular.x, w.perpendicular.y, w.perpendicular.z);
        file.Printf("wp_normal=(%.4f,%.4f,%.4f)\n", w.normal.x, w.normal.y, w.normal.z);
        for (size_t number = 0; number < keptLines.size(); ++number)
            WriteLine(int(number), w.lines[keptLines[number]]);
        file.Printf("wp_width=(%.3f,%.3f,%.3f,%.3f)%s\n", w.roadLeft, w.roadRight, w.wallLeft, w.wallRight,
                    comment(" // road left, road right, far left, far right"));
        file.Printf("wp_dwidth=(%.3f,%.3f,%.3f,%.3f)%s\n", w.wallLeft, w.wallRight, w.cutLeft, w.cutRight,
                    comment(" // collision left, collision right, cut left, cut right"));
        file.Printf("wp_lockedAlpha=(%d)%s\n", w.lockedAlpha,
                    comment(" // (used for editor specific algorithms)"));
        file.Printf("wp_test_speed=(%f)\n", w.testSpeed);
        file.Printf("wp_reverb=(%d)\n", int32_t(w.reverb.word));
        file.Printf("wp_score=(%d,%.3f)%s\n", w.sectorId, w.lapDistance,
                    comment(" // sector ID, distance into lap"));
        file.Printf("wp_wpse=(%d,%d)%s\n", w.specialEvent, w.specialEvent == Waypoint::speedLimit,
                    comment(" // some special events"));
        file.Printf("wp_branchID=(%d)%s\n", w.branchId, comment(" // 0 = main, 1...whatever pit lanes"));
        file.Printf("wp_bitfields=(%d)%s\n", w.bitfields, comment(" // 1 = nonpath waypoint.  "));
        file.Printf("wp_pitlane=(%d)%s\n", w.pitLane,
                    comment(" // what pitlane I'm a part of (only relevent for non-path waypoints) "));
        file.Printf(
            "WP_PTRS=(%d,%d,%d,%d)%s\n", w.prevIndex, w.nextIndex, w.branchIndex, w.branchId,
            comment(" // prev waypoint id, next waypoint id, branch waypoint id, path of branch wp "));
    }

    const AIDatabase& path;
    SmartFile& file;
    std::vector<size_t> keptLines;
};

// Keeps a copy of the file as it was before this saving.
void KeepBackup(const std::string& fileName) {
    constexpr const char* backup = "backup.aiw";
    if (platform::FileExists(fileName) && !CopyFileContents(fileName, backup))
        TRACE(1, "\"%s\" could not be kept as %s", fileName.c_str(), backup);
}

}  // namespace

bool AIDatabase::WriteAIW() {
    const StepLock lock;
    DropSpursOfSession();
    ComputeAllRoomTables();
    WaypointEditor::CompactWaypoints(*this);
    RelinkWaypoints();
    FindSectors();
    LayOnGround(hoverHeight);
    LayPlacesOnGround(*this);
    VoidWaypointPointers(*this);
    if (StripToFolder(aiwPath).empty()) return false;

    KeepBackup(aiwPath);
    const bool written = WriteSafely(aiwPath, [&](SmartFile& file) { PathWriter(*this, file).Write(); });
    // Drivers who have yet to come to the grid at the end of the formation lap need the session's spurs,
    // which were taken out for the file.
    if (steward->startType == StartType::formationLap &&
        game->GetSessionPhase() <= SessionPhase::formationLap)
        JoinGridOfSession();
    if (!written) {
        ShowEditorMessage("DID NOT SAVE, check file is not read only");
        return false;
    }
    pathState = PathState::saved;
    ShowEditorMessage("Saved: " + aiwPath);
    return true;
}
