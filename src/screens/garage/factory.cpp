// The widgets of the garage and its setups.
#include "game/settings/plrfile.h"
#include "screens/boundwidgets.h"
#include "screens/garage/adjustments.h"
#include "screens/garage/geargraphs.h"
#include "screens/garage/notepad.h"
#include "screens/garage/readings.h"
#include "screens/garage/setupfilelists.h"
#include "screens/garage/setupfiles.h"
#include "screens/general/exitbuttons.h"
#include "screens/widgetfactory.h"

namespace {

using std::make_unique;
constexpr int wheels = 4;

// The widget types follow the order of the parameters, except that the fuel's comes later and the spring
// rubbers have none.
std::optional<SetupParameter> FindParameter(WidgetType type) {
    // This takes the place of a wheel's number in parameters that belong to the whole car.
    constexpr int car = GarageSetup::anyWheel;
    if (type == APP_SpinBox_Garage_FuelLevel) return SetupParameter{car, GarageSetup::Fuel};
    if (IsBetween(type, APP_SpinBox_Garage_FrontTireCompound, APP_SpinBox_Garage_WeightWedge))
        return SetupParameter{
            // The distance from the first type of the block is added to the block's first
            // parameter, so the third type gives FrontTireCompound + 2. A type inserted in one
            // enumeration but not in the other would bind the later boxes to wrong parameters.
            car, GarageSetup::FrontTireCompound + int(type - APP_SpinBox_Garage_FrontTireCompound)};
    if (IsBetween(type, APP_SpinBox_Garage_FrontAntisway, APP_SpinBox_Garage_PitStopThree))
        return SetupParameter{car, GarageSetup::FrontAntiSway + int(type - APP_SpinBox_Garage_FrontAntisway)};
    if (!IsBetween(type, APP_SpinBox_Garage_FLCamber, APP_SpinBox_Garage_RRBrakePad)) return std::nullopt;
    // The types list the four wheels of one kind before the next kind: number 6 is wheel 2 of kind
    // 1.
    const int number = type - APP_SpinBox_Garage_FLCamber, kind = number / wheels;
    // From the place of the spring rubbers on, the kind is one higher, because the types leave no
    // gap for them.
    return SetupParameter{number % wheels, kind < GarageSetup::SpringRubber ? kind : kind + 1};
}

// Returns null for a type that is no reading, which lets the caller go on to its table.
NewWidget CreateReading(WidgetType type) {
    using Display = Options_GarageDataDisplay;
    constexpr int treadParts = 3;
    if (IsBetween(type, APP_TextValue_GarageFLTireTemps, APP_TextValue_GarageRRTireTemps))
        return make_unique<Display>(type - APP_TextValue_GarageFLTireTemps, Display::wholeTread);
    if (IsBetween(type, APP_TextValue_GarageFLTirePressure, APP_TextValue_GarageRRTirePressure))
        return make_unique<Display>(type - APP_TextValue_GarageFLTirePressure, Display::pressure);
    if (IsBetween(type, APP_TextValue_GarageFLTireTempsLeft, APP_TextValue_GarageRRTireTempsRight)) {
        // Here the three parts of one tread come before the next wheel: number 7 is wheel 2, part
        // 1. The cast needs the first three values of Reading to be these parts, in the order of
        // the types.
        const int number = type - APP_TextValue_GarageFLTireTempsLeft;
        return make_unique<Display>(number / treadParts, Display::Reading(number % treadParts));
    }
    if (!IsBetween(type, APP_TextValue_GarageAcceleration, APP_TextValue_GarageCorneringHeader))
        return nullptr;
    // The types of values and of their headers alternate.
    const auto number = size_t(type - APP_TextValue_GarageAcceleration);
    // A value and its header share one index: numbers 4 and 5 both give 2.
    if (number % 2 == 0) return make_unique<Options_TextValueGarageStatsData>(number / 2);
    return make_unique<Options_TextValueGarageStatsHeader>(number / 2);
}

// The operations are template arguments, so each combination is a function of its own without
// captures and can stand in the constant table beside the other makers.
template <SetupFileButton::Operation onClick, SetupFileButton::Operation onDrop, bool changesSetup = false>
NewWidget MakeFileButton() {
    return make_unique<SetupFileButton>(SetupFileButton::Work{onClick, onDrop, changesSetup});
}

}  // namespace

