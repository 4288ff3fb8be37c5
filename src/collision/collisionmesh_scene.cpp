// Builds collision meshes from the scene.
#include <numbers>

#include "collision/mesh/bytesum.h"
#include "collision/mesh/collisionmesh.h"
#include "collision/mesh/trianglemeshbuilder.h"
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "platform/system.h"
#include "racecontrol/steward.h"
#include "scene/scene.h"
#include "world/specialfx.h"
#include "world/weather/weather.h"

namespace {

constexpr uint32_t sceneStep = 0x85EBCA77, instanceStep = 0xC2B2AE3D;
// Instances of these groups are shown and hidden while the game runs.
constexpr uint32_t changingGroups = 0x1740;

bool IsTaken(const Mesh& mesh, CollisionBuildKind kind) {
    constexpr uint32_t solid = Mesh::groundTarget | Mesh::collisionTarget;
    constexpr uint32_t shadow = Mesh::shadowCaster | Mesh::shadowObject;
    return mesh.flags & (kind == CollisionBuildKind::ShadowCasters ? shadow : solid);
}

bool IsTimingObject(const Instance& instance) {
    return steward && std::find(steward->timingObjects.begin(), steward->timingObjects.end(), &instance) !=
                          steward->timingObjects.end();
}

// Adds a mesh's triangles to the checksum and the builder.
class TriangleTaker {
  public:
    TriangleTaker(ByteSum& s, TriangleMeshBuilder* b, const Instance& instance, const Mesh& mesh)
        : sum(s), builder(b) {
        source.instanceName = instance.name;
        source.instance = const_cast<Instance*>(&instance);
        source.meshName = mesh.name;
        source.mesh = const_cast<Mesh*>(&mesh);
    }

    // True when the material is another one than that of the triangle before.
    bool SetMaterial(Material* material) {
        const std::string_view name = material ? std::string_view(material->name) : std::string_view();
        const bool changed = !started || !TextEqualNoCase(name, source.materialName);
        started = true;
        source.material = material;
        source.materialName = name;
        return changed;
    }

    void Take(const Vec3 (&corners)[3], const CollisionTriangleAttributes& attributes, int index) {
        if (builder)
            builder->AddTriangle(Vec3d(corners[0]), Vec3d(corners[1]), Vec3d(corners[2]), attributes, source,
                                 index);
        sum.Add(corners, sizeof corners);
        sum.Add(&attributes, sizeof attributes);
        sum.Add(source.instanceName);
        sum.Add(source.meshName);
        sum.Add(source.materialName);
    }

  private:
    ByteSum& sum;
    TriangleMeshBuilder* builder;
    CollisionSource source;
    bool started = false;
};

// The attributes that the terrain file gives to a material.
CollisionTriangleAttributes GetSurfaceAttributes(const Material* material) {
    CollisionTriangleAttributes attributes;
    const int index = specialFX && material ? specialFX->FindTerrainMaterial(material->name) : -1;
    attributes.surface = uint8_t(index);
    attributes.filterId = uint16_t(index);
    if (index < 0 || size_t(index) >= specialFX->materials.size()) return attributes;
    const TerrainMaterial& terrain = specialFX->materials[size_t(index)];
    if (specialFX->heightFilterMethod == 1) attributes.filterId = terrain.legal ? 0 : 1;
    if (specialFX->heightFilterMethod == 2) attributes.filterId = terrain.filterId;
    return attributes;
}

void TakeSceneMesh(ByteSum& sum, TriangleMeshBuilder* builder, const Instance& instance, const Mesh& mesh,
                   uint8_t instanceFlags) {
    const bool ground = (mesh.flags & Mesh::groundTarget) && instanceFlags == 0;
    const uint8_t flags = uint8_t(instanceFlags | (ground ? CollisionTriangleAttributes::ground : 0));
    const int wetTriangle = weather ? weather->FindMeshTriangles(mesh) : -1;

    TriangleTaker taker(sum, builder, instance, mesh);
    CollisionTriangleAttributes surface;
    for (int t = 0; t < mesh.GetTriangleCount(); ++t) {
        Vec3 corners[3];
        if (!mesh.GetTriangle(t, corners[0], corners[1], corners[2])) continue;
        Material* const material = mesh.GetTriangleMaterial(t);
        if (taker.SetMaterial(material)) surface = GetSurfaceAttributes(material);
        CollisionTriangleAttributes attributes = surface;
        attributes.flags = flags;
        if (wetTriangle >= 0 && size_t(wetTriangle + t) < weather->wetTriangles.size()) {
            attributes.flags |= CollisionTriangleAttributes::wetRoad;
            std::copy_n(weather->wetTriangles[size_t(wetTriangle + t)].begin(), 3, attributes.surfaceCells);
        }
        taker.Take(corners, attributes, t);
    }
}

// Calls `visit` for each mesh that a build takes, with its instance and the flags that the instance gives to
// its triangles.
template <class Visit>
void ForTakenMeshes(Scene& scene, CollisionBuildKind kind, Visit visit) {
    for (int i = 0; i < scene.GetInstanceCount(); ++i) {
        const Instance& instance = *scene.GetInstance(i);
        const bool timing = IsTimingObject(instance);
        if (instance.IsMoveable() || timing != (kind == CollisionBuildKind::TimingLines)) continue;
        uint8_t flags = timing ? CollisionTriangleAttributes::timingLine : 0;
        if ((steward && steward->pitBoxes.IsPitBoxObject(instance)) || (instance.visGroups & changingGroups))
            flags |= CollisionTriangleAttributes::hideable;
        for (const auto& mesh : instance.meshes)
            if (IsTaken(*mesh, kind)) visit(instance, *mesh, flags);
    }
}

}  // namespace

