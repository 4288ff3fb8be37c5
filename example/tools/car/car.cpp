// Writes the meshes and pictures of the car Wren: the body in two grades, its hull for collisions, wings,
// wheels, cockpit and driver.
#include <cmath>

#include "car/cards.h"
#include "car/pictures.h"
#include "car/portrait.h"
#include "foundation/units.h"
#include "kit/description.h"
#include "kit/generator.h"
#include "kit/meshbuilder.h"

namespace {

// Turns the figures of a shape file into the meshes of one car, then has its pictures and menu
// cards painted. MakeContent reads the Shape, lets NameLooks rename the shared looks and runs the
// builders, which fill a MeshBuilder and save it with this table. The renaming has to come before
// the first save, or meshes would carry the old names. Body draws into a mesh that its caller
// owns, and the same code gives the fine and the coarse body. The visible outer parts and the
// driver are also collected in portrait. The car faces -z, with y up and its left side at positive
// x.
MaterialTable looks = {
    {"WCCARBODY", {.texture = "WREN_07.TGA", .shader = "L2PAINTT0"}},
    {"WCWING", {.texture = "WREN_07WING.TGA", .shader = "L2PAINTT0"}},
    {"CARBON", {.texture = "CARBON.TGA", .shader = "L2SPECULART0"}},
    {"INTERIOR", {.texture = "CARBON.TGA", .twoSided = true}},
    {"STEEL", {.shader = "L2SPECULART0", .color = 0x50545A}},
    {"RAINLIGHT", {.texture = "RAINLIGHT.TGA", .shader = "L2NOLIGHTINGT0", .frames = 2}},
    {"HEADLAMP", {.texture = "HEADLAMP.TGA", .shader = "L2NOLIGHTINGT0", .frames = 2}},
    {"SCREEN", {.texture = "SCREEN.TGA", .shader = "L2GLASST0", .blended = true, .twoSided = true}},
    {"TYRE", {.texture = "TYRE.TGA", .shader = "L2BUMPSPECMAPT0LERPALLVERTEXALPHA", .frames = 2}},
    {"RIM", {.texture = "RIM.TGA", .shader = "L2SPECULART0", .frames = 2}},
    {"WCHELMET", {.texture = "WREN_07HELMET.TGA", .shader = "L2PAINTT0"}},
    {"SUIT", {.color = 0x24457E}},
    {"PADDING", {.color = 0x4A4C52}},
    {"GLOVES", {.color = 0x2F58A0}},
    {"GRIP", {.color = 0x3C3C40}},
    {"HUB", {.texture = "HUB.TGA"}},
    {"PANEL", {.texture = "PANEL.TGA"}},
    {"MIRROR", {.texture = "MIRROR.BMP", .shader = "L2NOLIGHTINGT0", .drawnInto = true}},
    {"SHADE", {.texture = "SHADE.TGA", .shader = "L2NOLIGHTINGT0", .blended = true}},
    {"LINE", {.texture = ""}},
};

// It is built from looks and so has to be defined after it: globals of one file are constructed in
// the order of their definitions.
Portrait portrait(looks);  // of the whole car, for the menus

// The middle of the left mirror's glass, and half its size.
constexpr Vec3 mirrorPlace{0.375f, 0.665f, -0.58f};
// The outer glass, the housing and the cockpit's mirrors all take their size from here, so that
// they fit each other.
constexpr float mirrorHalfWidth = 0.08f, mirrorHalfHeight = 0.034f;

// --- the description

struct Cut {  // a cross-section of the body
    // Half is half the width, low and high are the heights of bottom and top. Upper and lower are
    // the exponents of the outline above and below its widest point: 2 gives an ellipse, larger
    // values a squarer form. Between handles the struct as an array of floats, so a new field has
    // to be a float too.
    float z = 0, half = 0, low = 0, high = 0, upper = 2, lower = 4;
};
// A cross-section of the left side box, which Pods mirrors for the right. X is the distance of its
// middle from the car's centre line. As in Cut, only floats may be added.
struct PodCut {
    float z = 0, x = 0, half = 0, low = 0, high = 0;
};
// Y and z place the leading edge, half is half the span, and depth is the length from leading to
// trailing edge. The angle is in degrees, and a positive one raises the trailing edge.
struct WingElement {
    float z = 0, y = 0, half = 0, depth = 0, angle = 0;
};

// Body and pod have to run from nose to tail, in rising z, since Between, Start and End rely on
// it. ReadShape keeps the order in which the file gives them. The wings may be empty, and then
// BuildBody leaves their meshes without triangles.
struct Shape {
    std::string name;
    std::vector<Cut> body;
    std::vector<PodCut> pod;
    std::vector<WingElement> frontWing, rearWing;
    float cockpitMiddle = 0, cockpitHalfLength = 0.4f, cockpitHalfWidth = 0.2f;
    float frontAxle = -1.3f, rearAxle = 1.25f, track = 0.76f;
    float radius = 0.3f, frontWidth = 0.2f, rearWidth = 0.25f;
};

Shape ReadShape(const std::string& fileName) {
    Shape shape;
    ReadDescription(fileName, [&](SceneFileReader& reader) {
        // These three are made anew in each call, so nothing carries over from one cut to the
        // next, and a cut without SQUARE has the exponents 2 and 4.
        Cut cut;
        PodCut pod;
        WingElement wing;
        if (reader.ReadFloats("BODY", cut.z, cut.half, cut.low, cut.high)) {
            reader.ReadFloats("SQUARE", cut.upper, cut.lower);
            shape.body.push_back(cut);
        }
        if (reader.ReadFloats("POD", pod.z, pod.x, pod.half, pod.low, pod.high)) shape.pod.push_back(pod);
        if (reader.ReadFloats("FRONTWING", wing.z, wing.y, wing.half, wing.depth, wing.angle))
            shape.frontWing.push_back(wing);
        if (reader.ReadFloats("REARWING", wing.z, wing.y, wing.half, wing.depth, wing.angle))
            shape.rearWing.push_back(wing);
        std::ignore = reader.ReadWord("NAME", shape.name);
        reader.ReadFloats("COCKPIT", shape.cockpitMiddle, shape.cockpitHalfLength, shape.cockpitHalfWidth);
        reader.ReadFloats("WHEELS", shape.frontAxle, shape.rearAxle, shape.track);
        reader.ReadFloats("TYRES", shape.radius, shape.frontWidth, shape.rearWidth);
    });
    if (shape.name.empty()) throw std::runtime_error(fileName + ": no NAME");
    // Floor reads the fourth body cut and the last pod cut but one, and Between needs two cuts to
    // have a span, so fewer would read past the vectors.
    if (shape.body.size() < 4 || shape.pod.size() < 2)
        throw std::runtime_error(fileName + ": it takes four BODY lines and two POD lines at least");
    return shape;
}

// A smooth curve through the cuts, field by field.
template <class T>
T Between(const std::vector<T>& cuts, float z) {
    // The fields are read and written through float pointers, so T has to consist of floats alone.
    // The caller provides at least two cuts, in rising z and with no two at the same z, because
    // the differences of z are divisors below.
    static_assert(std::is_trivially_copyable_v<T> && sizeof(T) % sizeof(float) == 0);
    // Finds the span that holds z. The search ends at the last span and t is held within 0 and 1,
    // so a z beyond either end gives the end cut itself.
    size_t i = 0;
    while (i + 2 < cuts.size() && cuts[i + 1].z < z) ++i;
    const auto field = [&](size_t cut, size_t f) { return reinterpret_cast<const float*>(&cuts[cut])[f]; };
    const float z0 = cuts[i].z, z1 = cuts[i + 1].z, t = std::clamp((z - z0) / (z1 - z0), 0.0f, 1.0f);
    // The slope at a cut is measured between its two neighbours, or at an end from the cut itself
    // to its one neighbour. Spans that meet at a cut share this slope, which is why no crease
    // shows there. The factor z1 - z0 turns it into a slope over t.
    const auto slope = [&](size_t at, size_t f) {
        const size_t before = at > 0 ? at - 1 : at, after = std::min(at + 1, cuts.size() - 1);
        return (field(after, f) - field(before, f)) / (cuts[after].z - cuts[before].z) * (z1 - z0);
    };
    T result;
    // A cubic with given values and slopes at both ends. At t = 0.5 the weights are 0.5 for a and
    // b, 0.125 for ma and -0.125 for mb. The field z has the slope z1 - z0 at both ends, which
    // makes its cubic a straight line, so within the cuts the result's z is the one asked for.
    for (size_t f = 0; f < sizeof(T) / sizeof(float); ++f) {
        const float a = field(i, f), b = field(i + 1, f), ma = slope(i, f), mb = slope(i + 1, f);
        const float t2 = t * t, t3 = t2 * t;
        reinterpret_cast<float*>(&result)[f] =
            (2 * t3 - 3 * t2 + 1) * a + (t3 - 2 * t2 + t) * ma + (3 * t2 - 2 * t3) * b + (t3 - t2) * mb;
    }
    return result;
}

// A negative base with a fractional exponent would give NaN in pow, so the power is taken of the
// absolute value and the sign put back: Power(-0.25, 0.5) is -0.5.
float Power(float base, float exponent) { return std::copysign(std::pow(std::fabs(base), exponent), base); }

// --- round things

void Rod(MeshBuilder& mesh, const Vec3& from, const Vec3& to, float thick) {
    // The rod is an open prism of six sides, whose normals make it look round. From and to have to
    // differ, since their difference gives the direction.
    const Vec3 along = (to - from).Normalized();
    // The cross product needs a second direction that is not parallel to the rod. That is y, or x
    // for a rod that is nearly upright. Then a and b span the plane across the rod.
    const Vec3 a = Cross(along, std::fabs(along.y) < 0.9f ? Vec3{0, 1, 0} : Vec3{1, 0, 0}).Normalized(),
               b = Cross(along, a);
    constexpr int sides = 6;
    const auto corner = [&](const Vec3& end, int i) {
        const float angle = 2 * piF * float(i) / sides;
        const Vec3 out = a * std::cos(angle) + b * std::sin(angle);
        return Corner{end + out * (thick / 2), {float(i) / sides, 0}, out};
    };
    for (int i = 0; i < sides; ++i)
        mesh.Quad(corner(from, i), corner(to, i), corner(to, i + 1), corner(from, i + 1));
}

// An ellipsoid, cut into sides strips around the y axis and half as many bands from top to bottom:
// 20 sides give 200 quads. The normals are those of a plain ball. At i = 0 the surface faces -z
// with u at 0.5, so the picture's middle lies in front, and u runs on to 1.5, which needs a
// picture that repeats.
void Ball(MeshBuilder& mesh, const Vec3& middle, const Vec3& radii, int sides) {
    const auto corner = [&](int i, int j) {
        const float around = 2 * piF * float(i) / float(sides), up = piF * float(j) / float(sides / 2);
        const Vec3 out{std::sin(up) * std::sin(around), std::cos(up), -std::sin(up) * std::cos(around)};
        return Corner{middle + Vec3{out.x * radii.x, out.y * radii.y, out.z * radii.z},
                      {0.5f + float(i) / float(sides), float(j) / float(sides / 2)},
                      out};
    };
    for (int i = 0; i < sides; ++i)
        for (int j = 0; j < sides / 2; ++j)
            mesh.Quad(corner(i, j), corner(i, j + 1), corner(i + 1, j + 1), corner(i + 1, j));
}

// --- mirrors

constexpr int mirrorCorners = 24;

// The mirror's outline: a rectangle with round corners, whose sides lie at -1 and 1.
Vec3 MirrorOutline(int i) {
    // The small exponent pushes the points of a circle out towards a square. At i = 3, which is 45
    // degrees, both 0.707 become 0.886. An i of mirrorCorners is a full turn and leads back to the
    // start.
    const float angle = 2 * piF * float(i) / mirrorCorners;
    return {Power(std::cos(angle), 0.35f), Power(std::sin(angle), 0.35f), 0};
}

// A mirror's glass, which shows the rear view from `fromU` at its left edge to `toU` at its right.
void MirrorGlass(MeshBuilder& mesh, const Vec3& middle, float fromU, float toU) {
    // An x of 1 is the left edge and gets fromU, an x of -1 gets toU. V goes from -0.99 at the top
    // to -0.01 at the bottom, just short of the picture's borders.
    const auto corner = [&](const Vec3& at) {
        return Corner{middle + Vec3{at.x * mirrorHalfWidth, at.y * mirrorHalfHeight, 0},
                      {std::lerp(fromU, toU, (1 - at.x) / 2), -0.5f - 0.49f * at.y},
                      {}};
    };
    for (int i = 0; i < mirrorCorners; ++i)
        mesh.Triangle(corner({}), corner(MirrorOutline(i + 1)), corner(MirrorOutline(i)));
}

void MirrorHousing(MeshBuilder& mesh, const Vec3& glass) {
    // The rings lead from just behind the glass, over a rim that stands 0.004 nearer to the
    // driver, to the back of the housing. The last has scale 0, so that the shell closes in a
    // point.
    constexpr struct {
        float z, margin, scale;
    } rings[] = {{-0.003f, 0, 0.98f}, {0.004f, 0.003f, 1}, {-0.004f, 0.006f, 1},
                 {-0.04f, 0, 0.9f},   {-0.065f, 0, 0.5f},  {-0.07f, 0, 0}};
    const auto corner = [&](size_t ring, int i) {
        const auto& [z, margin, scale] = rings[ring];
        const Vec3 at = MirrorOutline(i) * scale;
        return Corner{
            glass + Vec3{at.x * (mirrorHalfWidth + margin), at.y * (mirrorHalfHeight + margin), z}, {}, {}};
    };
    for (size_t ring = 0; ring + 1 < std::size(rings); ++ring)
        for (int i = 0; i < mirrorCorners; ++i)
            mesh.Quad(corner(ring, i), corner(ring, i + 1), corner(ring + 1, i + 1), corner(ring + 1, i));
}

// --- body

class Body {
  public:
    // Description and builder are kept as references and have to outlive the Body. Along counts
    // the rows from nose to tail, around the columns on each side. Only Build uses them and needs
    // both above zero; for wings, suspension, tail or cockpit alone, 0 will do.
    Body(const Shape& description, MeshBuilder& builder, int along, int around)
        : shape(description), mesh(builder), rows(along), columns(around) {}

