#include "scene/vistree.h"

#include "scene/scene.h"

void VisCell::AddInstance(Instance& instance) {
    instances.push_back(&instance);
    for (const auto& mesh : instance.meshes)
        for (const MeshPart& part : mesh->parts)
            if (std::find(materials.begin(), materials.end(), part.material) == materials.end())
                materials.push_back(part.material);
}

VisTree::VisTree(const Scene& scene) {
    BoundingBox ground;
    for (const auto& instance : scene.statics)
        for (const auto& mesh : instance->meshes) ground.Merge(mesh->box, false);
    if (ground.IsEmpty()) return;
    origin = ground.min;
    cellSize = {(ground.max.x - ground.min.x) / gridSize, 0, (ground.max.z - ground.min.z) / gridSize};
    for (const auto& instance : scene.statics) Place(*instance);
}

// The row or column in which a coordinate lies: -1 or `gridSize` for one beside the grid.
int VisTree::Index(float value, float start, float size) const {
    return size > 0 && std::isfinite(size) ? int(std::clamp((value - start) / size, -1.0f, float(gridSize)))
                                           : 0;
}

VisTree::Range VisTree::CellsOf(const Vec3& low, const Vec3& high) const {
    const auto first = [](int n) { return std::max(n, 0); };
    const auto end = [](int n) { return std::min(n, gridSize - 1); };
    return {first(Index(low.x, origin.x, cellSize.x)), end(Index(high.x, origin.x, cellSize.x)),
            first(Index(low.z, origin.z, cellSize.z)), end(Index(high.z, origin.z, cellSize.z))};
}

// Lists an instance in every cell that one of its triangles may touch. Meshes that no distance hides, such as
// hills at the horizon, put it into all cells.
void VisTree::Place(Instance& instance) {
    constexpr int sidesOfView = 4;
    bool cellsHit[gridSize][gridSize] = {};
    const auto mark = [&](const Instance& owner, const auto& self) -> void {
        for (const auto& mesh : owner.meshes) {
            if (mesh->flags & Mesh::hidden) continue;
            if (mesh->planeCount <= sidesOfView)
                for (auto& row : cellsHit) std::ranges::fill(row, true);
            mesh->ForEachDrawnTriangle([&](const Vec3& a, const Vec3& b, const Vec3& c) {
                BoundingBox box;
                box.Grow(a), box.Grow(b), box.Grow(c);
                const Range range = CellsOf(box.min, box.max);
                for (int x = range.minX; x <= range.maxX; ++x)
                    for (int z = range.minZ; z <= range.maxZ; ++z) cellsHit[x][z] = true;
            });
        }
        for (const auto& child : owner.children) self(*child, self);
    };
    mark(instance, mark);
    for (int x = 0; x < gridSize; ++x)
        for (int z = 0; z < gridSize; ++z)
            if (cellsHit[x][z]) cells[x][z].AddInstance(instance);
    instance.visitStamp = std::max(instance.visitStamp, 0);
}

void VisTree::CollectForView(View& view, int32_t stamp) {
    BoundingBox frustum;
    const float tanH = std::tan(view.hFov / 2), tanV = std::tan(view.vFov / 2);
    for (const float distance : {view.nearClip, view.farClip})
        for (const float x : {-tanH, tanH})
            for (const float y : {-tanV, tanV})
                frustum.Grow(TransformPoint(Vec3{x, y, 1} * distance, view.worldMatrix));
    const Range range = CellsOf(frustum.min, frustum.max);
    for (int x = range.minX; x <= range.maxX; ++x) {
        for (int z = range.minZ; z <= range.maxZ; ++z) {
            for (Instance* instance : cells[x][z].instances) {
                if (instance->visitStamp >= stamp) continue;
                instance->visitStamp = stamp;
                instance->CollectForView(view);
            }
        }
    }
}

void VisTree::RemoveInstance(const Instance* instance) {
    for (auto& row : cells)
        for (VisCell& cell : row) std::erase(cell.instances, instance);
}

void Scene::BuildVisibilityTree() {
    if (!visTree && !statics.empty()) visTree = std::make_unique<VisTree>(*this);
}
