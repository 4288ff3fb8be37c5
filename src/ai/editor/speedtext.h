// The label that the path editor writes beside a waypoint: a value for each visible driving line.
#pragma once

#include <string>

#include "ai/editor/editorstate.h"

class Vehicle;

struct SpeedText {
    std::string text;
    bool setByHand = false;  // the first line's value: a locked curvature, or a drift type
};

[[nodiscard]] SpeedText DescribeWaypoint(const Waypoint& waypoint, const EditorDisplay& display,
                                         const Vehicle& car);
