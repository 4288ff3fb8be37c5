// A triangle mesh against which the ground and contacts are tested: the track, and moving meshes for car
// bodies and loose objects. Its triangles lie in the leaves of a tree of boxes.
//
// Every vertex has a surface point and an inner point under it: a surface is a thick shell.
//
// It is built in collisionmesh.cpp. Beside that:
//   collisionmesh_queries.cpp, contact.cpp, heightgrid.cpp: finding triangles, contacts and heights
//   collisionmesh_moving.cpp, collisionmesh_file.cpp: following an object; the file of a finished mesh
// In the folder above, where the game is known:
//   collisionmesh_scene.cpp, trackmeshcache.cpp, groundlayers.cpp: the track's, from its scene or a file
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "collision/mesh/boundingtree.h"
#include "collision/mesh/collisionsource.h"
#include "foundation/vector.h"

class HeightGrid;
class Scene;
class TriangleMeshBuilder;

struct CollisionTriangle {
    enum Flag : uint8_t {  // `flags` also holds those of `CollisionTriangleAttributes`
        ownsEdge0 = 1,     // the edge from corner 0 to 1: one of the triangles at an edge owns and tests it
        ownsEdge1 = 2,
        ownsEdge2 = 4,
    };
    static constexpr double bulgeUnit = 1.0 / 8192;  // m

    uint32_t vertices[3];  // the edge from corner 1 to corner 2 is the shortest
    uint8_t flags;
    int8_t bulges[3];        // height of an edge's midpoint above its ends' mean, in multiples of `bulgeUnit`
    uint32_t source : 24;    // index into the mesh's sources
    uint32_t surface : 8;    // index of the terrain surface type, 255 for none
    uint32_t triangleIndex;  // within its source mesh

    bool IsGround() const { return flags & CollisionTriangleAttributes::ground; }
    void SetEdgeBulge(int edge, double height);  // m
};
static_assert(sizeof(CollisionTriangle) == 24);

struct CollisionVertex {
    static constexpr uint32_t noCell = UINT32_MAX;

    Vec3d inner, surface;  // world
    uint32_t triangleCount = 0;
    uint32_t firstTriangle = 0;
    int32_t adjacencyStart = -1;  // where the vertex's second triangle stands in the adjacency list, minus 1
    uint32_t surfaceCell = noCell;
};
static_assert(sizeof(CollisionVertex) == 64);

struct CollisionLocalVertex {
    Vec3d inner, surface;
};

// The ground that a height query found.
struct GroundHit {
    const CollisionTriangle* triangle = nullptr;
    double height = 0;  // m
    Vec3d normal;       // unit, upward
    explicit operator bool() const { return triangle != nullptr; }
};

struct CollisionContact;

// Which meshes of a scene a collision mesh is built from.
enum class CollisionBuildKind {
    Track = 0,          // all that stands still, but not the lines that take times
    TimingLines = 1,    // only the lines that take times
    ShadowCasters = 2,  // what throws shadows
};

// The files that a track's mesh depends on. A cached mesh counts only while it is newer than both.
struct TrackFiles {
    std::string scene, terrain;  // full paths
};

using TriangleList = std::vector<const CollisionTriangle*>;

class CollisionMesh {
  public:
    Vec3d position;
    Matrix33d orientation;  // world = orientation x local + position

    std::vector<CollisionNode> nodes;
    std::vector<CollisionSource> sources;
    std::vector<CollisionTriangle> triangles;
    std::vector<CollisionVertex> vertices;
    std::vector<CollisionLocalVertex> localVertices;  // of moving meshes
    std::vector<uint32_t> adjacency;                  // second and later triangles of each vertex
    std::vector<uint32_t> leafVertices;  // moving meshes: each leaf's distinct vertices, last leaf first
    std::vector<float> surfaceOffsets;   // static meshes: m that the ground lies lower, by surface type
    uint32_t contentChecksum = 0;
    uint32_t sourceChecksum = 0;  // of the scene's parts that it was built from

    void Clear() { *this = CollisionMesh(); }
    // Builds the mesh from a finished builder. The caller then sets `sourceChecksum`.
    void BuildFromBuilder(const TriangleMeshBuilder& builder);
    bool IsEmpty() const { return triangles.empty(); }

    // --- from the scene ---------------------------------------------------------------------------
    // Builds a whole track. With `files`, the mesh is read from its cache when that is up to date; else it is
    // built, and written there.
    void BuildFromScene(Scene& scene, CollisionBuildKind kind, const TrackFiles& files = {});
    // Builds one instance as a moving mesh. Unless it has a mesh that was made for collisions alone, it is
    // simplified down to the budget of vertices, and further while the error stays below the tolerance. An
    // instance without meshes of the wanted kind gets a hull around its vertices; for `ShadowCasters` the
    // result is empty instead.
    void BuildFromInstances(uint32_t vertexBudget, double tolerance, CollisionBuildKind kind,
                            Instance& instance);
    void BuildCylinder(int segments, double radius, double width);  // closed, around the x axis
    // Draws the edges of the triangles in and near the box, through the active view.
    void DrawInBox(uint32_t color, const FloatBox& box, const Vec3& offset = {}) const;

