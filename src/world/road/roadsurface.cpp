/*
 * Builds and clears the tables that tie the road's meshes to numbered points. Init runs the whole
 * chain: it takes the meshes, merges their vertices, lists the triangles by point, and sets the
 * cells to clean before it hooks the shaders. Cells and triangles lie in the weather's own
 * vectors, so Init and Clear change them there, too. FindMeshTriangles has answers only between
 * Init and ReleaseVertexVectors.
 */
#include "world/road/roadsurface.h"

#include <algorithm>
#include <numeric>

#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "scene/material.h"
#include "scene/mesh.h"
#include "scene/scene.h"
#include "world/road/griplinemessage.h"
#include "world/weather/weather.h"

namespace {

// Finds for each position the one that stands for all at the same place. Positions that are near each other
// have nearly the same sum of coordinates, so only neighbours in the order of that sum are compared.
std::vector<uint32_t> FindSurvivors(std::span<const Vec3> positions) {
    // Positions 0.01 m apart differ in their sums by at most 0.01 times the root of 3, about
    // 0.0173, so the window misses no pair and leaves room for rounding.
    constexpr float window = 0.035f, nearSquared = 0.0001f;  // m, m²
    std::vector<std::pair<float, uint32_t>> sorted;
    sorted.reserve(positions.size());
    // A position that is not finite would upset the sorting. It is left out and stands for itself.
    for (uint32_t n = 0; n < positions.size(); ++n)
        if (const Vec3& p = positions[n]; p.IsFinite()) sorted.emplace_back(p.x + p.y + p.z, n);
    std::ranges::sort(sorted);

    std::vector<uint32_t> survivors(positions.size());
    std::iota(survivors.begin(), survivors.end(), 0);
    for (auto one = sorted.begin(); one != sorted.end(); ++one) {
        const auto [sum, n] = *one;
        // A merged position takes in no others, so chains do not grow: of three in a row, 8 mm
        // apart, the second joins the first and the third stays. A survivor is never merged later,
        // so one lookup always reaches the final one.
        if (survivors[n] != n) continue;
        for (auto other = one + 1; other != sorted.end() && other->first <= sum + window; ++other)
            if (const uint32_t k = other->second;
                survivors[k] == k && (positions[k] - positions[n]).LengthSquared() <= nearSquared)
                survivors[k] = n;
    }
    return survivors;
}

}  // namespace

WetRoad::WetRoad(Scene& trackScene)
    : cells(weather->roadCells), scene(trackScene), triangles(weather->wetTriangles) {}
WetRoad::~WetRoad() { HookShaders(false); }

// --- the tables -----------------------------------------------------------------------------------

int WetRoad::Init() {
    // The steps below append to their tables, so these must start empty. Clear also drops the
    // notify callback, which therefore has to be set after Init.
    Clear();
    for (const auto& material : GetMaterialLibrary().materials)
        if (ContainsNoCase(material->name, "_WET")) wetMaterials.push_back(material.get());

    const std::vector<Mesh*> meshes = TakeRaceSurfaces();
    std::vector<MeshVertexRef> all;
    for (Mesh* mesh : meshes)
        for (int n = 0; n < mesh->GetVertexCount(); ++n) all.push_back({mesh, n});
    const std::vector<int32_t> pointOfVertex = MergeVertices(all);
    // A block names its first vertex in 21 bits, which is enough for 2097152 points.
    if (points.size() > size_t(1) << GriplineBlock::startBits) {
        TRACE(1, "The race surface has too many vertices: %zu", points.size());
        Clear();
        return -1;
    }
    ListTriangles(meshes, pointOfVertex);
    cells.assign(points.size(), cleanRoadCell);
    replayCells = cells;
    ApplyVertexBytes(allPoints, 0, cells);

    mapper = scene.FindReflectionMapper("REFLECTEDENV");
    if (mapper) mapper->Enable();
    HookShaders(true);
    return 0;
}

