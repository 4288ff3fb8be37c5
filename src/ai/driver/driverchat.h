// What an AI driver is about to say in the chat.
#pragma once

#include <array>
#include <cstdint>
#include <string>

struct DriverChat {
    int32_t chatCooldown = 0;
    int32_t chatFlags = 0;  // bit 0: the reply is pending; bits 1 to 5: a line of one of the moods
    std::string chatReply;
    bool devChat = false;  // report every change of state
    std::array<std::string, 5> moodNames;
};
