// Small things that all parts of the driving need.
#pragma once

#include <cmath>
#include <optional>
#include <string>
#include <utility>

#include "ai/driver/aidriver.h"
#include "ai/path/waypoint.h"
#include "foundation/units.h"

// From a to b the shorter way round, for angles that lie within one turn.
inline float WrapAngleDifference(float a, float b) {
    const float difference = b - a;
    return difference >= piF ? difference - 2 * piF : difference <= -piF ? difference + 2 * piF : difference;
}

// The angle between two directions, seen from above; 0 to pi.
inline float AngleBetween(const Vec3& a, const Vec3& b) {
    return std::abs(WrapAngleDifference(std::atan2(a.x, a.z), std::atan2(b.x, b.z)));
}

inline float SignOf(Side side) { return side == Side::left ? -1 : 1; }
inline Side SideOf(float lateral) { return lateral > 0 ? Side::right : Side::left; }
inline Side Opposite(Side side) { return side == Side::left ? Side::right : Side::left; }

// m to the right of the waypoint.
inline float LateralPositionAt(const Waypoint& waypoint, const Vec3& point) {
    const Vec3 offset = point - waypoint.position;
    return offset.x * waypoint.perpendicular.x + offset.z * waypoint.perpendicular.z;
}

// m beyond the nearer edge; below 0 on the road.
inline float DistanceOffRoad(const Waypoint& waypoint, float lateral) {
    return lateral < 0 ? -lateral - waypoint.roadLeft : lateral - waypoint.roadRight;
}
inline bool IsOutsideWidth(const Waypoint& waypoint, float lateral) {
    return DistanceOffRoad(waypoint, lateral) > 1.5f;
}

inline const Vec3& DirectionAt(const Waypoint& waypoint) { return waypoint.lines[0].direction; }

// The index of the waypoint's line that has the shape of the line `lineId`.
inline size_t LineIndexOf(const Waypoint& waypoint, int lineId) {
    const size_t count = waypoint.lines.size();
    if (lineId >= LineId::first && size_t(lineId - LineId::first) < count)
        return size_t(lineId - LineId::first);
    return lineId == LineId::fastestCopy || count < 2 ? 0 : 1;
}
inline const WaypointLine& LineOf(const Waypoint& waypoint, int lineId) {
    return waypoint.lines[LineIndexOf(waypoint, lineId)];
}

// The side on which a driver gets round a car that stands at that waypoint. It stays the same on the way
// there.
Side ChooseWayRound(const AIDriver& driver, const AIDriver& standing, const Waypoint& waypoint);

// The main path's waypoint beside one of the pit lane, where that lane runs on the road itself: its cars are
// on the main path too.
inline Waypoint* MainPathPartnerOf(const Waypoint& waypoint) {
    const bool shared = waypoint.branchId == Waypoint::firstPitLane && waypoint.branch &&
                        waypoint.branch->branchId == Waypoint::mainPath;
    return shared ? waypoint.branch : nullptr;
}

// s of the session; 0 while it is being prepared.
float GetSessionTime();
float SquaredDistanceTo(const AIDriver& driver, const VehicleSlot::Place& place);  // m²
float PickFirstMistakeTime();  // s from the start of a session
// The line, from `LineId`, that the waypoint editor makes everybody take; 0 when it leaves the choice.
int GetEditorLine();
bool DoesEditorForceAnyLine();
// m/s² by which the car slows with both pedals up.
float CoastDeceleration(const AIDriver& driver);
// Nobody may pass: a full-course yellow is pending and the rules freeze the order.
bool IsOrderFrozen();
// The track learning file's name, without a folder; empty without a track.
std::string GetTrackLearningFileName();
// The line on the side of the road on which the slot has its grid place.
int GetGridColumnLine(const VehicleSlot& slot);
// Sends the driver along the spur that ends at its grid place.
void HeadForGridPlace(AIDriver& driver);
// Sends the driver off at the green light; false while it has not yet reacted to that.
bool OnGreen(AIDriver& driver);
// One step of the wait for the green light.
void RevOnGrid(AIDriver& driver);
void DriveInFormation(AIDriver& driver);
float FormationSpeed();    // m/s, less while the safety car gathers the field
float GetSafetyCarPace();  // m/s
// Laps up to the flag, including the one under way. Where a race ends by time, it is the number that the
// driver expects.
int64_t CountLapsToGo(const AIDriver& driver);
void ChooseDryTyresForStint(AIDriver& driver, float laps);
void FileUpUnderYellow(AIDriver& driver);
void HeadForPitsUnderYellow(AIDriver& driver);
void GainPositionUnderYellow(AIDriver& driver);
void SetFormationLine(AIDriver& driver);
// Takes the blocking line when a car attacks, if the driver has one.
void Defend(AIDriver& driver);

// --- a car that has broken down -------------------------------------------------------------------
bool IsBrokenDown(const AIDriver& driver);  // badly damaged or out of fuel, and has to get off the road
bool IsDisabled(const Vehicle& car);        // the car cannot drive on at all
std::optional<Side> ChooseSideToPark(const AIDriver& driver);
void AimOffRoad(AIDriver& driver, Side side);
void PullOver(AIDriver& driver);
