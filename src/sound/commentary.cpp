#include "sound/commentary.h"

#include <mutex>

#include "foundation/folderregistry.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "sound/samplefiles.h"
#include "sound/speech/commentaryqueue.h"
#include "world/vidman.h"

namespace {

// The simulation thread asks for phrases and the main thread speaks them, so the lock guards the script, the
// queue and the clock.
std::mutex commentaryLock;
CommentaryScript script;
CommentaryQueue queue;
float frameClock = 0;  // s of simulation time, as the present frame shows it

StreamPointer stream;  // main thread; none without sound

void ReadScriptOfSeries() {
    const std::string common = MakePath(Folder::commentary);
    std::string series(contentSettings.root.GetValue("CommentarySeries").value_or(common));
    if (!series.ends_with('\\')) series += '\\';
    const std::string chosen = commentaryFile, plain = "Commentary.ini", usual = usualCommentaryFile;
    for (const std::string& file :
         {series + chosen, series + plain, common + chosen, common + plain, series + usual, common + usual}) {
        if (!script.ReadCommentaryScript(file)) continue;
        TRACE(2, "Read commentary file successfully: \"%s\"", file.c_str());
        return;
    }
    TRACE(2, "Failed to find suitable commentary file");
}

}  // namespace

void InitCommentary() {
    EndCommentary();
    const std::lock_guard lock(commentaryLock);
    if (soundSystem) stream = soundSystem->CreateStream();
    if (stream) stream->SetVolume(playerFile->spotterVolume);
    ReadScriptOfSeries();
}

void RestartCommentary() {
    if (stream) stream->Close();  // what is being said belongs to the session before
    const std::lock_guard lock(commentaryLock);
    for (CommentaryEvent& event : script.events) event.lastPlayed = CommentaryEvent::never;
    queue.Clear();
    frameClock = 0;
}

void UpdateCommentary() {
    const bool speaking = stream && stream->IsActive();
    std::unique_lock lock(commentaryLock);
    frameClock = float(vidMan->graphicsTime);
    if (!stream || game->IsPaused()) return;
    if (speaking) return queue.NoteSpeech(frameClock);
    const std::optional<CommentaryRequest> request = queue.TakeNext(frameClock);
    if (!request) return;
    const auto phrases = script.EvaluateCommentaryEvent(*request->event, request->inputs);
    lock.unlock();  // no simulation step waits while the files are read
    stream->Open(phrases, true);
}

void EndCommentary() {
    const std::lock_guard lock(commentaryLock);
    stream.reset();
    queue.Clear();
    script.Clear();
}

void SetCommentaryVolume(float volume) {
    if (stream) stream->SetVolume(volume);
}

void TriggerCommentaryEvent(std::string_view name, bool force, double input1, double input2, double input3) {
    const auto time = float(game->GetSimTime());
    const std::lock_guard lock(commentaryLock);
    if (CommentaryEvent* event = script.FindCommentaryEvent(name))
        queue.QueueCommentaryEvent({event, {input1, input2, input3}, time}, force, frameClock);
    else
        ReportSoundFault(FormatText("Could not find commentary event \"%s\"", std::string(name).c_str()));
}

void TriggerLaptimeCommentary(const VehicleSlot& slot) {
    constexpr int32_t outsideRaces = 1, always = 2;
    const int32_t when = playerFile->spotterLaptimes;
    const VehicleScoring& scoring = *slot.scoring;
    if (!slot.IsPlayer() || !(when == always || (when == outsideRaces && !game->IsRaceSession()))) return;
    if (steward->caution.state != YellowState::none || scoring.finishStatus == finishedVehicle) return;
    if (const float time = scoring.GetLapTime(scoring.laps - 1); time > 0)
        TriggerCommentaryEvent("PlayerLaptime", false, time);
}

std::optional<float> GetLastPlayTime(std::string_view name) {
    const std::lock_guard lock(commentaryLock);
    const CommentaryEvent* event = script.FindCommentaryEvent(name);
    return event ? std::optional(event->lastPlayed) : std::nullopt;
}

void RaiseLastPlayTime(std::string_view name, float time) {
    const std::lock_guard lock(commentaryLock);
    if (CommentaryEvent* event = script.FindCommentaryEvent(name))
        event->lastPlayed = std::max(event->lastPlayed, time);
}
