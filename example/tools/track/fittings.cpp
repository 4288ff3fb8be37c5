/*
 * Builds the meshes that stand beside or across the road: garages and race control, painted marks,
 * signal lights, the scoreboard, cones and hidden timing lines. Every builder first sets a frame
 * on the track and then gives its corners in that frame, with x to the right, y up and z along the
 * driving direction, so faces meant for oncoming cars look towards -z. Material and frame stay in
 * force in the mesh builder until they are changed, which makes the order of those calls matter.
 * Finished meshes are saved into the given folder under their own names, together with a table of
 * materials.
 */
#include "track/fittings.h"

#include <numbers>

#include "foundation/text.h"
#include "kit/picture.h"
#include "track/looks.h"

// The y axis is upright even where the road is banked, so that walls and posts don't lean with it.
Frame StandingAt(const TrackLine& track, float distance, float toTheRight) {
    const TrackSample sample = track.At(distance);
    return {track.Beside(sample, toTheRight), sample.right, {0, 1, 0}, sample.forward};
}

namespace {

constexpr float halfStall = TrackLine::stallLength / 2;

// --- pits

// An open garage with its door rolled up, and its part of the gallery on top.
void BuildBay(MeshBuilder& mesh, bool last) {
    // In metres from the garage's front: x leads into the building, and the heights rise from the
    // ground through the door and the ceiling to the gallery's floor and the roof.
    constexpr float depth = TrackLine::garageDepth, door = 2.9f, ceiling = 3.8f, gallery = 4.15f, roof = 6.9f;
    // A panel across the stall that faces the pit lane. `shown` is how much of the picture's
    // height it uses, from the top: the door is rolled up, so only 0.28 of it hangs in the 0.9 m
    // above the opening.
    const auto front = [&](const char* material, float x, float low, float high, float shown) {
        mesh.SetMaterial(material);
        mesh.Quad({{x, high, halfStall}, {0, 0}, {}}, {{x, low, halfStall}, {0, shown}, {}},
                  {{x, low, -halfStall}, {1, shown}, {}}, {{x, high, -halfStall}, {1, 0}, {}});
    };
    front("WALLGARAGE", -beforeWall, door, ceiling, 0.28f);
    // The picture stands `beforeWall` in front of the back wall, which begins at `depth - 0.3f`.
    // In the same plane the two would flicker.
    front("WALLBAY", depth - 0.3f - beforeWall, 0, ceiling, 1);
    front("WALLNIGHT_GLASS", 2.6f, gallery, roof, 1);

    mesh.SetMaterial("WALLBAY");
    // Half a partition is 0.08 m thick, and the side pictures must lie just inside it.
    const float side = halfStall - 0.08f - beforeWall, back = depth - 0.3f;
    constexpr float plain = 0.06f;  // share of the picture's width that is a plain wall
    mesh.Quad({{0.2f, ceiling, side}, {0, 0}, {}}, {{0.2f, 0, side}, {0, 1}, {}},
              {{back, 0, side}, {plain, 1}, {}}, {{back, ceiling, side}, {plain, 0}, {}});
    mesh.Quad({{back, ceiling, -side}, {0, 0}, {}}, {{back, 0, -side}, {0, 1}, {}},
              {{0.2f, 0, -side}, {plain, 1}, {}}, {{0.2f, ceiling, -side}, {plain, 0}, {}});

    mesh.SetMaterial("WALLCONCRETE");
    // Neighbouring bays share a partition. Each builds the one at its +z side, and only the last
    // one closes its other side too: 10 stalls get 11 partitions. The gap between ceiling and
    // gallery is filled by the floor slab below.
    const auto partition = [&](float z) {
        mesh.Box({0, -0.5f, z - 0.08f}, {depth, ceiling, z + 0.08f}, 4);
        mesh.Box({2.62f, gallery, z - 0.08f}, {depth, roof, z + 0.08f}, 4);
    };
    partition(halfStall);
    if (last) partition(-halfStall);
    mesh.Box({0, door, -halfStall}, {0.2f, ceiling, halfStall}, 4);
    mesh.Box({depth - 0.3f, -0.5f, -halfStall}, {depth, roof, halfStall}, 4);
    // The slab juts 0.9 m out over the pit lane. With the glass set back to 2.6 m, this leaves a
    // balcony 3.5 m deep, which the rails close at its front.
    mesh.Box({-0.9f, ceiling, -halfStall}, {depth, gallery, halfStall}, 4);

    mesh.SetMaterial("WALLMETAL");
    mesh.Box({-1.4f, roof, -halfStall}, {depth + 0.8f, roof + 0.25f, halfStall}, 6);
    mesh.Box({-0.8f, gallery, halfStall - 0.1f}, {-0.7f, roof, halfStall});
    for (const float rail : {4.6f, 5.1f})
        mesh.Box({-0.85f, rail, -halfStall}, {-0.75f, rail + 0.07f, halfStall});
}

void BuildPits(const std::string& folder, const TrackLine& track) {
    MeshBuilder mesh("PITS");
    for (int stall = 0; stall < track.stallCount; ++stall) {
        // All bays go into one mesh; only the frame moves on from stall to stall.
        mesh.frame = AtStall(track, stall, track.GarageFront());
        BuildBay(mesh, stall == track.stallCount - 1);
    }
    // The tower of race control.
    mesh.frame = StandingAt(track, track.Stall(-1) + 1, track.GarageFront() + 1);
    mesh.SetMaterial("WALLCONCRETE");
    mesh.Box({0, -0.5f, -4}, {8, 8, 4}, 4);
    mesh.SetMaterial("WALLNIGHT_GLASS");
    mesh.Box({-0.8f, 8, -4.8f}, {8.8f, 10.8f, 4.8f}, 4);
    mesh.SetMaterial("WALLMETAL");
    mesh.Box({-1.4f, 10.8f, -5.4f}, {9.4f, 11.1f, 5.4f}, 6);
    mesh.Save(folder, looks);
}

// The stalls' boxes, and the lines where the speed limit begins and ends.
void BuildPitMarks(const std::string& folder, const TrackLine& track) {
    MeshBuilder mesh("PITMARKS");
    mesh.SetMaterial("MARKS");
    // Paints a flat rectangle in the current frame, from `near` to `far` along the road. It lies
    // 15 mm above the ground, as it would flicker in the same plane.
    const auto paint = [&](float left, float near, float right, float far) {
        constexpr float lift = 0.015f;
        mesh.Quad({{left, lift, far}, {}, {}}, {{left, lift, near}, {}, {}}, {{right, lift, near}, {}, {}},
                  {{right, lift, far}, {}, {}});
    };
    constexpr float halfWidth = 1.4f, halfLength = 2.6f, stroke = 0.12f;
    for (int stall = 0; stall < track.stallCount; ++stall) {
        mesh.frame = AtStall(track, stall, track.StallMiddle());
        // The front line of the box, from 2.48 to 2.6 m ahead of the stall's middle. The sides
        // follow and stand just outside the width of 2.8 m; the rear stays open.
        paint(-halfWidth, halfLength - stroke, halfWidth, halfLength);
        for (const float x : {-halfWidth - stroke, halfWidth}) paint(x, -halfLength, x + stroke, halfLength);
        // A line round the garage's floor, and the lamps under its ceiling.
        mesh.frame = AtStall(track, stall, track.GarageFront());
        constexpr float left = 0.5f, right = TrackLine::garageDepth - 1.4f, half = halfStall - 0.7f;
        // The two sides and the back of the garage are lined, while the front towards the pit lane
        // stays free.
        for (const float z : {-half, half - stroke}) paint(left, z, right, z + stroke);
        paint(right - stroke, -half, right, half);
        mesh.SetMaterial("LAMPGLOW");
        for (const float x : {3.0f, 7.0f}) mesh.Box({x, 3.68f, -1.6f}, {x + 0.12f, 3.76f, 1.6f});
        // The next stall paints its box with whatever material is set, so the lamps' material must
        // not stay in force.
        mesh.SetMaterial("MARKS");
    }
    for (const float line : {track.PitInLine(), track.PitOutLine()}) {
        mesh.frame = StandingAt(track, line, track.pitMiddle);
        paint(-track.pitWidth / 2, -0.2f, track.pitWidth / 2, 0.2f);
    }
    mesh.Save(folder, looks);
}

// --- lights

constexpr Paint dark{0.10f, 0.09f, 0.09f}, red{0.95f, 0.07f, 0.04f}, amber{1, 0.65f, 0.05f},
    green{0.1f, 0.9f, 0.2f};

void PaintLight(const std::string& folder, const SignalLight& light) {
    // Each lamp gets a square of 64 pixels, so four lamps make a picture of 256 by 64.
    constexpr int lampPixels = 64;
    for (size_t state = 0; state < light.states.size(); ++state) {
        const std::vector<Paint>& lamps = light.states[state];
        Picture face(lampPixels * int(lamps.size()), lampPixels), glow = face;
        face.Fill([](float, float) { return dark * 0.3f; });
        glow.Fill([](float, float) { return Paint{1, 1, 1, 0}; });
        for (size_t i = 0; i < lamps.size(); ++i) {
            const float x = (float(i) + 0.5f) / float(lamps.size());
            face.Disc(x, 0.5f, 0.38f, lamps[i]);
            if (lamps[i].r != dark.r) glow.Disc(x, 0.5f, 0.18f, Mix(lamps[i], {1, 1, 1}, 0.5f));
        }
        // The state's number ends the file name with two digits, so six states of STARTLIGHT give
        // STARTLIGHT00.TGA to STARTLIGHT05.TGA.
        face.Save(FormatText("%s\\%s%02zu.TGA", folder.c_str(), light.name.c_str(), state));
        glow.Save(FormatText("%s\\%s%02zu.TGA", folder.c_str(), light.glowName.c_str(), state));
    }
}

void BuildLights(const std::string& folder, const TrackLine& track) {
    const auto above = [&](float distance, float toTheRight, float height) {
        Frame frame = StandingAt(track, distance, toTheRight);
        frame.origin.y += height;
        return frame;
    };
    constexpr size_t startLamps = 4;  // race control lights one after the other, then shows green
    // It hangs over the middle of the road, 5 m up and 0.4 m before the finish line.
    SignalLight start{"STARTLIGHT", "STARTGLOW", {}, above(-0.4f, 0, 5)};
    // Each state starts with `lit` red lamps and is filled up to four with dark ones: for 1, red,
    // dark, dark, dark. With none to four lit and the green one after them, there are six states.
    for (size_t lit = 0; lit <= startLamps; ++lit)
        start.states.emplace_back(lit, red).resize(startLamps, dark);
    start.states.emplace_back(startLamps, green);
    BuildLight(folder, start);

    // The same height lifts the light and gives its post, which therefore ends at the ground.
    constexpr float height = 2.4f;
    // The position in this list is the number of the state, and so of its picture.
    const std::vector<std::vector<Paint>> pitStates{{green}, {amber}, {red}};  // open, take care, closed
    BuildLight(folder, {"PITLIGHTIN", "PITGLOWIN", pitStates,
                        above(track.PitInLine(), track.PitWall(), height), height});
    BuildLight(folder, {"PITLIGHTOUT", "PITGLOWOUT", pitStates,
                        above(track.PitOutLine(), track.PitWall(), height), height});
}

// --- cones

void BuildCone(MeshBuilder& mesh) {
    constexpr int sides = 8;
    constexpr float height = 0.5f, foot = 0.03f, baseRadius = 0.14f, topRadius = 0.025f;
    // `share` goes up the cone, from 0 at the foot to 1 at the top. At 0.45 the radius is about
    // 0.088 m and the height 0.24 m. Side 8 comes to the same place as side 0, which closes the
    // ring.
    const auto corner = [&](int side, float share) {
        const float angle = 2 * std::numbers::pi_v<float> * float(side) / sides;
        const float radius = std::lerp(baseRadius, topRadius, share);
        return Corner{
            {radius * std::cos(angle), std::lerp(foot, height, share), radius * std::sin(angle)}, {}, {}};
    };
    const auto band = [&](const char* material, float low, float high) {
        mesh.SetMaterial(material);
        for (int i = 0; i < sides; ++i)
            mesh.Quad(corner(i, high), corner(i, low), corner(i + 1, low), corner(i + 1, high));
    };
    // The bands meet at 0.45 and 0.7, and must keep the same limits to leave no gap. The bright
    // one thus lies between about 0.24 and 0.36 m.
    band("CONEBAND", 0.45f, 0.7f);
    band("CONE", 0, 0.45f);
    band("CONE", 0.7f, 1);
    // A flat fan closes the top, where the radius is still 0.025 m.
    for (int i = 0; i < sides; ++i) mesh.Triangle({{0, height, 0}, {}, {}}, corner(i, 1), corner(i + 1, 1));
    mesh.Box({-0.18f, 0, -0.18f}, {0.18f, foot, 0.18f});
    mesh.SmoothNormals(50);
}

void BuildCones(const std::string& folder, const TrackLine& track) {
    for (size_t i = 0; i < track.cones.size(); ++i) {
        // Each cone is a mesh of its own, named by its index: CONE00, CONE01 and so on.
        MeshBuilder mesh(FormatText("CONE%02zu", i));
        mesh.frame = StandingAt(track, track.cones[i].distance, track.cones[i].toTheRight);
        BuildCone(mesh);
        mesh.Save(folder, looks);
    }
}

// --- hidden lines

// Upright faces across the track that look at the oncoming cars.
void BuildLines(const std::string& folder, const TrackLine& track) {
    const auto build = [&](const char* name, float distance, float left) {
        MeshBuilder mesh(name);
        mesh.frame = StandingAt(track, distance, 0);
        mesh.SetMaterial("LINE");
        const float right = track.RightEnd(distance);
        // On a banked road the sides lie higher or lower than the middle. With a bank of 0.1 and
        // 12 m of width the face grows by 1.2 m both ways, from -2.2 to 5.2 m, so that no car
        // slips under or over it.
        const float tilt = std::fabs(track.At(distance).bank) * (track.leftWidth + track.rightWidth);
        const float low = -1 - tilt, high = 4 + tilt;
        mesh.Quad({{left, high, 0}, {}, {}}, {{left, low, 0}, {}, {}}, {{right, low, 0}, {}, {}},
                  {{right, high, 0}, {}, {}});
        mesh.Save(folder, looks);
    };
    build("XFINISH", 0, track.LeftEnd());
    // The sector lines divide the lap into thirds: at 1000 and 2000 m on a track of 3000 m.
    build("XSECTOR1", track.length / 3, track.LeftEnd());
    build("XSECTOR2", track.length * 2 / 3, track.LeftEnd());
    // The lines of the pits begin at the pit wall, so that cars out on the track don't cross them.
    build("XPITIN", track.PitInLine(), track.PitWall());
    build("XPITOUT", track.PitOutLine(), track.PitWall());
}

}  // namespace

