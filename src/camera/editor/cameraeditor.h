// The editor for the cameras of the track and of the player's vehicle.
#pragma once

#include "foundation/vector.h"

class View;

[[nodiscard]] bool IsCameraEditorActive();
[[nodiscard]] bool IsTracksidePreviewOn();
[[nodiscard]] View* GetCameraEditorView();          // through which one flies
void UpdateCameraEditor(const Vec3& viewPosition);  // every frame, also while it is closed
void DrawCameraEditorOverlay();
void EnterCameraEditor();
void LeaveCameraEditor();
[[nodiscard]] bool AskToSaveCameras();  // true when no change is unsaved; else it asks
