// A grid over the ground whose cells list the static instances that stand in them, so that a view asks only
// those below its frustum.
#pragma once

#include <cstdint>
#include <vector>

#include "foundation/vector.h"

class Instance;
class Material;
class Scene;
class View;

struct VisCell {
    std::vector<Instance*> instances;
    std::vector<Material*> materials;  // of the instances' mesh parts, each once

    void AddInstance(Instance& instance);
};

class VisTree {
  public:
    static constexpr int gridSize = 4;

    explicit VisTree(const Scene& scene);
    void CollectForView(View& view, int32_t stamp);
    void RemoveInstance(const Instance* instance);
    const VisCell& Cell(int x, int z) const { return cells[x][z]; }

  private:
    struct Range {
        int minX, maxX, minZ, maxZ;  // empty when a maximum is below its minimum
    };
    int Index(float value, float start, float size) const;
    Range CellsOf(const Vec3& low, const Vec3& high) const;
    void Place(Instance& instance);

    Vec3 origin, cellSize;
    VisCell cells[gridSize][gridSize];
};
