// Writes what the displays are drawn with: the HUD's archive, whose pictures Forgeyard\HUD\Ponscreen.ini
// places, the fonts and icons that go with the menus, and the Wren's instruments.
#include <cmath>
#include <numbers>

#include "foundation/smartfile.h"
#include "hud/hudstate.h"
#include "instruments.h"
#include "kit/fontsheet.h"
#include "kit/generator.h"
#include "kit/packarchive.h"

namespace {

// No channel of `night` can go above 0.125, because `nightWhenDarkened` holds eight times its
// value and the blue there has already reached 1.
constexpr Paint white{1, 1, 1}, black{0.03f, 0.03f, 0.04f}, gold{0.96f, 0.72f, 0.1f},
    red{0.92f, 0.16f, 0.12f}, blue{0.12f, 0.36f, 0.9f}, night{0.04f, 0.065f, 0.125f};
// The program darkens most backdrops to an eighth, which makes `night` of this colour.
constexpr Paint nightWhenDarkened{0.32f, 0.52f, 1};
// The HUD is laid out for 4:3 and stretched with the screen: these letters are right at 16:9.
constexpr float forWideScreen = 0.75f, condensed = 0.88f;

// --- the HUD texture ------------------------------------------------------------------------------

// A panel stands on the screen's lower edge, so only its upper corners are round.
void PaintPanel(Picture& texture, const Area& area, float radius, const Paint& paint) {
    // The box is made longer by the radius, which pushes its lower round corners out below the
    // area. The texture therefore needs that many spare rows under each panel: the stat bar ends
    // at 86 but is painted down to 94, and the next panel starts at 100.
    PaintBox(texture, {area.x, area.y, area.width, area.height + radius}, radius, paint);
}

void PaintRevBar(Picture& texture, const Area& area, bool lit) {
    // Segments 0 to 18 are white, 19 to 22 gold, 23 and 24 red. A bar 500 wide has steps of 20,
    // each a box of 16 with a gap of 4. The unlit bar has the same layout in faint white.
    constexpr int segments = 25, firstGold = 19, firstRed = 23;
    const float step = area.width / segments;
    for (int i = 0; i < segments; ++i)
        PaintBox(texture, {area.x + step * float(i) + 2, area.y + 1, step - 4, area.height - 2}, 2,
                 !lit             ? Paint{1, 1, 1, 0.12f}
                 : i >= firstRed  ? red
                 : i >= firstGold ? gold
                                  : white);
}

// The place in the list fixes the place in the texture, two to a row: TC, with index 5, stands in
// the right column of the third row. Changing the order moves the icons.
void PaintAidIcons(Picture& texture) {
    constexpr const char* names[] = {"IN", "SC", "ST", "AB", "BR", "TC", "OL", "SH", "SP", "CL", "PT", "RV"};
    const Lettering letters(22, condensed);
    const float size = float(texture.Width());
    for (int i = 0; i < int(std::size(names)); ++i) {
        // Places are shares of the texture's size, but the boxes are in pixels. At 1024 the step
        // is 50 pixels, and the last box ends near 1016 across and 1014 down, so there is no room
        // for a third column or a seventh row.
        const float x = (0.902f + 0.049f * float(i % 2)) * size, y = (0.707f + 0.049f * float(i / 2)) * size;
        PaintBox(texture, {x + 4, y + 1, 38, 38}, 8, white);
        letters.PaintCentred(texture, names[i], x + 23, y + 20, black);
    }
}

Picture PaintHudTexture() {
    Picture texture(1024, 1024);
    // The clear ground has the colour `night` too, so that soft or filtered edges blend towards it
    // and not towards black.
    texture.Fill([](float, float) { return Paint{night.r, night.g, night.b, 0}; });
    PaintPanel(texture, {2, 2, 372, 84}, 8, nightWhenDarkened);  // stat bar
    // A faint line on the stat bar, along which the lap advances.
    for (int x = 18; x < 358; ++x) texture.At(x, 70).a = texture.At(x, 71).a = 0.45f;
    // Backdrops of the small and the large MFD.
    PaintPanel(texture, {2, 100, 308, 122}, 8, nightWhenDarkened);
    PaintPanel(texture, {2, 460, 308, 166}, 8, nightWhenDarkened);
    PaintBox(texture, {2, 640, 372, 84}, 8, nightWhenDarkened);                  // messages
    // This backdrop and the two below it are painted in `night` itself, the colour that the others
    // only reach once they are darkened.
    PaintBox(texture, {2, 730, 512, 24}, 6, {night.r, night.g, night.b, 0.8f});  // chat
    PaintPanel(texture, {2, 770, 568, 112}, 10, night);                          // exit menu
    PaintPanel(texture, {400, 2, 556, 168}, 16, night);                          // tachometer
    // The unlit and the lit bar must keep the same width and height, so that their segments match.
    PaintRevBar(texture, {428, 20, 500, 24}, false);
    PaintRevBar(texture, {428, 200, 500, 24}, true);
    PaintBox(texture, {400, 240, 112, 40}, 10, gold);
    // The text's place is the middle of the box above: 400 + 112 / 2 and 240 + 40 / 2. The two
    // have to be moved together.
    Lettering(26, condensed).PaintCentred(texture, "LIMIT", 456, 260, black);
    PaintAidIcons(texture);
    return texture;
}

// The car's parts from above, nose up: a picture for each, in the order in which the program numbers them.
// The last picture is the shape of the fields that show the state of the tyres.
void AddDamagePictures(std::vector<PackedFile>& files) {
    // The index here becomes the number in the file's name, so an entry put in between renumbers
    // all that follow. Left and right parts mirror each other about x = 64: entry 1 pairs with 8,
    // 2 with 7 and 3 with 6.
    const std::vector<Area> parts[] = {{{58, 12, 12, 16}},
                                       {{54, 30, 9, 20}},
                                       {{42, 54, 12, 26}},
                                       {{46, 82, 9, 22}},
                                       {{56, 104, 16, 8}},
                                       {{56, 52, 16, 28}},
                                       {{73, 82, 9, 22}},
                                       {{74, 54, 12, 26}},
                                       {{65, 30, 9, 20}},
                                       {{36, 3, 56, 7}},
                                       {{42, 114, 44, 9}},
                                       {{57, 82, 14, 20}},
                                       {{38, 34, 15, 2}, {75, 34, 15, 2}, {38, 93, 7, 2}, {83, 93, 7, 2}},
                                       {{17, 25, 3, 29},
                                        {107, 25, 3, 29},
                                        {17, 85, 3, 29},
                                        {107, 85, 3, 29},
                                        {22, 25, 15, 19},
                                        {90, 25, 15, 19},
                                        {22, 85, 15, 19},
                                        {90, 85, 15, 19}}};
    for (int number = 0; const std::vector<Area>& part : parts) {
        Picture picture = MakeClearPicture(128, 128);
        // This has to be worked out before `number` is advanced below, where the file gets its
        // name. The entries run from DAMAGE_00 to DAMAGE_13, and only the last is black.
        const bool marks = number == int(std::size(parts)) - 1;
        for (const Area& area : part)
            PaintBox(picture, area, std::min({3.0f, area.width / 2, area.height / 2}), marks ? black : white);
        files.push_back({FormatText("DAMAGE_%.2d.TGA", number++), picture.Encode()});
    }
}

// --- icons ----------------------------------------------------------------------------------------

void PaintChequers(Picture& picture, const Area& area) {
    // Only the black fields are painted, so the ground must be white already. Odd rows start one
    // field further in: three fields in the first row, two in the second. On a sign's face of 55
    // by 40, each is 11 by 10.
    constexpr int across = 5, down = 4;
    const float width = area.width / across, height = area.height / down;
    for (int y = 0; y < down; ++y)
        for (int x = y % 2; x < across; x += 2)
            PaintBox(picture, {area.x + width * float(x), area.y + height * float(y), width, height}, 0,
                     black);
}

Picture MakeIconFont() {
    constexpr struct {
        int character;
        Paint paint;
        const char* text = "";
        Paint ink = black;
    } signs[] = {{HudIcon::yellowFlag, {1, 0.86f, 0.05f}},
                 {HudIcon::blackFlag, black},
                 {HudIcon::blueFlag, blue},
                 {HudIcon::chequeredFlag, white},
                 {HudIcon::pitsClosed, red, "NO PIT", white},
                 {HudIcon::stopGo, black, "STOP", red},
                 {HudIcon::driveThrough, black, "DRIVE", gold},
                 {HudIcon::lowFuel, night, "FUEL", gold},
                 {HudIcon::overheating, night, "HOT", red},
                 {HudIcon::pitting, night, "PIT", white}};
    const Lettering numbers(19, condensed), words(19, 0.72f);
    // The painter returns the room that a character takes: 34 for a disc 32 wide, 28 for a box 23
    // wide, 62 for a sign 59 wide, and 0 for a code that has no picture.
    return MakeFontSheet(64, 48, HudIcon::pitting, [&](Picture& picture, int character, const Area& cell) {
        // The program tints these discs, so they are white and black.
        if (character >= HudIcon::firstPlace && character <= HudIcon::paceCar) {
            constexpr float radius = 16;
            // The codes of the places must follow each other without gaps, since the number shown
            // is the distance from the first, plus 1. The pace car lies in the same range and so
            // is tested first; places past the numbered ones get a blank disc.
            const int place = character - HudIcon::firstPlace + 1;
            const std::string text = character == HudIcon::paceCar      ? "SC"
                                     : place <= HudIcon::numberedPlaces ? std::to_string(place)
                                                                        : "";
            // The smaller white disc covers all but a ring 1.5 pixels wide.
            PaintDisc(picture, cell.x + radius, 27, radius, black);
            PaintDisc(picture, cell.x + radius, 27, radius - 1.5f, white);
            numbers.PaintCentred(picture, text, cell.x + radius, 27, black);
            return int(2 * radius) + 2;
        }
        // The white flag and the progress mark are small, since they also stand side by side as lights and as
        // a bar.
        if (character == HudIcon::whiteFlag || character == HudIcon::progressMark)
            return PaintBox(picture, {cell.x, cell.y, 23, 23}, 4, white), 28;
        for (const auto& [code, paint, text, ink] : signs) {
            if (code != character) continue;
            // The face lies 2 pixels inside a white box of 59 by 44, which is painted first and
            // remains as a rim. Both fit into the cell of 64 by 48.
            const Area face{cell.x + 2, cell.y + 2, 55, 40};
            PaintBox(picture, {cell.x, cell.y, face.width + 4, face.height + 4}, 6, white);
            PaintBox(picture, face, 4, paint);
            if (code == HudIcon::chequeredFlag) PaintChequers(picture, face);
            words.PaintCentred(picture, text, face.x + face.width / 2, face.y + face.height / 2, ink);
            return 62;
        }
        return 0;
    });
}

// The two lines stand 16 pixels above and below the picture's middle, so both words are needed to
// look balanced.
Picture PaintNotice(const char* first, const char* second, const Paint& ink) {
    Picture picture = MakeClearPicture(128, 128);
    PaintBox(picture, {4, 4, 120, 120}, 16, night);
    const Lettering letters(26, 0.8f);
    letters.PaintCentred(picture, first, 64, 48, ink);
    letters.PaintCentred(picture, second, 64, 80, ink);
    return picture;
}

Picture PaintSpinner() {
    constexpr int dots = 10;
    Picture picture = MakeClearPicture(256, 256);
    for (int i = 0; i < dots; ++i) {
        // The dots go clockwise from the top, 36 degrees apart; the cosine is subtracted because y
        // grows downwards. Radii rise from 2 to 5.15, which shows the direction of turning.
        // Neighbours are 14.8 pixels apart, so even the two largest do not touch.
        const float angle = 2 * std::numbers::pi_v<float> * float(i) / dots;
        PaintDisc(picture, 128 + 24 * std::sin(angle), 128 - 24 * std::cos(angle), 2 + 0.35f * float(i),
                  gold);
    }
    return picture;
}

// --- archives -------------------------------------------------------------------------------------

void WriteHudArchive(const std::string& root) {
    std::vector<PackedFile> files = {
        {"HUDTEXTURE.TGA", PaintHudTexture().Encode()},
        {"NEEDLE.TGA", PaintNeedle().Encode()},
        {"KELVANEFTHUD.TGA", MakeTextFont({30, forWideScreen * condensed, 1.5f}).Encode()},
        {"HUDLARGE.TGA", MakeTextFont({68, forWideScreen * condensed, 1.5f}, 127).Encode()},
        // The program stretches messages a quarter more than other texts, so their letters are narrower.
        {"HUDMESSAGE.TGA", MakeTextFont({32, forWideScreen * condensed / 1.25f, 1.5f}).Encode()}};
    // This appends to the same list, so it has to come before the archive is saved.
    AddDamagePictures(files);
    SaveArchive(root + "\\Forgeyard\\HUD\\KVHUD.MAS", files);
}

void WriteInterfaceArchive(const std::string& root) {
    // One plain colour needs no more than a few pixels.
    Picture labelBackdrop(4, 4);
    labelBackdrop.Fill([](float, float) { return night; });
    // The entries' endings decide the encoding: the icon font goes in as TGA, the others through
    // EncodeBmp. The scoreboard's letters leave out the narrowing for wide screens that the menu
    // font has.
    SaveArchive(root + "\\Forgeyard\\Options\\UIDATA\\uifont.mas",
                {{"FTingame01.TGA", MakeIconFont().Encode()},
                 {"FTFU30WH.BMP", EncodeBmp(MakeTextFont({42, forWideScreen * condensed, 2}))},
                 {"SCOREBOARDFONT.BMP", EncodeBmp(MakeTextFont({40, condensed}, 127))},
                 {"VehicleDisplay.bmp", EncodeBmp(labelBackdrop)},
                 {"NetProblem.bmp", EncodeBmp(PaintNotice("NO", "SIGNAL", red))},
                 {"NextTrack.bmp", EncodeBmp(PaintNotice("NEXT", "TRACK", gold))},
                 {"NextSession.bmp", EncodeBmp(PaintNotice("NEXT", "SESSION", gold))},
                 {"ASM.bmp", EncodeBmp(PaintSpinner())}});
}

}  // namespace

// The steps share nothing but `root`, which must come without a backslash at its end, as the
// archives' paths add their own.
void MakeContent(const std::string& root) {
    WriteHudArchive(root);
    WriteInterfaceArchive(root);
    BuildWrenInstruments(root);
    BuildGridMarker(root);
}
