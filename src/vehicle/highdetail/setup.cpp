// Takes the vehicle definition and the garage setup over into the model. Afterwards the model needs neither
// any more.
#include <cfloat>
#include <set>

#include "foundation/keyvalue.h"
#include "foundation/masmanager.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/settings/failurerate.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "multiplayer/netcomm.h"
#include "platform/system.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/sessiontypes.h"
#include "racecontrol/steward.h"
#include "tyre/tirebrand.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicledata/definition/vehicledefinition.h"
#include "world/specialfx.h"
#include "world/weather/weathersample.h"

namespace {

// How much of its grip the car keeps on the wettest surface.
double FindWetGripFactor(const TireParameters& tire) {
    double most = 0;
    for (const TerrainMaterial& material : specialFX->materials)
        most = std::max(most, double(material.dryGrip) - double(material.wetLoss));
    const double dry = tire.DryLat + tire.DryLong;
    return dry > 0 ? most * (tire.WetLat + tire.WetLong) / dry : 0;
}

// Keeps the tyre files of all compounds in memory: a pit stop may need any of them, and by then the car's
// archives are closed.
void KeepPackedTires(const TireBrand& brand) {
    std::set<std::string> files;
    for (const TireCompound& compound : brand.compounds)
        for (const TireParameters& tire : compound.wheels) files.insert(brand.GetTgmPath(tire));
    for (const std::string& file : files) {
        if (platform::FileExists(file) || MasFindArchiveFor(file).empty()) continue;
        MasForgetFile(file);  // what was kept may be from an older archive
        std::ignore = MasOpenFile(file, {.keep = true});
    }
}

}  // namespace

void HighDetailVehicle::TransferDefinition(const GarageSetup& setup, const VehicleDefinition& definition) {
    for (HighDetailWheel& wheel : wheels) wheel.Setup(setup, definition);
    if (!tireBrand)
        TRACE(1, "*.hdv file references unknown tire compound \"%s\"", definition.TireBrand.c_str());
    else
        KeepPackedTires(*tireBrand);
    for (int i = 0; i < 4; ++i) SetupTire(i);
    TransferAntiSway(setup, definition);
    TransferThirdSprings(setup, definition);
    brakeSystem.Setup(setup, definition);
    const double fullTorque = definition.NominalMaxSteeringTorque;
    steeringGear.scale = fullTorque != 0 ? 1 / fullTorque : 0;
    floor.Setup(setup, definition, AxleCentre(true), AxleCentre(false), cgHeight);
    aidTuning.Setup(definition);
    TransferFuel(setup, definition);
    aero.Setup(setup, definition, [this](const Vec3d& point, bool front) { return FromAxle(point, front); });
    aero.frontWingHeight = aero.frontWing.centre.y + cgHeight + setup.GetValue(0, GarageSetup::RideHeight);
    TransferEngine(setup, definition);
    gearbox.Setup(definition, setup, engine);
    drivetrain.Setup(definition, setup, stepLength);
    ClearCollisionForce();
}

void HighDetailVehicle::SetupTire(int i) {
    // A car without a known tyre stands on the usual one, without slip curves: it slides. The log says why.
    static const TireParameters usualTire;
    const TireCompound* const compound = GetCompound(i);
    const TireParameters& tire = compound ? compound->wheels[size_t(i)] : usualTire;
    At(i).SetupTire(tireBrand, tire);
    wetGripFactor = FindWetGripFactor(tire);
}

void HighDetailVehicle::TransferAntiSway(const GarageSetup& setup, const VehicleDefinition& definition) {
    const auto factor = [&](int left) {
        return definition.AdjustSuspRates ? 0.5 / At(left).motionRatio + 0.5 / At(left + 1).motionRatio : 1;
    };
    antiSway[0].Setup(definition.frontAntiSway, setup.general[GarageSetup::FrontAntiSway], factor(0));
    antiSway[1].Setup(definition.rearAntiSway, setup.general[GarageSetup::RearAntiSway], factor(2));
}

