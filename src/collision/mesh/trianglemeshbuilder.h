// Turns loose triangles into a welded, edge-connected mesh: corners at the same place are one vertex, every
// edge has one midpoint vertex, the two sides of a thin sheet stand apart, and every vertex has a normal.
//
// Add the triangles, simplify if wanted, `Finish`, then filter the heights or take the positions as final.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "collision/mesh/collisionsource.h"
#include "foundation/vector.h"

class TriangleMeshBuilder {
  public:
    static constexpr float defaultThickness = 0.05f;  // m, of the shell under a surface

    struct Vertex {
        Vec3d position;
        Vec3d normal;
        Vec3d finalPosition;  // where the collision mesh has it
        float thickness = 0;  // m, the largest of its triangles
        std::vector<uint32_t> triangles;
    };
    struct Triangle {
        uint32_t corners[3];
        uint32_t midpoints[3];  // of the edge from corner k to the next one
        CollisionTriangleAttributes attributes;
        int32_t source = -1;
        int32_t triangleIndex = -1;  // within its source mesh
    };

    // Drops triangles with equal or non-finite corners, and a second one on the same corners.
    void AddTriangle(const Vec3d& p0, const Vec3d& p1, const Vec3d& p2,
                     const CollisionTriangleAttributes& attributes = {}, const CollisionSource& source = {},
                     int32_t triangleIndex = -1, float thickness = defaultThickness);
    void Finish();
    void TakePositionsAsFinal();
    void Clear() { *this = TriangleMeshBuilder(); }

    // Rounds the small creases of a faceted surface, moving no corner further than this. The second form goes
    // on from the last pass.
    void FilterHeights(double maxDisplacement);  // m
    void FilterHeightsAgain(double maxDisplacement);
    // Collapses edges, the cheapest first, down to this many corners and further while the cost stays below
    // the error. To be called before `Finish`.
    void Simplify(uint32_t targetVertexCount, double maxError);

    const std::vector<Triangle>& Triangles() const { return triangles; }
    const std::vector<Vertex>& Corners() const { return corners.vertices; }
    const std::vector<Vertex>& Midpoints() const { return midpoints.vertices; }
    const std::vector<CollisionSource>& Sources() const { return sources; }

  private:
    friend class EdgeCollapser;

    struct PointHash {
        size_t operator()(const Vec3d& point) const;
    };
    struct VertexSet {
        std::vector<Vertex> vertices;
        std::unordered_map<Vec3d, uint32_t, PointHash> places;

        uint32_t FindOrAdd(const Vec3d& point);
        uint32_t Add(const Vec3d& point, float thickness);  // even where there is one
    };
    struct Fans;

    int32_t FindOrAddSource(const CollisionSource& source);
    static constexpr uint32_t none = UINT32_MAX;
    static int CornerOf(const Triangle& triangle, uint32_t vertex) {
        return triangle.corners[0] == vertex ? 0 : triangle.corners[1] == vertex ? 1 : 2;
    }
    uint32_t FindEdgeMidpoint(uint32_t a, uint32_t b) const;
    int FanLink(uint32_t vertex, uint32_t triangle, const std::vector<uint32_t>& fan) const;
    Fans FindFans(uint32_t vertex) const;
    void PairSheets(Fans& fans) const;
    void SplitVertex(const Fans& fans);
    void MoveTriangle(uint32_t triangle, uint32_t from, uint32_t to);
    Vec3d TriangleNormal(const Triangle& triangle) const;  // not of unit length
    Vec3d ComputeNormal(const Vertex& vertex, uint32_t index, bool isMidpoint) const;
    void ComputeNormals();
    void PlaceMidpoints(const Triangle& triangle);
    Vec3d ComputeDisplacement(uint32_t vertex, double maxDisplacement) const;
    void RemoveUnusedParts();

    VertexSet corners, midpoints;
    std::vector<Triangle> triangles;
    std::vector<CollisionSource> sources;
};
