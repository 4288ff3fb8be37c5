// The weekend at a glance, from where it starts, and its opponents.
#include "browsing.h"

namespace {

// The icon of a small display fills its button, which shows only under the pointer.
Style MakeDisplayStyle(Look& look, const Box& box) {
    // Only the box's width and height count here; its place is left to the widget.
    Style style = look.Push(Look::Button::overlay, box.width, box.height);
    // The new name tells this style from the common overlay button, whose offsets it changes.
    style.name += "Display";
    style.offsets = {{0, 0}, {box.width, box.height}, {0, 0}, {box.width, box.height}};
    return style;
}

// Returns the widget, so that the caller can add a tip and a target.
Widget& AddDisplay(Page& page, const Box& box, std::string_view type) {
    return page.Add(box, type, page.look.Define(MakeDisplayStyle(page.look, box)));
}

// A tile for each kind of session, which is veiled when it is left out.
void AddSessionTiles(Page& page, const Box& box) {
    // The order of the rows is also the order of the bits in `held` below: practice is bit 0,
    // qualifying bit 1 and race bit 2.
    constexpr struct {
        const char *title, *value, *veil;
    } sessions[] = {{"Practice", "APP_TextValue_RunPractice", "APP_Picture_Session_Practice1Active"},
                    {"Qualifying", "APP_TextValue_RunQualifying", "APP_Picture_Session_QualifyActive"},
                    {"Race", "APP_TextValue_RunRace", "APP_Picture_Session_RaceActive"}};
    constexpr int count = int(std::size(sessions));
    Style style = MakeDisplayStyle(page.look, box);
    // A second ending, because this style gets frames that the small displays lack.
    style.name += "Sessions";
    // One frame for each combination of the three sessions, 1 << 3 = 8 in all. In frame 5, binary
    // 101, practice and race have a gold bar and qualifying a plain one.
    for (int held = 0; held < 1 << count; ++held)
        style.frames.push_back(
            page.look.Paint("sessions" + std::to_string(held), box.width, box.height, [&](Picture& picture) {
                for (int i = 0; i < count; ++i) {
                    // The picture has its own origin, so the box starts at 0 here. It is cut with
                    // the same Part as the page's box below, which keeps the labels and veils on
                    // their tiles.
                    const Box part = Box{0, 0, box.width, box.height}.Part(i, count);
                    PaintBox(picture, {float(part.x), 0, float(part.width), float(part.height)}, 4,
                             colour::tile);
                    PaintBox(picture, {float(part.x + padding), 10, float(part.width - 2 * padding), 3}, 1,
                             held >> i & 1 ? colour::gold : colour::line);
                }
            }));
    page.Add(box, "AOO_Button_OptionsDisplay", page.look.Define(style));
    // Texts go into the inset part, but the veil covers the full part, so that the whole tile is
    // dimmed.
    for (int i = 0; const auto& [title, value, veil] : sessions) {
        const Box part = box.Part(i++, count), inner = part.Inset(padding, 0);
        page.Label({inner.x, inner.y + 20, inner.width, 20}, title, Type::strong);
        page.Value({inner.x, inner.y + 42, inner.width, 16}, value, Type::note);
        // With an opacity of 0.28 the shade dims the tile but leaves its title and value readable.
        const Paint shade{colour::night.r, colour::night.g, colour::night.b + 0.01f, 0.28f};
        page.Add(part, veil,
                 page.look.Plate(page.look.Tile(part.width, part.height, shade), part.width, part.height));
    }
    // One button without a caption spans the three tiles, so a click on any of them opens the same
    // page.
    page.Button(box, "", Board::plainButton, Look::Button::overlay)
        .Tip("Choose the sessions.")
        .GoTo("SESSIONS");
}

// Uses eight rows of the caller's column: one for the heading, six for the display and one for the
// name. What the caller adds next starts below them.
void AddChoice(Page& page, Column& column, std::string_view heading, std::string_view display,
               std::string_view name, std::string_view target) {
    const Box top = column.Next();
    page.Heading(top, heading);
    // Shares the heading's row. It is set at the right and 8 lower, where the smaller type sits
    // beside the larger.
    page.Label({top.x, top.y + 8, top.width - 2, top.height - 8}, "click to change", Type::note,
               Align::right);
    AddDisplay(page, column.Next(6), display).GoTo(target);
    const Box title = column.Next();
    page.Plate(title, colour::tile);
    page.Value(title.Inset(padding, 0), name, Type::strong);
}

void AddSummaryPage(Menus& menus) {
    Page& page = menus.AddPage(Section::race, "SELECTCIRCUITPAGE", "The weekend at a glance, and its start");
    Column car{0, 4}, track{4, 4}, event{8, 4};
    AddChoice(page, car, "Car", "APP_Button_VEHDisplay", "APP_TextValue_CarClass", "KV2_CAR_LIST");
    // Must come after AddChoice, since Rest takes whatever the column still has, here from row 8
    // on.
    AddFacts(page, car.Rest(), "APP_Selbox_VehicleDescription", "car.txt");
    AddChoice(page, track, "Track", "APP_Button_TrackDisplay", "APP_TextValue_CurrentTrack",
              "KV2_TRACK_LIST");
    AddFacts(page, track.Rest(), "APP_Selbox_TrackDescription", "track.txt");

    page.Heading(event.Next(), "Series");
    // Three rows here, with the headings and the two rows of tiles, leave the settings of the race
    // to start at row 7.
    AddDisplay(page, event.Next(3), "APP_Button_KVNDISPLAY")
        .Tip("Choose another series.")
        .GoTo("SERIES_LIST");
    page.Heading(event.Next(), "Sessions");
    AddSessionTiles(page, event.Next(2));
    page.Group(event, "Race",
               {{"APP_SpinBox_GameOpt_RaceFinishCriteria", "Ends by", "A time is set under Sessions."},
                {"APP_SpinBox_GameOpt_RaceLaps", "Laps"},
                {"APP_SpinBox_GameOpt_Opponents", "Opponents"},
                {"APP_Slider_GameOpt_AIDriverStrength", "Their strength"},
                {"APP_SpinBox_GameOpt_QRStartPos", "Your grid place", "Counts when there is no qualifying."},
                {"APP_SpinBox_RaceCond_Weather", "Weather"}});
    // No GoTo follows, unlike on the opponents' page: what happens next is left to the button's
    // type.
    page.OnEnter(page.Primary("Go to track", "APP_Button_CircuitSelect"));
}

void AddOpponentsPage(Menus& menus) {
    Page& page = menus.AddPage(Section::race, "OPPONENTS", "Who races against the player");
    Column left{0, 4}, middle{4, 4}, right{8, 4};
    // The same three widget types stand on the summary page, so a change of type or wording
    // belongs in both places.
    page.Group(
        left, "The field",
        {{"APP_SpinBox_GameOpt_Opponents", "Opponents"},
         {"APP_Slider_GameOpt_AIDriverStrength", "Their strength"},
         {"APP_SpinBox_GameOpt_QRStartPos", "Your grid place", "Counts when there is no qualifying."}});
    page.Paragraph(left.Next(3).Inset(2, 8),
                   "Your opponents are drawn from the cars of the classes that have a tick.");
    page.Heading(middle.Next(), "Classes");
    page.CheckList(middle.Rest(), "APP_Selbox_OpponentFilter");
    page.Heading(right.Next(), "Cars that may start");
    page.List(right.Rest(), "APP_Selbox_OpponentList");
    // Done and the Enter key both lead back to the summary. No button here applies the choices
    // separately.
    page.OnEnter(page.Primary("Done")).GoTo("SELECTCIRCUITPAGE");
}

}  // namespace

void AddWeekendPages(Menus& menus) {
    AddSummaryPage(menus);
    AddOpponentsPage(menus);
}
