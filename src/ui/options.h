// The game's component for the menus: it runs them before a session and over a loaded one, and decides in
// each frame of a session how the game goes on.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "foundation/engineerror.h"
#include "ui/sessionflow.h"

class BatchRun;
class ExitMenu;

class Options : public GameComponent {
  public:
    Options();
    ~Options() override;

    void ParseCommandLine(std::string_view text);
    [[nodiscard]] int Setup();  // runs the menus; nonzero ends the program
    // Runs a frame of the menus; gives the present state, or `Restart` or `Post` to go there.
    [[nodiscard]] int32_t NextState();
    void Init();
    void Restart();
    void Post();
    void Exit();

    // The two halves of Setup, for callers that run the menus frame by frame until a frame gives a result.
    void BeginMenus();
    [[nodiscard]] std::optional<int> RunMenuFrame();

    // --- from the command line ---
    bool skipOptions = false;  // goes straight on to driving; the program ends after that
    bool delayRender = false;  // with `skipOptions`: presents no frame before the player's car is there
    bool altScript = false;    // reads the development version of the menu script
    bool uiReset = false;      // "+uireset" was given, which has no effect
    bool autoEscape = false;   // a spectator's program ends when the drivers whom he follows have left
    enum AutoTest { noAutoTest, plainAutoTest, highDetailAutoTest } autoTest = noAutoTest;
    float leaveDelay = -1;  // s until the monitor is left by itself; negative: never
    enum class QuickStart { none, testDay, quickRace, grandPrix } quickStart = QuickStart::none;
    void ApplyQuickStart() const;  // changes the profile
    bool firstStart = true;  // true until the start actions of the command line, which run once, are done

    // --- between driving and the menus ---
    std::atomic<int32_t> RealtimeExitRequest{0};  // see `RealtimeExit`
    bool monitorMode = false;                     // the menus show over the loaded session
    void SetMonitorFlag(bool on);
    // The player wants to drive, and an event for that has been sent. The monitor stays up until the event is
    // handled.
    std::atomic<bool> drivingRequested{false};
    bool IsSkippingMonitor() const;     // the monitor will be left at once, and is not shown
    int32_t requestedSession = -1;      // the session that the next Restart goes to; -1 for none
    bool startSession = false;          // the menus are to end and the session to begin
    bool inputReinitRequested = false;  // the devices are opened anew on the way to driving
    std::optional<float> leaveTimer;    // s until driving ends by itself
    void ArmLeaveTimer(float seconds);  // does nothing while the timer runs
    const std::unique_ptr<ExitMenu> exitMenu;

    // --- ends; any thread ---
    // The user or the host wants the program to end: the session ends, and so does the next Setup.
    std::atomic<bool> endProgram{false};
    bool endAtOnce = false;  // the user has insisted: unsaved work of an editor no longer delays the end
    std::atomic<bool> endSessionRequested{false};  // the session ends, and the menus follow
    // The host has gone on to another event, which is loaded without menus and with the same field.
    std::atomic<bool> networkSessionEnded{false};
    bool menusFailed = false;  // there are no menus to show: the program ends with an error

    std::string uiPackagePath;  // the installed package from which the menus come

  private:
    int SetupWithoutMenus();
    int SetupBatch();
    [[nodiscard]] bool ReloadMenus();
    void SelectUIPackage();
    std::optional<int32_t> RunMonitorFrame();
    void RunLeaveTimer();
    void CheckAutoEscape();
    void LeaveDriving();

    std::unique_ptr<BatchRun> batch;  // null without "+batch"
    int32_t menuFrame = 0;            // frames since the menus were entered
    bool autoEscapeSeen = false;
};

inline Options* options = nullptr;

// The devices are opened anew on the way to driving; nothing happens without a loaded session.
void RequestInputReinit(bool on);
void NotifyNetworkSessionEnded();  // any thread
void DrawMenus();                  // called in monitor mode, instead of drawing the scene
void DrawExitMenu();               // called while driving, after the scene has been drawn

// --- chat; any thread ---
void SendChatMessage(std::string_view text);    // shows a line here, and notes it in the results
void AddChatOutputLine(std::string_view text);  // passes the line to the chat lists and to the AI drivers
