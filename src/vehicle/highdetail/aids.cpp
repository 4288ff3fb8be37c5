// Which driver aids are in use, how the car tunes them, and telling the plug-ins.
#include "game/pluginmanager.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "input/controller.h"
#include "vehicle/drivingaidinfo.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicledata/definition/vehicledefinition.h"

namespace {

enum ShiftMode { automaticUpshifts = 1, automaticDownshifts = 2 };
enum AidMode { lift = 1, blip = 2 };

void NotifyPlugins(const std::array<uint8_t, aidCount>& aids) {
    constexpr int firstVersion = 2;  // of the interface that has this call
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
    constexpr double mostPenalty = 0.1;  // of the car's mass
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
        if (aids[aidShiftMode] & automaticUpshifts) aids[aidAutoLift] = 1;
        if (aids[aidShiftMode] & automaticDownshifts) aids[aidAutoBlip] = 1;
    }
    aidMode = (aids[aidAutoLift] ? lift : 0) | (aids[aidAutoBlip] ? blip : 0);
    speedSensitiveSteering = double(controller->speedSensitiveSteering) * 0.95;

    if (owner && owner->GetControlMode() == localPhysics) owner->vehicle->ReportModelStatus();
    NotifyPlugins(aids);
}
