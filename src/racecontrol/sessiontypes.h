// The numbers by which sessions, starts and flags are known in files, events and all rooms.
#pragma once

#include <cstdint>
#include <limits>

struct SessionNumber {
    enum : int32_t { testDay = 0, practice = 1, qualifying = 5, warmup = 9, race = 10, count = 14 };
    static constexpr int32_t ofAKind = 4;  // most practices, qualifying sessions or races in a weekend
};

struct StartType {
    enum : int32_t { standing, formationLap, rolling };  // a formation lap ends in a standing start
};

// The stages of a full-course yellow.
struct YellowState {
    enum : int32_t {
        none,
        pending,  // vehicles join the queue as they cross the line
        caution,  // the pits are closed where the rules say so
        pitsOpenToLeadLap,
        pitsOpen,
        lastLap,       // green flag next time around
        greenPending,  // the restart is being judged
    };
};

// The flag that a track worker shows. The numbers are frames of the flag's texture.
struct TrackFlag {
    enum : int32_t { green = 0, yellow = 1, red = 2, chequered = 3, white = 4, blue = 6, none = 11 };
};

inline constexpr float neverTime = std::numeric_limits<float>::max();  // a time that is not set or scheduled
inline constexpr float doneTime = -neverTime;                          // marks a time as over and done
inline constexpr float noTimeLimit = 0.9f * neverTime;                 // leaves room to add a time
inline constexpr int32_t noLapLimit = std::numeric_limits<int32_t>::max();

// Whether the current session is a qualifying one.
[[nodiscard]] bool IsQualifyingSession();
[[nodiscard]] bool IsQualifyingOrRaceSession();  // qualifying, warm-up or race
[[nodiscard]] bool IsSessionUnderway();          // from the green flag on
