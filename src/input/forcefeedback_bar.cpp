// The tool bar that tunes the steering force while driving.
#include "devtools/editormenu.h"
#include "foundation/text.h"
#include "input/controller.h"
#include "input/forcefeedback.h"
#include "input/hwinput.h"
#include "platform/tweakbar.h"

namespace {

constexpr const char* barName = "FFBBar";

// When a setting is read. Effects must be made anew after a change of one that is read at their creation.
enum Use { everyStep, atCreation };

template <class T>
platform::BarVariable Bind(PFData<T>& setting, Use use) {
    return platform::BarVariable::With<T>([&setting] { return setting.current; },
                                          [&setting, use](T value) {
                                              const std::lock_guard held(hwInput->lock);
                                              setting.SetClamped(value);
                                              if (use == atCreation) forceFeedback->ResetEffects();
                                          });
}

}  // namespace

void ForceFeedback::OpenTweakBar() {
    CloseTweakBar();
    constexpr int size = 250;
    const auto [left, top] = puppetMaster->FindFreeBarPosition(size, size);
    platform::ToolBar& bar = *platform::NewToolBar(barName);
    platform::DefineToolBar(
        FormatText("FFBBar position='%d %d' size='250 250' valueswidth='90' label='Force Feedback' "
                   "fontsize=2 color='255 0 0'",
                   left, top));

    ControllerSettings& settings = *controller;
    constexpr const char* zeroToOne = " min=0.0 max=1.0 step=0.01 ";
    bar.AddVariable("Filter Samples", Bind(settings.steeringTorqueFilter, everyStep),
                    " min=0 max=32 step=1 ");
    bar.AddVariable("Sensitivity Curve", Bind(settings.steeringTorqueSensitivity, everyStep),
                    " min=0.0 max=2.0 step=0.1 ");
    bar.AddVariable("Extrapolation Time", Bind(settings.steeringTorqueExtrapTime, everyStep),
                    " min=0.001 max=0.050 step=0.001 ");
    bar.AddVariable("Feel Dynamics (Blend)", Bind(settings.steeringTorqueExtrapBlend, everyStep),
                    " min=0.0 max=1.0 step=0.05 ");
    bar.AddVariable("Resistance Type", Bind(settings.steeringResistanceType, atCreation),
                    " min=0 max=1 step=1 ");
    bar.AddVariable("Resistance Coeff", Bind(settings.steeringResistanceCoefficient, atCreation), zeroToOne);
    bar.AddVariable("Resistance Max", Bind(settings.steeringResistanceSaturation, atCreation), zeroToOne);
    bar.AddVariable("Static Spring Coeff", Bind(settings.steeringSpringCoefficient, atCreation), zeroToOne);
    bar.AddVariable("Static Spring Max", Bind(settings.steeringSpringSaturation, atCreation), zeroToOne);
}

void ForceFeedback::CloseTweakBar() {
    if (IsTweakBarOpen()) platform::DeleteToolBar(barName);
}

bool ForceFeedback::IsTweakBarOpen() const { return platform::FindToolBar(barName) != nullptr; }

std::optional<platform::Rect> ForceFeedback::GetTweakBarRect() const {
    const platform::ToolBar* bar = platform::FindToolBar(barName);
    return bar ? std::optional(bar->GetRect()) : std::nullopt;
}
