// Two ways to show a value, in the cockpit and on the HUD: a needle that turns, and a picture that is
// revealed. Without its texture a gauge draws nothing; without a target it draws onto the screen.
#pragma once

#include <limits>
#include <vector>

#include "hud/drawing/flat.h"

// A needle. Its picture points up, and turns about its middle.
class NeedleGauge {
  public:
    float startAngle = 0, endAngle = 0;  // degrees, counter-clockwise from the right
    bool clockwise = true;

    void LoadNeedles(std::string_view needleFile, std::string_view peakFile);
    void Place(PixelPoint newPivot, FlatPoint scale);  // scale of the needle's texture; 0 keeps the size
    void SetValue(float fraction);                     // share of the range; the needle stops at both ends
    void ResetPeak() { peak = std::numeric_limits<float>::lowest(); }
    float GetAngle(float fraction) const;  // degrees
    float GetValue() const { return value; }
    float GetPeak() const { return peak; }
    void Draw(Texture* target = nullptr) const;

  private:
    struct Needle {
        OwnedTexture texture;
        OwnedPolygon polygon;
    };
    void Draw(const Needle& one, float fraction, Texture* target) const;

    Needle needle, peakNeedle;
    PixelPoint pivot, size;
    float value = 0, peak = std::numeric_limits<float>::lowest();
};

// Shows the rectangle of its texture between the first point of a path and the one that the value has
// reached.
class BarGauge {
  public:
    BarGauge(std::string_view textureFile, const FlatRect& pixels, std::vector<FlatPoint> points);

    struct Shown {
        FlatRect screen, texels;
    };
    Shown GetShownPart(float fraction) const;
    void Draw(float fraction, Texture* target = nullptr) const;

  private:
    OwnedTexture texture;
    OwnedPolygon polygon;
    FlatRect screen;
    std::vector<FlatPoint> path;
};
