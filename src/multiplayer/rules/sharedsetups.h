// Garage setups on their way between nodes: sent by one player to others, imposed by the host, or kept under
// parc ferme. Under the step lock.
#pragma once

#include <array>
#include <optional>

#include "game/vehicleslot.h"

class SharedSetups {
  public:
    std::optional<GameEvent> fixedSetup;                                          // from the host
    std::optional<GameEvent> parcFerme;                                           // of the player's vehicle
    std::array<std::optional<GameEvent>, VehicleSlot::fieldCount> slotParcFerme;  // kept by a host

    void Reset() { *this = {}; }
    static void PrepareReceivedFolder();  // when the network starts, if setups are kept for good
    static void EmptyReceivedFolder();    // when a session ends, if setups are kept until then

    // Sends the player's setup to a slot's driver, or to all for a slot above 103. False when it is too soon
    // after the last one.
    bool SendPlayerSetup(int targetSlot);
    static void RelaySetup(const GameEvent& event);
    static void ReceiveSetup(const GameEvent& event);

    static void SendFixedSetup(const VehicleSlot& slot, const GarageSetup& setup, int node);
    void ReceiveFixedSetup(const GameEvent& event);

    void SendParcFerme(const VehicleSlot& slot);
    void ReceiveParcFerme(const GameEvent& event);
    void SendStoredParcFerme(int slot, int node);  // to whoever drives that vehicle from now on
    [[nodiscard]] bool IsParcFermeInForce() const;
    void ClearStoredParcFerme();
    void DropParcFermeSetups();

  private:
    static void ReselectPlayerSetup();

    std::optional<double> lastSendTime;  // s of the wall clock
};