std::vector<Mesh*> WetRoad::TakeRaceSurfaces() {
    std::vector<Mesh*> meshes;
    for (int i = 0; i < scene.GetInstanceCount(); ++i) {
        const Instance& instance = *scene.GetInstance(i);
        if (!ContainsNoCase(instance.name, "RACESURFACE")) continue;
        for (const auto& mesh : instance.meshes) {
            // The order of this list decides the numbers of the points, by which the blocks of an
            // event address the road.
            if (!(mesh->flags & Mesh::deformable)) mesh->SetDeformable(true);
            meshes.push_back(mesh.get());
        }
    }
    return meshes;
}

// Merges vertices at the same place into one point. The points keep the order in which the file has their
// vertices. Returns the point of each vertex.
std::vector<int32_t> WetRoad::MergeVertices(std::span<const MeshVertexRef> all) {
    std::vector<Vec3> positions;
    positions.reserve(all.size());
    for (const auto& [mesh, index] : all) positions.push_back(mesh->GetVertexPosition(index));
    const std::vector<uint32_t> survivors = FindSurvivors(positions);

    std::vector<int32_t> pointOfVertex(all.size());
    for (size_t n = 0; n < all.size(); ++n) {
        // Survivors get their numbers in a pass of their own, because a vertex may come before the
        // one that stands for it.
        if (survivors[n] != n) continue;
        pointOfVertex[n] = int32_t(points.size());
        points.push_back(positions[n]);
    }
    firstVertices.assign(points.size() + 1, 0);
    for (size_t n = 0; n < all.size(); ++n) {
        pointOfVertex[n] = pointOfVertex[survivors[n]];
        ++firstVertices[size_t(pointOfVertex[n])];
    }
    // For two points with 2 and 1 vertices, the counts 2, 1, 0 become 2, 3, 3, and filling
    // backwards turns them into the starts 0, 2, 3. The last entry is the end of the last point.
    std::partial_sum(firstVertices.begin(), firstVertices.end(), firstVertices.begin());
    vertices.resize(all.size());
    for (size_t n = 0; n < all.size(); ++n) vertices[--firstVertices[size_t(pointOfVertex[n])]] = all[n];
    return pointOfVertex;
}

void WetRoad::ListTriangles(std::span<Mesh* const> meshes, std::span<const int32_t> pointOfVertex) {
    for (const Mesh* mesh : meshes) {
        firstTriangles.emplace_back(mesh, int(triangles.size()));
        for (const MeshTriangle& triangle : mesh->triangles)
            triangles.push_back({pointOfVertex[triangle.vertices[0]], pointOfVertex[triangle.vertices[1]],
                                 pointOfVertex[triangle.vertices[2]]});
        // Moves on to the next mesh's vertices. This holds only while the meshes come in the
        // order, and with the vertex counts, that Init used for its list.
        pointOfVertex = pointOfVertex.subspan(mesh->vertices.size());
    }
}

int WetRoad::FindMeshTriangles(const Mesh& mesh) const {
    for (const auto& [known, first] : firstTriangles)
        if (known == &mesh) return first;
    return -1;
}

void WetRoad::ReleaseVertexVectors() {
    // Assigning an empty vector gives the memory back, which clear() would not. From here on,
    // FindMeshTriangles returns -1 for every mesh.
    std::exchange(triangles, {});
    std::exchange(firstTriangles, {});
}

void WetRoad::Clear() {
    // The callback is taken out before it is called, so it hears of one clearing only, and it runs
    // while the cells still hold their values.
    if (const auto last = std::exchange(notify, nullptr)) last(Access::beforeClear);
    HookShaders(false);
    ReleaseVertexVectors();
    wetMaterials.clear();
    points.clear();
    vertices.clear();
    firstVertices.clear();
    cells.clear();
    replayCells.clear();
}

// --- what is drawn --------------------------------------------------------------------------------

void WetRoad::AddRoadReflector(Instance& instance) {
    // Does nothing when Init found no mapper in the scene.
    if (mapper) mapper->AddReflector(&instance, true);
}
