// What the driver adjusts while driving: anti-roll bars, brake bias and engine boost.
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "vehicle/highdetail/highdetailvehicle.h"

namespace {

// Up, down, or for 0 back to the car's own setting.
void MoveChoice(GarageParameter& setting, int steps) {
    setting.Choose(steps == 0 ? setting.defaultChoice : setting.chosen + (steps > 0 ? 1 : -1));
}

// Only the latest value of each label stays on the screen.
void ShowValue(const std::string& label, const std::string& line) {
    PostRemoveMessageEvent(label, true);
    PostAddMessageEvent(line);
}

}  // namespace

void HighDetailVehicle::AdjustAntiSway(AntiSwayBar& bar, int steps, std::string_view label,
                                       std::string_view notAvailable) {
    if (!bar.onboard) return PostAddMessageEvent(TranslateText(notAvailable));
    MoveChoice(bar.setting, steps);
    bar.UpdateRate();
    bar.setting.valueText = FormatAntiSwayText(bar);
    const std::string name = TranslateText(label);
    ShowValue(name, name + " " + bar.setting.valueText);
}

void HighDetailVehicle::AdjustFrontAntiSway(int steps) {
    AdjustAntiSway(antiSway[0], steps, "Front ARB:", "Onboard front ARB adjustment not available");
}
void HighDetailVehicle::AdjustRearAntiSway(int steps) {
    AdjustAntiSway(antiSway[1], steps, "Rear ARB:", "Onboard rear ARB adjustment not available");
}

// A spring rate or a diameter, in the player's units.
std::string HighDetailVehicle::FormatAntiSwayText(const AntiSwayBar& bar) const {
    const bool imperial = playerFile->UsesImperialUnits();
    const double value = bar.setting.GetValue() * (bar.springBased ? 0.001 : 100);
    if (value == 0 || (bar.zeroDetaches && bar.setting.chosen == 0)) return TranslateText("Detached");
    if (bar.springBased)
        return FormatText("%ld %s/%s", std::lrint(imperial ? value * 5.710147155067049 : value),
                          TranslateText(imperial ? "lbs" : "N").c_str(),
                          TranslateText(imperial ? "in" : "mm").c_str());
    return imperial ? FormatText("%.3f %s", value * 0.39370078740157477, TranslateText("in").c_str())
                    : FormatText("%.2f %s", value, TranslateText("cm").c_str());
}

void HighDetailVehicle::AdjustBrakeBias(int steps) {
    if (!onboardBrakeBias || brakeBiasSetting.choices < 2)
        return PostAddMessageEvent(TranslateText("Onboard brake bias adjustment not available"));
    MoveChoice(brakeBiasSetting, steps);
    rearBrakeBias = brakeBiasSetting.GetValue();
    const std::string label = TranslateText("Brake Bias (F:R)");
    ShowValue(label,
              FormatText("%s %4.1f:%4.1f", label.c_str(), 100 - 100 * rearBrakeBias, 100 * rearBrakeBias));
}

void HighDetailVehicle::AdjustEngineBoost(int steps) {
    if (!boostAvailable || boostSetting.choices < 2)
        return PostAddMessageEvent(TranslateText("Engine boost adjustment not available"));
    MoveChoice(boostSetting, steps > 0 ? 1 : -1);
    const std::string label = TranslateText("Engine Boost:");
    ShowValue(label, FormatText("%s %d/%d", label.c_str(), boostSetting.chosen + 1, boostSetting.choices));
}
