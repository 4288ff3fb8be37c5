// Buying upgrades, and the widgets for a series' packages.
#include "menus.h"

namespace {

// Lays out the page for buying upgrades twice from one function, once for single races and once
// for a career, where the section decides the hint and whether credits are shown. Selling a car
// goes through a dialog that is found by its name, so the name in GoTo and in AddDialog must
// agree. A spare page for makers of series adds the carousel of components, buttons that open the
// install dialog, and a list for fitting parts free of charge. AddSeriesStatistics stands apart:
// it puts a row of figures into a page and box that its caller supplies.
void AddUpgradesPage(Menus& menus, Section section, std::string_view name) {
    Page& page = menus.AddPage(section, name, "Upgrades of the player's car");
    // The widths 4, 5 and 3 fill the twelve columns. A Column hands out its rows from the top in
    // the order of the calls, so moving a call moves its widget.
    Column list{0, 4}, view{4, 5}, side{9, 3};
    page.Value(view.Next(), "APP_TextValue_CarClass", Type::strong, Align::centre);
    page.Add(view.Next(10), "APP_Picture_VehicleDisplay");
    std::string text = "Parts belong to the car that they were bought for.";
    if (section == Section::career)
        text = "During a season these are for the car that races it; other cars get theirs under Race.";
    // Both sections get this sentence; only the one before it differs.
    text += " A bought part is installed at once; you may go back to an older one at no cost.";
    page.Paragraph(view.Rest().Inset(2, 8), text);

    page.Heading(list.Next(), "Parts");
    const Box tree = list.Next(12);
    Style style = menus.look.Tree(tree.width, tree.height);
    style.name = "UpgradeTree";
    // Only the last font is exchanged, and the others stay as Tree set them. The list of fonts
    // must not be empty here. The style also has a name of its own, since it is no longer the
    // common tree.
    style.fonts.back() = Type::pips;
    page.Add(tree, "APP_Selbox_UpgradeTreeList", menus.look.Define(style)).Caption(3, "0 280");
    page.Label(list.Next().Inset(2, 0), "* is what the showroom shows. You race with what is installed.",
               Type::note);

    page.Heading(side.Next(), "Selected part");
    page.List(side.Next(8), "APP_Selbox_UpgradeDescription");
    // One row, taken once and cut into thirds. Calling Next for each button would put them below
    // one another.
    const Box trade = side.Next();
    page.Button(trade.Part(0, 3), "Buy", "APP_Button_Career_BuyUpgrade", Look::Button::primary);
    page.Button(trade.Part(1, 3), "Install", "APP_Button_Career_InstallUpgrade");
    page.Button(trade.Part(2, 3), "Sell", "APP_Button_Career_SellUpgrade");
    // The row is taken only when the credits are shown. In a career the heading "This car"
    // therefore moves up from row 11 to row 10.
    if (section != Section::career) page.Reading(side.Next(), "APP_TextValue_CareerCredits", "Credits");
    page.Heading(side.Next(), "This car");
    const Box car = side.Next();
    page.Button(car.Part(0, 2), "Buy car", "APP_Button_Career_BuyVehicle");
    // This button has no widget type of its own: it only opens the dialog, whose Confirm button
    // carries the type that sells.
    page.Button(car.Part(1, 2), "Sell car").GoTo("SELL_CAR");
}

// Fitting without paying, for trying a car's upgrade file.
void AddTestParts(Page& page, Column& column) {
    // tabWidth sizes both the painted pictures and the "Sub Size X" of the custom data, so change
    // it here and not in one of the two places.
    constexpr int tabWidth = 140, choiceHeight = 26;
    // The column belongs to the caller and comes by reference: this function uses up two of its
    // rows, one for the heading and one for the tabs.
    page.Heading(column.Next(), "Fit parts for nothing");
    const Box tabs = column.Next();
    const std::string tab = page.look.Tile(tabWidth, rowHeight, colour::hover);
    const std::string panel = page.look.Paint("choices", tabWidth, 4, [](Picture& picture) {
        picture.Fill([](float, float) { return colour::tile; });
    });
    // The tab comes first among the frames and is followed by the same panel three times.
    Style style =
        page.look.ScrollBox("UpgradeChoices", tabs.width, tabs.height, {tab, panel, panel, panel}, false);
    style.fonts = {Type::body, Type::body};
    // The comma runs from left to right: the name is extended first, and then the changed style is
    // passed on. Define thus sees the new name.
    page.Add(tabs, "APP_Selbox_UpgradeButtonList", page.look.Define((style.name += "Tabs", style)))
        .Caption(2, "0 4 l")
        .CustomData({"Sub Size X=" + std::to_string(tabWidth), "Sub Size Y=" + std::to_string(choiceHeight),
                     "Menu Expands Up=0", "Text Color=(255, 153, 171, 201)",
                     "Text Color Select=(255, 245, 184, 26)", "Text Color Rollover=(255, 242, 245, 250)",
                     "Tab Color=(255, 242, 245, 250)", "Tab Color Select=(255, 245, 184, 26)",
                     "Tab Color Rollover=(255, 245, 184, 26)"});
}

// The pictures that the carousel of components asks for by name.
void PaintComponentCards(Look& look) {
    constexpr int size = 128;
    // These two cards are the same faint tile under different names. The names must stay as they
    // are written, with their mixed case, because the carousel asks for them.
    for (const char* card : {"default_CMT_Background.tga", "DEFAULT_CMT_UNINSTALLED.tga"})
        look.Paint(card, size, size, [](Picture& picture) { PaintTile(picture, colour::faint); });
    // Only the tick is painted here, in the middle of the card and without a tile behind it.
    look.Paint("DEFAULT_CMT_INSTALLED.tga", size, size,
               [](Picture& picture) { PaintTick(picture, size / 2, size / 2, colour::gold); });
}

void AddComponentsPage(Menus& menus) {
    Page& page = menus.AddSparePage("COMPONENTS", "For makers of series and cars");
    Column left{0, 8}, right{8, 4};
    page.Heading(left.Next(), "Components of the series (a prototype)");
    PaintComponentCards(menus.look);
    page.Add(left.Next(5), "APP_Unique_ScrollBox_Component");
    left.Next();  // the cards' names hang below them
    page.Paragraph(
        left.Next(),
        "The buttons below do only what a script tells them. Here they open a dialog or lead back.",
        Type::note);
    // The first member completes the widget type, as in "APP_Button_" + "PickMOD". It is a
    // std::string because two plain character pointers can't be added, and because the loop calls
    // ends_with on it.
    const std::pair<std::string, const char*> buttons[] = {
        {"InfoMOD", "Info"},        {"UrgentInfoMOD", "Notice"}, {"InstallMOD", "Install"},
        {"UninstallMOD", "Remove"}, {"DownloadMOD", "Download"}, {"UpdateMOD", "Update"},
        {"PickMOD", "Pick"},        {"CancelPickMOD", "Cancel"}};
    // Taken before the loop, so that the eight buttons share one row.
    const Box row = left.Next();
    // PickMOD and CancelPickMOD both end in "PickMOD" and lead to the gallery. The other six open
    // the install dialog, which is added further down under the same name.
    for (int i = 0; const auto& [type, caption] : buttons)
        page.Button(row.Part(i++, int(std::size(buttons))), caption, "APP_Button_" + type)
            .GoTo(type.ends_with("PickMOD") ? Menus::gallery : "INSTALL MOD MULTI PAGE");
    // Goes on in the same column, so it must follow the row of buttons: its heading falls on row 9
    // and its tabs on row 10.
    AddTestParts(page, left);
    page.Heading(right.Next(), "All upgrade levels of your car");
    page.List(right.Rest(), "APP_Selbox_DevUpgradeList");

    // The 3 agrees with the three calls of NextRow below: the package, the progress bar and the
    // row of actions. Adjust it when you add a row.
    DialogPage install = menus.AddDialog(
        "INSTALL MOD MULTI PAGE", "Installing a series",
        "The program cannot fetch one. Copy its files into the folder Forgeyard, and start again.", 3,
        "Close");
    install.page.Reading(install.NextRow(), "APP_TextValue_DownLoadedFile", "Package");
    install.page.Add(install.NextRow(), "APP_Picture_ProgressBar");
    const std::pair<std::string, const char*> actions[] = {{"InstallMOD_Action", "Install"},
                                                           {"UninstallMOD_Action", "Remove"},
                                                           {"UpdateMOD_Action", "Update"},
                                                           {"DownloadMOD_Action", "Download"},
                                                           {"DownloadMOD_Multiplayer", "From host"}};
    const Box actionRow = install.NextRow();
    // A click does what the button's type does and closes the dialog as well, whichever of the
    // five it is.
    for (int i = 0; const auto& [type, caption] : actions)
        install.page.Button(actionRow.Part(i++, int(std::size(actions))), caption, "APP_Button_" + type)
            .CloseDialog();
}

}  // namespace

