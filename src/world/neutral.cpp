// Answers for what is not built yet: the pieces that stand here are missing.
#include "camera/cameramanager.h"
#include "scene/scene.h"
#include "world/effects/reaction.h"
#include "world/postfx/hdrstate.h"
#include "world/postfx/postfx.h"
#include "world/sky/cloudtextureset.h"
#include "world/sky/sunocclusion.h"
#include "world/specialfx.h"
#include "world/vehiclegraphics/deformation.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"
#include "world/weather/weather.h"
#include "world/weather/weathersample.h"
#include "world/weather/weatherschedule.h"

#include "foundation/tracelog.h"

void Weather::Init() { TRACE(2, "Entered Weather::Init()"); }
void Weather::Restart() { TRACE(2, "Entered Weather::Restart()"); }
void Weather::UpdateFrame() {}
void Weather::SampleStep(double) {}
void Weather::GriplineStep(double, int) {}
void Weather::UpdateStep() {}
int Weather::FindMeshTriangles(const Mesh&) const { return -1; }
bool Weather::HasNightLights() const { return true; }
void Weather::Post() { TRACE(2, "Entered Weather::Post()"); }
void WeatherSchedule::SetDefaults() {}
int32_t WeatherSchedule::GetNodeValue(int32_t, int32_t, Field) const { return 0; }
void Weather::SetWetWeekend(bool) {}
bool VidMan::PlayMovie(std::string_view) { return false; }
SunOcclusion* GetSunOcclusion() { return nullptr; }
const WeatherSample& GetPhysicsWeather() {
    static const WeatherSample dry;
    return dry;
}
const WeatherSample& GetShownWeather() { return GetPhysicsWeather(); }
void Weather::ReceiveSample(const GameEvent&) {}
void Weather::ReceiveGripline(const GameEvent&) {}
void Weather::SetLightning(float) {}
void SpecialFX::AddWallSkid(const Vec3&, const Vec3&, float) {}
void CloudTextureSet::ReceiveCloudMap(const GameEvent&) {}
bool Weather::IsWetWeekend() const { return false; }
float GetAmbientLightLevel() { return 1; }
float GetNightLightThreshold() { return 0; }
const HdrState* GetHdrState() { return nullptr; }
void SpecialFX::EmitTireEffects(const VehicleEffects::Wheel&, const TerrainMaterial&, const Emission&) {}
void SpecialFX::EmitEngineEffects(const std::array<float, 3>&, const Emission&) {}
void SpecialFX::UpdateSkids(int, int, const TerrainMaterial&, const Vec3&, const Vec3&) {}
void Reaction::Parse(const ConfigLine&) {}
bool Reaction::Equals(const Reaction&) { return false; }
void Reaction::CreateParticles(int, bool) {}
void Reaction::Update() {}
void Reaction::ReleaseAllParticles() {}
void Reaction::Release() {}
void PostFX::Init(Scene*, bool, bool, const std::vector<FoundFile>&) {}
void PostFX::Restart() {}
void PostFX::Update(double) {}
void PostFX::ResetHistory() {}
void PostFX::Release() {}
void VehicleGraphics::SetTyreProfiles(const std::array<WheelCollisionProfile, 4>&) {}
void VehicleDeformation::Setup(VehicleGraphics&) {}
void VehicleDeformation::PushTyreDeflection(int, const FrameWheelRecord&) {}
void VehicleDeformation::DeformSuspension(VehicleGraphics&, int) {}
void VehicleDeformation::Release() {}
void Weather::SetupGripline() {}
void Weather::AddRoadReflector(Instance&) {}
double Weather::GetShownWetness() const { return 0; }
ClockTime Weather::GetDisplayedClock() const { return {}; }
// The sky is the track's own model, which follows the camera.
void Weather::UpdateSkyAndRain() {
    const View* view = cameraManager->GetActiveView();
    Instance* sky = vidMan->trackScene->FindInstance("SKYBOXI");
    if (view && sky) sky->SetPosition({view->eyePoint.x, sky->GetPosition().y, view->eyePoint.z});
}
