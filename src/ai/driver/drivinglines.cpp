// The driving lines as an AI driver sees them, and how it changes from one to another.
#include <algorithm>

#include "ai/driver/driving.h"
#include "ai/path/aidatabase.h"
#include "game/physicsthread.h"

namespace {

float LateralOf(const Waypoint& waypoint, int index) {
    return size_t(index) < waypoint.lines.size() ? waypoint.lines[size_t(index)].lateral : 0;
}

bool IsWayBlocked(const AIDriver& driver, int lineId) {
    const Waypoint& ahead = *driver.route.Ahead();
    const DriverTraffic& traffic = driver.traffic;
    const float move =
        AIDriver::GetLineOffset(ahead, lineId) - AIDriver::GetLineOffset(ahead, driver.line.currentLine);
    if (move < 0) return !traffic.leftClear && lineId < driver.FindClosestLine(true);
    if (move > 0) return !traffic.rightClear && lineId > driver.FindClosestLine(true);
    return driver.line.drivingLineCount == 1 && lineId <= LineId::inside && !traffic.rightClear;
}

// The blend begins where the driver aims now, also in the middle of another change.
void BeginBlend(AIDriver& driver) {
    LineChoice& line = driver.line;
    const Waypoint& target = *driver.route.lookAhead[size_t(driver.aim.targetSegment)];
    const bool sameBranch = target.branchId == driver.route.Ahead()->branchId;
    const float aimed = driver.GetBlendedLineOffset(target, driver.lateral.lateralOffset) +
                        std::exchange(driver.lateral.lateralShift, 0.0f);
    driver.lateral.mistakeShift = 0;
    if (line.lineBlend <= 0.5f) line.previousLine = line.currentLine;
    line.lineBlendOffset = sameBranch ? aimed - AIDriver::GetLineOffset(target, line.previousLine) : 0;
}

}  // namespace

float AIDriver::GetLineOffset(const Waypoint& waypoint, int lineId, float extra) {
    switch (lineId) {
        case LineId::fastestCopy:
            return LateralOf(waypoint, 0) + extra;
        case LineId::farInside:
            return LateralOf(waypoint, 1) - 6.5f + extra;
        case LineId::inside:
            return LateralOf(waypoint, 1) - 3.5f + extra;
        case LineId::outside:
            return LateralOf(waypoint, 2) + 3.5f + extra;
        default:
            return LateralOf(waypoint, lineId - LineId::first) + extra;
    }
}

float AIDriver::GetBlendedLineOffset(const Waypoint& waypoint, float extra) const {
    const float current = GetLineOffset(waypoint, line.currentLine, extra);
    if (line.lineBlend <= 0) return current;
    return current +
           (GetLineOffset(waypoint, line.previousLine, line.lineBlendOffset) - current) * line.lineBlend;
}

int AIDriver::FindClosestLine(bool includeFastest) const {
    if (!route.Behind() || (!includeFastest && IsDriving())) return line.currentLine;
    const Waypoint& waypoint = *route.Behind();
    int closest = LineId::first;
    float least = FLT_MAX;
    const int last = std::min(line.drivingLineCount, int(waypoint.lines.size()) - 1);
    for (int index = includeFastest ? 0 : 1; index <= last; ++index) {
        const float distance = std::abs(LateralOf(waypoint, index) - place.lateralPosition);
        if (distance < least) least = distance, closest = LineId::first + index;
    }
    return closest;
}

void AIDriver::SetDrivingLine(int lineId) {
    Expect(HoldsSteps());
    line.lineBlend = 0;
    if (std::exchange(line.currentLine, lineId) != lineId) ResetLateralOffset();
}

void AIDriver::ResetLateralOffset() {
    Expect(HoldsSteps());
    lateral.lateralOffset = 0;
    if (!route.Behind() || route.IsOffMainPath()) {
        line.lineChoiceEarliest = driverClock + 5;
        return;
    }
    aim.nearLateral = GetLineOffset(*route.Behind(), line.currentLine);
    line.lineChoiceEarliest = -1;
    lateral.lateralOffset = place.lineLateralPosition - aim.nearLateral;
}

void AIDriver::ChooseStartLine() { SetDrivingLine(GetGridColumnLine(*slot)); }

int GetGridColumnLine(const VehicleSlot& slot) {
    const bool poleColumn = slot.gridNumber % 2 != 0;
    return poleColumn == aiDatabase->poleSide ? LineId::left : LineId::right;
}

bool AIDriver::ChangeDrivingLine(int lineId, float rate, bool force, float minTime) {
    Expect(HoldsSteps());
    if (line.currentLine == lineId) return true;
    if (const int forced = GetEditorLine()) {
        line.currentLine = forced;
        return false;
    }
    if (!route.Ahead() || !route.Behind()) return false;
    if (!force && !slot->IsSafetyCar() && IsWayBlocked(*this, lineId)) return false;

    BeginBlend(*this);
    line.currentLine = lineId;
    line.lineBlend = 1;
    line.lineBlendRate = rate;
    line.lineChangeLockout = driverClock + (minTime > 0 ? minTime : 10.5f - 6.5f * talent.aggression);
    return true;
}
