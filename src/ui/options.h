// The menus, and what they decide about a running session.
#pragma once

#include <atomic>
#include <cstdint>
#include <string_view>

#include "foundation/engineerror.h"

class Options : public GameComponent {
  public:
    void ParseCommandLine(std::string_view text);
    [[nodiscard]] int Setup();          // runs the menus; nonzero ends the program
    [[nodiscard]] int32_t NextState();  // once a frame of Run: the current state, 4 or 6
    void Init();
    void Restart();
    void Post();
    void Exit();
    std::atomic<int32_t> RealtimeExitRequest{0};  // see `RealtimeExit`
    bool monitorMode = false;                     // the menus show over the loaded session
    int32_t requestedSession = -1;                // that the next Restart goes to
    bool startSession = false;                    // the menus end and the session begins
    bool skipOptions = false;                     // "+skipoptions": straight on to driving
    bool delayRender = false;                     // "+delayrender"
    // The user or the host wants the program to end: the session ends, and so does the next Setup.
    std::atomic<bool> endProgram{false};
};

inline Options* options = nullptr;

void ApplyRequestedSession();
// Goes on to the next session that the race settings enable; true when there was a disabled one to skip.
[[nodiscard]] bool SkipDisabledSessions();
void GoToOptions(bool abandon);  // from driving to the menus; the session may be given up
void GoToRealtime();             // back to driving
void DrawMenus();                // in monitor mode, in place of the scene
void AddChatOutputLine(std::string_view text);
