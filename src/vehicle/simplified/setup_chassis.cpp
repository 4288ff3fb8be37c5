// The simplified model's geometry, masses and suspension.
#include "collision/objects/instancevertices.h"
#include "foundation/text.h"
#include "foundation/units.h"
#include "game/game.h"
#include "game/pluginmanager.h"
#include "game/vehicleslot.h"
#include "physics/model.h"
#include "tyre/tiremanager.h"
#include "vehicle/prototype/protovehicle.h"
#include "vehicle/simplified/setup.h"
#include "vehicle/vehicle.h"
#include "vehicle/wheelplaces.h"
#include "vehicledata/definition/vehicledefinition.h"
#include "world/specialfx.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/weather/weathersample.h"

namespace {

using Places = std::array<Vec3, 4>;

float Mean(float a, float b) { return (a + b) / 2; }
// A share of 0 keeps the value and 1 reaches the target.
float MoveTowards(float value, float target, double share) { return value + (target - value) * float(share); }

// Left minus right, and below it rear minus front, so both are positive for wheels in their usual
// places: x grows to the left and z to the rear.
float GetTrack(const Places& p) { return Mean(p[0].x - p[1].x, p[2].x - p[3].x); }
float GetWheelbase(const Places& p) { return Mean(p[2].z - p[0].z, p[3].z - p[1].z); }

// Zero, negative and NaN values count as not given, so a definition can't ask for 0 here.
float GivenOr(double value, float standard) { return value > 0 ? float(value) : standard; }

}  // namespace

// The steps build on each other. FindCentreOfMass sets the floor level, static weights and body
// origin, which SetUpSuspension uses to move the wheels into the body's axes. That in turn leaves
// the static deflections for SetUpAxles and the spring rates for SetUpAero.
void Vehicle::SetupSimplifiedModel(const VehicleDefinition& definition) {
    SimplifiedSetup steps(*this, *setup, definition);
    steps.AttachPlugins();
    steps.PlaceWheels();
    steps.FitTyres();
    steps.FindCentreOfMass();
    steps.SetUpSuspension();
    steps.SetUpMasses();
    steps.SetUpAxles();
    steps.SetUpEngine();
    steps.SetUpGearbox();
    steps.SetUpDifferential();
    steps.SetUpBrakes();
    steps.SetUpAero();
    steps.PlaceParts();
    InitFailureTimers(definition);
}

void SimplifiedSetup::AttachPlugins() {
    // Held through the whole search, as the loop works on the manager's own list.
    const std::lock_guard lock(pluginManager->lock);
    for (const std::string& name : definition.plugins) {
        if (name.empty()) continue;
        const auto& loaded = pluginManager->GetPlugins();
        const auto found = std::find_if(loaded.begin(), loaded.end(), [&](const auto& plugin) {
            // Accepts the full path or its end after a backslash, so "a.dll" matches "x\a.dll" but
            // not "x\ba.dll". A name without a match is passed over.
            return TextEqualNoCase(plugin->path, name) || EndsWithNoCase(plugin->path, "\\" + name);
        });
        if (found != loaded.end()) car.plugins.push_back(found->get());
    }
}

void SimplifiedSetup::PlaceWheels() {
    Vehicle::GraphicsLayout& layout = car.graphicsLayout;
    Places places;
    std::ranges::transform(PlanWheelPlaces(layout, definition, setup), places.begin(),
                           [](const Vec3d& place) { return Vec3(place); });

    // Both must be measured before the layout takes the new places further down, or the old size
    // would be lost.
    const Vec3 before(GetTrack(layout.wheels), 1, GetWheelbase(layout.wheels));
    const Vec3 after(GetTrack(places), 1, GetWheelbase(places));
    Instance* const body = car.graphics->body.instance;
    // Stretches the body to fit the moved wheels, in width and length but not in height: a track
    // going from 1.5 m to 1.65 m scales x by 1.1. All four measures must be positive, or the scale
    // would divide by zero or mirror the body.
    if (car.slot->stretchGraphics && body && std::min({before.x, before.z, after.x, after.z}) > 0)
        ScaleInstanceVertices(*body, {after.x / before.x, 1, after.z / before.z});
    layout.wheels = places;
    // Still in the graphics' axes. SetUpWheel adds the body's origin later.
    for (size_t i = 0; i < places.size(); ++i) car.wheels[i].wheelPosition = places[i];
}

