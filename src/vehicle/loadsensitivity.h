// How a tyre's grip falls as its load rises.
#pragma once

// A cubic that starts at the multiplier with the given slope, and ends level at the end load. Beyond that
// load the grip stays as it is.
struct LoadSensitivityCurve {
    double c3 = 0, c2 = 0, c1 = 0, c0 = 1;
    double endLoad = 0;  // N

    // `sensitivity` is what is left of the grip at the end load, 0 to 1. False when the values allow no such
    // curve: then it is level.
    bool Fit(double load, double multiplier, double slope, double sensitivity);
    double At(double load) const {
        const double x = load < endLoad ? load : endLoad;
        return ((c3 * x + c2) * x + c1) * x + c0;
    }
};

struct LoadSensitivityCurveF {
    float c3 = 0, c2 = 0, c1 = 0, c0 = 1;
    float endLoad = 0;

    bool Fit(float slope, float sensitivity, float load);
    float At(float load) const {
        const float x = load < endLoad ? load : endLoad;
        return ((c3 * x + c2) * x + c1) * x + c0;
    }
};
