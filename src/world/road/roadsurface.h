// The race surface as it is drawn. The vertices of all its meshes are merged into one table of points, and
// what lies on a point becomes the colour of its vertices, which the road's shaders read. Main thread.
#pragma once

#include <atomic>
#include <functional>
#include <span>
#include <string>
#include <vector>

#include "foundation/vector.h"
#include "world/road/roadcell.h"

class Instance;
class Material;
class Mesh;
class ReflectionMapper;
class Scene;

class WetRoad {
  public:
    struct Look {
        uint32_t wetColor = 0xFF787878;  // ARGB
        float enhance = 0.25f, mipBias = -3, bumpScale = 6;
        float mirageDistance = -200, mirageThreshold = 0.005f;  // m, 1/m
    };
    // For makers of tracks: sets one level, from 0 to 1, everywhere.
    struct Manual {
        bool water = false, marbles = false, groove = false;
        float waterLevel = 1, marblesLevel = 1, grooveLevel = 1;
    };
    // The simulation uses the road's cells, too, so it is notified before and after they are used here.
    enum class Access {
        beforeLoad,
        afterLoad,
        beforeSave,
        afterSave,
        beforeManual,
        afterManual,
        beforeClear
    };

    explicit WetRoad(Scene& trackScene);
    ~WetRoad();
    WetRoad(const WetRoad&) = delete;
    WetRoad& operator=(const WetRoad&) = delete;

    static inline std::string fileName = "DefaultGripline.bin";  // in the track's folder
    Look look;
    Manual manual;
    std::function<void(Access)> notify;
    std::vector<RoadCell>& cells;       // one for each point: the weather's, which tyres feel
    std::vector<RoadCell> replayCells;  // what a replay shows

    [[nodiscard]] int Init();  // 0, or -1 for a surface of more points than can be numbered
    void Clear();
    std::span<const Vec3> GetPoints() const { return points; }

    // For the collision mesh: where a mesh's triangles begin in the weather's list; -1 when the mesh is no
    // road.
    [[nodiscard]] int FindMeshTriangles(const Mesh& mesh) const;
    void ReleaseVertexVectors();  // once the collision mesh is built

    static constexpr int allPoints = -1;
    void ApplyVertexBytes(int count, size_t first, std::span<const RoadCell> from);
    void ApplyManualValues();
    bool IsManual() const { return manualApplied; }  // any thread
    void AddRoadReflector(Instance& instance);       // with its children

    // False, with a line in the log, when nothing was done.
    bool LoadGripline();
    bool SaveGripline();

  private:
    struct MeshVertexRef {
        Mesh* mesh;
        int index;
    };

    std::vector<Mesh*> TakeRaceSurfaces();
    std::vector<int32_t> MergeVertices(std::span<const MeshVertexRef> all);
    void ListTriangles(std::span<Mesh* const> meshes, std::span<const int32_t> pointOfVertex);
    void HookShaders(bool on);
    void Notify(Access access) const;

    Scene& scene;
    std::vector<std::array<int32_t, 3>>& triangles;  // in the weather: the points of each triangle's corners
    std::vector<Material*> wetMaterials;
    ReflectionMapper* mapper = nullptr;
    std::vector<Vec3> points;
    std::vector<MeshVertexRef> vertices;  // sorted by their points
    std::vector<uint32_t> firstVertices;  // where each point's vertices begin, and their end
    std::vector<std::pair<const Mesh*, int>> firstTriangles;
    bool hooked = false;
    std::atomic<bool> manualApplied{false};
};

// The colour of a vertex. Red falls with the groove, green with the marbles; water takes first the blue, then
// the opacity.
[[nodiscard]] uint32_t GetRoadColor(const RoadCell& cell);
