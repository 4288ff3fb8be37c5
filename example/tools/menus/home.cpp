// The first page, the player's profile and records, and the dialogs that any page may raise.
#include "browsing.h"

namespace {

constexpr Box hero = Grid(0, 8, 0, 14);

// A choice of the next race, which a click changes.
void AddChoice(Page& page, const Box& box, std::string_view heading, std::string_view type,
               std::string_view target) {
    page.Plate(box, colour::tile);
    page.Label({box.x + 20, box.y + 12, box.width - 40, 20}, heading, Type::heading);
    page.Value({box.x + 20, box.y + 32, box.width - 40, 24}, type, Type::strong);
    page.Label({box.x + 20, box.y + 12, box.width - 40, 20}, "change", Type::note, Align::right);
    page.Button(box, "", Board::plainButton, Look::Button::overlay).GoTo(target);
}

void AddMainPage(Menus& menus) {
    Page& page = menus.AddPage(Section::home, "KV2_MAIN", "Where the program starts");
    page.Add(hero, "APP_Picture_MainPageVehicleDisplay");

    Column side{8, 4};
    page.Heading(side.Next(), "Your next race");
    AddChoice(page, side.Next(2), "SERIES", "APP_TextValue_CurrentKVN", "SERIES_LIST");
    AddChoice(page, side.Next(2), "CAR", "APP_TextValue_CarClass", "KV2_CAR_LIST");
    AddChoice(page, side.Next(2), "TRACK", "APP_TextValue_CurrentTrack", "KV2_TRACK_LIST");
    page.Heading(side.Next(), "Go racing");
    page.Spin(side.Next(), "APP_SpinBox_GameOpt_Difficulty", "Difficulty", 220);
    page.Paragraph(side.Next().Inset(2, 2), "It sets your driving aids and the opponents' pace.");
    const auto addWay = [&](const Box& box, std::string_view caption, std::string_view tip,
                            Look::Button kind = Look::Button::plain) -> Widget& {
        return page.Button(box, caption, Board::plainButton, kind).Tip(tip).Run("Set Gamemode Grandprix");
    };
    page.OnEnter(addWay(side.Next(2), "Quick race", "A race without practice and qualifying.",
                        Look::Button::primary))
        .Run("Set Gamemode Quickrace")
        .GoTo("SELECTCIRCUITPAGE");
    // The race weekend comes next: unlike quick races and test days, it lets the player choose the sessions.
    const Box others = side.Next(2);
    addWay(others.Part(0, 2), "Race weekend", "Choose from practice, qualifying and race.").GoTo("SESSIONS");
    addWay(others.Part(1, 2), "Test day",
           "Have the track to yourself, unless you switch Private practice off under Race, Rules.")
        .Run("Check, then goto practice");

    page.back = &page.OnEscape(page.Button(Footer(0), "Exit", "APP_Button_ExitGame"));
}

void AddNameInput(DialogPage& dialog, std::string_view confirmType) {
    dialog.page.Input(dialog.NextRow(), "TextInput_NewProfileName", "Your name")
        .Name("ADD PROFILE TEXT BOX")
        .CustomData({"Run Code=\"Add Profile Release\"", "Do page=\"KV2_MAIN\""});
    dialog.Confirm("Create profile", confirmType).CloseDialog().GoTo("KV2_MAIN");
}

void AddProfilePages(Menus& menus) {
    Page& page = menus.AddPage(Section::home, "PROFILE", "Who drives");
    Column left{0, 4}, middle{4, 4}, right{8, 4};
    page.Group(left, "Profile",
               {{"APP_DropDownSpinbox_PlayerProfile", "In use",
                 "Each profile has its own settings, controls, setups and career."}});
    const Box buttons = left.Next();
    page.Button(buttons.Part(0, 2), "New").GoTo("NEW_PROFILE");
    page.Button(buttons.Part(1, 2), "Delete").GoTo("DELETE_PROFILE");
    page.Group(left, "Driver",
               {{"TextInput_PlayerName", "Name", "Others see it on the track. Without one, the profile's."},
                {"TextInput_BirthDate", "Born"},
                {"TextInput_Location", "Lives in"}});
    page.Heading(middle.Next(), "Nationality");
    AddPicker(page, middle.Next(), "APP_SpinBox_Profile_Nationality");
    page.List(middle.Next(9), "APP_Selbox_NationalityList");
    const Box flag = middle.Rest();
    page.Plate(flag);
    page.Add(flag.Inset((flag.width - card::flag.width) / 2, 0), "APP_Picture_FlagIconDisplay");
    page.Heading(right.Next(), "Helmet");
    AddPicker(page, right.Next(), "APP_SpinBox_Profile_Helmet");
    page.List(right.Next(9), "APP_Selbox_Helmetlist");
    AddFacts(page, right.Rest(), "APP_Selbox_HelmetDescription");

    DialogPage first =
        menus.AddDialog("FIRST_PROFILE_PAGE", "Welcome to Kelvane 2",
                        "Your settings, setups and career are kept in a profile. Under which name "
                        "do you race?",
                        1, "");
    AddNameInput(first, "APP_Unique_Button_AddProfile");
    DialogPage another = menus.AddDialog("NEW_PROFILE", "New profile",
                                         "It starts with the usual settings and an empty career.", 1);
    AddNameInput(another, "APP_Button_AddProfile");
    menus
        .AddDialog("PROFILE EXISTS PAGE", "That name is taken",
                   "A profile of this name exists, or the program needs the name itself. Choose another.", 0,
                   "OK")
        .Cancel()
        .ForgetActions()
        .GoBack();
    DialogPage deletion = menus.AddDialog("DELETE_PROFILE", "Delete this profile?",
                                          "Its settings, controls, setups and career are lost for good.", 1);
    deletion.page.Value(deletion.NextRow(), "APP_TextValue_ProfileName", Type::strong);
    deletion.Confirm("Delete", "APP_Button_DeleteProfile").CloseDialog().GoTo("PROFILE");
}

void AddRecordsPage(Menus& menus) {
    Page& page = menus.AddPage(Section::home, "RECORDS", "What the player has achieved");
    Column left{0, 5}, right{5, 7};
    page.Heading(left.Next(), "Career");
    page.List(left.Rest(), "APP_Unique_SelBox_DisplayCareerStats", {{}, {"", 300, Align::right}});
    const Box heading = right.Next();
    page.Heading(heading, "Best laps");
    page.Label({heading.x, heading.y + 8, heading.width, heading.height - 8},
               "A track is listed once you have completed a lap of it.", Type::note, Align::right);
    page.List(right.Rest(), "APP_Unique_Display_TrackStats",
              {{},
               {"", 20},
               {"", 220, Align::right},
               {"", 300, Align::right},
               {"", 410, Align::right},
               {"", 540, Align::right}});
}

void AddAboutPage(Menus& menus) {
    Page& page = menus.AddPage(Section::home, "ABOUT", "Version, folders and credits");
    Column left{0, 7}, right{7, 5};
    page.Group(left, "This program",
               {{"APP_TextValue_GameVersion", "Version"},
                {"APP_TextValue_WorkingDir", "Data"},
                {"APP_TextValue_GamedataDir", "Mods"},
                {"APP_TextValue_WriteableDir", "Profile"}});
    page.Heading(left.Next(), "For makers of menus");
    page.Paragraph(
        left.Next(2),
        "These pages are the script Forgeyard\\Options\\UIDATA\\ui.osc. The gallery shows the widgets "
        "that no other page needs.");
    page.Button(left.Next().Part(0, 3), "Widget gallery").GoTo(Menus::gallery);

    page.Heading(right.Next(), "Credits");
    const Box credits = right.Rest();
    page.Plate(credits);
    page.Add(credits.Inset(0, 8), "APP_Animation_Credits",
             menus.look.Define({.name = "Credits", .fonts = {Type::muted, Type::title, Type::strongAccent}}));
}

void AddCommonDialogs(Menus& menus) {
    menus.AddDialog("EXIT GAME", "Leave Kelvane 2?", "Your profile is saved.")
        .Confirm("Exit", "APP_Button_ExitGame");
    menus
        .AddDialog("LEAVE_SESSION", "Leave the track?",
                   "The event ends here. A setup that you have not saved is lost. A season's race is first "
                   "simulated to its end, and counts.")
        .Confirm("Leave", "APP_Button_BackToMain")
        .CloseDialog()
        .Run("Go to Best Main Page");
    menus
        .AddDialog("CHAMPIONSHIP START NEW SEASON WANING", "End this session?",
                   "A session is running. It ends here if you go on.")
        .Confirm("End session")
        .CloseDialog()
        .Run("Run delayed Action");
    menus.AddNotice("NO_CARS_OR_TRACKS", "Nothing to race",
                    "This series has no car or no track that can be used. Choose another series, or read in "
                    "UserData/Log/trace.txt which files have faults.");
    menus.AddNotice(
        "NO_OPPONENTS", "No opponents",
        "No car is allowed to race against you. Allow some under Opponents, or set their number to 0. Cars "
        "with faults are left out: UserData/Log/trace.txt names them.");
    menus.AddNotice("NO_PLAYER_CARS_PAGE", "No car for you",
                    "This series has no car that a person may drive.");
}

}  // namespace

void AddHomePages(Menus& menus) {
    AddMainPage(menus);
    AddProfilePages(menus);
    AddRecordsPage(menus);
    AddAboutPage(menus);
    AddCommonDialogs(menus);
}
