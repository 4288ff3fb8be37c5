/*
 * Paints the track's textures from formulas and saves them as TGA files. For most pictures Fill
 * asks a function for the colour at each u and v, both from 0 to 1 with v running downwards; Rect,
 * Text and Disc then draw on top, so later calls cover earlier ones. The irregular parts come from
 * Noise and Chance. The groups called by PaintTrackPictures share only the colours and the surface
 * functions at the top, and each saves its own files.
 */
#include "track/pictures.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "foundation/vector.h"
#include "kit/picture.h"

namespace {

const Paint white{0.93f, 0.93f, 0.9f}, black{0.06f, 0.06f, 0.07f}, red{0.78f, 0.1f, 0.08f},
    blue{0.1f, 0.22f, 0.5f};

// --- surfaces ----------------------------------------------------------------------------------------------

// Stones in tar: a few are light, a few are missing.
Paint Asphalt(float u, float v, float light) {
    // Coarse noise makes blotches, grain the fine texture. With both at 0.5 and no special stone
    // the value is 0.96 times the light, so `light` is close to the mean brightness.
    const float coarse = Noise(u * 8, v * 8, 8, 3, 1), grain = Noise(u * 256, v * 256, 256, 1, 2);
    const float stone = Chance(int(u * 1024), int(v * 1024), 3);
    // Stones above 0.93 shine, those below 0.08 are holes, and all others stay as they are.
    const float speck = stone > 0.93f ? 0.35f : stone < 0.08f ? -0.3f : 0;
    const float value = light * (0.86f + 0.2f * coarse + 0.34f * (grain - 0.5f) + speck);
    // Slightly less green and blue than red, for a warm grey.
    return {value, value * 0.99f, value * 0.985f};
}

// Across the road: laid in two strips with a seam between them, and a white line along both edges. The rubber
// is a second picture, laid where the cars go.
Paint Road(float u, float v) {
    // The seam strays at most 0.001 of the width from the middle, so it doesn't look ruled.
    const float wander = 0.5f + 0.002f * (Noise(0.5f, v * 32, 32, 2, 6) - 0.5f);
    const float seam = 1 - Smooth(0.0006f, 0.0022f, std::fabs(u - wander));
    const float streaks = Noise(u * 48, v * 2, 2, 3, 9);  // streaks along the road
    // The two strips differ a little in brightness and change over exactly at the wandering seam.
    Paint paint = Asphalt(u, v, u < wander ? 0.345f : 0.36f);
    paint = paint * ((1 - 0.22f * seam) * (0.93f + 0.14f * streaks));
    // The smaller distance to either edge makes one formula serve both lines. Each is full between
    // 0.016 and 0.028 of the width and fades out on both sides.
    const float line =
        Smooth(0.012f, 0.016f, std::min(u, 1 - u)) * (1 - Smooth(0.028f, 0.032f, std::min(u, 1 - u)));
    // Covers at least three quarters, so the asphalt shows through as wear.
    return Mix(paint, white, line * (0.75f + 0.25f * Noise(u * 64, v * 64, 64, 2, 4)));
}

// The order matters for the road: it is saved plain as ROAD.TGA first, then the grid boxes are
// drawn on the same picture and it is saved again as ROADGRID.TGA.
void PaintRoads(const std::string& folder) {
    Picture road(1024, 1024);
    road.Fill(Road);
    road.Save(folder + "\\ROAD.TGA");

    Picture rubber(128, 64);  // of earlier races: 32 m across the driving line, 240 m along it
    rubber.Fill([](float u, float v) {
        // The distance from the driving line in units of 1.9 m. The darkening is strongest at 0,
        // about a third of that at 1.9 m and practically gone at the picture's edges, which stay
        // white.
        const float aside = (u - 0.5f) * 32 / 1.9f;
        const float light = 1 - 0.36f * std::exp(-aside * aside) * (0.75f + 0.25f * Noise(0.5f, v * 8, 8, 2));
        return Paint{light, light, light};
    });
    rubber.Save(folder + "\\OLDRUBBER.TGA");

    // Two places of the grid, the right one half a row behind.
    const auto box = [&](float left, float top) {
        // An open box: a bar across its front and two short sides, all as fractions of the
        // picture.
        const float right = left + 0.19f, thick = 0.01f, length = 0.1f;
        road.Rect(left, top, right, top + 0.008f, white);
        road.Rect(left, top, left + thick, top + length, white);
        road.Rect(right - thick, top, right, top + length, white);
    };
    // Two rows half a picture apart. The right boxes lie a quarter further down, at 0.30 and 0.80,
    // so the pattern goes on evenly when the picture repeats.
    for (const float row : {0.05f, 0.55f}) box(0.2f, row), box(0.61f, row + 0.25f);
    road.Save(folder + "\\ROADGRID.TGA");

    Picture line(512, 256);  // 4 m of the road, the last metre chequered
    line.Fill([](float u, float v) {
        // Dividing v by 4 shows a quarter of the road's length, which keeps stones and edge lines
        // at the scale of ROAD.TGA. The outer 3 % stay road, so the edge lines run on beside the
        // chequers.
        if (v > 0.2f || std::min(u, 1 - u) < 0.03f) return Road(u, v / 4);
        // 32 columns, and two rows within v up to 0.2; a cell is white where both numbers are even
        // or both odd.
        return int(u * 32) % 2 == int(v * 10) % 2 ? white : black;
    });
    line.Save(folder + "\\ROADLINE.TGA");

    Picture lane(256, 512);
    lane.Fill([](float u, float v) {
        const float edge = std::min(u, 1 - u);
        // A white line a little inside each edge, made like those of the road.
        const float stripe = Smooth(0.03f, 0.036f, edge) * (1 - Smooth(0.055f, 0.06f, edge));
        return Mix(Asphalt(u, v, 0.44f), white, stripe * 0.9f);
    });
    lane.Save(folder + "\\PITROAD.TGA");

    Picture slabs(512, 512);
    slabs.Fill([](float u, float v) {
        // Full on a joint at 0, 0.5 and 1, which makes two slabs each way. Halving the difference
        // brings it back to picture units, so the widths are fractions of the picture. The joints
        // at 0 and 1 meet when the picture repeats.
        const auto joint = [](float t) {
            return 1 - Smooth(0.004f, 0.012f, std::fabs(t * 2 - std::round(t * 2)) / 2);
        };
        const float value = 0.56f + 0.12f * (Noise(u * 6, v * 6, 6, 5, 11) - 0.5f) +
                            0.08f * (Noise(u * 100, v * 100, 100, 1, 12) - 0.5f);
        // The larger of the two joints counts, so a crossing gets no darker than a single joint.
        return Paint{value, value * 0.98f, value * 0.94f} * (1 - 0.3f * std::max(joint(u), joint(v)));
    });
    slabs.Save(folder + "\\APRON.TGA");

    Picture kerb(64, 256);
    kerb.Fill([](float u, float v) {
        // One red and one white half, so repeating the picture gives the usual alternation.
        const Paint paint = v < 0.5f ? red : white;
        // Dirt gathers towards u = 0, where the kerb loses up to a quarter of its light.
        return paint * (0.86f + 0.14f * Noise(u * 8, v * 32, 8, 3, 5)) *
               (1 - 0.25f * (1 - Smooth(0, 0.12f, u)));
    });
    kerb.Save(folder + "\\KERB.TGA");

    Picture grass(512, 512);
    grass.Fill([](float u, float v) {
        // Soft blades plus a random value for each pixel; the noise alone would look blurred.
        const float blades =
            0.6f * Noise(u * 170, v * 90, 90, 2, 21) + 0.4f * Chance(int(u * 512), int(v * 512), 23);
        const float patches = Noise(u * 6, v * 6, 6, 4, 22);
        const Paint dark{0.20f, 0.29f, 0.10f}, light{0.47f, 0.56f, 0.24f}, dry{0.56f, 0.54f, 0.30f};
        // Dry patches start only where the slow noise passes 0.5, and cover the green by 40 % at
        // most.
        return Mix(Mix(dark, light, blades), dry, 0.4f * Smooth(0.5f, 0.85f, patches));
    });
    grass.Save(folder + "\\GRASS.TGA");
}

// --- rails and boards --------------------------------------------------------------------------------------

void PaintRails(const std::string& folder) {
    Picture rail(256, 64);
    rail.Fill([](float u, float v) {
        // Three waves over the rail's height, for its pressed profile.
        const float wave = 0.5f + 0.5f * std::cos(v * 6.2831853f * 3);
        // The post covers 4 % of the width and replaces the wave with a flat, darker value.
        const bool post = std::fabs(u - 0.5f) < 0.02f;
        const float value =
            (post ? 0.4f : 0.5f + 0.3f * wave) * (0.9f + 0.1f * Noise(u * 32, v * 8, 8, 2, 31));
        return Paint{value * 0.97f, value * 0.99f, value};
    });
    rail.Save(folder + "\\RAIL.TGA");

    Picture wall(256, 128);
    wall.Fill([](float u, float v) {
        // The top 30 % is a band that is half blue and half white; below it the wall is pale and
        // gets darker near the ground.
        const Paint paint = v < 0.3f ? (u < 0.5f ? blue : white) : Paint{0.82f, 0.82f, 0.8f};
        return paint * (0.88f + 0.12f * Noise(u * 16, v * 8, 8, 3, 32)) * (1 - 0.35f * Smooth(0.8f, 1, v));
    });
    wall.Save(folder + "\\PITWALL.TGA");

    Picture tyres(256, 128);
    tyres.Fill([](float u, float v) {
        // Four tyres across and three up: x runs from -0.5 to 0.5 within a tyre, y from 0 to 1.
        const float x = u * 4 - std::floor(u * 4) - 0.5f, y = v * 3 - std::floor(v * 3);
        // The light follows a half circle, 1 at the tyre's middle and 0 at its sides; max keeps
        // rounding from putting a negative number under the root. The shortened pi keeps the sine
        // from going below 0 near y = 1, where it goes under a root further down.
        const float round = std::sqrt(std::max(0.0f, 1 - 4 * x * x)), groove = std::sin(y * 3.14159f);
        const bool painted = int(u * 4) % 2 == 0;
        return (painted ? red : white) * ((0.35f + 0.65f * round) * (0.45f + 0.55f * std::sqrt(groove)));
    });
    tyres.Save(folder + "\\TYRES.TGA");

    struct Sign {
        const char* text;
        Paint ground, letters;
    };
    const Sign signs[] = {
        {"LARKFIELD", {0.08f, 0.3f, 0.16f}, white},      {"KELVANE", blue, white},
        {"MILL TYRES", {0.93f, 0.75f, 0.1f}, black},     {"WREN CARS", red, white},
        {"ORCHARD CIDER", white, {0.08f, 0.35f, 0.15f}}, {"FORGEYARD", black, {0.95f, 0.5f, 0.1f}},
        {"LARKSIDE INN", {0.85f, 0.85f, 0.82f}, blue},   {"ROOK OIL", {0.1f, 0.45f, 0.6f}, white}};
    Picture boards(1024, 1024);
    // The rows share the picture equally. Another sign makes all rows lower, and whatever shows a
    // single row has to follow.
    const float height = 1.0f / float(std::size(signs));
    for (size_t i = 0; i < std::size(signs); ++i) {
        const float top = height * float(i);
        boards.Rect(0, top, 1, top + height, signs[i].ground);
        // Thin rules in the letters' colour along the top and bottom of each row, drawn after the
        // ground so that it doesn't cover them.
        boards.Rect(0, top, 1, top + 0.006f, signs[i].letters);
        boards.Rect(0, top + height - 0.006f, 1, top + height, signs[i].letters);
        boards.Text(signs[i].text, 0.5f, top + height / 2, height * 0.5f, signs[i].letters);
    }
    boards.Save(folder + "\\BOARDS.TGA");

    Picture numbers(128, 512);  // of metres before a bend, and the boards' grey back
    numbers.Fill([](float u, float v) {
        // Four rows; `edge` is the distance to the nearest side of the current one.
        const float row = v * 4 - std::floor(v * 4), edge = std::min({u, 1 - u, row, 1 - row});
        // The last row is the back: grey, with a darker rim and a darker upright in the middle.
        if (v > 0.75f)
            return Paint{0.5f, 0.51f, 0.52f} * (edge < 0.05f || std::fabs(u - 0.5f) < 0.02f ? 0.75f : 1);
        return edge < 0.04f ? black : white;
    });
    // The text is centred at 0.125, 0.375 and 0.625, so the fourth row stays empty.
    for (int i = 0; const char* const distance : {"150", "100", "50"})
        numbers.Text(distance, 0.5f, 0.125f + 0.25f * float(i++), 0.07f, black);
    numbers.Save(folder + "\\NUMBERS.TGA");
}

// --- buildings ---------------------------------------------------------------------------------------------

// The back of an open garage, 8 m wide and 3.8 m high: a bench, a rack of tyres and tools on the wall. Its
// left edge is plain, for the walls at the sides.
void PaintBay(const std::string& folder) {
    constexpr float width = 8, height = 3.8f;
    Picture bay(1024, 512);
    bay.Fill([](float u, float v) {
        // Height above the floor in m: v = 1 is the floor, v = 0 the top at 3.8. The bands below
        // are tested from the floor up.
        const float up = height * (1 - v);
        const Paint paint = up < 0.12f  ? Paint{0.2f, 0.2f, 0.21f}
                            : up < 1.1f ? Paint{0.42f, 0.48f, 0.56f}
                            : up < 1.2f ? red
                                        : Paint{0.86f, 0.86f, 0.83f};
        return paint * (0.94f + 0.06f * Noise(u * 16, v * 8, 8, 3, 43));
    });
    // Takes metres from the left edge and from the floor, and turns them into fractions with v
    // downwards, which is why `high` gives the upper edge: 1.9 m becomes 0.5.
    const auto box = [&](float left, float low, float right, float high, const Paint& paint) {
        bay.Rect(left / width, 1 - high / height, right / width, 1 - low / height, paint);
    };
    const Paint steel{0.55f, 0.57f, 0.6f}, dark{0.13f, 0.13f, 0.15f}, wood{0.62f, 0.47f, 0.3f};

    // Drawers under a bench, and the board above it with a tool on each hook.
    box(0.9f, 0, 3.9f, 0.92f, dark);
    // Four by four drawers. The last column starts at 3.17 and ends at 3.85, just inside the
    // bench's 3.9. Each gets a light strip as its handle.
    for (int column = 0; column < 4; ++column)
        for (int row = 0; row < 4; ++row) {
            const float left = 0.95f + 0.74f * float(column), low = 0.08f + 0.2f * float(row);
            box(left, low, left + 0.68f, low + 0.17f, column == 3 ? steel : red * 0.9f);
            box(left + 0.2f, low + 0.11f, left + 0.48f, low + 0.13f, white);
        }
    box(0.8f, 0.92f, 4, 1, wood);
    box(1, 1.35f, 3.8f, 2.35f, Paint{0.3f, 0.34f, 0.4f});
    // All tools hang from 2.22 m and are 0.3 to 0.75 long, so the lowest ends at 1.47, above the
    // board's lower edge at 1.35. The last one starts at 3.52, inside the board's 3.8.
    for (int tool = 0; tool < 13; ++tool) {
        const float left = 1.12f + 0.2f * float(tool), length = 0.3f + 0.45f * Chance(tool, 1, 44);
        const Paint paint = tool % 4 == 1 ? red : tool % 4 == 3 ? Paint{0.9f, 0.7f, 0.1f} : steel * 1.2f;
        box(left, 2.22f - length, left + 0.045f, 2.22f, paint);
        box(left - 0.03f, 2.12f, left + 0.075f, 2.22f, steel * 1.3f);
    }
    // Tyres that stand on shelves.
    for (const float low : {0.15f, 0.95f, 1.75f}) {
        // Nine tyres end at 7.13, inside the shelf's 7.3. A light and a dark strip make each look
        // round.
        for (int tyre = 0; tyre < 9; ++tyre) {
            const float left = 4.72f + 0.27f * float(tyre);
            box(left, low, left + 0.25f, low + 0.62f, dark);
            box(left + 0.03f, low, left + 0.05f, low + 0.62f, dark * 2.2f);
            box(left + 0.2f, low, left + 0.22f, low + 0.62f, dark * 0.5f);
        }
        // The shelf is drawn right under the tyres' lower edge, so they stand on it.
        box(4.6f, low - 0.06f, 7.3f, low, steel);
    }
    // The two uprights come last and so lie in front of the shelves' ends.
    for (const float left : {4.6f, 7.24f}) box(left, 0, left + 0.06f, 2.5f, steel);
    bay.Text("MILL TYRES", 5.95f / width, 1 - 2.85f / height, 0.26f / height, blue);
    bay.Text("NO SMOKING", 2.4f / width, 1 - 2.85f / height, 0.2f / height, red);
    bay.Save(folder + "\\BAY.TGA");
}

void PaintBuildings(const std::string& folder) {
    Picture garage(512, 256);  // a bay of 8 m
    garage.Fill([](float u, float v) {
        // Both sides and the top are frame; the rest is the door with its 22 slats.
        const bool frame = u < 0.06f || u > 0.94f || v < 0.2f;
        const float slat = 0.9f + 0.1f * std::cos(v * 6.2831853f * 22);
        const Paint paint = frame ? Paint{0.84f, 0.84f, 0.8f} : Paint{0.28f, 0.36f, 0.46f} * slat;
        return paint * (0.93f + 0.07f * Noise(u * 16, v * 8, 8, 3, 41)) * (1 - 0.3f * Smooth(0.9f, 1, v));
    });
    garage.Rect(0, 0.17f, 1, 0.2f, red);
    garage.Save(folder + "\\GARAGES.TGA");

    Picture windows(256, 128);
    windows.Fill([](float u, float v) {
        // Four panes across. The outer 5 % of each is frame, so two neighbours form one bar.
        const float cell = u * 4 - std::floor(u * 4);
        if (cell < 0.05f || cell > 0.95f || v < 0.06f || v > 0.94f) return Paint{0.7f, 0.72f, 0.72f};
        // The glass goes from sky blue at the top to dark below; the part from `cell` tilts the
        // gradient, like a reflection.
        return Mix({0.42f, 0.55f, 0.68f}, {0.12f, 0.17f, 0.22f}, Smooth(0, 0.9f, v + 0.25f * cell));
    });
    windows.Save(folder + "\\WINDOWS.TGA");

    Picture metal(256, 256);
    metal.Fill([](float u, float v) {
        // Twelve whole ribs, so the pattern joins up when the picture repeats.
        const float rib = 0.92f + 0.08f * std::cos(u * 6.2831853f * 12);
        const float value = 0.72f * rib * (0.92f + 0.12f * Noise(u * 8, v * 8, 8, 4, 42));
        return Paint{value * 0.96f, value, value * 1.02f};
    });
    metal.Save(folder + "\\METAL.TGA");

    PaintBay(folder);
}

// --- people ------------------------------------------------------------------------------------------------

// Somebody who sits on the grandstand. His colours are asked for in metres: x from his middle, y above his
// seat. Beside him there are none.
struct Spectator {
    Paint coat, trousers, skin, hair;
    float height, lean, wide;
    bool waves;

