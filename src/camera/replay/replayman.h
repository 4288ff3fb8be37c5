// Records sessions and plays them back.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/engineerror.h"

struct GameEvent;

class ReplayMan : public GameComponent {
  public:
    void Enter();
    void Setup();
    void LoadForPlayback();       // the Init step
    void SaveSessionReplay();     // the Restart step: begins the session's recording
    void StepA();                 // simulation thread, before the queue of step A is processed
    void StepB();                 // simulation thread, before the queue of step B is processed
    bool Update();                // simulation thread, last; true while the replay view is active
    void PoseSlot(int32_t slot);  // a slot as the replay shows it
    void RestoreLive();
    void CloseSession(bool force);  // force: also without anything worth keeping
    [[nodiscard]] bool IsValidReplayFile(std::string_view name);
    std::string playbackFile;          // that the next session plays back
    double GetReplayTimeStep() const;  // s, of this frame
    double GetTargetTime() const;      // s, the time that the replay view shows
    void AddCheckPoint(const GameEvent& event);
    void SetPlaybackMode(int32_t command);
    [[nodiscard]] bool IsPlayingBackwards() const;
    [[nodiscard]] bool IsStopped() const;
    void SetPosition(float fraction);  // 0 to 1 of the recording
    float GetPositionFraction() const;
    void DrawBanner() const;
    void Post();
    void Exit();
    static constexpr int32_t recording = 1, playback = 2;  // states
    std::atomic<int32_t> state{0};                         // 0 nothing, 1 recording, 2 replay playback
    std::atomic<bool> viewActive{false};                   // the replay view: the live session goes on unseen
};

inline ReplayMan* replayMan = nullptr;
