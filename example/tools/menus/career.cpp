// Seasons: choosing and entering one, its next race and its table.
#include "menus.h"

namespace {

// The way into a career. Continue goes straight to CH_RESUME, while New season leads through
// SEASON_CAR and SEASON_RULES before it arrives at the same page.
void AddSeasonsPage(Menus& menus) {
    Page& page = menus.AddPage(Section::career, "CAREER_PAGE_ONE", "The seasons of the series");
    // Columns hand out rows from the top: Next takes the next ones and Rest what is left. The
    // order of the calls is therefore the order on the screen, and Rest comes last. The widths of
    // 8 and 4 add up to the grid's 12.
    Column list{0, 8}, side{8, 4};
    page.Heading(list.Next(), "Choose a season");
    page.List(list.Rest(), "App_Selbox_SeasonList", {{}, {"", 320}, {"", 560, Align::right}});
    page.Heading(side.Next(), "How a career works");
    page.Paragraph(
        side.Rest().Inset(2, 4),
        "A season is a row of race weekends with one car against the same rivals.\n\n"
        "Every lap that you drive earns credits and experience. Poles, wins and points earn more.\n\n"
        "Credits buy upgrades and pay entry fees. Experience opens locked seasons.");
    page.Button(Footer(8), "Continue", "APP_Button_CH_SelectSeasonResume").GoTo("CH_RESUME");
    page.OnEnter(page.Primary("New season", "APP_Button_CH_SelectSeasonCreate")).GoTo("SEASON_CAR");

    menus.AddNotice("CAREER_NO_VEHICLE_FOR_SEASON", "No car for this season",
                    "None of your cars is admitted to it. Buy one that is, or upgrade one to its class.");
    // Starting again leads to the same page as New season, so a season that is entered anew passes
    // through both steps, car and rules, as well.
    menus
        .AddDialog("CAREER_OVERWRITE_SEASON_WARNING", "Start this season again?",
                   "You have begun it. Once you enter it anew, its results so far are lost, and you pay the "
                   "entry fee again.")
        .Confirm("Start again")
        .CloseDialog()
        .GoTo("SEASON_CAR");
}

// The first of two steps. The list on the left offers the cars, and the wider part on the right
// shows the class and the picture.
void AddCarPage(Menus& menus) {
    Page& page = menus.AddPage(Section::career, "SEASON_CAR", "The car for a new season", "CAREER_PAGE_ONE");
    Column list{0, 4}, view{4, 8};
    page.Heading(list.Next(), "Step 1 of 2: your car");
    page.List(list.Rest(), "App_Selbox_SeasonVehicleList");
    page.Value(view.Next(), "APP_TextValue_CarClass", Type::strong, Align::centre);
    page.Add(view.Rest(), "APP_Picture_VehicleDisplay");
    page.OnEnter(page.Primary("Next", "APP_Button_CH_SelectVehicle")).GoTo("SEASON_RULES");
}

void AddRulesPage(Menus& menus) {
    Page& page =
        menus.AddPage(Section::career, "SEASON_RULES", "The rules of a new season", "CAREER_PAGE_ONE");
    // The page stands under CAREER_PAGE_ONE, but its way back is the step before. The button's
    // earlier actions are dropped first, so that GoTo is the only one left.
    page.back->ForgetActions().GoTo("SEASON_CAR");
    Column left{0, 4}, middle{4, 4}, right{8, 4};
    page.Group(
        left, "Step 2 of 2: your rivals",
        {{"APP_SpinBox_CH_NumOpponents", "Opponents"},
         {"APP_Slider_GameOpt_CH_AIDriverStrength", "Strength", "Stronger rivals mean more prize money."}});
    // This group goes on in the same column as the rivals, so it stands below them, and the
    // paragraph after it takes the next three rows. Moving one of these calls moves its block on
    // the page.
    page.Group(left, "Each weekend",
               {{"APP_SpinBox_GameOpt_CH_NumQualSessions", "Qualifying sessions",
                 "Without one the grid is drawn by lot."},
                {"APP_SpinBox_GameOpt_CH_NumRaceSessions", "Races"}});
    page.Paragraph(
        left.Next(3).Inset(2, 6),
        "It opens with a practice; Next session leads on. Further practices and a warm-up are run when "
        "they have a tick under Race, Sessions.");
    page.Group(
        middle, "The race",
        {{"APP_SpinBox_GameOpt_CH_RaceFinishCriteria", "Ends by"},
         {"APP_SpinBox_GameOpt_CH_RaceLaps", "Laps"},
         {"APP_SpinBox_GameOpt_CH_RaceTime", "Duration"},
         {"APP_SpinBox_GameOpt_CH_StartingTime", "Starts at"},
         {"APP_SpinBox_RaceCond_Weather", "Weather"},
         {"APP_SpinBox_GameOpt_CH_TimeScale", "Time scale", "How fast the day and its weather go by."}});
    page.Group(right, "Realism",
               {{"APP_SpinBox_RaceCond_CH_FlagRules", "Flags"},
                {"APP_SpinBox_GameOpt_CH_FuelUsage", "Fuel use"},
                {"APP_SpinBox_GameOpt_CH_TireWear", "Tyre wear"},
                {"APP_SpinBox_CH_MechFail_MechFailure", "Failures"},
                {"APP_Slider_GameOpt_CH_DamageMultiplier", "Damage"}});
    // The last step: the button's type enters the season, and GoTo then shows the page from which
    // its races are started.
    page.OnEnter(page.Primary("Enter season", "APP_Button_CH_NewSeason"))
        .Tip("Pays the entry fee.")
        .GoTo("CH_RESUME");
}

// The season's progress comes first: it loads the season that the standings show.
Column AddSeasonSummary(Page& page, std::string_view standingsType) {
    // Shared by the pages before and after a race, which differ in the type of their standings
    // list. The table takes eight columns and leaves four for the progress.
    Column table{0, 8}, side{8, 4};
    page.Group(side, "Season", {{"APP_TextValue_SeasonStatus", "Progress"}});
    page.List(table.Rest(), standingsType, {{"Driver"}, {"Car", 280}, {"Points", 640, Align::right}});
    // The column is returned with its position below the group, so that a caller can go on from
    // there. CH_RESUME adds the track and a paragraph; the page after a race ignores it.
    return side;
}

void AddStandingsPages(Menus& menus) {
    Page& page = menus.AddPage(Section::career, "CH_RESUME", "The current season, and its next race");
    Column side = AddSeasonSummary(page, "APP_Unique_Selbox_CH_PreraceDriverStandings");
    page.Group(side, "", {{"APP_TextValue_CurrentTrack", "Track"}});
    page.Paragraph(side.Rest().Inset(2, 12),
                   "You may leave the track before the race and come back later. Once its session has begun, "
                   "the race counts.\n\nA season with all its races run can be entered anew under Seasons.");
    // The button that starts a session knows nothing of seasons, so it is out of sight. The button that the
    // player sees checks the season first, and then clicks the hidden one.
    page.Add({}, "APP_Button_CircuitSelect").Name("START SEASON RACE");
    // Click finds the hidden button by its name, so this text and the one given to Name above have
    // to stay the same.
    page.OnEnter(page.Primary("Go to track", "APP_Button_CH_ResumeSeason")).Click("START SEASON RACE");

    Page& after =
        menus.AddPage(Section::career, "CH_POSTRACEDRIVERSTANDINGS", "The table after a race", "CH_RESUME");
    // Back skips the parent, CH_RESUME, and goes to the list of seasons, because Continue already
    // leads to CH_RESUME.
    after.back->ForgetActions().GoTo("CAREER_PAGE_ONE");
    AddSeasonSummary(after, "APP_Selbox_CH_DriverStandings");
    after.OnEnter(after.Primary("Continue")).GoTo("CH_RESUME");
}

}  // namespace

// Pages refer to one another by name, so one can lead to a page that is added only later, as the
// seasons page does with SEASON_CAR. A page that gets another name needs it in each GoTo and each
// parent too.
void AddCareerPages(Menus& menus) {
    AddSeasonsPage(menus);
    AddCarPage(menus);
    AddRulesPage(menus);
    AddStandingsPages(menus);
}
