// Sums of the files that define a session, the seeds that go to joining clients, and a client's answer to
// them, which waits until the host has opened the track.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

#include "game/vehicleslot.h"
#include "net/nettypes.h"

class ConsistencyRecord {
  public:
    static constexpr int32_t waitingForVehicle = -2;
    using Seeds = std::array<uint8_t, 2>;

    Seeds seeds{};
    std::optional<Seeds> receivedSeeds;  // a client's, from PlayerVerify
    uint32_t programSum = 0, trackSum = 0;
    struct SlotSums {
        int32_t definition = waitingForVehicle;  // sum of the vehicle's files, with the seeds
        uint32_t withUpgrades = 0;
        int drivingViewNode = noNode;  // the node that was told the driving view last
        int awaitingView = noNode;     // the node that asked for the view before the vehicle was loaded here
    };
    std::array<SlotSums, VehicleSlot::count> slots;

    // --- a host ---
    void ComputeConsistencyChecksums();
    void ChecksumSlotVehicle(int slot);
    void CheckVehicleFiles(int slot);
    void OnSlotLoaded(int slot);  // sums up and checks the vehicle's files, and sends the driving view
    void ForgetSlot(int slot) { slots[size_t(slot)] = {}; }
    void HandleAuthResponse(const GameEvent& event);
    void AnnounceTrackOpen();
    void AnnounceTrackClosed();

    // --- a client ---
    void ShowServerTrackNotice(bool opened);
    void SendConsistencyAnswer();  // now, or when the track has been open long enough
    void Advance(float step);      // every step
    static void HandleDrivingView(const GameEvent& event);

  private:
    void SendDrivingView(int slot, int node);

    bool trackOpen = true;
    float trackOpenDelay = -1;  // s
    bool answerOwed = false;
};
