// A track's middle line and what runs along it, from a description like larkfield.trk. All that a generator
// writes for a track comes from here, so that nothing can disagree.
#pragma once

#include <string>
#include <vector>

#include "foundation/vector.h"

struct TrackSample {
    float distance = 0;  // m after the start line
    Vec3 position;
    Vec3 forward, right;  // level, length 1
    float curvature = 0;  // 1/m, to the right
    float bank = 0;       // rise for each metre to the right
    float line = 0;       // m to the right, where fast cars drive
};

class TrackLine {
  public:
    explicit TrackLine(const std::string& descriptionFile, float spacing = 4);  // throws std::runtime_error

    float length = 0;  // m
    float leftWidth = 6, rightWidth = 6, verge = 7, kerbRadius = 100;
    float pitEntry = 0, pitExit = 0;  // m before and after the start line
    float pitRamp = 90, pitMiddle = 17, pitWidth = 7;
    float firstStall = 0, lastStall = 0;  // m before the start line
    std::vector<TrackSample> samples;     // evenly spaced, from the start line on

    TrackSample At(float distance) const;  // any distance, also before the start line
    // The road's surface there, continued to both sides.
    Vec3 Beside(const TrackSample& sample, float toTheRight) const;
    float KerbStrength(const TrackSample& sample) const;  // 0: no kerb, 1: a whole one

    // The pit lane's left and right edge, to the right of the middle; both the road's edge where there is
    // none.
    struct Edges {
        float left, right;
    };
    Edges PitLane(float distance) const;
    float SignedDistance(float distance) const;  // -length/2 to length/2 from the start line

  private:
    void Interpolate(const std::vector<Vec3>& points, float spacing, const Vec3& start);
    void FindFastLine();
};
