// Choosing a car: by its team beside the showroom, and in the other ways that the program offers.
#include "browsing.h"

namespace {

// Used by several pages below. The main page is also the parent of each of the other pages here,
// so its name must match the one that other menus lead to.
constexpr std::string_view mainPage = "KV2_CAR_LIST", showroom = "APP_Picture_VehicleDisplay",
                           description = "APP_Selbox_VehicleDescription";

// The order here is the order of the tabs, and the first entry is also where All cars on the main
// page leads. Each entry needs a page of the same name, made by AddCarView, or its tab has no
// target.
constexpr BrowserView views[] = {{"CAR_PICTURES", "Pictures", "Every car of the series"},
                                 {"CAR_TREE", "Categories", "Cars by category and team"},
                                 {"TEAMS", "Teams", "The teams of the series"},
                                 {"KV2_CAR", "Carousel", "Cars in a carousel"},
                                 {"CAR_OF_TEAM", "Your team", "The cars of the player's team"},
                                 {"CAR_QUICK", "Step by step", "Team and car in two spin boxes"}};

// Fixes section, table and parent for the views of cars. The name has to be in the table, because
// AddView takes the page's purpose from there.
Page& AddCarView(Menus& menus, std::string_view name) {
    return AddView(menus, Section::race, views, name, mainPage);
}

// Puts the sign into the upper left corner of the given box, one padding from both edges. It is
// painted as wide and high as its widget, so the text is not scaled.
void AddLock(Page& page, const Box& over) {
    constexpr int width = 232;
    const std::string sign = page.look.Paint("locked", width, rowHeight, [](Picture& picture) {
        PaintTile(picture, colour::red);
        Lettering(14, 0.92f).PaintCentred(picture, "Needs more experience", width / 2.0f, rowHeight / 2.0f,
                                          colour::white);
    });
    page.Add({over.x + padding, over.y + padding, width, rowHeight}, "APP_Picture_Locked",
             page.look.Plate(sign, width, rowHeight));
}

// The showroom shows the profile's car, so the widgets beside it are those that change the profile at once.
void AddMainPage(Menus& menus) {
    // The left column fills 14 rows: a heading, nine for the teams, then heading and picker for
    // the car and heading and spin box for the livery.
    Page& page = menus.AddPage(Section::race, mainPage, "The player's car");
    Column left{0, 3};
    page.Heading(left.Next(), "Team");
    page.List(left.Next(9), "APP_Selbox_Teamlist");
    page.Heading(left.Next(), "Car");
    AddPicker(page, left.Next(), "APP_SpinBox_Profile_Vehicle");
    page.Heading(left.Next(), "Livery");
    page.Spin(left.Next(), "APP_SpinBox_Skin_Select", "");

    // The stage takes rows 0 to 8 and the two descriptions rows 9 to 13, which ends level with the
    // left column. Their widths of 5 and 4 make up the stage's 9.
    const Box stage = Grid(3, 9, 0, 9);
    page.Add(stage, showroom);
    // Added after the showroom, since the sign lies over it.
    AddLock(page, stage);
    // Both descriptions have the same type and differ only in the file that they name.
    AddFacts(page, Grid(3, 5, 9, 5), description, "car.txt");
    AddFacts(page, Grid(8, 4, 9, 5), description, "carhistory.txt");
    page.Button(Footer(4), "All cars").GoTo(views[0].page);
    page.Button(Footer(6), "Liveries").GoTo("LIVERY");
    page.Button(Footer(8), "Showroom").GoTo("SHOWROOM");
    page.OnEnter(page.Primary("Done")).GoTo("SELECTCIRCUITPAGE");
}

void AddLookPages(Menus& menus) {
    Page& livery = menus.AddPage(Section::race, "LIVERY", "How the player's car is painted", mainPage);
    Column left{0, 3};
    livery.Heading(left.Next(), "Liveries of this car");
    livery.List(left.Next(9), "APP_Selbox_SkinList");
    AddFacts(livery, left.Rest(), "APP_Selbox_SkinDescription");
    livery.Add(Grid(3, 9, 0, 14), showroom);
    livery.Button(Footer(4), "Read again").Tip("Shows what you have painted since.").Run("Force Skin Reload");

    Page& room = menus.AddPage(Section::race, "SHOWROOM_CHOICE", "Where the car is shown", mainPage);
    room.Heading(Grid(0, 12, 0), "Showroom");
    AddCarousel(room, 2, "APP_Selbox_ShowroomScalingScroll");
    // Back and Choose lead to the same page. Back differs in the cancelling action, which comes
    // before the change of page.
    room.back->ForgetActions().Run("Cancel Mouseless SB Pageout Action").GoTo("SHOWROOM");
    room.OnEnter(room.Primary("Choose")).GoTo("SHOWROOM");
}

// The picture and the figures of the car that a list highlights.
void AddPreview(Page& page) {
    // Starts at row 1, because the tabs of AddView take row 0. The picture then has rows 2 to 7,
    // and the facts have the rest.
    Column right{8, 4, 1};
    page.Heading(right.Next(), "Highlighted");
    page.Add(right.Next(6), "APP_Picture_TeamThemedDisplay").Caption(1, "SMicon.dds");
    AddFacts(page, right.Rest(), description, "car.txt");
}

void AddListViews(Menus& menus) {
    Page& tree = AddCarView(menus, "CAR_TREE");
    Column left{0, 4, 1}, middle{4, 4, 1};
    tree.Heading(middle.Next(), "Classes");
    // The classes stand above the cars in the middle column, with three rows for them, and the
    // list of cars gets what remains.
    tree.CheckList(middle.Next(3), "AGN_UNIQUE_SELBOX_FILTER_SCROLL_BOX");
    tree.Heading(left.Next(), "Teams");
    tree.Tree(left.Next(11), "APP_Selbox_VehicleTreeList").CustomData({"TEXTOFFSET=24"});
    tree.Toggle(left.Next(), "APP_ToggleShowOnlyOwned", "Only cars that you own");
    tree.Heading(middle.Next(), "Cars of the team");
    tree.List(middle.Rest(), "APP_Unique_Selbox_VehicleFileList");
    AddPreview(tree);

    Page& own = AddCarView(menus, "CAR_OF_TEAM");
    own.Heading(Grid(0, 8, 1), "Cars of your team");
    own.List(Grid(0, 8, 2, 12), "APP_SELbox_VehicleList");
    AddPreview(own);

    Page& quick = AddCarView(menus, "CAR_QUICK");
    // The column has run to the bottom beside the tree. It is used again for another page, so it
    // goes back to the row below the tabs.
    left.row = 1;
    quick.Heading(left.Next(), "Your choice");
    AddPicker(quick, left.Next(), "APP_SpinBox_Profile_Team", "Team");
    AddPicker(quick, left.Next(), "APP_SpinBox_Profile_Vehicle", "Car");
    AddFacts(quick, left.Next(5), description, "car.txt");
    quick.Add(Grid(4, 8, 1, 13), showroom);
}

void AddPictureViews(Menus& menus) {
    Page& pictures = AddCarView(menus, "CAR_PICTURES");
    const Box grid = Grid(0, 12, 1, 13);
    // The list begins 8 lower to stand clear of the tabs, and its height is less by the same 8.
    AddPictureList(pictures, {grid.x, grid.y + 8, grid.width, grid.height - 8}, "APP_Selbox_VEHButtonList",
                   card::small);
    pictures.Value(Footer(4, 4), "APP_TextValue_CarClass", Type::strong, Align::centre);

    Page& teams = AddCarView(menus, "TEAMS");
    Column left{0, 3, 1}, right{3, 9, 1};
    teams.Heading(right.Next(), "The field");
    AddPictureList(teams, right.Rest(), "APP_Unique_ScrollBox_TeamSelect", card::small);
    teams.Heading(left.Next(), "Your team");
    teams.List(left.Next(9), "APP_Selbox_Teamlist");
    teams.Add(left.Rest(), "APP_Picture_TeamIconDisplay");

    Page& carousel = AddCarView(menus, "KV2_CAR");
    // From row 1 the carousel reaches to row 9 and its hint takes row 10, so the list and its
    // caption can start at row 11 at the earliest.
    AddCarousel(carousel, 1, "APP_SELBOX_VEHSCALINGSCROLL");
    carousel.Heading(Grid(0, 3, 11), "Cars on offer");
    carousel.Label(Grid(0, 3, 12).Inset(2, 0), "Cars of one folder share one picture.", Type::note);
    carousel.List(Grid(3, 6, 11, 3), "APP_Selbox_ChoiceList");
}

}  // namespace

// The main page names the others before they exist, which works because the links are names.
void AddCarPages(Menus& menus) {
    AddMainPage(menus);
    AddLookPages(menus);
    AddListViews(menus);
    AddPictureViews(menus);
}