void SimplifiedSetup::FitTyres() {
    // SetUpWheel reads these pressures again for the tyres' spring rates.
    for (int i = 0; i < 4; ++i)
        car.wheels[size_t(i)].pressure = float(setup.GetValue(i, GarageSetup::Pressure));
    car.tireBrand = tireManager.FindBrand(definition.TireBrand, definition.qualifier);
    car.SetTyreCompounds(setup.general[GarageSetup::FrontTireCompound].chosen,
                         setup.general[GarageSetup::RearTireCompound].chosen, false, false);
}

// Reads the masses of wheels, spindles and rear axle from the physics model, and sets the front
// wheels' steering axis offsets on the way. Without a model all is zero, and FindCentreOfMass then
// treats the whole mass as sprung. The wheels' heights must be set before the call.
SimplifiedSetup::Unsprung SimplifiedSetup::MeasureUnsprungParts() {
    pmModel model;
    if (definition.physicsModelFile.empty() || model.Load(definition.physicsModelFile) != 0) return {};

    double mass = 0, moment = 0, rearHeight = 0;
    // Bodies that the model lacks come as null and add nothing.
    const auto add = [&](const pmModelBody* body, double height) {
        if (body) mass += body->mass, moment += body->mass * height;
    };
    const std::string corners[] = {"fl", "fr", "rl", "rr"};
    for (size_t i = 0; i < car.wheels.size(); ++i) {
        const pmModelBody* const wheel = model.FindBody(corners[i] + "_wheel");
        const pmModelBody* const spindle = model.FindBody(corners[i] + "_spindle");
        // The height is that of the car's wheel, not of the model's body, so that the moment is in
        // the graphics' axes.
        add(wheel, car.wheels[i].wheelPosition.y);
        add(spindle, car.wheels[i].wheelPosition.y);
        if (i >= 2 && wheel) rearHeight += wheel->position.y / 2;
        if (i >= 2 || !spindle) continue;

        // A front wheel steers about the outer ends of its four wishbone bars.
        double sum = 0;
        int ends = 0;
        for (const pmModelBar& bar : model.bars) {
            // The steering bar also ends at the spindle but isn't part of the wishbones.
            if (ContainsNoCase(bar.name, "_steering")) continue;
            // A bar can name the spindle on either side, so both ends are looked at.
            if (bar.positiveBody == spindle) sum += bar.positiveEnd.x, ++ends;
            if (bar.negativeBody == spindle) sum += bar.negativeEnd.x, ++ends;
        }
        // With any other count the layout isn't the expected one and the offset is left alone.
        // Ends at a mean x of 0.65 and a wheel at 0.75 give -0.1.
        if (ends == 4)
            car.wheels[i].steeringAxisOffset = float(sum / 4 - (wheel ? wheel : spindle)->position.x);
    }
    // The model has its own axes, so only the axle's height over its rear wheels is used: 0.35
    // against 0.30 puts it 0.05 m above the car's rear wheels.
    if (const pmModelBody* const axle = model.FindBody("rear_axle"))
        add(axle, Mean(car.wheels[2].wheelPosition.y, car.wheels[3].wheelPosition.y) + axle->position.y -
                      rearHeight);
    return {float(mass), float(mass > 0 ? moment / mass : 0)};
}

