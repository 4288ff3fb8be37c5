// What the host has laid down for a network session. Every node reads the same 248 bytes; the members hold
// the values as they travel, so that what is read back is what the others get.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>

#include "multiplayer/ratecode.h"
#include "racecontrol/racelength.h"

// A session's minutes in five bits: 1 to 10, 15 to 90 in fives, 105 to 165 in fifteens; 0 as the track says.
[[nodiscard]] uint8_t EncodeSessionLength(int32_t minutes);
[[nodiscard]] int32_t DecodeSessionLength(uint32_t code);

struct NetSessionSettings {
    static constexpr size_t size = 248;
    static constexpr int longestName = 27;
    static constexpr int firstAISlot = 72;

    std::string serverName;
    std::string track, mod;  // file names without folder and extension
    std::string modVersion, season, allowedVehicles;
    uint32_t raceLengthWord = 0, sessionWord = 0;
    uint32_t aiSlotMask = 0;  // bit 0 for the first AI slot
    uint8_t maxPlayers = 16;
    uint8_t multipliers = 0x11;  // of fuel consumption (upper four bits) and tyre wear (lower four)
    uint8_t damageMultiplier = 100;
    uint8_t failureByte = 0x05;
    uint8_t rateCode = EncodeRateCode(modemKbps);  // of the host's connection
    uint8_t flagByte = 0, startByte = 0;
    uint8_t freeSettings = 0;
    uint8_t unsportsmanlikeSensitivity = 0;
    uint8_t switches = 0;  // bits of `Switch`
    std::array<uint8_t, 3> aids{};
    uint8_t raceClientWait = 32;                   // s
    uint8_t reconPitOpen = 0, reconPitClosed = 0;  // in units of 5 s
    uint16_t collisionFadeThreshold = 200;         // ms
    uint16_t pitWord = 0;

    enum Switch : uint8_t {
        dedicated = 1,
        allowSpectators = 2,
        allowPassengers = 4,
        allowHotswaps = 8,
        allowSpectatorChat = 16,
        allowPassengerChat = 32,
        enableAutodownloads = 64,
        allowAIToggle = 128,
    };
    bool Has(Switch one) const { return switches & one; }
    bool HasFixedSetups() const { return startByte & 0x10; }
    bool HasFixedUpgrades() const { return startByte & 0x20; }
    float GetPitSpeedLimit() const { return float(pitWord & 0x3fff) / 63; }  // m/s; 0: as the rules say
    int32_t GetFuelVisibility() const { return pitWord >> 14; }  // bits: 1 on clients, 2 on the server
    // A bit for each aid that is allowed at all, and above them the forced driving view.
    [[nodiscard]] uint32_t GetAllowedAidsMask() const;

    bool operator==(const NetSessionSettings&) const = default;
    [[nodiscard]] std::string Write() const;
    [[nodiscard]] static std::optional<NetSessionSettings> Read(std::span<const uint8_t> bytes);

    void SetRaceLength(const RaceLength& length);
    // Takes everything but the name and the AI slots from this node's settings. The node then runs on the
    // same rounded values as its clients.
    void FillFromLocal();
    // Makes mod, track and rules the current ones. Gives what is not installed here, in words for the user.
    [[nodiscard]] std::optional<std::string> Apply() const;
    void ApplyRules() const;  // may also be called while a track is loaded
    [[nodiscard]] bool NamesCurrentTrack() const;
};
