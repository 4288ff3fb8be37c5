// The waypoints in the scene while the path editor is open: billboards of three particle systems. One that
// the scene cannot make is left out.
#pragma once

#include <cstddef>

#include "ai/editor/editorstate.h"

class ParticleSystem;

class WaypointMarkers {
  public:
    ParticleSystem *unselected = nullptr, *selected = nullptr, *recorded = nullptr;  // owned by the scene

    void RefreshMarkers(const EditorDisplay& display);  // makes new markers when their number has changed
    [[nodiscard]] bool AreOutdated() const;  // the waypoints were renumbered after the markers were made
    void ShowRecording(const std::vector<Vec3>& points);
    void DestroyMarkers();

  private:
    void CreateWaypointMarkers();
    void CreateMarkerSystem(const char* name, const char* texture, size_t count, ParticleSystem*& system);

    size_t waypointCount = 0, recordingCapacity = 0;
    int32_t edition = -1;
    bool folderMounted = false;
};
