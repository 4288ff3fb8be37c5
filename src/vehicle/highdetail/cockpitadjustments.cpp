// What the driver changes of the car while it drives: anti-roll bars, brake bias and engine boost.
#include "foundation/text.h"
#include "hud/onscreen.h"
#include "vehicle/highdetail/highdetailvehicle.h"

namespace {

// Moves a setting one choice up or down; with 0 steps, back to the car's own choice.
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
    bar.setting.valueText = bar.FormatSetting();
    const std::string name = TranslateText(label);
    ShowValue(name, name + " " + bar.setting.valueText);
}

void HighDetailVehicle::AdjustFrontAntiSway(int steps) {
    AdjustAntiSway(antiSway[0], steps, "Front ARB:", "Onboard front ARB adjustment not available");
}
void HighDetailVehicle::AdjustRearAntiSway(int steps) {
    AdjustAntiSway(antiSway[1], steps, "Rear ARB:", "Onboard rear ARB adjustment not available");
}

void HighDetailVehicle::AdjustBrakeBias(int steps) {
    if (!brakeSystem.onboardBias || brakeSystem.biasSetting.choices < 2)
        return PostAddMessageEvent(TranslateText("Onboard brake bias adjustment not available"));
    MoveChoice(brakeSystem.biasSetting, steps);
    brakeSystem.rearBias = brakeSystem.biasSetting.GetValue();
    const std::string label = TranslateText("Brake Bias (F:R)");
    ShowValue(label, FormatText("%s %4.1f:%4.1f", label.c_str(), 100 - 100 * brakeSystem.rearBias,
                                100 * brakeSystem.rearBias));
}

void HighDetailVehicle::AdjustEngineBoost(int steps) {
    if (!engine.boostAvailable || engine.boostSetting.choices < 2)
        return PostAddMessageEvent(TranslateText("Engine boost adjustment not available"));
    MoveChoice(engine.boostSetting, steps > 0 ? 1 : -1);
    const std::string label = TranslateText("Engine Boost:");
    ShowValue(label, FormatText("%s %d/%d", label.c_str(), engine.boostSetting.chosen + 1,
                                engine.boostSetting.choices));
}
