// Which driver aids are in use, and telling the plug-ins.
#include "game/pluginmanager.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "input/controller.h"
#include "vehicle/drivingaidinfo.h"
#include "vehicle/highdetail/highdetailvehicle.h"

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
