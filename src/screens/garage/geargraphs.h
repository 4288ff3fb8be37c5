// Two pictures of the gearing: how the engine's speed rises and falls on the way through the gears.
#pragma once

#include "ui/widgets/picture.h"

// With its own frame and axes. It is empty unless the pointer is on a spin box of the gears.
class Options_PictureGarageGraph : public Options_Picture {
  public:
    void Draw() override;
};

// Over the picture of its attribute set. Offset pair 0 is where the car stands, pair 1 where it does 100 km/h
// or mph at the rev limit.
class Options_PictureGarageGearRatios : public Options_Picture {
  public:
    void Draw() override;
};

// From 0 to a round number that the largest value does not exceed.
struct GraphAxis {
    explicit GraphAxis(double largest);

    double step = 1;  // between two lines of the grid
    int intervals = 1, labelEvery = 1;

    float GetFraction(double value) const;
};
