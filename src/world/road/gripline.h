// The living road: groove, marbles and water on the race surface. It fills the weather's `wetTriangles` and
// `roadCells`.
#pragma once

struct GameEvent;
class Instance;
class Mesh;

class Gripline {
  public:
    void Setup();  // when the track's collision mesh is there
    void Release();

    void Step(double time, int phase);  // simulation thread, step B: simulation time, phase 0-49
    void ReplayStep(int phase);
    void Receive(const GameEvent& event);
    void UploadVertexBytes();  // main thread, every frame

    [[nodiscard]] int FindMeshTriangles(const Mesh& mesh) const;
    void AddRoadReflector(Instance& instance);
};
