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
    [[nodiscard]] int Setup();          // runs the menus; nonzero ends the program
    [[nodiscard]] int32_t NextState();  // runs a frame of the menus: the state to go on in, this one, 4 or 6
    void Init();
    void Restart();
    void Post();
    void Exit();

    // What Setup is made of when it runs the menus: frames, until one has its result.
    void BeginMenus();
    [[nodiscard]] std::optional<int> RunMenuFrame();

    // --- from the command line ---
    bool skipOptions = false;  // straight on to driving, and out of the program from there
    bool delayRender = false;  // "+delayrender"
    bool altScript = false;    // "+altosc"
    bool uiReset = false;      // "+uireset"
    bool autoEscape = false;   // a spectator leaves with those whom he follows
    enum AutoTest { noAutoTest, plainAutoTest, highDetailAutoTest } autoTest = noAutoTest;
    float leaveDelay = -1;  // s until the monitor is left by itself; negative: never
    enum class QuickStart { none, testDay, quickRace, grandPrix } quickStart = QuickStart::none;
    void ApplyQuickStart() const;  // to the profile
    bool firstStart = true;        // what the command line asks for once has not been done yet

    // --- between driving and the menus ---
    std::atomic<int32_t> RealtimeExitRequest{0};  // see `RealtimeExit`
    bool monitorMode = false;                     // the menus show over the loaded session
    void SetMonitorFlag(bool on);
    std::atomic<bool> drivingRequested{false};  // the monitor stays up until the dispatcher has the event
    bool IsSkippingMonitor() const;             // it is expected to be gone at once, and is not shown
    int32_t requestedSession = -1;              // that the next Restart goes to
    bool startSession = false;                  // the menus end and the session begins
    bool inputReinitRequested = false;          // the devices are opened anew on the way to driving
    std::optional<float> leaveTimer;            // s until driving ends by itself
    void ArmLeaveTimer(float seconds);          // unless it runs
    const std::unique_ptr<ExitMenu> exitMenu;

    // --- ends; any thread ---
    // The user or the host wants the program to end: the session ends, and so does the next Setup.
    std::atomic<bool> endProgram{false};
    bool endAtOnce = false;  // he has insisted: unsaved work of an editor no longer holds it up
    std::atomic<bool> endSessionRequested{false};  // back to the menus
    // The host has gone on to another event, which is loaded without menus and with the same field.
    std::atomic<bool> networkSessionEnded{false};
    bool menusFailed = false;  // there are none to show: the program ends with an error

    std::string uiPackagePath;  // of the installed package that has the menus

  private:
    int SetupWithoutMenus();
    int SetupBatch();
    [[nodiscard]] bool ReloadMenus();
    void SelectUIPackage();
    std::optional<int32_t> RunMonitorFrame();
    void RunLeaveTimer();
    void CheckAutoEscape();
    void LeaveDriving();

    std::unique_ptr<BatchRun> batch;  // with "+batch"
    int32_t menuFrame = 0;            // since the menus were entered
    bool autoEscapeSeen = false;
};

inline Options* options = nullptr;

void RequestInputReinit(bool on);  // only a loaded session has devices to open anew
void NotifyNetworkSessionEnded();  // any thread
void DrawMenus();                  // in monitor mode, in place of the scene
void DrawExitMenu();               // over the scene, while driving

// --- chat; any thread ---
void SendChatMessage(std::string_view text);    // shows a line here, and notes it in the results
void AddChatOutputLine(std::string_view text);  // to the chat lists, and to the AI drivers
