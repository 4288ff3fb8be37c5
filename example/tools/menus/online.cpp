// The monitor of a network game: the field with the chat below it, and what host and players can do there.
#include "menus.h"

namespace {

// The name stands in one constant because AddPage gets it for three other pages and the starting
// order's button goes back to it. A name is plain text in the script, so a copy that was spelt
// differently would lead elsewhere.
constexpr std::string_view hostMonitor = "MPHOSTGRID";
// The right quarter of the page: it begins where the nine units of the field and chat end, and 9 +
// 3 makes 12. Column::Next moves the column on, so each page copies this constant and uses up its
// own copy.
constexpr Column side{9, 3};

// The name is the same text as the type. With the label "Say" given, Board::Input splits the row,
// so the field itself is narrower than the box passed here.
void AddChatInput(Page& page, const Box& box) {
    page.Input(box, "TextInput_Multi_ChatInput", "Say").Name("TextInput_Multi_ChatInput");
}

// Buttons that need a driver take the one who is selected in the table.
void AddFieldAndChat(Page& page, std::string_view tableType,
                     std::string_view chatType = "APP_Selbox_MultiplayerChat") {
    // The table takes 8 rows, the chat 5 and the line to type in 1, which makes 14. Whoever makes
    // one of them higher must take the rows from another. The side column is left to the caller.
    Column column{0, 9};
    AddTimingTable(page, column.Next(8), tableType);
    page.List(column.Next(5), chatType);
    AddChatInput(page, column.Next());
}

// Puts two buttons into one row, each in half of the box, so each caption must fit half the width
// or Board::Button throws. A Row without a tip is fine here: Tip adds nothing for an empty text.
void AddPair(Page& page, const Box& box, const Row& left, const Row& right) {
    page.Button(box.Part(0, 2), left.label, left.type).Tip(left.tip);
    page.Button(box.Part(1, 2), right.label, right.type).Tip(right.tip);
}

// Takes the column by reference, so the caller goes on below the three rows used here, one for the
// heading and two for the buttons. Both types contain "Button", by which AddRow makes buttons of
// them.
void AddDriverButtons(Page& page, Column& column) {
    page.Group(column, "To the selected driver",
               {{"APP_Button_Whisper", "Whisper", "Begins a line that nobody else reads."},
                {"APP_Button_Multiplayer_Send_Setup", "Send your setup", "With nobody selected: to all."}});
}

// Uses two rows of the caller's column: the heading, and one row that Yes and No share.
void AddBallot(Page& page, Column& column) {
    page.Heading(column.Next(), "Your vote");
    AddPair(page, column.Next(), {"APP_Button_Multiplayer_Vote_Yes", "Yes"},
            {"APP_Button_Multiplayer_Vote_No", "No"});
}

// The side column fills 13 rows: 3 for the driver buttons, 1 for the removal, 2 for the field, 2
// for the order and race control, and 5 for the event with its heading. The button to the next
// session stands in the footer instead.
void AddHostMonitor(Menus& menus) {
    Page& page = menus.AddPage(Section::online, hostMonitor, "The monitor of who hosts");
    AddFieldAndChat(page, "APP_Unique_SelBox_HostRaceGrid", "APP_Unique_Selbox_Multiplayer_ChatOutput_Host");
    Column column = side;
    AddDriverButtons(page, column);
    page.Button(column.Next(), "Remove from the game", "APP_Button_Multiplayer_Kick");
    page.Group(column, "The field",
               {{"APP_Button_Multiplayer_AddAI", "Add an AI driver", "Not during a race."}});
    // The type does its own work first, and GoTo follows when that has succeeded. So the page with
    // the order does not open if the program refuses the step.
    page.Button(column.Next(), "Starting order", "APP_Button_GotoMultiplayerEnactQualPositions")
        .Tip("In the warm-up.")
        .GoTo("QUAL_ORDER");
    page.Button(column.Next(), "Race control").GoTo("ADMIN");
    page.Heading(column.Next(), "The event");
    // The second caption of a button names the dialog that asks first.
    page.Button(column.Next(), "Restart the race", "APP_Button_Multiplayer_Restart_Race")
        .Caption(2, "RESTART_RACE");
    // This text must equal the name given to AddDialog in AddSessionEndDialogs, and so must the
    // captions for the race and the next session.
    page.Button(column.Next(), "Restart the weekend", "APP_Button_Multiplayer_Restart_Event")
        .Caption(2, "RESTART_WEEKEND");
    page.Button(column.Next(), "Another track").GoTo("NEXT_EVENT");
    page.Button(column.Next(), "Watch").GoTo("SESSION_REPLAY");
    page.Button(Footer(8), "Next session", "APP_Button_NextSession").Caption(2, "NEXT_SESSION");
}

// Each confirming button has the same type as the button on the host's monitor that raises the
// dialog, but no second caption, so it names no further dialog and carries the order out.
// CloseDialog then removes the question once that work has succeeded.
void AddSessionEndDialogs(Menus& menus) {
    menus
        .AddDialog("NEXT_SESSION", "On to the next session?",
                   "This session ends for everybody, and its results stand as they are.")
        .Confirm("Next session", "APP_Button_NextSession")
        .CloseDialog();
    menus.AddDialog("RESTART_RACE", "Restart the race?", "Everybody goes back to the grid.")
        .Confirm("Restart", "APP_Button_Multiplayer_Restart_Race")
        .CloseDialog();
    menus
        .AddDialog("RESTART_WEEKEND", "Restart the weekend?",
                   "This session ends for everybody, and the event begins again with its first practice.")
        .Confirm("Restart", "APP_Button_Multiplayer_Restart_Event")
        .CloseDialog();
}

void AddClientMonitor(Menus& menus) {
    Page& page = menus.AddPage(Section::online, "MPCLIENTGRID", "The monitor of who has joined", hostMonitor);
    // Turns the button that leads back into one that leaves the session. ForgetActions must come
    // before GoTo, or it would clear the new action as well. The button's name is kept among its
    // lines and not its actions, so Escape still finds it.
    page.back->Retype(Board::plainButton).ForgetActions().Caption(1, "Leave track").GoTo("LEAVE_SESSION");
    AddFieldAndChat(page, "APP_Unique_SelBox_ClientRaceGrid");
    Column column = side;
    AddDriverButtons(page, column);
    AddBallot(page, column);
    page.Heading(column.Next(), "The event");
    page.Button(column.Next(), "Watch").GoTo("SESSION_REPLAY");
    // Here the second caption names the page ADMIN, not a question to ask first. The host's
    // monitor reaches the same page with a plain button and GoTo.
    page.Button(column.Next(), "Race control", "APP_Button_GotoAdminPage")
        .Caption(2, "ADMIN")
        .Tip("For a dedicated server's administrators: say /admin and the password.");
}

void AddVotesPage(Menus& menus) {
    Page& page = menus.AddPage(Section::online, "VOTES", "Calling a vote on a dedicated server");
    AddFieldAndChat(page, "APP_Unique_SelBox_ClientRaceGrid_IRC");
    // A std::string, so that + can join the endings to it: call + "Kick" gives
    // "APP_Button_Multiplayer_Call_Vote_Kick". The word "Button" in it is what makes AddRow draw
    // the grouped rows as buttons.
    const std::string call = "APP_Button_Multiplayer_Call_Vote_";
    Column column = side;
    page.Group(column, "Call a vote",
               {{call + "Session", "Next session"},
                {call + "StraightToRace", "Straight to the race"},
                {call + "Event", "Next track"},
                {call + "Restart_Race", "Restart the race"},
                {call + "Restart_Event", "Restart the weekend"}});
    AddPair(page, column.Next(), {call + "AddAI", "Add an AI"}, {call + "Add5AI", "Add five"});
    const std::string ofSelected = "The driver who is selected.";
    AddPair(page, column.Next(), {call + "Kick", "Kick", ofSelected}, {call + "Ban", "Ban", ofSelected});
    AddBallot(page, column);
    // The note gets what the column has left after ten rows. Paragraph throws when the text is
    // higher than that, so another row above may call for a shorter note.
    page.Paragraph(column.Rest().Inset(2, 10),
                   "Only dedicated servers hold votes. Elsewhere the host decides. Who knows a server's "
                   "password for administrators says /admin and the password.",
                   Type::note);
}

void AddAdminPage(Menus& menus) {
    Page& page = menus.AddPage(Section::online, "ADMIN", "Orders of a host or an administrator", hostMonitor);
    AddFieldAndChat(page, "APP_Unique_SelBox_HostRaceGrid_IRC");
    // An order that ends in a blank gets the selected driver's name.
    struct Order {
        // These views are not copies. They may point at the literals below, which live as long as
        // the program, but not at a string built for the call.
        std::string_view label, line;
    };
    Column column = side;
    // Each call makes one row and shares it out evenly: two orders get half the width each, a
    // single one gets all of it. The second caption holds the command to send, blank at the end
    // included, because Quote writes a text as it stands.
    const auto add = [&](std::initializer_list<Order> orders) {
        // Taken once, before the loop. Calling Next for each button would put them below each
        // other.
        const Box row = column.Next();
        for (int i = 0; const auto& [label, line] : orders)
            page.Button(row.Part(i++, int(orders.size())), label)
                .Caption(2, line)
                .Run("Send Network Instruction");
    };
    page.Heading(column.Next(), "The selected driver");
    add({{"Drive-through", "/addpenalty -1 "}, {"Stop and go", "/addpenalty 10 "}});
    add({{"Clear the penalties", "/subpenalty 3 "}});
    add({{"Give a lap", "/changelaps 1 "}, {"Take a lap", "/changelaps -1 "}});
    add({{"Ballast 50 kg", "/setmass 50 "}, {"No ballast", "/setmass 0 "}});
    add({{"Pole position", "/editgrid 1 "}});
    page.Heading(column.Next(), "The race");
    // These lines end without a blank, unlike those above, so no driver's name is added: they
    // concern the whole race.
    add({{"Safety car", "/throwyellow 3"}, {"Call it in", "/clearyellow"}});
    add({{"Restart the warm-up", "/restartwarmup"}});
    page.Paragraph(column.Rest().Inset(2, 10),
                   "Each button says a command in the chat, where you can also type it with other numbers.",
                   Type::note);
}

// The chat takes 13 rows and the input 1, the same 14 as on the monitors, so the line to type in
// keeps its place from page to page.
void AddChatPage(Menus& menus) {
    Page& page = menus.AddPage(Section::online, "CHAT", "The chat at full size");
    Column chat{0, 9}, column = side;
    page.List(chat.Next(13), "APP_Selbox_ComboCharOutput");
    AddChatInput(page, chat.Next());
    // The title "Pos" has 34 units: from the first column's beginning to 10 before the next one at
    // 44. List sets captions 2 and 3 itself, which leaves the first for the caller.
    page.List(column.Next(8), "APP_Unique_SelBox_RaceGrid_Monitor_IRC",
              {{"Pos", 0, Align::right}, {"Driver", 44}})
        .Caption(1, "pd");
    // The empty heading takes no row. AddRow sorts these by type: names with "_Toggle" become
    // toggles, the others buttons.
    page.Group(column, "",
               {{"APP_Button_Whisper", "Whisper to the driver"},
                {"APP_ToggleAutoscrollChatbox", "Follow new lines"},
                {"APP_ToggleInvertedComboChatOutput", "Show the chat"},
                {"APP_ToggleComboChatOutput", "Hide the chat"},
                {"APP_Button_Multiplayer_Request_Replay", "Ask for a replay", "No server answers this."},
                {"APP_Button_Multiplayer_RemoteServer", "Vote me administrator",
                 "The vote has no effect: say /admin and the password."}});
}

// Lays out a page with the rules on the left half and the chat on the right. In these rows the
// type is only the ending of a widget's type, so they cannot go through AddRow or Group.
void AddRuleTexts(Page& page, std::string_view heading, std::string_view boxType,
                  const std::vector<Row>& rows) {
    constexpr int valueLeft = 300, textTop = 7;
    Column column{0, 6};
    page.Heading(column.Next(), heading);
    // Next is called on a copy, to learn where the first row will be without using it up. The box
    // that collects the rows has to be added before them and begin at the same place.
    const Box first = Column(column).Next();
    const int width = first.width;
    page.CollectingBox(first, boxType, int(rows.size()));
    // Both rule pages come through here and define "Rule" with the same values, since the width
    // comes from the same column each time.
    const Style& style = page.look.Define({"Rule",
                                           width,
                                           rowHeight,
                                           {Type::muted, Type::body},
                                           {{valueLeft, textTop}, {padding, textTop}},
                                           {page.look.Tile(width, rowHeight, colour::tile)}});
    // "FuelUsage", for example, becomes "APP_TextValue_MPSetting_FuelUsage".
    for (const Row& row : rows)
        page.Add(column.Next(), "APP_TextValue_MPSetting_" + row.type, style).Caption(1, row.label);

    // Heading, list and input take 1 + 12 + 1 rows, so the input again stands in the fourteenth.
    Column chat{6, 6};
    page.Heading(chat.Next(), "Chat");
    page.List(chat.Next(12), "APP_Selbox_MultiplayerChat");
    AddChatInput(page, chat.Next());
}

// The number of rows in each list sets the height of its box: twelve for the rules, eleven for the
// aids. A new rule needs only a new line here, as long as the page has room for it.
void AddRulePages(Menus& menus) {
    AddRuleTexts(menus.AddPage(Section::online, "MP_RULES", "The host's rules"), "As the host has set them",
                 "APP_Unique_ScrollBox_MP_ClientRules",
                 {{"RaceLength", "Race length"},
                  {"RaceStartType", "Start"},
                  {"RaceStartTime", "Begins"},
                  {"RaceTimeScale", "Time scale"},
                  {"WeatherCondition", "Weather"},
                  {"FlagRules", "Flags"},
                  {"DamageMultiplier", "Damage"},
                  {"FuelUsage", "Fuel use"},
                  {"TyreWear", "Tyre wear"},
                  {"MechanicalFailures", "Failures"},
                  {"Num_AI", "Opponents in your profile"},
                  {"DataRate", "The host's line"}});
    AddRuleTexts(menus.AddPage(Section::online, "MP_AIDS", "The aids that the host allows"),
                 "What the host allows", "APP_Unique_ScrollBox_MP_ClientDifficulty",
                 {{"ThrottleAssist", "Traction control"},
                  {"AntilockAssist", "Anti-lock brakes"},
                  {"StabilityAssist", "Stability control"},
                  {"ShiftingAssist", "Automatic gears"},
                  {"ClutchAssist", "Automatic clutch"},
                  {"Invulnerability", "Invulnerability"},
                  {"OppositeLockAssist", "Opposite lock"},
                  {"SteeringAssist", "Steering help"},
                  {"BrakingPointAssist", "Braking help"},
                  {"SpinAssist", "Spin recovery"},
                  {"PitlaneAssist", "Automatic pit lane"}});
}

void AddStartingOrderPage(Menus& menus) {
    Page& page = menus.AddPage(Section::online, "QUAL_ORDER", "The host arranges the grid", hostMonitor);
    constexpr int handle = 18;  // follows the pointer in a drag
    // With a handle of 18 the disc has its centre at 9, 9 and a radius of 7, which leaves 2 units
    // free to the picture's edge.
    menus.look.Paint("Q_Order0000.bmp", handle, handle, [](Picture& picture) {
        PaintDisc(picture, handle / 2.0f, handle / 2.0f, handle / 2.0f - 2, colour::gold);
    });
    // Each list has a single titled column, and the title takes one row off the top of the list.
    // The two lists and the text beside them share the width as 4 + 4 + 4.
    page.List(Grid(0, 4, 0, rowCount), "APP_Selbox_Multiplayer_QualOrder_LeftPane", {{"Not yet placed"}});
    page.List(Grid(4, 4, 0, rowCount), "APP_Selbox_Multiplayer_QualOrder_RightPane", {{"Starting order"}});
    page.Paragraph(Grid(8, 4, 1, 6).Inset(2, 0),
                   "Double-click the drivers in the order in which they are to start, or drag them to their "
                   "places. When all are placed, set the grid.");
    // The grid is set by the type's own work. The way back to the monitor follows only after that
    // has succeeded.
    page.Button(Footer(8), "Set the grid", "APP_Button_MultiplayerEnactQualPositions").GoTo(hostMonitor);
}

// A dialog, because every other way out of a page would take the track that is selected.
void AddNextEventDialog(Menus& menus) {
    constexpr int rows = 7;
    const DialogPage dialog =
        menus.AddDialog("NEXT_EVENT", "Another track",
                        "This weekend ends, and all players go on to the track that you choose.", rows);
    // The tree begins one row above the free body and is eight rows high, so it ends seven rows
    // below the body's top, the number asked of AddDialog.
    dialog.page.Tree({dialog.body.x, dialog.body.y - rowPitch, dialog.body.width, (rows + 1) * rowPitch},
                     "APP_Selbox_TrackTreeList");
    // Replaces what the closing button did before. Actions run in the order in which they are
    // added, so the command comes before the change of page, and ForgetActions before both.
    dialog.Cancel().ForgetActions().Run("Cancel Mouseless SB Pageout Action").GoTo(hostMonitor);
    dialog.Confirm("Go there", "APP_Button_Multiplayer_SettingsOKButton");
}

}  // namespace

// The one function here that other files can call. The order of pages may differ from the order of
// references between them: GoTo and Caption only store a name, so the host's monitor can name
// dialogs that are added after it.
void AddOnlinePages(Menus& menus) {
    AddHostMonitor(menus);
    AddSessionEndDialogs(menus);
    AddClientMonitor(menus);
    AddVotesPage(menus);
    AddAdminPage(menus);
    AddChatPage(menus);
    AddRulePages(menus);
    AddStartingOrderPage(menus);
    AddNextEventDialog(menus);
}