    void Build() {
        Hull();
        Pods();
        Floor();
    }
    void FrontWing() { Wing(shape.frontWing, 0.04f, 0.07f); }
    void RearWing();
    void Cockpit();
    void Suspension();
    void Tail();

  private:
    float Start() const { return shape.body.front().z; }
    float End() const { return shape.body.back().z; }

    // The angle from the top at which the cockpit's edge lies; 0 where the hull is closed.
    float OpeningAngle(const Cut& cut) const {
        // This is OnCut's formula for x, solved for the angle. With upper at 2, a hull half of 0.4
        // and an opening half of 0.2 it gives asin(0.5), 30 degrees. The fourth power of t keeps
        // the opening wide until near its ends. Where it would be wider than the hull, the limit
        // of 1 sets the edge at the hull's widest point.
        const float t = (cut.z - shape.cockpitMiddle) / shape.cockpitHalfLength;
        if (std::fabs(t) >= 1) return 0;
        const float x = shape.cockpitHalfWidth * std::pow(1 - t * t * t * t, 0.5f);
        return std::asin(std::min(std::pow(x / cut.half, cut.upper / 2), 1.0f));
    }

    static Vec3 OnCut(const Cut& cut, float angle) {
        // The angle is 0 at the top and pi at the bottom, and negative on the right side. The
        // widest point lies at 45 percent of the height. Above and below it the outline has its
        // own height and exponent, and both parts meet there because the cosine is 0.
        const float middle = cut.low + (cut.high - cut.low) * 0.45f, c = std::cos(angle);
        const float power = 2 / (c > 0 ? cut.upper : cut.lower),
                    height = c > 0 ? cut.high - middle : middle - cut.low;
        return {cut.half * Power(std::sin(angle), power), middle + height * Power(c, power), cut.z};
    }

