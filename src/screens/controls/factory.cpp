// The widgets that assign and tune the controls.
#include "foundation/text.h"
#include "input/controller.h"
#include "input/hwinput.h"
#include "screens/controls/assignmentlist.h"
#include "screens/controls/axiscalibration.h"
#include "screens/controls/controllerfiles.h"
#include "screens/controls/responsecurve.h"
#include "screens/controls/sensitivity.h"
#include "screens/controls/steeringwheel.h"
#include "screens/widgetfactory.h"

namespace {

using std::make_unique;

// The driving controls, in the order in which each family of widget types has them.
struct DrivingInput {
    // CC_SteerLeft stands here for the steering in both directions.
    Control control;
    // The alpha byte stays zero; Options_TestInput::DrawFrame adds it.
    uint32_t colour;
    // Pointers to members rather than to floats, because the table is constexpr while the
    // controller is reached through a pointer at run time; CreateInputWidget joins the two.
    PFFloat ControllerSettings::*sensitivity, ControllerSettings::*keyRate;
    // The test picture reads this only while it plots no axis.
    float VehicleControls::*shaped;
};
// The row number is the distance of a widget type from the steering type of its family, so the
// three families must each keep this order without gaps. A fifth control needs a fifth consecutive
// type in all three.
constexpr DrivingInput drivingInputs[] = {
    {CC_SteerLeft, 0xFF7F00, &Controller::steeringSensitivity, &Controller::keyboardSteering,
     &VehicleControls::steering},
    {CC_Throttle, 0x00FF00, &Controller::throttleSensitivity, &Controller::keyboardThrottle,
     &VehicleControls::throttle},
    {CC_Brake, 0xFF0000, &Controller::brakeSensitivity, &Controller::keyboardBrake, &VehicleControls::brake},
    {CC_ClutchIn, 0x0000FF, &Controller::clutchSensitivity, &Controller::keyboardClutch,
     &VehicleControls::clutch}};

using Mark = Options_SetControllerAxisZone::Mark;
// Indexed by the distance from APP_Button_Control_SetSteeringMaxLeft, so a row may move only
// together with its widget type, and the types up to APP_Button_Control_SetClutchMax must not
// outnumber the rows. The right-hand end is the oppositeFull of CC_SteerLeft, so it does not
// depend on what CC_SteerRight is assigned to.
constexpr std::pair<Control, Mark> calibrations[] = {
    {CC_SteerLeft, Mark::full},    {CC_SteerLeft, Mark::centre},  {CC_SteerLeft, Mark::oppositeFull},
    {CC_Throttle, Mark::released}, {CC_Throttle, Mark::full},     {CC_Brake, Mark::released},
    {CC_Brake, Mark::full},        {CC_ClutchIn, Mark::released}, {CC_ClutchIn, Mark::full}};

// Makes the widgets whose data follows from the distance of their type to the first of a run. Null
// means that the type belongs to none of these runs.
NewWidget CreateInputWidget(WidgetType type) {
    const auto find = [&](WidgetType first) {
        // A type below first gives a negative difference, which is huge as a size_t, so one
        // comparison rejects both sides. A difference of 2 picks the brake.
        return size_t(type - first) < std::size(drivingInputs) ? &drivingInputs[type - first] : nullptr;
    };
    // The slider keeps a reference to this float, so the controller's settings must outlive the
    // widget.
    if (const DrivingInput* input = find(APP_Slider_GameOpt_Steering_Sensitivity))
        return make_unique<Options_ControlSensitivitySlider>((controller->*input->sensitivity).current);
    if (const DrivingInput* input = find(APP_Slider_GameOpt_KeyboardSteering))
        return make_unique<Options_DigitalControlRateSlider>((controller->*input->keyRate).current,
                                                             input->control);
    if (const DrivingInput* input = find(APP_Picture_TestSteering))
        return make_unique<Options_TestInput>(Options_TestInput::Input{
            input->control, input->colour, (controller->*input->sensitivity).current, input->shaped});
    if (IsBetween(type, APP_CheckBox_Controls_Driving, APP_CheckBox_Controls_MISC))
        return make_unique<Options_ControllerCatagoryCheckBox>(type - APP_CheckBox_Controls_Driving);
    if (!IsBetween(type, APP_Button_Control_SetSteeringMaxLeft, APP_Button_Control_SetClutchMax))
        return nullptr;
    // A distance of 2 gives CC_SteerLeft with oppositeFull; the last row, 8, gives CC_ClutchIn
    // with full.
    const auto [control, mark] = calibrations[type - APP_Button_Control_SetSteeringMaxLeft];
    return make_unique<Options_SetControllerAxisZone>(control, mark);
}

using Shown = Options_FFBSlider::Shown;
NewWidget MakeForceSlider(PFFloat& setting, float minimum, float maximum, Shown shown = Shown::asPercentage) {
    return make_unique<Options_FFBSlider>(setting.current, minimum, maximum, shown);
}

std::string DescribeLoadedControls() { return UnescapeFileName(controller->lastLoadedName); }
// Names the first joystick only; the text is empty if there is no name for it.
std::string DescribeDevice() { return hwInput->GetDeviceName(0).value_or(""); }

}  // namespace

