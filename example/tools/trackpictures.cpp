// The pictures of the track Larkfield.
#include <algorithm>
#include <cmath>

#include "picture.h"

namespace {

// Shared by road markings, kerbs, boards and clothes, so a change here shows in many pictures.
const Paint white{0.93f, 0.93f, 0.9f}, black{0.06f, 0.06f, 0.07f}, red{0.78f, 0.1f, 0.08f},
    blue{0.1f, 0.22f, 0.5f};

// --- surfaces ----------------------------------------------------------------------------------------------

Paint Asphalt(float u, float v, float light) {
    // Two noises, a broad one and a fine one, vary the brightness; with both at 0.5 the value is
    // 0.92 of light. Green and blue are a little lower than red, which makes the grey warm.
    const float coarse = Noise(u * 8, v * 8, 8, 4, 1), grain = Noise(u * 128, v * 128, 128, 2, 2);
    const float value = light * (0.82f + 0.2f * coarse + 0.3f * (grain - 0.5f));
    return {value, value * 0.985f, value * 0.97f};
}

// Across the road: the rubber lies where the cars go, and a white line runs along both edges.
Paint Road(float u, float v) {
    Paint paint = Asphalt(u, v, 0.36f);
    // Two soft dark bands centred on u = 0.37 and 0.63. They fall to 37% of their strength 0.1 to
    // either side, so some rubber is left in the middle of the road too.
    const float rubber = std::exp(-std::pow((std::fabs(u - 0.5f) - 0.13f) / 0.1f, 2.0f));
    paint = paint * (1 - 0.22f * rubber * (0.6f + 0.4f * Noise(u * 16, v * 4, 4, 2, 9)));
    // The first Smooth fades the line in from the outside and the second fades it out again, so it
    // is full between 0.016 and 0.028 from each edge and bare asphalt shows outside it.
    const float line =
        Smooth(0.012f, 0.016f, std::min(u, 1 - u)) * (1 - Smooth(0.028f, 0.032f, std::min(u, 1 - u)));
    return Mix(paint, white, line * (0.75f + 0.25f * Noise(u * 64, v * 64, 64, 2, 4)));
}

void PaintRoads(const std::string& folder) {
    // Saved twice: first plain, then again as ROADGRID.TGA with the boxes painted over it. The
    // boxes must therefore come after the first Save, or they would show all round the track.
    Picture road(512, 1024);
    road.Fill(Road);
    road.Save(folder + "\\ROAD.TGA");

    // Two places of the grid, the right one half a row behind.
    const auto box = [&](float left, float top) {
        const float right = left + 0.19f, thick = 0.01f, length = 0.1f;
        // One line across the front and two down the sides; the back stays open.
        road.Rect(left, top, right, top + 0.008f, white);
        road.Rect(left, top, left + thick, top + length, white);
        road.Rect(right - thick, top, right, top + length, white);
    };
    // Rows are half a picture apart, so the spacing carries on where the picture repeats: 0.05,
    // 0.55, then 1.05. The boxes span 0.2 to 0.39 and 0.61 to 0.8, the same distance from both
    // edges.
    for (const float row : {0.05f, 0.55f}) box(0.2f, row), box(0.61f, row + 0.25f);
    road.Save(folder + "\\ROADGRID.TGA");

    Picture line(512, 256);  // 4 m of the road, the last of them chequered
    line.Fill([](float u, float v) {
        // This picture has a quarter of the road's height in pixels, so v / 4 keeps the asphalt at
        // the same scale. The outer 0.03 on each side also stays road, which lets the edge lines
        // run on past the chequers.
        if (v > 0.2f || std::min(u, 1 - u) < 0.03f) return Road(u, v / 4);
        // Columns are 1/32 wide and rows 0.1 high, so two rows fit above 0.2. At u = 0.1 the
        // column is 3: black in row 0, white in row 1.
        return int(u * 32) % 2 == int(v * 10) % 2 ? white : black;
    });
    line.Save(folder + "\\ROADLINE.TGA");

    Picture lane(256, 512);
    lane.Fill([](float u, float v) {
        const float edge = std::min(u, 1 - u);
        const float stripe = Smooth(0.03f, 0.036f, edge) * (1 - Smooth(0.055f, 0.06f, edge));
        return Mix(Asphalt(u, v, 0.44f), white, stripe * 0.9f);
    });
    lane.Save(folder + "\\PITROAD.TGA");

    Picture slabs(512, 512);
    slabs.Fill([](float u, float v) {
        const auto joint = [](float t) {
            // Distance from t to the nearest multiple of 0.5, which gives two slabs each way. A
            // joint at the picture's edge is half at 0 and half at 1, and becomes whole when
            // pictures lie side by side.
            return 1 - Smooth(0.004f, 0.012f, std::fabs(t * 2 - std::round(t * 2)) / 2);
        };
        const float value = 0.56f + 0.12f * (Noise(u * 6, v * 6, 6, 5, 11) - 0.5f) +
                            0.08f * (Noise(u * 100, v * 100, 100, 1, 12) - 0.5f);
        // The larger of the two joints counts, not their sum, so crossings are no darker than the
        // joints themselves.
        return Paint{value, value * 0.98f, value * 0.94f} * (1 - 0.3f * std::max(joint(u), joint(v)));
    });
    slabs.Save(folder + "\\APRON.TGA");

    Picture kerb(64, 256);
    kerb.Fill([](float u, float v) {
        // One red and one white block make up the picture, so each repeat along v adds one pair.
        // The side at u = 0 is darkened by up to a quarter, fading out at 0.12.
        const Paint paint = v < 0.5f ? red : white;
        return paint * (0.86f + 0.14f * Noise(u * 8, v * 32, 8, 3, 5)) *
               (1 - 0.25f * (1 - Smooth(0, 0.12f, u)));
    });
    kerb.Save(folder + "\\KERB.TGA");

    Picture grass(512, 512);
    grass.Fill([](float u, float v) {
        const float blades = Noise(u * 90, v * 90, 90, 3, 21), patches = Noise(u * 6, v * 6, 6, 4, 22);
        const Paint dark{0.15f, 0.26f, 0.07f}, light{0.36f, 0.48f, 0.16f}, dry{0.46f, 0.46f, 0.22f};
        // Dry grass is mixed in last and only by 35% at most, so the blades still show through the
        // patches.
        return Mix(Mix(dark, light, blades), dry, 0.35f * Smooth(0.5f, 0.85f, patches));
    });
    grass.Save(folder + "\\GRASS.TGA");
}

// --- rails and boards --------------------------------------------------------------------------------------

void PaintRails(const std::string& folder) {
    Picture rail(256, 64);
    rail.Fill([](float u, float v) {
        // Three whole waves from top to bottom, with crests at v = 0, 1/3, 2/3 and 1. Before the
        // noise, a crest has brightness 0.8 and a trough 0.2; the post in the middle is an even
        // 0.4.
        const float wave = 0.5f + 0.5f * std::cos(v * 6.2831853f * 3);
        const bool post = std::fabs(u - 0.5f) < 0.02f;
        const float value =
            (post ? 0.4f : 0.5f + 0.3f * wave) * (0.9f + 0.1f * Noise(u * 32, v * 8, 8, 2, 31));
        return Paint{value * 0.97f, value * 0.99f, value};
    });
    rail.Save(folder + "\\RAIL.TGA");

    Picture wall(256, 128);
    wall.Fill([](float u, float v) {
        // The upper 30% is a band, half blue and half white; the rest is plain and darkens towards
        // the ground from v = 0.8 on.
        const Paint paint = v < 0.3f ? (u < 0.5f ? blue : white) : Paint{0.82f, 0.82f, 0.8f};
        return paint * (0.88f + 0.12f * Noise(u * 16, v * 8, 8, 3, 32)) * (1 - 0.35f * Smooth(0.8f, 1, v));
    });
    wall.Save(folder + "\\PITWALL.TGA");

    Picture tyres(256, 128);
    tyres.Fill([](float u, float v) {
        // Four stacks of three tyres: x runs from -0.5 to 0.5 across a stack, y from 0 to 1 down
        // one tyre.
        const float x = u * 4 - std::floor(u * 4) - 0.5f, y = v * 3 - std::floor(v * 3);
        // Shades each stack like a cylinder, bright in the middle and dark at the sides, while the
        // sine darkens the joints between tyres. The max keeps rounding from putting a negative
        // number under the root; y below 1 does the same for the sine.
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
    // The strips share the height equally, 0.125 each for eight signs, in the order of the list.
    // Adding a sign makes all strips lower and moves those after the first, so whatever picks a
    // board by its place in the picture must follow.
    const float height = 1.0f / float(std::size(signs));
    for (size_t i = 0; i < std::size(signs); ++i) {
        const float top = height * float(i);
        boards.Rect(0, top, 1, top + height, signs[i].ground);
        boards.Rect(0, top, 1, top + 0.006f, signs[i].letters);
        boards.Rect(0, top + height - 0.006f, 1, top + height, signs[i].letters);
        boards.Text(signs[i].text, 0.5f, top + height / 2, height * 0.5f, signs[i].letters);
    }
    boards.Save(folder + "\\BOARDS.TGA");

    Picture numbers(128, 512);
    numbers.Fill([](float, float) { return white; });
    const char* const distances[] = {"150", "100", "50", ""};
    // Four equal fields from top to bottom, with centres at 0.125, 0.375, 0.625 and 0.875.
    for (int i = 0; i < 4; ++i) numbers.Text(distances[i], 0.5f, 0.125f + 0.25f * float(i), 0.075f, black);
    numbers.Save(folder + "\\NUMBERS.TGA");
}

// --- buildings ---------------------------------------------------------------------------------------------

void PaintBuildings(const std::string& folder) {
    Picture garage(512, 256);  // a bay of 8 m
    garage.Fill([](float u, float v) {
        // On a bay of 8 m the posts are 0.48 m wide each, which leaves 7.04 m for the door.
        const bool frame = u < 0.06f || u > 0.94f || v < 0.2f;
        const float slat = 0.9f + 0.1f * std::cos(v * 6.2831853f * 22);
        const Paint paint = frame ? Paint{0.84f, 0.84f, 0.8f} : Paint{0.28f, 0.36f, 0.46f} * slat;
        return paint * (0.93f + 0.07f * Noise(u * 16, v * 8, 8, 3, 41)) * (1 - 0.3f * Smooth(0.9f, 1, v));
    });
    // Painted after Fill, which would cover it; it takes the lowest part of the beam, right above
    // the door.
    garage.Rect(0, 0.17f, 1, 0.2f, red);
    garage.Save(folder + "\\GARAGES.TGA");

    Picture windows(256, 128);
    windows.Fill([](float u, float v) {
        const float cell = u * 4 - std::floor(u * 4);
        if (cell < 0.05f || cell > 0.95f || v < 0.06f || v > 0.94f) return Paint{0.7f, 0.72f, 0.72f};
        // Adding a part of cell slants the shading, so each pane darkens towards its lower right
        // like a reflection.
        return Mix({0.42f, 0.55f, 0.68f}, {0.12f, 0.17f, 0.22f}, Smooth(0, 0.9f, v + 0.25f * cell));
    });
    windows.Save(folder + "\\WINDOWS.TGA");

    Picture metal(256, 256);
    metal.Fill([](float u, float v) {
        // A whole number of ribs, so that the pattern meets itself at the left and right edges.
        const float rib = 0.92f + 0.08f * std::cos(u * 6.2831853f * 12);
        const float value = 0.72f * rib * (0.92f + 0.12f * Noise(u * 8, v * 8, 8, 4, 42));
        return Paint{value * 0.96f, value, value * 1.02f};
    });
    metal.Save(folder + "\\METAL.TGA");

    // Four rows of people.
    Picture crowd(1024, 256);
    crowd.Fill([](float, float v) {
        // Brightness climbs from 0.6 to 1 within each row and drops back at the next, which sets
        // the rows apart as steps.
        return Paint{0.5f, 0.5f, 0.52f} * (0.6f + 0.4f * std::fmod(v * 4, 1.0f));
    });
    constexpr int people = 52;
    const Paint clothes[] = {red,
                             white,
                             blue,
                             {0.9f, 0.75f, 0.2f},
                             {0.15f, 0.4f, 0.2f},
                             {0.5f, 0.5f, 0.55f},
                             black,
                             {0.85f, 0.45f, 0.15f}};
    for (int row = 0; row < 4; ++row) {
        for (int i = 0; i < people; ++i) {
            // The number n tells the draws for one person apart; a new trait needs a number of its
            // own, or it would follow another one.
            const auto chance = [&](int n) { return Chance(i, row, n); };
            if (chance(0) < 0.18f) continue;
            // Each person stands between 0.3 and 0.7 of their own place, so neighbours are 0.6 to
            // 1.4 places apart. At the closest that is 0.0115, less than a coat's 0.0136, and the
            // later one overlaps a little.
            const float x = (float(i) + 0.3f + 0.4f * chance(1)) / people, foot = 0.25f * float(row + 1);
            const float head = foot - 0.165f - 0.03f * chance(2), half = 0.0068f;
            // 7.99 keeps the index at 7 even for a chance of 1. It belongs to the eight colours in
            // clothes and stands again at the hat below, so all three must change together.
            const Paint coat = clothes[int(chance(3) * 7.99f)];
            crowd.Rect(x - half, head + 0.02f, x + half, foot, coat * (0.8f + 0.3f * chance(4)));
            const Paint skin =
                Mix({0.88f, 0.68f, 0.55f}, {0.42f, 0.27f, 0.2f}, Smooth(0.55f, 0.8f, chance(5)));
            crowd.Disc(x, head, 0.022f, skin);
            crowd.Rect(x - 0.0045f, head - 0.024f, x + 0.0045f, head - 0.008f,
                       clothes[int(chance(6) * 7.99f)] * 0.6f);
        }
    }
    crowd.Save(folder + "\\CROWD.TGA");
}

// --- trees and sky -----------------------------------------------------------------------------------------

// Leaves as many small discs, lighter above and to the sun's side.
void PaintCrown(Picture& picture, float x, float y, float width, float height, const Paint& leaf, int seed,
                bool pointed) {
    constexpr int leaves = 1700;
    for (int i = 0; i < leaves; ++i) {
        const auto chance = [&](int n) { return Chance(i, n, seed); };
        const float along = float(i) / leaves;  // from the back to the front
        // The root spreads the leaves evenly over the round; without it they would crowd in the
        // middle.
        const float angle = 6.2831853f * chance(1), reach = std::sqrt(chance(2));
        float dx = std::cos(angle) * reach, dy = std::sin(angle) * reach;
        // Narrows the crown towards the top: full width at the bottom, 0.56 half way up and 0.12
        // at the tip.
        if (pointed) dx *= 0.12f + 0.88f * (dy + 1) / 2;
        // dy is negative above the middle and dx left of it, so leaves there are lighter. Later
        // leaves cover earlier ones and gain up to 0.32, which gives the crown depth.
        const float light = 0.5f + 0.32f * along - 0.3f * dy - 0.12f * dx + 0.22f * chance(3);
        picture.Disc(x + dx * width / 2, y + dy * height / 2, 0.012f + 0.016f * chance(4), leaf * light);
    }
}

void PaintTrees(const std::string& folder) {
    // What is transparent has the leaves' colour too, so that no dark edge shows.
    Picture trees(1024, 256);
    trees.Fill([](float, float) { return Paint{0.2f, 0.3f, 0.12f, 0}; });
    struct Kind {
        Paint leaf;
        float width, top;
        bool pointed;
    };
    const Kind kinds[] = {{{0.3f, 0.47f, 0.17f}, 0.2f, 0.03f, false},
                          {{0.38f, 0.5f, 0.2f}, 0.17f, 0.06f, false},
                          {{0.17f, 0.33f, 0.18f}, 0.15f, 0.02f, true},
                          {{0.34f, 0.44f, 0.15f}, 0.21f, 0.1f, false}};
    for (int i = 0; i < 4; ++i) {
        const Kind& kind = kinds[i];
        // Each kind has a quarter of the width, centred at 0.125, 0.375 and so on. A pointed crown
        // reaches further down the trunk.
        const float x = 0.125f + 0.25f * float(i), foot = kind.pointed ? 0.93f : 0.8f;
        // The trunk comes before the crown so that the leaves cover its upper part.
        trees.Rect(x - 0.006f, 0.6f, x + 0.006f, 1, {0.27f, 0.2f, 0.14f});
        PaintCrown(trees, x, (kind.top + foot) / 2, kind.width, foot - kind.top, kind.leaf, 100 * i,
                   kind.pointed);
    }
    trees.Save(folder + "\\TREES.TGA");

    Picture forest(1024, 256);
    forest.Fill([](float u, float v) {
        // The second coordinate is fixed, so the height of the treetops depends on u alone. Above
        // that edge only the opacity drops to 0; the colour carries on as in the trees.
        const float edge = 0.12f + 0.34f * Noise(u * 24, 0.5f, 24, 4, 71);
        const float clumps = Noise(u * 40, v * 10, 40, 4, 72);
        return Paint{0.16f + 0.16f * clumps, 0.25f + 0.19f * clumps, 0.1f + 0.08f * clumps,
                     v > edge ? 1.0f : 0.0f};
    });
    forest.Save(folder + "\\FOREST.TGA");
}

void PaintSky(const std::string& folder) {
    Picture sky(2048, 512);
    sky.Fill([](float u, float v) {
        const float up = 1 - v;  // 0 at the horizon
        const Paint haze{0.74f, 0.82f, 0.9f}, middle{0.42f, 0.61f, 0.85f}, top{0.2f, 0.39f, 0.7f};
        // Two blends in turn: haze gives way to the middle blue between 0.2 and 0.55, and the top
        // colour comes in from 0.5 on.
        const Paint air = Mix(Mix(haze, middle, Smooth(0.2f, 0.55f, up)), top, Smooth(0.5f, 1, up));
        // Flat below, round above, thinner towards the top where the picture is narrow.
        const float cloud = Noise(u * 18, v * 14, 18, 6, 81) + 0.14f * Noise(u * 5, v * 5, 5, 2, 82);
        const float cover =
            Smooth(0.6f, 0.74f, cloud) * Smooth(0.28f, 0.42f, up) * (1 - Smooth(0.62f, 0.9f, up));
        // The same noise and seed as the main part of cloud, read 0.35 / 14 = 0.025 of the picture
        // further down, so the shading follows the clouds' own shapes. Another seed would lay
        // unrelated spots over them.
        const float shade = Noise(u * 18, v * 14 + 0.35f, 18, 6, 81);
        return Mix(air, Mix({1, 1, 1}, {0.72f, 0.77f, 0.84f}, Smooth(0.5f, 0.8f, shade)), cover * 0.92f);
    });
    sky.Save(folder + "\\SKY.TGA");
}

}  // namespace

// The five calls share nothing but the constant colours, so their order is free. The folder is
// given without a closing backslash, since each file name brings its own.
void PaintTrackPictures(const std::string& folder) {
    PaintRoads(folder);
    PaintRails(folder);
    PaintBuildings(folder);
    PaintTrees(folder);
    PaintSky(folder);
}
