#include "menus.h"

#include <algorithm>

#include "foundation/text.h"

namespace {

struct Tab {
    std::string_view title, page;
    bool outsideSessions = false;   // its page loads a mod or resets the display
    std::string_view command = {};  // run instead of going to the page: it chooses among several
};

struct SectionPlan {
    std::string_view layer, title;
    std::string_view command;  // run on the way there
    std::vector<Tab> tabs;
};

// In the order of `Section`.
const std::vector<SectionPlan> plans = {
    {"HOME",
     "Home",
     "Set Gamemode Grandprix",
     {{"Start", "KV2_MAIN"},
      {"Profile", "PROFILE"},
      {"Records", "RECORDS"},
      {"Series", "SERIES_LIST"},
      {"About", "ABOUT"}}},
    {"RACE",
     "Race",
     "Set Gamemode Grandprix",
     {{"Weekend", "SELECTCIRCUITPAGE"},
      {"Car", "KV2_CAR_LIST"},
      {"Upgrades", "UPGRADES"},
      {"Track", "KV2_TRACK_LIST"},
      {"Opponents", "OPPONENTS"},
      {"Sessions", "SESSIONS"},
      {"Rules", "RULES"},
      {"Weather", "KV2_RACE_OPTIONS", false, "Go to Best Weather Page"}}},
    {"CAREER",
     "Career",
     "Set Gamemode Championship",
     {{"Seasons", "CAREER_PAGE_ONE"}, {"Current season", "CH_RESUME"}, {"Upgrades", "CAREER_UPGRADES"}}},
    {"MULTIPLAYER",
     "Multiplayer",
     "Set Gamemode Multiplayer",
     {{"Join", "KV2_MULTI_JOIN_MAIN"}, {"Host", "MULTIPLAYER_CREATEGAME"}, {"Connection", "MPSETTINGS"}}},
    {"REPLAYS", "Replays", "", {{"Saved replays", "REPLAY MINIMIZED"}}},
    {"SETTINGS",
     "Settings",
     "",
     {{"Difficulty", "DIFFICULTY"},
      {"Controls", "ADVANCED CONTROLS MAPPING AND KEYBOARD"},
      {"Calibration", "CALIBRATION"},
      {"Force feedback", "FORCE_FEEDBACK"},
      {"Display", "DISPLAY"},
      {"Sound", "SOUND"},
      {"Other", "OTHER_OPTIONS"},
      {"Video", "VIDEO", true},
      {"HUD", "HUD", true},
      {"Menus", "SKINS", true}}},
    {"SESSION",
     "Monitor",
     "",
     {{"Timing", "MONITORPAGE"}, {"Results", "RESULTS"}, {"Replay", "SESSION_REPLAY"}}},
    {"SESSION GARAGE",
     "Garage",
     "",
     {{"Overview", "GARAGE"},
      {"General", "GARAGE_GENERAL"},
      {"Gears", "GARAGE_GEARS"},
      {"Chassis", "GARAGE_CHASSIS"},
      {"Wheels", "GARAGE_WHEELS"},
      {"Dampers", "GARAGE_DAMPERS"},
      {"Setups", "SETUPS"},
      {"Controls", "SESSION_CONTROLS"}}},
    {"SESSION ONLINE",
     "Monitor",
     "",
     {{"Timing", "MPHOSTGRID"},
      {"Chat", "CHAT"},
      {"Votes", "VOTES"},
      {"Rules", "MP_RULES"},
      {"Aids", "MP_AIDS"}}},
    {"SESSION BARE", "", "", {}},
    {"DIALOGS", "", "", {}}};

const SectionPlan& GetPlan(Section section) { return plans[size_t(section)]; }
bool IsMonitor(Section section) { return section == Section::monitor || section == Section::online; }
bool IsInSession(Section section) { return section >= Section::monitor; }

constexpr int barTop = 20, barHeight = 44, firstSectionLeft = 300;
// The program hides widgets of these names while the settings are visited from a session.
constexpr std::string_view hiddenInSession = "LVL1";
// In a session a button of this type leads to the monitor that suits the game mode. Outside a session it does
// what the page has written for it.
constexpr std::string_view toMonitor = "APP_Button_BasicControlNav";

// Places the next of several titles that stand side by side.
Box PlaceTitle(int& left, std::string_view title, int top, int height) {
    const int width = MeasureText(Type::strong, title) + 2 * padding + 4;
    left += width + 4;
    return {left - width - 4, top, width, height};
}

Box PlaceTab(const SectionPlan& plan, std::string_view page) {
    int left = tabBar.x;
    for (const Tab& tab : plan.tabs) {
        const Box box = PlaceTitle(left, tab.title, tabBar.y, tabBar.height);
        if (tab.page == page) return box;
    }
    return {};
}

// Adds the button that leads to a section. The one of the shown section is marked.
Widget& AddSectionButton(Board& layer, int& left, Section target, bool shown) {
    const Box box = PlaceTitle(left, GetPlan(target).title, barTop, barHeight);
    if (shown) layer.Plate({box.x, topBar.Bottom() - 3, box.width, 3}, colour::gold);
    return layer.Button(box, GetPlan(target).title, Board::plainButton, Look::Button::tab);
}

}  // namespace

