// Messages that look right from outside, so that they get past the checks, and hold anything at all.
#pragma once

#include <random>
#include <string>

#include "multiplayer/messages/messagerules.h"
#include "multiplayer/messages/wiremessage.h"
#include "net/nettypes.h"

// Builds a wire message from a rule's ranges of types and payload lengths, fills it in one of four
// styles (tiny bytes, bytes near 255, or random ones with or without an extreme float) and
// sometimes damages the finished bytes. The generator starts from a fixed seed, so a new object in
// the same build repeats the same messages.
class MessageMutator {
  public:
    std::string Make(const MessageRule& rule) {
        constexpr int slots[] = {0, 1, 2, 71, 72, 104, 105, 255};
        GameEvent event = MakeNetEvent(rule.category, Draw(rule.firstType, rule.lastType),
                                       Draw(rule.shortest, rule.longest), slots[Draw(0, 7)]);
        const int style = Draw(0, 3);
        for (int i = 0; i < event.payloadLength; ++i)
            event.payload[size_t(i)] = uint8_t(style == 0   ? Draw(0, 2)
                                               : style == 1 ? Draw(254, 255)
                                                            : Draw(0, 255));
        constexpr float extremes[] = {NAN, INFINITY, -INFINITY, 3e38f, -3e38f, 1e10f};
        if (style == 3) event.Put(Draw(0, 12), extremes[Draw(0, 5)]);

        std::string bytes(AsNetText(WireMessage(event).GetBytes()));
        // One message in eight gets a flipped bit within the six bytes before the payload.
        if (Draw(0, 7) == 0) bytes[size_t(Draw(0, 5))] ^= char(1 << Draw(0, 7));
        if (Draw(0, 15) == 0) bytes.resize(size_t(Draw(0, WireMessage::longest)));
        return bytes;
    }

  private:
    // Both ends count: Draw(0, 7) takes random() % 8. An empty range would divide by zero.
    int Draw(int least, int most) { return least + int(random() % uint32_t(most - least + 1)); }

    std::mt19937 random{5};
};
