// The anti-roll bars: from their setting to a rate at the wheels.
#include <cmath>

#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "vehicle/highdetail/chassisparts.h"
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
