// Finding and joining a network game, and the settings of the connection.
#include "foundation/text.h"
#include "menus.h"

namespace {

constexpr std::string_view joinPage = "KV2_MULTI_JOIN_MAIN";

// The font of the list has the lock, the tick and the cross.
Widget& AddServerList(Page& page, const Box& box, std::string_view type) {
    const std::vector<ListColumn> columns = {
        {"", 0}, {"", 24}, {"", 230}, {"", 390}, {"", 590, Align::right}, {"", 700, Align::centre}};
    Style style = page.look.List(box.width, box.height);
    style.name = "Server" + style.name;
    style.fonts = {Type::marked, Type::marked, Type::marked};
    return page.List(box, type, columns).Restyle(page.look.Define(style)).Caption(1, "wnmcha");
}

void AddSortButtons(Page& page, const Box& row) {
    const struct {
        const char *title, *by;
        int x, width;
    } titles[] = {{"Server", "Name", 22, 76},
                  {"Series", "KVN", 228, 72},
                  {"Track", "Circuit", 386, 66},
                  {"Players", "Players", 632, 80}};
    for (const auto& [title, by, x, width] : titles)
        page.Button({row.x + x, row.y, width, row.height}, title,
                    "APP_Button_Multiplayer_Sort_By_" + std::string(by), Look::Button::tab)
            .Tip("Sorts the list.");
}

void AddJoinPage(Menus& menus) {
    Page& page = menus.AddPage(Section::multiplayer, joinPage, "Join by an address, or from the list");
    Column left{0, 4}, right{4, 8};
    page.Heading(left.Next(), "Join a friend");
    page.Input(left.Next(), "TextInput_Multi_Host_IP_Address", "Address")
        .Tip("The host's name or IP address. With another port than 54297: 192.168.1.5:54300");
    page.Input(left.Next(), "TextInput_MultiGamePassword", "Password")
        .Tip("Only if the host has set one.")
        .CustomData({"Run Code=\"Initiate multiplayer Join\""});
    page.Spin(left.Next(), "APP_SpinBox_MultiGameSpectate", "Only watch");
    page.Button(left.Next(), "Add the address to the list", "APP_Button_Multiplayer_AddServer");
    page.Paragraph(left.Next(2).Inset(2, 8), "Type the host's address or choose a server, then press Join.");
    page.Heading(left.Next(), "Selected server");
    page.List(left.Rest(), "APP_Selbox_SessionDescription");

    AddSortButtons(page, right.Next());
    AddServerList(page, right.Next(12), "APP_Unique_Selbox_Multiplayer_GameList");
    const Box status = right.Next();
    page.Label(status.Inset(2, 0), "Servers are listed by a matchmaker, if you name one under Connection.",
               Type::note);
    page.Value(status.Inset(2, 0), "APP_TextValue_MP_Enum_Status", Type::note, Align::right);

    page.Button(Footer(4).Part(0, 2), "Refresh", "APP_Button_Multiplayer_RefreshGameList");
    page.Button(Footer(4).Part(1, 2), "Stop", "APP_Button_Multiplayer_RefreshGameListStop");
    page.Button(Footer(6), "Filter").GoTo("SERVER_FILTER");
    page.Button(Footer(8), "Server details").GoTo("SERVER_INFO");
    page.OnEnter(page.Primary("Join", "APP_Button_Multiplayer_Join")).GoTo("JOINING");
}

void AddJoinDialogs(Menus& menus) {
    const auto add = [&](std::string_view name, std::string_view title, std::string_view textType,
                         std::string_view wayOut) {
        const DialogPage dialog = menus.AddDialog(name, title, "", 0, wayOut);
        dialog.page.Value({dialog.body.x, dialog.body.y - 2 * rowPitch, dialog.body.width, rowHeight},
                          textType);
        dialog.Cancel().GoTo(joinPage);
    };
    add("JOINING", "Asking the host", "APP_TextValue_MP_Join_Status", "Cancel");
    add("AutoJoin Failure Page", "You are not in the game", "APP_TextValue_MP_Join_Failure_Message", "OK");
}

// The style of a check box that is checked for what a server takes away. The box only shows, so that nothing
// of it takes a click.
const Style& DefineVerdict(Look& look, int width) {
    const auto paint = [&](const char* name, auto mark, const Paint& ink) {
        return look.Paint(name, width, rowHeight, [&](Picture& picture) {
            PaintTile(picture, colour::tile);
            mark(picture, float(width - 2 * padding), rowHeight / 2.0f, ink);
        });
    };
    const std::string banned = paint("banned", PaintCross, colour::faint),
                      allowed = paint("allowed", PaintTick, colour::green);
    return look.Define({"Verdict",
                        width,
                        rowHeight,
                        {Type::muted, Type::body},
                        {{0, 0}, {0, 0}, {padding, 0}, {width, rowHeight}},
                        {banned, allowed, banned, allowed, banned}});
}

void AddServerInfoPage(Menus& menus) {
    Page& page = menus.AddPage(Section::multiplayer, "SERVER_INFO", "All about a listed server", joinPage);
    Column left{0, 8}, right{8, 4};
    AddSortButtons(page, left.Next());
    AddServerList(page, left.Next(8), "APP_Selbox_Multiplayer_Gamelist_Slave");
    Column first{0, 4, left.row}, second{4, 4, left.row + 1};
    page.Group(first, "On the selected server",
               {{"APP_TextValues_MPInfo_ModName", "Series"},
                {"APP_TextValues_MPInfo_Session", "Session"},
                {"APP_TextValues_MPInfo_Laps", "Laps left"},
                {"APP_TextValues_MPInfo_Time", "Time left"}});
    page.Group(second, "",
               {{"APP_TextValues_MPInfo_FlagRules", "Flags"},
                {"APP_TextValues_MPInfo_DamageMul", "Damage"},
                {"APP_TextValues_MPInfo_DataRate", "Data rate"},
                {"APP_TextValues_MPInfo_Credits", "Prize money"}});

    page.Heading(right.Next(), "It allows");
    for (const Row& row : std::vector<Row>{{"DrivingAid_ThrottleControl", "Traction control"},
                                           {"DrivingAid_AntilockBrakes", "Anti-lock brakes"},
                                           {"DrivingAid_Stability", "Stability control"},
                                           {"DrivingAid_AutoShift", "Automatic gears"},
                                           {"DrivingAid_AutoClutch", "Automatic clutch"},
                                           {"DrivingAid_Invulnerability", "Invulnerability"},
                                           {"DrivingAid_OppositeLock", "Opposite lock"},
                                           {"DrivingAid_Steering", "Steering help"},
                                           {"DrivingAid_BrakingPoint", "Braking help"},
                                           {"DrivingAid_SpinRecovery", "Spin recovery"},
                                           {"DrivingAid_AutoPit", "Automatic pit lane"},
                                           {"FreeDrivingViews", "Any view"}}) {
        const Box box = right.Next();
        page.Add(box, "APP_CheckBox_" + row.type, DefineVerdict(page.look, box.width)).Caption(1, row.label);
    }
}

void AddFilterPage(Menus& menus) {
    Page& page = menus.AddPage(Section::multiplayer, "SERVER_FILTER", "Which servers are listed", joinPage);
    Column left{0, 6}, right{6, 6};
    page.Group(left, "List only servers whose",
               {{"APP_SpinBox_MultiFilterResultsField", "Property"},
                {"APP_SpinBox_MultiFilterResultsOperand", "Comparison"},
                {"TextInput_Multi_FilterValue", "Value", "Leave it empty to list all."}});
    page.Group(left, "Passwords",
               {{"APP_CheckBox_Multiplayer_ShowPasswordGames", "Only servers with a password"},
                {"APP_Toggle_Filters_Relevent", "Open servers are listed", "Follows the switch above."}});
    page.Group(
        right, "Order",
        {{"APP_SpinBox_MultiGameSortType", "Direction"}, {"APP_SpinBox_Multi_Search_Field", "Search by"}});
    page.Button(right.Next(), "Turn the next sorting round", "APP_Button_Multiplayer_Sort_By_Ping");
    page.Group(right, "Reach servers by",
               {{"APP_SpinBox_MultiGameEnumerationType", "Network"},
                {"APP_CheckBox_Multiplayer_LocalGames", "Their addresses in the local network"}});
    page.Primary("Done").GoTo(joinPage);
}

void AddConnectionPage(Menus& menus) {
    Page& page = menus.AddPage(Section::multiplayer, "MPSETTINGS", "The line, the matchmaker and quick chat");
    Column left{0, 6}, right{6, 6};
    page.Group(left, "Your line",
               {{"APP_SpinBox_MultPlay_ConnectionType", "Kind", "LAN suits any broadband line of today."},
                {"APP_SpinBox_MultPlay_Upstream", "Upload", "A host shares it among all players."},
                {"APP_SpinBox_MultPlay_Downstream", "Download"}});
    page.Group(left, "Matchmaker",
               {{"TextInput_Multi_IP_Matchmaker", "Address", "A service that lists servers. You need none."},
                {"TextInput_Multi_OV_Email", "E-mail", "Of your account there; it is not saved."},
                {"TextInput_Multi_OV_Password", "Password"},
                {"APP_SpinBox_MultiGameAnnounce", "List the games that you host"},
                {"APP_SpinBox_MultiGameResults", "Post their results"}});
    page.Heading(left.Next(), "Notices for hosts");
    page.List(left.Rest(), "APP_Unique_Selbox_Multiplayer_Settings");

    constexpr int quickChatLines = 12;
    page.Heading(right.Next(), "Quick chat, for keys that you set under Controls");
    for (int line = 1; line <= quickChatLines; ++line)
        page.Input(right.Next(), FormatText("TextInput_QuickChat_%02d", line), FormatText("Line %d", line));
}

void AddLobbyPage(Menus& menus) {
    Page& page = menus.AddSparePage("LOBBY", "Widgets for a chat service");
    page.Label(
        Grid(0, 12, 0).Inset(2, 0),
        "No service stands behind the lobby, so these lists stay empty. They are here for makers of menus.",
        Type::muted);
    Column chat{0, 6, 1}, users{6, 2, 1}, friends{8, 4, 1};
    page.Heading(chat.Next(), "Lobby chat");
    page.List(chat.Next(6), "APP_Unique_Selbox_Multiplayer_LobbyChat");
    page.Input(chat.Next(), "TextInput_Multi_LobbyChatInput");
    page.Heading(users.Next(), "Present");
    page.List(users.Next(5), "APP_Selbox_Multiplayer_ChatUsers");
    page.Group(users, "",
               {{"APP_Button_Multiplayer_ConnectLobbyChat", "Connect"},
                {"APP_Button_Multiplayer_DisconnectLobbyChat", "Disconnect"}});

    page.Heading(friends.Next(), "Friends");
    page.List(friends.Next(4), "APP_Selbox_Multiplayer_Friends");
    page.Group(friends, "",
               {{"TextInput_Multi_AddFriend", "Name"}, {"APP_SpinBox_MultiFriendAnnounce", "You"}});
    const Box buttons = friends.Next();
    page.Button(buttons.Part(0, 2), "Add", "APP_Button_Multiplayer_AddFriend");
    page.Button(buttons.Part(1, 2), "Refresh", "APP_Button_Multiplayer_RefreshFriends");
    page.Heading(friends.Next(), "Bookmarks");
    page.List(friends.Next(3), "APP_Selbox_Multiplayer_Bookmark");
    page.Button(friends.Next(), "Bookmark the server", "APP_Button_Multiplayer_Bookmark");

    constexpr const char* copies[] = {
        "APP_Unique_Selbox_Multiplayer_MiniChat",   "APP_Unique_Selbox_Multiplayer_MonitorChat",
        "APP_Unique_selbox_Hosting_IRC_Chat",       "APP_Unigue_Selbox_HostingCircuit_IRC_Chat",
        "APP_Unigue_Selbox_HostingGrid_IRC_Chat",   "APP_Unigue_Selbox_MonitorMax_IRC_Chat",
        "APP_Unigue_Selbox_ClientMonitor_IRC_Chat", "APP_Unigue_Selbox_ClientGrid_IRC_Chat",
        "APP_Unigue_Selbox_ClientSettings_IRC_Chat"};
    page.Heading(Grid(0, 8, 9), "The same chat, for other pages");
    page.Value(Footer(8, 4), "APP_TextValue_ErrorMessage", Type::faint, Align::right);
    for (int i = 0; const char* type : copies)
        page.List(Grid(0, 8, 10, 4).Part(i++, std::size(copies)), type);
}

}  // namespace

void AddMultiplayerPages(Menus& menus) {
    AddJoinPage(menus);
    AddJoinDialogs(menus);
    AddServerInfoPage(menus);
    AddFilterPage(menus);
    AddConnectionPage(menus);
    AddLobbyPage(menus);
}
