// Writes a track: the ground with road, kerbs and pit lane, the land around it, rails and
// buildings and trees, and with them the fittings and paths that every track has.
#include <cstdio>
#include <random>

#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "kit/generator.h"
#include "kit/meshbuilder.h"
#include "kit/picture.h"
#include "track/cameras.h"
#include "track/cards.h"
#include "track/fittings.h"
#include "track/lamps.h"
#include "track/line.h"
#include "track/looks.h"
#include "track/officials.h"
#include "track/paths.h"
#include "track/pictures.h"

namespace {

uint32_t Gray(float light) {
    const auto byte = uint32_t(std::clamp(light, 0.0f, 1.0f) * 255);
    return 0xFF000000 | byte << 16 | byte << 8 | byte;
}

// --- the shape of the land

class Land {
  public:
    // The reach is measured twice: first from the usual middle, which moves only if the reach is
    // above 450 m, then from whichever middle now holds. So the middle has to be set before the
    // scale. A final reach of 900 m gives a scale of 2.
    explicit Land(const TrackLine& trackLine) : track(trackLine) {
        constexpr float usualReach = 450;  // m
        if (GetReach() > usualReach) {
            const auto at = [](float Vec3::*axis) {
                return [axis](const TrackSample& sample) { return sample.position.*axis; };
            };
            const auto [west, east] = std::ranges::minmax_element(track.samples, {}, at(&Vec3::x));
            const auto [south, north] = std::ranges::minmax_element(track.samples, {}, at(&Vec3::z));
            middle = {(west->position.x + east->position.x) / 2, 0,
                      (south->position.z + north->position.z) / 2};
        }
        scale = std::max(1.0f, GetReach() / usualReach);
    }

    Vec3 middle{200, 0, -50};  // m; a track that reaches far has its own middle here
    float scale = 1;  // factor of all that lies around, above 1 for a track that reaches farther than usual

    struct Nearest {
        float height = 0;   // of the track, averaged by nearness
        float outside = 0;  // m beyond the mown ground
    };
    // Walks over all samples. The height is a mean weighted by one over the fourth power of the
    // distance, so near samples rule: one at 10 m counts about 1/10000. Adding 1 keeps the
    // division finite right on a sample. The track needs at least one sample, because the nearest
    // is read after the loop.
    Nearest Find(float x, float z) const {
        float sum = 0, weights = 0, best = 1e9f;
        const TrackSample* nearest = nullptr;
        for (const TrackSample& sample : track.samples) {
            const float dx = x - sample.position.x, dz = z - sample.position.z, squared = dx * dx + dz * dz;
            const float weight = 1 / (squared * squared + 1);
            sum += weight * (sample.position.y - track.BankLift(sample)), weights += weight;
            if (squared < best) best = squared, nearest = &sample;
        }
        const Vec3 offset{x - nearest->position.x, 0, z - nearest->position.z};
        // Offsets to the left are negative, so LeftEnd is negated to make both ends positive
        // widths. A point 30 m from the nearest sample with an end of 18 m is 12 m outside; within
        // the mown ground the result is below zero.
        const float end =
            Dot(offset, nearest->right) > 0 ? track.RightEnd(nearest->distance) : -track.LeftEnd();
        return {sum / weights, std::sqrt(best) - end};
    }

    float Height(float x, float z) const {
        const Nearest near = Find(x, z);
        // Under the mown ground the land lies 1.35 m below the track's height, or it would show
        // through road and grass. From 8 m outside only 0.15 m of that is left.
        const float edge = near.height - 0.15f - 1.2f * (1 - Smooth(-2, 8, near.outside));
        const float hills = 26 * (Noise(x / 210 + 40, z / 210 + 40, 64, 4) - 0.42f);
        const float away = std::hypot(x - middle.x, z - middle.z) / scale;
        const float rise = 55 * Smooth(420, 950, away);  // towards the ridges
        // Hills and rise fade in with the distance from the mown ground, so that the land meets
        // the verge without a step.
        return edge + Smooth(6, 130, near.outside) * (hills + rise);
    }

    // Takes the slope from heights 4 m to either side. Level land gives (0, 8, 0), so straight up;
    // land that climbs 1 m over 4 m in x gives (-2, 8, 0). Each call costs four heights, and so
    // four walks over the samples.
    Vec3 Normal(float x, float z) const {
        constexpr float step = 4;
        return Vec3{Height(x - step, z) - Height(x + step, z), 2 * step,
                    Height(x, z - step) - Height(x, z + step)}
            .Normalized();
    }

  private:
    float GetReach() const {
        float reach = 0;
        for (const TrackSample& sample : track.samples)
            reach = std::max(reach, (sample.position - middle).Length());
        return reach;
    }