void SimplifiedSetup::FindCentreOfMass() {
    const auto right = float(setup.GetValue(GarageSetup::CGRight)),
               rear = float(setup.GetValue(GarageSetup::CGRear));
    floorLevel = car.graphicsLayout.bodyBottom - float(definition.GraphicalOffset.y);
    float meanRideHeight = 0;
    for (size_t i = 0; i < car.wheels.size(); ++i) {
        VehicleWheelState& wheel = car.wheels[i];
        const auto rideHeight = float(setup.GetValue(int(i), GarageSetup::RideHeight));
        // Odd wheels are on the right and the last two at the rear. With right 0.5 and rear 0.55,
        // a front wheel carries 0.225 and a rear one 0.275. The four always sum to 1.
        wheel.staticWeight = (i % 2 ? right : 1 - right) * (i >= 2 ? rear : 1 - rear);
        // The ground lies one ride height below the floor, and the wheel's centre one rolling
        // radius above the ground.
        wheel.wheelPosition.y = floorLevel - rideHeight + wheel.rollingRadius;
        meanRideHeight += wheel.staticWeight * rideHeight;
    }

    const Unsprung unsprung = MeasureUnsprungParts();
    constexpr double usualFill = 0.4;
    // A fixed 40% of the tank stands for the usual load, so the centre's height doesn't depend on
    // the fuel chosen in the setup.
    const double fuel =
        usualFill * setup.general[GarageSetup::Fuel].GetMaximum() * definition.engine.FuelDensity +
        VehicleFuel::emptyTankMass;
    // The definition's mass includes the unsprung parts. They are taken out of the part at
    // CGHeight and counted at their own height instead.
    const double moment =
        (floorLevel + definition.FuelTankPos.y) * fuel + unsprung.mass * unsprung.height +
        (definition.Mass - unsprung.mass) * (floorLevel + setup.GetValue(GarageSetup::CGHeight));
    const auto height = float(moment / (fuel + definition.Mass));
    // Counted from the floor, plus three quarters of the ride height: 0.30 m over the floor and
    // 0.04 m of ride height give 0.33 m.
    car.centreHeight = height - floorLevel + 0.75f * meanRideHeight;

    // A full physics model has set the graphics' origin itself. A prototype knows nothing of the graphics, so
    // they are placed over its wheels.
    if (car.model->GetSlot() == car.slot && car.slot->physicsType == ProtoVehicle::physicsType) {
        car.bodyOrigin = {0, -height, 0};
        // Averages over the wheels how far the prototype's poses lie from the graphics' places,
        // lengthwise and sideways only.
        for (int i = 0; i < 4; ++i) {
            const Vec3d away =
                car.model->GetWheelPose(i).position - Vec3d(car.graphicsLayout.wheels[size_t(i)]);
            car.bodyOrigin += Vec3(float(away.x), 0, float(away.z)) / 4;
        }
    } else if (car.model->GetSlot() != car.slot) {
        const Places& p = car.graphicsLayout.wheels;
        // The origin goes to the centre of mass, found from the weight shares. With front wheels
        // at z -1.5, rear wheels at 1 and 0.6 of the weight at the rear, it lies at 0.
        const float x = MoveTowards(Mean(p[0].x, p[2].x), Mean(p[1].x, p[3].x), right);
        const float z = MoveTowards(Mean(p[0].z, p[1].z), Mean(p[2].z, p[3].z), rear);
        car.bodyOrigin = {float(definition.GraphicalOffset.x) - x, -height,
                          float(definition.GraphicalOffset.z) - z};
    }
    car.graphics->originOffset = car.bodyOrigin;
}

void SimplifiedSetup::SetUpWheel(size_t i, float springRate) {
    VehicleWheelState& wheel = car.wheels[i];
    const WheelDefinition& section = definition.wheels[i];
    const auto value = [&](GarageSetup::OfWheel k) { return float(setup.GetValue(int(i), k)); };

    wheel.brakeTemperature = float(GetPhysicsWeather().airTemperature);
    wheel.brakeGlowStart = float(section.BrakeGlow[0] + celsiusZero);
    const double glowRange = section.BrakeGlow[1] - section.BrakeGlow[0];
    // Equal start and end temperatures give a scale of 0 instead of a division by zero.
    wheel.brakeGlowScale = glowRange != 0 ? float(1 / glowRange) : 0;
    // Twice the real inertia keeps the spin calm in long passes.
    wheel.inertia = 2 * float(section.SpinInertiaAI != 0 ? section.SpinInertiaAI : section.SpinInertia);
    wheel.effectiveInertia = wheel.inertia;
    // Needs an inertia other than zero in the definition.
    wheel.inverseInertia = 1 / wheel.inertia;
    wheel.passTime = car.currentPassTime;
    constexpr float nowhere = 1e37f;
    wheel.anchor = {nowhere, nowhere};

    const auto tyreRate = float(wheel.tyre->GetSpringRate(wheel.pressure));
    // Tyre and suspension spring act in series. With 300 N/mm for the tyre and 100 for the spring,
    // the spring takes 0.75 of the travel and both together have 75 N/mm. Only wheel.springRate is
    // then scaled by AISpringRate.
    wheel.travelRatio = tyreRate / (tyreRate + springRate);
    const float together = springRate * wheel.travelRatio;
    wheel.springRate = together * float(definition.ai.AISpringRate);
    wheel.negativeForceScale = float(definition.ai.AINegSuspForceMult);

    // The third damper belongs to the axle, so each wheel gets half of its rate.
    const auto rate = [&](GarageSetup::OfWheel own, GarageSetup::General front, GarageSetup::General rear) {
        return float((value(own) * section.DamperMult + setup.GetValue(i < 2 ? front : rear) / 2) *
                     (definition.ai.AIDamperSlow + definition.ai.AIDamperFast));
    };
    // The last value lets the slow and the fast line meet at the stage's speed. With rates of 6000
    // and 2000 and a stage of 0.1 it is -400: at -0.1 the fast line gives -200 - 400, the same
    // -600 as the slow one.
    const auto damper = [](float slow, float fast, double stage) {
        return VehicleWheelState::Damper{slow, fast, float(-stage), (slow - fast) * float(-stage)};
    };
    using S = GarageSetup;
    wheel.bump = damper(rate(S::SlowBump, S::Front3rdSlowBump, S::Rear3rdSlowBump),
                        rate(S::FastBump, S::Front3rdFastBump, S::Rear3rdFastBump), section.BumpStage2);
    wheel.rebound =
        damper(rate(S::SlowRebound, S::Front3rdSlowRebound, S::Rear3rdSlowRebound),
               rate(S::FastRebound, S::Front3rdFastRebound, S::Rear3rdFastRebound), section.ReboundStage2);

    // Uses the unscaled rate, so the deflection is that of the real springs: 2943 N on 100 N/mm
    // give about 29 mm.
    staticDeflections[i] = wheel.staticWeight * float(definition.Mass) * gravityF / together;
    // From here on the wheel is in the body's axes. The origin must be added only once.
    wheel.wheelPosition += car.bodyOrigin;
    wheel.lowestPoint = floorLevel - value(S::RideHeight) + car.bodyOrigin.y;
    // Replaces the height from FindCentreOfMass. The wheel sits lower by its static deflection, as
    // it would with the spring unloaded.
    wheel.restHeight = wheel.wheelPosition.y = wheel.lowestPoint + wheel.tyreRadius - staticDeflections[i];

    // Toe is set for the axle, so each wheel takes half, and the sign mirrors toe and camber
    // between left and right.
    const float side = i % 2 ? -1 : 1;
    wheel.staticSteer = side * float(setup.GetValue(i < 2 ? S::FrontToeIn : S::RearToeIn)) / 2;
    wheel.staticCamber = -side * value(S::Camber);
    wheel.SetSteerAngle(wheel.staticSteer);
}

