// The tool bars for wind, shadows, the road and materials.
#include "world/editor/weatherbars.h"

#include <algorithm>

#include "devtools/editormenu.h"
#include "foundation/text.h"
#include "hud/editormessages.h"
#include "render/renderdevice.h"
#include "render/textures/texturestage.h"
#include "scene/scene.h"
#include "world/road/roadsurface.h"
#include "world/sky/skyrenderer.h"
#include "world/sky/weathergfx.h"

using platform::BarColor;
using platform::BarVariable;
using platform::ToolBar;

ToolBar& NewPlacedBar(std::string_view name, int width, int height, std::string_view definition) {
    platform::DeleteToolBar(name);
    const auto [x, y] = puppetMaster->FindFreeBarPosition(width, height);
    ToolBar& bar = *platform::NewToolBar(name);
    bar.Define("",
               FormatText("position='%d %d' size='%d %d' ", x, y, width, height) + std::string(definition));
    return bar;
}

// --- wind -----------------------------------------------------------------------------------------

void CreateWindBar(bool& useGlobalWind, LeafWind& wind) {
    ToolBar& bar = NewPlacedBar(windBarName, 220, 400, "label='Wind' fontsize=2");
    bar.AddVariable("Use Global Leaf Wind", BarVariable::Of(useGlobalWind));
    bar.AddVariable("Leaf Pitch Displacement", BarVariable::Of(wind.pitch), "min=-10 max=10 step=0.001");
    bar.AddVariable("Leaf Yaw Displacement", BarVariable::Of(wind.yaw), "min=-10 max=10 step=0.001");
    bar.AddVariable("Leaf Wind Displacement", BarVariable::Of(wind.displacement), "min=0 max=100 step=0.001");
    for (char letter = 'A'; float& coefficient : wind.coefficients)
        bar.AddVariable(FormatText("Leaf Wind Coeff %c", letter++), BarVariable::Of(coefficient),
                        "min=-100 max=100 step=0.1");
    bar.AddVariable("Leaf Wind Velocity", BarVariable::Of(wind.velocity), "min=0 max=100 step=0.001");
}

// --- shadows --------------------------------------------------------------------------------------

namespace {

// Only what keeps the splits in order. The ambient map, behind them, has a range of its own.
void SetSplitFar(Scene& scene, int split, float distance) {
    CascadedShadowMap& map = *scene.shadowMaps;
    const int last = map.cascadeCount - 1;
    if (split > last) {
        if (distance > map.ambientNear) map.ambientFar = distance;
        return;
    }
    if ((split > 0 && distance < map.GetCascadeFar(split - 1)) ||
        (split < last && distance >= map.GetCascadeFar(split + 1)))
        return;
    map.SetCascadeFar(distance, split);
    if (split == last) scene.maxShadowRange = distance;
}

void AddSplit(ToolBar& bar, Scene& scene, int split) {
    CascadedShadowMap& map = *scene.shadowMaps;
    bar.AddVariable(FormatText("Map %d Bias", split),
                    BarVariable::With<float>([&map, split] { return map.GetCascadeBias(split); },
                                             [&map, split](float bias) { map.SetCascadeBias(bias, split); }),
                    "min=-1.0 max=1.0 step=0.00001");
    bar.AddVariable(
        FormatText("Map %d Slope Scale", split),
        BarVariable::With<float>([&map, split] { return map.GetCascadeBiasScale(split); },
                                 [&map, split](float scale) { map.SetCascadeBiasScale(scale, split); }),
        "min=-10.0 max=10.0 step=0.001");
    bar.AddVariable(FormatText("Split %d Far Plane: ", split),
                    BarVariable::With<float>([&map, split] { return map.GetCascadeFar(split); },
                                             [&scene, split](float far) { SetSplitFar(scene, split, far); }),
                    "min=0.0 max=5000.0 step=0.1");
}

}  // namespace

