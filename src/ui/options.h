// The menus, and what they decide about a running session.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string_view>

#include "foundation/engineerror.h"
#include "ui/sessionflow.h"

class Options : public GameComponent {
  public:
    void ParseCommandLine(std::string_view text);
    [[nodiscard]] int Setup();          // runs the menus; nonzero ends the program
    [[nodiscard]] int32_t NextState();  // once a frame of Run: the current state, 4 or 6
    void Init();
    void Restart();
    void Post();
    void Exit();

    // --- from the command line ---
    bool skipOptions = true;   // straight on to driving, and out of the program from there
    bool delayRender = false;  // "+delayrender"
    enum class QuickStart { none, testDay, quickRace, grandPrix } quickStart = QuickStart::none;

    // --- between driving and the menus ---
    std::atomic<int32_t> RealtimeExitRequest{0};  // see `RealtimeExit`
    bool monitorMode = false;                     // the menus show over the loaded session
    int32_t requestedSession = -1;                // that the next Restart goes to
    bool startSession = false;                    // the menus end and the session begins
    bool inputReinitRequested = false;            // the devices are opened anew on the way to driving
    // The user or the host wants the program to end: the session ends, and so does the next Setup.
    std::atomic<bool> endProgram{false};
    std::atomic<bool> endSessionRequested{false};  // back to the menus
    // The host has gone on to another event, which is loaded without menus and with the same field.
    std::atomic<bool> networkSessionEnded{false};
    bool firstStart = true;           // what the command line asks for once has not been done yet
    std::optional<float> leaveTimer;  // s until driving ends by itself

  private:
    void ApplyQuickStart() const;
    void RunLeaveTimer();
};

inline Options* options = nullptr;

void NotifyNetworkSessionEnded();  // any thread
void DrawMenus();                  // in monitor mode, in place of the scene
void DrawExitMenu();               // over the scene, while driving
void SendChatMessage(std::string_view text);
void AddChatOutputLine(std::string_view text);
