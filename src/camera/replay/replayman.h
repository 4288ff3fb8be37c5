// Records sessions and saves them at their end, as the profile asks, and shows recordings in the replay view:
// a loaded file, or as an instant replay the live session's own, which goes on underneath. Main thread,
// except where said.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "camera/replay/replayclock.h"
#include "foundation/engineerror.h"

struct CheckPointInfo;
class CheckPointLists;
struct GameEvent;
class ReplayRecorder;
class ReplayRecording;
struct ReplayView;

class ReplayMan : public GameComponent {
  public:
    ReplayMan();
    ~ReplayMan() override;

    static constexpr int32_t recording = 1, playback = 2;  // values of `state`
    // `recording`, `playback`, or 0 for neither. To have a file played, set `playback` and `playbackFile`
    // before `Game::Init`. Within a step the state is also `playback` while the events of an instant replay
    // happen again.
    std::atomic<int32_t> state{0};
    bool IsPlayingBack() const { return state == playback; }
    std::string playbackFile;
    std::atomic<bool> replayLoaded{false};
    std::string loadFault;               // why the file could not be played
    std::string lastSavedName;           // full path
    std::atomic<bool> suspended{false};  // the rest of the session is simulated unseen: nothing is recorded

    // --- life -------------------------------------------------------------------------------------
    void Enter();
    void Setup();
    void LoadForPlayback();         // called from `Game::Init`
    void SaveSessionReplay();       // saves nothing: begins the recording anew; also within a step
    void DropAttempt();             // called when a race begins anew; a race that was not over gets no replay
    void CloseSession(bool force);  // with `force` the replay is saved whatever kind of session it is
    void Post();
    void Exit();
    [[nodiscard]] static bool IsValidReplayFile(std::string_view name);
    void ShowInstantReplayHint();  // shown once for each track that is loaded

    // --- simulation thread ------------------------------------------------------------------------
    void StepA();  // called from `Game::StepA` before it processes its events
    void StepB();  // called from `Game::StepB` before it processes its events
    // Called from `Game::StepB` after its events; true: the replay view is on: the caller poses all slots.
    bool Update();
    void PoseSlot(int32_t slot);
    void RestoreLive();
    void SetPlaybackMode(int32_t mode) { clock.SetPlaybackMode(mode); }
    void SetPosition(float fraction) { clock.SetPosition(fraction); }  // 0 to 1 of the recording

    // --- the replay view; any thread --------------------------------------------------------------
    std::atomic<bool> viewActive{false};
    std::atomic<bool> viewRequested{false};  // an instant replay begins with the next step
    void PostCameraEvent();                  // ends an instant replay; called under the step lock
    bool IsInstantReplay() const { return viewActive && !replayLoaded; }
    bool ShowsThePast() const;  // true while an earlier time of the live session is shown
    double GetTargetTime() const { return shownTime; }  // s
    double GetEndTime() const { return clock.end; }     // s
    double GetReplayTimeStep() const;                   // s, of the last step
    bool IsStopped() const { return clock.mode == PlaybackMode::stop; }
    bool IsPlaying() const { return clock.mode >= PlaybackMode::stop; }
    float GetPositionFraction() const { return clock.GetPositionFraction(); }

    void AddCheckPoint(const GameEvent& event);                          // any thread
    [[nodiscard]] CheckPointInfo GetCheckPointInfo(int32_t slot) const;  // at the time that is shown
    void DrawBanner() const;                                             // called in every frame

  private:
    std::string TempFileName() const;
    void OpenRecording();
    void CloseRecording();
    void GiveUpRecording();
    bool IsRecording() const { return recorder && !suspended; }
    void SaveHotLap();
    void SaveNumbered();

    std::string LoadReplay();
    std::string ApplyToSession();
    void SyncSlotsToReplay();

    void RequestReplayView();
    void StartReplayView(double time, bool pause);
    void AdvanceView();
    void EndView();
    void FinishViewEnd();
    void StopReplayViewNow();

    std::unique_ptr<ReplayRecording> current;  // the recording that grows or was loaded
    std::unique_ptr<ReplayRecorder> recorder;
    std::unique_ptr<ReplayView> view;
    std::unique_ptr<CheckPointLists> checkPoints;
    ReplayClock clock;
    std::atomic<double> shownTime{0};  // s of the session; the present while the view fades in or out
    std::string targetStem;            // the path of the file to be, without number and extension
    bool hintShown = false;
    bool syncPending = false;
};

inline ReplayMan* replayMan = nullptr;