void AddSeriesStatistics(Page& page, const Box& box) {
    // The gap is used twice, in the width of a tile and in the caption of the list. Both must
    // agree, or the six figures no longer fit the box.
    constexpr int count = 6, gap = 4, valueTop = 26;
    const std::string clear = page.look.Tile(0, 0, {0, 0, 0, 0});
    // The first two frames are see-through, and the six tiles for the figures follow them, which
    // makes eight.
    std::vector<std::string> frames{clear, clear};
    // The tile is made once and its name is entered six times. If 600 remain beside the scroll
    // bar, a tile is 600 / 6 - 4 = 96 wide. The division rounds down, so the row may end a little
    // short but does not run over.
    frames.insert(frames.end(), count,
                  page.look.Tile((box.width - Look::scrollBarWidth) / count - gap, box.height, colour::tile));
    Style style = page.look.ScrollBox("StatisticsBox", box.width, box.height, frames, false);
    style.name += "Figures";
    style.fonts = {Type::title};
    page.Add(box, "APP_Selbox_KVN_Info_Icons", page.look.Define(style))
        .Caption(2, "0 " + std::to_string(gap) + " l")
        .CustomData({"YText=" + std::to_string(valueTop), "Scale=0.2", "XTextSmall=10", "YTextSmall=4",
                     "Slope=1", "MinTime=0.15", "MaxTime=0.9", "TimeSlope=1"});
}

void AddUpgradePages(Menus& menus) {
    AddUpgradesPage(menus, Section::race, "UPGRADES");
    AddUpgradesPage(menus, Section::career, "CAREER_UPGRADES");
    // This dialog differs from the next in the type of its Confirm button, SellVehicleForce
    // instead of SellVehicle. Don't swap them: their warnings differ too.
    menus
        .AddDialog("CAREER_VEHICLE_IN_ACTIVE_SEASON", "This car is in a season",
                   "If you sell it, every unfinished season that it races in is given up.")
        .Confirm("Sell anyway", "APP_Button_Career_SellVehicleForce")
        .CloseDialog();
    menus
        .AddDialog("SELL_CAR", "Sell this car?",
                   "It brings few credits or none, and its upgrades go with it. Sell those first.")
        .Confirm("Sell", "APP_Button_Career_SellVehicle")
        .CloseDialog();
    AddComponentsPage(menus);
}
