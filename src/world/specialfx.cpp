#include "world/specialfx.h"

#include "camera/replay/replayman.h"
#include "collision/mesh/collisionmesh.h"
#include "collision/mesh/heightgrid.h"
#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/vehicleslot.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "world/effects/effectsclock.h"
#include "world/terraindata.h"
#include "world/vidman.h"
#include "world/weather/weather.h"

namespace {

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

}  // namespace

SpecialFX::SpecialFX() { flowList.reserve(VehicleSlot::fieldCount); }
SpecialFX::~SpecialFX() = default;

void SpecialFX::Enter() { TRACE(2, "Entered SpecialFX::Enter()"); }
void SpecialFX::Setup() { TRACE(2, "Entered SpecialFX::Setup()"); }
void SpecialFX::Exit() { TRACE(2, "Entered SpecialFX::Exit()"); }

// --- a track comes and goes -----------------------------------------------------------------------

void SpecialFX::Init() {
    TRACE(2, "Entered SpecialFX::Init()");
    sounds = {};
    std::string fileName = GetTerrainDataFileName();
    std::optional<TerrainData> data = ReadTrackTerrain(fileName);
    if (const std::string common = GetCommonTerrainFileName(); !data && fileName != common) {
        TRACE(1, "Could not open %s, the track's TerrainDataFile: the common one counts", fileName.c_str());
        fileName = common;  // without a file there would be no ground
        data = ReadTrackTerrain(fileName);
    }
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
    ReportGroundWithoutGrip(fileName);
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

const TerrainMaterial* GetTerrain(const CollisionTriangle& triangle) {
    if (!specialFX || triangle.surface >= specialFX->materials.size()) return nullptr;
    return &specialFX->materials[triangle.surface];
}

// --- each frame -----------------------------------------------------------------------------------

void SpecialFX::Update() {
    SortVehiclesForFlow();
    const bool standing = game->IsPaused() && !replayMan->viewActive;
    for (Reaction& reaction : reactions)
        if (!standing || reaction.type <= RT_SPLASH) reaction.Update();  // clouds always turn to the camera
    if (vidMan->trackScene) vidMan->trackScene->AdvanceTextureAnimations(std::abs(vidMan->graphicsStep));
    AdvanceVibrations(GetEffectsStep());
}

void SpecialFX::ClearAllParticles() {
    for (Reaction& reaction : reactions) reaction.ReleaseAllParticles();
}