    // Held by reference, so the track has to outlive this object.
    const TrackLine& track;
};

// The clamp matters on grass, where tints above 1 are multiplied: 1.08 * 1.35 would not fit into a
// byte.
uint32_t Pack(const Paint& paint) {
    const auto byte = [](float part) { return uint32_t(std::clamp(part, 0.0f, 1.0f) * 255); };
    return 0xFF000000 | byte(paint.r) << 16 | byte(paint.g) << 8 | byte(paint.b);
}

constexpr Paint meadow{0.86f, 0.86f, 0.86f};

// Grass in one colour would look like a cloth. The tint is the ground's own, such as a field's.
Corner OnGrass(const Vec3& position, const Vec3& normal, const Paint& tint) {
    // The picture is laid by world place, so it runs on across verges and land tiles: x = 14 gives
    // u = 2 in whichever mesh the corner is.
    constexpr float repeat = 7;  // m
    const float x = position.x, z = position.z;
    // Coarse enough for the widest grid of corners, so that neighbouring meshes agree at their edge.
    const float dry = Noise(x / 60 + 90, z / 60 + 90, 64, 2, 7), light = Noise(x / 30, z / 30, 64, 1, 8);
    const Paint lush{0.80f, 0.93f, 0.76f}, bleached{1.08f, 0.98f, 0.80f};
    const Paint mixed = Mix(lush, bleached, Smooth(0.3f, 0.75f, dry)) * (0.88f + 0.24f * light);
    return {position,
            {x / repeat, z / repeat},
            normal,
            Pack({mixed.r * tint.r, mixed.g * tint.g, mixed.b * tint.b})};
}

// --- ground

class Ground {
  public:
    explicit Ground(const TrackLine& trackLine) : track(trackLine) {}

    // Works in whole strips, one for each sample interval. Both ends are rounded to an index in
    // the same way, so pieces that share a boundary neither skip nor repeat a strip. With a 3000 m
    // lap and 1500 samples a strip is 2 m long, and 0 to 500 m takes strips 0 to 249.
    void Build(MeshBuilder& paved, MeshBuilder& verges, float from, float to) const {
        const float step = track.length / float(track.samples.size());
        for (int i = int(std::lround(from / step)); i < int(std::lround(to / step)); ++i)
            Strip(paved, verges, Row(float(i) * step), Row(float(i + 1) * step));
    }

  private:
    struct Cut {  // across the track, from left to right
        float distance;
        TrackSample sample;
        // Point 0 is the foot of the left skirt, 1 the left end of the grass, 2 and 3 the left
        // kerb's outer and inner edge, 4 the middle, 5 and 6 the right kerb's inner and outer
        // edge, 7 and 8 the pit lane, 9 the apron's end and 10 the right end. Strip names a
        // surface by its left point, so a new offset shifts those numbers too.
        std::array<float, 11> offsets;
        std::array<Vec3, 11> points;
    };

    Cut Row(float distance) const {
        Cut cut{distance, track.At(distance), {}, {}};
        constexpr float kerbWidth = TrackLine::kerbWidth, kerbHeight = 0.045f, skirt = 9, drop = 1.9f;
        const float kerb = track.KerbStrength(cut.sample);
        const float left = track.leftWidth, right = track.rightWidth;
        const TrackLine::Edges lane = track.PitLane(distance);
        const bool pits = track.InPits(distance);
        // Where the pit lane is less than 4 m from the road the right kerb is left out. A road
        // edge at 6 m and a lane from 9 m leave 3 m: the kerb's width becomes 0 and Strip paves
        // the gap.
        const float rightKerb = pits && lane.left - right < 4 ? 0 : kerb;
        const float kerbEnd = right + kerbWidth * rightKerb;
        // Neither edge may lie before the one to its left, or the quads would fold over. A lane
        // that would begin within the kerb is squeezed, to no width if need be.
        const float laneLeft = std::max(lane.left, kerbEnd), laneRight = std::max(lane.right, laneLeft);
        const float apron = pits ? std::max(track.ApronEnd(distance), laneRight) : laneRight;
        const float end = track.RightEnd(distance);
        cut.offsets = {track.LeftEnd() - skirt,
                       track.LeftEnd(),
                       -left - kerbWidth * kerb,
                       -left,
                       0,
                       right,
                       kerbEnd,
                       laneLeft,
                       laneRight,
                       apron,
                       end};
        for (size_t i = 0; i < cut.points.size(); ++i)
            cut.points[i] = track.Beside(cut.sample, cut.offsets[i]);
        cut.points[0].y -= drop + 2 * track.BankLift(cut.sample), cut.points[1].y -= 0.12f;
        // Only a kerb's outer edge is raised, by 4.5 cm at a strength of 1. The inner edge stays
        // level with the road, so the kerb is a ramp and not a step.
        cut.points[2].y += kerbHeight * kerb, cut.points[6].y += kerbHeight * rightKerb;
        cut.points[10].y -= 0.12f;
        return cut;
    }

    float Along(float distance, float repeat) const {  // so that the picture closes after a lap
        // The repeat is stretched or shrunk until a whole number fits the lap. For 3004 m and a
        // repeat of 10 m that is 300 times 10.013 m, so the lap ends at 300, where the picture
        // begins again.
        return distance / (track.length / std::round(track.length / repeat));
    }

    void Paved(MeshBuilder& mesh, const Cut& a, const Cut& b, size_t i, const char* material, float from,
               float to, float repeat) const {
        mesh.SetMaterial(material);
        const Vec3 up{0, 1, 0};
        const float va = -Along(a.distance, repeat), vb = -Along(b.distance, repeat);
        mesh.Quad({b.points[i], {from, vb}, up}, {a.points[i], {from, va}, up},
                  {a.points[i + 1], {to, va}, up}, {b.points[i + 1], {to, vb}, up});
    }

