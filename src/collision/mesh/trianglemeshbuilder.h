// Turns loose triangles into a welded, edge-connected mesh: corners at the same place are one vertex, every
// edge has one midpoint vertex, the two sides of a thin sheet stand apart, and every corner has a normal.
//
// Add the triangles, simplify if wanted, `Finish`, then filter the heights or take the positions as final.
#pragma once

#include <cstdint>
#include <vector>

#include "collision/mesh/collisionsource.h"
#include "collision/mesh/indexlist.h"
#include "foundation/vector.h"

class TriangleMeshBuilder {
  public:
    static constexpr float defaultThickness = 0.05f;  // m, of the shell under a surface

    struct Vertex {
        explicit Vertex(const Vec3d& point) : position(point), finalPosition(point) {}

        Vec3d position;
        Vec3d normal;
        Vec3d finalPosition;  // as it goes into the collision mesh
        float thickness = 0;  // m, the largest of its triangles
        IndexList triangles;
    };
    struct Midpoint {
        explicit Midpoint(const Vec3d& point) : position(point), finalHeight(point.y) {}

        Vec3d position;
        double finalHeight;
    };
    struct Triangle {
        uint32_t corners[3];
        uint32_t midpoints[3];  // of the edge from corner k to the next one
        CollisionTriangleAttributes attributes;
        int32_t source = -1;
        int32_t triangleIndex = -1;  // within its source mesh
    };

    void Reserve(size_t triangleCount);  // so that the lists of a large mesh need not grow
    // Drops triangles with equal or non-finite corners, and a second one on the same corners.
    void AddTriangle(const Vec3d& p0, const Vec3d& p1, const Vec3d& p2,
                     const CollisionTriangleAttributes& attributes = {}, const CollisionSource& source = {},
                     int32_t triangleIndex = -1, float thickness = defaultThickness);
    void Finish();
    void TakePositionsAsFinal();

    // Rounds the small creases of a faceted surface, moving no corner further than this. `FilterHeightsAgain`
    // makes a further pass over the result of the last one.
    void FilterHeights(double maxDisplacement);  // m
    void FilterHeightsAgain(double maxDisplacement);
    // Collapses edges, the cheapest first, down to this many corners and further while the cost stays below
    // the error. To be called before `Finish`.
    void Simplify(uint32_t targetVertexCount, double maxError);

    const std::vector<Triangle>& Triangles() const { return triangles; }
    const std::vector<Vertex>& Corners() const { return corners.vertices; }
    const std::vector<Midpoint>& Midpoints() const { return midpoints.vertices; }
    const std::vector<CollisionSource>& Sources() const { return sources; }

  private:
    friend class EdgeCollapser;
    static constexpr uint32_t none = UINT32_MAX;

    template <class Point>
    struct VertexSet {
        std::vector<Point> vertices;

        uint32_t FindOrAdd(const Vec3d& point);
        uint32_t Add(const Vec3d& point);  // adds a vertex even where there is one already
        void Reserve(size_t count);
        void ForgetPlaces() { places.clear(); }  // called after vertices have moved or gone

      private:
        struct Place {
            uint32_t vertex = none, hash = 0;
        };
        Place& FindPlace(const Vec3d& point, uint32_t hash);
        void MakePlaces(size_t count);

        std::vector<Place> places;  // a hash table without chains, at most three quarters full
    };
    struct Fans;

    int32_t FindOrAddSource(const CollisionSource& source);
    static int CornerOf(const Triangle& triangle, uint32_t vertex) {
        return triangle.corners[0] == vertex ? 0 : triangle.corners[1] == vertex ? 1 : 2;
    }
    uint32_t FindEdgeMidpoint(uint32_t a, uint32_t b) const;
    int FanLink(uint32_t vertex, uint32_t triangle, const IndexList& fan) const;
    Fans FindFans(uint32_t vertex) const;
    void PairSheets(Fans& fans) const;
    void SplitVertex(const Fans& fans);
    void MoveTriangle(uint32_t triangle, uint32_t from, uint32_t to);
    Vec3d TriangleNormal(const Triangle& triangle) const;  // not of unit length
    Vec3d ComputeNormal(uint32_t index) const;             // the surface's normal at a corner vertex
    void ComputeNormals();
    void PlaceMidpoints(const Triangle& triangle);
    Vec3d ComputeDisplacement(uint32_t vertex, double maxDisplacement) const;
    void RemoveUnusedParts();

    VertexSet<Vertex> corners;
    VertexSet<Midpoint> midpoints;
    std::vector<Triangle> triangles;
    std::vector<CollisionSource> sources;
};
