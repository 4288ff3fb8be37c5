// Finds which collision objects may touch each other: a coarse grid over the track, seen from above.
#pragma once

#include <array>
#include <cstdint>
#include <mutex>
#include <vector>

#include "collision/mesh/boundingtree.h"
#include "collision/objects/collisionobject.h"
#include "foundation/engineerror.h"

class SearchGrid : public GameComponent {
  public:
    void Init();  // lays the grid over the track's scene
    void Post() { Clear(); }
    void Clear();

    void AddActive(CollisionObject& entry);   // for one collision pass
    void AddResting(CollisionObject& entry);  // until it is removed
    void RemoveResting(CollisionObject& entry);
    void EmptyActiveLists();

    // Calls `visit` once for each object whose sphere overlaps the entry's, among the resting ones and those
    // that come after the entry in the active list. So each pair of active objects is met once.
    template <class Visit>
    void FindNeighbours(CollisionObject& entry, Visit visit) {
        const uint32_t key = ++queryKey;  // a copy, since it is compared with every object of a cell
        const ObjectSphere sphere = entry.sphere;
        VisitCells(sphere, [&](Cell& cell) {
            for (const List* list : {&cell.active, &cell.resting})
                for (CollisionObject* other : *list) {
                    if (!other->sphere.Overlaps(sphere) || other->queryKey == key) continue;
                    if (other->IsActive() && other->activeIndex <= entry.activeIndex) continue;
                    other->queryKey = key;
                    visit(*other);
                }
        });
    }

    void DrawRestingInBox(const FloatBox& box);  // main thread

  private:
    static constexpr int side = 8;  // columns along x, rows along z
    using List = std::vector<CollisionObject*>;
    struct Cell {
        List active, resting;
    };

    // Objects outside the grid belong to the cells at its edge.
    int GetCell(float coordinate, float origin, float scale) const {
        const float cell = (coordinate - origin) * scale;
        return cell >= side ? side - 1 : cell > 0 ? int(cell) : 0;
    }
    template <class Visit>
    void VisitCells(const ObjectSphere& sphere, Visit visit) {
        const int lastColumn = GetCell(sphere.centre.x + sphere.radius, originX, scaleX);
        const int firstRow = GetCell(sphere.centre.z - sphere.radius, originZ, scaleZ);
        const int lastRow = GetCell(sphere.centre.z + sphere.radius, originZ, scaleZ);
        for (int c = GetCell(sphere.centre.x - sphere.radius, originX, scaleX); c <= lastColumn; ++c)
            for (int r = firstRow; r <= lastRow; ++r) visit(cells[size_t(c * side + r)]);
    }

    std::array<Cell, side * side> cells;
    std::mutex restingLock;  // for `resting`, which the main thread draws while it may change
    float originX = 0, scaleX = 0, originZ = 0, scaleZ = 0;  // scale 0: everything is in the first cell
    uint32_t queryKey = 0;
};

inline SearchGrid* searchGrid = nullptr;