Menus::Menus() {
    for (size_t i = 0; i < plans.size(); ++i) {
        layers.emplace_back(look);
        if (Section(i) < Section::bare) AddTopBar(Section(i));
    }
    layers[size_t(Section::dialogs)].MessageLine();  // tells why a button there has failed
}

void Menus::AddTopBar(Section section) {
    Layer& layer = layers[size_t(section)];
    const std::string band = look.Paint("topbar", topBar.width, topBar.height, [](Picture& picture) {
        picture.Fill([](float, float) { return colour::night; });
        PaintBox(picture, {0, topBar.height - 1, topBar.width, 1}, 0, colour::hover);
    });
    layer.Add(topBar, "Generic_Static_Picture", look.Plate(band, topBar.width, topBar.height));
    IsInSession(section) ? AddSessionBar(layer, section) : AddMainBar(layer, section);

    const SectionPlan& plan = GetPlan(section);
    for (const Tab& tab : plan.tabs) {
        Widget& button =
            layer.Button(PlaceTab(plan, tab.page), tab.title, Board::plainButton, Look::Button::tab);
        if (tab.command.empty())
            button.GoTo(tab.page);
        else
            button.Run(tab.command);
        button.Name(tab.outsideSessions ? hiddenInSession : "");
        if (IsMonitor(section) && &tab == &plan.tabs.front()) button.Retype(toMonitor);
    }
    if (section == Section::career)
        layer.Reading({Grid(9, 3, 0).x, tabBar.y + 2, Grid(9, 3, 0).width, rowHeight},
                      "APP_TextValue_CareerCredits", "Credits");
    layer.MessageLine();
}

void Menus::AddMainBar(Layer& layer, Section section) {
    constexpr Box place{tabBar.x, barTop, 210, barHeight};
    const std::string wordmark = look.Paint("wordmark", place.width, place.height, [](Picture& picture) {
        constexpr float middle = barHeight / 2.0f;
        for (const float x : {4.0f, 14.0f})
            PaintStroke(picture, {{x, middle + 9}, {x + 7, middle - 9}}, 5, colour::gold);
        const Lettering letters(26, 0.92f);
        letters.PaintCentred(picture, "KELVANE", 96, middle, colour::white);
        letters.PaintCentred(picture, "2", 176, middle, colour::gold);
    });
    layer.Add(place, "Generic_Static_Picture", look.Plate(wordmark, place.width, place.height));

    const std::string_view name = section == Section::settings ? hiddenInSession : "";
    int left = firstSectionLeft;
    for (Section target = Section::home; !IsInSession(target); target = Section(int(target) + 1)) {
        const SectionPlan& plan = GetPlan(target);
        Widget& button = AddSectionButton(layer, left, target, target == section);
        if (target != Section::settings) button.Name(name);
        if (!plan.command.empty()) button.Run(plan.command);
        button.GoTo(plan.tabs.front().page);
    }
    layer.Value({932, barTop, 216, barHeight}, "APP_TextValue_ProfileName", Type::muted, Align::right);
    layer.Button({1164, barTop, 68, barHeight}, "Exit", "APP_Button_ExitGame", Look::Button::tab).Name(name);
}

void Menus::AddSessionBar(Layer& layer, Section section) {
    layer.Value({tabBar.x, barTop + 2, 240, 20}, "APP_TextValue_CurrentSession", Type::strongAccent);
    layer.Value({tabBar.x, barTop + 22, 240, 20}, "APP_TextValue_CurrentSessionTime", Type::muted);
    int left = firstSectionLeft;
    AddSectionButton(layer, left, Section::monitor, section != Section::garage).Retype(toMonitor);
    AddSectionButton(layer, left, Section::garage, section == Section::garage).GoTo("GARAGE");
    AddSectionButton(layer, left, Section::settings, false)
        .Run("Move control to realtime")
        .GoTo("DIFFICULTY");
    layer.Button({1104, barTop, 128, barHeight}, "Leave track", Board::plainButton, Look::Button::tab)
        .GoTo("LEAVE_SESSION");
    layer.Button(Footer(10), "Drive", "APP_Button_ToRealtime", Look::Button::primary);
    // Off the screen: it clicks itself when a player who has skipped the monitor comes back from the car.
    layer.Add({-2, -2, 1, 1}, "APP_Button_BackToMain").Run("Go to Best Main Page");
}