// Tries the types that are computed from ranges first, then the table of single types. A new type
// inside one of those ranges would therefore never reach its entry in the table.
NewWidget CreateGarageWidget(WidgetType type) {
    constexpr bool changesSetup = true;
    static constexpr WidgetMaker table[] = {
        {APP_CheckBox_Garage_Symmetric,
         []() -> NewWidget { return make_unique<Options_SettingCheckBox>(PlayerGarageSetup.symmetric); }},
        {APP_TextValue_FavoriteGarageSetup, MakeGizmo<Options_LiveText, DescribeFavoriteSetup>},
        {APP_TextValue_CurrentVehicleSetup, MakeGizmo<Options_LiveText, DescribeCurrentSetup>},
        {APP_Button_OnlySetupPhase, MakeGizmo<Options_OnlySetupPhaseButton>},
        {APP_Button_Garage_NavigateToMonitor, MakeGizmo<Options_ButtonGarageNavigateBackToMonitor>},
        // The script's actions do all the work of this button.
        {APP_Button_Garage_DataAcquisitionToggle, MakeGizmo<Options_ClickButton>},
        {APP_Unique_Garage_Notepad, MakeGizmo<Options_GarageNotepad>},
        {APP_Picture_GarageGraph, MakeGizmo<Options_PictureGarageGraph>},
        {APP_Picture_GearRatios, MakeGizmo<Options_PictureGarageGearRatios>},
        // --- files ---
        {APP_Unique_Selbox_GarageSettingsFolderList, MakeGizmo<Options_GarageSettingsFolderList>},
        {APP_Unique_Selbox_GarageSettingsFolderContentDisplay, MakeGizmo<Options_GarageSettingsFileList>},
        {TextInput_Garage_SaveFile, MakeGizmo<OptionsGarageSaveFileTextInput>},
        {APP_ToggleRelevantSetups,
         []() -> NewWidget {
             // The maker runs when the widget is created, so playerFile is followed then and not
             // when the table is built. The toggle is bound to the setting itself.
             return make_unique<Options_SettingToggle>(playerFile->relevantSetupsOnly.current);
         }},
        {APP_Button_Garage_LoadFactoryDefaults, MakeGizmo<Options_ButtonGarageLoadDefault>},
        {APP_Button_Garage_SaveSetup, MakeGizmo<Options_ButtonGarageSaveSetup>},
        {APP_Button_Garage_SaveSetupConfirmation, MakeGizmo<Options_ButtonGarageSaveSetupConfirm>},
        {APP_Button_Garage_LoadSetup, MakeFileButton<LoadPlayerSetup, LoadPlayerSetup, changesSetup>},
        {APP_Button_Garage_LoadComparisonSetup,
         MakeFileButton<LoadComparisonSetup, LoadComparisonSetup, changesSetup>},
        {APP_Button_Garage_ToDeleteSetup, MakeFileButton<nullptr, DeleteSetupFile>},
        {APP_Button_Garage_DeleteSetup, MakeFileButton<DeleteSetupFile, nullptr>},
        {APP_Button_Garage_SetSetupAsDefault, MakeFileButton<MakeSetupFileDefault, MakeSetupFileDefault>}};
    if (const auto parameter = FindParameter(type)) return make_unique<Options_GarageSpinBox>(*parameter);
    // The slider types must stay together and in the order of GarageSetup::Slider, since the
    // distance from the first one is cast to it.
    if (IsBetween(type, APP_Slider_Garage_BasicDownForce, APP_Slider_Garage_BasicGearing))
        return make_unique<Options_SBBasicGarageSlider>(
            GarageSetup::Slider(type - APP_Slider_Garage_BasicDownForce));
    NewWidget reading = CreateReading(type);
    // The move is needed because the other branch yields a temporary: without it the conditional
    // would have to copy the widget's owner.
    return reading ? std::move(reading) : MakeFromTable(table, type);
}
