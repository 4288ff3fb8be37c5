// The widgets that no other page needs, for makers of menus to look at. Each stands beside the name of its
// type.
#include "menus.h"

namespace {

// The left part of the rows names the type; the rest is for the widget.
Box Exhibit(Page& page, Column& column, std::string_view type, int rows = 1) {
    constexpr int nameWidth = 280;
    const Box box = column.Next(rows);
    page.Label({box.x, box.y, nameWidth, rowHeight}, type, Type::muted);
    return {box.x + nameWidth, box.y, box.width - nameWidth, box.height};
}

void AddButton(Page& page, Column& column, std::string_view type, std::string_view caption,
               std::string_view tip) {
    page.Button(Exhibit(page, column, type), caption, type).Tip(tip);
}

Page& AddGalleryPage(Menus& menus, std::string_view name, std::string_view purpose, std::string_view next) {
    Page& page = menus.AddPage(Section::home, name, purpose, "ABOUT");
    page.Primary("More widgets").GoTo(next);
    return page;
}

// --- bars of tabs ---------------------------------------------------------------------------------

struct Menu {
    std::string name;
    std::vector<std::string> entries;
};

void AddTabs(Page& page, const Box& box, std::string_view type, int tabWidth, const std::vector<Menu>& tabs) {
    std::vector<std::string> data = {"TabWidth=" + std::to_string(tabWidth),
                                     "TabHeight=32",
                                     "TabSpaceHorizontal=4",
                                     "TabSpaceVertical=4",
                                     "TabFontScale=0.5",
                                     "ColorNotSelected_ARGB=(255, 24, 36, 61)",
                                     "ColorSelected_ARGB=(255, 54, 74, 115)",
                                     "ColorRollover_ARGB=(255, 38, 55, 92)",
                                     "TabFontColorSelected=(255, 245, 184, 26)",
                                     "Tab=\"Root\"",
                                     "{"};
    for (const Menu& menu : tabs) {
        data.insert(data.end(), {"  Tab=\"" + menu.name + '"', "  {"});
        for (const std::string& entry : menu.entries)
            data.insert(data.end(), {"    Tab=\"" + entry + '"', "    {", "    }"});
        data.push_back("  }");
    }
    data.push_back("}");
    page.Add(box, type).CustomData(data);
}

const std::vector<Menu> sampleTabs = {{"Cars", {"Open", "Closed"}}, {"Tracks", {"Road", "Oval"}}};

// --- pages ----------------------------------------------------------------------------------------

void AddPlainWidgets(Menus& menus) {
    Page& page = AddGalleryPage(menus, Menus::gallery, "The toolkit's own widgets", "WIDGETS_GAME");
    Column left{0, 6}, right{6, 6};
    const auto place = [&](std::string_view type, int rows = 1) { return Exhibit(page, left, type, rows); };
    page.Heading(left.Next(), "Bound to nothing: try them");
    page.Toggle(place("Generic_Button_Toggle"), "Generic_Button_Toggle", "A switch").Tip("It stays down.");
    page.CheckBox(place("Generic_CheckBox"), "Generic_CheckBox", "A choice").Tip("It is ticked or not.");
    page.Input(place("Generic_Text_InputBox"), "Generic_Text_InputBox").Tip("Click, and type.");
    const Box slider = place("Generic_Slider");
    page.Add(slider, "Generic_Slider", menus.look.Slider(slider.width)).Tip("Drag its knob.");
    page.Add(place("Generic_ToolTipGizmo"), "Generic_ToolTipGizmo");
    // The tab bar lays its first row out one row below its top.
    Box tabs = place("Generic_Tab_NavBar", 3);
    tabs.y -= rowPitch;
    AddTabs(page, tabs, "Generic_Tab_NavBar", 148, sampleTabs);

    page.Heading(left.Next(), "Pages that no player needs");
    const Box first = left.Next(), second = left.Next(), third = left.Next();
    page.Button(first.Part(0, 2), "Parts of a series").GoTo("COMPONENTS");
    page.Button(first.Part(1, 2), "A lobby").GoTo("LOBBY");
    page.Button(second.Part(0, 2), "Switches without effect").GoTo("IDLE_OPTIONS");
    page.Button(second.Part(1, 2), "Bookmarks of replays").GoTo("REPLAY_MORE");
    page.Button(third.Part(0, 2), "Pictures of a series").GoTo("THEMES");

    page.Heading(right.Next(), "Only to be looked at");
    const Box lamp = Exhibit(page, right, "Generic_Animation");
    const std::string blinking = menus.look.Tile(lamp.width, lamp.height, colour::tile) + '|' +
                                 menus.look.Tile(lamp.width, lamp.height, colour::hover);
    page.Add(lamp, "Generic_Animation",
             menus.look.Define({"Lamp", lamp.width, lamp.height, {Type::body}, {}, {blinking}}))
        .Caption(1, "Lights up once");
    const Box border = Exhibit(page, right, "Generic_ThreeColoredBorder", 3).Inset(2, 6);
    page.Add(border, "Generic_ThreeColoredBorder",
             menus.look.Define({.name = "Border", .offsets = {{20, 0}, {100, 0}}}));
    const Box text = Exhibit(page, right, "Generic_Text_Box", 6);
    page.Plate(text);
    page.Add(text, "Generic_Text_Box",
             menus.look.Define(
                 {.name = "TextFile",
                  .fonts = {Type::muted},
                  .offsets = {{padding, padding}, {text.width - padding, text.height - padding}}}))
        .Caption(1, "gallery.txt");
}

// Frames: at rest, pressed, under the pointer, selected, disabled, pressed and under the pointer while
// selected, turning on and off.
const Style& DefineSmartButton(Look& look, const Box& box) {
    const auto tile = [&](const Paint& paint) { return look.Tile(box.width, box.height, paint); };
    const std::string off = tile(colour::tile), between = tile(colour::line), on = tile(colour::faint);
    return look.Define({"Smart",
                        box.width,
                        box.height,
                        {Type::strong, Type::strong, Type::strongAccent, Type::strongFaint},
                        {},
                        {off, between, tile(colour::hover), on, tile(colour::well), between, on,
                         between + '|' + on, between + '|' + off},
                        true});
}

void AddGameWidgets(Menus& menus) {
    Page& page = AddGalleryPage(menus, "WIDGETS_GAME", "The game's spare widgets", "WIDGETS_EMPTY");
    Column left{0, 6}, right{6, 6};
    page.Heading(left.Next(), "Buttons");
    const Box group = Exhibit(page, left, "APP_Button_Smart");
    for (int i = 0; const std::string name : {"LVL1", "LVL2", "LVL3"}) {
        const Box box = group.Part(i++, 3);
        page.Add(box, "APP_Button_Smart", DefineSmartButton(menus.look, box))
            .Name(name)
            .Caption(1, std::to_string(i))
            .Tip("One of the three stays selected.");
    }
    AddButton(page, left, "APP_Button_HideOnScroll", "Shy", "It hides while a carousel moves.");
    AddButton(page, left, "APP_Button_Popup", "Always there", "Nothing can hide it.");
    const std::string_view cancel = "APP_Button_Cancel_To_MainMeun", movie = "APP_Button_FullScreenBink";
    page.Button(Exhibit(page, left, cancel), "Main menu", cancel)
        .GoTo("KV2_MAIN")
        .Tip("A plug-in may press it too.");
    page.Button(Exhibit(page, left, movie), "Play movie", movie)
        .Caption(2, "intro.avi")
        .Tip("Plays intro.avi of the movies' folder. The example has none.");

    page.Heading(right.Next(), "A menu that unfolds");
    AddTabs(page, Exhibit(page, right, "APP_NavBar_Vertical", 5), "APP_NavBar_Vertical", 300, sampleTabs);
}

// The commands find the two lists by their names.
void AddClassFilter(Page& page, Column& column) {
    page.Heading(column.Next(), "Classes out of and in the multiplayer filter");
    const Box lists = column.Next(3), single = column.Next(), whole = column.Next();
    page.List(lists.Part(0, 2), "Generic_SelectBox").Name("BADLIST");
    page.List(lists.Part(1, 2), "Generic_SelectBox").Name("GOODLIST");
    page.Button(single.Part(0, 2), "Add").Run("Multi Filter add");
    page.Button(single.Part(1, 2), "Remove").Run("Multi Filter remove");
    page.Button(whole.Part(0, 3), "Add all").Run("Multi Filter add all");
    page.Button(whole.Part(1, 3), "Remove all").Run("Multi Filter remove all");
    page.Button(whole.Part(2, 3), "Invert").Run("Multi Filter invert all");
}

void AddEmptyWidgets(Menus& menus) {
    Page& page =
        AddGalleryPage(menus, "WIDGETS_EMPTY", "Widgets that need something to show", Menus::gallery);
    Column left{0, 6}, right{6, 6};
    const auto addEmpty = [&](Column& column, std::string_view type, int rows) -> Widget& {
        const Box box = Exhibit(page, column, type, rows);
        page.Plate(box);
        return page.Add(box, type);
    };
    page.Heading(left.Next(), "Empty until the program fills them");
    page.List(Exhibit(page, left, "Generic_SelectBox", 3), "Generic_SelectBox");
    addEmpty(left, "Generic_ScrollBox", 3);
    addEmpty(left, "Generic_DropDown", 1);
    addEmpty(left, "Generic_DropDownMenuSpinBox", 1);
    page.Paragraph(left.Next(3).Inset(2, 8),
                   "Nothing fills the two lists of classes either, so their buttons have no name to move.");

    page.Heading(right.Next(), "Empty until a caption names a movie or a scene");
    addEmpty(right, "Generic_BinkAnimation", 3);
    addEmpty(right, "Generic_3DObjectGizmo", 3);
    AddButton(page, right, "Generic_BinkAnimButton", "Start or stop", "CAPTION2 names its movie.");
    AddClassFilter(page, right);
}

}  // namespace

void AddWidgetGallery(Menus& menus) {
    AddPlainWidgets(menus);
    AddGameWidgets(menus);
    AddEmptyWidgets(menus);
}