    // The road in lanes: only at their edges can it hold its own rubber and water.
    void Road(MeshBuilder& mesh, const Cut& a, const Cut& b, const char* material, float repeat) const {
        constexpr int lanes = 10;
        mesh.SetMaterial(material);
        const auto corner = [&](const Cut& cut, int lane) {
            const float part = float(lane) / lanes;
            const float offset = std::lerp(-track.leftWidth, track.rightWidth, part);
            constexpr float rubberWidth = 32, rubberLength = 240;  // m that the rubber's picture covers
            // The first picture spans the road's width once. The second follows the sample's line:
            // a corner 8 m to the right of that line gets 0.5 + 8 / 32 = 0.75, so the rubber moves
            // across the road with the line.
            return Corner{.position = track.Beside(cut.sample, offset),
                          .uv = {part, -Along(cut.distance, repeat)},
                          .normal = {0, 1, 0},
                          .secondUv = {0.5f + (offset - cut.sample.line) / rubberWidth,
                                       Along(cut.distance, rubberLength)}};
        };
        for (int lane = 0; lane < lanes; ++lane)
            mesh.Quad(corner(b, lane), corner(a, lane), corner(a, lane + 1), corner(b, lane + 1));
    }

    // The verge is mown to and fro, so that its strips shine in turns. The open land around has no strips.
    Corner OnVerge(const Cut& cut, const Vec3& point, bool isMown) const {
        constexpr float twoStrips = 24, contrast = 0.045f;
        // One turn of the wave is a light and a dark strip of about 12 m each. The light goes from
        // 0.82 to 0.90 around the meadow's 0.86, and the plain 0.86 for open land is the tint that
        // Country uses beside the track.
        const float wave = std::cos(2 * std::numbers::pi_v<float> * Along(cut.distance, twoStrips));
        const float light = meadow.r * (isMown ? 1 + contrast * wave : 1);
        return OnGrass(point, {0, 1, 0}, {light, light, light});
    }

    // Lays one strip of ground from left to right, each surface between the point of its index and
    // the next. Road takes the place of surfaces 3 and 4 with lanes of its own. Paved surfaces go
    // into one mesh and grass into the other.
    void Strip(MeshBuilder& mesh, MeshBuilder& verges, const Cut& a, const Cut& b) const {
        const auto grass = [&](size_t i) {
            verges.SetMaterial("GRASS");
            verges.Quad(OnVerge(b, b.points[i], i > 0), OnVerge(a, a.points[i], i > 0),
                        OnVerge(a, a.points[i + 1], true), OnVerge(b, b.points[i + 1], true));
        };
        constexpr float kerbRepeat = 3, laneRepeat = 10, roadLength = 12;
        // Taken at the strip's middle, so that rounding at its ends cannot matter. With strips of
        // 2 m the last one before the line has its middle at -1, between -2 and 0; the one before
        // it is at -3.
        const float place = track.SignedDistance((a.distance + b.distance) / 2),
                    step = b.distance - a.distance;
        const bool isLine = place > -step && place < 0;  // the finish line fills the last metres of a lap
        const bool isGrid = place < -track.GridRow() && place > -track.GridLength();
        grass(0), grass(1);
        // The left kerb runs from 1 to 0 and the right one from 0 to 1, which puts the same side
        // of the picture at the road on both.
        Paved(mesh, a, b, 2, "KERB", 1, 0, kerbRepeat);
        // The finish picture repeats after one strip's length, so it fills that strip just once.
        // The grid picture repeats after two rows.
        Road(mesh, a, b,
             isLine   ? "ROADLINE"
             : isGrid ? "ROADGRID"
                      : "ROAD",
             isLine   ? step
             : isGrid ? 2 * track.GridRow()
                      : roadLength);
        Paved(mesh, a, b, 5, "KERB", 0, 1, kerbRepeat);
        // Where the lane leaves the road there is no grass between them.
        if (track.InPits(a.distance) && b.offsets[7] - b.offsets[6] < 4)
            Paved(mesh, a, b, 6, "PITROAD", 0.4f, 0.6f, laneRepeat);
        else
            grass(6);
        Paved(mesh, a, b, 7, "PITROAD", 0, 1, laneRepeat);
        Paved(mesh, a, b, 8, "PITROADAPRON", 0, 2, laneRepeat);
        grass(9);
        // The ground's edge goes below the land around it, so that no gap shows.
        constexpr float skirt = 9, drop = 1.8f;
        const auto below = [&](const Cut& cut) {
            return cut.points[10] + cut.sample.right * skirt - Vec3{0, drop, 0};
        };
        verges.SetMaterial("GRASS");
        verges.Quad(OnVerge(b, b.points[10], true), OnVerge(a, a.points[10], true),
                    OnVerge(a, below(a), false), OnVerge(b, below(b), false));
    }

    const TrackLine& track;
};

// The country around the track on an even grid, with fields and the hedges between them.
class Country {
  public:
    // Works out the land once for 115 by 115 corners. BuildLand and BuildHedges then read the same
    // grid, so hedges stand exactly on the ground. Each corner costs six walks over the track's
    // samples: one here, one for its height and four for its normal. The order, row by row, is the
    // one that At relies on.
    explicit Country(const Land& land_) : land(land_) {
        for (int row = 0; row < points; ++row) {
            for (int column = 0; column < points; ++column) {
                const float x = left + cell * float(column), z = bottom + cell * float(row);
                // Beside the track the land is lit like the mown ground, or the edge between the two would
                // show.
                const float outside = land.Find(x, z).outside;
                const Vec3 normal = Vec3Lerp({0, 1, 0}, land.Normal(x, z), Smooth(12, 40, outside));
                grid.push_back({{x, land.Height(x, z), z}, normal.Normalized(), outside});
            }
        }
    }

