// What the track's surfaces do to the cars, and the particles, skid marks and vibrations that come of it.
#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/engineerror.h"
#include "foundation/vector.h"
#include "vehicle/advancedvehiclemodelbase.h"
#include "world/terrainmaterial.h"

struct CollisionTriangle;
struct EngineEmitter;
class Reaction;
struct TerrainData;
class Vehicle;
struct WheelEmitter;
struct WheelSkids;

// What the terrain data file gives is written only while no simulation step runs: in Init and Post, and the
// sounds of the surfaces also when the road gets wet or dry. So the simulation reads it without a lock.
class SpecialFX : public GameComponent {
  public:
    SpecialFX();
    ~SpecialFX() override;

    void Enter();
    void Setup();
    void Init();  // reads the terrain data file and builds the track's collision meshes
    void Restart();
    void Update();  // main thread, every frame
    void Post();
    void Exit();

    // --- surfaces ---------------------------------------------------------------------------------
    // The surfaces of the track. Collision triangles name their material by its index; the last one is the
    // default.
    std::vector<TerrainMaterial> materials;
    // Finds the surface for the name of a drawn material; -1 without a terrain data file.
    [[nodiscard]] int FindTerrainMaterial(std::string_view materialName) const;
    const TerrainMaterial* roadMaterial = nullptr;  // the best one on the starting grid
    // The track's collision mesh is smoothed within groups of triangles. `heightFilterMethod` tells what a
    // group is: 0 each surface, 1 all legal ground and all other ground, 2 what the surfaces name as their
    // group.
    int32_t heightFilterMethod = 1, heightFilterPasses = 2;
    float heightFilterMaxOffset = 0.007f;  // m in a pass
    SurfaceSoundNames sounds;
    float aiDryGrip = 1, aiWetGrip = 0.8f, aiTireWear = 1, aiFuelMult = 1;
    float playerTireWear = 1, playerFuelMult = 1;
    static constexpr int32_t consistencyValue = 0x54444631;  // joins the checksums that players compare

    // --- particles --------------------------------------------------------------------------------
    std::vector<Reaction> reactions;
    // For each kind, the last reaction of the terrain data file; null when it has none.
    Reaction *sparks = nullptr, *whiteSmoke = nullptr, *blackSmoke = nullptr, *flames = nullptr;
    Reaction* wallSkid = nullptr;
    struct Emission {
        double time = 0;  // s
        Vec3 point, velocity;
        int slot = 0;
    };
    void EmitTireEffects(WheelEmitter& wheel, const TerrainMaterial& ground, const Emission&);
    void EmitEngineEffects(EngineEmitter& engine, const Emission&);
    void UpdateSkids(WheelSkids& wheel, const TerrainMaterial& ground, const Vec3& point, const Vec3& normal);
    void AddWallSkid(const Vec3& position, const Vec3& normal, float opacity);
    void ClearAllParticles();  // after the render device was reset

    // A vehicle around which the air flows as around a sphere.
    struct FlowEntry {
        float key = 0;  // x + z of the centre
        Vec3 centre;    // world
        Vehicle* vehicle = nullptr;
    };
    void SortVehiclesForFlow();
    [[nodiscard]] std::span<const FlowEntry> FindVehiclesNear(float key, float halfWidth) const;

    // rad: three phases for position and three for angles, first of the cockpit's shaking, then of the
    // engine's.
    std::array<float, 12> vibrationPhases{};

  private:
    void TakeTerrainData(TerrainData& data);
    void CreateParticles(const TerrainData& data);
    void FindRoadMaterial();
    void ReportGroundWithoutGrip(const std::string& fileName) const;  // a car on it cannot drive off
    void ReadTrackMultipliers();
    void AdvanceVibrations(float step);

    std::vector<FlowEntry> flowList;
};

inline SpecialFX* specialFX = nullptr;

// Null when the track has no terrain data for the triangle.
[[nodiscard]] const TerrainMaterial* GetTerrain(const CollisionTriangle& triangle);

[[nodiscard]] std::string GetTerrainDataFileName();  // of the current track
