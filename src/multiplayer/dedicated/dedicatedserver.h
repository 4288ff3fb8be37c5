// The program as a server without a player. It steps the game itself, on the main thread, where its pages'
// logic runs too; it goes from session to session and from event to event as its operator, its players' votes
// or the clock say.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "multiplayer/dedicated/serverconfig.h"
#include "multiplayer/dedicated/sessionend.h"
#include "multiplayer/dedicated/votestate.h"

class ServerFrontEnd;

class DedicatedServer {
  public:
    enum Mode { interactive, oneClick, noWindow };
    enum State {
        notStarted = 0,
        starting,
        restartingSession,
        restartingWarmup,
        restartingWeekend,
        loadingEvent,
        advancing,
        advancingToRace,
        running,
        ending = 11,
    };

    DedicatedServer();
    ~DedicatedServer();

    ServerConfig config;
    Administrators admins;
    DedicatedVoteState votes{admins, config};
    std::unique_ptr<ServerFrontEnd> frontEnd;  // from `SetMode` to the server's end

    // --- life ---
    void SetMode(int newMode);
    [[nodiscard]] bool Run();  // to the server's end; false when a failure has ended it
    // The parts of `Run`.
    void Start();
    [[nodiscard]] bool Tick();  // false when the server has ended
    void RequestExit();
    State GetState() const { return state; }
    bool HasStarted() const { return state != notStarted; }
    void ReadConfig();
    [[nodiscard]] bool IsAdministrator(int node) const { return admins.IsAdmin(node); }
    void ForgetNode(int node);  // called when the node has left: its rights end

    // --- time ---
    struct Clock {
        double seconds = 0;
        int64_t tickCount = 0;
    };
    Clock GetClock() const;  // any thread
    double GetUptime() const { return GetClock().seconds - startTime; }
    [[nodiscard]] static int64_t CountSkippedTicks(double lateness);  // s

    // --- commands and chat ---
    void PostCommand(DedicatedCommand command) { commands.push_back(std::move(command)); }
    // A client's line; false when it is no command of the server's.
    [[nodiscard]] bool HandleChatCommand(std::string_view text, std::string_view sender, int node);
    void TypeChat(std::string_view text);  // the operator's line
    void AddChatLine(std::string_view text);

  private:
    void WaitForTick();
    void StartHosting();
    void ApplyEventOptions();
    void ChangeSession();
    [[nodiscard]] bool PrepareEvent();
    void AdvanceAndRestart(bool straightToRace);
    void StepSession();
    void End();
    void Fail(const char* reason);

    void ProcessCommands();
    void Execute(const DedicatedCommand& command);
    void QueueAdminCommand(std::string_view text);
    void QueueUnthrottle(int node, std::string_view rest);

    Mode mode = interactive;
    State state = notStarted;
    bool exitRequested = false, eventLoaded = false, failed = false;
    std::vector<DedicatedCommand> commands;
    std::vector<std::string> typedLines;
    std::string requestedEvent;
    SessionEndWatch sessionEnd;

    std::atomic<double> clockOrigin{0};  // s of the performance clock
    std::atomic<int64_t> tickCount{0};
    int64_t lastVoteTick = 0;
    double startTime = 0;  // s on `GetClock` at which hosting began
};

inline DedicatedServer* dedicatedServer = nullptr;
