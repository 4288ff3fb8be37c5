// The replay component's life, and the notices to the player.
#include "camera/replay/replayman.h"

#include <ctime>

#include "camera/replay/checkpoints.h"
#include "camera/replay/recorder.h"
#include "camera/replay/replayview.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "input/controls.h"
#include "input/hwinput.h"
#include "input/scancodes.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"

namespace {

constexpr int noticeLevel = 3;  // in the message centre

// Deletes working files that a crashed program has left behind. Files of the last two days may belong to
// another program that is running.
void RemoveStaleFiles(Folder folder, std::string_view pattern) {
    constexpr int64_t twoDays = 172800;  // s
    DirectoryScan scan;
    scan.Scan(pattern, MakePath(folder), {.archives = false});
    for (const std::string& path : scan) {
        const int64_t changed = platform::GetFileTimes(path).modification;
        if (changed >= 0 && std::abs(changed - std::time(nullptr)) > twoDays) DeleteFileForced(path);
    }
}

}  // namespace

void ReportReplayFault(std::string_view text, const std::string& path) {
    TRACE(1, "%s %s", std::string(text).c_str(), path.c_str());
    PostAddMessageEvent(TranslateText(text) + " " + path);
}

ReplayMan::ReplayMan() : checkPoints(std::make_unique<CheckPointLists>()) {}
ReplayMan::~ReplayMan() = default;

// --- life -----------------------------------------------------------------------------------------

void ReplayMan::Enter() {
    TRACE(2, "Entered ReplayMan::Enter()");
    RemoveStaleFiles(Folder::replays, "_vcr*.tmp");
}

void ReplayMan::Setup() {
    TRACE(2, "Entered ReplayMan::Setup()");
    state = 0;
    // The field and the game mode of a replay are not kept for the session after it.
    if (replayLoaded.exchange(false)) dynMan->keepCurrentField = false;
    if (game->GameMode() == replayMode) playerFile->SetGameMode(grandPrixMode);
}

void ReplayMan::Post() {
    TRACE(2, "Entered ReplayMan::Post()");
    CloseSession(true);
    checkPoints->Clear();
    hintShown = false;
}

void ReplayMan::Exit() {
    TRACE(2, "Entered ReplayMan::Exit()");
    CloseRecording();
}

void ReplayMan::ShowInstantReplayHint() {
    if (std::exchange(hintShown, true) || state != recording || IsNetworkGame()) return;
    if (!IsControlAssigned(CC_InstantReplay)) return;
    AddMessageCenterMessage(
        TranslateText("Instant Replay:") + " " + TranslateText(GetControlDescription(CC_InstantReplay)),
        noticeLevel);
}

// --- recording ------------------------------------------------------------------------------------

void ReplayMan::StepA() {
    Expect(HoldsSteps());
    if (IsRecording()) recorder->RecordQueue(eventQueues->stepA, float(game->GetSimTime()));
}

void ReplayMan::StepB() {
    Expect(HoldsSteps());
    if (recorder && current->HasFailed()) GiveUpRecording();
    if (IsRecording() && !game->IsPaused()) {
        recorder->SampleVehicles(game->GetSimTime());
        recorder->RecordQueue(eventQueues->stepB, float(game->GetSimTime()));
    }

    const bool pressed = recorder && IsControlActive(CC_InstantReplay);
    if (view) {
        // At the monitor Escape leads from page to page, and the replay goes on.
        const bool escaped =
            !options->monitorMode && (IsKeyTriggered(ScanCode::escape) || IsControlActive(CC_AlternateEsc));
        if (pressed || escaped) PostCameraEvent();
        FinishViewEnd();
    } else {
        if (pressed && options->RealtimeExitRequest != RealtimeExit::menuOpen) viewRequested = true;
        RequestReplayView();
    }
}

void ReplayMan::AddCheckPoint(const GameEvent& event) { checkPoints->Add(event); }

CheckPointInfo ReplayMan::GetCheckPointInfo(int32_t slot) const {
    return checkPoints->GetInfo(slot,
                                float(viewActive || replayLoaded ? GetTargetTime() : game->GetSimTime()));
}
