// The track's path data: waypoints with their driving lines, the fixed places, and the AI's tuning values.
//
// The simulation thread reads it without a lock; the array of waypoints is replaced only under the step lock.
//
// Its life is in aidatabase.cpp. Beside that:
//   aiwfile_read.cpp, aiwfile_write.cpp, aseimport.cpp: files
//   links.cpp, sectors.cpp, linegeometry.cpp, pitside.cpp, spurs.cpp: what is worked out of the waypoints
//   speedprofile.cpp, roadstates.cpp, opponentstrength.cpp: how fast one can be where
//   nearestwaypoint.cpp, gridandpitplaces.cpp: what is looked up
#pragma once

#include <cstdint>
#include <ranges>
#include <string>
#include <string_view>
#include <vector>

#include "ai/path/pathsettings.h"
#include "ai/path/waypoint.h"
#include "foundation/engineerror.h"

class Vehicle;

enum class PathState { none, saved, changed };

struct TrackState {
    enum Bit : int32_t {
        corridorsFound = 0x1,
        hasPitLane = 0x2,
        pitLocationsDone = 0x4,
        startLocationsDone = 0x8,
        grooveComputed = 0x10,
        mainPathComplete = 0x80,  // without it the AI does not drive
        hasLocationWaypoints = 0x100,
    };
};

class AIDatabase : public GameComponent, public PathSettings, public TrackLocations {
  public:
    void Init();
    void InitLocationWaypoints();  // after the terrain has been loaded, and after an edit
    void Restart();
    void Post();

    std::string aiwPath;
    std::vector<Waypoint> waypoints;        // with spare slots, which are not `inUse`
    std::vector<DrivingLine> drivingLines;  // every waypoint has as many `lines`
    int32_t trackState = 0;                 // bits of `TrackState`
    PathState pathState = PathState::saved;
    int32_t editCounter = 0;  // when it changes, pointers to waypoints are void

    float aiSpeedFactor = 1;  // from the AI strength
    bool useAlternateGrid = false;
    bool poleSide = false;       // the pole position is on the left
    float pitEntryDistance = 0;  // m into the lap, a little before the player's pit lane turns off; 0 unknown

    // --- questions --------------------------------------------------------------------------------
    int32_t WaypointCount() const { return int32_t(waypoints.size()); }
    auto InUse() { return waypoints | std::views::filter(&Waypoint::inUse); }
    bool IsMainPathComplete() const { return trackState & TrackState::mainPathComplete; }
    Waypoint* GetWaypoint(int32_t index);  // none outside the array

    // The nearest waypoint on the main path or in a pit lane. The hint is the last answer, or none. With
    // `road` a waypoint's cell ends at the road's edges, else at the walls. None without a path.
    Waypoint* FindNearestWaypoint(const Vec3& position, const Waypoint* hint, bool road = false);
    // The nearest waypoint of that branch with an index in [from, to), or in the whole array when that range
    // is empty. When the position is past this waypoint, the next one is given.
    Waypoint* ScanNearestWaypoint(const Vec3& position, int32_t branchId, int32_t from = 0, int32_t to = -1);
    Waypoint* FindNearestWaypointOnPath(const Vec3& position, const Waypoint* hint, int32_t branchId,
                                        bool ahead);
    Waypoint* FindBranchEnd(int32_t branchId);

    // A number outside a table gives the table's first or last entry. A grid place that the file lacks is
    // worked out from the places before it in its column.
    LocationEntry GetGridLocation(int32_t place) const;
    bool IsGridPlaceGiven(int32_t place) const;
    bool IsAlternateGridPlace(int32_t place) const;  // `GetGridLocation` takes it from the alternate grid
    int32_t GetGridBranch(int32_t place) const;      // of the spur that leads to that place
    LocationEntry GetAuxLocation(int32_t spot) const;
    LocationEntry GetTeleportLocation(int32_t place) const;
    LocationEntry GetPitLocation(int32_t team) const;
    LocationEntry GetGarageLocation(int32_t team, int32_t garage) const;
    [[nodiscard]] static bool IsLocationSet(const LocationEntry& entry);

    [[nodiscard]] bool IsPlayerPitOnLeft();
    float StrengthAccelerationLimit() const;

    // --- the speed profile ------------------------------------------------------------------------
    void ComputePathSpeeds(Vehicle& vehicle);
    void OptimiseLines(Vehicle& vehicle);
    void UpdateRoadStates();     // simulation thread, every eighth step: some of the waypoints
    void UpdateAllRoadStates();  // when a session begins

    float minCornerSpeed = 0;    // m/s
    float lapTimeEstimate = -1;  // s, -1 none
    float fuelPerLapEstimate = 0;
    int32_t surfaceCursor = -1;  // the waypoint whose surface was read most recently

    // --- the file ---------------------------------------------------------------------------------
    // False when it holds far more waypoints than it has announced. A missing file is no failure.
    [[nodiscard]] bool ReadAIW(std::string_view fileName);
    [[nodiscard]] bool WriteAIW();
    std::vector<std::string> deletedLines;  // names of driving lines that the file leaves out

    // Builds the paths from the shapes of a modelling tool's export in the track's folder. True when
    // something was imported.
    bool BuildPathFromASE();
    enum class ImportedLocations { pitSpots, gridStart, teleportStart };
    bool ImportLocationsFromASE(ImportedLocations kind);

    // --- upkeep after a change --------------------------------------------------------------------
    void ReleaseWaypoints();
    void RelinkWaypoints();  // sets the waypoints' pointers from their stored indices
    void ComputePitSides();
    // Works out curvatures, gravity and grip: of one waypoint or all, for one line or all.
    void ComputeLineGeometry(Waypoint* only = nullptr, int line = -1);
    void ClassifyTurns();
    void FindSectors();
    void ComputeLapDistances();  // the sectors, and the distances along the pit lanes
    void ComputeAllRoomTables();
    void ComputePitEntryDistance();
    void ComputeGridSide();
    void CreateLocationWaypoints(int32_t firstSlot);
    // For a formation lap that ends on the grid: adds a spur to each place of this session's grid that cannot
    // be reached from the road nearby, because the path file lacks it or the other grid's spurs leave no
    // room. These spurs are not saved. False when none was missing.
    bool JoinGridOfSession();
    void DropSpursOfSession();
    bool ignoreHint = false;  // set while the hints may be void

  private:
    static constexpr float hoverHeight = 0.1f;  // m above the ground, of waypoints that are measured or saved

    bool Holds(const Waypoint* waypoint) const;
    Waypoint* ScanDrivenPaths(const Vec3& position, Waypoint* candidate, bool road);
    void LayOnGround(float height);
    void PrepareWaypoints();
    void FindPartners();
    void FillLineOrientations();
};

inline AIDatabase* aiDatabase = nullptr;
