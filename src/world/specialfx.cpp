#include "world/specialfx.h"

#include <algorithm>
#include <numbers>

#include "ai/path/aidatabase.h"
#include "camera/replay/replayman.h"
#include "collision/mesh/heightgrid.h"
#include "collision/trackheight.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "vehicle/vehicle.h"
#include "world/effects/effectsclock.h"
#include "world/terraindata.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"
#include "world/weather/weather.h"

namespace {

// The terrain data file may lie in an archive beside the scene, or in one that a track's layouts share.
std::optional<TerrainData> ReadTrackTerrain(const std::string& fileName) {
    const TrackEntry* track = GetCurrentTrackEntry();
    if (!track) return ReadTerrainData(fileName, "");
    const std::string_view path = track->path;
    const size_t topFolderEnd = path.find('\\', MakePath(Folder::locations).size());
    const FolderArchives archives(StripToFolder(path), path.substr(0, topFolderEnd + 1));
    return ReadTerrainData(fileName, track->name);
}

// While it lives, the meshes and textures of the reactions can be found.
class ReactionFiles {
  public:
    explicit ReactionFiles(const TerrainData& data) {
        if (!data.searchPath.empty())
            folders = {data.searchPath, MakePath(Folder::locations, data.searchPath)};
        folders.insert(folders.end(), {MakePath(Folder::locations), MakePath(Folder::vehicles)});
        for (const std::string& folder : folders) MasAddSearchPath(folder);
        if (!data.archive.empty()) Open(data.archive), Open(MakePath(Folder::locations, data.archive));
        Open("COMMONMAPS.MAS");
        Open("CMAPS.MAS");
    }
    ~ReactionFiles() {
        for (const std::string& folder : folders) MasRemoveSearchPath(folder);
        for (MasArchive* archive : archives) MasReleaseArchive(archive);
    }

  private:
    void Open(const std::string& name) {
        if (MasArchive* archive = nullptr; MasOpenArchive(archive, name) == 0) archives.push_back(archive);
    }

    std::vector<std::string> folders;
    std::vector<MasArchive*> archives;
};

// Particles are drawn in the order in which their systems were made: marks, then sparks, then clouds.
int GetDrawingOrder(ReactionType type) {
    if (type == RT_FLAMES || type == RT_PARTICLE || type == RT_SPARK) return 1;
    return type <= RT_SPLASH ? 2 : 0;
}

// The first four places of the grid, and points between them.
std::array<Vec3, 13> SampleGrid() {
    std::array<Vec3, 4> places;
    for (int32_t i = 0; i < 4; ++i) places[size_t(i)] = aiDatabase->GetGridLocation(i).position;
    const auto& [a, b, c, d] = places;
    return {a,
            b,
            c,
            d,
            (a + b) / 2,
            (a + c) / 2,
            (b + d) / 2,
            (c + d) / 2,
            (a + b + c) / 3,
            (b + c + d) / 3,
            (a + c + d) / 3,
            (a + b + d) / 3,
            (a + b + c + d) / 4};
}

}  // namespace

std::string GetTerrainDataFileName() {
    const TrackEntry* track = GetCurrentTrackEntry();
    const std::optional<std::string> own = GetTrackProperty("TerrainDataFile");
    if (!track || !own) return FormatText("%sterrain.tdf", MakePath(Folder::locations).c_str());
    return std::string(StripToFolder(track->path)).append(StripExtension(*own)).append(".tdf");
}

SpecialFX::SpecialFX() { flowList.reserve(VehicleSlot::fieldCount); }
SpecialFX::~SpecialFX() = default;

void SpecialFX::Enter() { TRACE(2, "Entered SpecialFX::Enter()"); }
void SpecialFX::Setup() { TRACE(2, "Entered SpecialFX::Setup()"); }
void SpecialFX::Exit() { TRACE(2, "Entered SpecialFX::Exit()"); }

// --- a track comes and goes -----------------------------------------------------------------------

void SpecialFX::Init() {
    TRACE(2, "Entered SpecialFX::Init()");
    sounds = {};
    const std::string fileName = GetTerrainDataFileName();
    std::optional<TerrainData> data = ReadTrackTerrain(fileName);
    if (!data) {
        TRACE(1, "Could not open %s", fileName.c_str());
        return;
    }
    TakeTerrainData(*data);
    CreateParticles(*data);

    constexpr float loadedBeforeMeshes = 0.7732f, loadedAfterMeshes = 0.7868f;
    VidMan::LoadingScreen(loadedBeforeMeshes, false);
    if (Scene* scene = vidMan->trackScene) {
        TrackCollisionMesh.BuildFromScene(*scene, CollisionBuildKind::Track, {vidMan->sceneFile, fileName});
        TrackCollisionMesh.BuildHeightGrid(heightGrid);
        TimingLineMesh.BuildFromScene(*scene, CollisionBuildKind::TimingLines);
    }
    VidMan::LoadingScreen(loadedAfterMeshes, false);
    weather->SetupGripline();
    FindRoadMaterial();
    ReadTrackMultipliers();
}

void SpecialFX::TakeTerrainData(TerrainData& data) {
    materials = std::move(data.materials);
    reactions = std::move(data.reactions);
    heightFilterMethod = data.heightFilterMethod;
    heightFilterPasses = data.heightFilterPasses;
    heightFilterMaxOffset = data.heightFilterMaxOffset;
    sounds = data.sounds;
}

