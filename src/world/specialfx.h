// Terrain, particles, skid marks and other effects.
#pragma once

#include <string_view>
#include <vector>

#include "foundation/engineerror.h"
#include "foundation/vector.h"
#include "world/terrainmaterial.h"

class SpecialFX : public GameComponent {
  public:
    void Enter();
    void Setup();
    void Init();
    void Restart();
    void Update();             // main thread, every frame
    void ClearAllParticles();  // after the render device was reset
    void AddWallSkid(const Vec3& position, const Vec3& normal, float opacity);
    void Post();
    void Exit();

    // Of the track. Collision triangles name their material by its index; the last one is the default.
    std::vector<TerrainMaterial> materials;
    // By the name of a drawn material; -1 without a terrain data file.
    [[nodiscard]] int FindTerrainMaterial(std::string_view materialName) const;
    // How the track's collision mesh is smoothed: groups are 0 surfaces, 1 legal and other ground, 2 the
    // surfaces' own groups.
    int32_t heightFilterMethod = 1, heightFilterPasses = 2;
    float heightFilterMaxOffset = 0.007f;  // m in a pass
    float playerTireWear = 1, playerFuelMult = 1;
};

inline SpecialFX* specialFX = nullptr;
