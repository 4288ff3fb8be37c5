// The replay view: how it begins, what it does in each step, and how it hands back to the live session.
#include "camera/cameramanager.h"
#include "camera/presentation/letterboxandlogos.h"
#include "camera/replay/checkpoints.h"
#include "camera/replay/recorder.h"
#include "camera/replay/replayman.h"
#include "camera/replay/replayview.h"
#include "collision/objects/looseobjects.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/events/programevents.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "hud/layout/hudlayout.h"
#include "input/hwinput.h"
#include "input/scancodes.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"

namespace {

constexpr float fadeOutTime = 0.75f, fadeInTime = 1.125f;  // s
constexpr SetCamera tracksideCamera{.type = ViewType::firstTrackside};

void PostSetCamera(const SetCamera& camera) {
    const EventHandle event = eventQueues->stepB.AddEvent();
    FillEvent(*event, Delivery::unrecorded, EventCategory::vfx, float(game->GetSimTime()),
              VfxEvent::SetCamera, camera);
}

SetCamera DescribeCamera() {
    const VehicleSlot* viewed = dynMan->GetViewedSlot();
    return {viewed ? int8_t(viewed->index) : SetCamera::unchanged, int8_t(cameraManager->GetViewType()),
            cameraManager->spectator.freeCamera, cameraManager->IsFreeLookOn()};
}

ReplayClock::Keys ReadKeys() {
    const auto down = [](int key) { return hwInput->keyboard.IsKeyDown(key); };
    return {down(ScanCode::up), down(ScanCode::down), down(ScanCode::left), down(ScanCode::right),
            down(ScanCode::leftCtrl) || down(ScanCode::rightCtrl)};
}

// Shows or hides vehicles. A private session hides those of other players, its replay shows them.
void SetShown(const std::bitset<VehicleSlot::count>& slots, bool on) {
    if (slots.none()) return;
    game->RunOnMainThread([slots, on] {
        for (VehicleSlot& slot : dynMan->slots)
            if (slots[size_t(slot.index)] && slot.IsInUse()) slot.SetShown(on);
    });
}

}  // namespace

// --- beginning ------------------------------------------------------------------------------------

void ReplayMan::RequestReplayView() {
    if (!viewRequested || !viewRequested.exchange(false)) return;
    if (replayLoaded && current) return StartReplayView(current->GetStart(), false);
    if (!recorder || (IsNetworkGame() && !options->monitorMode)) return;
    StartReplayView(game->GetSimTime() - playerFile->instantReplayLength, !options->monitorMode);
}

void ReplayMan::StartReplayView(double time, bool pause) {
    TRACE(1, replayLoaded ? "The replay begins" : "The instant replay begins");
    view = std::make_unique<ReplayView>(*current, !replayLoaded);
    view->haltsSession = pause && !game->IsPaused();
    view->camera = DescribeCamera();
    for (const VehicleSlot& slot : dynMan->slots) {
        view->hidden[size_t(slot.index)] = slot.IsInUse() && !slot.shown;
        view->wiperStates[size_t(slot.index)] = slot.wiperState;
    }
    SetShown(view->hidden, true);
    clock.start = current->GetStart(), clock.end = current->GetEnd();  // events of this step may read them
    clock.Reset(std::max(time, 0.0), ReplayClock::forward);
    shownTime = pause ? game->GetSimTime() : clock.time.load();
    viewActive = true;
    if (!pause) return PostSetCamera(tracksideCamera);
    game->SetPaused(true);
    FadeScreenOut(view->fadeTimer = fadeOutTime);
}

// --- each step ------------------------------------------------------------------------------------

void ReplayMan::AdvanceView() {
    if (view->fadeTimer > 0) {
        shownTime = game->GetSimTime();
        view->fadeTimer -= float(Game::stepLength);
        if (view->fadeTimer <= 0 && !view->ending) PostSetCamera(tracksideCamera);
        return;
    }
    clock.Step(ReadKeys(), recorder && !game->IsPaused());
    shownTime = clock.time.load();
    if (clock.time >= clock.end && letterboxFade.IsShowing() && game->IsPaused()) PostCameraEvent();
}

bool ReplayMan::Update() {
    Expect(HoldsSteps());
    if (!view) return false;
    if (recorder) recorder->FlushAll();
    clock.start = current->GetStart(), clock.end = current->GetEnd();
    AdvanceView();
    if (replayLoaded) {
        SyncSlotsToReplay();
        for (int i = 0; VehicleSlot* slot = dynMan->GetSlot(i); ++i)
            checkPoints->ShowScore(*slot->scoring, float(shownTime));
        steward->UpdateLapProgress();
    }

    auto& modes = view->liveControlModes.emplace();
    for (VehicleSlot& slot : dynMan->slots) {
        modes[size_t(slot.index)] = slot.vehicle->controlMode;
        if (slot.IsInUse()) slot.vehicle->controlMode = replayPlayback;
    }
    const int32_t liveState = state.exchange(playback);
    view->playback.UpdatePlayback(shownTime);
    state = liveState;
    return true;
}

void ReplayMan::PoseSlot(int32_t slot) { view->playback.PoseSlot(dynMan->slots[size_t(slot)]); }

void ReplayMan::RestoreLive() {
    Expect(HoldsSteps());
    if (const auto modes = view ? std::exchange(view->liveControlModes, {}) : std::nullopt)
        for (VehicleSlot& slot : dynMan->slots) slot.vehicle->controlMode = (*modes)[size_t(slot.index)];
    ExtrapolateObjectsForReplay();
}

bool ReplayMan::ShowsThePast() const {
    constexpr double justNow = 0.25;  // s by which the shown time may lag and still count as the present
    return IsInstantReplay() && shownTime < game->GetSimTime() - justNow;
}

double ReplayMan::GetReplayTimeStep() const { return IsStopped() ? 0 : clock.lastChange.load(); }

// --- ending ---------------------------------------------------------------------------------------

// Ends an instant replay. A loaded replay goes on: it has no live session to go back to.
void ReplayMan::PostCameraEvent() {
    Expect(HoldsSteps());
    if (view && !replayLoaded) EndView();
}

void ReplayMan::EndView() {
    if (std::exchange(view->ending, true)) return;
    clock.Reset(clock.time, ReplayClock::stand);
    view->fadeTimer = letterboxFade.IsShowing() ? fadeInTime : 0;
    if (view->fadeTimer > 0) FadeScreenIn(fadeInTime);
    if (!options->monitorMode) PostSetCamera(view->camera);
}

void ReplayMan::FinishViewEnd() {
    if (!view->ending || view->fadeTimer > 0) return;
    viewActive = false;
    if (view->haltsSession) game->SetPaused(false);
    SetShown(view->hidden, false);
    for (VehicleSlot& slot : dynMan->slots) {
        const std::lock_guard lock(slot.vehicle->frameStateLock);
        slot.wiperState = view->wiperStates[size_t(slot.index)];
    }
    view.reset();
    TRACE(1, "The replay view has ended");
}

void ReplayMan::StopReplayViewNow() {
    viewRequested = false;
    if (!view) return;
    EndView();
    view->fadeTimer = 0;
    FinishViewEnd();
}
