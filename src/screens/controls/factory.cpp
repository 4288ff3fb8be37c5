// The widgets that assign and tune the controls.
#include "input/controller.h"
#include "screens/controls/assignmentwidgets.h"
#include "screens/controls/testinput.h"
#include "screens/controls/tuningwidgets.h"
#include "screens/widgetfactory.h"

namespace {

using std::make_unique;

// In the order in which each family of types has them.
struct DrivingInput {
    Control control;
    uint32_t colour;
    PFFloat ControllerSettings::*sensitivity, ControllerSettings::*keyRate;
    float VehicleControls::*shaped;
};
constexpr DrivingInput drivingInputs[] = {
    {CC_SteerLeft, 0xFF7F00, &Controller::steeringSensitivity, &Controller::keyboardSteering,
     &VehicleControls::steering},
    {CC_Throttle, 0x00FF00, &Controller::throttleSensitivity, &Controller::keyboardThrottle,
     &VehicleControls::throttle},
    {CC_Brake, 0xFF0000, &Controller::brakeSensitivity, &Controller::keyboardBrake, &VehicleControls::brake},
    {CC_ClutchIn, 0x0000FF, &Controller::clutchSensitivity, &Controller::keyboardClutch,
     &VehicleControls::clutch}};

using Mark = Options_SetControllerAxisZone::Mark;
constexpr std::pair<Control, Mark> calibrations[] = {
    {CC_SteerLeft, Mark::full},    {CC_SteerLeft, Mark::centre},  {CC_SteerLeft, Mark::oppositeFull},
    {CC_Throttle, Mark::released}, {CC_Throttle, Mark::full},     {CC_Brake, Mark::released},
    {CC_Brake, Mark::full},        {CC_ClutchIn, Mark::released}, {CC_ClutchIn, Mark::full}};

NewWidget CreateOfFamily(WidgetType type) {
    const auto find = [&](WidgetType first) {
        return size_t(type - first) < std::size(drivingInputs) ? &drivingInputs[type - first] : nullptr;
    };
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
    const auto [control, mark] = calibrations[type - APP_Button_Control_SetSteeringMaxLeft];
    return make_unique<Options_SetControllerAxisZone>(control, mark);
}

NewWidget CreateForceSlider(PFFloat& setting, float minimum, float maximum,
                            Options_FFBSlider::Shown shown = Options_FFBSlider::Shown::asPercentage) {
    return make_unique<Options_FFBSlider>(setting.current, minimum, maximum, shown);
}

}  // namespace

NewWidget CreateControlsWidget(WidgetType type) {
    switch (type) {
        case APP_Unique_SelBox_ControlConfigList:
        case APP_Unigue_SelBox_ControlConfigListRT:
            return make_unique<Options_ControlConfigurationList>();
        case APP_TextValue_ControlConfigQuery:
        case APP_TextValue_ControlConfigQueryTwo:
            return make_unique<Options_TextValueControlConfigQuery>(type ==
                                                                    APP_TextValue_ControlConfigQueryTwo);
        case APP_Button_AddController:
            return make_unique<Options_AddControllerButton>();
        case APP_Button_LoadController:
            return make_unique<Options_ButtonLoadController>();
        case APP_SpinBox_GameOpt_BasicControls:
            return make_unique<Options_BasicControlsSpinBox>();
        case APP_TextValue_ControllerDescription:
            return make_unique<Options_TextValueControllerDescription>();
        case APP_TextValue_ControllerNAme:
            return make_unique<Options_ControllerName>();
        case APP_SpinBox_ForceFB_ControlType:
            return make_unique<Options_FFBControlTypeSpinBox>();
        case APP_SpinBox_SteeringWheelRange:
            return make_unique<Options_SteeringWheelRangeSpinBox>();
        case APP_SpinBox_Max_Steering_Torque:
            return make_unique<Options_MaxSteeringTorque>();
        case APP_CheckBox_Steering_FromVEH:
            return make_unique<Options_Steering_FromVEH>();
        case APP_Slider_GameOpt_Steering_Deadzone:
            return make_unique<Options_ControlDeadzoneSlider>();
        case APP_Slider_DrivingAid_SpeedSensitivity:
            return make_unique<Options_SpeedSensitivitySlider>(controller->speedSensitiveSteering.current);
        case APP_Slider_ForceFeedBackStrength:
            return CreateForceSlider(controller->steeringEffectsStrength, -10000, 10000);
        case APP_Slider_FFB_SteerResistCoefficient:
            return CreateForceSlider(controller->steeringResistanceCoefficient, 0, 1);
        case APP_Slider_FFB_SteerResistSaturation:
            return CreateForceSlider(controller->steeringResistanceSaturation, 0, 1);
        case APP_Slider_ForceFeedBackJoltMagnitude:
            return CreateForceSlider(controller->joltMagnitude, -2, 2, Options_FFBSlider::Shown::asNumber);
        default:
            return CreateOfFamily(type);
    }
}
