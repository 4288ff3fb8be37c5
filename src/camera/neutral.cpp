// Answers for what is not built yet: the pieces that stand here are missing.
#include "camera/cameramanager.h"
#include "camera/definitions/localcam.h"
#include "camera/replay/replayman.h"

#include "foundation/tracelog.h"

class AttachedCameraManager {};
class TracksideCameraManager {};

void CameraManager::Init() { TRACE(2, "Entered CamMan::Init()"); }
void CameraManager::Restart() { TRACE(2, "Entered CamMan::Restart()"); }
void CameraManager::Update() {}
void CameraManager::Post() { TRACE(2, "Entered CamMan::Post()"); }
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

std::string_view CameraManager::GetActiveCameraName() const { return {}; }
View* CameraManager::GetActiveView() const { return nullptr; }
void CameraManager::SelectStartingView(int32_t) {}
bool CameraManager::SetViewedSlot(int32_t) { return false; }
CameraManager::CameraManager() = default;
CameraManager::~CameraManager() = default;
oxaCam::oxaBaseCam* CameraManager::GetActiveCamera() const { return nullptr; }
bool CameraManager::IsAttachedCurrent() const { return false; }
bool CameraManager::IsTracksideCurrent() const { return false; }
AttachedKind CameraManager::GetAttachedKind() const { return AttachedKind::none; }
int32_t CameraManager::GetViewType() const { return viewType; }
int32_t CameraManager::GetVehicleViewMode() const { return 0; }
void CameraManager::SelectStartingView() {}
void CameraManager::RestoreDrivingView() {}
void CameraManager::UpdateViewedVehicle() {}
void CameraManager::ResetActiveCamera() {}
void SetCameraFarClipForVehicle(VehicleEntry&) {}
void DrawVirtualMirror() {}
Vec3 GetHeadTrackingOffset() { return {}; }
void CameraManager::StartTvDirector(int32_t, int32_t) {}
void FadeScreenOut(float) {}
void FadeScreenIn(float) {}
bool ReplayMan::IsValidReplayFile(std::string_view) { return false; }
bool CameraManager::SelectView(int32_t, bool) { return false; }
void CameraManager::SetFreeLook(bool) {}
void CameraManager::ApplyFreeLook(bool) {}
void CameraManager::AdvanceTracksideGroup() {}
void ReplayMan::AddCheckPoint(const GameEvent&) {}
void ReplayMan::SetPlaybackMode(int32_t) {}
void ReplayMan::SetPosition(float) {}

int oxaCam::oxaLocalCam::Parse(MasFile&, std::string_view cameraName) {
    name = cameraName;
    return 0;
}
