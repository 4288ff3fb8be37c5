// The outer two of three screens: views that look one field of view to each side of the main one.
#pragma once

#include <array>

class View;

// How the picture of a screen is corrected. That of the centre screen can be set, but has no effect.
struct ViewAdjustment {
    bool useAdjust = false;
    float xOffset = 0, yOffset = 0;  // fractions of the whole picture
    float widthMult = 1, heightMult = 1;
    float xCenter = 0, yCenter = 0;  // pixels
    float hFovMult = 1, vFovMult = 1;
    float pitchOffset = 0, yawOffset = 0, rollOffset = 0;  // can be set, but have no effect
};

class SideViews {
  public:
    enum Screen : size_t { left, centre, right };
    std::array<ViewAdjustment, 3> adjustments;

    void SetupSideViews(View& mainView);
    // Called after the main view was placed; false with one screen.
    bool PlaceSideViews(View& mainView) const;

  private:
    std::array<View*, 3> views{};
};
