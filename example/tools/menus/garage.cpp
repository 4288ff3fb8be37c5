// Setting the car up.
#include "foundation/text.h"
#include "menus.h"

namespace {

constexpr std::pair<const char*, const char*> corners[] = {
    {"FL", "Front left"}, {"FR", "Front right"}, {"RL", "Rear left"}, {"RR", "Rear right"}};

// The rows give their widget types without the beginning "APP_SpinBox_Garage_". Each row shows the compared
// setup's value beside the player's.
void AddSettings(Page& page, Column& column, std::string_view heading, const std::vector<Row>& rows,
                 const std::string& part = "", int compared = 72) {
    const bool wide = column.columns > 4;
    page.Heading(column.Next(), heading);
    for (const auto& [type, label, tip] : rows)
        page.Spin(column.Next(), "APP_SpinBox_Garage_" + part + type, label, wide ? 220 : 164,
                  wide ? 120 : compared)
            .Tip(tip);
}

Page& AddGaragePage(Menus& menus, std::string_view name, std::string_view purpose) {
    Page& page = menus.AddPage(Section::garage, name, purpose);
    page.back->Retype("APP_Button_Garage_NavigateToMonitor").ForgetActions();
    page.Value(Footer(6, 4), "APP_TextValue_CurrentVehicleSetup", Type::muted, Align::right);
    return page;
}

// A reading is a list whose rows nobody selects.
void AddReading(Page& page, const Box& box, const std::string& type) {
    const Style& style = page.look.Define({.name = "Reading", .fonts = {Type::body}, .offsets = {{0, 0}}});
    page.Add({box.x, box.y + 7, box.width, box.height - 7}, "APP_TextValue_Garage" + type, style)
        .Line(FormatText("OFFSET=(%d, 0)", box.width))
        .Caption(2, "0C")
        .Caption(3, "4");
}

void AddNotepad(Page& page, const Box& box) {
    Style style = page.look.List(box.width, box.height);
    style.name = "Notepad", style.fonts = {Type::body, Type::selected};
    style.offsets[1].y -= gutter;
    page.Add(box, "APP_Unique_Garage_Notepad", page.look.Define(style));
}

void AddOverview(Menus& menus) {
    Page& page =
        AddGaragePage(menus, "GARAGE", "The whole car by four sliders, and what is to be expected of it");
    Column left{0, 6}, right{6, 6};
    page.Group(left, "Quick setup",
               {{"APP_Slider_Garage_BasicDownForce", "Downforce: less to more",
                 "More is faster in bends and slower on straights."},
                {"APP_Slider_Garage_BasicBalance", "Balance: understeer to oversteer"},
                {"APP_Slider_Garage_BasicRide", "Ride: soft to stiff"},
                {"APP_Slider_Garage_BasicGearing", "Gearing: short to long",
                 "Short gears accelerate better, long ones pay in a tow and with little downforce."}});
    page.Label(left.Next(), "A slider sets the whole car up anew. The other pages change single parts.",
               Type::note);
    page.Heading(left.Next(), "What to expect");
    for (const auto& [header, value] : {std::pair("AccelHeader", "Acceleration"),
                                        {"TopSpeedHeader", "TopSpeed"},
                                        {"CorneringHeader", "Cornering"}}) {
        const Box row = left.Next();
        page.Reading(row, std::string("APP_TextValue_Garage") + value, "");
        page.Value(row.Inset(padding, 0), std::string("APP_TextValue_Garage") + header, Type::muted);
    }
    page.Group(left, "Editing",
               {{"APP_SpinBox_Garage_Symmetric", "Change left and right together",
                 "Off for ovals, where the two sides differ."}});
    const Box buttons = left.Next();
    page.Button(buttons.Part(0, 2), "Factory setup", "APP_Button_Garage_LoadFactoryDefaults");
    page.Button(buttons.Part(1, 2), "Tyre readings", "APP_Button_Garage_DataAcquisitionToggle")
        .GoTo("GARAGE_WHEELS");

    page.Heading(right.Next(), "Tread temperatures after the last run, the right edge on top");
    const Box tyres = right.Next(4);
    for (int i = 0; const auto& [wheel, title] : corners) {
        const Box tyre = tyres.Part(i++, 4);
        page.Plate(tyre, colour::tile);
        // The reading of the front right tyre begins with a line for the unit, which goes behind the title.
        const int unitLine = wheel == std::string_view("FR") ? 22 : 0;
        AddReading(
            page, {tyre.x, tyre.y + rowHeight + 4 - unitLine, tyre.width, tyre.height - rowHeight + unitLine},
            std::string(wheel) + "TireTemps");
        const Box top{tyre.x, tyre.y, tyre.width, rowHeight + 8};
        page.Plate(top, colour::tile);
        page.Label(top, title, Type::muted, Align::centre);
    }
    page.Heading(right.Next(), "Notes, which are saved with the setup");
    AddNotepad(page, right.Rest());
}

void AddGeneralPage(Menus& menus) {
    Page& page =
        AddGaragePage(menus, "GARAGE_GENERAL", "Fuel, tyres, wings, brakes, engine and differential");
    Column left{0, 4}, middle{4, 4}, right{8, 4};
    constexpr int litresAndLaps = 104;
    AddSettings(page, left, "Fuel and stops",
                {{"FuelLevel", "Starting fuel"},
                 {"NumPitstops", "Pit stops"},
                 {"PitStopOne", "First stop"},
                 {"PitStopTwo", "Second stop"},
                 {"PitStopThree", "Third stop"}},
                "", litresAndLaps);
    constexpr const char* compounds =
        "Soft: nearly a second a lap faster, but driven hard worn through after 35. Hard: lasts for 100.";
    AddSettings(page, left, "Tyres",
                {{"FrontTireCompound", "Front", compounds}, {"RearTireCompound", "Rear", compounds}}, "",
                litresAndLaps);
    AddSettings(page, left, "Steering", {{"SteerLock", "Lock", "How far the front wheels turn."}}, "",
                litresAndLaps);
    AddSettings(page, middle, "Aerodynamics",
                {{"FrontWing", "Front wing", "More gives the front more grip at speed."},
                 {"RearWing", "Rear wing", "More is steadier in fast bends and slower on straights."},
                 {"LeftFenderFlare", "Left flare", "On the left side."},
                 {"RightFenderFlare", "Right flare", "On the right side."},
                 {"Radiator", "Radiator", "Cooling costs top speed."}});
    AddSettings(page, middle, "Brakes",
                {{"BrakeBalance", "Balance", "Front to rear. Too much at the rear spins the car."},
                 {"BrakePressure", "Pressure", "Less makes it easier to brake without locking the wheels."},
                 {"BrakeDucts", "Ducts", "Bigger ones cool the brakes better and cost some top speed."},
                 {"HandfrontbrakePressure", "Handbrake, front"},
                 {"HandbrakePressure", "Handbrake, rear"}});
    AddSettings(page, right, "Engine",
                {{"RevLimiter", "Rev limit", "Higher gives more power and more wear."},
                 {"EngineMap", "Boost"},
                 {"EngineBrakeMap", "Engine braking"}});
    AddSettings(page, right, "Differential",
                {{"DiffPower", "Under power",
                  "More locking keeps the inner wheel from spinning, but the tail slides sooner."},
                 {"DiffCoast", "Coasting", "More locking is steadier into bends."},
                 {"DiffPreload", "Preload"},
                 {"DiffPump", "Pump"},
                 {"TorqueSplit", "Torque split"}});
}

// The program draws the gears over this grid.
void AddGearChart(Page& page, const Box& box) {
    constexpr int marks = 6, speedPerMark = 50, left = 24, top = 24;
    const int pitch = (box.width - 3 * left) / marks, bottom = box.height - 36;
    const std::string picture = page.look.Paint("gearchart", box.width, box.height, [&](Picture& chart) {
        PaintTile(chart, colour::well);
        const Lettering digits(12, 0.92f, 1, false);
        for (const int y : {top, bottom})
            PaintBox(chart, {left, float(y), float(marks * pitch), 1}, 0, colour::line);
        for (int mark = 0; mark <= marks; ++mark) {
            const float x = float(left + mark * pitch);
            PaintBox(chart, {x, top, 1, float(bottom - top)}, 0, colour::hover);
            digits.PaintCentred(chart, std::to_string(mark * speedPerMark), x, float(bottom + 16),
                                colour::muted);
        }
    });
    page.Add(
        box, "APP_Picture_GearRatios",
        page.look.Define(
            {"GearChart", box.width, box.height, {}, {{left, bottom}, {left + 2 * pitch, top}}, {picture}}));
}

void AddGearsPage(Menus& menus) {
    Page& page = AddGaragePage(menus, "GARAGE_GEARS", "The gearbox");
    Column left{0, 5}, right{5, 7};
    AddSettings(page, left, "Ratios",
                {{"GearFinal", "Final drive",
                  "Acts on all gears. A higher ratio accelerates better, a lower one is for long straights."},
                 {"RatioSet", "Set of ratios"},
                 {"GearOne", "First"},
                 {"GearTwo", "Second"},
                 {"GearThree", "Third"},
                 {"GearFour", "Fourth"},
                 {"GearFive", "Fifth"},
                 {"GearSix", "Sixth"},
                 {"GearSeven", "Seventh"},
                 {"GearEight", "Eighth"},
                 {"GearNine", "Ninth"},
                 {"GearReverse", "Reverse"}});
    page.Heading(right.Next(), "Revs against speed");
    AddGearChart(page, right.Next(6));
    page.Heading(right.Next(), "In detail");
    page.Add(right.Rest(), "APP_Picture_GarageGraph");
}

void AddChassisPage(Menus& menus) {
    Page& page = AddGaragePage(menus, "GARAGE_CHASSIS", "What the axles share, and where the weight lies");
    for (int first = 0; const std::string axle : {"Front", "Rear"}) {
        Column column{std::exchange(first, 4), 4};
        AddSettings(page, column, axle + " axle",
                    {{"AntiSway", "Anti-roll bar", "A stiffer bar takes grip from its axle."},
                     {"ToeIn", "Toe-in"},
                     {"WheelTrack", "Track width"}},
                    axle);
        AddSettings(page, column, axle + " third spring",
                    {{"Spring", "Rate"},
                     {"Packers", "Packers"},
                     {"SlowBump", "Slow bump"},
                     {"FastBump", "Fast bump"},
                     {"SlowRebound", "Slow rebound"},
                     {"FastRebound", "Fast rebound"}},
                    axle + "3rd");
    }
    Column right{8, 4};
    AddSettings(page, right, "Weight",
                {{"Distrib", "Front to rear"},
                 {"Lateral", "Left to right"},
                 {"Vertical", "Height"},
                 {"Wedge", "Wedge"}},
                "Weight");
    AddSettings(page, right, "Geometry",
                {{"LeftCaster", "Caster, left"},
                 {"RightCaster", "Caster, right"},
                 {"LeftTrackBar", "Track bar, left"},
                 {"RightTrackBar", "Track bar, right"}});
}

// Each wheel has the quarter of the page that it has of the car.
template <class AddMore>
void AddCornerPage(Menus& menus, std::string_view name, std::string_view purpose,
                   const std::vector<Row>& rows, AddMore addMore) {
    Page& page = AddGaragePage(menus, name, purpose);
    for (int i = 0; const auto& [wheel, title] : corners) {
        Column quarter{i % 2 * 6, 6, i / 2 * rowCount / 2};
        AddSettings(page, quarter, title, rows, wheel);
        addMore(page, quarter, std::string(wheel));
        ++i;
    }
    page.CheckBox(Footer(2, 3).Inset(0, 4), "APP_CheckBox_Garage_Symmetric", "Left and right together");
}

void AddWheelPages(Menus& menus) {
    AddCornerPage(menus, "GARAGE_WHEELS", "Tyres and springs",
                  {{"Pressure", "Tyre pressure",
                    "Less grips a little better. More answers faster, and warms the middle of the tread."},
                   {"Camber", "Camber",
                    "It is right when the inside of the tread is a little warmer than the outside."},
                   {"Spring", "Spring", "Soft ones grip a little better, stiff ones answer faster."},
                   {"RideHeight", "Ride height", "Low grips a little better, until the floor scrapes."},
                   {"Packers", "Packers"}},
                  [](Page& page, Column& quarter, const std::string& wheel) {
                      const Box row = quarter.Next();
                      page.Plate(row);
                      page.Label(row.Inset(padding, 0), "Last run: tread and pressure", Type::muted);
                      for (int x = 256; const char* part : {"Left", "Mid", "Right"})
                          AddReading(page, {row.x + std::exchange(x, x + 44), row.y, 52, row.height},
                                     wheel + "TireTemps" + part);
                      AddReading(page, {row.x + 414, row.y, 116, row.height}, wheel + "TirePressure");
                  });
    AddCornerPage(menus, "GARAGE_DAMPERS", "Dampers and brakes",
                  {{"SlowBump", "Slow bump", "Slow settings act as the car leans and dives."},
                   {"SlowRebound", "Slow rebound"},
                   {"FastBump", "Fast bump", "Fast settings act over kerbs and bumps."},
                   {"FastRebound", "Fast rebound"},
                   {"BrakeDisc", "Brake disc"},
                   {"BrakePad", "Brake pad"}},
                  [](Page&, Column&, const std::string&) {});
}

void PaintFileIcons(Look& look) {
    constexpr int width = 32, height = 18;
    for (const auto& [state, paint] : {std::pair("0000.bmp", colour::faint), {"0100.bmp", colour::gold}}) {
        look.Paint(std::string("G_Folder") + state, width, height, [&](Picture& icon) {
            PaintBox(icon, {12, 2, 8, 6}, 1.5f, paint);
            PaintBox(icon, {12, 4, 16, 11}, 1.5f, paint);
        });
        look.Paint(std::string("G_File") + state, width, height, [&](Picture& icon) {
            PaintBox(icon, {14, 2, 12, 14}, 1.5f, paint);
            for (const float y : {5.0f, 8.0f, 11.0f}) PaintBox(icon, {16, y, 8, 1}, 0, colour::well);
        });
    }
}

void AddSetupPages(Menus& menus) {
    constexpr int besideIcon = 24;
    PaintFileIcons(menus.look);
    Page& page = AddGaragePage(menus, "SETUPS", "Saved setups");
    Column left{0, 3}, middle{3, 6}, right{9, 3};
    page.Heading(left.Next(), "Folders: * is this track");
    page.List(left.Rest(), "APP_Unique_Selbox_GarageSettingsFolderList", {{"", besideIcon}});
    page.Heading(middle.Next(), "Setups: drag one onto a folder to copy it");
    page.List(middle.Next(12), "APP_Unique_Selbox_GarageSettingsFolderContentDisplay",
              {{"", besideIcon}, {"", 480, Align::right}});
    page.Value(middle.Next(), "APP_TextValue_FavoriteGarageSetup", Type::muted);
    page.Heading(right.Next(), "The setup on the car");
    page.Button(right.Next(), "Save").GoTo("SAVE_SETUP").Click("SETUP NAME");
    page.Group(
        right, "The selected setup",
        {{"APP_Button_Garage_LoadSetup", "Load"},
         {"APP_Button_Garage_LoadComparisonSetup", "Compare", "Its values show beside yours on all pages."},
         {"APP_Button_Garage_SetSetupAsDefault", "Make default",
          "It is loaded whenever you come to this track."}});
    page.Button(right.Next(), "Delete", "APP_Button_Garage_ToDeleteSetup").GoTo("DELETE_SETUP");
    page.Group(right, "The list",
               {{"APP_ToggleRelevantSetups", "Only for this car",
                 "N/A marks a setup of another class; a number tells how many upgrades differ."}});

    DialogPage save =
        menus.AddDialog("SAVE_SETUP", "Save the setup", "It goes into the folder that is selected.", 1);
    save.Input("TextInput_Garage_SaveFile", "Name").Name("SETUP NAME");
    save.Confirm("Save", "APP_Button_Garage_SaveSetup").CloseDialog();
    menus
        .AddDialog("GARAGE_SAVE_FILE_OVERWRITE_CONFIRMATION", "Replace that setup?",
                   "This folder has a setup of that name already.")
        .Confirm("Replace", "APP_Button_Garage_SaveSetupConfirmation")
        .CloseDialog();
    menus.AddDialog("DELETE_SETUP", "Delete this setup?", "Its file is lost for good.")
        .Confirm("Delete", "APP_Button_Garage_DeleteSetup")
        .CloseDialog();
}

}  // namespace

void AddGaragePages(Menus& menus) {
    AddOverview(menus);
    AddGeneralPage(menus);
    AddGearsPage(menus);
    AddChassisPage(menus);
    AddWheelPages(menus);
    AddSetupPages(menus);
}
