/*
 * Paints the car's textures by formula and writes them to its folder, with the colours drawn from
 * one table of teams. Most painters fill a picture from u and v, which run from 0 to 1, and then
 * lay discs and words over it, so the order of calls decides what stays visible. PaintCarPictures
 * runs them all: liveries, skins, cockpit, the parts with their blurred wheels, and the mirror.
 * Other code reads the same table through GetTeams, which keeps its names and numbers in step with
 * the files written here.
 */
#include "car/pictures.h"

#include <cmath>
#include <stdexcept>

#include "foundation/bytestream.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/units.h"
#include "kit/cards.h"

namespace {

constexpr Paint white{0.94f, 0.94f, 0.92f}, black{0.05f, 0.05f, 0.06f};

// The first entry is the works team, which the code picks by its place. Each team races under its
// number and the next one, and files are named by number alone, so first numbers must lie at least
// two apart. Number 0 is taken by the safety car.
constexpr Team teams[] = {
    {"WREN", "Larkfield Works", {0.07f, 0.17f, 0.4f}, {0.96f, 0.72f, 0.1f}, white, 7},
    {"REDPOLL", "Redpoll Racing", {0.68f, 0.07f, 0.06f}, {0.1f, 0.1f, 0.11f}, white, 71},
    {"SISKIN", "Siskin Motors", {0.05f, 0.33f, 0.17f}, {0.85f, 0.86f, 0.16f}, white, 77},
    {"EGRET", "Team Egret", {0.88f, 0.89f, 0.9f}, {0.1f, 0.5f, 0.78f}, black, 88},
    {"JACKDAW", "Jackdaw Garage", {0.09f, 0.09f, 0.1f}, {0.95f, 0.38f, 0.06f}, white, 95},
    {"LINNET", "Linnet Engineering", {0.45f, 0.1f, 0.4f}, {0.92f, 0.8f, 0.85f}, white, 74},
    {"DUNLIN", "Dunlin Sport", {0.95f, 0.5f, 0.08f}, {0.08f, 0.15f, 0.35f}, black, 81},
    {"TEAL", "Teal Brothers", {0.04f, 0.48f, 0.5f}, {0.94f, 0.92f, 0.8f}, white, 84},
    {"MERLIN", "Merlin Cars", {0.5f, 0.53f, 0.57f}, {0.75f, 0.08f, 0.1f}, black, 91},
    {"PIPIT", "Pipit Racing Club", {0.5f, 0.74f, 0.92f}, {0.36f, 0.22f, 0.12f}, black, 98},
};

// The upper half is the left side from nose to tail, the lower half the right side from tail to nose.
Picture PaintBody(const Team& team, int number, int size) {
    Picture livery(size, size);
    livery.Fill([&](float u, float v) {
        const bool left = v < 0.5f;
        // Brings both sides to the same measures, along from nose to tail and down from the top
        // edge, so that one pattern serves both. For u = 0.9 and v = 0.75, on the right side,
        // along is 0.1 and down is 0.5.
        const float along = left ? u : 1 - u, down = (left ? v : v - 0.5f) * 2;
        if (down > 0.8f) return black * 1.4f;  // the underside
        // The middle line of the band: 0.3 down at the nose, about 0.46 amidships and 0.36 at the
        // tail.
        const float wave = 0.3f + 0.16f * Smooth(0.1f, 0.55f, along) - 0.1f * Smooth(0.6f, 1, along);
        // The first match wins. The band takes all within 0.035 of the line, which leaves the next
        // test a thin edge from 0.035 to 0.05 on either side.
        if (along < 0.07f || std::fabs(down - wave) < 0.035f) return team.band;
        if (std::fabs(down - wave) < 0.05f) return team.lettering;
        if (down < 0.05f && (along < 0.36f || along > 0.62f)) return team.lettering;
        return team.ground;
    });
    // The number on both sides of the nose and of the engine cover, and the name on the side boxes.
    const auto roundel = [&](float u, float v, float radius) {
        livery.Disc(u, v, radius, white);
        // A single digit is drawn larger than a pair, which has to share the disc's width: for a
        // radius of 0.04 the letter size is 0.05 or 0.038.
        livery.Text(std::to_string(number), u, v, radius * (number < 10 ? 1.25f : 0.95f), black, 0.2f);
    };
    // A spot on the left side has its twin on the right at 1 - u and v + 0.5. Move both together,
    // here and for the name below.
    roundel(0.235f, 0.075f, 0.036f), roundel(1 - 0.235f, 0.575f, 0.036f);
    roundel(0.76f, 0.1f, 0.04f), roundel(1 - 0.76f, 0.6f, 0.04f);
    const float letters = std::string_view(team.name).size() > 5 ? 0.032f : 0.045f;
    livery.Text(team.name, 0.58f, 0.27f, letters, team.lettering);
    livery.Text(team.name, 0.42f, 0.77f, letters, team.lettering);
    return livery;
}

// Team mates wear their colours the other way round.
Picture PaintHelmet(const Team& team, bool second) {
    Picture helmet(256, 128);
    helmet.Fill([&](float u, float v) {
        // The visor comes first, as it lies within the white zone between the two stripes and
        // would otherwise be painted over by the last return.
        if (std::fabs(u - 0.5f) < 0.2f && v > 0.38f && v < 0.62f)
            return Paint{0.08f, 0.1f, 0.14f};  // the visor
        if (v < 0.3f || v > 0.75f) return second ? team.band : team.ground;
        if (v < 0.35f || v > 0.7f) return second ? team.ground : team.band;
        return white;
    });
    return helmet;
}

void PaintLivery(const std::string& folder, const Team& team, int number) {
    const std::string name = folder + FormatText("\\WREN_%02d", number);
    // The works' first car gets twice the width and height of the others, the same 1024 as its
    // skins.
    const bool playersCar = number == teams[0].firstNumber;
    PaintBody(team, number, playersCar ? 1024 : 512).Save(name + ".TGA");
    PaintHelmet(team, number != team.firstNumber).Save(name + "HELMET.TGA");
    // One colour throughout, so a few pixels are enough.
    Picture wing(4, 4);
    wing.Fill([&](float, float) { return team.band; });
    wing.Save(name + "WING.TGA");
}

// For the car of wren.veh the menus offer the picture of the same name and those in the folder "wrenSkins". A
// text file beside each picture describes it.
void PaintSkins(const std::string& folder) {
    const auto describe = [](const std::string& stem, const char* description, const char* painter) {
        SaveText(FormatText("Description=\"%s\"\nPainter=\"%s\"\n", description, painter), stem + ".txt");
    };
    const Team& works = teams[0];
    // Car 7 is left out here, since its choices are described in the skin folder below.
    for (const Team& team : teams)
        for (const int number : {team.firstNumber, team.firstNumber + 1})
            if (number != works.firstNumber)
                describe(folder + FormatText("\\WREN_%02d", number), "Team colours", team.fullName);

    const struct {
        const char *file, *description;
        Paint ground, band, lettering;
    } skins[] = {{"WREN_07", "Team colours", works.ground, works.band, works.lettering},
                 {"WREN_GOLD", "Jubilee gold", works.band, works.ground, black},
                 {"WREN_WHITE", "Winter testing", white, works.band, works.ground}};
    const std::string skinFolder = folder + "\\wrenSkins\\";
    MakeDirectoryTree(skinFolder);
    for (const auto& [file, description, ground, band, lettering] : skins) {
        // A passing team with the works' names and number but the skin's colours lets PaintBody
        // serve the skins unchanged.
        const Team painted{works.name, works.fullName, ground, band, lettering, works.firstNumber};
        PaintBody(painted, works.firstNumber, 1024).Save(skinFolder + file + ".TGA");
        describe(skinFolder + file, description, works.fullName);
    }
}

void PaintLiveries(const std::string& folder) {
    for (const Team& team : teams)
        for (const int number : {team.firstNumber, team.firstNumber + 1}) PaintLivery(folder, team, number);
    // The safety car stays out of the table, so that loops over the teams don't meet it. Its first
    // number equals its number, which gives it the helmet of a first driver.
    PaintLivery(folder, {"SAFETY", "Race Control", {1, 0.82f, 0.02f}, {0.9f, 0.1f, 0.05f}, black, 0}, 0);
}

// The middle of the steering wheel, and the switches beside it.
void PaintCockpit(const std::string& start) {
    const Paint plate{0.2f, 0.2f, 0.22f}, metal{0.5f, 0.5f, 0.52f};
    Picture hub(512, 192);
    hub.Fill([&](float, float v) { return plate * (1.25f - 0.5f * v); });
    hub.Text("WREN", 0.5f, 0.3f, 0.2f, teams[0].band);
    const struct {
        const char* label;
        float u;
        Paint paint;
    } buttons[] = {{"N", 0.1f, {0.1f, 0.55f, 0.2f}},
                   {"R", 0.24f, {0.8f, 0.8f, 0.8f}},
                   {"RADIO", 0.76f, {0.1f, 0.3f, 0.75f}},
                   {"PIT", 0.9f, {0.75f, 0.1f, 0.08f}}};
    for (const auto& button : buttons) {
        // The wider metal disc goes down first and remains as a ring around the coloured one.
        hub.Disc(button.u, 0.3f, 0.125f, metal);
        hub.Disc(button.u, 0.3f, 0.1f, button.paint);
        hub.Text(button.label, button.u, 0.56f, 0.075f, white);
    }
    hub.Save(start + "HUB.TGA");

    Picture panel(1024, 192);
    panel.Fill([&](float, float) { return plate * 0.8f; });
    // The first entry spells out std::pair because the list's type is deduced from it; the bare
    // braces after it have none of their own.
    for (const auto& [label, u] : {std::pair("IGN", 0.1f), {"START", 0.2f}, {"RAIN", 0.8f}, {"FIRE", 0.9f}}) {
        panel.Disc(u, 0.6f, 0.12f, metal);
        panel.Disc(u, 0.6f, 0.085f, u > 0.85f ? Paint{0.75f, 0.1f, 0.08f} : black);
        panel.Text(label, u, 0.84f, 0.1f, white);
    }
    panel.Save(start + "PANEL.TGA");
}

// The mirrors' texture, into which the program draws the rear view. Only its size and its name count.
void WriteMirror(const std::string& folder) {
    // The 54 bytes are the 14 of the bitmap's file header and the 40 of its info header. Rows of a
    // bitmap are padded to multiples of four bytes; 1024 * 3 is such a multiple, so no padding is
    // counted. Keep that in mind when changing the width.
    constexpr uint32_t width = 1024, height = 128, headerSize = 54, pixelBytes = width * height * 3;
    ByteWriter file;
    file.Put(uint8_t('B'), uint8_t('M'), headerSize + pixelBytes, uint32_t(0), headerSize);
    file.Put(uint32_t(40), width, height, uint16_t(1), uint16_t(24));
    // The two calls above wrote 14 and 16 bytes, so 24 more complete the header, and the black
    // pixels follow.
    file.PutZeroes(24 + pixelBytes);
    if (!WriteBinaryFile(folder + "\\MIRROR.BMP", file.bytes))
        throw std::runtime_error("cannot write MIRROR.BMP");
}

// Saves the picture, and with it how it looks while it turns fast: there, each pixel is the mean of those
// that `turn` brings to its place.
void SaveWithBlur(Picture& sharp, const std::string& name, void (*turn)(float& u, float& v, float share)) {
    constexpr int samples = 48;
    Picture blurred(sharp.Width(), sharp.Height());
    blurred.Fill([&](float u, float v) {
        // A running mean: sample i enters with weight 1 / (i + 1), so the first one replaces the
        // starting value entirely and all 48 count equally in the end.
        Paint mean;
        for (int i = 0; i < samples; ++i) {
            float x = u, y = v;
            turn(x, y, float(i) / samples);
            // A turned position can leave the picture, as the rim's corners do, and then takes the
            // nearest edge pixel.
            const auto pixel = [](float at, int size) {
                return std::clamp(int(at * float(size)), 0, size - 1);
            };
            mean = Mix(mean, sharp.At(pixel(x, sharp.Width()), pixel(y, sharp.Height())), 1 / float(i + 1));
        }
        return mean;
    });
    sharp.Save(name + "00.TGA");
    blurred.Save(name + "01.TGA");
}

void PaintParts(const std::string& start) {
    Picture carbon(64, 64);
    carbon.Fill([](float u, float v) {
        const bool over = (int(u * 8) + int(v * 8)) % 2 == 0;
        const float value = over ? 0.14f : 0.105f;
        return Paint{value, value, value * 1.06f};
    });
    carbon.Save(start + "CARBON.TGA");

    Picture screen(64, 32);
    screen.Fill([](float, float v) { return Paint{0.25f, 0.3f, 0.36f, v < 0.06f ? 0.5f : 0.25f}; });
    screen.Save(start + "SCREEN.TGA");

    // The car's shade, seen from above with the nose up: darkest under the floor and where the tyres stand.
    Picture shade(64, 128);
    shade.Fill([](float u, float v) {
        // How far a soft-edged box covers this point, from 1 well inside to 0 outside. The signed
        // distance to the box's edge, negative inside, is eased over `soft` to either side of that
        // edge.
        const auto cover = [&](float x, float z, float halfWidth, float halfLength, float soft) {
            const float side = std::fabs((u - 0.5f) * shadeWidth - x) - halfWidth;
            const float end = std::fabs((v - 0.5f) * shadeLength - z) - halfLength;
            const float outside = std::hypot(std::max(side, 0.0f), std::max(end, 0.0f));
            return 1 - Smooth(-soft, soft, outside + std::min(std::max(side, end), 0.0f));
        };
        // The covers multiply, so overlapping shade deepens without turning fully black. Under the
        // middle of the floor 0.4 * 0.55 leaves 0.22 of the light, which gives an opacity of 0.78.
        float light =
            (1 - 0.6f * cover(0, 0.1f, 0.7f, 1.2f, 0.35f)) * (1 - 0.45f * cover(0, 0, 0.85f, 1.8f, 0.4f));
        for (const float x : {-0.76f, 0.76f})
            for (const float z : {-1.3f, 1.25f}) light *= 1 - 0.6f * cover(x, z, 0.1f, 0.12f, 0.14f);
        return Paint{0, 0, 0, 1 - light};
    });
    shade.Save(start + "SHADE.TGA");

    Picture tyre(512, 256);
    tyre.Fill([](float u, float v) {
        const float value = v > 0.34f ? 0.1f + 0.035f * Noise(u * 32, v * 16, 16, 3, 91) : 0.075f;
        return Paint{value, value, value};
    });
    tyre.Text("MILL", 0.5f, 0.12f, 0.11f, {0.85f, 0.8f, 0.3f});
    // Shifts u by up to half a turn round the tyre and wraps it: 0.9 with a share of 0.5 becomes
    // 0.15. The lettering is already on the picture, so it smears too.
    SaveWithBlur(tyre, start + "TYRE",
                 [](float& u, float&, float share) { u = std::fmod(u + share / 2, 1.f); });

    Picture rim(256, 256);
    rim.Fill([](float u, float v) {
        const float x = u * 2 - 1, y = v * 2 - 1, r = std::hypot(x, y), angle = std::atan2(y, x);
        constexpr int spokes = 8;
        // The distance to the middle of the nearest spoke, counted in spoke spacings: 0 on the
        // spoke, 0.5 halfway between two.
        const float turn = std::fabs(std::remainder(angle * spokes / (2 * piF), 1.0f));
        // Multiplying by r turns the angle into a width, so spokes don't fan out towards the edge.
        // At r = 0.5 the limit is 0.133, so metal reaches 0.266 of a spacing to each side.
        const bool metal = r > 0.84f || r < 0.3f || turn * r < 0.14f * (1.15f - 0.4f * r);
        if (r < 0.1f) return Paint{0.7f, 0.12f, 0.1f};
        return metal ? Paint{0.72f, 0.72f, 0.7f} * (0.8f + 0.2f * std::cos(r * 9))
                     : Paint{0.06f, 0.06f, 0.065f};
    });
    SaveWithBlur(rim, start + "RIM", [](float& u, float& v, float share) {
        // The whole sweep is an eighth of a turn, exactly one spacing of the eight spokes, so the
        // blur comes out even all round. Another number of spokes needs another sweep.
        const float radius = std::hypot(u - 0.5f, v - 0.5f),
                    angle = std::atan2(v - 0.5f, u - 0.5f) + share * piF / 4;
        u = 0.5f + radius * std::cos(angle), v = 0.5f + radius * std::sin(angle);
    });

    const auto saveLamp = [&](const char* name, const Paint& dark, const Paint& lit) {
        // The order sets the file numbers: 00 is the dark lamp and 01 the lit one.
        for (int frame = 0; const Paint& paint : {dark, lit}) {
            Picture lamp(4, 4);
            lamp.Fill([&](float, float) { return paint; });
            lamp.Save(start + FormatText("%s%02d.TGA", name, frame++));
        }
    };
    saveLamp("RAINLIGHT", {0.35f, 0.03f, 0.03f}, {1, 0.12f, 0.08f});
    saveLamp("HEADLAMP", {0.10f, 0.11f, 0.12f}, {1, 0.98f, 0.90f});
}

}  // namespace

// The span points at the constant table, so it stays valid for the whole run.
std::span<const Team> GetTeams() { return teams; }

// `name` goes into the cockpit's and parts' file names only; liveries keep their fixed WREN_
// names, which the portraits ask for.
void PaintCarPictures(const std::string& folder, const std::string& name) {
    const std::string start = folder + "\\" + name + "_";
    PaintLiveries(folder);
    PaintSkins(folder);
    PaintCockpit(start);
    PaintParts(start);
    WriteMirror(folder);
    SavePlainPicture(folder);
}
