// Two pictures of the gearing: how the engine's speed rises and falls on the way through the gears.
#pragma once

#include "ui/widgets/picture.h"

// Draws the gears with their axes in a frame, which stays empty while the pointer is on a spin box of
// something else.
class Options_PictureGarageGraph : public Options_Picture {
  public:
    void Draw() override;
};

// Draws the gears over the picture of its attribute set. Offset pair 0 is the point of a car that stands,
// pair 1 that of one that does 100 km/h or mph at the rev limit.
class Options_PictureGarageGearRatios : public Options_Picture {
  public:
    void Draw() override;
};

// An axis from 0 to a round number that is not below the largest value.
struct GraphAxis {
    explicit GraphAxis(double largest);

    double step = 1;  // between two lines of the grid
    int intervals = 1, labelEvery = 1;

    float GetFraction(double value) const;
};
