// Answers for what is not built yet: the pieces that stand here are missing.
#include "ai/editor/waypointeditor.h"
#include "ai/path/aidatabase.h"

void WaypointEditor::Update() {}
void WaypointEditor::OnTrackLoaded() {}
void WaypointEditor::OnSessionStart() {}
void WaypointEditor::OnTrackReleased() {}
void WaypointEditor::OnSpecialWaypointsRemoved() {}
bool AIDatabase::BuildPathFromASE() { return false; }
bool AIDatabase::ImportLocationsFromASE(ImportedLocations) { return false; }
void WaypointEditor::OnStartLineCrossed() {}
bool WaypointEditor::IsActive() const { return false; }
void WaypointEditor::DrawOverlay() {}
void EnterWaypointEditor() {}
void LeaveWaypointEditor() {}