void SimplifiedSetup::SetUpSuspension() {
    std::array<float, 4> rates;
    for (size_t i = 0; i < rates.size(); ++i) {
        const auto& ofWheel = setup.wheels[i];
        const GarageParameter& rubber = ofWheel[GarageSetup::SpringRubber];
        // The first choice of rubber means none, and its value must not be added.
        const double own =
            ofWheel[GarageSetup::Spring].GetValue() + (rubber.chosen != 0 ? rubber.GetValue() : 0);
        // The third spring carries both wheels of the axle, half for each.
        const double third = setup.GetValue(i < 2 ? GarageSetup::Front3rdSpring : GarageSetup::Rear3rdSpring);
        rates[i] = float(own * definition.wheels[i].SpringMult + third / 2);
    }
    // Taken from all rates before any is changed. Rates of 100, 100, 140 and 140 have a mean of
    // 120, and a share of 0.5 makes them 110 and 130.
    const float mean = (rates[0] + rates[1] + rates[2] + rates[3]) / 4;
    for (size_t i = 0; i < rates.size(); ++i)
        SetUpWheel(i, MoveTowards(rates[i], mean, definition.ai.AIEvenSuspension));

    // Soft springs keep long passes stable. The load that they don't carry is put on the wheels directly.
    const auto direct = float(1 - definition.ai.AISpringRate);
    car.springsCarryPart = direct != 0;
    const float frontZ = car.wheels[0].wheelPosition.z, rearZ = car.wheels[2].wheelPosition.z;
    // A wheel in line with the origin has no lever arm and gets no share of the moment.
    const auto perArm = [&](float arm) { return arm != 0 ? direct / (4 * arm) : 0; };
    for (size_t i = 0; i < car.wheels.size(); ++i) {
        VehicleWheelState& wheel = car.wheels[i];
        // The first part splits the direct load by the distance to the other axle. With axles at
        // -1.5 and 1 and 0.4 carried directly, a front wheel gets 0.08 and a rear one 0.12, and
        // the four sum to 0.4. This needs the positions that SetUpWheel has moved.
        wheel.shareOf = {-std::fabs((i < 2 ? rearZ : frontZ) / (frontZ - rearZ)) * direct / 2,
                         perArm(wheel.wheelPosition.z), -perArm(wheel.wheelPosition.x)};
        // Halving undoes the doubling in SetUpWheel, so the sum has the real inertias.
        car.wheelInertia += wheel.inertia / 2;
    }
}

