// Answers for what is not built yet: the pieces that stand here are missing.
#include "camera/cameramanager.h"
#include "hud/onscreen.h"

#include "foundation/tracelog.h"

void OnScreen::Enter() { TRACE(2, "Entered OnScreen::Enter()"); }
void OnScreen::Setup() { TRACE(2, "Entered OnScreen::Setup()"); }
void OnScreen::Init() { TRACE(2, "Entered OnScreen::Init()"); }
void OnScreen::Restart() { TRACE(2, "Entered OnScreen::Restart()"); }
void OnScreen::Post() { TRACE(2, "Entered OnScreen::Post()"); }
void OnScreen::Exit() { TRACE(2, "Entered OnScreen::Exit()"); }
void UpdateHudEditor() {}
void StartDemoModeHeader() {}
void RequestTvOverlayPage(int32_t) {}
int32_t GetTvOverlayPage() { return noTvOverlayPage; }
void SetTvOverlayRaceTable(bool) {}
void OnAutomaticPitMenuEvent(bool) {}
void RevertTemporaryHudOption() {}
std::optional<float> GetLastPitMenuChange() { return {}; }
void CreateGridMarker() {}
void OnScreen::DrawFrame() { DrawVirtualMirror(); }
void UpdateGridMarker() {}