void CreateShadowBar(Scene& scene) {
    CascadedShadowMap& map = *scene.shadowMaps;
    ToolBar& bar =
        NewPlacedBar(shadowBarName, 320, 200, "label='Shadow Settings' valuesWidth=100 fontsize=2");
    bar.AddVariable("Split Ratio", BarVariable::Of(map.splitRatio), "min=0.0 max=1.0 step=0.01");
    bar.AddVariable("Filter Size", BarVariable::Of(map.filterSize), "min=-100.0 max=100.0 step=0.01");
    bar.AddVariable("Diffusion", BarVariable::Of(map.diffusion), "min=-1.0 max=1.0 step=0.01");
    bar.AddVariable("Fade Out", BarVariable::Of(map.fadeOut), "min=0.0 max=1.0 step=0.01");
    bar.AddSeparator();
    const auto setNearest = [&](float distance) {
        if (distance < map.GetCascadeFar(0)) scene.minShadowRange = distance;
    };
    bar.AddVariable("Min Range", BarVariable::With<float>([&] { return scene.minShadowRange; }, setNearest),
                    "min=0.0 max=5000.0 step=0.01");
    const int splits = map.cascadeCount + (map.flags & CascadedShadowMap::hasAmbient ? 1 : 0);
    for (int split = 0; split < splits; ++split) AddSplit(bar, scene, split);
    bar.AddSeparator();
    bar.AddVariable("Draw Maps",
                    BarVariable::With<bool>([] { return (renderDevice->flags & presentOverlays) != 0; },
                                            [&](bool on) { scene.ShowShadowMaps(on); }));
}

// --- the road -------------------------------------------------------------------------------------

namespace {

BarVariable BindColor(uint32_t& argb) {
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
    bar.AddVariable("Wet Color", BindColor(road.look.wetColor), wet);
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

// --- materials ------------------------------------------------------------------------------------

namespace {

using Fresnel = std::array<float*, 3>;  // minimum, maximum, exponent

// A group of three numbers. Its material may go with a vehicle at any time, so it is looked for by its name.
void AddFresnel(ToolBar& bar, const Material& material, const std::string& name, const char* kind,
                const char* group, const std::function<Fresnel(Material&)>& locate) {
    const auto find = [wanted = material.FullName(), locate]() -> Fresnel {
        for (const auto& listed : GetMaterialLibrary().materials)
            if (listed->FullName() == wanted) return locate(*listed);
        return {};
    };
    for (size_t i = 0; const char* part : {"Min", "Max", "Exp"}) {
        const auto get = [find, i] { return find()[i] ? *find()[i] : 0; };
        const auto set = [find, i](float value) {
            if (float* const number = find()[i]) *number = value;
        };
        const std::string label = FormatText("%s Fres %s", kind, part), entry = name + "." + label;
        if (!bar.AddVariable(entry, BarVariable::With<float>(get, set),
                             i++ < 2 ? " min=0 max=5 step=0.01 " : " min=0 max=100 step=0.1 "))
            return;  // another of that name is listed
        bar.SetParameter(entry, "label", label);
        bar.SetParameter(entry, "group", name);
    }
    bar.Define(name, FormatText(" group='%s' opened=false ", group));
}

}  // namespace

void CreateMaterialBar() {
    constexpr int bumpKind = 2, reflectingKinds[] = {4, 11, 13, 16};
    ToolBar* const bar = platform::NewToolBar(materialBarName);
    if (!bar) return;
    bar->Define("", " label='Mat Props' position='0 0' help='edit fresnel mats.' iconify ");
    for (const auto& material : GetMaterialLibrary().materials)
        for (int n = 0; n < material->GetStageCount(); ++n) {
            const auto ofMaterial = [](Material& m) { return Fresnel{&m.env.a, &m.env.b, &m.env.c}; };
            const auto ofStage = [n](Material& m) {
                TextureStage* const stage = m.GetStage(n);
                return stage ? Fresnel{&stage->envA, &stage->envB, &stage->envC} : Fresnel();
            };
            const int kind = material->GetStage(n)->kind;
            if (kind == bumpKind)
                AddFresnel(*bar, *material, material->name, "Spec", "fresnel specular", ofMaterial);
            if (std::ranges::count(reflectingKinds, kind))
                AddFresnel(*bar, *material, material->name + " ", "Ref", "fresnel reflect", ofStage);
        }
    if (bar->ListEntries().empty()) bar->Define("", "hide");  // it would only be in the driver's sight
}