    // The place of a row of the body's mesh. The rows are evenly spaced.
    float RowPlace(int row) const {
        const float t = float(row) / float(rows);
        return Start() + (End() - Start()) * t;
    }

    // A point of the body's surface. Each side of the body shows its own half of the picture, upright for
    // someone beside the car.
    Corner Point(const Cut& cut, float part, bool left) const {
        // Part goes from 0 at the cockpit's edge, or at the top where the hull is closed, to 1 at
        // the bottom. V follows the angle and not part, so the paint stays in place beside the
        // opening and is cut off by it, not squeezed.
        const float from = OpeningAngle(cut), angle = from + (piF - from) * part;
        const float along = (cut.z - Start()) / (End() - Start());
        const Vec3 point = OnCut(cut, left ? angle : -angle);
        const float v = angle / piF * 0.5f;
        return {point, {left ? along : 1 - along, left ? v : 0.5f + v}, {}};
    }

    void Hull() {
        mesh.SetMaterial("WCCARBODY");
        std::vector<float> places;
        for (int row = 0; row <= rows; ++row) places.push_back(RowPlace(row));
        for (const float edge : {-1.0f, 1.0f})  // more rows where the cockpit's opening begins and ends
            for (const float inside : {1.0f, 0.94f})
                places.push_back(shape.cockpitMiddle + edge * inside * shape.cockpitHalfLength);
        // The strips join neighbouring places, so the rows added last have to move to where they
        // belong.
        std::sort(places.begin(), places.end());
        for (size_t row = 0; row + 1 < places.size(); ++row) {
            const Cut front = Between(shape.body, places[row]), back = Between(shape.body, places[row + 1]);
            for (int i = 0; i < columns; ++i) {
                const float a = float(i) / float(columns), b = float(i + 1) / float(columns);
                mesh.Quad(Point(front, a, true), Point(front, b, true), Point(back, b, true),
                          Point(back, a, true));
                // Mirrored corners wind the other way round. Front and back change places here, so
                // that the right side faces outwards as well.
                mesh.Quad(Point(back, a, false), Point(back, b, false), Point(front, b, false),
                          Point(front, a, false));
            }
        }
        Cap(shape.body.front(), true);
        Cap(shape.body.back(), false);
    }

