// When a recording is kept, and as which file: the session, or the best lap alone.
#include <charconv>

#include "camera/replay/recorder.h"
#include "camera/replay/replayman.h"
#include "camera/replay/replayview.h"
#include "foundation/directoryscan.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "racecontrol/vehiclescoring.h"

namespace {

const std::string extension = ".Vcr";

// The replays named like "STEM 12.Vcr", by their numbers.
std::map<uint64_t, std::string> ListNumberedReplays(std::string_view stem) {
    const std::string start = std::string(GetPathFileName(stem)) + " ";
    DirectoryScan scan;
    scan.Scan(start + "*" + extension, StripToFolder(stem), {.archives = false});
    std::map<uint64_t, std::string> files;
    for (const std::string& path : scan) {
        const std::string_view digits = StripExtension(GetPathFileName(path)).substr(start.size());
        uint32_t number = 0;
        const auto [end, error] = std::from_chars(digits.begin(), digits.end(), number);
        if (error == std::errc() && end == digits.end()) files.emplace(number, path);
    }
    return files;
}

bool Save(ReplayRecording& recording, const std::string& path, float from, float to) {
    const ReplayRecording::Saved saved = recording.Save(path, from, to, playerFile->compressReplay);
    if (saved == ReplayRecording::Saved::failed) ReportReplayFault("The replay cannot be saved:", path);
    if (saved == ReplayRecording::Saved::yes) TRACE(1, "Replay saved: %s", path.c_str());
    return saved == ReplayRecording::Saved::yes;
}

}  // namespace

void ReplayMan::DropAttempt() {
    const VehicleSlot* const player = dynMan->GetPlayerSlot();
    const bool over = game->GetSessionPhase() == SessionPhase::over ||
                      (player && player->scoring->finishStatus == finishedVehicle);
    const StepLock lock;
    if (!recorder || !game->IsRaceSession() || over) return;
    StopReplayViewNow();
    recorder->Finish();
    if (playerFile->recordHotlaps) SaveHotLap();
    CloseRecording();
}

void ReplayMan::CloseSession(bool force) {
    constexpr double shortest = 5;  // s
    const StepLock lock;
    if (replayLoaded && !force) return;
    StopReplayViewNow();
    const bool worthSaving = (force || playerFile->saveAllReplaySessions || game->IsRaceSession()) &&
                             game->GetStepCounter() * Game::stepLength >= shortest;
    if (recorder) {
        recorder->Finish();
        if (playerFile->recordHotlaps) SaveHotLap();
        const bool restarted = game->GetState() == GameState::Restart;
        if (worthSaving && playerFile->recordReplays && !restarted && current->GetEnd() > current->GetStart())
            SaveNumbered();
    }
    CloseRecording();
    if (worthSaving && state == recording) state = 0;
}

void ReplayMan::SaveHotLap() {
    constexpr float runUp = 3, runOut = 1.5f;  // s
    const VehicleScoring* best = dynMan->GetPlayerSlot() ? dynMan->GetPlayerSlot()->scoring.get() : nullptr;
    // A player who has rejoined a network session keeps his best lap's time, but this recording lacks the
    // lap.
    if (!best || best->bestLap <= 0 || best->bestLapStart < 0) return;
    Save(*current, targetStem + " " + TranslateText("HOT LAP") + extension, best->bestLapStart - runUp,
         best->bestLapStart + best->bestLap + runOut);
}

// Saves the session under the next number. Only then is the track's oldest replay deleted to make room.
void ReplayMan::SaveNumbered() {
    const auto older = ListNumberedReplays(targetStem);
    const std::string path =
        targetStem + " " + std::to_string(older.empty() ? 1 : older.rbegin()->first + 1) + extension;
    if (!Save(*current, path, current->GetStart(), current->GetEnd())) return;
    lastSavedName = path;
    if (std::ssize(older) >= playerFile->numberTrackReplays) DeleteFileForced(older.begin()->second);
}
