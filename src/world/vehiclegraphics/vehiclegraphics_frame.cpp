// Each frame: the vehicle's model takes the pose and the state that the simulation has last handed over.

#include "camera/cameramanager.h"
#include "camera/replay/replayman.h"
#include "collision/trackheight.h"
#include "content/contentfile.h"
#include "foundation/linear.h"
#include "foundation/units.h"
#include "game/framelock.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "input/controller.h"
#include "input/devices/keyboard.h"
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

void TakePartStates(VehicleGraphics& graphics, const FrameState& state) {
    for (int i = 0; i < Vehicle::partCount; ++i) {
        VehiclePart& part = graphics.GetPart(i);
        const bool isWheel = i < Vehicle::frontWingPart;
        if (state.partStates[size_t(i)] == Vehicle::partOff && part.attached)
            isWheel ? graphics.DetachWheel(i) : graphics.DetachPart(part);
        if (state.partStates[size_t(i)] == Vehicle::partOn && part.IsDetached())
            isWheel ? graphics.AttachWheel(i) : graphics.ReattachPart(part);
    }
}

void TakeWheels(VehicleGraphics& graphics, const FrameState& state, float ahead) {
    for (int i = 0; i < 4; ++i) {
        if (state.partStates[size_t(i)] == Vehicle::partOff) continue;
        const FrameWheelRecord& wheel = state.wheels[size_t(i)];
        Matrix33 tyre = ToFloat(wheel.pose.orientation);
        tyre.RotateX(float(wheel.pose.spin) * ahead);
        graphics.SetWheelTransforms(i, Vec3(wheel.pose.position), tyre, ToFloat(wheel.pose.upright));
        graphics.SetTyreCompound(i, wheel.compound);
        graphics.SetWheelBlurFrame(i, float(wheel.pose.spin));
        graphics.fittings->deformation.PushTyreDeflection(i, wheel);
    }
}

// What has begun to scrape since the last frame goes on for a moment.
void TakeSparks(Vehicle& car, VehicleGraphics::Fittings& fittings) {
    if (!std::exchange(car.emittersChanged, false)) return;
    for (size_t i = 0; i < car.effectEmitters.size(); ++i) {
        Vehicle::Emitter& source = car.effectEmitters[i];
        if (source.state == 0) continue;
        SparkEmitter& sparks = fittings.sparkEmitters[i];
        sparks.until = GetEffectsTime() + source.counter * Game::stepLength;
        sparks.velocity = source.velocity;
        sparks.source.amount = 1;
        source.state = 0;
    }
}

// A garage is full of cars that nobody looks at.
void ChooseGarageDetail(VehicleGraphics& graphics) {
    constexpr float garageRadius = 2.5f;  // m
    const Vec3 nose = graphics.ToWorld({0, graphics.bodyBounds.minimum.y, graphics.bodyBounds.minimum.z});
    const Vec3 garage = ReadBetweenSteps([&] { return graphics.slot->GetGarageLocation().position; });
    const bool parked = !graphics.IsViewed() && (nose - garage).Length() < garageRadius;
    const float multiplier = parked ? playerFile->garageDetail.current : 1;
    if (multiplier != graphics.fittings->lodMultiplier) graphics.SetLodMultiplier(multiplier);
}

// m, seen from above.
float GetCameraDistance(const VehicleGraphics& graphics) {
    const View* view = cameraManager->GetActiveView();
    if (!view) return 0;
    const Vec3 offset = graphics.body.position - view->eyePoint;
    return std::hypot(offset.x, offset.z);
}

// The plane y = a x + b z + c that lies nearest to the ground under the four wheels.
Plane FitGroundPlane(const VehicleGraphics& graphics) {
    double equations[3][4] = {};
    for (const WheelGraphics& wheel : graphics.wheels) {
        const Vec3d hub(graphics.ToWorld(wheel.tyre.position));
        const GroundHit ground = QueryTrackGroundHeight(hub, 1);
        const double terms[4] = {hub.x, hub.z, 1,
                                 ground ? ground.height : hub.y - wheel.tyreBounds.maximum.y};
        for (int row = 0; row < 3; ++row)
            for (int column = 0; column < 4; ++column) equations[row][column] += terms[row] * terms[column];
    }
    if (SolveLinear3(equations) != 0) return {{0, 1, 0}, 0};
    const Vec3 normal = Vec3(Vec3d(-equations[0][3], 1, -equations[1][3]).Normalized());
    return {normal, -float(equations[2][3]) * normal.y};
}

