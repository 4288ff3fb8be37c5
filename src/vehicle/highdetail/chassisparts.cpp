#include "vehicle/highdetail/chassisparts.h"

#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "vehicledata/definition/vehicledefinition.h"

void AntiSwayBar::Setup(const AntiSwayDefinition& definition, const GarageParameter& chosen, double factor) {
    springBased = definition.springBased;
    zeroDetaches = definition.allowNone;
    onboard = definition.onboard;
    base = definition.base;
    rateFactor = definition.rate[0], ratePower = definition.rate[1];
    setting = chosen;
    motionFactor = factor;
    UpdateRate();
}

void AntiSwayBar::UpdateRate() {
    const double value = setting.GetValue();
    if (zeroDetaches && value == 0)
        rate = 0;
    else if (springBased)
        rate = motionFactor * (base + value);
    else
        rate = motionFactor * (base + rateFactor * std::pow(value, ratePower));
}

std::string AntiSwayBar::FormatSetting() const {
    const bool imperial = playerFile->UsesImperialUnits();
    const double value = setting.GetValue() * (springBased ? 0.001 : 100);
    if (value == 0 || (zeroDetaches && setting.chosen == 0)) return TranslateText("Detached");
    if (springBased)
        return FormatText("%ld %s/%s", std::lrint(imperial ? value * 5.710147155067049 : value),
                          TranslateText(imperial ? "lbs" : "N").c_str(),
                          TranslateText(imperial ? "in" : "mm").c_str());
    return imperial ? FormatText("%.3f %s", value * 0.39370078740157477, TranslateText("in").c_str())
                    : FormatText("%.2f %s", value, TranslateText("cm").c_str());
}

void CarBrakes::Setup(const GarageSetup& setup, const VehicleDefinition& definition) {
    pressure = setup.GetValue(GarageSetup::BrakePressure);
    rearHandbrakePressure = setup.GetValue(GarageSetup::HandbrakePress);
    frontHandbrakePressure = setup.GetValue(GarageSetup::HandfrontbrakePress);
    frontHandbrake = rearHandbrake = 0;
    biasSetting = setup.general[GarageSetup::RearBrake];
    rearBias = biasSetting.GetValue();
    onboardBias = definition.OnboardBrakeBias && playerFile->onboardBrakeBias;
    constexpr double leastRelease = 0.001;
    frontHandbrakeRelease = std::max(definition.Handfrontbrake4WDRelease, leastRelease);
    rearHandbrakeRelease = std::max(definition.Handbrake4WDRelease, leastRelease);
}

void SteeringGear::Steer(double steering) {
    askedAngle = steering * lock.current;
    for (size_t side = 0; side < bars.size(); ++side)
        if (pmModelBar* const bar = bars[side].bar)
            bar->positiveLink->restLength = bar->negativeLink->restLength =
                bars[side].restLength + lock.rackTravel[side] * steering * lock.fraction;
}

double SteeringGear::GetBarForce(const pmModel& model, size_t side) const {
    const pmModelBar* const bar = bars[side].bar;
    return bar ? model.GetLinkForce(*bar->positiveLink) : 0;
}

double FuelTank::FindMass() const {
    constexpr double emptyTank = 0.5;  // kg
    return density * fuel + emptyTank;
}

void FuelTank::SetMass(double mass) {
    body->mass = mass;
    body->inverseMass = 1 / mass;
}

void FuelTank::AddForces(pmModelBody& chassis) {
    if (!body) return;
    const double stiffness = spring * body->mass;
    const double damper = std::sqrt(stiffness * body->mass) * damping;
    const Vec3d offset = chassis.orientation * place;
    const Vec3d force = (chassis.position + offset - body->position) * stiffness +
                        (chassis.GetVelocityAt(offset) - body->velocity) * damper;
    body->force += force;
    chassis.SubtractForceAtPoint(offset, force);
}
