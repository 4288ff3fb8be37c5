// A multiplayer server as others see it, and the forms in which that travels.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace wTavik {
class JSON_Object;
}

// The state of the game on a server.
struct ServerDetails {
    static constexpr std::string_view fileName = "server_details.json";

    std::string gameName;
    std::string password;  // only a LAN query's reply has one
    int32_t aids = 0;
    int32_t ping = 0;  // ms, the mean round trip of its drivers
    int32_t packedFlags = 0;
    int32_t stream = 0;  // the rate code of its connection
    int32_t numAI = 0;
    int32_t specialPack = 0;
    int32_t damageMult = 0;
    int32_t rules = 0;
    int32_t lapsLeft = 0;
    int32_t timeLeft = 0;  // s
    bool fixedSetups = false;
    bool fixedUpgrades = false;
    int32_t finishType = 0;

    bool operator==(const ServerDetails&) const = default;

    [[nodiscard]] std::string ToJson() const;
    [[nodiscard]] bool FromJson(std::string_view text);   // false changes nothing
    void FromQueryReply(std::span<const uint8_t> reply);  // a short reply fills the fields that it reaches
};

// One entry of the server list. Addresses have their first octet in the lowest bits.
struct ServerListing {
    ServerDetails details;
    uint32_t wanAddress = 0;
    uint16_t wanJoinPort = 0, wanQueryPort = 0;
    uint32_t lanAddress = 0;
    uint16_t lanJoinPort = 0, lanQueryPort = 0;
    uint16_t httpPort = 0;  // 0: it has no file server
    int32_t session = 0;
    int32_t currentPlayers = 0, maxPlayers = 0;
    std::string serverName, modName, trackName;
    std::string packageName;  // of the file that it offers, if any
    bool hasPassword = false, isClosed = false, inDevelopment = false, isAnonymous = false;
    std::string modSignature, modId, modVersion;
    std::string modStatusCode, modStatusMessage;  // the matchmaker's

    void SetVersion(double number);  // kept to three decimals
    [[nodiscard]] float GetVersion() const { return version; }

    // From the "fields" of an entry in the matchmaker's list; none when one that is needed is missing.
    [[nodiscard]] static std::optional<ServerListing> FromFields(const wTavik::JSON_Object& fields);

  private:
    float version = 0;
};

enum class SortField { serverName = 0, modName = 1, trackName = 2, currentPlayers = 3, initial = 4 };
[[nodiscard]] bool LessForSort(const ServerListing& a, const ServerListing& b, SortField field);