void SetReflectionPlane(const VehicleGraphics& graphics) {
    const Plane plane = FitGroundPlane(graphics);
    const auto set = [&](Instance& instance) {
        if (instance.flags & Instance::reflected)
            instance.SetReflectPlane(plane.normal.x, plane.normal.y, plane.normal.z, plane.d);
    };
    set(*graphics.body.instance);
    for (const auto& child : graphics.body.instance->children) set(*child);
}

void PlaceWheels(VehicleGraphics& graphics) {
    for (size_t i = 0; i < graphics.wheels.size(); ++i) {
        WheelGraphics& wheel = graphics.wheels[i];
        wheel.tyre.Place();
        wheel.spindle.Place();
        const float glow = graphics.effects.wheels[i].brakeGlow;
        if (std::exchange(wheel.appliedGlow, glow) == glow) continue;
        const uint32_t alpha = uint32_t(RoundFloatToInt(std::clamp(glow, 0.f, 1.f) * 254));
        for (Mesh* mesh : wheel.glowMeshes)
            if (mesh) mesh->SetAllVertexColors(alpha << 24 | 0xFFFFFF);
    }
    for (const AuxTyre& aux : graphics.fittings->auxTyres) {
        const WheelGraphics& wheel = graphics.wheels[aux.wheel];
        aux.instance->SetPositionAndOrientation(wheel.tyre.position + aux.offset, wheel.tyre.angles);
        if (const Instance* tyre = wheel.tyre.instance) {
            const bool on = wheel.tyre.attached;  // else it would hang in the air where the wheel was
            aux.instance->SetVisibility(on && tyre->IsVisible(), on && tyre->IsRendered(), true);
        }
        aux.instance->SetTextureAnimationFrame(wheel.textureFrame);
    }
}

void BendSuspension(VehicleGraphics& graphics, float cameraDistance) {
    constexpr float farthest = 50;  // m
    const bool outOfSight = !graphics.fittings->info.frontWheelsInCockpit &&
                            cameraManager->GetAttachedKind() == AttachedKind::cockpit;
    const bool watched = (graphics.IsViewed() && playerFile->playerDetail > 0) || replayMan->IsPlayingBack();
    if (outOfSight || !watched || cameraDistance >= farthest || graphics.viewMode == VehicleViewMode::nothing)
        return;
    const int count = graphics.viewMode == VehicleViewMode::cockpit ? 2 : 4;
    for (int wheel = 0; wheel < count; ++wheel)
        graphics.fittings->deformation.DeformSuspension(graphics, wheel);
}

// What a view mode has hidden stays hidden.
void SetRendered(Instance& instance, bool on) {
    if (instance.IsVisible()) instance.SetVisibility(1, on);
}

// A player who has a real wheel before him may not want to see a second one move.
void ShowSteering(VehicleGraphics& graphics) {
    const VehicleGraphics::Fittings& fittings = *graphics.fittings;
    const bool ownSeat =
        graphics.controlMode == localPhysics && graphics.viewMode == VehicleViewMode::cockpit;
    const int32_t display = ownSeat ? playerFile->steeringWheel.current : movingWheel;
    const float range = std::min(float(controller->steeringWheelRange), fittings.steeringLock);
    const float degrees =
        display == standingWheel || display == noWheelOrArms ? 0 : graphics.steering * range / 2;

    if (Instance* wheel = fittings.steeringWheel) {
        if (playerFile->steeringWheel == noWheelOrArms) SetRendered(*wheel, !ownSeat);
        Matrix33 turn;
        const Vec3 axis = fittings.info.steeringWheelAxis.Normalized();
        if (axis != Vec3()) turn.RotateAxisAngle(degrees * piF / 180, axis);
        wheel->SetOrientation(turn.GetEuler());
    }
    if (Instance* driver = fittings.driver.instance) {
        SetRendered(*driver, graphics.driverShown && display < noWheelOrArms);
        fittings.driver.ShowSteering(2 * degrees / fittings.steeringLock);
    }
}

