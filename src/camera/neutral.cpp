// Answers for what is not built yet: the pieces that stand here are missing.
#include "camera/editor/cameraeditor.h"

bool IsCameraEditorActive() { return false; }
bool IsTracksidePreviewOn() { return false; }
View* GetCameraEditorView() { return nullptr; }
void UpdateCameraEditor(const Vec3&) {}
void LeaveCameraEditor() {}
bool AskToSaveCameras() { return true; }
void DrawCameraEditorOverlay() {}
void EnterCameraEditor() {}
