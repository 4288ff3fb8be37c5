#include "collision/objects/searchgrid.h"

#include <set>

#include "collision/objects/instancevertices.h"
#include "foundation/tracelog.h"
#include "scene/scene.h"
#include "world/vidman.h"

void SearchGrid::Init() {
    constexpr size_t crowd = 2 * VehicleSlot::count;  // so that a race does not allocate
    for (Cell& cell : cells) cell.active.reserve(crowd);
    const Scene* const scene = vidMan->trackScene;
    FloatBox box;
    if (scene)
        for (const Instance* instance : scene->ListInstances())
            if (instance->flags & Instance::hasCollisionMesh && !instance->IsMoveable())
                box.Add(GetVertexBox(*instance));
    if (!(box.max[0] > box.min[0] && box.max[1] > box.min[1] && box.max[2] > box.min[2])) {
        TRACE(1, "Could not get extents of scene ... numInstances=%d", scene ? scene->GetInstanceCount() : 0);
        return;
    }
    originX = box.min[0], scaleX = side / (box.max[0] - box.min[0]);
    originZ = box.min[2], scaleZ = side / (box.max[2] - box.min[2]);
}

void SearchGrid::Clear() {
    const std::lock_guard guard(restingLock);
    for (Cell& cell : cells) cell.active.clear(), cell.resting.clear();
}

void SearchGrid::AddActive(CollisionObject& entry) {
    VisitCells(entry.sphere, [&](Cell& cell) { cell.active.push_back(&entry); });
}
void SearchGrid::AddResting(CollisionObject& entry) {
    const std::lock_guard guard(restingLock);
    VisitCells(entry.sphere, [&](Cell& cell) { cell.resting.push_back(&entry); });
}

// Looks in all cells, because the entry's sphere may have changed since it was added.
void SearchGrid::RemoveResting(CollisionObject& entry) {
    const std::lock_guard guard(restingLock);
    for (Cell& cell : cells) std::erase(cell.resting, &entry);
}

void SearchGrid::EmptyActiveLists() {
    for (Cell& cell : cells) cell.active.clear();
}

void SearchGrid::DrawRestingInBox(const FloatBox& box) {
    constexpr uint32_t color = 0x3F7F00;
    const std::lock_guard guard(restingLock);
    std::set<const CollisionObject*> drawn;
    for (const Cell& cell : cells)
        for (const CollisionObject* entry : cell.resting) {
            if (!drawn.insert(entry).second) continue;
            FloatBox around;
            const Vec3d centre(entry->sphere.centre), corner = Vec3d(1, 1, 1) * double(entry->sphere.radius);
            around.Add(centre - corner);
            around.Add(centre + corner);
            if (around.Overlaps(box)) entry->loose->mesh.DrawInBox(color, box);
        }
}