// A frame for one stall whose z axis runs straight from one end of the stall to the other, at the
// given offset. In a bend this chord is longer or shorter than the stall's length on the middle
// line. Where it is 5 % longer, z gets a length of 1.05 and stretches what is built, so that
// neighbouring bays still meet.
Frame AtStall(const TrackLine& track, int stall, float toTheRight) {
    const auto end = [&](float along) {
        return track.Beside(track.At(track.Stall(stall) + along), toTheRight);
    };
    Frame frame = StandingAt(track, track.Stall(stall), toTheRight);
    frame.z = (end(halfStall) - end(-halfStall)) / TrackLine::stallLength;
    return frame;
}

// Makes two meshes for a light, the face with its box and the glow, each with a numbered picture
// per state.
void BuildLight(const std::string& folder, const SignalLight& light) {
    PaintLight(folder, light);
    constexpr float halfLamp = 0.42f, depth = 0.2f;
    // The first state sets the width for all, so there must be one, and the others need as many
    // lamps. Four lamps make a face 3.36 m wide.
    const float half = halfLamp * float(light.states.front().size());
    for (const bool isGlow : {false, true}) {
        const std::string& name = isGlow ? light.glowName : light.name;
        // The shared table is copied, because the light's own material is added to it for this
        // mesh alone. `frames` has to match the number of pictures that were painted.
        MaterialTable table = looks;
        table[name] = {.texture = name + ".TGA",
                       .shader = "L2NOLIGHTINGT0",
                       .frames = int(light.states.size()),
                       .cutOut = isGlow};
        MeshBuilder mesh(name);
        mesh.frame = light.frame;
        mesh.SetMaterial(name);
        // Smaller z is nearer to the oncoming cars: the glow floats 3 cm before the face, and the
        // face 3 cm before the box.
        const float z = isGlow ? -0.06f : -0.03f;
        mesh.Quad({{-half, halfLamp, z}, {0, 0}, {}}, {{-half, -halfLamp, z}, {0, 1}, {}},
                  {{half, -halfLamp, z}, {1, 1}, {}}, {{half, halfLamp, z}, {1, 0}, {}});
        if (!isGlow) {
            mesh.SetMaterial("LIGHTBOX");
            mesh.Box({-half - 0.05f, -halfLamp - 0.05f, 0}, {half + 0.05f, halfLamp + 0.2f, depth});
            // The post reaches from the lower edge of the lamps down by `postHeight`; a light with
            // none gets no post.
            if (light.postHeight > 0) mesh.Box({-0.05f, -light.postHeight, 0.05f}, {0.05f, -halfLamp, 0.15f});
        }
        mesh.Save(folder, table);
    }
}