    // Splits the cells into nine meshes. Tile 5 is row 1, column 2 of the tiles and takes rows 38
    // to 75 and columns 76 to 113. Neighbouring tiles read the same grid points at their border,
    // so no crack opens.
    void BuildLand(const std::string& folder) const {
        for (int tile = 0; tile < tiles * tiles; ++tile) {
            MeshBuilder mesh("LAND" + std::to_string(tile));
            mesh.SetMaterial("GRASS");
            for (int row = tile / tiles * cells; row < (tile / tiles + 1) * cells; ++row) {
                for (int column = tile % tiles * cells; column < (tile % tiles + 1) * cells; ++column) {
                    const Paint tint = IsFarmed(column, row) ? FieldTint(column, row) : meadow;
                    const auto corner = [&](int x, int z) {
                        const Point& point = At(column + x, row + z);
                        return OnGrass(point.place, point.normal, tint);
                    };
                    mesh.Quad(corner(0, 1), corner(0, 0), corner(1, 0), corner(1, 1));
                }
            }
            mesh.Save(folder, looks);
        }
    }

    void BuildHedges(const std::string& folder) const {
        MeshBuilder mesh("HEDGES");
        mesh.SetMaterial("HEDGE");
        const auto piece = [&](const Point& a, const Point& b, float part) {
            const Vec3 up{0, 2.6f, 0}, sunk{0, 0.3f, 0}, lit = Vec3{0.3f, 1, -0.3f}.Normalized();
            const float u = 0.5f * part, v = u + 0.5f;
            mesh.Quad({a.place + up, {u, 0}, lit}, {a.place - sunk, {u, 1}, lit},
                      {b.place - sunk, {v, 1}, lit}, {b.place + up, {v, 0}, lit});
        };
        // Starts at 1 and stops one short, because the cells before and the corners after are read
        // too. A hedge needs a field border and farmed cells on both sides, which keeps it off the
        // mown ground.
        for (int row = 1; row + 1 < points; ++row) {
            for (int column = 1; column + 1 < points; ++column) {
                const bool atRow = row % fieldRows == 0, atColumn = column % fieldColumns == 0;
                if (atRow && IsFarmed(column, row) && IsFarmed(column, row - 1))
                    piece(At(column, row), At(column + 1, row), float(column % 2));
                if (atColumn && IsFarmed(column, row) && IsFarmed(column - 1, row))
                    piece(At(column, row), At(column, row + 1), float(row % 2));
            }
        }
        mesh.Save(folder, looks);
    }

  private:
    struct Point {
        Vec3 place, normal;
        float outside;  // m beyond the mown ground
    };
    const Land& land;
    // These are worked out from land, which has to be declared before them, as members are set up
    // in the order of declaration. With the usual middle and scale the grid goes from x = -500 to
    // 925 and from z = -900 to 525.
    const float left = land.middle.x - 700 * land.scale, bottom = land.middle.z - 850 * land.scale;
    const float cell = 12.5f * land.scale;
    static constexpr int tiles = 3, cells = 38;  // each tile has as many cells a side
    static constexpr int points = tiles * cells + 1;
    static constexpr int fieldColumns = 10, fieldRows = 8;

    const Point& At(int column, int row) const { return grid[size_t(row * points + column)]; }
    // All four corners of the cell have to be at least 22 m outside, so no field touches the
    // verge. Column and row name the cell's low corner and may go up to 113, as the next corner is
    // read as well.
    bool IsFarmed(int column, int row) const {
        constexpr float nearest = 22;
        for (const auto& [x, z] : {std::pair(0, 0), std::pair(1, 0), std::pair(0, 1), std::pair(1, 1)})
            if (At(column + x, row + z).outside < nearest) return false;
        return true;
    }
    static Paint FieldTint(int column, int row) {
        constexpr Paint crops[] = {meadow,
                                   {1.35f, 1.00f, 0.90f},  // ripe corn
                                   {0.62f, 0.78f, 0.62f},
                                   {1.10f, 0.95f, 0.62f},
                                   {0.95f, 0.72f, 0.80f},  // ploughed
                                   {0.75f, 0.86f, 0.50f}};
        // The whole-number divisions give all cells of a field the same draw: columns 20 to 29
        // with rows 8 to 15 are field (2, 1). The factor 5.99 instead of 6 keeps a draw of exactly
        // 1 within the six crops.
        return crops[int(Chance(column / fieldColumns, row / fieldRows, 61) * 5.99f)];
    }

