// Answers for what is not built yet: the pieces that stand here are missing.
#include "ai/driver/aidriver.h"
#include "ai/driver/dialog.h"
#include "ai/editor/waypointeditor.h"
#include "ai/path/aidatabase.h"

void AIDatabase::UpdateSurfaceFactors(Vehicle&) {}

void AIDriver::SetTalentDefaults() {}
void AIDriver::LoadTalent(std::string_view) {}
void AIDriver::PlanPitStops() {}
int32_t AIDriver::GetPlannedPitLap(int) const { return INT32_MAX; }
void AIDriver::CheckPitStrategy() {}
void AIDriver::CheckCondition() {}
void AIDriver::RequestPit() {}
void AIDriver::CancelPitRequest() {}
void AIDriver::DelayPlannedStops(int32_t) {}
bool AIDriver::PrepareStopAtPit() { return true; }
void AIDriver::FinishPitStop() {}
bool AIDriver::IsSessionDone() const { return false; }
int32_t AIDriver::ChooseCompoundFromWetness() { return 0; }
void AIDriver::SendPendingChat() {}
void AIDriver::SendChat(std::string_view) const {}
void AIDriver::Unload() {}
void Dialog::Load() {}
void Dialog::Clear() {}
void WaypointEditor::Update() {}
void WaypointEditor::OnTrackLoaded() {}
void WaypointEditor::OnSessionStart() {}
void WaypointEditor::OnTrackReleased() {}
void WaypointEditor::OnSpecialWaypointsRemoved() {}
bool AIDatabase::BuildPathFromASE() { return false; }
bool AIDatabase::ImportLocationsFromASE(ImportedLocations) { return false; }
