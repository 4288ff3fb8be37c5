// Choosing a track: from the tree of venues beside its map, and in the other ways that the program offers.
#include "browsing.h"

namespace {

// Builds a main page, with the tree of venues, the map and the track's facts, and three further
// views of the same tracks. The views go through AddTrackView, which hands them one table and the
// main page's name. The main page leads into the first view of that table, and its Done button
// goes on to the weekend page.
constexpr std::string_view mainPage = "KV2_TRACK_LIST";

// The names must match those given to AddTrackView below. The first row is also the target of the
// main page's button "All tracks", so a new order of rows changes where that button leads.
constexpr BrowserView views[] = {{"VENUES", "Venues", "A picture of each venue"},
                                 {"KV2_TRACK", "Carousel", "Venues in a carousel, and their layouts"},
                                 {"TRACK_EVENTS", "Events", "Tracks by the names of their events"}};

Page& AddTrackView(Menus& menus, std::string_view name) {
    return AddView(menus, Section::race, views, name, mainPage);
}

// The map is nine rows high from the given row. On the events page it starts at row 1 and ends
// before row 10, where the statistics begin.
void AddMap(Page& page, int row) {
    page.Add(Grid(3, 9, row, 9), "APP_Picture_TrackDependent").Caption(1, "Map.tga");
}

// A check box that no click changes, and that therefore does not look like a switch.
void AddRule(Page& page, const Box& box, std::string_view type, std::string_view label) {
    const auto answer = [&](const char* word) {
        return page.look.Paint(std::string("rule") + word, box.width, box.height, [&](Picture& picture) {
            const Lettering letters(15, 0.92f, 1, false);
            PaintTile(picture, colour::well);
            // PaintCentred wants the middle of the word, so half its width is taken off to align
            // its right edge. With an edge at 192 and a word 24 wide the middle is 180.
            letters.PaintCentred(picture, word, float(box.width - padding) - letters.GetWidth(word) / 2,
                                 rowHeight / 2.0f, colour::white);
        });
    };
    Style style = page.look.CheckBox(box.width);
    style.name += "Rule";
    // Five frames share two pictures, so the states differ by their answer alone.
    style.frames = {answer("Yes"), answer("No"), answer("Yes"), answer("No"), answer("No")};
    style.clicks = false;
    page.Add(box, type, page.look.Define(style)).Caption(1, label);
}

void AddMainPage(Menus& menus) {
    Page& page = menus.AddPage(Section::race, mainPage, "The track of the next race");
    // The right column starts at row 9, because the map takes rows 0 to 8 up to the page's right
    // edge.
    Column left{0, 3}, right{8, 4, 9};
    page.Heading(left.Next(), "Venues");
    page.Tree(left.Rest(), "APP_Selbox_TrackTreeList");
    AddMap(page, 0);
    // This must stay the same box as AddMap uses for row 0, since the track's name is laid over
    // the map's upper left corner.
    const Box map = Grid(3, 9, 0, 9);
    page.Value({map.x + 24, map.y + 16, map.width / 2, 24}, "APP_TextValue_CurrentTrack", Type::strong);
    AddFacts(page, Grid(3, 5, 9, 5), "APP_Selbox_TrackDescription", "track.txt");
    page.Heading(right.Next(), "Rules of the track");
    AddRule(page, right.Next(), "APP_CheckBox_LimitedHours", "Limited hours");
    AddRule(page, right.Next(), "APP_CheckBox_LimitedWeather", "Limited weather");
    page.Button(Footer(8), "All tracks").GoTo(views[0].page);
    page.OnEnter(page.Primary("Done", "APP_Button_TrackPageBack")).GoTo("SELECTCIRCUITPAGE");
}

}  // namespace

void AddTrackPages(Menus& menus) {
    AddMainPage(menus);

    Page& venues = AddTrackView(menus, "VENUES");
    venues.Heading(Grid(0, 12, 1), "The venue in colour is chosen");
    AddPictureList(venues, Grid(0, 12, 2, 12), "APP_Selbox_VenueButtonList", card::large);

    Page& carousel = AddTrackView(menus, "KV2_TRACK");
    AddCarousel(carousel, 1, "APP_Selbox_TrackScalingScroll", false);
    carousel.Heading(Grid(0, 3, 11), "Layouts of this venue");
    AddPictureList(carousel, Grid(3, 9, 11, 3), "APP_Selbox_TrackButtonList", card::small);

    Page& events = AddTrackView(menus, "TRACK_EVENTS");
    Column left{0, 3, 1};
    events.Heading(left.Next(), "Events");
    events.List(left.Rest(), "APP_Selbox_TrackList");
    AddMap(events, 1);
    events.List(Grid(3, 9, 10, 4), "APP_TextValue_TrackStats", {{}, {"", 170}});
}
