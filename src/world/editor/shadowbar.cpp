// The tool bar for shadows: how far each shadow map reaches, and how soft they are.
#include "foundation/text.h"
#include "render/renderdevice.h"
#include "scene/scene.h"
#include "world/editor/weatherbars.h"

using platform::BarVariable;
using platform::ToolBar;

namespace {

// Sets how far a shadow map reaches, unless that would put the maps out of order. The ambient map begins
// beyond them and has a range of its own.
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
