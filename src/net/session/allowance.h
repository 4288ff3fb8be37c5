// How much somebody may send to a host, in seconds: a message costs the time after which he may send the next
// one of its kind for ever. What he has not used is kept for a while, since much comes at once when he joins
// or crashes.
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

    bool isExceeded = false;  // and that has been told

  private:
    double most, left, lastTime = 0;  // s
};
