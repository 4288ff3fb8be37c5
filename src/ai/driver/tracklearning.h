// Track learning: a single AI car drives lap after lap and corrects its line and its speeds at each waypoint.
// The result is kept in a file beside the vehicle's, for all who drive that vehicle on that track.
#pragma once

#include <cfloat>
#include <string_view>
#include <vector>

struct Waypoint;

struct TrackLearning {
    static constexpr int learningSlot = 1;

    // What `Adapt` needs to know of the driver.
    struct Driving {
        float frontGrip;  // 1: all of it is used
        double turnSum;   // above 0 in a right-hand bend
        float now;        // s
    };

    std::vector<float> learnedOffsets, learnedSpeeds;  // m and m/s, from the file, by waypoint index

    float lapError = 0, tolerance = 0;  // m
    float lastError = 0;                // m
    int turnSide = 0;
    bool armed = true;
    int bigErrors = 0;
    float rearmTime = FLT_MAX;  // s, when corrections begin again after a big error

    void Clear() { *this = {}; }
    void Load(std::string_view path);  // without the file there are no corrections
    // The car has passed the waypoint so many metres to the right of its line.
    void Adapt(Waypoint& waypoint, float error, const Driving& driving, bool first = true);

  private:
    bool FollowTurn(double turnSum, float error);
    void Rearm(float now);
    void CorrectOffset(Waypoint& waypoint, float error, float sum, float weight, const Driving& driving);

    int depth = 0;  // how many waypoints back a correction has been handed on
};

// While the mode is on, the learning car drives through walls.
[[nodiscard]] bool IsTrackLearningMode();
void SetTrackLearningMode(bool on);
void AbandonTrackLearning();  // ends the mode with its session; nothing is written
[[nodiscard]] bool WriteTrackLearningFile();