NewWidget CreateControlsWidget(WidgetType type) {
    using Query = Options_TextValueControlConfigQuery;
    constexpr bool first = false, second = true;
    static constexpr WidgetMaker table[] = {
        {APP_Unique_SelBox_ControlConfigList, MakeGizmo<Options_ControlConfigurationList>},
        {APP_Unigue_SelBox_ControlConfigListRT, MakeGizmo<Options_ControlConfigurationList>},
        {APP_TextValue_ControlConfigQuery, MakeGizmo<Query, first>},
        {APP_TextValue_ControlConfigQueryTwo, MakeGizmo<Query, second>},
        {APP_Button_AddController, MakeGizmo<Options_AddControllerButton>},
        {APP_Button_LoadController, MakeGizmo<Options_ButtonLoadController>},
        {APP_SpinBox_GameOpt_BasicControls, MakeGizmo<Options_BasicControlsSpinBox>},
        {APP_TextValue_ControllerDescription, MakeGizmo<Options_LiveText, DescribeLoadedControls>},
        {APP_TextValue_ControllerNAme, MakeGizmo<Options_LiveText, DescribeDevice>},
        {APP_SpinBox_ForceFB_ControlType, MakeGizmo<Options_FFBControlTypeSpinBox>},
        {APP_SpinBox_SteeringWheelRange, MakeGizmo<Options_SteeringWheelRangeSpinBox>},
        {APP_SpinBox_Max_Steering_Torque, MakeGizmo<Options_MaxSteeringTorque>},
        {APP_CheckBox_Steering_FromVEH,
         []() -> NewWidget {
             // The stated return type turns the result into a NewWidget; a deduced one would be a
             // pointer to the concrete class. The entries with MakeForceSlider do without, since
             // that function returns a NewWidget already.
             return make_unique<Options_SettingCheckBox>(controller->rangeFromVehicle.current);
         }},
        {APP_Slider_GameOpt_Steering_Deadzone, MakeGizmo<Options_ControlDeadzoneSlider>},
        {APP_Slider_DrivingAid_SpeedSensitivity,
         []() -> NewWidget {
             return make_unique<Options_SpeedSensitivitySlider>(controller->speedSensitiveSteering.current);
         }},
        {APP_Slider_ForceFeedBackStrength,
         [] { return MakeForceSlider(controller->steeringEffectsStrength, -10000, 10000); }},
        {APP_Slider_FFB_SteerResistCoefficient,
         [] { return MakeForceSlider(controller->steeringResistanceCoefficient, 0, 1); }},
        {APP_Slider_FFB_SteerResistSaturation,
         [] { return MakeForceSlider(controller->steeringResistanceSaturation, 0, 1); }},
        {APP_Slider_ForceFeedBackJoltMagnitude,
         [] { return MakeForceSlider(controller->joltMagnitude, -2, 2, Shown::asNumber); }}};
    NewWidget widget = MakeFromTable(table, type);
    // The table goes first, so an entry there would win over a run that contains the same type. A
    // type known to neither gives null.
    return widget ? std::move(widget) : CreateInputWidget(type);
}
