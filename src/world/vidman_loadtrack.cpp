// Loads the track's scene for a session, by the player's choice of detail.
#include "content/catalogue/trackcatalogue.h"
#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/framelock.h"
#include "game/osman.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "platform/tweakbar.h"
#include "racecontrol/steward.h"
#include "render/engine.h"
#include "render/renderdevice.h"
#include "render/shaders/shadersystem.h"
#include "scene/scene.h"
#include "sound/ambientsound.h"
#include "sound/samplefiles.h"
#include "sound/soundsystem.h"
#include "world/vidman.h"
#include "world/visibilitygroups.h"

int VidMan::Init() {
    TRACE(2, "Entered VidMan::Init()");
    const PlayerFile& profile = *playerFile;
    scenePrepared = false;
    renderDevice->EvictTextures(true);
    renderDevice->ReleasePolygonBuffers();
    ApplyTextureSettings();

    const int32_t detail = netComm->IsServer() ? profile.trackDetail.minimum : profile.trackDetail.current;
    constexpr GroupSwitches detailGroups[] = {{16, 15}, {4 | 8, 1 | 2 | 16}, {2 | 4 | 8, 1 | 16}, {15, 16}};
    ApplyGroups(SetLoadVisGroups, detailGroups[std::clamp(detail, 0, 3)]);

    SelectTrackByName(profile.sceneDescription.current);
    const std::string file = profile.sceneFile;
    const std::string folder(StripToFolder(file));
    MasAddSearchPath(folder);
    const FolderArchives archives(folder);
    constexpr float callsPerSecond = 10, sceneShare = 0.76f;
    SetLoadingBarLayout();
    SetSceneLoadCallback(LoadingScreen, callsPerSecond);
    SetLoadingTotals(CountSceneMeshes(file), sceneShare);
    MasSetBaseFolder(MakePath(Folder::locations));

    const uint32_t sceneFlags = ChooseSceneFlags();
    renderDevice->SetShaderDefine("SKIP_REF_MAP", profile.roadReflections ? "0" : "1", true);
    renderDevice->SetShaderDefine("SKIP_WIND", profile.windAndCrowdMotion ? "0" : "1", true);
    constexpr uint32_t withoutWetRoad = 0x100000;
    if (!profile.griplineSystem) renderDevice->flags |= withoutWetRoad;
    PurgeOldShaders();

    sceneFile = file;
    trackScene = CreateScene(file, sceneFlags);
    SetSceneLoadCallback(nullptr, 0);
    MasRemoveSearchPath(folder);
    MasSetBaseFolder("");
    renderDevice->flags &= ~withoutWetRoad;
    if (trackScene && trackScene->GetInstanceCount() == 0) {  // any text file reads as an empty scene
        DestroyScene(std::exchange(trackScene, nullptr));
        SetEngineError(1, "The scene file holds no objects");
    }
    if (!trackScene) {
        EndLoadingScreen();
        TRACE(1, "ORBA error loading scene file %s: %s", file.c_str(), GetEngineError().text.c_str());
        ShowMessage("The track cannot be loaded: \"" + file + "\".  " + GetEngineError().text, "Error");
        return 1;
    }
    steward->pitBoxes.FindPitBoxObjects();
    LoadingScreen(sceneShare, false);
    SetUpShadowMap();
    renderDevice->SetFlushQueries(config->VSync == Config::gpuSync);
    {
        SampleFolders folders;
        AddAmbientFolders(folders);
        screenshotSound = LoadSound(MakePath(Folder::sounds, "Ambient\\screenshot.wav"), 1);
    }
    if (!tweakBarsReady && osMan->GetMainWindow()) {
        tweakBarsReady = platform::StartToolBars(osMan->GetMainWindow()->GetLibraryWindow());
        if (tweakBarsReady) platform::SetToolBarArea(screenWidth, screenHeight);
        // The tool bars show, and take keys and clicks, only while somebody asks for the mouse cursor.
        osMan->offerToToolBars = [this](const platform::WindowMessage& message) {
            const FrameLock lock;  // a key may press a button that acts on the simulation
            return cursorRequests > 0 && platform::OfferToToolBars(message);
        };
    }
    return 0;
}

void VidMan::ApplyTextureSettings() {
    const PlayerFile& profile = *playerFile;
    constexpr int32_t fullDetail = 3;
    SetTextureReduction(fullDetail - profile.textureDetail);
    SetMipMapping(profile.mipMapping != 0);
    SetTextureCompression(profile.compressedTextures != 0);
    SetVideoTextureDecoding(profile.playMovies != 0);
}

// Compiled shaders are deleted once a source has come, gone or changed, so that they are compiled again.
// Dates alone do not tell that: files out of an archive keep their old ones.
void VidMan::PurgeOldShaders() {
    std::string sources;
    for (const std::string& folder :
         {MakePath(Folder::sharedContent), FolderRegistry::Get().MakeCorePath(Folder::sharedContent)})
        for (const platform::FolderEntry& entry : platform::ListFolder(folder))
            sources += entry.name + " " + std::to_string(entry.size) + " " +
                       std::to_string(platform::GetFileTimes(folder + entry.name).modification) + "\n";
    const std::string record = MakePath(Folder::log, "Shaders\\sources.txt");
    const bool changed = ReadWholeFile(record) != sources;
    if (changed || shaderPurgePending) PurgeShaderObjectCache();
    if (changed && !WriteWholeFile(record, sources)) TRACE(1, "%s cannot be written", record.c_str());
    shaderPurgePending = false;
    renderDevice->shaders->faulty.clear();  // their maker may have mended them
}
