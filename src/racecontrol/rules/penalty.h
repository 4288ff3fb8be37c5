// The penalties that a vehicle has yet to serve.
#pragma once

#include <array>
#include <cstdint>

enum PenaltyKind : int32_t { noPenalty = -1, stopGoPenalty, driveThruPenalty, longestLinePenalty };

struct Penalty {
    static constexpr int usualSeconds = 10;
    static constexpr int mostSecondsGiven = 63;  // what an event can carry

    int32_t kind = noPenalty;
    int16_t lapsToServe = 0;
    int16_t seconds = 0;                          // for which a stop/go holds the vehicle
    int32_t chargedSeconds = 0, chargedLaps = 0;  // charged at the flag for a penalty that was still open
};

class PenaltyList {
  public:
    static constexpr int capacity = 6;

    int Count() const { return count; }
    int Count(int32_t kind) const;
    bool IsEmpty() const { return count == 0; }
    const Penalty* Find(int32_t kind) const;                  // the first of that kind
    const Penalty& First() const { return entries.front(); }  // `noPenalty` in an empty list
    // The next penalty that can be served in the pits, or `noPenalty`. A longest line penalty waits for a
    // restart.
    const Penalty& GetNextInPits() const;

    // An additive list, or a full one, does not grow: its first penalty becomes heavier instead. Gives the
    // entry that holds the new penalty.
    Penalty& Add(const Penalty& penalty, bool additive);
    void Remove(int32_t kind);  // the first of that kind

    Penalty* begin() { return entries.data(); }
    Penalty* end() { return entries.data() + count; }
    const Penalty* begin() const { return entries.data(); }
    const Penalty* end() const { return entries.data() + count; }

  private:
    std::array<Penalty, capacity> entries;
    int count = 0;
};
