// Where the values stand in the two messages with which a node enters a session.
#pragma once

struct Ready {  // the payload of System::PlayerReady
    enum { kind = 0, uniqueId = 1, name = 3 };
};
struct Verify {  // and that of System::PlayerVerify
    enum { first = 0, seeds = 1, slot = 3, words = 4 };
    static constexpr int mostWords = 52, slotShift = 25;
};
