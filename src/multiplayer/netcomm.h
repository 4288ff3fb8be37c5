// The race weekend as a network session: one node hosts, the others join it. The work is done by the records
// that it holds; here are its life cycle and what the rest of the game asks of it.
//
// Unless they say otherwise, operations that change something need the step lock while the game runs
// (`Game::RunOnMainThread` takes it), and questions may come from any thread.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/engineerror.h"
#include "multiplayer/netsessionsettings.h"

struct GameEvent;
class VehicleSlot;
class GarageSetup;
struct NetPlayerInfo;

struct NetworkRole {
    enum : int32_t { none = 0, server = 1, host = 2, client = 3, joining = 5 };
};

// Only `urgent` makes a difference on the wire: it does not wait to share a datagram.
enum class SendKind { chat = 0, normal = 1, urgent = 2 };

class NetComm : public GameComponent {
  public:
    NetComm();
    ~NetComm() override;

    class NetInterface* net = nullptr;  // from StartNetwork to Exit; none without sockets
    bool anyPort = false;               // set before StartNetwork, it has the system pick the ports

    // --- session/ and messages/ ---
    const std::unique_ptr<struct LaunchOptions> launch;       // of the command line
    const std::unique_ptr<class NetCommResponse> response;    // what the network layer reports, and its log
    const std::unique_ptr<class PlayerTable> players;         // who is there, and whose each slot is
    const std::unique_ptr<class NetVehicles> vehicles;        // loads and unloads the players' vehicles
    const std::unique_ptr<class NetOpponents> opponents;      // the host's AI
    const std::unique_ptr<class Admission> admission;         // clients that are ready, and the host's answer
    const std::unique_ptr<class Spectators> spectators;       // what each node looks at, and who rides along
    const std::unique_ptr<class QualifyingOrder> qualifying;  // the grid of a race
    const std::unique_ptr<class SessionChanges> changes;      // moves on to the next session or track
    const std::unique_ptr<class NetSender> sender;
    const std::unique_ptr<class NetReceiver> receiver;
    // --- traffic/ ---
    const std::unique_ptr<class NetCommThrottle> throttle;
    const std::unique_ptr<class ServerClock> clockSync;
    const std::unique_ptr<class NetStats> stats;
    const std::unique_ptr<class RemoteVehicles> remotes;
    // --- rules/ ---
    const std::unique_ptr<class ConsistencyRecord> consistency;
    const std::unique_ptr<class BanList> bans;
    const std::unique_ptr<class NodeBoots> boots;
    const std::unique_ptr<class NetChat> chat;
    const std::unique_ptr<class SharedSetups> setups;
    const std::unique_ptr<class DriverChanges> driverChanges;
    // --- browser/ ---
    const std::unique_ptr<class ServerBrowserState> browser;

    // --- life cycle (netcomm.cpp) ---
    void StartNetwork();  // called from `Game::Enter`
    void Setup();
    void Init();
    void SynchronizeWithServer();  // called from `Game::Restart`
    void Post();
    void Exit();
    void StepReceive();  // called from `Game::StepA`
    void StepSend();     // called from `Game::StepB`
    void StepTimer();    // main thread, every frame that shows the track
    void OnGameStateChange(int32_t state);

    // --- hosting, joining and leaving (a file for each); main thread, no track loaded ---
    void ParseCommandLine(std::string_view text);
    // Hosts with the profile's track, mod and multiplayer rules, and the session password. `Game::Init` may
    // follow. Without a name the session gets that of the command line, else the driver's.
    [[nodiscard]] bool Host(bool dedicated, std::string_view gameName = {});
    // Begins to join the host at "host:port". Ask `PollJoin` until it has an answer.
    [[nodiscard]] bool Join(std::string_view address, std::string_view password);
    enum class JoinState { waiting, joined, failed };
    // Once joined, the host's mod, track and rules are the current ones, and `Game::Init` may follow.
    [[nodiscard]] JoinState PollJoin();
    void LeaveSession();  // also gives up a join
    void SetSessionPassword(std::string_view password);
    const std::string& GetSessionPassword() const { return sessionPassword; }
    // Why the last attempt to host or join failed, or the session was lost; translated. Empty without a
    // failure.
    std::string failureText;
    std::string joinPlayerName;  // in place of the profile's driver name, when it is not empty
    [[nodiscard]] std::string GetJoinProgressText() const;
    [[nodiscard]] static std::string_view GetJoinTimeoutText() { return "Join timed out."; }
    // What the command line asks for, when the menus begin (netcomm_commandline.cpp).
    bool RunDedicatedServer();  // true when this program was one, and has to end now
    bool AutoHost();            // false when the command line doesn't ask for it, or when it fails
    void AutoJoin();
    [[nodiscard]] bool IsAutoMode() const;
    [[nodiscard]] bool HasRunFailed() const { return runFailed; }  // without menus: for the exit code
    // From any thread, while a track is loaded: leaves it for the menus, and tells the reason there.
    void AbandonSession(std::string_view reason);

    // --- roles ---
    [[nodiscard]] int32_t GetNetworkRole() const;  // a `NetworkRole`
    [[nodiscard]] bool IsHosting() const;          // with a player of its own or without
    [[nodiscard]] bool IsServer() const;           // a dedicated server
    [[nodiscard]] bool IsSessionActive() const;    // hosting or joined
    [[nodiscard]] int32_t GetLocalNodeId() const;
    std::atomic<bool> drivingDisabled{false};  // the host keeps the player from the track

