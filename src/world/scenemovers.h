// What moves by itself in a track's scene, known by the names of its instances: things that turn, such as
// wind wheels, and the hands of clocks.
#pragma once

#include <array>
#include <string_view>
#include <vector>

struct ClockTime;
class Instance;
class Scene;
class TextureStage;

// "ROTATEY30_P90_D2" turns about y at 30 revolutions a minute, and rests 2 s after every 90 degrees.
struct Rotator {
    float speed = 0.2f;  // rad/s
    int axis = 1;
    float runTime = 1e12f, pause = 0;  // s
    double time = 0;                   // s since this turn began
    Instance* instance = nullptr;

    void ReadName(std::string_view name);
};

class SceneMovers {
  public:
    void SetupRotators(Scene& scene);
    void UpdateRotators(double step);  // s
    void FindClockHands(Scene& scene);
    void UpdateClockHands(const ClockTime& time);

  private:
    struct ClockHands {
        const TextureStage* stage = nullptr;  // has a frame for every position
        std::vector<Instance*> instances;

        float CountFrames() const;
        void Show(float fraction) const;
    };

    std::vector<Rotator> rotators;
    std::array<ClockHands, 3> hands;  // hours, minutes, seconds
};
