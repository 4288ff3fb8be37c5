// Answers for what is not built yet: the pieces that stand here are missing.
#include "world/cockpit/cockpitview.h"
#include "world/effects/reaction.h"
#include "world/postfx/hdrstate.h"
#include "world/postfx/postfx.h"
#include "world/render.h"
#include "world/scenemovers.h"
#include "world/sky/cloudtextureset.h"
#include "world/sky/sunocclusion.h"
#include "world/specialfx.h"
#include "world/terrainmaterial.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vehiclegraphics/vehicleskins.h"
#include "world/vidman.h"
#include "world/weather/weather.h"
#include "world/weather/weathersample.h"
#include "world/weather/weatherschedule.h"

#include "foundation/tracelog.h"

void SpecialFX::Enter() { TRACE(2, "Entered SpecialFX::Enter()"); }
void SpecialFX::Setup() { TRACE(2, "Entered SpecialFX::Setup()"); }
void SpecialFX::Init() { TRACE(2, "Entered SpecialFX::Init()"); }
void SpecialFX::Restart() { TRACE(2, "Entered SpecialFX::Restart()"); }
void SpecialFX::Update() {}
void SpecialFX::ClearAllParticles() {}
int SpecialFX::FindTerrainMaterial(std::string_view) const { return -1; }
void SpecialFX::Post() { TRACE(2, "Entered SpecialFX::Post()"); }
void SpecialFX::Exit() { TRACE(2, "Entered SpecialFX::Exit()"); }
void Weather::Init() { TRACE(2, "Entered Weather::Init()"); }
void Weather::Restart() { TRACE(2, "Entered Weather::Restart()"); }
void Weather::UpdateFrame() {}
void Weather::SampleStep(double) {}
void Weather::GriplineStep(double, int) {}
void Weather::UpdateStep() {}
int Weather::FindMeshTriangles(const Mesh&) const { return -1; }
void Weather::Post() { TRACE(2, "Entered Weather::Post()"); }
void WeatherSchedule::SetDefaults() {}
int32_t WeatherSchedule::GetNodeValue(int32_t, int32_t, Field) const { return 0; }
void Weather::SetWetWeekend(bool) {}
bool VidMan::PlayMovie(std::string_view) { return false; }
void VidMan::LoadingScreen(float, bool) {}
void VidMan::SetLoadingBarLayout() {}
SunOcclusion* GetSunOcclusion() { return nullptr; }
double SampleSurfaceNoise(double, double, const TerrainMaterial&) { return 0; }
const WeatherSample& GetPhysicsWeather() {
    static const WeatherSample dry;
    return dry;
}
void ApplyEyePointOffset(VehicleSlot&, const Vec3&) {}
void Weather::ReceiveSample(const GameEvent&) {}
void Weather::ReceiveGripline(const GameEvent&) {}
void Weather::SetLightning(float) {}
void SpecialFX::AddWallSkid(const Vec3&, const Vec3&, float) {}
void CloudTextureSet::ReceiveCloudMap(const GameEvent&) {}
void VehicleGraphics::StartBackfire() {}
int VehicleGraphics::AddImpact(const Vec3&, const Vec3&) { return 0; }
struct VehicleGraphics::Fittings {};
VehicleGraphics::VehicleGraphics() = default;
VehicleGraphics::~VehicleGraphics() = default;
SpecialFX::SpecialFX() = default;
SpecialFX::~SpecialFX() = default;
Render::Render() = default;
Render::~Render() = default;
void VehicleGraphics::SoftenImpacts() {}
VehicleGraphics::EyePoint VehicleGraphics::GetDriverEyePoint() const { return {}; }
void ApplyVehicleSkins(VehicleSlot&, int, std::string_view) {}
bool Weather::IsWetWeekend() const { return false; }
float GetAmbientLightLevel() { return 1; }
float GetNightLightThreshold() { return 0; }
const HdrState* GetHdrState() { return nullptr; }
VehicleGraphics::EyePoint VehicleGraphics::GetCameraReference() const { return {}; }
VehicleGraphics::EyePoint VehicleGraphics::GetTvCockpitPoint() const { return {}; }
VehicleGraphics::EyePoint VehicleGraphics::GetTrackingTarget(const Vec3&, float) const { return {}; }
VehicleGraphics::RearviewEye VehicleGraphics::GetRearviewEye() const { return {}; }
void VehicleGraphics::SetVehicleViewMode(VehicleViewMode mode, bool) { viewMode = mode; }
void VehicleGraphics::UpdateCockpitMirrors() {}