// A tower behind the grandstand's end, onto which the program writes the numbers of the first cars.
static void BuildScoreboard(const std::string& folder, const TrackLine& track) {
    constexpr int places = 10;  // as in the track's .gdb file
    constexpr float half = 1.5f, low = 3, high = 15;
    Picture board(128, 512);
    board.Fill([](float, float) { return Paint{0.02f, 0.04f, 0.1f}; });
    // Rows are 50 pixels apart: the first lies at 31 of 512, the tenth at 481. The numbers stand
    // at the left and leave the rest of each row free.
    for (int i = 0; i < places; ++i)
        board.Text(std::to_string(i + 1), 0.22f, (31 + 50 * float(i)) / 512, 0.04f, {0.96f, 0.72f, 0.1f});
    board.Save(folder + "\\SCOREBOARD.TGA");

    MaterialTable table = looks;
    table["SCOREBOARD"] = {
        .texture = "SCOREBOARD.TGA", .shader = "L2NOLIGHTINGT0", .drawnInto = true, .isDisplay = true};
    MeshBuilder mesh("SCOREBOARD");
    // The tower stands 45 m past the finish line, 4 m outside the track's left end.
    mesh.frame = StandingAt(track, 45, track.LeftEnd() - 4);
    mesh.SetMaterial("LIGHTBOX");
    mesh.Box({-half - 0.15f, -1, 0.05f}, {half + 0.15f, high + 0.15f, 0.2f});
    mesh.SetMaterial("WALLMETAL");
    mesh.Box({-half, -1, 0.2f}, {half, high, 1}, 3);
    // An advertisement stands upright on its back.
    constexpr float letters = 0.75f, top = 0, bottom = 0.125f, back = 1 + beforeWall;
    mesh.SetMaterial("BOARDS");
    // The picture is turned by a quarter: its width runs along the height of 10.9 m, and the upper
    // eighth of its height fills the 1.5 m across. The corners go round the other way than on the
    // front, so the face looks backwards.
    mesh.Quad({{letters, high - 0.5f, back}, {1, top}, {}}, {{letters, high - 11.4f, back}, {0, top}, {}},
              {{-letters, high - 11.4f, back}, {0, bottom}, {}},
              {{-letters, high - 0.5f, back}, {1, bottom}, {}});
    mesh.SetMaterial("SCOREBOARD");
    // The display is 3 m wide and 12 m high, the same 1 to 4 as its picture, so the digits are not
    // distorted. It hangs 5 cm before the box.
    mesh.Quad({{-half, high, 0}, {0, 0}, {}}, {{-half, low, 0}, {0, 1}, {}}, {{half, low, 0}, {1, 1}, {}},
              {{half, high, 0}, {1, 0}, {}});
    mesh.Save(folder, table);
}

void BuildFittings(const std::string& folder, const TrackLine& track) {
    BuildPits(folder, track);
    BuildPitMarks(folder, track);
    BuildLights(folder, track);
    BuildScoreboard(folder, track);
    BuildCones(folder, track);
    BuildLines(folder, track);
}