    // Everything about a person follows from seat and row alone. PaintCrowd makes him anew for
    // each pixel and relies on getting the same one.
    explicit Spectator(int seat, int row) {
        constexpr Paint clothes[] = {{0.72f, 0.12f, 0.1f},  {0.86f, 0.86f, 0.83f}, {0.13f, 0.22f, 0.45f},
                                     {0.85f, 0.68f, 0.2f},  {0.16f, 0.36f, 0.2f},  {0.45f, 0.46f, 0.5f},
                                     {0.12f, 0.12f, 0.14f}, {0.78f, 0.42f, 0.16f}, {0.45f, 0.62f, 0.78f}};
        // Each n is a separate draw, so coat, height and the rest don't depend on each other.
        const auto chance = [&](int n) { return Chance(seat, row, 50 + n); };
        // 8.99 keeps the index at 8 or below even for a chance of 1, as there are nine colours. If
        // the table changes, this factor and the one for the caps must follow.
        coat = clothes[int(chance(0) * 8.99f)] * (0.8f + 0.25f * chance(1));
        trousers = Mix({0.14f, 0.17f, 0.26f}, {0.42f, 0.38f, 0.32f}, chance(2));
        skin = Mix({0.85f, 0.65f, 0.53f}, {0.4f, 0.26f, 0.2f}, Smooth(0.55f, 0.8f, chance(3)));
        hair = chance(4) < 0.35f ? clothes[int(chance(5) * 8.99f)]  // a cap
                                 : Mix({0.1f, 0.08f, 0.07f}, {0.5f, 0.38f, 0.22f}, chance(5));
        height = 0.8f + 0.12f * chance(6);
        lean = 0.08f * (chance(7) - 0.5f);
        wide = 0.9f + 0.2f * chance(8);
        waves = chance(9) < 0.12f;
    }

