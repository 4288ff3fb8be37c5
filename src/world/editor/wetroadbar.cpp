// The tool bar for the road: its rubber, marbles and water by hand, and how it mirrors.
#include "hud/editormessages.h"
#include "world/editor/weatherbars.h"
#include "world/road/roadsurface.h"
#include "world/sky/weathergfx.h"

using platform::BarColor;
using platform::BarVariable;
using platform::ToolBar;

namespace {

BarVariable BindPackedColor(uint32_t& argb) {
    const auto get = [&argb] {
        const auto channel = [&](int bit) { return float(argb >> bit & 0xFF) / 255; };
        return BarColor{channel(16), channel(8), channel(0), channel(24)};
    };
    const auto set = [&argb](const BarColor& color) {
        for (const float channel : {color.a, color.r, color.g, color.b})
            argb = argb << 8 | uint32_t(RoundFloatToInt(std::clamp(channel, 0.0f, 1.0f) * 255));
    };
    return BarVariable::With<BarColor>(get, set);
}

void AddSurfaceEntries(ToolBar& bar, WetRoad& road) {
    const std::string onOff = " true='On' false='Off' ", share = " min=0.0 max=1.0 step=0.01 ";
    const std::string wet = " group='Wet Road' ", groove = " group='Groove' ", marbles = " group='Marbles' ";
    const auto load = [&road] {
        ShowEditorMessage((road.LoadGripline() ? "Loaded " : "Could not read ") + WetRoad::fileName);
    };
    const auto save = [&road] {
        ShowEditorMessage((road.SaveGripline() ? "Saved " : "Could not write ") + WetRoad::fileName);
    };
    bar.AddVariable("Filename", BarVariable::Of(WetRoad::fileName), wet);
    bar.AddButton("Load Gripline", load, wet);
    bar.AddButton("Save Gripline", save, wet);
    bar.AddVariable("Manual Wet&Damp", BarVariable::Of(road.manual.water), wet + onOff);
    bar.AddVariable("Wet Color", BindPackedColor(road.look.wetColor), wet);
    bar.AddVariable("Water Depth %", BarVariable::Of(road.manual.waterLevel), wet + share);
    bar.AddVariable("Manual Groove", BarVariable::Of(road.manual.groove), groove + onOff);
    bar.AddVariable("Groove %", BarVariable::Of(road.manual.grooveLevel), groove + share);
    bar.AddVariable("Manual Marbles ", BarVariable::Of(road.manual.marbles), marbles + onOff);
    bar.AddVariable("Marbles %", BarVariable::Of(road.manual.marblesLevel), marbles + share);
}

void AddReflectionEntries(ToolBar& bar, WetRoad::Look& look) {
    bar.AddVariable("Mirage Dist", BarVariable::Of(look.mirageDistance),
                    " group=Mirage min=-1000.0 max=1000.0 step=0.1 ");
    bar.AddVariable("Mirage Threshold", BarVariable::Of(look.mirageThreshold),
                    " group=Mirage min=0.0 max=1.0 step=0.001 ");
    bar.AddVariable("Enhance", BarVariable::Of(look.enhance),
                    " group=Reflections min=-1.0 max=1.0 step=0.01 ");
    bar.AddVariable("Bump Scale", BarVariable::Of(look.bumpScale),
                    " group=Reflections min=0.0 max=10.0 step=0.01 ");
    bar.AddVariable("MIP Bias", BarVariable::Of(look.mipBias),
                    " group=Reflections min=-10.0 max=10.0 step=0.01 ");
    bar.AddVariable("Use Dynamic", BarVariable::With<bool>([] { return false; }),
                    " group=Reflections true=On false=Off ");
}

}  // namespace

void CreateWetBar(WeatherGfx& gfx) {
    ToolBar& bar = NewPlacedBar(wetBarName, 250, 340, "valueswidth='90' label='Adjust Road Conditions'");
    if (!gfx.wetRoad) return;
    AddSurfaceEntries(bar, *gfx.wetRoad);
    if (gfx.switches.roadReflections) AddReflectionEntries(bar, gfx.wetRoad->look);
}
