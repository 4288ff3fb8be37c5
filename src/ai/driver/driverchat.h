// What an AI driver is about to say in the chat.
#pragma once

#include <array>
#include <cstdint>
#include <string>

// Chat lines come in on the main thread and are answered on the simulation thread, so a lock in
// driverchat.cpp guards the flags and the reply.
struct DriverChat {
    enum Flag : int32_t {
        replying = 1,
        sorry = 2,
        angry = 4,
        taunting = 8,
        whining = 16,
        tauntingAgain = 32
    };

    int32_t chatCooldown = 0;  // the higher, the more rarely the driver answers lines not meant for it
    int32_t chatFlags = 0;
    std::string chatReply;
    bool devChat = false;                  // report every change of state
    std::array<std::string, 5> moodNames;  // the "Dialog.ini" type for each mood

    void Feel(Flag mood);  // the driver will say in the chat what it feels
    std::string TakePendingLine();
};
