// The driver aids: which are in use and how the car tunes them; launch control, traction control, anti-lock
// brakes and stability control. Those that follow the track are in trackaids.cpp.
#include "foundation/text.h"
#include "game/pluginmanager.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "hud/onscreen.h"
#include "input/controller.h"
#include "sound/vehicle/soundslots.h"
#include "vehicle/drivingaidinfo.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicledata/definition/vehicledefinition.h"

namespace {

enum AidMode { lift = 1, blip = 2 };

void NotifyPlugins(const std::array<uint8_t, aidCount>& aids) {
    constexpr int firstVersion = 2;  // of the plug-in interface that has this call
    const GameModeSettings& mode = playerFile->Current();
    DrivingAidInfo info;
    std::copy(aids.begin(), aids.end(), info.aids);
    info.fuelMultiplier = uint8_t(mode.fuelConsumptionMultiplier);
    info.tireMultiplier = uint8_t(mode.tireWearMultiplier);
    info.failureRate = uint8_t(mode.failureRate);
    info.repeatShifts = uint8_t(playerFile->repeatShifts);
    info.holdClutchOnStart = uint8_t(playerFile->holdClutchOnStart);
    info.autoReverse = uint8_t(controller->autoReverse);
    info.alternateNeutral = uint8_t(controller->alternateNeutralActivation);
    info.manualShiftOverrideTime = playerFile->manualShiftOverrideTime;
    info.autoShiftOverrideTime = playerFile->autoShiftOverrideTime;
    info.speedSensitiveSteering = controller->speedSensitiveSteering;
    info.steerRatioSpeed = controller->steerRatioSpeed;
    const std::lock_guard lock(pluginManager->lock);
    for (const auto& plugin : pluginManager->GetPlugins())
        if (plugin->version >= firstVersion) plugin->object->ReceiveDrivingAids(info);
}

}  // namespace

void AidTuning::Setup(const VehicleDefinition& definition) {
    const auto level = [](double value) { return std::clamp(value, 0.0, 1.0); };
    const auto& tractionControl = definition.TractionControlLevel;
    autoUpshiftGrip = definition.AutoUpshiftGripThresh;
    autoDownshiftGrip = definition.AutoDownshiftGripThresh;
    tractionControlGrip = definition.TractionControlGrip;
    tractionControlLevels = {level(tractionControl[0]), level((tractionControl[0] + tractionControl[1]) / 2),
                             level(tractionControl[1])};
    absOnFourWheels = definition.ABS4Wheel;
    absGrip = definition.ABSGrip;
    absLevels = {level(definition.ABSLevel[0]), level(definition.ABSLevel[1])};
    constexpr double mostPenalty = 0.1;  // share of the car's mass
    for (size_t aid = 0; aid < penalties.size(); ++aid)
        for (size_t k = 0; k < 4; ++k)
            penalties[aid][k] =
                std::clamp(definition.aidPenalties.levels[aid][k], 0.0, mostPenalty) * definition.Mass;
}

void HighDetailVehicle::ApplyDriverAids() {
    const PFLong* const settings[] = {
        &playerFile->throttleControl, &playerFile->antilockBrakes, &playerFile->stabilityControl,
        &playerFile->shiftMode,       &playerFile->autoClutch,     &playerFile->invulnerability,
        &playerFile->oppositeLock,    &playerFile->steeringHelp,   &playerFile->brakeHelp,
        &playerFile->spinRecovery,    &playerFile->autopit,        &playerFile->autoLift,
        &playerFile->autoBlip};
    static_assert(std::size(settings) == aidCount);
    for (int aid = 0; aid < aidCount; ++aid)
        aids[size_t(aid)] =
            uint8_t(std::min(int(uint8_t(*settings[aid])), playerFile->GetAidAllowance(DrivingAid(aid))));

    // Some aids don't work without others, whatever is allowed.
    if (aids[aidStabilityControl] > 0 || aids[aidBrakeHelp] > 0) aids[aidAntilockBrakes] = 2;
    if (aids[aidShiftMode] > 0) aids[aidAutoClutch] = 1;
    if (aids[aidAutoClutch] == 0) {
        aids[aidAutoLift] = aids[aidAutoBlip] = 0;
    } else {
        if (aids[aidShiftMode] & upshifts) aids[aidAutoLift] = 1;
        if (aids[aidShiftMode] & downshifts) aids[aidAutoBlip] = 1;
    }
    aidMode = (aids[aidAutoLift] ? lift : 0) | (aids[aidAutoBlip] ? blip : 0);
    speedSensitiveSteering = double(controller->speedSensitiveSteering) * 0.95;

    if (owner && owner->GetControlMode() == localPhysics) owner->vehicle->ReportModelStatus();
    NotifyPlugins(aids);
}

// --- at work --------------------------------------------------------------------------------------

