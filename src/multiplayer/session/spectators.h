// What each client looks at, so that the host sends it the vehicles near there, and who rides along in
// another's vehicle. Simulation thread.
#pragma once

#include <array>
#include <mutex>
#include <optional>

#include "game/events/gameevent.h"
#include "net/nettypes.h"

struct NodeView {
    int followedSlot = GameEvent::noSlot;  // none: its own vehicle
    std::optional<Vec3> camera;
};

class Spectators {
  public:
    std::array<NodeView, maxNodes> views;  // kept by a host

    void HandleViewer(const GameEvent& event);
    void Restart() { lastView.reset(); }
    void SendView(float step);  // a client tells the host what it looks at, when that has changed
    void NoteCamera();          // main thread, every frame

    // Puts a player who does not drive into the viewed vehicle, or takes him out of the one that he sits in.
    static void ToggleRideAlong();
    static void HandleRideAlong(const GameEvent& event);

  private:
    std::optional<GameEvent> lastView;
    float untilView = 0;  // s

    std::mutex cameraLock;
    NodeView ownView;
};