void SimplifiedSetup::SetUpMasses() {
    const VehicleDefinition::AITuning& ai = definition.ai;
    car.fuel = float(setup.GetValue(GarageSetup::Fuel));
    car.fuelCapacity = float(setup.general[GarageSetup::Fuel].GetMaximum());
    car.fuelConsumption = float(definition.engine.FuelConsumption) * specialFX->aiFuelMult *
                          float(game->FuelMult) * GivenOr(ai.AIFuelMult, 1);
    car.fuelEstimate = float(definition.engine.FuelEstimate);
    car.fuelMassPerUnit = float(definition.engine.FuelDensity);
    // Entries that aren't positive leave the car's standard values, which the performance tables
    // then use.
    for (size_t i = 0; i < car.tableRange.size(); ++i)
        car.tableRange[i] = GivenOr(ai.AITableParams[i], car.tableRange[i]);
    for (size_t i = 0; i < car.tableUsage.size(); ++i)
        car.tableUsage[i] = GivenOr(ai.AIPerfUsage[i], car.tableUsage[i]);

    // Set, like the fuel and its density, before UpdateMass is called.
    car.dryMass = car.slot->penaltyMass + float(definition.Mass) + VehicleFuel::emptyTankMass;
    car.UpdateMass();
    car.inertia = Vec3(definition.Inertia);
    car.inverseInertia = {1 / car.inertia.x, 1 / car.inertia.y, 1 / car.inertia.z};
    const double roll = ai.AITorqueStab[2];
    // A roll value below 1 is raised by half but not past 1: 0.5 becomes 0.75 and 0.8 becomes 1,
    // while 1.3 stays.
    car.torqueStabilisation =
        Vec3(Vec3d(ai.AITorqueStab[0], ai.AITorqueStab[1], roll < 1 ? std::min(1.0, 1.5 * roll) : roll));
    car.steeringLock = float(setup.general[GarageSetup::SteerLock].GetMaximum());
}

float SimplifiedSetup::GetRideHeight(bool front) const {
    const int left = front ? 0 : 2;
    return float(setup.GetValue(left, GarageSetup::RideHeight) +
                 setup.GetValue(left + 1, GarageSetup::RideHeight)) /
           2;
}

// Only the x and z come from the wheels. The floor's height includes the body's origin, so the
// result is consistent only once SetUpWheel has moved the wheels into the same axes.
Vec3 SimplifiedSetup::GetAxleCentre(bool front) const {
    const size_t left = front ? 0 : 2;
    const Vec3 centre = (car.wheels[left].wheelPosition + car.wheels[left + 1].wheelPosition) / 2;
    return {centre.x, floorLevel + car.bodyOrigin.y, centre.z};
}

void SimplifiedSetup::SetUpAxles() {
    for (const bool front : {true, false}) {
        SimplifiedAxles::Axle& axle = front ? car.frontAxle : car.rearAxle;
        const AntiSwayDefinition& bar = front ? definition.frontAntiSway : definition.rearAntiSway;
        const double setting = setup.GetValue(front ? GarageSetup::FrontAntiSway : GarageSetup::RearAntiSway);
        // A spring-based bar gives its rate directly as the setting, any other by a power law: a
        // base of 5, a factor of 2, an exponent of 2 and a setting of 3 make 23.
        const double rate =
            bar.base + (bar.springBased ? setting : bar.rate[0] * std::pow(setting, bar.rate[1]));
        // Setting 0 can mean no bar at all, in which case the base doesn't count either.
        axle.antiRoll = bar.allowNone && setting == 0 ? 0 : float(rate * definition.ai.AISpringRate);

        const double third = setup.GetValue(front ? GarageSetup::Front3rdPacker : GarageSetup::Rear3rdPacker);
        axle.unloadedHeight = axle.clearance = GetRideHeight(front);
        axle.heights.fill(axle.clearance);
        for (const size_t i : {front ? 0u : 2u, front ? 1u : 3u}) {
            const WheelDefinition& section = definition.wheels[i];
            // Whichever packer is met first counts, with half of the third one's for each wheel.
            const double packer = std::max(setup.GetValue(int(i), GarageSetup::Packer), third / 2);
            // These sums add to what the axle already holds, half from each wheel, so the step
            // must run only once per car.
            axle.packerGap += float(packer - section.BumpTravel) / 2;
            axle.bumpStopRate += float(section.BumpStopSpring * section.SpringMult) / 4;
            axle.bumpStopRising += float(section.BumpStopRisingSpring * section.SpringMult) / 4;
            // The springs' mean static deflection on top of the ride height, from SetUpSuspension.
            axle.unloadedHeight += staticDeflections[i] / 2;
        }
    }
    // Needs both bars, so it follows the loop, and the mean is fixed before either is changed. It
    // evens out the bars by the same share as the springs.
    const float mean = Mean(car.frontAxle.antiRoll, car.rearAxle.antiRoll);
    for (SimplifiedAxles::Axle* axle : {&car.frontAxle, &car.rearAxle})
        axle->antiRoll = MoveTowards(axle->antiRoll, mean, definition.ai.AIEvenSuspension);
}
