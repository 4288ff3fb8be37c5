// The details of a vehicle's model. Besides the vehicle graphics, only the cameras and the light editor need
// them.
#pragma once

#include "world/cockpit/cockpitdisplay.h"
#include "world/effects/smokeandskids.h"
#include "world/vehiclegraphics/deformation.h"
#include "world/vehiclegraphics/mirrors.h"
#include "world/vehiclegraphics/movingparts.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vehiclegraphics/vehiclelights.h"
#include "world/vehiclegraphics/wipers.h"

// The profile's "Steering Wheel": what the player sees of his own steering in the cockpit.
enum SteeringDisplay : int32_t { movingWheel, standingWheel, noWheelOrArms, wheelWithoutArms };

struct VehicleGraphics::Fittings {
    CockpitInfo info;

    // --- pieces of the model ---
    Instance *cockpit = nullptr, *suspension = nullptr, *steeringWheel = nullptr;
    Instance *whileWhole = nullptr, *onceDamaged = nullptr;
    DriverFigure driver;
    Helmet helmet;
    std::array<FlapAnimator, 2> flaps;  // front, rear
    std::vector<AuxTyre> auxTyres;
    Backfire backfire;
    Chain chain;
    HeatHaze heatHaze;
    VehicleLights lights;
    std::array<WiperSlot, 4> wipers;
    std::array<RainGlassZone, 2> rainGlass;  // cockpit, body
    RainGlassZone::Rain rain = RainGlassZone::none;
    void SetRain(RainGlassZone::Rain falling);
    std::array<CockpitMirror, 3> mirrors;  // left, centre, right
    MirrorPlane mirrorPlane;
    CockpitDisplay display;
    VehicleDeformation deformation;
    // Offsets of the cockpit, nose and TV cockpit cameras, when a host has sent them.
    std::optional<std::array<Vec3, 3>> sentCameraOffsets;
    float steeringLock = 1;  // degrees from lock to lock that the driver's arms can follow

    // --- of the last frame state ---
    AdvancedVehicleModelBase::HeadPose head;
    Vec3 acceleration;  // m/s2, vehicle's axes
    float throttle = 0;
    float chainSpeed = 0;  // rad/s
    VehicleLights::Switches switches;
    float scrapeIntensity = 0;
    Vec3 floorPoint;  // where the floor scrapes, from the vehicle's position

    // --- from frame to frame ---
    float lodMultiplier = 1;
    uint8_t frameCounter = 0;
    int opacity = 255;
    double effectsTime = 0;  // s, up to which smoke and sparks have been emitted
    std::array<WheelEmitter, 4> wheelEmitters;
    WheelEmitter floorEmitter;
    std::array<SparkEmitter, 17> sparkEmitters;  // the vehicle's emitters, and one where its floor scrapes
    EngineEmitter engineEmitter;
    std::array<WheelSkids, 4> skids;
};

void FindPartsByName(VehicleGraphics& graphics, Instance& model);
void PlaceCameraPoints(VehicleGraphics& graphics, bool ownModel);
void SetTextureDetail(int32_t level);
int32_t ChooseTextureDetail(int32_t controlMode);

// --- each frame ---
void TakePartStates(VehicleGraphics& graphics, const FrameState& state);
void TakeSparks(Vehicle& car, VehicleGraphics::Fittings& fittings);
void ChooseGarageDetail(VehicleGraphics& graphics);
void EmitGroundEffects(VehicleGraphics& graphics);
void PlayGroundSounds(const VehicleGraphics& graphics);
void SetReflectionPlane(const VehicleGraphics& graphics);
void PlaceWheels(VehicleGraphics& graphics);
void BendSuspension(VehicleGraphics& graphics, float cameraDistance);
void ShowSteering(VehicleGraphics& graphics);
void ShowEngine(VehicleGraphics& graphics, float frameTime);
void ShowRainAndWipers(VehicleGraphics::Fittings& fittings, float frameTime);

// Builds a body and four tyres out of boxes. Null when the scene cannot make them.
[[nodiscard]] Instance* BuildPlaceholderVehicle(const std::string& name);
