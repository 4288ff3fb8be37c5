/*
 * Composes the menu pictures from portraits of the car, glowing cards and lettering. The last
 * function drives it all: it saves a badge for each team and has the portrait develop both of its
 * cars, then goes on to the safety car, the prototype, the make and the two series. The liveries
 * it asks for are names such as WREN_07 in the car's folder, so those pictures have to be painted
 * first. One portrait of car 7, developed after the team loop, serves the prototype, the make and
 * both series.
 */
#include "car/cards.h"

#include "car/pictures.h"
#include "car/portrait.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "kit/cards.h"

namespace {

// Draws the car as wide as this share of the card, with its middle at u and v.
void PlaceCar(Picture& picture, Picture& car, float share, float u = 0.5f, float v = 0.5f) {
    // The height follows from the portrait's own proportions, so the car isn't stretched whatever
    // the card's shape. A share of 0.54 around u = 0.72 covers the width from 0.45 to 0.99.
    const float width = share * float(picture.Width()), height = width * Portrait::height / Portrait::width;
    PaintPicture(
        picture, car,
        {u * float(picture.Width()) - width / 2, v * float(picture.Height()) - height / 2, width, height});
}

Picture MakeCarCard(CardSize size, Picture& car, const Paint& glow) {
    Picture picture = MakeCard(size, glow);
    PlaceCar(picture, car, 1);
    return picture;
}

void SaveCarCards(const std::string& stem, Picture& car, const Paint& glow) {
    SaveAs(MakeCarCard(card::medium, car, glow), stem + "SMicon.dds");
    SaveAs(MakeCarCard(card::small, car, glow), stem + "a.tga");
}

// A badge, with two stripes that lean across its right end.
Picture MakeBadge(CardSize size, const Paint& ground, const Paint& band, const Paint& lettering) {
    Picture badge(size.width, size.height);
    // Shades the ground from 1.08 of its brightness at the top to 0.88 at the bottom.
    badge.Fill([&](float, float v) { return ground * (1.08f - 0.2f * v); });
    const float right = float(size.width), bottom = float(size.height);
    // The ends lie 10 pixels beyond the top and bottom edges, so they don't show. Both stripes
    // move 40 pixels to the left on their way down, the thin one 15 pixels to the right of the
    // broad one; change them together to keep them parallel.
    PaintStroke(badge, {{right - 8, -10}, {right - 48, bottom + 10}}, 14, band);
    PaintStroke(badge, {{right + 7, -10}, {right - 33, bottom + 10}}, 5, lettering);
    RoundCorners(badge);
    return badge;
}

void SaveTeamBadge(const std::string& folder, const Team& team) {
    Picture badge = MakeBadge(card::small, team.ground, team.band, team.lettering);
    // Splits the name at its first space into two lines: "Pipit Racing Club" gives PIPIT and
    // RACING CLUB. A full name needs that space, as without it the second substr would start past
    // the end and throw.
    const std::string_view name = team.fullName, first = name.substr(0, name.find(' '));
    PaintWords(badge, UpperCase(first), 12, 36, 20, team.lettering);
    PaintWords(badge, UpperCase(name.substr(first.size() + 1)), 12, 58, 13, team.lettering);
    PaintWords(badge, FormatText("%d  %d", team.firstNumber, team.firstNumber + 1), 12, 84, 13,
               team.lettering);
    SaveAs(badge, folder + team.fullName + "Icon.tga");
}

struct Series {
    const char *file, *title, *motto;
    Paint glow;
};

void SaveSeriesCards(const std::string& folder, const Series& series, Picture& car) {
    const std::string stem = folder + series.file;
    // Positions and letter sizes are shares of the card's height, so one layout serves both banner
    // sizes. Only the car goes by the width.
    const auto makeBanner = [&](CardSize size) {
        Picture banner = MakeCard(size, series.glow);
        const float height = float(size.height);
        PlaceCar(banner, car, 0.54f, 0.72f);
        PaintWords(banner, series.title, 0.16f * height, 0.42f * height, 0.24f * height, colour::white);
        PaintWords(banner, series.motto, 0.17f * height, 0.66f * height, 0.1f * height, colour::gold);
        return banner;
    };
    SaveAs(makeBanner(card::banner), stem + "SMicon.dds");
    SaveAs(makeBanner(card::strip), stem + "a.tga");
    SaveAs(MakeCarCard(card::large, car, series.glow), stem + "icon.dds");

    // Unlike the banners, the words here are placed in pixels, so another size for the map card
    // needs new numbers.
    Picture poster = MakeCard(card::map, series.glow);
    PlaceCar(poster, car, 0.68f, 0.64f, 0.52f);
    PaintWords(poster, series.title, 32, 60, 44, colour::white);
    PaintWords(poster, series.motto, 34, 102, 15, colour::gold);
    SaveAs(poster, stem + ".tga");

    // The logo takes fixed colours instead of the series' glow, so the logos of two series differ
    // in their title alone.
    Picture logo = MakeBadge(card::banner, colour::hover, colour::gold, colour::white);
    PaintWords(logo, series.title, 24, float(logo.Height()) / 2, 38, colour::white);
    SaveAs(logo, stem + "_logo.tga");
}

}  // namespace

void PaintCarCards(const std::string& root, const std::string& carFolder, Portrait& portrait) {
    const std::string folder = carFolder + '\\';
    const Team& works = GetTeams().front();
    for (const Team& team : GetTeams()) {
        SaveTeamBadge(folder, team);
        for (const int number : {team.firstNumber, team.firstNumber + 1}) {
            const std::string livery = FormatText("WREN_%02d", number);
            Picture car = portrait.Develop(carFolder, livery);
            // The works' first car takes the plain stem "wren", the others their livery in small
            // letters: 7 gives wrenSMicon.dds and 8 gives wren_08SMicon.dds.
            SaveCarCards(folder + (number == works.firstNumber ? "wren" : LowerCase(livery)), car,
                         team.ground);
        }
    }
    // Number 0 belongs to no team, so the loop above doesn't reach it. Both portraits are kept in
    // variables because the card functions take the car by non-const reference, which can't bind
    // to a temporary.
    Picture safetyCar = portrait.Develop(carFolder, "WREN_00"), car = portrait.Develop(carFolder, "WREN_07");
    SaveCarCards(folder + "safetycar", safetyCar, colour::gold);
    SaveCarCards(folder + "prototype", car, colour::faint);
    SaveAs(MakeCarCard(card::large, car, works.ground), folder + "icon.dds");

    // The make's pictures, which stand behind or beside its teams.
    Picture make = MakeBadge(card::banner, works.ground, works.band, works.lettering);
    PaintWords(make, "WREN", 24, 44, 38, works.lettering);
    PaintWords(make, "RACING CARS", 26, 76, 13, works.band);
    for (const std::string& file :
         {folder + "WrenTeams.tga", root + "\\Forgeyard\\Vehicles\\VehiclesLogo.tga"})
        SaveAs(make, file);
    SaveAs(MakeCarCard(card::medium, car, works.ground), folder + "WrenMainBK.jpg");

    const std::string mods = root + "\\Forgeyard\\KVN\\";
    MakeDirectoryTree(mods);
    SaveSeriesCards(mods, {"example", "WREN CUP", "TWENTY EQUAL CARS", works.ground}, car);
    SaveSeriesCards(mods, {"workshop", "WORKSHOP", "THE PROTOTYPE, ALONE", colour::faint}, car);
}