    // Closes an end of the hull with a fan around a point that stands out a little. The fan goes
    // all the way round in steps of the same angle as the hull's columns, so its corners meet
    // those of a closed hull. The front cap keeps the paint that Hull has set, while the back one
    // changes to CARBON, so the front has to come first.
    void Cap(const Cut& cut, bool front) {
        const Vec3 middle{0, (cut.low + cut.high) / 2, cut.z + (front ? -0.03f : 0.02f)};
        if (!front) mesh.SetMaterial("CARBON");
        for (int i = 0; i < 2 * columns; ++i) {
            const auto corner = [&](int n) {
                return Corner{OnCut(cut, piF * float(n) / float(columns)), {front ? 0.0f : 1.0f, 0.1f}, {}};
            };
            const Corner centre{middle, {front ? 0.0f : 1.0f, 0.1f}, {}};
            if (front)
                mesh.Triangle(centre, corner(i + 1), corner(i));
            else
                mesh.Triangle(centre, corner(i), corner(i + 1));
        }
    }

    void Pods() {
        // The least numbers keep the side boxes in form on the coarse body: its 11 rows and 4
        // columns give 4 and 6 here. The fine body, with 44 and 11, gets 11 and 11.
        const int podRows = std::max(rows / 4, 4), podColumns = std::max(columns, 6);
        const float start = shape.pod.front().z, end = shape.pod.back().z;
        for (const float side : {1.0f, -1.0f}) {
            const auto corner = [&](int row, int column) {
                const float t = float(row) / float(podRows), z = start + (end - start) * t;
                const PodCut cut = Between(shape.pod, z);
                const float angle = 2 * piF * float(column) / float(podColumns),
                            middle = (cut.low + cut.high) / 2;
                // The exponent turns the circle into a rectangle with round corners.
                const float x = cut.half * Power(std::sin(angle), 0.45f);
                const float y = (cut.high - cut.low) / 2 * Power(std::cos(angle), 0.45f);
                // The side box is coloured by a band of the body's picture that is below the lettering.
                const float along = (z - Start()) / (End() - Start());
                return Corner{
                    {side * (cut.x + x), middle + y, z},
                    {side > 0 ? along : 1 - along, (side > 0 ? 0.28f : 0.78f) - 0.12f * y / cut.high},
                    {}};
            };
            mesh.SetMaterial("WCCARBODY");
            for (int row = 0; row < podRows; ++row) {
                for (int i = 0; i < podColumns; ++i) {
                    // As in Hull, the mirrored side takes the rows in the opposite order to face
                    // outwards.
                    if (side > 0)
                        mesh.Quad(corner(row, i), corner(row, i + 1), corner(row + 1, i + 1),
                                  corner(row + 1, i));
                    else
                        mesh.Quad(corner(row + 1, i), corner(row + 1, i + 1), corner(row, i + 1),
                                  corner(row, i));
                }
            }
            mesh.SetMaterial("INTERIOR");  // the cooler's mouth
            // A funnel whose point lies 0.08 behind the front edge. Its winding is the same on
            // both sides of the car, which works because INTERIOR is drawn from both sides.
            const PodCut mouth = shape.pod.front();
            const Corner centre{{side * mouth.x, (mouth.low + mouth.high) / 2, mouth.z + 0.08f}, {}, {}};
            for (int i = 0; i < podColumns; ++i) mesh.Triangle(centre, corner(0, i + 1), corner(0, i));
        }
    }

    void Floor() {
        mesh.SetMaterial("CARBON");
        const float low = 0.04f, high = 0.06f;
        // The wide board ends at the last pod cut but one. The narrow one below fills the way from
        // the fourth body cut to the wide board's front, so that cut has to lie ahead of the pods.
        mesh.Box({-0.62f, low, shape.pod.front().z - 0.12f}, {0.62f, high, shape.pod[shape.pod.size() - 2].z},
                 0.25f);
        mesh.Box({-0.3f, low, shape.body[3].z}, {0.3f, high, shape.pod.front().z - 0.12f}, 0.25f);
    }

    void Element(const WingElement& wing) {
        // Thin and hollow below, as wings that press down are.
        constexpr int steps = 5;
        const float angle = wing.angle * piF / 180;
        // T goes from the leading edge at 0 to the trailing edge at 1, and camber and thickness
        // are shares of the depth. The section sags by up to 7 percent and is thickest at a third
        // of the way. At t = 0.4 its thickness is 4.7 percent, and the added 0.005 keeps the edges
        // from closing to nothing.
        const auto point = [&](float x, int i, bool top) {
            const float t = float(i) / steps, camber = -0.07f * std::sin(piF * t);
            const float thick = 0.11f * std::sqrt(t) * (1 - t) + 0.005f;
            const float along = t * wing.depth, up = (camber + (top ? thick : -thick) / 2) * wing.depth;
            return Corner{{x, wing.y + along * std::sin(angle) + up * std::cos(angle),
                           wing.z + along * std::cos(angle) - up * std::sin(angle)},
                          {x / wing.half * 0.5f + 0.5f, t},
                          {}};
        };
        for (int i = 0; i < steps; ++i) {
            mesh.Quad(point(-wing.half, i, true), point(wing.half, i, true), point(wing.half, i + 1, true),
                      point(-wing.half, i + 1, true));
            // The underside takes its corners in the opposite order so that it faces down.
            mesh.Quad(point(-wing.half, i + 1, false), point(wing.half, i + 1, false),
                      point(wing.half, i, false), point(-wing.half, i, false));
        }
    }

