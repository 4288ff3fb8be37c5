// The race weekend as a network session.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "foundation/engineerror.h"
#include "multiplayer/netsessionsettings.h"

struct GameEvent;
class VehicleSlot;
class GarageSetup;

class NetComm : public GameComponent {
  public:
    void ParseCommandLine(std::string_view text);
    void StartNetwork();  // the Enter step
    void Setup();
    bool AutoHost();  // as the command line wants it; false when it doesn't
    void AutoJoin();
    void Init();
    void SynchronizeWithServer();  // the Restart step
    void Post();
    void Exit();
    void StepReceive();  // simulation thread, step A
    void StepSend();     // simulation thread, step B
    void StepHook();
    void OnGameStateChange(int32_t state);
    [[nodiscard]] int32_t GetNetworkRole() const;  // 0 none, 1 and 2 hosting, 3 client, 5 joining
    [[nodiscard]] bool IsServer() const;           // a dedicated server
    [[nodiscard]] int32_t GetLocalNodeId() const;  // this instance among the nodes of the session
    [[nodiscard]] double GetLocationSendInterval(int32_t slot) const;  // s, of a slot's vehicle
    void StoreRemoteLocation(int32_t slot, const GameEvent& event);
    // Fills a full Location event for that time; false when nothing is known of the vehicle.
    [[nodiscard]] bool UpdateRemoteVehicle(int32_t slot, float time, GameEvent& state);
    void SendFixedSetup(int32_t slot, const GarageSetup& setup);  // of a host, to the vehicle's driver
    void SelectNextPassenger();
    [[nodiscard]] bool IsAIToggleAllowed() const;
    void ApplyPenaltyMass(const GameEvent& event);
    void ApplyLapAdjustment(const GameEvent& event);
    void RelaySetup(const GameEvent& event);
    void SetSimulatedInternet(const GameEvent& event);
    // Another player has it (a file name without extension) in a session where no two may have the same.
    [[nodiscard]] bool IsVehicleTaken(std::string_view vehicleName) const;
    void SendChat(std::string_view text);
    void SendChatAs(std::string_view sender, std::string_view text);  // for an AI driver; any thread
    void BuildQualifyingOrder();
    void ApplyServerQualifyingOrder();
    void SendParcFerme(const VehicleSlot& slot);
    // Both are false when no co-driver rides along.
    [[nodiscard]] bool SendDriverChange(int driver, bool testOnly);
    [[nodiscard]] bool SendDriverChangeNotify(int driver, float handOverTime);
    void DropParcFermeSetups();
    [[nodiscard]] std::optional<NetSessionSettings> GetSessionSettings() const;  // none offline
    [[nodiscard]] int32_t GetServerSession() const;                              // with which a client begins
    [[nodiscard]] double GetHostTime() const;  // s, the host's simulation time as a client knows it
    void SendControlMessage(int32_t type, int32_t value);  // to every node, and to this one's own handler
    // How the player's car was after qualifying, when it has to start the race like that.
    struct ParcFermeSetup {
        double fuel = 0;                   // share of the tank
        std::array<double, 4> tireWear{};  // 1 new
        std::vector<uint8_t> packedSetup;
    };
    [[nodiscard]] std::optional<ParcFermeSetup> GetReceivedParcFermeSetup() const;
    // The packed setup that the host wants the player's car to have.
    [[nodiscard]] std::optional<std::vector<uint8_t>> GetReceivedFixedSetup() const;

    // --- for the on-screen display; main thread ---
    void StepTimer();  // every frame
    [[nodiscard]] bool IsBusy() const;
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
};

inline NetComm* netComm = nullptr;

[[nodiscard]] inline bool IsNetworkGame() { return netComm->GetNetworkRole() != 0; }
