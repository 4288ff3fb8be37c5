#include "screens/controls/assignmentlist.h"

#include "foundation/text.h"
#include "input/capture.h"
#include "input/controller.h"
#include "input/controls.h"
#include "screens/controls/controlcapture.h"
#include "screens/frontend.h"
#include "ui/widgets/widgettext.h"

namespace {

struct Category {
    const char* name;
    int32_t firstControl, lastControl;
};
constexpr std::array<Category, Options_ControlConfigurationList::categoryCount> categories{{
    {"DRIVING", CC_Throttle, CC_PitRequest},
    {"Driving aids", CC_SteeringHelp, CC_AutoClutch},
    {"Chat", CC_RealtimeChat, CC_QuickChat12},
    {"Camera", CC_LookLeft, CC_CameraChange},
    {"Devices", CC_Toggle_HWPlugin, CC_ResetFFB},
    {"On Screen Display", CC_ToggleMirror, CC_ToggleMFDH},
    {"Seat Adjust", CC_AdjustSeatFore, CC_AdjustSeatDown},
    {"MISC", CC_ToggleAIControl, controlCount - 1},
}};

std::string DescribeControl(int32_t control) {
    return TranslateText(GetControlName(control)) + '\t' +
           DescribeInput(controller->assignments[size_t(control)].current);
}

}  // namespace

void Options_ControlConfigurationList::Initialize() {
    Options_ScrollingSelect::Initialize();
    Rebuild();
}

void Options_ControlConfigurationList::Rebuild() {
    changesSeen = controlPages.changes;
    ClearItems();
    const int filter = controlPages.categoryFilter;
    for (int index = 0; index < int(categories.size()); ++index) {
        const auto& [title, first, last] = categories[size_t(index)];
        if (filter == ControlPages::allCategories)
            AddItem((folded[size_t(index)] ? "+ " : "- ") + TranslateText(title),
                    {.layout = "0 200", .data2 = std::to_string(-1 - index)});
        if (filter == ControlPages::allCategories ? folded[size_t(index)] : filter != index) continue;
        for (int32_t control = first; control <= last; ++control)
            AddItem(DescribeControl(control), {.data2 = std::to_string(control)});
    }
}

void Options_ControlConfigurationList::Update() {
    controlPages.changes += std::exchange(controller->controlListChanged, false);
    if (changesSeen != controlPages.changes) Rebuild();
    Options_ScrollingSelect::Update();
    selectedRow = hoverRow;
}

void Options_ControlConfigurationList::OnSelect(const Options_SelectBoxItem& row) {
    const int control = LeadingInt(row.data2);
    controller->basicControls.SetClamped(Controller::noSet);
    std::string& loaded = controller->lastLoadedName;
    if (!loaded.empty() && loaded.find("- modified") == std::string::npos) loaded += " - modified";
    if (control >= 0) return controlPages.capture.Start(*this, control);
    folded[size_t(-1 - control)] ^= true;
    ++controlPages.changes;
}

Options_ControllerCatagoryCheckBox::Options_ControllerCatagoryCheckBox(int shownCategory)
    : category(shownCategory) {
    controlPages.categoryFilter = 0;
}

int Options_ControllerCatagoryCheckBox::OnPress() {
    controlPages.categoryFilter = category;
    ++controlPages.changes;
    return handled;
}

void Options_ControllerCatagoryCheckBox::UpdateCheckBox() {
    ShowChecked(controlPages.categoryFilter == category);
}

void Options_TextValueControlConfigQuery::Update() {
    ControlCapture& capture = controlPages.capture;
    if (!second || !FindOnShownPage(APP_TextValue_ControlConfigQuery)) capture.Step(*this);
    SetText(second ? capture.secondLine : capture.firstLine);
}