Page& Menus::AddPage(Section section, std::string_view name, std::string_view purpose,
                     std::string_view under) {
    Page& page = layers[size_t(section)].pages.emplace_back(look, name, purpose, PaintBackdrop(look));
    if (section == Section::bare) return page;
    const SectionPlan& plan = GetPlan(section);
    if (const Box tab = PlaceTab(plan, under.empty() ? name : under); tab.width > 0)
        page.Plate(tab, colour::hover);

    const bool first = under.empty() && (plan.tabs.empty() || name == plan.tabs.front().page);
    if (first && section == Section::home) return page;
    Widget& back = page.OnEscape(page.Button(Footer(0), "Back"));
    page.back = &back;
    if (IsMonitor(section) && !first && (under.empty() || under == plan.tabs.front().page))
        back.Retype(toMonitor).GoTo(plan.tabs.front().page);
    else if (!under.empty())
        back.GoTo(under);
    else if (section == Section::settings || section == Section::garage)
        back.Retype(toMonitor).Run(GetPlan(Section::home).command).GoTo("KV2_MAIN");
    else if (!first)
        back.GoTo(plan.tabs.front().page);
    else if (IsInSession(section))
        back.Caption(1, "Leave track").GoTo("LEAVE_SESSION");
    else
        back.Run(GetPlan(Section::home).command).GoTo("KV2_MAIN");
    return page;
}

Page& Menus::AddSparePage(std::string_view name, std::string_view purpose) {
    Page& page = AddPage(Section::home, name, purpose, "ABOUT");
    page.back->ForgetActions().GoTo(gallery);
    return page;
}

DialogPage Menus::AddDialog(std::string_view name, std::string_view title, std::string_view text, int rows,
                            std::string_view cancel) {
    constexpr int width = 584, margin = 32, titleHeight = 48, textHeight = 72;
    const std::string veil = look.Paint("veil", wholeScreen.width, wholeScreen.height, [](Picture& picture) {
        picture.Fill([](float, float) { return Paint{0.01f, 0.015f, 0.03f, 0.88f}; });
    });
    Page& page = layers[size_t(Section::dialogs)].pages.emplace_back(look, name, title, veil);

    const Box button = Footer(0);
    const int height =
        2 * margin + titleHeight + textHeight + rows * rowPitch + (rows ? gutter : 0) + button.height;
    const Box card{(wholeScreen.width - width) / 2, (wholeScreen.height - height) / 2, width, height};
    page.Plate(card, colour::tile);
    const Box inner = card.Inset(margin, margin);
    page.Label({inner.x, inner.y - 6, inner.width, 40}, title, Type::title);
    page.Paragraph({inner.x, inner.y + titleHeight, inner.width, textHeight}, text);
    const int bodyTop = inner.y + titleHeight + textHeight, buttonTop = inner.Bottom() - button.height;
    if (!cancel.empty())
        page.back = &page.OnEscape(page.Button({inner.x, buttonTop, button.width, button.height}, cancel))
                         .CloseDialog();
    if (cancel == "OK") page.OnEnter(*page.back);  // there is nothing to decide
    return {page, {inner.x, bodyTop, inner.width, buttonTop - bodyTop}};
}

void Menus::AddNotice(std::string_view name, std::string_view title, std::string_view text) {
    AddDialog(name, title, text, 0, "OK");
}

std::string Menus::Write() const {
    std::string script = FormatText(
        "// The menus of the example mod, written by example/tools/menus.\n"
        "// Fonts come first, then the attribute sets that give widgets their look, then layers with their\n"
        "// pages. A gizmo is a widget; the name of its type says what it shows or changes.\n"
        "Screen_Rez_X=%d\nScreen_Rez_Y=%d\nSOURCE_MAS=\"uibttn.mas\"\n\n",
        wholeScreen.width, wholeScreen.height);
    script += WriteFonts() + "\n// Frames and offset pairs count by their position.\n" + look.WriteStyles();
    for (size_t i = 0; i < layers.size(); ++i) {
        if (layers[i].pages.empty()) continue;
        script += FormatText("\nLAYER=\"%s\"\n{\n  NAME=\"%s\"\n",
                             Section(i) == Section::dialogs ? "MODAL" : "NORMAL",
                             std::string(plans[i].layer).c_str());
        script += layers[i].WriteWidgets("  ");
        for (const Page& page : layers[i].pages) script += page.Write();
        script += "}\n";
    }
    script += "\n// The colours of the menu builder, which Ctrl+D switches on.\n";
    for (const char set : {'A', 'B'})
        for (const auto& [part, rgb] :
             {std::pair("Outside", 0xF5B719), {"Inside", 0x1A2440}, {"Selection", 0x0E1528}})
            script += FormatText("Builder_Color_%c_%s=%d\n", set, part, rgb);
    script += FormatText("Builder_Color_Highlighted_Section=%d\n", 0x2A3E68);
    return script +
           "\nSYSTEMFONT=\"Note\"\nDOPAGE=\"KV2_MAIN\"\nMAINMENU=\"KV2_MAIN\"\n"
           "MultiplayerDOPAGE=\"KV2_MULTI_JOIN_MAIN\"\nMultiplayerMAINMENU=\"KV2_MULTI_JOIN_MAIN\"\n";
}