    std::vector<Point> grid;
};

// --- rails, walls and boards

// An upright band along the track. `offset` gives its place in metres to the right at each distance.
void Band(MeshBuilder& mesh, const TrackLine& track, float from, float to,
          const std::function<float(float)>& offset, float height, float repeat, bool facesLeft) {
    constexpr float step = 4;
    // Pieces are stretched so that the last one ends at the band's end: 10 m makes two pieces of 5
    // m. Anything shorter than a step still gets one piece.
    const int count = std::max(int((to - from) / step), 1);
    const auto corner = [&](int i, bool top) {
        const float distance = from + (to - from) * float(i) / float(count);
        // The height counts from the sunk foot, so a 0.95 m rail ends 0.83 m above the ground.
        const Vec3 foot = track.Beside(track.At(distance), offset(distance)) - Vec3{0, 0.12f, 0};
        return Corner{
            foot + Vec3{0, top ? height : 0, 0}, {(distance - from) / repeat, top ? 0.0f : 1.0f}, {}};
    };
    for (int i = 0; i < count; ++i) {
        if (facesLeft)
            mesh.Quad(corner(i + 1, true), corner(i + 1, false), corner(i, false), corner(i, true));
        else
            mesh.Quad(corner(i, true), corner(i, false), corner(i + 1, false), corner(i + 1, true));
    }
}

// Both sides of a wall and its top. A single side would stop nobody who comes from behind.
void Wall(MeshBuilder& mesh, const TrackLine& track, float from, float to,
          const std::function<float(float)>& left, float thickness, float height) {
    // Step and sunk have to equal Band's own values: then the top is divided at the same distances
    // as the two sides and lies level with their upper edges. The ends stay open.
    constexpr float repeat = 4, step = 4, sunk = 0.12f;
    const auto right = [&](float distance) { return left(distance) + thickness; };
    Band(mesh, track, from, to, left, height, repeat, true);
    Band(mesh, track, from, to, right, height, repeat, false);
    const int count = std::max(int((to - from) / step), 1);
    const auto top = [&](int i, const std::function<float(float)>& offset, float v) {
        const float distance = from + (to - from) * float(i) / float(count);
        return Corner{track.Beside(track.At(distance), offset(distance)) + Vec3{0, height - sunk, 0},
                      {(distance - from) / repeat, v},
                      {}};
    };
    for (int i = 0; i < count; ++i)
        mesh.Quad(top(i + 1, left, 0.02f), top(i, left, 0.02f), top(i, right, 0.05f),
                  top(i + 1, right, 0.05f));
}

void BuildWalls(const std::string& folder, const TrackLine& track) {
    constexpr int pieces = 6;
    constexpr float railThickness = 0.2f;
    const auto leftRail = [&](float) { return track.LeftRail(); };
    const auto rightRail = [&](float distance) { return track.RightRail(distance); };
    for (int piece = 0; piece < pieces; ++piece) {
        MeshBuilder mesh("WALL" + std::to_string(piece));
        const float from = track.length * float(piece) / pieces,
                    to = track.length * float(piece + 1) / pieces;
        mesh.SetMaterial("WALLRAIL");
        // Moved left by its thickness, so that the wall's right face stands on the rail's line.
        // The right wall begins at its line and grows outwards, so neither takes room from the
        // track.
        Wall(
            mesh, track, from, to, [&](float d) { return leftRail(d) - railThickness; }, railThickness,
            0.95f);
        Wall(mesh, track, from, to, rightRail, railThickness, 0.95f);
        // Tyres before the rail outside of tight bends.
        mesh.SetMaterial("WALLTYRES");
        constexpr float step = 8;
        // Goes in slots of 8 m, judged by the bend at their middle. A rest of half a slot or less
        // is dropped, which keeps that middle within the piece: from 0 to 501 m the last slot is
        // 496 to 501, judged at 500.
        for (float distance = from; distance < to - step / 2; distance += step) {
            const TrackSample sample = track.At(distance + step / 2);
            if (!track.HasTyreWall(sample)) continue;
            // Positive curvature counts as a bend to the right, whose outside is on the left. The
            // tyres stand their depth before the rail and face the road.
            const bool outsideIsLeft = sample.curvature > 0;
            Band(
                mesh, track, distance, std::min(distance + step, to),
                [&](float d) {
                    return outsideIsLeft ? leftRail(d) + TrackLine::tyreWallDepth
                                         : rightRail(d) - TrackLine::tyreWallDepth;
                },
                1.1f, 2, !outsideIsLeft);
        }
        mesh.Save(folder, looks);
    }
    MeshBuilder pitWall("PITWALL");
    pitWall.SetMaterial("WALLPIT");
    const float from = track.PitWallStart(), to = track.PitWallEnd(), middle = track.PitWall();
    constexpr float half = TrackLine::pitWallThickness / 2, height = 1.0f;
    Wall(
        pitWall, track, from, to, [&](float) { return middle - half; }, 2 * half, height);
    // Wall leaves its ends open, so a box closes each. It reaches 0.9 m, 2 cm above the wall's top
    // at 0.88 m, so the two tops don't share a plane. The frame is set only now, because the
    // wall's corners are already places along the track.
    for (const float end : {from, to}) {
        pitWall.frame = StandingAt(track, end, middle);
        pitWall.Box({-half, -0.12f, -half}, {half, height - 0.1f, half});
    }
    pitWall.Save(folder, looks);
}

constexpr int boardCount = 8;  // texts in the picture
constexpr float boardWidth = 8, boardHeight = 1.1f;

// Left and right are as the reader sees them; swapped, the board faces the other way. The texts
// lie one below another in the picture, and counting past the last begins again: text 9 takes row
// 1, from 0.125 to 0.25.
void Board(MeshBuilder& mesh, int text, const Vec3& left, const Vec3& right, float height) {
    const float top = float(text % boardCount) / boardCount, bottom = top + 1.0f / boardCount;
    const Vec3 up{0, height, 0};
    mesh.Quad({left + up, {0, top}, {}}, {left, {0, bottom}, {}}, {right, {1, bottom}, {}},
              {right + up, {1, top}, {}});
}

// A place in this list picks the quarter of the picture to show, so the order is that of the
// numbers there. Three fit, as the fourth quarter is the back.
constexpr std::array countdown{150.0f, 100.0f, 50.0f};  // m before a bend

// The number faces the oncoming cars. The last part of the picture is for the board's back and its legs.
void AddDistanceBoard(MeshBuilder& mesh, int number) {
    constexpr float half = 0.55f, low = 0.6f, high = 2, thick = 0.03f, part = 0.25f;
    mesh.SetMaterial("NUMBERS");
    // A negative side mirrors the quad and so turns its face; the back is made this way, 3 cm
    // behind the front.
    const auto face = [&](float side, float z, float top) {
        mesh.Quad({{-side, high, z}, {0, top}, {}}, {{-side, low, z}, {0, top + part}, {}},
                  {{side, low, z}, {1, top + part}, {}}, {{side, high, z}, {1, top}, {}});
    };
    face(half, 0, part * float(number));
    face(-half, thick, 1 - part);
    for (const float x : {-half + 0.1f, half - 0.2f}) {
        const auto corner = [&](float right, float y, float z) {
            return Corner{{x + right, y, z}, {0.5f, 1 - part / 2}, {}};
        };
        for (const auto& [left, right, z] : {std::tuple(0.0f, 0.1f, 0.0f), {0.1f, 0.0f, thick}})
            mesh.Quad(corner(left, low, z), corner(left, -0.3f, z), corner(right, -0.3f, z),
                      corner(right, low, z));
    }
}

void BuildBoards(const std::string& folder, const TrackLine& track) {
    MeshBuilder mesh("BOARDS");
    int text = 0;
    constexpr float width = boardWidth, behind = 0.6f;
    // Keeps 3 m free on each side of a countdown board. For a bend at 500 m the first stands at
    // 350 m, and text boards that would start between 339 and 353 m are left out.
    const auto isHidden = [&](float distance) {  // by a board that counts down to a bend
        return std::ranges::any_of(track.bends, [&](float bend) {
            for (const float before : countdown)
                if (bend - before > distance - 3 && bend - before < distance + width + 3) return true;
            return false;
        });
    };
    for (float distance = 20; distance < track.length - 20; distance += width + 0.4f) {
        // The boards stand in groups, where cars are looked at for longer.
        if (Noise(distance / 60, 0.5f, 64, 1, 3) < 0.62f || isHidden(distance)) continue;
        const auto foot = [&](float d) {
            return track.Beside(track.At(d), track.LeftEnd() - behind) + Vec3{0, 0.5f, 0};
        };
        // Seen from the road, the way forward on the left side runs to the right, so the text
        // begins at the smaller distance. The text counts on only for boards that are built, which
        // keeps the texts in turn across gaps.
        const Vec3 left = foot(distance), right = foot(distance + width);
        mesh.SetMaterial("BOARDS");
        Board(mesh, text++, left, right, boardHeight);
        // Grey from behind, and down to the ground.
        const Vec3 up{0, boardHeight, 0}, down{0, -0.9f, 0};
        mesh.SetMaterial("NUMBERS");
        mesh.Quad({right + up, {0, 0.75f}, {}}, {right + down, {0, 1}, {}}, {left + down, {1, 1}, {}},
                  {left + up, {1, 0.75f}, {}});
    }
    // Comes after the text boards, because those are given as places along the track and a frame
    // would move them.
    for (const float bend : track.bends)
        for (int i = 0; i < int(countdown.size()); ++i) {
            mesh.frame = StandingAt(track, bend - countdown[size_t(i)], track.LeftEnd() + 1.8f);
            AddDistanceBoard(mesh, i);
        }
    mesh.Save(folder, looks);
}

// --- buildings

void BuildStand(const std::string& folder, const TrackLine& track) {
    MeshBuilder mesh("STAND");
    constexpr float half = TrackLine::standHalfLength, rise = 0.55f, depth = 0.95f;
    constexpr int rows = 12;
    // The stand is left of the road, so x falls from row to row on the way back, and z runs along
    // the track.
    mesh.frame = StandingAt(track, TrackLine::standMiddle, track.LeftEnd() - 4);
    for (int row = 0; row < rows; ++row) {
        const float x = -depth * float(row), y = 1.2f + rise * float(row);
        mesh.SetMaterial("CROWD");
        // Each row shifts the picture and takes the next of its four bands, so that nobody stands
        // right behind their double.
        const float u = 0.137f * float(row), top = 0.25f * float(row % 4), v = top + 0.25f;
        // The people of a row stand before the step behind them.
        mesh.Quad({{x, y + 1.05f, -half}, {u, top}, {}}, {{x, y, -half}, {u, v}, {}},
                  {{x, y, half}, {u + 9, v}, {}}, {{x, y + 1.05f, half}, {u + 9, top}, {}});
        mesh.SetMaterial("WALLCONCRETE");
        mesh.Box({x - depth, y - rise, -half}, {x, y, half}, 5);
    }
    const float back = -depth * rows, height = 1.2f + rise * rows;
    mesh.Box({0.45f, -1.5f, -half}, {0.6f, 1.75f, half}, 4);  // hides the legs of the first row
    mesh.SetMaterial("WALLMETAL");
    mesh.Box({back - 0.3f, -1.5f, -half}, {back, height + 4.6f, half}, 6);
    for (const float end : {-half, half}) mesh.Box({back, -1.5f, end - 0.1f}, {0.6f, 1.2f, end + 0.1f}, 6);
    // Eleven posts, both ends included. The extra 0.1 m allows for rounding in the summed steps,
    // which could otherwise lose the last one.
    for (float z = -half; z <= half + 0.1f; z += half / 5)
        mesh.Box({-1.2f, 0, z - 0.08f}, {-1.0f, height + 4, z + 0.08f});
    // The roof falls by 0.7 m over the 14.4 m from back to front. At the posts it is about 4.08 m
    // over the stand's height, just clear of their tops at 4 m, so its slope and their length have
    // to change together.
    const Vec3 a{back - 0.5f, height + 4.6f, -half - 1}, b{2.5f, height + 3.9f, -half - 1},
        along{0, 0, 2 * half + 2};
    mesh.Quad({a + along, {0, 0}, {}}, {a, {0, 20}, {}}, {b, {3, 20}, {}}, {b + along, {3, 0}, {}});
    mesh.Save(folder, looks);
}

// Beams over the road: the finish line's, and bridges for the people.
void BuildBridges(const std::string& folder, const TrackLine& track) {
    MeshBuilder mesh("BRIDGES");
    constexpr float beam = 1.7f;  // m, a beam's height
    const auto build = [&](float distance, float left, float right, float height, float thick, int text) {
        mesh.frame = StandingAt(track, distance, 0);
        mesh.SetMaterial("WALLMETAL");
        for (const float x : {left, right})
            mesh.Box({x - 0.25f, -1.5f, -0.25f}, {x + 0.25f, height, 0.25f}, 3);
        mesh.Box({left - 0.25f, height, -thick / 2}, {right + 0.25f, height + beam, thick / 2}, 3);
        mesh.SetMaterial("BOARDS");
        const float z = -thick / 2 - beforeWall;
        // The boards share the span evenly and keep their shape when they shrink. A span of 30 m
        // gives 3.75 and so 4 boards: each has 7.5 m of room, is 7.3 m wide and 1.0 m tall. A span
        // under 4 m gets none.
        const auto count = int(std::lround((right - left) / boardWidth));
        const float part = (right - left) / float(count), width = std::min(part - 0.2f, boardWidth);
        const float tall = boardHeight * width / boardWidth, foot = height + (beam - tall) / 2;
        for (int i = 0; i < count; ++i) {
            const float from = left + part * (float(i) + 0.5f) - width / 2, to = from + width;
            Board(mesh, text + i % 2, {from, foot, z}, {to, foot, z}, tall);
            // The ends change places on the far side, so that the text reads the right way there
            // too.
            Board(mesh, text + i % 2, {to, foot, -z}, {from, foot, -z}, tall);
        }
    };
    build(0, track.LeftEnd() - 0.5f, track.PitWall(), 5.6f, 0.8f, track.finishBoard);
    for (const float at : track.footbridges)
        build(at, track.LeftEnd() - 1.5f, track.RightEnd(at) + 1.5f, 5.8f, 3, 1);
    mesh.Save(folder, looks);
}

// --- trees and hills

constexpr int treeKinds = 4;

void BuildTrees(const std::string& folder, const TrackLine& track, const Land& land) {
    constexpr int tiles = 4;
    // The planted area grows with the square of the scale, and the number of trees with it, so the
    // woods stay as dense. A scale of 2 gives 10400 trees.
    const auto count = int(2600 * land.scale * land.scale);
    const float width = 1050 * land.scale, depth = 1200 * land.scale;
    const float left = land.middle.x - 530 * land.scale, bottom = land.middle.z - 590 * land.scale;
    std::vector<MeshBuilder> meshes;
    for (int i = 0; i < tiles; ++i) {
        meshes.emplace_back("TREES" + std::to_string(i));
        meshes.back().SetMaterial("TREES");
    }
    // A fixed seed plants the same trees on each run. Every draw moves the sequence on, so a draw
    // that is added, removed or moved changes the trees after it.
    std::minstd_rand random(7);
    const auto unit = [&] { return float(random()) / float(std::minstd_rand::max()); };
    // This box lies along the world's axes, 102 m in x and 320 m in z, and does not turn with the
    // track.
    const auto isBuilt = [&](float x, float z) {  // whether pits or grandstand stand there
        const Vec3& start = track.samples.front().position;
        return x > start.x - 40 && x < start.x + 62 && z > start.z - 230 && z < start.z + 90;
    };
    for (int planted = 0; planted < count;) {
        const float x = left + width * unit(), z = bottom + depth * unit(),
                    wood = Noise(x / 95 + 9, z / 95 + 9, 64, 2, 5);
        const float outside = land.Find(x, z).outside;
        // A rejected place does not count, so the loop goes on until the full number stands. The
        // chance follows the noise of the woods, and the added 0.06 scatters a few trees over open
        // land.
        if (outside < 9 || isBuilt(x, z) || unit() > Smooth(0.42f, 0.62f, wood) + 0.06f) continue;
        ++planted;
        const float height = 6 + 9 * unit(), half = height * 0.42f, turn = 3.14159f * unit();
        // The largest draw is exactly 1 and would give kind 4; the remainder brings it back to 0.
        const int kind = int(unit() * treeKinds) % treeKinds;
        const uint32_t tint = Gray(0.7f + 0.3f * unit());
        const float u = float(kind) / treeKinds, v = u + 1.0f / treeKinds;
        const Vec3 foot{x, land.Height(x, z) - 0.3f, z}, up{0, height, 0},
            lit = Vec3{0.25f, 1, -0.2f}.Normalized();
        MeshBuilder& mesh = meshes[size_t((z > bottom + depth / 2 ? 2 : 0) + (x > left + width / 2 ? 1 : 0))];
        // Two upright pictures crossed at right angles, so that a tree has width from whichever
        // side it is seen. Both share one normal that points mostly up, and so are lit alike.
        for (const float angle : {turn, turn + 1.5708f}) {
            const Vec3 side{half * std::cos(angle), 0, half * std::sin(angle)};
            mesh.Quad({foot - side + up, {u, 0}, lit, tint}, {foot - side, {u, 1}, lit, tint},
                      {foot + side, {v, 1}, lit, tint}, {foot + side + up, {v, 0}, lit, tint});
        }
    }
    for (const MeshBuilder& mesh : meshes) mesh.Save(folder, looks);
}

// A ridge all round, seen from inside.
void Ridge(MeshBuilder& mesh, const Vec3& middle, float radius, float lowest, float highest, int seed) {
    constexpr int parts = 120, steps = 4;
    constexpr float turn = 6.2831853f, depth = 0.3f, foot = -40;
    // Step 0 is the foot and step 4 the crest, 0.3 of the radius further out. The sine makes the
    // slope steep below and flat above. The noise takes the remainder of i, so corner 120 gets the
    // height of corner 0 and the ring closes. The picture's place uses i itself, or the last part
    // would run back through all eight repeats.
    const auto corner = [&](int i, int step) {
        const float angle = turn * float(i) / parts, part = float(step) / steps;
        const float top = std::lerp(lowest, highest, Noise(float(i % parts) * 16 / parts, 0.5f, 16, 4, seed));
        const float out = radius * (1 + depth * part);
        const float rise =
            std::sin(part * 1.5707963f) + 0.1f * Noise(float(i % parts), part * 4, parts, 2, seed);
        return Corner{middle + Vec3{out * std::cos(angle), foot + (top - foot) * rise, out * std::sin(angle)},
                      {float(i) / parts * 8, 1 - part},
                      {}};
    };
    for (int i = 0; i < parts; ++i)
        for (int step = 0; step < steps; ++step)
            mesh.Quad(corner(i + 1, step + 1), corner(i + 1, step), corner(i, step), corner(i, step + 1));
}

// Woods on the hills, and the ridges behind them.
void BuildHorizon(const std::string& folder, const Land& land) {
    MeshBuilder woods("WOODS");
    woods.SetMaterial("FOREST");
    constexpr float turn = 6.2831853f;
    for (int ring = 0; ring < 3; ++ring) {
        // Each ring is wider and taller than the one before, from 560 m and 22 m up to 700 m and
        // 32 m at a scale of 1, so that it can show above it.
        const float radius = land.scale * (560 + 70 * float(ring)), height = 22 + 5 * float(ring);
        constexpr int parts = 72;
        const auto corner = [&](int i, bool top) {
            const float angle = turn * float(i) / parts + float(ring);
            const float x = land.middle.x + radius * std::cos(angle),
                        z = land.middle.z + radius * std::sin(angle);
            const Vec3 inward = Vec3{-std::cos(angle), 1.5f, -std::sin(angle)}.Normalized();
            return Corner{{x, land.Height(x, z) - 2 + (top ? height : 0), z},
                          {float(i) * 0.5f, top ? 0.0f : 1.0f},
                          inward,
                          Gray(0.85f - 0.08f * float(ring))};
        };
        for (int i = 0; i < parts; ++i)
            woods.Quad(corner(i, true), corner(i, false), corner(i + 1, false), corner(i + 1, true));
    }
    woods.Save(folder, looks);

    MeshBuilder hills("HILLS");
    hills.SetMaterial("HILLS");
    // A farther ridge has to gain more in height than in distance, or the one in front would hide
    // it. With crests at 1.3 times the radius, the highest values at a scale of 1 give slopes of
    // 0.111, 0.118 and 0.127 from the middle. The seeds give each ridge its own outline.
    Ridge(hills, land.middle, 900 * land.scale, 70, 130, 51);
    Ridge(hills, land.middle, 1500 * land.scale, 100, 230, 52);
    Ridge(hills, land.middle, 2300 * land.scale, 120, 380, 53);
    // Ridge leaves its normals empty, so this follows the last ridge and comes before the save.
    hills.SmoothNormals(70);
    hills.Save(folder, looks);
}

// Reads one track file and fills one folder. Land and Ground keep references to the track, and
// Country one to the land, so each is made after what it reads and is gone before it. The name
// serves as the folder, as the stem of the path and camera files and, in lower case, as the track
// file to read.
void BuildTrack(const std::string& locations, const std::string& name) {
    const std::string folder = locations + name, stem = folder + "\\" + name;
    MakeDirectoryTree(folder);
    const TrackLine track("track\\" + LowerCase(name) + ".trk");
    const Land land(track);
    const Ground ground(track);
    constexpr int pieces = 6;
    for (int piece = 0; piece < pieces; ++piece) {
        MeshBuilder paved("ROAD" + std::to_string(piece)), verges("VERGE" + std::to_string(piece));
        ground.Build(paved, verges, track.length * float(piece) / pieces,
                     track.length * float(piece + 1) / pieces);
        paved.Save(folder, looks);
        verges.Save(folder, looks);
    }
    const Country country(land);
    country.BuildLand(folder);
    country.BuildHedges(folder);
    BuildWalls(folder, track);
    BuildBoards(folder, track);
    BuildStand(folder, track);
    BuildBridges(folder, track);
    BuildTrees(folder, track, land);
    BuildHorizon(folder, land);
    BuildFittings(folder, track);
    BuildFloodlights(folder, track);
    BuildOfficials(folder, track);
    WritePathFile(stem + ".aiw", track);
    WriteCameraFile(stem + ".cam", track);
    PaintTrackCards(stem, track);
    std::printf("%s: a lap of %.0f m\n", name.c_str(), track.length);
}

}  // namespace

// The root comes without a closing backslash. The shared pictures are painted once, after both
// tracks, into a folder beside theirs.
void MakeContent(const std::string& root) {
    const std::string locations = root + "\\Forgeyard\\Locations\\";
    for (const char* name : {"Larkfield", "Rookmoor"}) BuildTrack(locations, name);
    const std::string shared = locations + "Shared";
    MakeDirectoryTree(shared);
    PaintTrackPictures(shared);
    SavePlainPicture(shared);
}
