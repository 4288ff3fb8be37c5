#include "hud/onscreen.h"

#include "ai/editor/waypointeditor.h"
#include "camera/cameramanager.h"
#include "camera/editor/cameraeditor.h"
#include "camera/presentation/letterboxandlogos.h"
#include "camera/replay/replayman.h"
#include "foundation/boundedlist.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/framelock.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "hud/editor/hudeditor.h"
#include "hud/editormessages.h"
#include "hud/hudstate.h"
#include "hud/layout/hudlayout.h"
#include "hud/messagecenter.h"
#include "hud/scene/gridmarker.h"
#include "hud/scene/networkicons.h"
#include "hud/scene/scoreboard.h"
#include "hud/scene/vehiclelabels.h"
#include "multiplayer/netcomm.h"
#include "render/renderdevice.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"

namespace {

BoundedList<ScreenLine, 50> lineBatch;

}  // namespace

void OnScreen::Enter() { TRACE(2, "Entered OnScreen::Enter()"); }

void OnScreen::Setup() {
    TRACE(2, "Entered OnScreen::Setup()");
    ReadHudLayout();
    ForgetGridMarker();
}

void OnScreen::Init() {
    TRACE(2, "Entered OnScreen::Init()");
    InitHud();
    InitMessageCenter();
    ClearScreenMessages();
    LoadStatusBitmaps();
    LoadScoreboard();
}

void OnScreen::Restart() {
    TRACE(2, "Entered OnScreen::Restart()");
    ClearMessageCenter();
    pitMenuKeyTime = -30;
    pitMenuItem = 1;
    pitMenuFirstItem = 0;
    standingsScroll = 0;
    autoscrollTimer = 1;
    showVehicleLabels = playerFile->displayVehicleLabels & GetVehicleLabelsBit();
    RevertTemporaryHudOption();
    hudState.overlay.ResetTvOverlayPages();
}

void OnScreen::DrawFrame() {
    Expect(!physicsThread->IsCurrentThread());
    const bool live = !replayMan->viewActive;
    const VehicleSlot* const player = dynMan->GetPlayerSlot();
    if (live) HandleDisplayKeys();
    DrawVirtualMirror();
    letterboxFade.Draw();
    {
        const StepLock lock;
        netComm->StepTimer();
    }
    UpdateHud();
    if (live) {
        DrawMessageCenter();
        if (ReadBetweenSteps(
                [&] { return IsPlayerVehicleActive() && player->GetControlMode() == localPhysics; }))
            player->vehicle->model->DrawTireContactDisplay();
    }
    DrawVehicleLabels();
    DrawNetworkStatusIcons();
    waypointEditor->DrawOverlay();
    cameraEditor.DrawOverlay();
    if (player) player->vehicle->model->DrawDebugOverlay();
    DrawScreenMessages();
    replayMan->DrawBanner();
    RefreshScoreboard();
    if (options->RealtimeExitRequest == RealtimeExit::menuOpen) DrawExitMenu();
    FlushScreenQuads();
    DrawHudEditor();
}

void OnScreen::Post() {
    TRACE(2, "Entered OnScreen::Post()");
    RevertTemporaryHudOption();  // before the profile is saved
    ResetHud();
    ReleaseMessageCenter();
    ClearScreenMessages();
    ReleaseStatusBitmaps();
    for (HudElements* elements : {&hudLayout.statBar, &hudLayout.tach})
        elements->images.clear(), elements->texts.clear();
    hudLayout.fontNames.clear();
    ReleaseScoreboardFont();
    ForgetGridMarker();
}

void OnScreen::Exit() {
    TRACE(2, "Entered OnScreen::Exit()");
    ReleaseStatusBitmaps();  // the menus may have loaded the spinner's
}

void QueueScreenQuad(std::span<const ScreenLine, 4> outline) {
    for (const ScreenLine& line : outline) lineBatch.push_back(line);
}

void FlushScreenQuads() {
    if (!lineBatch.empty()) renderDevice->DrawScreenLines(GetScreenTarget(), lineBatch, ownLineColors);
    lineBatch.clear();
}
