// The spotter, who on ovals tells the player of the cars beside him. It takes time to say it, so he judges
// where they will be. Inside is the left.
#pragma once

#include <array>
#include <span>
#include <string_view>

#include "foundation/vector.h"

struct SpotterCar {
    static constexpr std::array<float, 2> foresight{0.3f, 1.8f};  // s: now, and soon

    struct Frame {
        Vec3 position;
        Vec3 inside{1, 0, 0}, backward{0, 0, 1};  // unit vectors across and along the track
    };
    std::array<Frame, 2> frames;
    float front = 0, rear = 0, left = 0, right = 0;  // m from its position
};

class Spotter {
  public:
    void Run(float now);  // called in every step; `now` is s of simulation time
    // `behind`: m within which he looks back. Asks for the commentary event, if any.
    void Judge(const SpotterCar& player, std::span<const SpotterCar> others, float behind, float now);

  private:
    std::string_view ChooseCall(int inside, int outside) const;
    void Call(std::string_view call, float now);

    float lastRun = 0;          // s
    std::string_view lastCall;  // the latest call that still applies; empty: none
    float repeatGap = 3.5f;     // s
};