uint32_t ComputeSceneCollisionChecksum(Scene& scene, TriangleMeshBuilder* builder, CollisionBuildKind kind) {
    if (builder) {
        size_t count = 0;
        ForTakenMeshes(scene, kind, [&](const Instance&, const Mesh& mesh, uint8_t) {
            count += size_t(mesh.GetTriangleCount());
        });
        builder->Reserve(count);
    }
    ByteSum sum(sceneStep);
    ForTakenMeshes(scene, kind, [&](const Instance& instance, const Mesh& mesh, uint8_t flags) {
        TakeSceneMesh(sum, builder, instance, mesh, flags);
    });
    return sum.Get();
}

uint32_t ComputeInstanceCollisionChecksum(const Instance& instance, TriangleMeshBuilder* builder,
                                          CollisionBuildKind kind) {
    ByteSum sum(instanceStep);
    for (size_t m = 0; m < instance.meshes.size(); ++m) {
        const Mesh& mesh = *instance.meshes[m];
        if (!IsTaken(mesh, kind) && !(kind == CollisionBuildKind::TimingLines && m == 0)) continue;
        TriangleTaker taker(sum, builder, instance, mesh);
        for (int t = 0; t < mesh.GetTriangleCount(); ++t) {
            Vec3 corners[3];
            if (!mesh.GetTriangle(t, corners[0], corners[1], corners[2])) continue;
            taker.SetMaterial(mesh.GetTriangleMaterial(t));
            taker.Take(corners, {}, t);
        }
    }
    return sum.Get();
}

// --- the track ------------------------------------------------------------------------------------

void CollisionMesh::BuildFromScene(Scene& scene, CollisionBuildKind kind, const TrackFiles& files) {
    std::string cacheFile;
    if (kind == CollisionBuildKind::Track && !files.scene.empty()) {
        const std::string name(StripExtension(GetPathFileName(files.scene)));
        cacheFile = MakePath(Folder::log, "CBash\\" + name + ".cbash");
        const bool rebuild = playerFile && playerFile->alwaysRebuildCollision;
        if (!rebuild && LoadFromCache(scene, cacheFile, files)) return;
    }
    Clear();
    TriangleMeshBuilder builder;
    const uint32_t checksum = ComputeSceneCollisionChecksum(scene, &builder, kind);
    builder.Finish();
    const int passes = kind == CollisionBuildKind::Track && specialFX ? specialFX->heightFilterPasses : 0;
    if (passes > 0)
        builder.FilterHeights(double(specialFX->heightFilterMaxOffset));
    else
        builder.TakePositionsAsFinal();
    for (int pass = 1; pass < passes; ++pass)
        builder.FilterHeightsAgain(double(specialFX->heightFilterMaxOffset));
    BuildFromBuilder(builder);
    sourceChecksum = checksum;

    if (specialFX)
        for (const TerrainMaterial& terrain : specialFX->materials) surfaceOffsets.push_back(terrain.sink);
    DrapeLayers();
    RefitBounds();
    ComputeContentChecksum();
    if (!cacheFile.empty()) {
        MakeDirectoryTree(StripToFolder(cacheFile));
        if (!WriteCache(cacheFile)) TRACE(1, "Could not write %s", cacheFile.c_str());
    }
}

