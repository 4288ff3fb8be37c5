// Each frame: the vehicle's model takes the pose and the state that the simulation has last handed over.

#include "camera/cameramanager.h"
#include "content/contentfile.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/vehicleslot.h"
#include "scene/scene.h"
#include "vehicle/vehicle.h"
#include "world/effects/effectsclock.h"
#include "world/vehiclegraphics/vehiclefittings.h"
#include "world/vidman.h"
#include "world/weather/weather.h"

namespace {

Matrix33 ToFloat(const Matrix33d& precise) {
    Matrix33 matrix;
    for (int i = 0; i < 3; ++i) matrix.SetColumn(i, Vec3(precise.Column(i)));
    return matrix;
}

// Models with up to two looks for tyres show slicks and wet tyres; with more looks, each compound has its
// own.
int GetTyreLook(const VehicleGraphics& graphics, int compound) {
    if (graphics.GetCockpitInfo().graphicalTireCompounds > 2) return compound;
    const TireBrand* const brand = graphics.slot->vehicle->tireBrand;
    const TireCompound* const fitted = brand ? brand->GetCompound(compound) : nullptr;
    return fitted && fitted->WetWeather;
}

void TakeWheels(VehicleGraphics& graphics, const FrameState& state, float ahead) {
    for (int i = 0; i < 4; ++i) {
        if (state.partStates[size_t(i)] == Vehicle::partOff) continue;
        const FrameWheelRecord& wheel = state.wheels[size_t(i)];
        Matrix33 tyre = ToFloat(wheel.pose.orientation);
        tyre.RotateX(float(wheel.pose.spin) * ahead);
        graphics.SetWheelTransforms(i, Vec3(wheel.pose.position), tyre, ToFloat(wheel.pose.upright));
        graphics.SetTyreCompound(i, GetTyreLook(graphics, wheel.compound));
        graphics.SetWheelBlurFrame(i, float(wheel.pose.spin));
        graphics.fittings->deformation.PushTyreDeflection(i, wheel);
    }
}

// The distance from the camera in m, seen from above.
float GetCameraDistance(const VehicleGraphics& graphics) {
    const View* view = cameraManager->GetActiveView();
    if (!view) return 0;
    const Vec3 offset = graphics.body.position - view->eyePoint;
    return std::hypot(offset.x, offset.z);
}

}  // namespace

// --- what the simulation hands over ---------------------------------------------------------------

void VehicleGraphics::TakeFrameState(const FrameState& state, double time) {
    Expect(!physicsThread->IsCurrentThread());
    constexpr double mostAhead = 0.055;  // s
    if (!state.position.IsFinite() || !state.velocity.IsFinite() || !state.angularVelocity.IsFinite()) return;
    const float ahead = float(std::clamp(time - state.time, -mostAhead, mostAhead));
    Matrix33 orientation = state.orientation;
    if (const float rate = state.angularVelocity.Length(); rate > 0)
        orientation.RotateAxisAngle(rate * ahead, state.angularVelocity / rate);
    SetVehicleTransform(orientation, state.position + state.velocity * ahead, orientation.GetEuler());

    controlMode = state.controlMode;
    velocity = state.velocity;
    steering = std::clamp(state.steering, -1.f, 1.f);
    engineSpeed = state.engineSpeed;
    effects = state.effects;
    flapTargets = {float(state.frontFlapOpen), float(state.rearFlapOpen)};
    warningLight = state.warningLight;
    fadeDistance = state.fadeDistance, fadeAmount = state.fadeAmount;
    fittings->head = state.headPose;
    fittings->acceleration = state.localAcceleration;
    fittings->throttle = state.throttle;
    fittings->scrapeIntensity = state.scrapeIntensity;
    fittings->floorPoint = state.scrapePoint;
    fittings->chainSpeed = float(state.wheels[2].pose.spin + state.wheels[3].pose.spin) / 2;
    fittings->switches = {.head = state.headlightsOn,
                          .brake = state.brakeLightsOn,
                          .reverse = state.gear == -1,
                          .rain = state.pitLimiterOn};
    if (std::exchange(driverShown, state.driverShown) != state.driverShown)
        SetVehicleViewMode(viewMode, true);
    TakePartStates(*this, state);
    TakeWheels(*this, state, ahead);
    TakeSparks(*slot->vehicle, *fittings);
    for (int wiper = 0; wiper < int(fittings->wipers.size()); ++wiper)
        if (fittings->wipers[size_t(wiper)].state != slot->wiperState) SetWiperState(wiper, slot->wiperState);
}

void VehicleGraphics::SetVehicleTransform(const Matrix33& orientation, const Vec3& position,
                                          const Vec3& angles) {
    referencePosition = position;
    body.orientation = orientation;
    body.angles = angles;
    body.position = position + orientation * originOffset;
}

// --- the model follows ----------------------------------------------------------------------------

void VehicleGraphics::Update() {
    Expect(!physicsThread->IsCurrentThread());
    if (!body.instance) return;
    const float frameTime = float(vidMan->graphicsStep);
    for (size_t i = 0; i < flapTargets.size(); ++i) fittings->flaps[i].Step(flapTargets[i], frameTime);
    if (!slot->shown) return fittings->lights.SwitchOff();

    constexpr int framesPerGarageTest = 16;
    if (++fittings->frameCounter % framesPerGarageTest == 0) ChooseGarageDetail(*this);
    fittings->helmet.UpdateHeadMotion(fittings->acceleration, velocity.Length(), frameTime);
    EmitGroundEffects(*this);
    body.Place();
    if (body.instance->flags & Instance::reflected) SetReflectionPlane(*this);

    // Beyond this distance only trackside cameras, which have long lenses, show how wheels and suspension
    // move.
    constexpr float detailRange = 400;  // m
    const float distance = GetCameraDistance(*this);
    if (distance < detailRange || !cameraManager->IsAttachedCurrent()) {
        PlaceWheels(*this);
        BendSuspension(*this, distance);
        ShowSteering(*this);
    }
    fittings->switches.warning = warningLight;
    if (viewMode == VehicleViewMode::exterior && !IsViewed() && !body.instance->IsRendered())
        fittings->lights.SwitchOff();  // there are more vehicles than the player wants to see
    else
        fittings->lights.Update(fittings->switches, GetEffectsTime(), weather->GetShownWetness());
    ShowEngine(*this, frameTime);
    ShowRainAndWipers(*fittings, frameTime);
}

void VehicleGraphics::UpdateCockpitDisplay() {
    // An opponent's car may have been loaded without its instruments. They are set up as soon as the player
    // drives the car or looks out of it. For that, the car's files are opened again.
    const bool isInside =
        slot->IsPlayer() || viewMode == VehicleViewMode::cockpit || viewMode == VehicleViewMode::tvCockpit;
    if (isInside && body.instance && !fittings->display.IsSetUp()) {
        const VehicleArchives archives(slot->vehicleFolder);
        MasAddSearchPath(slot->vehicleFolder, true);
        fittings->display.Setup(fittings->info, *body.instance);
        MasRemoveSearchPath(slot->vehicleFolder, true);
    }
    fittings->display.Update(*slot);
}

void VehicleGraphics::ClearCockpitDisplay() { fittings->display.Clear(); }
