// Answers for what is not built yet: the pieces that stand here are missing.
#include "ai/driver/aidriver.h"
#include "ai/driver/dialog.h"
#include "ai/editor/waypointeditor.h"
#include "ai/path/aidatabase.h"

#include "foundation/tracelog.h"

void AIDatabase::Init() { TRACE(2, "Entered AIDatabase::Init()"); }
void AIDatabase::InitLocationWaypoints() {}
void AIDatabase::Restart() { TRACE(2, "Entered AIDatabase::Restart()"); }
void AIDatabase::Post() { TRACE(2, "Entered AIDatabase::Post()"); }
void AIDatabase::UpdateSurfaceFactors(Vehicle&) {}

AIDriver::AIDriver() = default;
AIDriver::~AIDriver() = default;
void AIDriver::ClearWaypointOccupancy() {}
bool AIDriver::UpdatePathPosition() { return true; }
void AIDriver::RegisterWaypointOccupancy() {}
void AIDriver::Update() {}
bool IsTrackLearningMode() { return false; }
void Dialog::Load() {}
void Dialog::Clear() {}
void WaypointEditor::Update() {}
void AIDriver::Restart(bool) {}
Waypoint* AIDatabase::FindNearestWaypoint(const Vec3&, const Waypoint*, bool) { return nullptr; }
