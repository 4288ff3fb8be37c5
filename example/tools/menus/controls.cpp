// Assigning and tuning the controls.
#include "menus.h"

namespace {

// Fills columns 0 to 7 of a page: the filters on the left and the list beside them. Columns 8 to
// 11 stay free for the caller. The type of the list is passed in because the settings and the
// garage use different ones.
void AddControlList(Page& page, std::string_view listType) {
    Column left{0, 3};
    page.Group(left, "Show",
               {{"APP_CheckBox_Controls_Driving", "Driving"},
                {"APP_CheckBox_Controls_Aids", "Driving aids"},
                {"APP_CheckBox_Controls_Camera", "Cameras"},
                {"APP_CheckBox_Controls_Display", "Displays"},
                {"APP_CheckBox_Controls_Seat", "Seat"},
                {"APP_CheckBox_Controls_Chat", "Chat"},
                {"APP_CheckBox_Controls_Devices", "Devices"},
                {"APP_CheckBox_Controls_MISC", "Other"}});
    page.Paragraph(left.Rest().Inset(2, 8),
                   "Click a control, then press the key or move the pedal that you want for it.");
    page.List(Grid(3, 5, 0, rowCount), listType, {{"Control"}, {"Key or axis", 300}});
}

void AddAssignmentPages(Menus& menus) {
    Page& page =
        menus.AddPage(Section::settings, "ADVANCED CONTROLS MAPPING AND KEYBOARD", "Which key does what");
    AddControlList(page, "APP_Unique_SelBox_ControlConfigList");
    // These four columns are the ones that AddControlList leaves free.
    Column right{8, 4};
    page.Heading(right.Next(), "Start from");
    page.Spin(right.Next(), "APP_SpinBox_GameOpt_BasicControls", "Preset", 260)
        .Tip("A preset replaces the keys that you have assigned.");
    page.Button(right.Next(), "Detect my controller").Run("Detect and Load Default device");
    page.Reading(right.Next(), "APP_TextValue_ControllerNAme", "Plugged in");
    page.Heading(right.Next(), "Saved sets");
    page.Spin(right.Next(), "APP_DropDownSpinbox_ControllerFile", "Set", 260);
    // One row for two buttons: Part(0, 2) is its left half and Part(1, 2) its right half.
    const Box buttons = right.Next();
    page.Button(buttons.Part(0, 2), "Load it", "APP_Button_LoadController");
    // Opens the dialog and then clicks its text field, so that the player can type at once. The
    // field is found by the name that AddAssignmentDialogs gives it, and the dialog has to come
    // first because the field is on it.
    page.Button(buttons.Part(1, 2), "Save mine").GoTo("NEW_CONTROLLER").Click("CONTROLLER NAME");
    page.Reading(right.Next(), "APP_TextValue_ControllerDescription", "Last loaded");

    // The garage gets the filters and the list alone, without presets or saved sets.
    AddControlList(
        menus.AddPage(Section::garage, "SESSION_CONTROLS", "The controls, without leaving the garage"),
        "APP_Unigue_SelBox_ControlConfigListRT");
}

void AddAssignmentDialogs(Menus& menus) {
    DialogPage ask =
        menus.AddDialog("POPUP_CONTROL_SET", "Assign a control",
                        "Press a key or a button, or move an axis all the way. To keep the old one, press it "
                        "again: Escape leaves the control without any. A key in use will serve both.",
                        1, "");
    ask.page.Value(ask.NextRow(), "APP_TextValue_ControlConfigQuery", Type::accent);
    ask.page.Value(ask.NextRow(), "APP_TextValue_ControlConfigQueryTwo");

    DialogPage save =
        menus.AddDialog("NEW_CONTROLLER", "Save your controls",
                        "Keys, calibration and force feedback become a set that any profile can load.", 1);
    // Save mine clicks the field by this name, so the two texts must match.
    save.Input("TextInput_NewControllerName", "Name").Name("CONTROLLER NAME");
    save.Confirm("Save", "APP_Button_AddController")
        .CloseDialog()
        .GoTo("ADVANCED CONTROLS MAPPING AND KEYBOARD");
    // OK gives up the usual action of Cancel and goes back instead, so that the player can enter
    // another name.
    menus
        .AddDialog("CONTROLLER EXISTS PAGE", "That name is taken",
                   "A set of this name exists. Choose another.", 0, "OK")
        .Cancel()
        .ForgetActions()
        .GoBack();

    menus.AddNotice("NO CONTROLLER", "No controller", "No wheel, pad or stick is plugged in.");
    menus.AddNotice(
        "NO DETECT CONTROLLER", "No set for this controller",
        "There is no saved set with its name. Load Wheel or Gamepad, or assign the controls yourself.");
    DialogPage found = menus.AddDialog("DETECT CONTROLLER", "Controller found",
                                       "A set of controls for it has been loaded.", 0, "OK");
    // This widget closes the dialog by an action of its own, apart from the OK button.
    found.page.Add(found.body, "Generic_Bouncer").Caption(1, "3").OnPress().CloseDialog();
}

void AddCalibrationPage(Menus& menus) {
    struct Input {
        // Heads the column and is also part of the types of its widgets: Brake gives
        // APP_Picture_TestBrake and APP_Slider_GameOpt_KeyboardBrake. It can't be reworded for the
        // player alone.
        std::string name;
        // The first text of a pair ends the type of a button, the second is its caption. Steering
        // with MaxLeft gives APP_Button_Control_SetSteeringMaxLeft, which reads Left. This is why
        // Center and Centre stand side by side.
        std::vector<std::pair<std::string, std::string>> marks;
    };
    // The three pedals share these two marks, while steering has a third for the middle.
    const std::vector<std::pair<std::string, std::string>> pedal = {{"Min", "Released"}, {"Max", "Pressed"}};
    const Input inputs[] = {{"Steering", {{"MaxLeft", "Left"}, {"Center", "Centre"}, {"MaxRight", "Right"}}},
                            {"Throttle", pedal},
                            {"Brake", pedal},
                            {"Clutch", pedal}};
    Page& page = menus.AddPage(Section::settings, "CALIBRATION", "How steering and pedals respond");
    const Style& plot = page.look.Define({.name = "Plot", .offsets = {{0, 0}, {0, 0}}});
    // Each input gets three columns. The exchange hands over the old value and stores the next, so
    // the columns start at 0, 3, 6 and 9. Four inputs fill the grid's 12, and a fifth would need
    // narrower columns.
    for (int first = 0; const auto& [name, marks] : inputs) {
        Column column{std::exchange(first, first + 3), 3};
        page.Heading(column.Next(), name);
        // Plate and plot share this box. The plate is added first, as the ground of the plot,
        // which is inset by the padding on each side.
        const Box curve = column.Next(4);
        page.Plate(curve);
        page.Add(curve.Inset(padding, padding), "APP_Picture_Test" + name, plot);
        page.Slider(column.Next(), "APP_Slider_GameOpt_" + name + "_Sensitivity", "Sensitivity")
            .Tip("Below 100% it begins gently, above it sharply.");
        page.Slider(column.Next(), "APP_Slider_GameOpt_Keyboard" + name, "Speed of a key")
            .Tip("How fast a key or button moves it.");
        page.Heading(column.Next(), "Hold the axis and click");
        const Box row = column.Next();
        // The row is divided by the number of marks, so steering has three buttons in it and a
        // pedal two wider ones.
        for (int i = 0; const auto& [mark, caption] : marks)
            page.Button(row.Part(i++, int(marks.size())), caption, "APP_Button_Control_Set" + name + mark);
    }
    // Each column above uses nine rows, 0 to 8: a heading, four for the plot, two sliders, a
    // heading and the buttons. Starting at 10 leaves one row free, and a further row above would
    // use it up.
    Column below{0, 6, 10};
    page.Group(below, "Steering",
               {{"APP_Slider_GameOpt_Steering_Deadzone", "Dead zone",
                 "Of an axis: how far it moves before the car steers."},
                {"APP_Slider_DrivingAid_SpeedSensitivity", "Less lock at speed",
                 "It helps on keyboards and pads."}});
}

// Two groups side by side, each half of the grid wide: the forces on the left, the rotation on the
// right.
void AddForceFeedbackPage(Menus& menus) {
    Page& page = menus.AddPage(Section::settings, "FORCE_FEEDBACK", "How the wheel pushes back");
    Column left{0, 6}, right{6, 6};
    page.Group(
        left, "Forces",
        {{"APP_SpinBox_ForceFB_ControlType", "Kind of controller"},
         {"APP_Slider_ForceFeedBackStrength", "Strength", "Below 0 for wheels that pull the wrong way."},
         {"APP_SpinBox_Max_Steering_Torque", "Multiplier for this car"},
         {"APP_Slider_ForceFeedBackJoltMagnitude", "Jolts of crashes"},
         {"APP_Slider_FFB_SteerResistCoefficient", "Resistance"},
         {"APP_Slider_FFB_SteerResistSaturation", "Most resistance"}});
    page.Group(right, "Rotation of the wheel",
               {{"APP_CheckBox_Steering_FromVEH", "As far as the car's own"},
                {"APP_SpinBox_SteeringWheelRange", "From lock to lock"}});
}

}  // namespace

// The dialogs are added after the pages that open them, as the links between them are only names.
void AddControlPages(Menus& menus) {
    AddAssignmentPages(menus);
    AddAssignmentDialogs(menus);
    AddCalibrationPage(menus);
    AddForceFeedbackPage(menus);
}
