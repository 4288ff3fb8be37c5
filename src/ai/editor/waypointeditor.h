// The editor of the track's path.
#pragma once

#include <cstdint>
#include <span>

class AIDatabase;
struct LocationEntry;

class WaypointEditor {
  public:
    [[nodiscard]] bool IsActive() const;
    void Update();  // main thread, every frame

    void DrawOverlay();         // likewise, after the scene
    void OnStartLineCrossed();  // by the player; simulation thread

    int forcedLine = -1;  // index of the driving line that all AI drivers have to take; -1 none

    // What the database tells it.
    void OnTrackLoaded();
    void OnSessionStart();
    void OnTrackReleased();            // closes it
    void OnSpecialWaypointsRemoved();  // when open, it shows its markers and main menu anew

    // Passes over the whole path, which loading and saving need as well.
    static void FindAllCorridors(AIDatabase& path, bool frameOnly);
    static void CompactWaypoints(AIDatabase& path);  // the caller relinks them
    // Continues the columns that places 0 and 1 of the table begin, backwards along the branch; spacing in m.
    static void GenerateGrid(AIDatabase& path, std::span<LocationEntry> table, int32_t branchId,
                             float spacing);
    static void BuildTeleportPlaces(AIDatabase& path);
    static void ResetSpecialWaypoints(AIDatabase& path);  // removes the spurs
};
inline WaypointEditor* waypointEditor = nullptr;

void EnterWaypointEditor();
void LeaveWaypointEditor();