void HighDetailVehicle::TransferThirdSprings(const GarageSetup& setup, const VehicleDefinition& definition) {
    hasThirdSprings = false;
    for (int axle = 0; axle < 2; ++axle) {
        // The settings of both axles stand in the same order, so each is found by its distance from the
        // first.
        const int first = axle == 0 ? GarageSetup::Front3rdPacker : GarageSetup::Rear3rdPacker;
        const auto value = [&](GarageSetup::General ofFront) {
            return setup.GetValue(GarageSetup::General(first + ofFront - GarageSetup::Front3rdPacker));
        };
        SpringSettings spring;
        spring.packer = value(GarageSetup::Front3rdPacker);
        spring.rate = value(GarageSetup::Front3rdSpring);
        spring.slowBump = value(GarageSetup::Front3rdSlowBump);
        spring.fastBump = value(GarageSetup::Front3rdFastBump);
        spring.slowRebound = value(GarageSetup::Front3rdSlowRebound);
        spring.fastRebound = value(GarageSetup::Front3rdFastRebound);
        for (int wheel : {2 * axle, 2 * axle + 1}) {  // the spring feels the mean of both wheels
            spring.rideHeight += setup.GetValue(wheel, GarageSetup::RideHeight) / 2;
            spring.offset += definition.wheels[size_t(wheel)].staticDeflection / 2;
        }
        if (thirdSprings[size_t(axle)].Setup(1, spring, axle == 0 ? definition.front3rd : definition.rear3rd))
            hasThirdSprings = true;
    }
}

void HighDetailVehicle::TransferFuel(const GarageSetup& setup, const VehicleDefinition& definition) {
    tank.fuel = setup.GetValue(GarageSetup::Fuel);
    tank.consumption = definition.engine.FuelConsumption;
    tank.consumptionScale = double(specialFX->playerFuelMult) *
                            playerFile->Current().fuelConsumptionMultiplier.current * stepLength;
    tank.density = definition.engine.FuelDensity;
    tank.place = FromAxle(definition.FuelTankPos, false);
    tank.spring = definition.FuelTankMotion[0];
    tank.damping = definition.FuelTankMotion[1] * 2;
    ApplyParcFerme(setup.general[GarageSetup::Fuel].GetMaximum());
    if (!tank.body) return;
    tank.SetMass(tank.FindMass());
    tank.body->SetOrientationEuler({});
    tank.body->SetAngularVelocity({});
}

// In a network race the car may have to start as it left qualifying.
void HighDetailVehicle::ApplyParcFerme(double fuelCapacity) {
    const auto received = netComm->GetReceivedParcFermeSetup();
    if (!received) return;
    if (GetRuleFloat("ParcFermeFuel", 0) > 0) tank.fuel = fuelCapacity * received->fuel;
    const int places = GetRuleInt("ParcFermeTires", 0);
    const bool onGrid = game->IsRaceSession() && owner && owner->gridNumber <= places;
    if (places > 0 && (IsQualifyingSession() || onGrid))
        for (int i = 0; i < 4; ++i) SetTireWear(i, received->tireWear[size_t(i)]);
}

void HighDetailVehicle::TransferEngine(const GarageSetup& setup, const VehicleDefinition& definition) {
    const EngineDefinition& from = definition.engine;
    engine.Setup(from, setup);
    engine.boostAvailable = playerFile->onboardBoost;
    intake = FromAxle({from.RamCenter[0], from.RamCenter[1], from.RamCenter[2]}, false);
    intakeDraftMult = from.RamDraftMult;
    pitLimiter = {.fitted = from.SpeedLimiter};
    launch = {from.LaunchEfficiency, from.LaunchVariables, from.LaunchRPMLogic[0], from.LaunchRPMLogic[1]};
    condition.Setup(from, definition.body.RadiatorDraftFract, GetPhysicsWeather().airTemperature);
    condition.SetRadiator(aero.GetRadiator());
    ScaleLifetimes(playerFile->Current().failureRate);
}

// If the player wants that, a shorter race wears the parts as much as a full one would.
void HighDetailVehicle::ScaleLifetimes(int failureRate) {
    double brakeWear = 1;
    if (failureRate == noFailures) {
        condition.life = DBL_MAX;
        brakeWear = 0;
    } else if (failureRate == timeScaledFailures || failureRate == scriptedFailures) {
        brakeWear = double(steward->rules.raceTimeScale);
        if (game->IsRaceSession()) condition.life /= brakeWear;
    }
    for (HighDetailWheel& wheel : wheels) wheel.discWearRate *= brakeWear;
}
