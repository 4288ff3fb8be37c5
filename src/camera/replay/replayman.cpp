// The replay component's life, and the files that recordings end in.
#include "camera/replay/replayman.h"

#include <charconv>
#include <ctime>

#include "camera/replay/checkpoints.h"
#include "camera/replay/recorder.h"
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
#include "hud/onscreen.h"
#include "input/controls.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

constexpr int noticeLevel = 3;  // in the message centre
const std::string extension = ".Vcr";

bool IsRecordingWanted() { return playerFile->recordReplays || playerFile->recordHotlaps; }

// Left behind by a program that crashed; a younger one may be another instance's.
void RemoveStaleFiles(Folder folder, std::string_view pattern) {
    constexpr int64_t twoDays = 172800;  // s
    DirectoryScan scan;
    scan.Scan(pattern, MakePath(folder), {.archives = false});
    for (const std::string& path : scan) {
        const int64_t changed = platform::GetFileTimes(path).modification;
        if (changed >= 0 && std::abs(changed - std::time(nullptr)) > twoDays) DeleteFileForced(path);
    }
}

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

// The files "STEM 12.Vcr" by their numbers.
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

void ReportFault(std::string_view text, const std::string& path) {
    TRACE(1, "%s %s", std::string(text).c_str(), path.c_str());
    PostAddMessageEvent(TranslateText(text) + " " + path);
}

bool Save(ReplayRecording& recording, const std::string& path, float from, float to) {
    const ReplayRecording::Saved saved = recording.Save(path, from, to, playerFile->compressReplay);
    if (saved == ReplayRecording::Saved::failed) ReportFault("The replay cannot be saved:", path);
    if (saved == ReplayRecording::Saved::yes) TRACE(1, "Replay saved: %s", path.c_str());
    return saved == ReplayRecording::Saved::yes;
}

}  // namespace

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
    // A replay's field and settings were for it alone.
    if (replayLoaded.exchange(false)) dynMan->keepCurrentField = false;
    if (game->GameMode() == replayMode) playerFile->SetGameMode(grandPrixMode);
}

void ReplayMan::LoadForPlayback() {
    TRACE(2, "Entered ReplayMan::Init()");
    replayLoaded = false;
    CloseRecording();
    if (state != playback) {
        state = IsRecordingWanted() && !autoMode->IsQuickRaceOrReplay() ? recording : 0;
        return;
    }
    loadFault = LoadReplay();
    if (loadFault.empty()) {
        replayLoaded = viewRequested = true;
        game->SetPaused(true);
        return;
    }
    ReportFault("The replay cannot be played:", playbackFile + ": " + loadFault);
    CloseRecording();
    state = 0;
    dynMan->keepCurrentField = false;
    if (game->GameMode() == replayMode) playerFile->SetGameMode(grandPrixMode);
}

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
        state = IsRecordingWanted() ? recording : 0;
    CloseRecording();
    if (state == recording) OpenRecording();
}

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
    ReportFault("The recording has ended: no room in", MakePath(Folder::replays));
    StopReplayViewNow();
    recorder.reset();
    state = 0;
    game->RunOnMainThread([this] {
        if (current && current->HasFailed() && !recorder) current.reset();  // gives the room back
    });
}

void ReplayMan::StepA() {
    if (IsRecording()) recorder->RecordQueue(eventQueues->stepA, float(game->GetSimTime()));
}

void ReplayMan::AddCheckPoint(const GameEvent& event) { checkPoints->Add(event); }

CheckPointInfo ReplayMan::GetCheckPointInfo(int32_t slot) const {
    return checkPoints->GetInfo(slot,
                                float(viewActive || replayLoaded ? GetTargetTime() : game->GetSimTime()));
}

// --- files ----------------------------------------------------------------------------------------

bool ReplayMan::IsValidReplayFile(std::string_view name) {
    SmartFile file;
    return file.OpenRead(name) && ReplayHeader::ReadTagAndVersion(file);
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

// The oldest of the track's replays goes only once the new one is there.
void ReplayMan::SaveNumbered() {
    const auto older = ListNumberedReplays(targetStem);
    const std::string path =
        targetStem + " " + std::to_string(older.empty() ? 1 : older.rbegin()->first + 1) + extension;
    if (!Save(*current, path, current->GetStart(), current->GetEnd())) return;
    lastSavedName = path;
    if (std::ssize(older) >= playerFile->numberTrackReplays) DeleteFileForced(older.begin()->second);
}
