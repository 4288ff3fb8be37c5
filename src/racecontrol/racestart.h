// A race up to its green flag: the wait, the open pits, the grid walk, the formation lap and the countdown.
// Every instance advances the phases by the clock; the authority also decides when a wait is over.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>

#include "camera/presentation/cinematicplayer.h"

class RaceStart {
  public:
    void Restart();
    void BeginRace();           // chooses the first phase
    void Advance();             // every step
    void Decide();              // every step, on the authority alone
    void UpdatePresentation();  // main thread, every frame
    void ForgetSkipKey() { skipKey = false; }

  private:
    bool skipKey = false;           // the player has asked to skip the phase
    float standingStill = 0;        // s for which everybody who is not in his grid place has stood still
    float gridWait = 0;             // s for which the pole sitter has waited in his place
    int32_t lowestCountdown = 999;  // the fewest lights left for which a sound has been played

    CinematicPlayer presentation;                  // main thread
    std::atomic<bool> presentationRunning{false};  // main and simulation thread
    std::atomic<bool> presentationDone{false};

    std::string clockText;  // the countdown that stands in the message centre
    int32_t clockSeconds = -1;
    int32_t remindedAt = -1;  // whole s; when `Remind` last showed a line

    void AdvanceWait();
    void AdvancePitsOpen();
    void AdvanceFormationLap();
    void AdvanceSkip();
    void AdvanceCountdown();
    void LeaveGrid();
    void GiveGreenLight();
    void GiveGreenFlag();
    void Sound(int32_t lightsLeft);

    void DecideGridWalk();
    void DecideFormationLap();
    void PostStart();
    void PostCountDown();
    bool CanStartFromGrid();
    bool TakeSkipKey();

    void EndPresentation();
    void ShowClock(std::string_view prefix, float secondsLeft);
    void RemoveClock();
    void Remind(std::string_view text);
};
