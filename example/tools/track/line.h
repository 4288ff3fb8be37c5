// A track's middle line and what runs along it, from a description like larkfield.trk. All that a generator
// writes for a track comes from here, so that nothing can disagree.
#pragma once

#include <cmath>
#include <string>
#include <vector>

#include "foundation/vector.h"

struct TrackSample {
    float distance = 0;  // m after the start line
    Vec3 position;
    Vec3 forward, right;                // level, length 1
    float curvature = 0;                // 1/m, to the right
    float bank = 0;                     // rise for each metre to the right
    float line = 0;                     // m to the right, where fast cars drive
    float leftLine = 0, rightLine = 0;  // m to the right, where two cars drive side by side
};

class TrackLine {
  public:
    explicit TrackLine(const std::string& descriptionFile, float spacing = 4);  // throws std::runtime_error

    float length = 0;  // m
    float leftWidth = 6, rightWidth = 6, verge = 7, kerbRadius = 100;
    float pitEntry = 0, pitExit = 0;  // m before and after the start line
    float pitRamp = 90, pitMiddle = 17, pitWidth = 7;
    float lastStall = 0;  // m after the start line
    int stallCount = 52;
    float steepestBank = 0.035f, bankPerCurvature = 1.4f;
    int drivingLines = 1;  // 2: the AI races side by side
    float aiRange = 0.1f;  // how much slower in the bends a driver without talent is
    float fuelUse = 0;     // radians that an engine turns under load in a lap
    struct Spot {
        float distance, toTheRight;
    };
    std::vector<Spot> cones;
    std::vector<float> bends, footbridges;  // m after the start line; the bends have boards before them
    int finishBoard = 0;
    float cameraStretch = 120;         // m of the lap that a camera at the rail shows, roughly
    std::vector<TrackSample> samples;  // evenly spaced, from the start line on

    TrackSample At(float distance) const;  // any distance, also before the start line
    // The road's surface at the sample, continued to both sides.
    Vec3 Beside(const TrackSample& sample, float toTheRight) const;
    // m by which a steep bank lifts its outer edge and lowers the inner one, beyond what the verges make up
    // for.
    float BankLift(const TrackSample& sample) const;
    float KerbStrength(const TrackSample& sample) const;  // 0: no kerb, 1: a whole one

    // The pit lane's left and right edge, to the right of the middle. Where there is no pit lane, both are
    // the road's edge.
    struct Edges {
        float left, right;
    };
    Edges PitLane(float distance) const;
    float SignedDistance(float distance) const;  // -length/2 to length/2 from the start line
    bool InPits(float distance) const { return PitLane(distance).right > rightWidth; }

    // Across the track, in m to the right of the middle.
    static constexpr float kerbWidth = 1.1f, tyreWallDepth = 0.7f, pitWallThickness = 0.4f, garageDepth = 11;
    float LeftEnd() const { return -(leftWidth + verge); }  // the left end of the mown ground
    float RightEnd(float distance) const;
    float LeftRail() const { return LeftEnd() + railInset; }
    float RightRail(float distance) const { return RightEnd(distance) - railInset; }
    bool HasTyreWall(const TrackSample& sample) const;  // tyres stand before the rail outside of a bend
    float PitWall() const { return (rightWidth + pitMiddle - pitWidth / 2) / 2; }
    float StallMiddle() const { return pitMiddle + pitWidth / 2 + 2.2f; }
    float GarageFront() const { return pitMiddle + pitWidth / 2 + 8; }
    float ApronEnd(float distance) const;  // the paved ground before and under the garages

    // Along the track, in m after the start line.
    static constexpr int gridPlaces = 104;
    static constexpr float stallLength = 8;
    float Stall(int number) const {
        return lastStall - stallLength * float(number);
    }  // stall 0 is nearest the exit
    float PitInLine() const { return Stall(stallCount - 1) - pitLineMargin; }
    float PitOutLine() const { return lastStall + pitLineMargin; }
    float PitWallStart() const { return pitRamp - pitEntry; }
    float PitWallEnd() const { return pitExit - pitRamp * 0.8f; }
    // Place and half the length of the grandstand, which is on the left.
    static constexpr float standMiddle = -25, standHalfLength = 55;
    bool IsAtStand(float distance) const {
        return std::fabs(SignedDistance(distance) - standMiddle) < standHalfLength + 5;
    }
    float GridRow() const;  // the length of a row
    float GridLength() const { return GridRow() * (gridPlaces / 2 + 1); }
    Spot GridPlace(int place) const;  // the front of its painted box

  private:
    static constexpr float railInset = 0.8f, pitLineMargin = 25;

    void Interpolate(const std::vector<Vec3>& points, float spacing, const Vec3& start);
    void FindLine(float TrackSample::*line, float leftmost, float rightmost);
};
