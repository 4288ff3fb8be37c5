// A session begins: its clock, the objects that it shows, and whether it waits for the player.
#include "camera/replay/replayman.h"
#include "foundation/tracelog.h"
#include "game/automode.h"
#include "game/commandline.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/sessiontypes.h"
#include "render/renderdevice.h"
#include "scene/scene.h"
#include "sound/soundman.h"
#include "ui/options.h"
#include "world/frameratedisplay.h"
#include "world/vidman.h"
#include "world/visibilitygroups.h"

void VidMan::Restart() {
    TRACE(2, "Entered VidMan::Restart()");
    if (!replayMan->IsPlayingBack()) game->SetPaused(false);

    constexpr uint32_t a = 0x40, b = 0x80, c = 0x100, d = 0x1000;
    const int32_t session = game->GetSession();
    constexpr GroupSwitches practice{b | c | d, a}, qualifying{a | c | d, b}, warmup{a | b, c | d},
        race{a | b | d, c}, others{0, a | b | c};
    ApplyGroups(SetVisGroups, session < 0                           ? others
                              : session < SessionNumber::qualifying ? practice
                              : session < SessionNumber::warmup     ? qualifying
                              : session < SessionNumber::race       ? warmup
                              : session < SessionNumber::count      ? race
                                                                    : others);
    if (PausesBeforeStart()) {
        game->SetPaused(true);
        PauseAllSounds();
    }
    game->SetSimTime(0);
    realTimeSinceRestart = 0;
    framesSinceRestart = 0;
    renderDevice->frameNumber = 0;
    frameRateDisplay.SetMode(frameRateDisplay.GetMode());
    detailScale = 1;
    recentFrames = {};
    if (!scenePrepared) PrepareScene();
    graphicsTime = clockAdjustment;  // else the first frame would show the last session's sky and rain
    CreateDebugPolygons();
}

// Whether the race waits before its start, because the player still looks at the monitor page.
bool VidMan::PausesBeforeStart() const {
    return game->IsRaceSession() && !replayMan->IsPlayingBack() && !autoMode->IsQuickRaceOrReplay() &&
           options->monitorMode && !IsNetworkGame() && IsPlayerVehicleActive() &&
           dynMan->GetPlayerSlot()->inSession;
}

void VidMan::PrepareScene() {
    scenePrepared = true;
    frameRateDisplay.Create();
    frameRateDisplay.SetMode(HasOption("+batch") ? FrameRateDisplay::average : FrameRateDisplay::off);
    if (renderDevice->CanFilterAnisotropic()) {
        constexpr int levels[] = {0, 1, 2, 4, 8, 16};
        const int wanted = levels[std::clamp<int32_t>(playerFile->textureFilter, 0, 5)];
        renderDevice->SetTextureFilter(std::min(wanted, renderDevice->GetMaxAnisotropy()));
    }
    if (!trackScene) return;
    trackScene->SetMaxLights(playerFile->maxHeadlights);
    trackScene->flags &= ~Scene::animateTextures;  // the session's clock moves the textures instead
    renderDevice->flags |= alphaToCoverage;
    renderDevice->EvictTextures(true);
    renderDevice->ReleasePolygonBuffers();
    trackScene->PrepareResources(true, true);
    if (loading.drawn >= 0) LoadingScreen(1, false);
}
