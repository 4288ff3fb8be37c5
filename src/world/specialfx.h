// Terrain, particles, skid marks and other effects.
#pragma once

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
    float playerTireWear = 1, playerFuelMult = 1;
};

inline SpecialFX* specialFX = nullptr;
