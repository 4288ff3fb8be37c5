// What each node of a network session publishes about itself.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "game/vehicleslot.h"
#include "multiplayer/ratecode.h"

enum class PlayerKind : uint8_t { spectator, steward, passenger, driver };

struct NetPlayerInfo {
    static constexpr size_t headerSize = 33, fullSize = 110;  // bytes: without a slot, and with one
    static constexpr int longestName = 23, longestVehicleFile = 19;
    static constexpr int noSlot = GameEvent::noSlot;

    std::string name;
    int16_t uniqueId = 0;  // with the name it identifies a player who comes back
    uint8_t nationality = 0;
    bool ready = false;  // true for the hosting node alone
    PlayerKind kind = PlayerKind::spectator;
    bool driverChangeRequested = false;
    uint8_t adminLevel = 0;  // 1 administrator, 2 super-administrator; the host does not go by it
    uint8_t rateCode = EncodeRateCode(modemKbps);  // of what the node can receive

    struct VehiclePart {
        int slot = noSlot;
        std::string file;  // without folder and extension
        std::string livery, helmet;
        UpgradeCode upgradeCode{};

        void StoreVehicleFileName(std::string_view path);
        bool operator==(const VehiclePart&) const = default;
    } vehicle;

    bool operator==(const NetPlayerInfo&) const = default;
    bool IsDriver() const { return kind == PlayerKind::driver; }
    bool HasSlot() const { return vehicle.slot < VehicleSlot::fieldCount; }

    [[nodiscard]] std::string Write() const;
    // Bytes of any other size give false and an empty record. Control characters in texts become "?".
    bool Read(std::span<const uint8_t> bytes);
};

// A peer's text, fit for a line of a file: up to its terminator, with "?" for control characters.
void AssignPeerText(std::string& text, std::string_view received, size_t longest);
