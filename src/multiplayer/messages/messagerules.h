// For every message: who may send it and how long it must be. What is not listed is not taken from anybody.
#pragma once

#include <span>

#include "game/events/gameevent.h"

// The host may send everything. What a driver sends is about his own vehicle.
enum class Standing { anybody, driver, administrator, host };

struct MessageRule {
    // Whether a reliable message counts only in the session that it was sent in. An unreliable one always
    // does.
    enum Sessions { ofAnySession, ofThisSession };

    EventCategory category;
    int firstType, lastType;
    Standing sender;
    int shortest, longest;  // bytes of payload on the wire
    Sessions sessions = ofAnySession;
};

[[nodiscard]] std::span<const MessageRule> GetMessageRules();
// What a message takes from its sender's allowance on a host, in s. A player can send ten times as many
// messages of each kind as the busiest lawful one does.
[[nodiscard]] double GetMessageCost(std::span<const uint8_t> message);
[[nodiscard]] const MessageRule* FindMessageRule(const GameEvent& event);  // none for what never travels
