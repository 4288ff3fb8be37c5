// The sessions of a race weekend, and its rules.
#include "menus.h"

namespace {

// Lays out two pages for a race weekend, one for its sessions and one for its rules, in three
// columns each. Every Group, Spin and Next takes rows from the column it is given and moves that
// column down, so the order of the calls is the order on the page. A row is a widget type, a label
// and an optional tip; the type ties it to a setting of the program. Both pages end with a button
// that leads back to the page of the weekend.
void AddSessionsPage(Menus& menus) {
    Page& page = menus.AddPage(Section::race, "SESSIONS", "Which sessions are run, when and for how long");
    Column left{0, 4}, middle{4, 4}, right{8, 4};
    constexpr int wideField = 232;  // for "Default ( 11:30 AM )"
    // The return type is written out because a lambda would otherwise return a copy, and a tip set
    // on the copy would not reach the page.
    const auto addWide = [&](Column& column, std::string_view type, std::string_view label) -> Widget& {
        return page.Spin(column.Next(), type, label, wideField);
    };
    // Puts the tick boxes under the heading with the usual widths of Group, then the values one by
    // one below them in wide fields. Either list may be empty: Race length has no switches, so
    // only its heading comes from Group. A row without a tip passes an empty one on.
    const auto addGroup = [&](Column& column, std::string_view heading, const std::vector<Row>& switches,
                              const std::vector<Row>& values) {
        page.Group(column, heading, switches);
        for (const Row& row : values) addWide(column, row.type, row.label).Tip(row.tip);
    };
    // Each text serves several rows: the start tip all four kinds of session, the length tip
    // practice, qualifying and warm-up.
    const std::string startTip = "The time of day. Default is what the series says for this track.",
                      lengthTip = "Below 1 comes what the series says for this track.";

    addGroup(left, "Practice",
             {{"APP_CheckBox_RunPractice1", "Practice 1"},
              {"APP_CheckBox_RunPractice2", "Practice 2"},
              {"APP_CheckBox_RunPractice3", "Practice 3"},
              {"APP_CheckBox_RunPractice4", "Practice 4"}},
             {{"APP_SpinBox_GameOpt_StartingTime_Prac", "Begins", startTip},
              {"APP_SpinBox_RaceCond_PracticeLength", "Minutes", lengthTip}});
    page.Paragraph(left.Next(3).Inset(2, 12),
                   "Tick what your weekend has. A test day leaves only the practice ticked.");
    addGroup(middle, "Qualifying", {{"APP_CheckBox_RunQualify1", "Qualifying"}},
             {{"APP_SpinBox_GameOpt_NumQualSessions", "Sessions"},
              {"APP_SpinBox_GameOpt_StartingTime_Qual", "Begins", startTip},
              {"APP_SpinBox_RaceCond_QualifyingLength", "Minutes", lengthTip},
              {"APP_SpinBox_RaceCond_QualifyingLaps", "Laps",
               "How many each driver may drive, with those out of the pits and back."}});
    // Leaves one row free between the two groups. Raising the row by hand is enough, since the
    // next call reads the column's place from it.
    ++middle.row;
    addGroup(middle, "Warm-up", {{"APP_CheckBox_RunWarmup", "Warm-up"}},
             {{"APP_SpingBox_GameOpt_StartingTime_Warm", "Begins", startTip},
              {"APP_SpinBox_RaceCond_WarmupLength", "Minutes", lengthTip}});
    addGroup(right, "Race", {{"APP_CheckBox_RunRace1", "Race"}},
             {{"APP_SpinBox_GameOpt_NumRaceSessions", "Races"},
              {"APP_SpinBox_GameOpt_StartingTime", "Begins", startTip},
              {"APP_SpinBox_GameOpt_Formation", "Start"},
              {"APP_SpinBox_GameOpt_TimeScale", "Time scale", "How fast the day and its weather go by."}});
    ++right.row;
    // The empty list stands for the switches. The three values still go through addGroup, and so
    // get the same wide fields as those above.
    addGroup(right, "Race length", {},
             {{"APP_SpinBox_GameOpt_RaceFinishCriteria", "Ends by",
               "Laps, time, or whichever runs out first. With % it is a share of the track's full race."},
              {"APP_SpinBox_GameOpt_RaceLaps", "Laps"},
              {"APP_SpinBox_GameOpt_RaceTime", "Time"}});
    page.Primary("Done").GoTo("SELECTCIRCUITPAGE");
}

void AddRulesPage(Menus& menus) {
    Page& page = menus.AddPage(Section::race, "RULES", "What wears, what breaks and what is punished");
    Column left{0, 4}, middle{4, 4}, right{8, 4};
    page.Group(left, "Preset", {{"APP_SpinBox_GameOpt_BasicRules", "Rules"}});
    // Takes four rows for the text, drawn in by 2 at the sides and 6 above and below.
    page.Paragraph(left.Next(4).Inset(2, 6),
                   "Casual spares fuel, tyres and engine, and has no safety car. Strict spares you nothing. "
                   "Change a rule, and they become your own.");
    // This form of Group also names a scroll box for its rows. The groups at the left and right
    // name none and put their rows straight on the page.
    page.Group(middle, "Field and wear", "APP_Unique_ScrollBox_RulesGizmo",
               {{"APP_SpinBox_GameOpt_Opponents", "Opponents"},
                {"APP_SpinBox_GameOpt_QRStartPos", "Your grid place", "In a race without qualifying."},
                {"APP_SpinBox_GameOpt_PrivateTestDay", "Private practice", "Have the track to yourself."},
                {"APP_SpinBox_GameOpt_FuelUsage", "Fuel use"},
                {"APP_SpinBox_GameOpt_TireWear", "Tyre wear"}});
    page.Group(right, "Race control",
               {{"APP_SpinBox_RaceCond_FlagRules", "Flags",
                 "Black Only gives penalties. Full adds yellow flags and the safety car."},
                {"APP_SpinBox_MechFail_MechFailure", "Failures",
                 "Time Scaled makes a short race as hard on the car as a full one."},
                {"APP_SpinBox_GameOpt_PrivateQualifying", "Private qualifying"}});
    page.Primary("Done").GoTo("SELECTCIRCUITPAGE");
}

}  // namespace

void AddRulesPages(Menus& menus) {
    AddSessionsPage(menus);
    AddRulesPage(menus);
}
