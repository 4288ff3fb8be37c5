// How the recording of a session begins and ends.
#include <ctime>

#include "camera/replay/checkpoints.h"
#include "camera/replay/recorder.h"
#include "camera/replay/replayman.h"
#include "camera/replay/replayview.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/automode.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

std::string MakeBaseName() {
    constexpr size_t longest = 127;
    constexpr const char* sessionCodes[] = {" TD", " P1", " P2", " P3", " P4", " Q1", " Q2",
                                            " Q3", " Q4", " WU", " R1", " R2", " R3", " R4"};
    const std::string track = GetTrackName();
    std::string name = TranslateText(track.empty() ? "VCR" : track);
    name = EscapeFileName(name.substr(0, std::min(name.find(','), longest)));
    const auto session = size_t(game->GetSession());
    if (playerFile->saveAllReplaySessions)
        name += session < std::size(sessionCodes) ? sessionCodes[session] : " NA";
    return name;
}

}  // namespace

void ReplayMan::SaveSessionReplay() {
    TRACE(2, "Entered ReplayMan::Restart()");
    const StepLock lock;
    if (state == playback) {
        for (int i = 0; VehicleSlot* slot = dynMan->GetSlot(i); ++i) slot->scoring->SetPlace(i + 1);
        // In a loaded replay only the recording moves the vehicles: no physics, no AI.
        for (VehicleSlot& slot : dynMan->slots)
            if (slot.IsInUse()) slot.vehicle->SetControlMode(replayPlayback);
        return;
    }
    if (game->GameMode() != replayMode && !autoMode->IsQuickRaceOrReplay())
        state = ReplayRecorder::IsWanted() ? recording : 0;
    CloseRecording();
    if (state == recording) OpenRecording();
}

std::string ReplayMan::TempFileName() const {
    MakeDirectoryTree(FolderRegistry::Get().GetReplayFolder());
    if (playerFile->recordToMemory) return "?|vcr.tmp";
    return MakePath(Folder::replays, FormatText("_vcr%u.tmp", uint32_t(game->instanceNumber)));
}

void ReplayMan::OpenRecording() {
    checkPoints->Clear();
    targetStem = FolderRegistry::Get().GetReplayFolder() + MakeBaseName();
    suspended = false;
    current = std::make_unique<ReplayRecording>(TempFileName());
    if (current->HasFailed()) {
        GiveUpRecording();
        return CloseRecording();
    }
    ReplayHeader& header = current->header;
    header.mod = playerFile->gameDescription;
    header.season = playerFile->season;
    header.trackScene = GetPathFileName(playerFile->sceneFile.current);
    header.trackPath = GetPathFileName(playerFile->aiDatabaseFile.current);
    header.focusSlot = uint8_t(dynMan->GetPlayerSlot() ? dynMan->GetPlayerSlot()->index : 0);
    header.session = uint8_t(game->GetSession());
    header.privateQualifying = steward->rules.privateSession;
    header.raceStartingTime = int16_t(playerFile->Current().raceStartingTime);
    recorder = std::make_unique<ReplayRecorder>(*current, playerFile->replayBaseFidelity);
}

void ReplayMan::CloseRecording() {
    StopReplayViewNow();
    recorder.reset();
    current.reset();
    clock.Reset(0, ReplayClock::stand);
    shownTime = 0;
}

// The disk is full: ends the recording; the session goes on.
void ReplayMan::GiveUpRecording() {
    ReportReplayFault("The recording has ended: no room in", MakePath(Folder::replays));
    StopReplayViewNow();
    recorder.reset();
    state = 0;
    game->RunOnMainThread([this] {
        // Deletes the working file, so that the disk has room again.
        if (current && current->HasFailed() && !recorder) current.reset();
    });
}
