// The three steps to hosting a network game: track, car and rules. A player who joins a game takes only the
// second.
#include "browsing.h"

namespace {

constexpr std::string_view hostPage = "MULTIPLAYER_CREATEGAME", sessionsPage = "MPSESSIONS";

void AddGamePage(Menus& menus) {
    Page& page = menus.AddPage(Section::multiplayer, hostPage, "Hosting: the game and its track");
    Column left{0, 5}, right{5, 7};
    page.Group(left, "Your game",
               {{"TextInput_MultiGameName", "Name"},
                {"TextInput_MultiGamePassword", "Password", "Leave it empty to let everybody in."},
                {"TextInput_ServerMOTD", "Greeting", "It stands in the results files; nobody is shown it."},
                {"APP_TextValue_CurrentKVN", "Series", "Choose it under Home, Series."},
                {"APP_SpinBox_MultPlay_Allow_Vehicle_Copies", "Two in the same car"}});
    page.Heading(left.Next(), "How friends join");
    page.Paragraph(
        left.Rest().Inset(2, 4),
        "Tell them this computer's address, which they type under Join. They need the same series "
        "and track.\n\nTo be reached from the internet, have your router pass on UDP port 54297 and TCP port "
        "54347. If somebody has changed them, trace.txt names the right ones, and the address ends with the "
        "first: 192.168.1.5:54300.");
    page.Heading(right.Next(), "Track");
    page.List(right.Next(5), "APP_Selbox_TrackList");
    AddFacts(page, right.Rest(), "APP_Selbox_TrackDescription", "track.txt");
    page.Primary("Choose a car", "APP_Button_CircuitSelect");
}

// Hosts and joiners come here by different ways, and go back the way they came.
Page& AddCarPage(Menus& menus, std::string_view name, std::string_view purpose) {
    Page& page = menus.AddPage(Section::multiplayer, name, purpose);
    page.back->ForgetActions().GoBack();
    page.OnEnter(page.Primary("Take this car", "APP_Button_TeamDriver"));
    return page;
}

void AddCarChoice(Menus& menus) {
    Page& strip = AddCarPage(menus, "CLIENT TEAM SELECT", "The car for a network game");
    strip.Heading(Grid(0, 12, 0), "Your car");
    AddCarousel(strip, 1, "APP_SELBOX_VEHSCALINGSCROLL");
    strip.Label(Grid(0, 12, 11), "Cars of one folder share one picture. The list shows each in its colours.",
                Type::note, Align::centre);
    strip.Button(Footer(8), "As a list").GoTo("KV2_CLIENT_CAR_LIST");

    Page& lists = AddCarPage(menus, "KV2_CLIENT_CAR_LIST", "The same choice by teams");
    Column teams{0, 4}, cars{4, 4}, about{8, 4};
    lists.Heading(teams.Next(), "Teams");
    lists.Tree(teams.Rest(), "APP_Selbox_VehicleTreeList_MP").CustomData({"TEXTOFFSET=24"});
    lists.Heading(cars.Next(), "Cars of the team");
    lists.List(cars.Rest(), "APP_Unique_Selbox_VehicleFileList_MP");
    lists.Heading(about.Next(), "Highlighted");
    lists.Add(about.Next(6), "APP_Picture_TeamThemedDisplay").Caption(1, "SMicon.dds");
    AddFacts(lists, about.Rest(), "APP_Selbox_VehicleDescription", "car.txt");
}

constexpr int wideField = 232;  // for "Default ( 11:30 AM )"

// The player comes here from the page of the rules. The way back steps back to it instead of opening it anew,
// or that page's own way back would lead here.
void AddSessionsPage(Menus& menus) {
    Page& page = menus.AddPage(Section::multiplayer, sessionsPage, "Hosting: sessions and weather", hostPage);
    page.back->ForgetActions().GoBack();
    Column left{0, 4}, middle{4, 4}, right{8, 4};
    // Practice and warm-up can be switched on here, since a quick race may have switched them off.
    page.Group(left, "Practice", {{"APP_CheckBox_RunPractice1", "Practice"}});
    page.Spin(left.Next(), "APP_SpinBox_RaceCond_PracticeLength", "Minutes", wideField);
    page.Heading(middle.Next(), "Qualifying");
    page.Spin(middle.Next(), "APP_SpinBox_GameOpt_MP_NumQualSessions", "Sessions", wideField);
    page.Spin(middle.Next(), "APP_SpinBox_RaceCond_QualifyingLength", "Minutes", wideField);
    page.Spin(middle.Next(), "APP_SpinBox_RaceCond_QualifyingLaps", "Laps", wideField)
        .Tip("How many each driver may drive, with those out of the pits and back.");
    page.Group(right, "Warm-up", {{"APP_CheckBox_RunWarmup", "Warm-up"}});
    page.Spin(right.Next(), "APP_SpinBox_RaceCond_WarmupLength", "Minutes", wideField);
    ++left.row;
    page.Group(
        left, "Weather",
        {{"APP_SpinBox_RaceCond_Weather", "Forecast",
          "Default is the track's own. Scripted is what you have written for it under Race, Weather."}});
    page.Primary("Done").GoBack();
}

void AddRaceRows(Page& page, Column& column) {
    page.Heading(column.Next(), "The race");
    for (const Row& row : std::vector<Row>{{"NumRaceSessions", "Races"},
                                           {"RaceFinishCriteria", "A race ends by"},
                                           {"RaceLaps", "Laps"},
                                           {"RaceTime", "Time"},
                                           {"Formation", "Start"},
                                           {"StartingTime", "Begins"},
                                           {"TimeScale", "Time scale"}})
        page.Spin(column.Next(), "APP_SpinBox_GameOpt_MP_" + row.type, row.label, wideField);
    ++column.row;
    page.Group(
        column, "You",
        {{"APP_SpinBox_MultiGameSpectate", "Only watch", "You host the game without a car of your own."}});
}

void AddRulesPage(Menus& menus) {
    Page& page = menus.AddPage(Section::multiplayer, "MPRULESSETTINGS", "Hosting: the rules", hostPage);
    page.back->ForgetActions().GoBack();
    Column left{0, 4}, middle{4, 4}, right{8, 4};
    AddRaceRows(page, left);
    page.Heading(middle.Next(), "Difficulty");
    page.CollectingBox(Board::GetSliderTrack(Column(middle).Next()), "APP_Unique_ScrollBox_MP_Difficulty", 1);
    page.Slider(middle.Next(), "APP_Slider_GameOpt_MP_DamageMultiplier", "Damage");
    page.Group(middle, "",
               {{"APP_Slider_GameOpt_MP_AIDriverStrength", "AI strength"},
                {"APP_SpinBox_GameOpt_MP_FuelUsage", "Fuel use"},
                {"APP_SpinBox_GameOpt_MP_TireWear", "Tyre wear"},
                {"APP_Spinbox_MP_MechFail_MechFailure", "Failures"},
                {"APP_SpinBox_RaceCond_MP_FlagRules", "Flags"}});
    page.Group(middle, "The cars",
               {{"APP_SpinBox_GameOpt_FixedSetups", "Fixed setups", "Everybody drives with the same setup."},
                {"APP_SpinBox_GameOpt_FixedUpgrades", "Fixed upgrades", "Everybody has the same upgrades."}});
    page.Group(right, "Aids that you allow",
               {{"APP_SpinBox_MultiAllowedAid_Throttle", "Traction control"},
                {"APP_SpinBox_MultiAllowedAid_Antilock", "Anti-lock brakes"},
                {"APP_SpinBox_MultiAllowedAid_Stability", "Stability control"},
                {"APP_SpinBox_MultiAllowedAid_AutoShift", "Automatic gears"},
                {"APP_SpinBox_MultiAllowedAid_AutoClutch", "Automatic clutch"},
                {"APP_SpinBox_MultiAllowedAid_Invulnerable", "Invulnerability"},
                {"APP_SpinBox_MultiAllowedAid_Opposite", "Opposite lock"},
                {"APP_SpinBox_MultiAllowedAid_Steering", "Steering help"},
                {"APP_SpinBox_MultiAllowedAid_Braking", "Braking help"},
                {"APP_SpinBox_MultiAllowedAid_SpinRecovery", "Spin recovery"},
                {"APP_SpinBox_MultiAllowedAid_AutoPit", "Automatic pit lane"},
                {"APP_SpinBox_MultiForceDrivingView", "Forced view"}});
    page.Button(Footer(8), "Sessions, weather").GoTo(sessionsPage);
    page.OnEnter(page.Primary("Start hosting", "APP_Button_Multiplayer_SettingsOKButton"));
}

}  // namespace

void AddHostingPages(Menus& menus) {
    AddGamePage(menus);
    AddCarChoice(menus);
    AddRulesPage(menus);
    AddSessionsPage(menus);
}
