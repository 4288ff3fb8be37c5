// How much a client may send to a host, counted in seconds. A message costs the pause at which the client
// could go on sending messages of its kind for ever. Unused seconds are saved up to a limit, since much comes
// at once when a player joins or crashes.
#pragma once

#include <algorithm>

class Allowance {
  public:
    explicit Allowance(double limit = 10) : most(limit), left(limit) {}

    [[nodiscard]] double GetLeft(double now) const {
        return std::min(left + std::max(now - lastTime, 0.0), most);
    }
    [[nodiscard]] bool IsFull(double now) const { return GetLeft(now) == most; }
    // False, with nothing taken, when less than `kept` would be left.
    bool Take(double cost, double now, double kept = 0) {
        const double present = GetLeft(now);
        if (present < cost + kept) return false;
        left = present - cost;
        lastTime = now;
        return true;
    }

    bool isExceeded = false;  // more was sent than allowed, and that has been reported

  private:
    double most, left, lastTime = 0;  // s
};