    // --- what this node and the host publish (netcomm_queries.cpp); any thread ---
    void SetMyPlayerInfo(const NetPlayerInfo& info);
    [[nodiscard]] std::optional<NetPlayerInfo> GetMyPlayerInfo() const;
    [[nodiscard]] std::optional<NetSessionSettings> GetSessionSettings() const;  // none offline
    // As `GetSessionSettings`, but `maxPlayers` is the limit that the network layer enforces.
    [[nodiscard]] std::optional<NetSessionSettings> ReadSessionSettings() const;
    void WriteSessionSettings(const NetSessionSettings& settings);

    // --- messages ---
    // Sends to a node, or with -1 to all. With `count` a host takes the message's bytes from their budgets.
    void SendEvent(const GameEvent& event, SendKind kind = SendKind::normal, int node = -1,
                   bool count = true);
    void SetSimulatedInternet(const GameEvent& event);
    [[nodiscard]] double GetLocationSendInterval(int32_t slot) const;  // s, of a slot's vehicle
    void StoreRemoteLocation(int32_t slot, const GameEvent& event);
    // Fills a full Location event for that time; false when nothing is known of the vehicle.
    [[nodiscard]] bool UpdateRemoteVehicle(int32_t slot, float time, GameEvent& state);

    // --- sessions ---
    [[nodiscard]] int32_t GetServerSession() const;  // the session with which a client begins
    void BuildQualifyingOrder();
    void ApplyServerQualifyingOrder();

    // --- chat and orders ---
    void SendChat(std::string_view text);
    void SendChatAs(std::string_view sender, std::string_view text);  // for an AI driver
    // A host's notice goes to every node and is shown here too; a client's vote button goes to the host.
    void SendControlMessage(int32_t type, int32_t value);
    void ApplyPenaltyMass(const GameEvent& event);
    void ApplyLapAdjustment(const GameEvent& event);
    static void CloseChatInputBox();

    // --- drivers and setups ---
    void SelectNextPassenger();
    [[nodiscard]] bool IsAIToggleAllowed() const;
    // Whether another player has the vehicle (a file name without extension) in a session where no two may
    // have the same one.
    [[nodiscard]] bool IsVehicleTaken(std::string_view vehicleName) const;
    // SendDriverChange and SendDriverChangeNotify are false when no co-driver rides along.
    [[nodiscard]] bool SendDriverChange(int driver, bool testOnly);
    [[nodiscard]] bool SendDriverChangeNotify(int driver, float handOverTime);
    void RelaySetup(const GameEvent& event);
    void SendFixedSetup(int32_t slot, const GarageSetup& setup);  // a host sends it to the vehicle's driver
    void SendParcFerme(const VehicleSlot& slot);
    void DropParcFermeSetups();
    // How the player's car was after qualifying, when it has to start the race like that.
    struct ParcFermeSetup {
        double fuel = 0;                   // share of the tank
        std::array<double, 4> tireWear{};  // 1 new
        std::vector<uint8_t> packedSetup;
    };
    [[nodiscard]] std::optional<ParcFermeSetup> GetReceivedParcFermeSetup() const;
    // The packed setup that the host wants the player's car to have.
    [[nodiscard]] std::optional<std::vector<uint8_t>> GetReceivedFixedSetup() const;

    // --- for the on-screen display and the menus (netcomm_queries.cpp) ---
    [[nodiscard]] bool IsBusy() const;  // waiting for the host
    [[nodiscard]] int32_t GetPlayerInfoCount() const;
    [[nodiscard]] bool SessionAllowsVoting() const;
    [[nodiscard]] bool IsTrackChangePending() const;
    [[nodiscard]] bool IsSyncNotifyRecent() const;  // the next session is about to begin
    [[nodiscard]] bool IsConnectionStalled() const;
    [[nodiscard]] bool IsSlotLagging(int32_t slot) const;
    [[nodiscard]] float GetSlotLatency(int32_t slot) const;  // s
    // From the local player's published record: 0 spectator, 1 steward, 2 passenger, 3 driver.
    [[nodiscard]] std::optional<int32_t> GetMyPlayerRole() const;
    [[nodiscard]] int32_t GetMyDriverIndex() const;  // among his vehicle's drivers; -1 none

    void ForgetDepartedNodes();  // forgets all that is kept for the ids of nodes that have left

  private:
    void ApplyLaunchSettings();
    bool BeginAttempt();
    bool JoinAddress();
    bool JoinListedServer();
    bool AwaitJoin();
    bool CompleteJoin();
    bool TakeOverHostSettings();
    bool Fail(std::string reason);  // leaves the session; always false
    void EndSession(std::string reason);
    void RestartAsHost();
    void RestartAsClient();
    void AlertPlayer();
    void FollowPlayers(const std::optional<NetSessionSettings>& hostSettings);

    std::atomic<int32_t> role{NetworkRole::none};
    std::string sessionPassword;
    std::optional<double> joinDeadline;  // s of the wall clock; none once the join is complete
    std::atomic<bool> runFailed{false}, abandoned{false};
    float untilRebuild = 0;      // s
    float untilRelisted = 0;     // s
    int32_t listedPlayers = -1;  // players in this host's published listing; -1 has the listing filled anew
    struct Alert;
    const std::unique_ptr<Alert> alert;
};

inline NetComm* netComm = nullptr;

[[nodiscard]] inline bool IsNetworkGame() { return netComm->GetNetworkRole() != NetworkRole::none; }
