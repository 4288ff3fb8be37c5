// What the host has laid down for a network session.
#pragma once

#include <cstdint>
#include <string>

struct NetSessionSettings {
    std::string serverName;
    uint16_t pitWord = 0;

    float GetPitSpeedLimit() const { return float(pitWord & 0x3fff) / 63; }  // m/s; 0: as the rules say
    int32_t GetFuelVisibility() const { return pitWord >> 14; }  // bits: 1 on clients, 2 on the server
};
