// What an AI driver is about to say in the chat.
#pragma once

#include <array>
#include <cstdint>
#include <string>

// Chat lines come in on the main thread and are answered on the simulation thread: the operations of
// `AIDriver` and `Feel` take a lock for it.
struct DriverChat {
    enum Flag : int32_t {
        replying = 1,
        sorry = 2,
        angry = 4,
        taunting = 8,
        whining = 16,
        tauntingAgain = 32
    };

    int32_t chatCooldown = 0;  // makes replies to lines that are not meant for the driver rarer
    int32_t chatFlags = 0;
    std::string chatReply;
    bool devChat = false;                  // report every change of state
    std::array<std::string, 5> moodNames;  // types of dialogue

    void Feel(Flag mood);  // the driver will say so
    std::string TakePendingLine();
};
