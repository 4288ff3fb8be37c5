// Records every session, saves it when it ends, and shows recordings in the replay view: a loaded file, or as
// an instant replay the live session's own, which goes on underneath. Main thread, except where said.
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

    static constexpr int32_t recording = 1, playback = 2;  // states
    // 0 nothing. Whoever sets `playback` and `playbackFile` before Init has that file played. Within a step
    // an instant replay counts as playback too, while its events happen again.
    std::atomic<int32_t> state{0};
    bool IsPlayingBack() const { return state == playback; }
    std::string playbackFile;
    std::atomic<bool> replayLoaded{false};
    std::string loadFault;               // why the file could not be played
    std::string lastSavedName;           // full path
    std::atomic<bool> suspended{false};  // the rest of the session is only computed: nothing is recorded

    // --- life -------------------------------------------------------------------------------------
    void Enter();
    void Setup();
    void LoadForPlayback();         // the Init step
    void SaveSessionReplay();       // begins the session's recording: the Restart step
    void DropAttempt();             // a race begins anew: unless it is over, no replay of it is saved
    void CloseSession(bool force);  // force: saved whatever kind of session it is
    void Post();
    void Exit();
    [[nodiscard]] static bool IsValidReplayFile(std::string_view name);
    void ShowInstantReplayHint();  // once a session

    // --- simulation thread ------------------------------------------------------------------------
    void StepA();   // before the queue of step A is processed
    void StepB();   // before the queue of step B is processed
    bool Update();  // last; true while the replay view is active: then every vehicle is posed
    void PoseSlot(int32_t slot);
    void RestoreLive();
    void SetPlaybackMode(int32_t mode) { clock.SetPlaybackMode(mode); }
    void SetPosition(float fraction) { clock.SetPosition(fraction); }  // 0 to 1 of the recording

    // --- the replay view; any thread --------------------------------------------------------------
    std::atomic<bool> viewActive{false};
    std::atomic<bool> viewRequested{false};  // an instant replay begins with the next step
    void PostCameraEvent();                  // ends an instant replay; under the step lock
    bool IsInstantReplay() const { return viewActive && !replayLoaded; }
    bool ShowsThePast() const;                          // of the live session
    double GetTargetTime() const { return shownTime; }  // s
    double GetEndTime() const { return clock.end; }     // s
    double GetReplayTimeStep() const;                   // s, of the last step
    bool IsStopped() const { return clock.mode == PlaybackMode::stop; }
    bool IsPlaying() const { return clock.mode >= PlaybackMode::stop; }
    float GetPositionFraction() const { return clock.GetPositionFraction(); }

    void AddCheckPoint(const GameEvent& event);                          // any thread
    [[nodiscard]] CheckPointInfo GetCheckPointInfo(int32_t slot) const;  // at the time that is shown
    void DrawBanner() const;                                             // every frame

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

    std::unique_ptr<ReplayRecording> current;  // that is being made or has been loaded
    std::unique_ptr<ReplayRecorder> recorder;
    std::unique_ptr<ReplayView> view;
    std::unique_ptr<CheckPointLists> checkPoints;
    ReplayClock clock;
    std::atomic<double> shownTime{0};  // s: the clock's, or the present while the view fades
    std::string targetStem;            // the path of the file to be, without number and extension
    bool hintShown = false;
    bool syncPending = false;
};

inline ReplayMan* replayMan = nullptr;