void ShowEngine(VehicleGraphics& graphics, float frameTime) {
    VehicleGraphics::Fittings& fittings = *graphics.fittings;
    fittings.backfire.Update(GetEffectsTime(), playerFile->backfireAnimSpeed);
    fittings.chain.Update(fittings.chainSpeed, frameTime);
    const float revLimit = graphics.slot->vehicle->revLimit;
    const float heat = revLimit > 0 ? graphics.engineSpeed / revLimit * fittings.throttle : 0;
    fittings.heatHaze.Update(heat, graphics.velocity.Length(), playerFile->heatFXFadeSpeed, frameTime);
    // It goes with a vehicle that is left out of the picture.
    if (Instance* haze = fittings.heatHaze.instance; haze && !graphics.body.instance->IsRendered())
        haze->SetVisibility(0, 0, true);
}

void ShowRainAndWipers(VehicleGraphics::Fittings& fittings, float frameTime) {
    for (const uint16_t key : GetFrameTypedKeys()) {
        if (key != (TypedKey::alt | uint16_t(ScanCode::d))) continue;  // for makers of vehicles
        fittings.SetRain(RainGlassZone::Rain((fittings.rain + 1) % 3));
    }
    for (RainGlassZone& zone : fittings.rainGlass) zone.SetRain(fittings.rain);
    for (WiperSlot& wiper : fittings.wipers) wiper.Update(frameTime);
}

}  // namespace

// --- what the simulation hands over ---------------------------------------------------------------

void VehicleGraphics::TakeFrameState(const FrameState& state, double time) {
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

void VehicleGraphics::SetWheelTransforms(int index, const Vec3& position, const Matrix33& tyre,
                                         const Matrix33& spindle) {
    WheelGraphics& wheel = wheels.at(size_t(index));
    wheel.tyre.SetPose(position - originOffset, tyre);
    wheel.spindle.SetPose(position - originOffset, spindle);
}

void VehicleGraphics::SetSimpleWheelPose(int wheel, const Vec3& position, float camber) {
    Matrix33 orientation;
    orientation.SetRotationYZ(0, camber);
    SetWheelTransforms(wheel, position, orientation, orientation);
}

void VehicleGraphics::SetWheelBlurFrame(int index, float spin) {
    const CockpitInfo& info = fittings->info;
    const float rpm = std::fabs(spin) * 30 / piF;
    int blur = std::clamp(info.wheelSpeedAnims - 1, 0, int(info.wheelSpeedRPM.size()));
    while (blur > 0 && !(rpm > info.wheelSpeedRPM[size_t(blur - 1)])) --blur;
    WheelGraphics& wheel = wheels.at(size_t(index));
    const int frame = blur + wheel.compoundFrame;
    if (std::exchange(wheel.textureFrame, frame) != frame && wheel.tyre.instance)
        wheel.tyre.instance->SetTextureAnimationFrame(frame);
}

void VehicleGraphics::SetTyreCompound(int wheel, int variant) {
    constexpr int mostFrames = 128;
    const CockpitInfo& info = fittings->info;
    wheels.at(size_t(wheel)).compoundFrame =
        std::clamp(variant, 0, std::clamp(info.graphicalTireCompounds, 1, mostFrames) - 1) *
        std::clamp(info.wheelSpeedAnims, 1, mostFrames);
}

void VehicleGraphics::SetFlapRates(int flap, float opening, float closing) {
    FlapAnimator& animator = fittings->flaps.at(size_t(flap));
    animator.rateUp = opening, animator.rateDown = closing;
}

void VehicleGraphics::SetWiperState(int wiper, int state) {
    if (size_t(wiper) >= fittings->wipers.size() || fittings->wipers[size_t(wiper)].animations.empty())
        return;
    WiperSlot& changed = fittings->wipers[size_t(wiper)];
    if (state < changed.state) changed.speed = 0;  // from fast to normal, as a replay has it backwards
    changed.state = state;
    for (RainGlassZone& zone : fittings->rainGlass) zone.SetWiperMode(state);
}

void VehicleGraphics::Fittings::SetRain(RainGlassZone::Rain falling) {
    rain = falling;
    for (RainGlassZone& zone : rainGlass) zone.restart = true;
}

void VehicleGraphics::StartBackfire() {
    Backfire& backfire = fittings->backfire;
    backfire.start = GetEffectsTime();
    if (backfire.instance && backfire.start > 0 && body.instance->IsRendered()) backfire.instance->Show();
}

// --- the model follows ----------------------------------------------------------------------------

void VehicleGraphics::Update() {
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

    // Only the lenses beside the track show details from afar.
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
    // Who rides along, takes over or watches from inside came after the car was loaded: its files are closed.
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
