#include "camera/editor/threescreensbar.h"

#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "devtools/editormenu.h"
#include "foundation/text.h"

namespace {

constexpr std::string_view barName = "CamAdjBar";

constexpr const char* offset = " min=-1000.0 max=1000.0 step=0.001";
constexpr const char* factor = " min=0.0 max=1000.0 step=0.001";
constexpr const char* centre = " min=-5000.0 max=5000.0 step=1.0";
constexpr const char* angle = " min=-6.2832 max=6.2832 step=0.001";

constexpr struct {
    const char* name;
    float ViewAdjustment::*field;
    const char* range;
} numbers[] = {{"X Offset", &ViewAdjustment::xOffset, offset},
               {"Y Offset", &ViewAdjustment::yOffset, offset},
               {"Width Mult", &ViewAdjustment::widthMult, factor},
               {"Height Mult", &ViewAdjustment::heightMult, factor},
               {"X Center", &ViewAdjustment::xCenter, centre},
               {"Y Center", &ViewAdjustment::yCenter, centre},
               {"HFOV Mult", &ViewAdjustment::hFovMult, factor},
               {"VFOV Mult", &ViewAdjustment::vFovMult, factor},
               {"Pitch Offset", &ViewAdjustment::pitchOffset, angle},
               {"Yaw Offset", &ViewAdjustment::yawOffset, angle},
               {"Roll Offset", &ViewAdjustment::rollOffset, angle}};

void AddScreen(platform::ToolBar& bar, const char* group, ViewAdjustment& values) {
    using platform::BarVariable;
    const std::string inGroup = FormatText(" Group=%s ", group);
    bar.AddVariable(FormatText("%s Use Adjust", group), BarVariable::Of(values.useAdjust), inGroup);
    for (const auto& [name, field, range] : numbers)
        bar.AddVariable(FormatText("%s %s", group, name), BarVariable::Of(values.*field), range + inGroup);
    bar.AddSeparator();
}

}  // namespace

void ToggleCameraAdjustBar(bool show) {
    platform::DeleteToolBar(barName);
    if (!show || !cameraManager->attached) return;
    const auto [x, y] = puppetMaster->FindFreeBarPosition(320, 200);
    platform::ToolBar& bar = *platform::NewToolBar(barName);
    platform::DefineToolBar(FormatText(
        " CamAdjBar label='Camera Adjustment' position='%d %d' size='320 200' valuesWidth=100 fontsize=2 ", x,
        y));
    for (size_t screen = 0; const char* group : {" CamLeft ", " CamCenter ", " CamRight "})
        AddScreen(bar, group, cameraManager->attached->sideViews.adjustments[screen++]);
}

bool IsCameraAdjustBarOpen() { return platform::FindToolBar(barName) != nullptr; }