    // A wing whose end plates reach as far as `below` and `above` it.
    void Wing(const std::vector<WingElement>& elements, float below, float above) {
        mesh.SetMaterial("CARBON");
        for (const WingElement& element : elements) Element(element);
        mesh.SmoothNormals(42);
        // Elements must not be empty, which BuildBody checks before it calls. They have to be
        // listed from front to back, since the end plates reach from the first one's leading edge
        // to the end of the last.
        const WingElement &first = elements.front(), &last = elements.back();
        mesh.SetMaterial("WCWING");
        for (const float side : {1.0f, -1.0f}) {
            const float x = side * first.half;
            // The plates grow outwards, so on the right the outer face has the smaller x: for a
            // half of 0.7 the box goes from -0.712 to -0.7. Min and max put the lower corner first
            // on both sides.
            mesh.Box({std::min(x, x + side * 0.012f), first.y - below, first.z - 0.03f},
                     {std::max(x, x + side * 0.012f), last.y + above, last.z + last.depth + 0.02f}, 0.3f);
        }
    }

    const Shape& shape;
    MeshBuilder& mesh;
    int rows, columns;
};

void Body::RearWing() {
    Wing(shape.rearWing, 0.17f, 0.12f);
    // Wing leaves WCWING set, so the material has to be chosen again.
    mesh.SetMaterial("CARBON");
    const WingElement& wing = shape.rearWing.front();
    for (const float x : {-0.1f, 0.1f})  // the wing's pylons
        mesh.Box({x - 0.008f, 0.3f, wing.z + 0.02f}, {x + 0.008f, wing.y, wing.z + 0.2f}, 0.3f);
}

void Body::Cockpit() {
    constexpr int steps = 16;
    const float depth = 0.16f;
    // A point on the opening's edge, with t from -1 at its front to 1 at its back. It takes the
    // angle from OpeningAngle, as the hull does, so the walls, the padding and the hull follow the
    // same line.
    const auto edge = [&](float t, bool left) {
        const float z = shape.cockpitMiddle + shape.cockpitHalfLength * t;
        const Cut cut = Between(shape.body, z);
        const float angle = OpeningAngle(cut);
        return OnCut(cut, left ? angle : -angle);
    };
    // The cosine packs the steps closely at both ends, where the edge bends most: the first goes
    // from -0.999 to -0.980. The factor stays short of 1, where the opening closes and the left
    // and right edge would fall together.
    const auto place = [&](int i) { return -std::cos(piF * float(i) / steps) * 0.999f; };
    mesh.SetMaterial("INTERIOR");
    for (int i = 0; i < steps; ++i) {
        for (const bool left : {true, false}) {
            const Vec3 a = edge(place(i), left), b = edge(place(i + 1), left);
            // The walls lean inwards by a tenth on their way down.
            const Vec3 c{b.x * 0.9f, depth, b.z}, d{a.x * 0.9f, depth, a.z};
            mesh.Quad({a, {a.z, 0}, {}}, {b, {b.z, 0}, {}}, {c, {b.z, 0.4f}, {}}, {d, {a.z, 0.4f}, {}});
        }
        // The floor spans the full width of the edge above, not the narrower foot of the walls, so
        // no gap is left beside them.
        const Vec3 a = edge(place(i), true), b = edge(place(i + 1), true);
        mesh.Quad({{-a.x, depth, a.z}, {}, {}}, {{-b.x, depth, b.z}, {}, {}}, {{b.x, depth, b.z}, {}, {}},
                  {{a.x, depth, a.z}, {}, {}});
    }
    mesh.SetMaterial("PADDING");
    constexpr int padPieces = 40;
    for (int i = 0; i < padPieces; ++i) {
        // The same spacing as for the walls, in smaller pieces, because the padding's curve is
        // seen from close by.
        const auto along = [&](int n) { return -std::cos(piF * float(n) / padPieces) * 0.9999f; };
        for (const bool left : {true, false})
            Rod(mesh, edge(along(i), left), edge(along(i + 1), left), 0.016f);
    }
    // A low screen round the front of the opening.
    mesh.SetMaterial("SCREEN");
    constexpr int panes = 28;
    for (int i = 0; i < panes; ++i) {
        const auto foot = [&](int n) {
            const float turn = piF * float(n) / panes;  // from the left side over the front to the right
            // T is 0 at both sides and nearly -1 in front, so the screen stands round the front
            // half of the opening only. The 28 panes pass the middle at n = 14, where the sign of
            // the angle changes. The factor 1.04 sets the foot slightly outside the edge.
            const float t = -std::sin(turn) * 0.999f, z = shape.cockpitMiddle + shape.cockpitHalfLength * t;
            const Cut cut = Between(shape.body, z);
            const float angle = OpeningAngle(cut) * 1.04f;
            return OnCut(cut, n * 2 <= panes ? angle : -angle);
        };
        const auto top = [&](int n) {
            // The height grows from 0 at the sides to 0.085 in front, and the screen leans back by
            // 55 percent of it. At n = 7 the height is 0.06.
            const float height = 0.085f * std::sin(piF * float(n) / panes);
            return foot(n) + Vec3{0, height, height * 0.55f};
        };
        const float u = float(i) / panes, v = float(i + 1) / panes;
        mesh.Quad({top(i), {u, 0}, {}}, {foot(i), {u, 1}, {}}, {foot(i + 1), {v, 1}, {}},
                  {top(i + 1), {v, 0}, {}});
    }
    for (const float side : {1.0f, -1.0f}) {
        const Vec3 glass{side * mirrorPlace.x, mirrorPlace.y, mirrorPlace.z};
        mesh.SetMaterial("WCWING");
        MirrorHousing(mesh, glass);
        mesh.SetMaterial("STEEL");
        // This plain glass lies 0.002 behind the place where BuildCockpit puts the glass that
        // shows the rear view, as the driver sees it. At the same depth the two would flicker.
        MirrorGlass(mesh, glass - Vec3{0, 0, 0.002f}, 0, 1);
        mesh.SetMaterial("CARBON");
        Rod(mesh, {side * 0.22f, 0.5f, glass.z - 0.02f}, glass - Vec3{side * 0.03f, 0.02f, 0.025f}, 0.014f);
    }
}

void Body::Suspension() {
    mesh.SetMaterial("STEEL");
    for (const float axle : {shape.frontAxle, shape.rearAxle}) {
        for (const float side : {1.0f, -1.0f}) {
            // The outer joints of the upper and lower arms. Their x is fixed and does not follow
            // the shape's track, so a car with another track needs other numbers here.
            const Vec3 upper{side * 0.66f, 0.41f, axle}, lower{side * 0.69f, 0.18f, axle};
            // Two rods from the body meet in each joint and form a V.
            for (const float along : {-0.18f, 0.18f}) {
                Rod(mesh, {side * 0.08f, 0.34f, axle + along}, upper, 0.02f);
                Rod(mesh, {side * 0.08f, 0.17f, axle + along}, lower, 0.024f);
            }
            Rod(mesh, lower, {side * 0.07f, 0.4f, axle}, 0.018f);
            Rod(mesh, {side * 0.08f, 0.23f, axle - 0.13f}, {side * 0.68f, 0.23f, axle - 0.13f}, 0.016f);
            // Z grows towards the tail, so this picks the rear axle, provided that the front one
            // lies at or before the origin.
            if (axle > 0) Rod(mesh, {side * 0.1f, 0.3f, axle}, {side * 0.7f, 0.3f, axle}, 0.04f);
        }
    }
}

void Body::Tail() {
    mesh.SetMaterial("STEEL");
    for (const float side : {1.0f, -1.0f})
        Rod(mesh, {side * 0.1f, 0.3f, 1.3f}, {side * 0.12f, 0.33f, 1.92f}, 0.07f);
}

// --- turned parts

struct Ring {  // of a turned part: place along its axle, distance from it, v of the picture
    float x, r, v;
};

// Turns a profile about the x axis. For someone who walks along the profile, the outside lies to the left.
void Turn(MeshBuilder& mesh, const std::vector<Ring>& profile, int sides, float repeats = 1) {
    // Repeats tells how often the picture goes round the part, and a negative number runs it
    // backwards. Reversing a profile turns its faces inside out.
    const auto corner = [&](const Ring& ring, int i) {
        const float angle = 2 * piF * float(i) / float(sides);
        return Corner{{ring.x, ring.r * std::cos(angle), ring.r * std::sin(angle)},
                      {repeats * float(i) / float(sides), ring.v},
                      {}};
    };
    for (size_t j = 0; j + 1 < profile.size(); ++j)
        for (int i = 0; i < sides; ++i)
            mesh.Quad(corner(profile[j + 1], i), corner(profile[j + 1], i + 1), corner(profile[j], i + 1),
                      corner(profile[j], i));
}

// Tyre and rim are two meshes: the program overwrites the colours of a mesh that has the tyre shader.
void BuildWheel(const std::string& folder, const std::string& axle, const Vec3& leftHub, float width) {
    // The hub's height serves as the radius, so that the tyre touches the road at y = 0. The mesh
    // itself is centred on its own axle, and only the portrait gets it at the hub's place, on the
    // left and on the right.
    const float radius = leftHub.y;
    const auto save = [&](const MeshBuilder& part) {
        part.Save(folder, looks);
        for (const float x : {leftHub.x, -leftHub.x}) portrait.Add(part, {x, leftHub.y, leftHub.z});
    };
    MeshBuilder mesh("WREN_TYRE" + axle);
    const float half = width / 2, rim = radius * 0.6f;
    mesh.SetMaterial("TYRE");
    // The picture runs the other way round on the wheel's other half, so that its lettering can be read from
    // both sides of the car.
    for (const float side : {-1.0f, 1.0f}) {
        const auto ring = [&](float x, float r, float v) { return Ring{side * half * x, r, v}; };
        // Half a tyre, from the rim over the side wall to the middle of the tread, where the two
        // halves meet at v = 0.5. For a width of 0.2 and a radius of 0.3 it starts at a radius of
        // 0.18 and is widest at 0.234, 0.1 from the middle.
        std::vector<Ring> profile = {ring(0.9f, rim, 0), ring(1, radius * 0.78f, 0.16f),
                                     ring(0.97f, radius * 0.93f, 0.27f), ring(0.82f, radius, 0.36f),
                                     ring(0, radius, 0.5f)};
        // Mirroring x also swaps inside and outside. Turn wants the outside on the left of the
        // profile, so this half is walked the other way.
        if (side > 0) std::reverse(profile.begin(), profile.end());
        Turn(mesh, profile, 36, -2 * side);
    }
    mesh.SmoothNormals(50);
    save(mesh);

    mesh = MeshBuilder("WREN_RIM" + axle);
    mesh.SetMaterial("RIM");
    // A dished disc on both sides, with the picture laid flat on it.
    for (const float side : {1.0f, -1.0f}) {
        const auto corner = [&](int i, float part) {
            // The disc is 1 percent larger than the tyre's inner edge, which leaves no gap between
            // the two.
            const float angle = 2 * piF * float(i) / 24, r = rim * 1.01f * part;
            // The disc lies deepest in the middle. For a width of 0.2 it is 0.041 from the wheel's
            // centre plane there and 0.086 at the rim.
            const float dish = half * (0.86f - 0.45f * (1 - part * part * part * part));
            return Corner{
                {side * dish, r * std::cos(angle), r * std::sin(angle)},
                {0.5f + 0.5f * part * std::sin(angle), 0.5f - 0.5f * part * std::cos(angle)},
                Vec3{side, 0.25f * std::cos(angle) * part, 0.25f * std::sin(angle) * part}.Normalized()};
        };
        for (int i = 0; i < 24; ++i) {
            for (const auto& [in, out] :
                 {std::pair(0.0f, 0.45f), std::pair(0.45f, 0.8f), std::pair(0.8f, 1.0f)}) {
                // The corners change their order between the two sides, so that each disc faces
                // away from the wheel.
                if (side > 0)
                    mesh.Quad(corner(i, out), corner(i, in), corner(i + 1, in), corner(i + 1, out));
                else
                    mesh.Quad(corner(i + 1, out), corner(i + 1, in), corner(i, in), corner(i, out));
            }
        }
    }
    save(mesh);
}

void BuildDriver(const std::string& folder) {
    MeshBuilder helmet("WREN_HELMET");
    helmet.SetMaterial("WCHELMET");
    Ball(helmet, {}, {0.125f, 0.14f, 0.15f}, 20);
    helmet.Save(folder, looks);
    // The helmet is built around its own origin, so the portrait needs its place in the car. The
    // driver's mesh below already has the car's coordinates and is added without one.
    portrait.Add(helmet, {0, 0.72f, 0.17f});

    MeshBuilder driver("WREN_DRIVER");
    driver.SetMaterial("SUIT");
    Ball(driver, {0, 0.43f, 0.18f}, {0.2f, 0.17f, 0.12f}, 14);
    for (const float side : {1.0f, -1.0f}) {
        // Rods have open ends. The balls at shoulder and elbow cover them and round off the
        // joints.
        const Vec3 shoulder{side * 0.19f, 0.48f, 0.14f}, elbow{side * 0.19f, 0.42f, -0.04f},
            wrist{side * 0.13f, 0.5f, -0.2f};
        Ball(driver, shoulder, {0.065f, 0.065f, 0.07f}, 10);
        Rod(driver, shoulder, elbow, 0.09f);
        Ball(driver, elbow, {0.045f, 0.045f, 0.045f}, 8);
        Rod(driver, elbow, wrist, 0.06f);
    }
    driver.Save(folder, looks);
    portrait.Add(driver);
}

// Adds a picture that faces the driver.
void Plate(MeshBuilder& mesh, float halfWidth, float low, float high, float z) {
    // The driver looks towards -z and has positive x on the left, so u starts at the positive
    // edge. Otherwise the picture would appear mirrored.
    mesh.Quad({{halfWidth, high, z}, {0, 0}, {}}, {{halfWidth, low, z}, {0, 1}, {}},
              {{-halfWidth, low, z}, {1, 1}, {}}, {{-halfWidth, high, z}, {1, 0}, {}});
}

// The steering wheel is built flat around an origin of its own. The program turns it, and the hands turn with
// it.
void BuildSteeringWheel(const std::string& folder) {
    MeshBuilder wheel("WREN_WHEEL");
    constexpr int sides = 40, around = 10;
    const auto rim = [](int i, int j) {
        const float angle = 2 * piF * float(i) / sides, turn = 2 * piF * float(j) / around;
        const Vec3 middle{0.125f * Power(std::sin(angle), 0.85f), 0.1f * Power(std::cos(angle), 0.85f), 0};
        const Vec3 out = middle.Normalized() * std::cos(turn) + Vec3{0, 0, std::sin(turn)};
        return Corner{middle + out * 0.013f, {}, out};
    };
    for (int i = 0; i < sides; ++i) {
        // The first and the last of the 40 strips meet at the top, so the mark spans 18 degrees.
        wheel.SetMaterial(i == 0 || i == sides - 1 ? "WCWING" : "GRIP");  // a mark for straight ahead
        for (int j = 0; j < around; ++j)
            wheel.Quad(rim(i, j), rim(i + 1, j), rim(i + 1, j + 1), rim(i, j + 1));
    }
    wheel.SetMaterial("CARBON");
    wheel.Box({-0.12f, -0.025f, -0.01f}, {0.12f, 0.012f, 0.004f}, 0.1f);
    // The hub, low enough to see all of the display behind it.
    wheel.Box({-0.082f, -0.039f, -0.012f}, {0.082f, 0.027f, 0.009f}, 0.1f);
    wheel.Box({-0.015f, -0.095f, -0.01f}, {0.015f, -0.03f, 0.004f}, 0.1f);
    Rod(wheel, {0, -0.01f, -0.01f}, {0, -0.06f, -0.14f}, 0.03f);
    wheel.SetMaterial("HUB");
    // The hub's box ends at z = 0.009. The picture lies 0.001 nearer to the driver, or the box
    // would hide it or flicker through. The dash keeps the same distance between its panel and its
    // box.
    Plate(wheel, 0.08f, -0.036f, 0.024f, 0.01f);
    wheel.SetMaterial("GLOVES");
    for (const float side : {1.0f, -1.0f}) {
        Ball(wheel, {side * 0.14f, -0.008f, 0.014f}, {0.018f, 0.04f, 0.034f}, 14);
        for (const float y : {0.034f, 0.015f, -0.004f, -0.023f})  // fingers
            Ball(wheel, {side * (0.132f - 0.2f * std::fabs(y)), y, -0.006f}, {0.023f, 0.011f, 0.022f}, 10);
        Ball(wheel, {side * 0.114f, 0.022f, 0.017f}, {0.02f, 0.011f, 0.012f}, 10);  // the thumb
    }
    wheel.Save(folder, looks);
}

void BuildCockpit(const std::string& folder) {
    BuildSteeringWheel(folder);
    MeshBuilder dash("WREN_DASH");
    dash.SetMaterial("PANEL");
    Plate(dash, 0.19f, 0.465f, 0.536f, -0.4f);
    dash.SetMaterial("CARBON");
    dash.Box({-0.21f, 0.2f, -0.43f}, {0.21f, 0.5f, -0.401f}, 0.05f);
    dash.Box({-0.17f, 0.5f, -0.53f}, {0.17f, 0.537f, -0.401f}, 0.05f);
    dash.Box({-0.06f, 0.5f, -0.53f}, {0.06f, 0.568f, -0.5f}, 0.05f);  // closes the tub under its rim
    dash.Save(folder, looks);

    // Share of the rear view's width that each mirror shows. What lies straight behind is in both mirrors.
    constexpr float share = 0.33f;
    const auto mirror = [&](const char* name, float side, float fromU) {
        MeshBuilder glass(name);
        glass.SetMaterial("MIRROR");
        MirrorGlass(glass, {side * mirrorPlace.x, mirrorPlace.y, mirrorPlace.z}, fromU, fromU + share);
        glass.Save(folder, looks);
    };
    // The left mirror shows 0.21 to 0.54 of the rear view and the right one 0.46 to 0.79, so the
    // part from 0.46 to 0.54 is in both.
    mirror("LMIRROR_IN", 1, 0.54f - share);
    mirror("RMIRROR_IN", -1, 0.46f);
}

void BuildBody(const std::string& folder, const Shape& shape) {
    MeshBuilder body("WREN_BODY");
    // With the four extra rows at the opening, 44 rows and 11 columns make a hull of 1056 quads
    // without its caps. The coarse body's 11 and 4 make 120.
    Body full(shape, body, 44, 11);
    full.Build();
    full.Cockpit();
    body.SmoothNormals(42);
    // The tail's rods come after the smoothing and keep the normals that Rod gives them.
    full.Tail();
    body.Save(folder, looks);

    MeshBuilder arms("WREN_SUSPENSION");
    Body(shape, arms, 0, 0).Suspension();
    arms.Save(folder, looks);

    MeshBuilder simple("WREN_BODYLOW");  // the body as seen from farther away
    Body rough(shape, simple, 11, 4);
    rough.Build();
    simple.SmoothNormals(50);
    // The coarse body holds the suspension in the same mesh, while the fine one has a mesh of its
    // own for it.
    rough.Suspension();
    rough.Tail();
    simple.Save(folder, looks);

    MeshBuilder front("WREN_FWING"), rear("WREN_RWING");
    if (!shape.frontWing.empty()) Body(shape, front, 0, 0).FrontWing();
    if (!shape.rearWing.empty()) Body(shape, rear, 0, 0).RearWing();
    front.Save(folder, looks), rear.Save(folder, looks);  // without triangles where the car has no such wing
    // The coarse body is left out, as it would fill the same space as the fine one.
    for (const MeshBuilder* part : {&body, &arms, &front, &rear}) portrait.Add(*part);

    MeshBuilder lamp("WREN_RAINLIGHT");
    lamp.SetMaterial("RAINLIGHT");
    lamp.Box({-0.045f, 0.255f, 1.70f}, {0.045f, 0.325f, 1.765f}, 1);
    lamp.Save(folder, looks);

    // The headlamps' glass, in the flanks of the nose. The game finds it by these names.
    for (const auto& [name, side] : {std::pair("HLGLO_DS", 1.0f), {"HLGLO_PS", -1.0f}}) {
        MeshBuilder glass(name);
        glass.SetMaterial("HEADLAMP");
        Ball(glass, {side * 0.115f, 0.295f, -1.81f}, {0.034f, 0.03f, 0.05f}, 12);
        glass.Save(folder, looks);
    }

    // The daylight that the car keeps from the road, also where the sun throws no shadow.
    MeshBuilder shade("WREN_SHADE");
    constexpr float halfWidth = shadeWidth / 2, halfLength = shadeLength / 2, aboveRoad = 0.03f;
    shade.SetMaterial("SHADE");
    // The quad lies 0.03 above the road so that the two surfaces do not flicker through each
    // other.
    shade.Quad({{halfWidth, aboveRoad, -halfLength}, {0, 0}, {}},
               {{halfWidth, aboveRoad, halfLength}, {0, 1}, {}},
               {{-halfWidth, aboveRoad, halfLength}, {1, 1}, {}},
               {{-halfWidth, aboveRoad, -halfLength}, {1, 0}, {}});
    shade.Save(folder, looks);

    MeshBuilder hull("WREN_HULL");  // the body as others touch it; wheels and wings have shapes of their own
    hull.SetMaterial("LINE");
    // This box, the second and the last follow each other from nose to tail and share their end
    // planes, so no gap opens between them. That needs pods that begin behind the nose and before
    // 0.9, and a body that ends behind 0.8.
    hull.Box({-0.24f, 0.08f, shape.body.front().z}, {0.24f, 0.45f, shape.pod.front().z});
    hull.Box({-0.62f, 0.06f, shape.pod.front().z}, {0.62f, 0.6f, 0.9f});
    hull.Box({-0.15f, 0.6f, 0.35f}, {0.15f, 0.9f, 0.8f});  // it keeps the driver's head off the ground
    hull.Box({-0.3f, 0.1f, 0.9f}, {0.3f, 0.55f, shape.body.back().z + 0.1f});
    hull.Save(folder, looks);
}

// Materials and pictures with the same name are shared by all cars, so these get the car's name. The liveries
// have names of their own already, and the program knows the mirrors by theirs.
void NameLooks(const std::string& car) {
    for (auto& [material, look] : looks) {
        if (material.starts_with("WC") || look.drawnInto) continue;
        // Only the saved name changes. The key stays, so SetMaterial still finds the look by its
        // short name. For a car named Wren, CARBON is saved as Wren_CARBON with the picture
        // Wren_CARBON.TGA. This may run only once, since a second run would put the name before
        // the pictures' names again.
        look.savedName = car + "_" + material;
        // A look that names no picture of its own keeps the default one, which belongs to no car.
        if (!look.texture.empty() && look.texture != MaterialLook().texture)
            look.texture = car + "_" + look.texture;
    }
}

}  // namespace

void MakeContent(const std::string& root) {
    const std::string folder = root + "\\Forgeyard\\Vehicles\\Wren";
    MakeDirectoryTree(folder);
    const Shape shape = ReadShape("car\\wren.shape");
    NameLooks(shape.name);
    BuildBody(folder, shape);
    BuildWheel(folder, "F", {shape.track, shape.radius, shape.frontAxle}, shape.frontWidth);
    BuildWheel(folder, "R", {shape.track, shape.radius, shape.rearAxle}, shape.rearWidth);
    BuildDriver(folder);
    BuildCockpit(folder);
    PaintCarPictures(folder, shape.name);
    // The cards come last, because the portrait is complete only when body, wheels and driver have
    // been built.
    PaintCarCards(root, folder, portrait);
}
