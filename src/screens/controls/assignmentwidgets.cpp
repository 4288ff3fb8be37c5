#include "screens/controls/assignmentwidgets.h"

#include <algorithm>

#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "input/capture.h"
#include "platform/system.h"
#include "screens/appoptions.h"
#include "screens/controls/controlaxis.h"
#include "screens/controls/controlcapture.h"
#include "screens/frontend.h"
#include "screens/gamemessage.h"
#include "screens/menustate.h"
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

// A long name loses its first words, which tell the maker.
std::string NameJoystick(int index) {
    constexpr size_t longest = 35;
    const std::string name = hwInput->GetDeviceName(index).value_or("");
    if (!name.empty() && name.size() <= longest) return name;
    const size_t blank = name.empty() ? name.npos : name.find(' ', name.size() - longest - 1);
    return blank != name.npos ? name.substr(blank + 1) : FormatText("Controller %d", index + 1);
}

// The same zone for an axis that runs the other way.
AxisZone Mirror(const AxisZone& zone) {
    return {1 - zone.high, 1 - zone.upperStart, 1 - zone.centre, 1 - zone.lowerStart, 1 - zone.low};
}

}  // namespace

// --- the list -------------------------------------------------------------------------------------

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

// --- files and presets ----------------------------------------------------------------------------

int Options_AddControllerButton::OnClick() {
    const std::string name = SanitizeFileName(menuState.newControllerName), file = EscapeFileName(name);
    const std::string folder = MakePath(Folder::controllers);
    if (name.empty() || platform::FileExists(folder + file + ".ini")) {
        GetAppOptions()->SetStatusText(TranslateText("Controller file already exists"));
        GoToPage("CONTROLLER EXISTS PAGE");
        return refused;
    }
    const bool created = controller->CreateFile(folder, file, false);
    // Later changes go to the file that was written last, which must be the profile's own.
    if (!controller->CreateFile(playerFile->GetProfileFolder(), "Controller", false) || !created) {
        ShowGameMessage(TranslateText("Could not save the controls"), false);
        return refused;
    }
    controller->lastLoadedName = name;
    return handled;
}

void Options_AddControllerButton::UpdateButton() { SetDisabled(menuState.newControllerName.empty()); }

int Options_ButtonLoadController::OnClick() {
    if (controller->Load(menuState.controllerFileName)) return ApplyControllerSettings(), handled;
    ShowGameMessage(TranslateText("Could not load the controls"), false);
    return refused;
}

Options_BasicControlsSpinBox::Options_BasicControlsSpinBox()
    : Options_SBSpinBox(APP_SpinBox_GameOpt_BasicControls, controller->basicControls.current,
                        {Controller::keyboardSet, Controller::secondJoystickSet}) {}

void Options_BasicControlsSpinBox::Initialize() {
    strings = {"Custom", "Keyboard", NameJoystick(0), NameJoystick(1)};
    Options_SBSpinBox::Initialize();
}

void Options_BasicControlsSpinBox::OnPageEnter() {
    Options_SBSpinBox::OnPageEnter();
    Initialize();  // a controller may have been plugged in since
}

// Only a step applies a preset: showing one must not undo what the player has tuned since he chose it.
void Options_BasicControlsSpinBox::Step(bool up) {
    const int32_t preset = range.Next(*value, up);
    if (preset == *value) return;
    const bool isFirstController = preset == Controller::firstJoystickSet;
    if (isFirstController ? !controller->LoadForDevice()
                          : !controller->Load(EscapeFileName(SanitizeFileName(GetString(preset)))))
        controller->ApplyDefaultAssignments(preset);
    *value = preset;
    ++controlPages.changes;
    RefreshCaption();
}

// --- calibration ----------------------------------------------------------------------------------

void Options_SetControllerAxisZone::UpdateButton() { SetDisabled(!ControlAxis::Of(control)); }

int Options_SetControllerAxisZone::OnClick() {
    const std::optional<ControlAxis> axis = ControlAxis::Of(control);
    if (!axis) return refused;
    Calibrate(axis->GetZone(), mark, axis->upperHalf, axis->GetPosition());
    return handled;
}

void Options_SetControllerAxisZone::Calibrate(AxisZone& zone, Mark mark, bool upperHalf, float position) {
    if (mark == Mark::oppositeFull) return Calibrate(zone, Mark::full, !upperHalf, position);
    if (!upperHalf) {
        AxisZone mirrored = Mirror(zone);
        Calibrate(mirrored, mark, true, 1 - position);
        zone = Mirror(mirrored);
        return;
    }
    auto& [low, lowerStart, centre, upperStart, high] = zone;
    constexpr float nearEnd = 0.25f, middle = 0.5f;
    if (mark == Mark::full) {
        high = position;
        for (float* other : {&low, &lowerStart, &centre, &upperStart}) *other = std::min(*other, position);
    } else if (mark == Mark::centre) {
        lowerStart += position - centre, upperStart += position - centre;
        centre = position;
    } else if (upperStart = position; position > nearEnd) {  // two pedals share the axis
        lowerStart = std::min(position, lowerStart < nearEnd ? middle : lowerStart);
        centre = (lowerStart + position) / 2;
    } else {
        lowerStart = centre = 0;
    }
    low = std::min(low, lowerStart), high = std::max(high, upperStart);
}
