// Answers for what is not built yet: the pieces that stand here are missing.
#include "camera/cameramanager.h"
#include "camera/editor/cameraeditor.h"
#include "camera/letterboxfade.h"
#include "camera/replay/interpolation.h"
#include "camera/replay/replayman.h"

#include "foundation/tracelog.h"

void ReplayMan::Enter() { TRACE(2, "Entered ReplayMan::Enter()"); }
void ReplayMan::Setup() { TRACE(2, "Entered ReplayMan::Setup()"); }
void ReplayMan::LoadForPlayback() { TRACE(2, "Entered ReplayMan::Init()"); }
void ReplayMan::SaveSessionReplay() { TRACE(2, "Entered ReplayMan::Restart()"); }
void ReplayMan::StepA() {}
void ReplayMan::StepB() {}
bool ReplayMan::Update() { return false; }
void ReplayMan::PoseSlot(int32_t) {}
void ReplayMan::RestoreLive() {}
void ReplayMan::CloseSession(bool) {}
double ReplayMan::GetTargetTime() const { return 0; }
void ReplayMan::Post() { TRACE(2, "Entered ReplayMan::Post()"); }
void ReplayMan::Exit() { TRACE(2, "Entered ReplayMan::Exit()"); }

void FadeScreenOut(float) {}
void FadeScreenIn(float) {}
bool ReplayMan::IsValidReplayFile(std::string_view) { return false; }
void ReplayMan::AddCheckPoint(const GameEvent&) {}
void ReplayMan::SetPlaybackMode(int32_t) {}
void ReplayMan::SetPosition(float) {}
bool ReplayMan::IsPlayingBackwards() const { return false; }

void LetterboxFade::LoadLogos() {}
void LetterboxFade::ReleaseLogos() {}
void LetterboxFade::TakeScreenSize() {}
bool IsCameraEditorActive() { return false; }
bool IsTracksidePreviewOn() { return false; }
View* GetCameraEditorView() { return nullptr; }
void UpdateCameraEditor(const Vec3&) {}
void LeaveCameraEditor() {}
double ReplayMan::GetReplayTimeStep() const { return 0; }
void LetterboxFade::Draw() {}
float LetterboxFade::GetLevel() const { return 0; }
float ReplayMan::GetPositionFraction() const { return 0; }
void ReplayMan::DrawBanner() const {}
void DrawCameraEditorOverlay() {}
bool ReplayMan::IsStopped() const { return false; }
GameEvent ExtrapolateVehicleState(float, float, const GameEvent& source, float) { return source; }
void ClampToTrackWidth(GameEvent&, float) {}
