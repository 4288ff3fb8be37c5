// The gearbox as the files and the setup of the car make it, and which gear it allows in place of another.
#include "game/settings/plrfile.h"
#include "vehicle/highdetail/drivetrain.h"
#include "vehicle/highdetail/engine.h"
#include "vehicledata/definition/vehicledefinition.h"

void CarGearbox::Setup(const VehicleDefinition& definition, const GarageSetup& setup,
                       const CarEngine& engine) {
    forwardGears = std::clamp(definition.ForwardGears, 0, int(ratios.size()) - 1);
    for (int i = 0; i <= forwardGears; ++i) ratios[size_t(i)] = setup.GetGearRatio(GarageSetup::Reverse + i);
    finalDrive = setup.GetFinalDriveRatio();
    inverseFinalDrive = finalDrive != 0 ? 1 / finalDrive : 0;
    gear = target = neutral;
    shiftDirection = 0;
    shiftTimer = 0;
    lastRequest = {};

    const double lowestLimit = setup.general[GarageSetup::RevLimit].min;
    upshiftSpeed = definition.UpshiftAlgorithm[1] > 0
                       ? definition.UpshiftAlgorithm[1] + (engine.revLimit - lowestLimit)
                       : definition.UpshiftAlgorithm[0] * engine.revLimit;
    SetDownshiftSpeeds(definition.DownshiftAlgorithm, engine.idleHigh);

    manualOverride = definition.AllowManualOverride;
    semiAutomatic = definition.SemiAutomatic;
    reverseAllowed = definition.AllowReverseAndNeutral[0];
    neutralAllowed = definition.AllowReverseAndNeutral[1];
    upshiftDelay = definition.UpshiftDelay;
    upshiftClutchTime = -definition.UpshiftClutchTime;
    liftThrottle = std::clamp(definition.UpshiftLiftThrottle, 0.0, 1.0);
    downshiftDelay = definition.DownshiftDelay;
    downshiftClutchTime = -definition.DownshiftClutchTime;
    blipThrottle = std::clamp(definition.DownshiftBlipThrottle, 0.0, 1.0);
}

// Below its downshift speed a gear gives way to the next lower one. The speeds are chosen so that the engine
// then turns slower than the upshift speed, by a margin that depends on the gear.
void CarGearbox::SetDownshiftSpeeds(const std::array<double, 3>& algorithm, double idle) {
    downshiftSpeeds.fill(idle);
    const double first = ratios[1], span = ratios[size_t(forwardGears)] - first;
    for (size_t i = 2; i <= size_t(forwardGears); ++i) {
        const double below = ratios[i - 1];
        double share = algorithm[0];
        if (span != 0) share = algorithm[1] + (algorithm[0] - algorithm[1]) * (below - first) / span;
        if (!playerFile->autoDownshiftBySpeed) share = (share + algorithm[2]) / 2;
        if (below != 0) downshiftSpeeds[i] = std::max(idle, ratios[i] / below * upshiftSpeed * share);
    }
}

int CarGearbox::FindAllowed(int wanted, int reason) const {
    if (wanted == reverse && !reverseAllowed) return neutralAllowed ? neutral : 1;
    if (wanted == neutral && !neutralAllowed)
        return reason == GearReason::sequential && reverseAllowed && gear > 0 ? reverse : 1;
    return wanted;
}