// --- single instances and shapes ------------------------------------------------------------------

void CollisionMesh::BuildMoving(TriangleMeshBuilder& builder, uint32_t checksum) {
    builder.Finish();
    builder.TakePositionsAsFinal();
    BuildFromBuilder(builder);
    sourceChecksum = checksum;
    MakeLocalCopy();
    RefitBounds();
    ComputeContentChecksum();
}

// Whether all corners lie in one plane, as in the board of a sign. The largest triangle defines the plane,
// because others may have no area.
static bool IsFlat(const TriangleMeshBuilder& builder) {
    constexpr double evenness = 0.001;  // m
    const auto& corners = builder.Corners();
    Vec3d origin, normal;
    for (const auto& triangle : builder.Triangles()) {
        const auto at = [&](int k) { return corners[triangle.corners[k]].position; };
        const Vec3d across = Cross(at(2) - at(0), at(1) - at(0));
        if (across.LengthSquared() >= normal.LengthSquared()) origin = at(0), normal = across;
    }
    normal = normal.Normalized();
    return std::ranges::all_of(corners, [&](const auto& corner) {
        return std::fabs(Dot(corner.position - origin, normal)) < evenness;
    });
}

void CollisionMesh::BuildFromInstances(uint32_t vertexBudget, double tolerance, CollisionBuildKind kind,
                                       Instance& instance) {
    TriangleMeshBuilder builder;
    uint32_t checksum = ComputeInstanceCollisionChecksum(instance, &builder, kind);
    if (builder.Triangles().empty()) {
        Clear();
        if (kind == CollisionBuildKind::ShadowCasters) return;
        checksum = AddSupportHull(builder, instance);
    } else if (kind == CollisionBuildKind::Track && IsFlat(builder)) {
        // A flat sheet that lands on its back would fall through the ground, so it gets a hull instead.
        builder = {};
        AddSupportHull(builder, instance);
    }
    // A mesh that was made for collisions alone is simple enough already.
    const bool simplified = std::any_of(instance.meshes.begin(), instance.meshes.end(), [](const auto& mesh) {
        constexpr uint32_t collisionOnly = Mesh::collisionTarget | Mesh::hidden;
        return (mesh->flags & collisionOnly) == collisionOnly;
    });
    if (!simplified && (vertexBudget < builder.Corners().size() || tolerance > 0))
        builder.Simplify(vertexBudget, tolerance);
    BuildMoving(builder, checksum);
}

void CollisionMesh::BuildCylinder(int segments, double radius, double width) {
    constexpr uint32_t cylinderChecksum = 0x43594C31;
    const auto point = [&](int i, double side) {
        const double angle = i % segments * 2 * std::numbers::pi / segments;
        return Vec3d(width * 0.5 * side, radius * std::sin(angle), radius * std::cos(angle));
    };
    TriangleMeshBuilder builder;
    for (int i = 0; i < segments; ++i) {
        builder.AddTriangle(point(i, 1), point(i, -1), point(i + 1, 1));
        builder.AddTriangle(point(i, -1), point(i + 1, -1), point(i + 1, 1));
    }
    // Each end is closed by a strip of triangles that advances from both sides of the ring.
    for (int low = 0, high = segments - 1; high - low > 1;) {
        const bool fromBelow = low <= segments - 1 - high;
        const int middle = fromBelow ? low + 1 : high - 1;
        builder.AddTriangle(point(low, 1), point(middle, 1), point(high, 1));
        builder.AddTriangle(point(low, -1), point(high, -1), point(middle, -1));
        (fromBelow ? low : high) = middle;
    }
    BuildMoving(builder, cylinderChecksum);
}
