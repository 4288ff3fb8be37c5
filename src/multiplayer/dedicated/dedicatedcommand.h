// What the operator, a vote or an administrator asks of the dedicated server; carried out between two steps.
#pragma once

#include "multiplayer/rules/adminorder.h"

struct DedicatedCommand {
    enum Type {
        restartRace,
        restartWarmup,
        restartWeekend,
        nextSession,
        straightToRace,
        nextEvent,
        loadTrack,  // starts the server, or applies the options and loads the next event
        addAI,
        addFiveAI,
        adminOrder,
        unthrottle,
        boot,
        ban,
        gridForward,
        gridBack,
    };

    Type type;
    int argument = -1;  // the slot; for `unthrottle` the node
    AdminOrder order{};
    std::string event{};  // its name, when `nextEvent` is not to take the next of the rotation
};
