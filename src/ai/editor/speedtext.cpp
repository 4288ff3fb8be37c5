#include "ai/editor/speedtext.h"

#include "foundation/text.h"
#include "game/settings/speedunit.h"
#include "vehicle/vehicle.h"

namespace {

using Display = EditorDisplay;

std::string FormatSpeed(float speed, double highest = HUGE_VAL) {
    const SpeedUnit& unit = GetSpeedUnit();
    const double shown = speed * unit.perMeterPerSecond;
    return shown > highest ? "--" : FormatText("%.2f%s", shown, unit.name);
}

std::string FormatRadius(float curvature) {
    constexpr float straight = 0.0001f;  // 1/m
    return std::fabs(curvature) <= straight ? "--" : FormatText("%.2fm", 1 / curvature);
}

// The time from the waypoint before; within a run of selected waypoints, the time since the run's first one.
std::string FormatTime(const Waypoint& waypoint, size_t line, float WaypointLine::*time) {
    constexpr int longestRun = 10000;  // a whole lap may be selected
    float sum = waypoint.selected ? 0 : waypoint.lines[line].*time;
    const Waypoint* at = &waypoint;
    for (int steps = 0;
         at->selected && at->prev && at->prev != at && at->prev->selected && steps < longestRun;
         ++steps, at = at->prev)
        sum += at->lines[line].*time;
    return FormatText("%.4fs", sum);
}

std::string FormatValue(const Waypoint& waypoint, size_t line, int32_t kind, const Vehicle& car) {
    constexpr double flatOut = 450;  // in the unit that is shown, km/h or mph
    const WaypointLine& entry = waypoint.lines[line];
    switch (kind) {
        case Display::calculatedSpeed:
            return FormatSpeed(car.EstimateCornerSpeed(entry.gravity, entry.crestCurvature,
                                                       entry.turnCurvature, waypoint.grip),
                               flatOut);
        case Display::recordedSpeed:
            return FormatSpeed(entry.recordedSpeed);
        case Display::aiSpeed:
            return FormatSpeed(entry.testSpeed);
        case Display::aiThinking:
            return FormatSpeed(waypoint.lastCarSpeed);
        case Display::radius:
            return FormatRadius(entry.turnCurvature);
        case Display::crestRadius:
            return FormatRadius(entry.crestCurvature);
        case Display::recordedTime:
            return FormatTime(waypoint, line, &WaypointLine::recordedTime);
        case Display::aiTime:
            return FormatTime(waypoint, line, &WaypointLine::testTime);
        case Display::driftMode:
            return entry.flags < driftTypeUnit
                       ? "no drift"
                       : FormatText("drifttype_%d", int(entry.flags / driftTypeUnit) - 1);
        default:
            return std::to_string(kind == Display::id ? waypoint.index : waypoint.turnLabel);
    }
}

bool IsLocked(const WaypointLine& entry, int32_t kind) {
    const bool speed = kind == Display::calculatedSpeed;
    return (entry.flags & WaypointLine::turnLocked && (speed || kind == Display::radius)) ||
           (entry.flags & WaypointLine::crestLocked && (speed || kind == Display::crestRadius));
}

}  // namespace

SpeedText DescribeWaypoint(const Waypoint& waypoint, const EditorDisplay& display, const Vehicle& car) {
    SpeedText label;
    for (size_t slot = 0; slot < display.visibleLines.size(); ++slot) {
        if (display.visibleLines[slot] == Display::noLine) continue;
        const auto line = size_t(display.visibleLines[slot]);
        const int32_t kind = display.textKinds[slot];
        label.text += FormatValue(waypoint, line, kind, car);
        if (slot == 0) {
            const WaypointLine& entry = waypoint.lines[line];
            const bool locked = IsLocked(entry, kind);
            label.setByHand = locked || (kind == Display::driftMode && entry.flags >= driftTypeUnit);
            if (locked) label.text += '*';
        }
        label.text += ' ';
    }
    return label;
}
