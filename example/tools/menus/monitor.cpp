// What the player sees at the track while not driving.
#include "menus.h"

// The table of the drivers' times. The list of laps, which a right click on it opens, has the same columns.
void AddTimingTable(Page& page, const Box& box, std::string_view type) {
    constexpr int vehicleColumn = 212;
    page.List(box, type,
              {{"Pos", 0, Align::right},
               {"Driver", 44},
               {" ", vehicleColumn},
               {"In class", 444, Align::right},
               {"Class", 520},
               {"Laps", 590, Align::right},
               {"Time", 654, Align::right},
               {"Gap", 760, Align::right}})
        .Caption(1, "pdmctlxg");
    page.Value({box.x + padding + vehicleColumn, box.y + 8, 200, rowHeight - 8},
               "APP_TextValue_GridHeadingTeam", Type::heading);
}

namespace {

void AddTimingPage(Menus& menus) {
    Page& page = menus.AddPage(Section::monitor, "MONITORPAGE", "Times and places");
    Column table{0, 9}, side{9, 3};
    AddTimingTable(page, table.Rest(), "APP_Unique_SelBox_RaceGrid");

    Box view = side.Next(5);
    view.height = view.width * 9 / 16;
    page.Plate(view);
    page.Add(view, "APP_Picture_ReplayDisplay");
    page.Button(side.Next(), "Watch").GoTo("SESSION_REPLAY");
    page.Value(side.Next(), "APP_TextValue_InstantReplayStatus", Type::note, Align::centre);
    page.Group(
        side, "Weather",
        {{"APP_TextValue_WeatherCurrent", "Now"}, {"APP_TextValue_WeatherProjected", "In 15 minutes"}});
    for (const std::string kind : {"Ambient", "Track"}) {
        const Box row = side.Next();
        page.Plate(row, colour::tile);
        page.Value(row.Inset(padding, 0), "APP_TextValue_Weather" + kind + "Header", Type::muted);
        page.Value(row.Inset(padding, 0), "APP_TextValue_Weather" + kind + "Temp", Type::body, Align::right);
    }
    page.Paragraph(side.Rest().Inset(2, 0),
                   "Click a driver to follow the car, right-click for its laps. Your keys are listed under "
                   "Garage, Controls.",
                   Type::note);

    page.Button(Footer(2).Part(0, 2), "Add AI", "APP_Button_Multiplayer_AddAI")
        .Tip("One more opponent, who stays out of sight in a private practice. Not during a race.");
    page.Button(Footer(2).Part(1, 2), "Remove", "APP_Button_Multiplayer_Kick").Tip("The selected opponent.");
    page.Button(Footer(4), "Restart the race", "APP_Button_Multiplayer_Restart_Race")
        .Caption(2, "RESTART_RACE");  // the dialog that asks first
    page.Button(Footer(6), "Skip to the end", "APP_Button_FinishSession")
        .Tip("The others' remaining laps are simulated. In a race: once yours is over.");
    page.Button(Footer(8), "Next session", "APP_Button_NextSession");
}

void AddResultsPage(Menus& menus) {
    Page& page = menus.AddPage(Section::monitor, "RESULTS", "How the session has ended");
    Column table{0, 9}, side{9, 3};
    page.List(table.Rest(), "APP_Unique_SelBox_PostRaceGrid",
              {{"Pos", 0, Align::right},
               {"Driver", 44},
               {"Car", 212},
               {"Laps", 444, Align::right},
               {"Speed", 520, Align::right},
               {"Time", 604, Align::right},
               {"Gap", 760, Align::right}})
        .Caption(1, "pdmlsxg");
    page.Group(
        side, "Your session",
        {{"APP_TextValue_FastestLap", "Fastest lap"},
         {"APP_TextValue_TotalTime", "Race time"},
         {"APP_TextValue_CareerCredits", "Credits", "Prize money is paid when you leave the session."}});
    page.Heading(side.Next(), "Report");
    page.Button(side.Next(), "Print Results", "APP_Button_KV_PrintResults")
        .Tip("Needs a report tool in the folder Support.");
    page.Button(Footer(8), "End weekend", "APP_Button_PostRaceNavigation")
        .Tip("Leaves the track. What is left of a season's race is simulated, and it counts.");
}

}  // namespace

void AddMonitorPages(Menus& menus) {
    AddTimingPage(menus);
    AddResultsPage(menus);
}
