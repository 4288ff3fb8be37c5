// Choosing a series. Every one of these pages loads a mod, so no session leads to them.
#include "browsing.h"

namespace {

// Builds the pages for choosing a series: a main page with a list, two further views with a
// carousel and with banners, and a spare page that shows the pictures and movies of a theme. The
// main page leads to the first of the views, and both views are made through one helper that hands
// the table of views and the name of the main page to AddView. The caller then fills the page that
// comes back.
constexpr std::string_view mainPage = "SERIES_LIST";

// The first text of an entry is the page name that AddSeriesPages asks for, so both places must
// agree. The order counts too: "All series" on the main page leads to the first entry.
constexpr BrowserView views[] = {{"SERIES", "Carousel", "Series in a carousel, with their figures"},
                                 {"SERIES_PICTURES", "Banners", "A banner of each series"}};

Page& AddSeriesView(Menus& menus, std::string_view name) {
    return AddView(menus, Section::home, views, name, mainPage);
}

void AddMainPage(Menus& menus) {
    Page& page =
        menus.AddPage(Section::home, mainPage, "The series: cars, tracks and rules that belong together");
    // The third number is the row in which a column starts. The picture of the series covers rows
    // 0 to 8 of columns 3 to 11, so these two begin at row 9 beneath it.
    Column left{0, 3}, middle{3, 5, 9}, right{8, 4, 9};
    page.Heading(left.Next(), "Installed series");
    page.List(left.Rest(), "APP_Selbox_SeriesList");
    page.Add(Grid(3, 9, 0, 9), "APP_Picture_GameIconDisplay");
    page.Group(middle, "Your choice in it",
               {{"APP_TextValue_CurrentKVN", "Series"},
                {"APP_TextValue_CarClass", "Car"},
                {"APP_TextValue_CurrentTrack", "Track"}});
    page.Heading(right.Next(), "What a series is");
    page.Paragraph(
        right.Rest().Inset(2, 4),
        "Cars, tracks and rules that belong together. You have a career of your own in each. To install "
        "one, copy its files into the folder Forgeyard.");
    page.Button(Footer(8), "All series").GoTo(views[0].page);
    page.OnEnter(page.Primary("Done")).GoTo("KV2_MAIN");
}

void AddThemesPage(Menus& menus) {
    Page& page = menus.AddSparePage("THEMES", "The pictures and movies that a series may bring for menus");
    Column left{0, 4}, middle{4, 4}, right{8, 4};
    // Takes one row for the heading and `rows` more for the picture: three calls with 3 use 12
    // rows of the left column, while two calls use 8 of the right one and leave the rest to the
    // text. The plate marks the place even while the picture is empty. The written return type
    // keeps the widget a reference, so that a caption reaches the page.
    const auto add = [&](Column& column, std::string_view heading, int rows,
                         std::string_view type) -> Widget& {
        page.Heading(column.Next(), heading);
        const Box box = column.Next(rows);
        page.Plate(box);
        return page.Add(box, type);
    };
    add(left, "Logo of the series", 3, "APP_Picture_GameExampleDisplay");
    add(left, "Logo of the cars' folder", 3, "APP_Picture_TeamParentDirectoryDependent")
        .Caption(1, "Logo.tga");
    add(left, "Background of the make", 3, "APP_Picture_TeamThemeBackground").Caption(2, "Teams.tga");
    add(middle, "Main background of the make", 6, "APP_Picture_TeamThemeMainBackground");
    page.Heading(middle.Next(), "Check of the series (a sample)");
    AddFacts(page, middle.Next(2), "APP_Selbox_KVNDescription");
    add(right, "Movie of the series", 3, "APP_Picture_TeamThemeMainBink");
    add(right, "Movie of its logo", 3, "APP_Picture_TeamThemeLogoBink");
    page.Paragraph(right.Rest().Inset(2, 8),
                   "These two stay empty: they ask for a kind of movie that the program does not play.");
}

}  // namespace

void AddSeriesPages(Menus& menus) {
    AddMainPage(menus);

    Page& carousel = AddSeriesView(menus, "SERIES");
    // The carousel starts in row 1 and the figures take rows 12 and 13, so its height must end
    // above them.
    AddCarousel(carousel, 1, "APP_Unique_ScrollBox_KVN");
    AddSeriesStatistics(carousel, Grid(0, 12, 12, 2));

    Page& banners = AddSeriesView(menus, "SERIES_PICTURES");
    banners.Heading(Grid(0, 12, 1), "Your series");
    AddPicker(banners, Grid(0, 4, 2), "APP_SpinBox_Profile_Series");
    // Ten rows from row 4 on, that is rows 4 to 13, below the heading in row 1 and the picker in
    // row 2.
    AddPictureList(banners, Grid(0, 12, 4, 10), "APP_Selbox_KVNButtonList", card::strip);

    AddThemesPage(menus);
}