void HighDetailVehicle::UpdateLaunchState(StepInput& input) {
    const bool button = input.controls.launchControl;
    if (button && launch.efficiency == 0) {
        if (!lastInput.launchButton)
            PostAddMessageEvent(TranslateText("Launch control is not available on this vehicle"));
    } else if (button && launch.state == launchOff && gearbox.gear == 0 && gearbox.shiftDirection == 0 &&
               holdState != heldByCrew && chassis->velocity.LengthSquared() < 4) {
        launch.state = launchArmed;
        if (playerFile->holdBrakes) holdState = heldByBrakes;
        PostVehicleSound(SoundSlot::launchControlToggle);
    }
    if (launch.state == launchArmed) {
        input.shift = 0;
        if (!button) {
            launch.state = launchRunning;
            PostVehicleSound(SoundSlot::launchControlToggle);
        }
    } else if (launch.state == launchRunning && throttle < 0.8) {
        launch.state = launchOff;
    }
    lastInput.launchButton = button;
    if (launch.state == launchOff) return;
    constexpr int shiftsUp = 4, tractionMask = 3;  // bits of the car's `LaunchVariables`
    if (gearbox.gear == 0 || launch.variables & shiftsUp) {
        input.aids[aidShiftMode] |= upshifts;
        input.flags |= 1;
    }
    input.aids[aidThrottleControl] = uint8_t(launch.variables & tractionMask);
}

// Whether the car is moving off under launch control with a clutch that still slips.
bool HighDetailVehicle::SlipsAtLaunch() const {
    return launch.state == launchRunning && gearbox.gear == 1 && engine.speed > drivetrain.speed;
}

void HighDetailVehicle::HoldLaunch() {
    if (launch.state != launchArmed && !SlipsAtLaunch()) return;
    const double room =
        launch.high > launch.low ? (launch.high - engine.speed) / (launch.high - launch.low) : 1;
    throttle = std::min(throttle, std::clamp(room, 0.0, 1.0));
    driverClutch = 1;
    if (launch.state == launchArmed || engine.speed < engine.idleLow) return;
    double load = 0;
    for (const HighDetailWheel& wheel : wheels)
        if (drivetrain.IsDriven(size_t(wheel.wheelIndex))) load += wheel.gripLimit * wheel.tireRadius;
    const double carried =
        launch.efficiency * load / (gearbox.GetRatio(1) * std::max(drivetrain.clutchTorque, 1.0));
    driverClutch = std::clamp(1 - carried, 0.0, 1.0);
}

void HighDetailVehicle::ControlTraction(const StepInput& input) {
    throttleCut = 0;
    const int level = input.aids[aidThrottleControl];
    if (level == 0 || input.controls.tractionControlOff) return;
    double grip = 0;
    int count = 0;
    for (size_t i = 0; i < wheels.size(); ++i)
        if (drivetrain.IsDriven(i)) grip += wheels[i].gripUsed, ++count;
    const auto& [slope, base] = aidTuning.tractionControlGrip;
    const double held = std::clamp(slope * grip / count + base, 0.0, 1.0);
    throttleCut = throttle * aidTuning.tractionControlLevels[size_t(std::min(level, 3)) - 1] * (1 - held);
    throttle -= throttleCut;
}

// The anti-lock brakes.
void HighDetailVehicle::LimitBrakeSlip(const StepInput& input, std::array<double, 4>& brakes) const {
    const int level = input.aids[aidAntilockBrakes];
    if (level == 0) return;
    const double strength = aidTuning.absLevels[size_t(std::min(level, 2)) - 1];
    const auto& [slope, base] = aidTuning.absGrip;
    // The share of the braking that is left. Below 0 the brakes would drive the car.
    const auto kept = [&](double grip) { return std::max(0.0, 1 - strength * (1 - grip)); };
    const double least = std::ranges::min_element(wheels, {}, &HighDetailWheel::gripUsed)->gripUsed;
    // With one valve for all wheels, the wheel that slips most decides, and the valve may add to the pedal's
    // pressure.
    for (size_t i = 0; i < 4; ++i)
        if (!aidTuning.absOnFourWheels)
            brakes[i] *= kept(slope * least + base);
        else
            brakes[i] *= kept(std::clamp(slope * wheels[i].gripUsed + base, 0.0, 1.0));
}

// Brakes the wheels of one side when the car turns too much or too little for its motion and its steering.
void HighDetailVehicle::Stabilise(const StepInput& input, std::array<double, 4>& brakes) {
    const int level = input.aids[aidStabilityControl];
    if (level == 0 || GetForwardSpeed() <= 3) return;
    const double threshold = level == 1 ? 0.08 : 0.04, gain = level == 1 ? 0.45 : 0.9,
                 limit = level == 1 ? 0.15 : 0.3;
    // In rad/s to the right.
    const double yawRate = Dot(chassis->angularVelocity, chassis->orientation.Column(1));
    const double steered = -0.5 * steeringGear.lock.maximum * steering;
    const double error = GetSlideAngle() - steered - 0.1 * yawRate;
    const double excess = std::max(std::fabs(error) - threshold, 0.0);
    const double correction = std::copysign(std::min(excess * gain, limit), error);
    if (correction == 0) return;
    for (size_t i = 0; i < 4; ++i)
        brakes[i] = std::clamp(brakes[i] + (i % 2 == 0 ? -correction : correction), 0.0, 1.0);
    throttle = std::max(throttle, std::min(1.75 * std::fabs(correction), 0.175));
}