void SpecialFX::CreateParticles(const TerrainData& data) {
    sparks = whiteSmoke = blackSmoke = flames = wallSkid = nullptr;
    if (reactions.empty()) return;
    const ReactionFiles files(data);
    for (int order = 0; order < 3; ++order)
        for (size_t i = 0; i < reactions.size(); ++i) {
            const ReactionType type = reactions[i].type;
            const bool lasting = type == RT_GROOVE || type == RT_WETGROOVE || type == RT_WALLSKID;
            if (GetDrawingOrder(type) == order) reactions[i].CreateParticles(int(i), !lasting);
        }
    for (Reaction& reaction : reactions) {
        if (reaction.type == RT_SPARK) sparks = &reaction;
        if (reaction.type == RT_WHITESMOKE) whiteSmoke = &reaction;
        if (reaction.type == RT_BLACKSMOKE) blackSmoke = &reaction;
        if (reaction.type == RT_FLAMES) flames = &reaction;
        if (reaction.type == RT_WALLSKID) wallSkid = &reaction;
    }
}

void SpecialFX::FindRoadMaterial() {
    constexpr double searchRange = 10;  // m
    roadMaterial = nullptr;
    for (const Vec3& point : SampleGrid()) {
        const GroundHit hit = QueryTrackGroundHeight(Vec3d(point), searchRange);
        if (!hit || hit.triangle->surface >= materials.size()) continue;
        const TerrainMaterial& material = materials[hit.triangle->surface];
        if (!roadMaterial || material.dryGrip > roadMaterial->dryGrip) roadMaterial = &material;
    }
    if (roadMaterial) {
        aiDryGrip = roadMaterial->dryGrip;
        aiWetGrip = roadMaterial->dryGrip - roadMaterial->wetLoss;
    }
    aiWetGrip = aiDryGrip > 0 ? aiWetGrip / aiDryGrip : 1;
}

void SpecialFX::ReadTrackMultipliers() {
    aiDryGrip = aiTireWear = aiFuelMult = playerTireWear = playerFuelMult = 1;
    const std::pair<std::string_view, float*> multipliers[] = {
        {"AIDryGrip", &aiDryGrip},           {"AIWetGrip", &aiWetGrip},
        {"AITireWear", &aiTireWear},         {"AIFuelMult", &aiFuelMult},
        {"PlayerTireWear", &playerTireWear}, {"PlayerFuelMult", &playerFuelMult}};
    for (const auto& [key, multiplier] : multipliers)
        if (const auto text = GetTrackProperty(key)) {
            const float value = std::strtof(text->c_str(), nullptr);
            if (std::isfinite(value)) *multiplier = value;
        }
}

void SpecialFX::Restart() {
    TRACE(2, "Entered SpecialFX::Restart()");
    vibrationPhases = {};
}

void SpecialFX::Post() {
    TRACE(2, "Entered SpecialFX::Post()");
    TrackCollisionMesh.Clear();
    TimingLineMesh.Clear();
    heightGrid = {};
    materials.clear();
    for (Reaction& reaction : reactions) reaction.Release();
    reactions.clear();
    sparks = whiteSmoke = blackSmoke = flames = wallSkid = nullptr;
    roadMaterial = nullptr;
    flowList.clear();
}

// --- surfaces -------------------------------------------------------------------------------------

int SpecialFX::FindTerrainMaterial(std::string_view materialName) const {
    const std::string name = UpperCase(materialName);
    for (size_t i = 0; i < materials.size(); ++i)
        if (materials[i].Matches(name)) return int(i);
    return int(materials.size()) - 1;
}

// --- each frame -----------------------------------------------------------------------------------

void SpecialFX::Update() {
    SortVehiclesForFlow();
    const bool standing = game->IsPaused() && !replayMan->viewActive;
    for (Reaction& reaction : reactions)
        if (!standing || reaction.type <= RT_SPLASH) reaction.Update();  // clouds keep facing the camera
    if (vidMan->trackScene) vidMan->trackScene->AdvanceTextureAnimations(std::abs(vidMan->graphicsStep));
    AdvanceVibrations(GetEffectsStep());
}

void SpecialFX::AdvanceVibrations(float step) {
    // No two axes swing together.
    constexpr float detuning[] = {1, 1.215f, 1.41f, 1.215f, 1, 1.41f};
    constexpr float largestPhase = 64;
    const VehicleSlot* viewed = dynMan->GetViewedSlot();
    const float engine = viewed ? viewed->vehicle->graphics->engineSpeed : 0;
    const float rates[] = {playerFile->cockpitVibrationFreq1, playerFile->cockpitVibrationFreq2, engine,
                           engine};
    for (size_t i = 0; i < vibrationPhases.size(); ++i) {
        float& phase = vibrationPhases[i];
        phase += rates[i / 3] * step * detuning[i % std::size(detuning)];
        if (phase > largestPhase) phase = std::fmod(phase, 2 * std::numbers::pi_v<float>);
        if (!std::isfinite(phase)) phase = 0;
    }
}

void SpecialFX::ClearAllParticles() {
    for (Reaction& reaction : reactions) reaction.ReleaseAllParticles();
}

void SpecialFX::SortVehiclesForFlow() {
    flowList.clear();
    for (int i = 0; i < dynMan->GetActiveCount(); ++i) {
        Vehicle& vehicle = *dynMan->GetSlot(i)->vehicle;
        const VehicleGraphics& graphics = *vehicle.graphics;
        const Vec3 centre = graphics.body.orientation * graphics.flowCentre + graphics.referencePosition;
        if (centre.IsFinite()) flowList.push_back({centre.x + centre.z, centre, &vehicle});
    }
    std::ranges::sort(flowList, {}, &FlowEntry::key);
}

std::span<const SpecialFX::FlowEntry> SpecialFX::FindVehiclesNear(float key, float halfWidth) const {
    const auto first = std::ranges::upper_bound(flowList, key - halfWidth, {}, &FlowEntry::key);
    return {first, std::ranges::upper_bound(first, flowList.end(), key + halfWidth, {}, &FlowEntry::key)};
}
