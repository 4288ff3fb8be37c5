// The living road: groove, marbles and water on the race surface.
//
// Only the authority works out how they change, and it tells of that in events. Everybody, the authority too,
// blends these into the weather's `roadCells`, so that all cars of a race feel the same road.
#pragma once

#include <memory>
#include <mutex>

#include "world/road/griplinequeue.h"
#include "world/road/roadsurface.h"

class Gripline {
  public:
    Gripline();
    ~Gripline();

    void Setup();  // once the track's collision mesh is built
    void Release();
    // Dries the water that the last session has left down to what the new session begins with, 0 to 1. The
    // rubber stays.
    void BeginSession(float water);

    // For the simulation thread, in `Game::StepB`: with the simulation time, and a phase from 0 to 49.
    void Step(double time, int phase);
    void ReplayStep(int phase);
    void Receive(const GameEvent& event);
    void UploadVertexBytes();  // main thread, every frame
    void DrawFootprints();     // for makers of tracks: where vehicles have just wiped the road

    [[nodiscard]] int FindMeshTriangles(const Mesh& mesh) const;
    void AddRoadReflector(Instance& instance);

  private:
    struct Simulation;

    void GriplineLock(WetRoad::Access access);
    void Simulate(double time, int phase);
    void SendChanges(double time);
    void UploadInTurn(std::span<const RoadCell> cells, double step);
    void UploadNear(std::span<const RoadCell> cells, double step, const Vec3& eye);

    WetRoad* road = nullptr;  // null before `Setup`, after `Release`, and for a road without points
    std::mutex lock;          // guards all members below, and the road's cells against the main thread
    std::unique_ptr<Simulation> simulation;  // only the authority has one
    GriplineQueue clientQueue, replayQueue;
    double lastStepTime = 0;  // s
    bool damageTold = false;
    size_t uploadCursor = 0, nearbyCursor = 0;
    bool replayShown = false;
};