    // Tests the parts from front to back: head, neck, raised arm, body. The first that covers the
    // point gives the colour; nothing means that whatever is behind him shows.
    std::optional<Paint> At(float x, float y) const {
        const float headX = x - lean, headY = y - height;
        // Below 1 inside an ellipse with half axes of 8.5 and 11.5 cm around the leaning head.
        const float head = std::hypot(headX / 0.085f, headY / 0.115f);
        if (head < 1) return (headY > 0.03f ? hair : skin) * (1.02f - 0.35f * std::fabs(headX) / 0.085f);
        const float shoulder = height - 0.17f;
        // The neck, darker because the head shades it. It goes 2 cm into the shoulders so that no
        // gap shows.
        if (std::fabs(headX) < 0.045f && headY < 0 && y > shoulder - 0.02f) return skin * 0.65f;
        // The raised arm is a band 8 cm wide that leans outwards by a quarter of its height. From
        // 28 cm above the shoulder it has the colour of skin.
        if (waves && x > 0.12f && std::fabs(x - 0.2f - 0.25f * (y - shoulder)) < 0.04f && y > shoulder - 0.1f)
            return y > shoulder + 0.28f ? skin : coat * 0.95f;
        // Round shoulders, with a dark fold where the arms hang.
        const float drop = std::max(std::fabs(x) / wide - 0.1f, 0.0f), half = 0.225f * wide;
        // The shoulders fall as a parabola: at the outer edge `drop` is 0.125, which puts the
        // outline 12.5 cm below the neck.
        if (std::fabs(x) > half || y > shoulder - 8 * drop * drop) return std::nullopt;
        const float side = std::fabs(x) / half, fold = std::fabs(side - 0.68f) < 0.05f ? 0.6f : 1;
        const float light = fold * (1.05f - 0.4f * side * side) * (0.72f + 0.4f * y / shoulder);
        // The lowest 20 cm are the lap, with a dark line between the legs.
        if (y < 0.2f) return trousers * (light * (std::fabs(x) < 0.02f ? 0.5f : 1.1f));
        return coat * light;
    }
};

// Four rows of people, 12.2 m long and 1.05 m high each.
void PaintCrowd(const std::string& folder) {
    constexpr int rows = 4, seats = 24;
    constexpr float length = 12.2f, high = 1.05f, seatWidth = length / seats;
    Picture crowd(2048, 512);
    crowd.Fill([](float u, float v) {
        // The row, and the seat that the point lies in. Each seat is 12.2 / 24, about 0.51 m wide.
        const int row = int(v * rows), middle = int(u * seats);
        const float y = high * (1 - (v * rows - float(row)));
        // A raised arm can reach into the next seat, so both neighbours are tried as well. The
        // seat's own person comes first and hides them.
        for (const int seat : {middle, middle - 1, middle + 1}) {
            // Wraps only the person's identity: beyond the left edge sits person 23, while his
            // place still uses the seat number -1. So an arm cut off at one edge goes on at the
            // other when the picture repeats.
            const int person = (seat + seats) % seats;
            // Leaves about one seat in twelve empty.
            if (Chance(person, row, 49) < 0.08f) continue;
            const Spectator spectator(person, row);
            if (const auto paint = spectator.At(length * u - seatWidth * (float(seat) + 0.5f), y))
                return *paint;
        }
        // Reached only where no person covers the point: the back of a seat, or the step between
        // two.
        const bool isSeat = std::fabs(u * seats - float(middle) - 0.5f) < 0.44f && y < 0.42f;
        return (isSeat ? Paint{0.3f, 0.38f, 0.52f} : Paint{0.4f, 0.4f, 0.42f}) * (0.7f + 0.3f * y);
    });
    crowd.Save(folder + "\\CROWD.TGA");
}

// --- trees and hills ---------------------------------------------------------------------------------------

struct Crown {
    Paint leaf;
    float width, height;  // in heights of the picture
    float foot;           // its lower edge, from the top
    bool pointed;
};

// A crown is a heap of boughs, each a ball of leaves that is lit from the upper left.
void PaintCrown(Picture& picture, float x, const Crown& crown, int seed) {
    constexpr int boughs = 26, leaves = 150;
    // Crowns are measured in heights of the picture, but x in widths. On 2048 by 512 this is 0.25,
    // so a width of 0.86 takes 0.215 of the picture and fits its quarter.
    const float aspect = float(picture.Height()) / float(picture.Width());
    for (int bough = 0; bough < boughs; ++bough) {
        const auto chance = [&](int n) { return Chance(bough, n, seed); };
        const float along = float(bough) / boughs;  // from the back to the front, and downwards
        // Boughs are painted from the back to the front and mostly from the top down, so lower
        // ones overlap higher ones. `up` is 1 at the crown's top; chance breaks the order a little
        // in round crowns.
        const float up = crown.pointed ? 1 - along : 0.95f - 0.8f * (0.65f * along + 0.35f * chance(1));
        // How far the crown spreads at this height: a cone for pointed ones, a circle for the
        // others, with 1 at half the height and 0.44 at 0.95.
        const float reach =
            crown.pointed ? 1 - up : std::sqrt(std::max(0.0f, 1 - std::pow(2 * up - 1, 2.0f)));
        const float size = crown.pointed ? 0.10f + 0.22f * (1 - up) : 0.20f + 0.12f * chance(2);
        const float side = (chance(3) * 2 - 1) * reach * (crown.pointed ? 0.55f : 0.72f);
        const float middle = crown.foot - crown.height * (0.08f + 0.84f * up);
        // Later and higher boughs are brighter, which gives the crown depth.
        const float depth = 0.62f + 0.38f * along + 0.25f * (up - 0.5f);
        for (int leaf = 0; leaf < leaves; ++leaf) {
            // Numbering the leaves through all boughs gives each its own draws; without it each
            // bough would have the same pattern.
            const auto pick = [&](int n) { return Chance(leaf + leaves * bough, n, seed + 7); };
            // The root spreads the leaves evenly over the disc; without it they would crowd in the
            // middle.
            const float angle = 6.2831853f * pick(1), r = std::sqrt(pick(2));
            const float dx = std::cos(angle) * r, dy = std::sin(angle) * r;
            // dy is negative upwards and dx to the left, so subtracting both brightens the upper
            // left.
            const float light = depth * (0.72f - 0.34f * dy - 0.20f * dx + 0.30f * (pick(3) - 0.5f));
            picture.Disc(x + aspect * crown.width / 2 * (side + dx * size * 1.5f),
                         middle + crown.height / 2 * dy * size * 1.3f, 0.006f + 0.008f * pick(4),
                         crown.leaf * light);
        }
    }
}

void PaintTrees(const std::string& folder) {
    // What is transparent has the leaves' colour too, so that no dark edge shows.
    Picture trees(2048, 512);
    // Alpha 0 throughout; only the trunks and leaves drawn later become visible.
    trees.Fill([](float, float) { return Paint{0.2f, 0.28f, 0.12f, 0}; });
    const Crown crowns[] = {{{0.40f, 0.52f, 0.22f}, 0.86f, 0.80f, 0.84f, false},
                            {{0.50f, 0.56f, 0.26f}, 0.70f, 0.84f, 0.88f, false},
                            {{0.24f, 0.38f, 0.23f}, 0.52f, 0.95f, 0.97f, true},
                            {{0.44f, 0.49f, 0.20f}, 0.92f, 0.72f, 0.80f, false}};
    for (int i = 0; i < 4; ++i) {
        const float x = 0.125f + 0.25f * float(i);
        // The trunk reaches 0.2 up into the crown and is painted first, so the leaves cover its
        // end. The second, lighter strip is its lit side.
        trees.Rect(x - 0.005f, crowns[i].foot - 0.2f, x + 0.005f, 1, {0.30f, 0.24f, 0.18f});
        trees.Rect(x - 0.005f, crowns[i].foot - 0.2f, x - 0.001f, 1, {0.40f, 0.33f, 0.25f});
        PaintCrown(trees, x, crowns[i], 100 * i);
    }
    trees.Save(folder + "\\TREES.TGA");

    Picture forest(1024, 256);
    forest.Fill([](float u, float v) {
        // Depends on u only, which makes it the height of a skyline, between 0.12 and 0.46 from
        // the top. Above it alpha is 0, and the colour is still that of the leaves.
        const float edge = 0.12f + 0.34f * Noise(u * 24, 0.5f, 24, 4, 71);
        const float clumps = Noise(u * 40, v * 10, 40, 4, 72);
        return Paint{0.19f + 0.28f * clumps, 0.27f + 0.3f * clumps, 0.12f + 0.14f * clumps,
                     v > edge ? 1.0f : 0.0f};
    });
    forest.Save(folder + "\\FOREST.TGA");

    Picture hedge(1024, 128);
    hedge.Fill([](float u, float v) {
        const float edge = 0.1f + 0.4f * Noise(u * 20, 0.5f, 20, 4, 73);
        // The factor falls with v, so the hedge gets darker towards the ground.
        const float leaves = Noise(u * 120, v * 15, 120, 3, 74) * (1.15f - 0.6f * v);
        return Paint{0.11f + 0.24f * leaves, 0.17f + 0.27f * leaves, 0.06f + 0.12f * leaves,
                     v > edge ? 1.0f : 0.0f};
    });
    hedge.Save(folder + "\\HEDGE.TGA");

    // Far country: fields below, woods higher up.
    Picture hills(1024, 256);
    hills.Fill([](float u, float v) {
        // The added part raises the value towards the top, so woods take over higher up.
        const float wood = Noise(u * 20, v * 6, 20, 5, 75) + 0.25f * (1 - v);
        const Paint crops[] = {
            {0.47f, 0.55f, 0.27f}, {0.62f, 0.60f, 0.34f}, {0.38f, 0.49f, 0.24f}, {0.53f, 0.58f, 0.30f}};
        // Bends the borders of the fields; without it they would be a plain grid of 28 by 7.
        const float shift = Noise(u * 24, v * 8, 24, 2, 76);
        // Each cell of the bent grid draws one crop; 3.99 keeps the index at 3 or below.
        const Paint field = crops[int(Chance(int(u * 28 + shift), int(v * 7 + shift), 77) * 3.99f)];
        const Paint trees{0.20f, 0.29f, 0.15f};
        return Mix(field, trees, Smooth(0.50f, 0.56f, wood)) *
               (0.85f + 0.3f * Noise(u * 100, v * 25, 100, 2, 78));
    });
    hills.Save(folder + "\\HILLS.TGA");
}

}  // namespace

// The folder must exist already as far as this code goes, for it only adds file names to it. The
// calls can be in any order, as none reads what another has saved.
void PaintTrackPictures(const std::string& folder) {
    PaintRoads(folder);
    PaintRails(folder);
    PaintBuildings(folder);
    PaintCrowd(folder);
    PaintTrees(folder);
}
