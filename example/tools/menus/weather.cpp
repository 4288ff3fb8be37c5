// The weather of practice, qualifying and race: a page for each, and the pictures of the sky.
#include <cmath>
#include <numbers>

#include "foundation/text.h"
#include "menus.h"

using namespace colour;

namespace {

// Builds one page for each row of the table weatherPages, with a strip of the session's periods
// above the values of the chosen period. A row's title and word are pasted into the names of
// widget types, which is how the same code serves three sessions. The pictures of the strip are
// painted here as well: the functions for sun, cloud, rain and storm draw the icons, and
// DefineStrip puts them into a style in a fixed order. The pages are linked by tabs, and both Done
// and Back lead to the weekend page.
constexpr Box strip = Grid(0, 12, 2, 5);
// A piece is a tenth of the strip, rounded down, and leaves room below for the scroll bar.
constexpr int iconSize = 96, pieceWidth = strip.width / 10, pieceHeight = strip.height - Look::scrollBarWidth;
constexpr Paint grey{0.55f, 0.6f, 0.69f}, water{0.35f, 0.65f, 1};

// --- the sky --------------------------------------------------------------------------------------

void PaintSun(Picture& picture, float x, float y, float radius) {
    constexpr int rays = 8;
    PaintDisc(picture, x, y, radius, gold);
    for (int ray = 0; ray < rays; ++ray) {
        // Eight rays stand 45 degrees apart. Ray 2 has an angle of pi / 2, and since y grows
        // downwards it points straight down.
        const float angle = 2 * std::numbers::pi_v<float> * float(ray) / rays;
        const float dx = std::cos(angle) * radius, dy = std::sin(angle) * radius;
        // A ray reaches from 1.4 to 1.75 radii. For a radius of 16 that is from 22.4 to 28, which
        // leaves a gap of 6.4 around the disc. The thickness does not grow with the sun.
        PaintStroke(picture, {{x + dx * 1.4f, y + dy * 1.4f}, {x + dx * 1.75f, y + dy * 1.75f}}, 3.5f, gold);
    }
}

// Paints a cloud. x and y are the middle of its flat underside.
void PaintCloud(Picture& picture, float x, float y, float size, const Paint& paint) {
    // The corners' radius is half the height, so the box has round ends. The two discs end at
    // least 0.2 of the size above y, which keeps the underside flat.
    PaintBox(picture, {x - size, y - size * 0.7f, 2 * size, size * 0.7f}, size * 0.35f, paint);
    PaintDisc(picture, x - size * 0.25f, y - size * 0.7f, size * 0.5f, paint);
    PaintDisc(picture, x + size * 0.38f, y - size * 0.58f, size * 0.36f, paint);
}

// Paints the sky, from 0 for a clear one to 4 for an overcast one.
void PaintSky(Picture& picture, int clouds) {
    // The sizes are looked up by the number of clouds. The 0 only fills the first place, since a
    // clear sky returns before the lookup.
    constexpr float base = 60, sizes[] = {0, 17, 25, 30, 32};
    if (clouds == 0) return PaintSun(picture, 48, 40, 16);
    // The sun and the rear cloud are painted before the front cloud, which must cover part of
    // them. The sun shrinks and moves to the upper left at 3, and at 4 a faint cloud takes its
    // place.
    if (clouds < 3) PaintSun(picture, 40, 34, 14);
    if (clouds == 3) PaintSun(picture, 30, 28, 10);
    if (clouds == 4) PaintCloud(picture, 38, base - 14, 25, faint);
    // The single small cloud sits further right: with size 17 it spans 43 to 77, so most of the
    // sun, from 26 to 54, stays in view.
    PaintCloud(picture, clouds == 1 ? 60 : 52, base, sizes[clouds], clouds == 4 ? grey : white);
}

void PaintRain(Picture& picture, std::initializer_list<float> places) {
    // The drops begin at 67, below the clouds' base at 60, and lean to the left by 4.
    for (const float x : places) PaintStroke(picture, {{x, 67}, {x - 4, 78}}, 3.5f, water);
}

void PaintStorm(Picture& picture) {
    // One drop on either side leaves the middle free for the lightning, which stays between 48 and
    // 58.
    PaintRain(picture, {36, 72});
    PaintStroke(picture, {{56, 54}, {48, 68}, {58, 68}, {50, 83}}, 4, gold);
}

// --- the strip of nodes ---------------------------------------------------------------------------

// Paints a part of a tile that is three pieces wide: 0 its start, 1 its middle, 2 its end.
std::string PaintPiece(Look& look, int part, bool chosen) {
    // Part and state both go into the name, so the six pictures don't replace one another.
    return look.Paint(FormatText("node%d%s", part, chosen ? "_chosen" : ""), pieceWidth, pieceHeight,
                      [&](Picture& picture) {
                          // The whole tile is painted and shifted, so a piece shows its own third
                          // of it. With pieces 100 wide the tile is 296 wide. Part 2 starts it at
                          // -200, and it ends at 96, which leaves a gap of 4 before the next
                          // period. The round corners appear only in the first and last piece.
                          const float left = float(-part * pieceWidth), width = 3 * pieceWidth - 4;
                          PaintBox(picture, {left, 0, width, pieceHeight}, 4, chosen ? line : tile);
                          if (chosen) PaintBox(picture, {left, 0, width, 3}, 0, gold);
                      });
}

// The strip scrolls sideways. Frames: five states and the thumb of a scroll box, three pieces, the same
// chosen, five skies, rain, one that is not used, storm.
const Style& DefineStrip(Look& look) {
    constexpr int thumbWidth = 120;
    const std::string clear = look.Tile(0, 0, {0, 0, 0, 0});
    // Frames are found by their position, so the order of the steps below matters. Counting from
    // 0, the thumb is 5, the plain pieces are 6 to 8, the chosen ones 9 to 11, the skies 12 to 16,
    // rain 17 and storm 19.
    std::vector<std::string> frames(5, clear);
    frames.push_back(look.Paint("thumb_across", thumbWidth, Look::scrollBarWidth, [](Picture& picture) {
        PaintBox(picture, {0, 6, thumbWidth, 6}, 3, faint);
    }));
    for (const bool chosen : {false, true})
        for (int part = 0; part < 3; ++part) frames.push_back(PaintPiece(look, part, chosen));
    const auto addIcon = [&](const std::string& name, const Look::Painter& painter) {
        frames.push_back(look.Paint(name, iconSize, iconSize, painter));
    };
    // The painter holds the loop's variable by reference, so it may be used only during this pass
    // and must not be kept.
    for (int clouds = 0; clouds <= 4; ++clouds)
        addIcon(FormatText("sky%d", clouds), [&](Picture& picture) { PaintSky(picture, clouds); });
    addIcon("sky_rain", [](Picture& picture) { PaintRain(picture, {42, 55, 68}); });
    // Keeps place 18, without which the storm would move up by one.
    frames.push_back(clear);
    addIcon("sky_storm", PaintStorm);

    std::vector<Style::Offset> offsets(4);  // the corners of the arrows, which the strip lacks
    // Two pairs of corners: the first spans the pieces, the second the scroll bar beneath them.
    offsets.insert(offsets.end(),
                   {{0, 0}, {strip.width, pieceHeight}, {0, pieceHeight}, {strip.width, strip.height}});
    return look.Define({"WeatherStrip", strip.width, strip.height, {Type::strong}, offsets, frames, true});
}

// --- pages ----------------------------------------------------------------------------------------

struct WeatherPage {
    // The title is more than a caption: it also ends the type of the check box
    // "APP_CheckBox_Weather_Random_Practice". Changing its wording changes that type.
    std::string title, name, word;  // the word stands in the names of the page's widget types
};
// The last row is special: AddWeatherPage makes its page the parent of the other two. Keep Race at
// the end.
const WeatherPage weatherPages[] = {{"Practice", "KV2_MAINMODE_TEMP WEATHER", "Prac"},
                                    {"Qualifying", "KV2_QUAL_OPTIONS", "Qual"},
                                    {"Race", "KV2_RACE_OPTIONS", "Race"}};

void AddSessionChoice(Page& page, const WeatherPage& shown) {
    const Box row = Grid(8, 4, 1);
    page.Heading(Grid(8, 4, 0), "Session");
    for (int i = 0; const WeatherPage& target : weatherPages) {
        const Box box = row.Part(i++, int(std::size(weatherPages)));
        // Compares addresses, not contents. `shown` must therefore be the table's own element, as
        // the loop in AddWeatherPages passes it; for a copy no tab would be marked.
        page.Plate(box, &target == &shown ? line : tile);
        page.Button(box, target.title, Board::plainButton, Look::Button::tab).GoTo(target.name);
    }
}

void AddWeatherPage(Menus& menus, const WeatherPage& session) {
    // This is the name of the Race page. Practice and Qualifying pass it to AddPage, while Race
    // itself passes an empty name.
    const std::string& tab = std::end(weatherPages)[-1].name;
    Page& page = menus.AddPage(Section::race, session.name, "The weather: " + session.title,
                               session.name == tab ? "" : tab);
    // The action that AddPage gave the Back button is dropped first, so that it leads to the
    // weekend page from all three sessions.
    page.back->ForgetActions().GoTo("SELECTCIRCUITPAGE");
    Column top{0, 4};
    page.Group(top, "Weather",
               {{"APP_SpinBox_RaceCond_Weather", "Forecast",
                 "Default is the track's own. Scripted is yours, and is kept for each track."}});
    Column random{4, 4, 1};
    page.Group(random, "",
               {{"APP_CheckBox_Weather_Random_" + session.title, "Random in this session",
                 "Another sky whenever the session begins, until the program ends."}});
    AddSessionChoice(page, session);
    // The box is moved down by 8 but keeps the strip's size, because the style's pictures and
    // corners are made for exactly that size.
    page.Add({strip.x, strip.y + 8, strip.width, strip.height},
             "APP_Selbox_WeatherSlicePicker_" + session.word, DefineStrip(menus.look));

    // The start of the types' names, for instance "APP_SpinBox_Weather_Prac_". The endings below,
    // such as "Rain_Desity" and "Tempature", are parts of names too: another spelling would name
    // another type.
    const std::string value = "APP_SpinBox_Weather_" + session.word + '_';
    Column left{0, 4, 7}, middle{4, 4, 7}, right{8, 4, 7};
    page.Heading(left.Next(), "Sky");
    page.Spin(left.Next(), value + "Sky", "Clouds", 260);
    page.Spin(left.Next(), value + "Rain_Chance", "Rain chance", 260).Tip("Only under a sky with rain.");
    page.Spin(left.Next(), value + "Rain_Desity", "Rain", 260);
    page.Group(middle, "Air",
               {{value + "Tempature", "Temperature"},
                {value + "Humidity", "Humidity"},
                {value + "Windspeed", "Wind speed"},
                {value + "WindDirecton", "Wind direction"}});
    // The type for the periods has no session in its name, so the three pages use the same one,
    // unlike the two below it.
    page.Group(right, "Time",
               {{"APP_SpinBox_Weather_NodeType", "Periods",
                 "Abstract ones are shares of the session. Explicit ones go by the clock."},
                {value + "Starttime", "Begins"},
                {value + "Duration", "Lasts"}});
    page.Label(Grid(0, 12, 13),
               "Click a period of the session, then change its values to script your own weather.",
               Type::muted);
    page.Primary("Done").GoTo("SELECTCIRCUITPAGE");
}

}  // namespace

void AddWeatherPages(Menus& menus) {
    for (const WeatherPage& session : weatherPages) AddWeatherPage(menus, session);
}
