// What collision triangles say about where they come from.
#pragma once

#include <cstdint>
#include <string>

class Instance;
class Material;
class Mesh;

// A part of the scene that triangles were taken from.
struct CollisionSource {
    std::string instanceName, meshName, materialName;
    Instance* instance = nullptr;
    Mesh* mesh = nullptr;
    Material* material = nullptr;
};

struct CollisionTriangleAttributes {
    enum Flag : uint8_t {
        ground = 0x08,  // answers height queries
        wetRoad = 0x10,
        hideable = 0x20,
        timingLine = 0x40,
    };
    static constexpr uint8_t noSurface = 255;
    static constexpr uint16_t noFilter = 0xFFFF;

    int32_t surfaceCells[3] = {-1, -1, -1};  // for each corner, its cell in the weather's wet-road data
    uint8_t flags = 0;
    uint8_t surface = noSurface;   // index of the terrain surface type
    uint16_t filterId = noFilter;  // group of the height filter
};
static_assert(sizeof(CollisionTriangleAttributes) == 16);
