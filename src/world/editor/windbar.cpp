// The tool bar for the wind in the leaves.
#include "foundation/text.h"
#include "world/editor/weatherbars.h"
#include "world/sky/skyrenderer.h"

using platform::BarVariable;
using platform::ToolBar;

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
