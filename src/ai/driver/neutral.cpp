// Answers for the driving, which is not built yet.
#include "ai/driver/aidriver.h"

void AIDriver::Restart(bool) {}
void AIDriver::ResetForSession() {}
void AIDriver::Reset(int) {}
void AIDriver::SetSlipReaction(float, float) {}
void AIDriver::ClearWaypointOccupancy() {}
bool AIDriver::UpdatePathPosition() { return true; }
void AIDriver::RegisterWaypointOccupancy() {}
void AIDriver::Update() {}
void AIDriver::SetState(DriverState newState) { state = newState; }
void AIDriver::OnRaceEvent(RaceEvent) {}
void AIDriver::StartRacing() {}
void AIDriver::Retire() {}
void AIDriver::LeavePit() {}
void AIDriver::FindPitPath() {}
Waypoint* AIDriver::FindCurrentWaypoint() const { return nullptr; }
bool AIDriver::ChangeDrivingLine(int, float, bool, float) { return false; }
void AIDriver::SetPitLaneSpeed(float) {}
void AIDriver::OnLearningChat(std::string_view) {}
std::string_view GetDriverStateName(DriverState) { return {}; }
std::string_view GetRelationName(Relation) { return {}; }
std::string_view GetPassDecisionName(PassDecision) { return {}; }
bool IsTrackLearningMode() { return false; }
