// The editor of the track's path.
#pragma once

class WaypointEditor {
  public:
    void Update();  // main thread, every frame
};
inline WaypointEditor* waypointEditor = nullptr;