    // --- moving meshes: change the placement, update the points, refit the bounds -----------------
    void MakeLocalCopy();  // turns a static mesh into a moving one
    void UpdateWorldVertices();
    void UpdateWorldInnerVertices();
    void RefitBounds();
    Vec3d ToLocal(const Vec3d& world) const { return orientation.TransposeTimes(world - position); }
    double GetBoundingRadius() const;  // m, from the local origin

    uint32_t ComputeContentChecksum();
    uint32_t GetVertexTriangle(const CollisionVertex& vertex, uint32_t k) const {
        return k == 0 ? vertex.firstTriangle : adjacency[size_t(int64_t(vertex.adjacencyStart) + k)];
    }
    const Vec3d& GetCorner(const CollisionTriangle& triangle, int k) const {
        return vertices[triangle.vertices[k]].surface;
    }

    // --- ground -----------------------------------------------------------------------------------
    // Makes this the mesh that the grid answers for. The mesh must not change afterwards.
    void BuildHeightGrid(HeightGrid& grid) const;
    // The ground triangle nearest in height under or over the point. Ground more than `range` above it is
    // ignored; any depth below counts. Only the mesh of the height grid answers.
    [[nodiscard]] GroundHit QueryHeight(const Vec3d& point, double range) const;
    // As `QueryHeight`, but slower, and for any mesh as it is placed now.
    [[nodiscard]] GroundHit FindGround(const Vec3d& point, double range) const;
    // Finds the highest ground below the corner's height at n x n points. Sample (i, j) is element i * n + j;
    // the caller has set its x and z to corner + (i, j) * spacing, and its triangle to null. A sample without
    // ground stays as it was. Appends the walls in the square to `walls`.
    void SampleHeightGrid(const Vec3d& corner, int n, double spacing, Vec3d* samples,
                          const CollisionTriangle** sampleTriangles, TriangleList& walls) const;

    // --- other questions: the lists are emptied first ---------------------------------------------
    void CollectTrianglesInBox(const FloatBox& box, TriangleList& list) const;
    // The segment leads from `point` to `point` + 2 * `half`.
    void CollectTrianglesAlongSegment(const Vec3d& point, const Vec3d& half, TriangleList& list) const;
    // How many metres the point lies outside the triangle, seen from above; below 0 inside it.
    [[nodiscard]] double HorizontalDistanceOutside(const CollisionTriangle& triangle,
                                                   const Vec3d& point) const;
    // Lays a triangle onto the ground below it, `lift` + `offset` metres above, but for the `fixed` vertices.
    void DrapeTriangle(CollisionTriangle& triangle, double lift, double offset,
                       const std::vector<bool>& fixed);
    void DrapeLayers();  // lays every surface that has an ONTOP onto the ground below it

    // Appends the contacts between the two meshes, as they are placed now.
    static void CollectContacts(const CollisionMesh& first, const CollisionMesh& second,
                                std::vector<CollisionContact>& contacts);

    // --- cache file -------------------------------------------------------------------------------
    bool WriteCache(std::string_view fileName) const;
    // False for any damage: the mesh is empty then. The sources are read without their scene objects.
    [[nodiscard]] bool ReadCache(std::string_view fileName);

  private:
    void ConvertTriangle(const TriangleMeshBuilder& builder, uint32_t index, std::vector<uint32_t>& places);
    void AppendVertexTriangle(uint32_t vertex, uint32_t triangle);
    void AssignEdges(uint32_t triangle);
    bool ParseCache(std::string_view bytes);
    bool LoadFromCache(Scene& scene, const std::string& cacheFile, const TrackFiles& files);
    void BuildMoving(TriangleMeshBuilder& builder, uint32_t checksum);
};

// Returns the checksum of the triangles that a build would take from the scene, and adds these triangles to
// the builder when there is one.
uint32_t ComputeSceneCollisionChecksum(Scene& scene, TriangleMeshBuilder* builder, CollisionBuildKind kind);
uint32_t ComputeInstanceCollisionChecksum(const Instance& instance, TriangleMeshBuilder* builder,
                                          CollisionBuildKind kind);
// Adds a closed hull around a few of the instance's vertices. Returns one fixed checksum for any hull, and
// another when the vertices span none.
uint32_t AddSupportHull(TriangleMeshBuilder& builder, const Instance& instance);

// The track's ground and walls, and the lines that take times.
inline CollisionMesh TrackCollisionMesh, TimingLineMesh;
