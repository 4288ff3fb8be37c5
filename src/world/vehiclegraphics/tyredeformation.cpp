/*
 * Feeds the tyre shader with the ground plane under each wheel and with samples of the tread's
 * shape. Setup colours the vertices with the place of their sample and enters the mesh's parts in
 * a table; when a part is drawn, the shader's callback looks up its tyre there and sends that
 * tyre's constants. PushSamples writes new samples into the same constants between draws. A tyre
 * must therefore have its profile first, then its setup, and it leaves the table when it is
 * destroyed.
 */
#include "world/vehiclegraphics/tyredeformation.h"

#include <bit>
#include <map>
#include <numbers>

#include "camera/cameramanager.h"
#include "collision/mesh/collisionmesh.h"
#include "foundation/linear.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "render/renderdevice.h"
#include "render/shaders/shader.h"
#include "scene/instance.h"
#include "scene/material.h"
#include "scene/mesh.h"
#include "vehicle/framestate.h"
#include "world/specialfx.h"
#include "world/vehiclegraphics/deformation.h"
#include "world/vehiclegraphics/sizeinview.h"
#include "world/vehiclegraphics/vehiclefittings.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

// The tyre that a drawn part belongs to. Main thread only.
std::map<const MeshPart*, TyreDeformation*> tyreCallbackTable;

// An identity matrix, a ground without a direction, the radii, and numbers for unpacking the samples.
constexpr std::array<float, TyreDeformation::firstSamples> constantsAtRest = {
    1,       0,      0,    0,    0, 1, 0,   0,  0,
    0,       1,      0,    0,    0, 0, 1,   0,  0,
    0,       0,      0,    0,    0, 0, 0,   0,  0.016129032f,
    0.001f,  1e-18f, 0.9f, 0.9f, 8, 1, 127, 32, 512,
    8388608, 16384,  32,   16};

// Holds the points whose dot product with the unit normal equals `distance`.
struct GroundPlane {
    Vec3d normal;
    double distance;
};

// Fits a plane to the points, by least squares of the heights.
GroundPlane FitGroundPlane(std::span<const Vec3d> points) {
    // Sums up the normal equations for height = a x + b z + c. The last column is the right-hand
    // side, and holds a, b and c once they are solved.
    double equations[3][4] = {};
    for (const Vec3d& point : points) {
        const double terms[4] = {point.x, point.z, 1, point.y};
        for (int row = 0; row < 3; ++row)
            for (int column = 0; column < 4; ++column) equations[row][column] += terms[row] * terms[column];
    }
    // Points on one line fix no plane, so a level one through the first point is taken. The span
    // must not be empty.
    if (SolveLinear3(equations) != 0) return {{0, 1, 0}, points[0].y};
    const Vec3d normal = Vec3d(-equations[0][3], 1, -equations[1][3]).Normalized();
    // As the normal is (-a, 1, -b) made unit length, its y is the factor that scales c too. With a
    // = 0.75, b = 0 and c = -0.4 the normal is (-0.6, 0.8, 0) and the distance -0.32.
    return {normal, equations[2][3] * normal.y};
}

// The plane of a triangle of the road as it is drawn, relative to the centre. The triangle that the cars
// drive on has been smoothed.
GroundPlane GetDrawnPlane(const CollisionTriangle& triangle, const Vec3d& centre) {
    const CollisionMesh& track = TrackCollisionMesh;
    Vec3d a = track.GetCorner(triangle, 0), b = track.GetCorner(triangle, 1),
          c = track.GetCorner(triangle, 2);
    const Mesh* const mesh =
        triangle.source < track.sources.size() ? track.sources[triangle.source].mesh : nullptr;
    // The corners from the collision mesh stay in use when the triangle has no source mesh, when
    // that mesh can move, or when it doesn't yield the triangle.
    if (Vec3 p, q, r; mesh && !mesh->IsMoveable() && mesh->GetTriangle(int(triangle.triangleIndex), p, q, r))
        a = Vec3d(p), b = Vec3d(q), c = Vec3d(r);
    const Vec3d normal = Cross(c - a, b - a).Normalized();
    return {normal, Dot(a - centre, normal)};
}

}  // namespace

TyreDeformation::TyreDeformation(const WheelCollisionProfile& shape)
    : profile(shape), constants(constantsAtRest.begin(), constantsAtRest.end()) {
    // Sample 0 has the low half of the first word, and after it each word holds an odd sample and
    // the next even one, hence the + 2. The size is rounded up to whole registers of four floats:
    // 100 samples need 91 words, which become 92.
    const size_t words = firstSamples + (SampleCount() + 2) / 2;
    constants.resize((words + 3) / 4 * 4, 2);  // the bits of the float 2 hold two samples of 0
    constants[innerRadius] = profile.rimSize;
    constants[outerRadius] = profile.radius;
    // Until a ground is found, the plane just touches the bottom of the tyre.
    constants[groundDistance] = -profile.radius;
}

TyreDeformation::~TyreDeformation() {
    // The table holds plain pointers, so an entry left behind would lead the callback to a
    // destroyed tyre.
    std::erase_if(tyreCallbackTable, [this](const auto& entry) { return entry.second == this; });
}

// --- the tyre's vertices --------------------------------------------------------------------------

void TyreDeformation::Setup(const VehicleGraphics& owner, const VehiclePart& tyrePart) {
    graphics = &owner, part = &tyrePart;
    if (!part->instance) return;
    const auto usesShader = [](const MeshPart& drawn) {
        return drawn.material && TextEqualNoCase(drawn.material->GetShaderName(), shaderName);
    };
    // One part with the shader is enough to tag the whole mesh, as the vertices are coloured by
    // mesh and not by part.
    for (const auto& mesh : part->instance->meshes)
        if (std::ranges::any_of(mesh->parts, usesShader)) TagMesh(*mesh);
}

void TyreDeformation::TagMesh(Mesh& mesh) {
    for (int i = 0; i < mesh.GetVertexCount(); ++i) {
        const Vec3 position = mesh.GetVertexPosition(i);
        constants[meshRadius] = std::max(constants[meshRadius], std::hypot(position.y, position.z));
        mesh.SetVertexColor(i, GetVertexTag(position));
    }
    for (const MeshPart& drawn : mesh.parts) tyreCallbackTable[&drawn] = this;
}

// The top byte holds the profile point plus one, so 0 there marks a vertex without a sample. The
// two bytes below it hold the index of the angle's first sample, split into its remainder by 256
// and twice its quotient.
uint32_t TyreDeformation::GetVertexTag(const Vec3& position) const {
    constexpr uint32_t plain = 128;
    const float radius = std::hypot(position.y, position.z);
    if (!(radius > profile.rimSize) || profile.count == 0 || profile.points.size() < 2) return plain;
    const int point = FindProfilePoint(position.x, radius);
    if (point < 0) return plain;
    const float turns = std::atan2(-position.y, -position.z) / (2 * std::numbers::pi_v<float>);
    // Adding the count first keeps the remainder from going negative: with 60 angles, -0.25 turns
    // gives 60 - 15 = 45.
    const int angle = (profile.count + RoundFloatToInt(turns * float(profile.count))) % profile.count;
    const auto row = uint32_t(size_t(angle) * profile.points.size());  // the first sample at this angle
    // With 12 points to an angle, angle 45 starts at sample 540, stored as 540 / 256 * 2 = 4 and
    // 540 % 256 = 28.
    return plain | (row / 256 * 2 % 256) << 8 | row % 256 << 16 | uint32_t(point + 1) << 24;
}

// The point of the tread's profile that is nearest to a vertex; -1 for a vertex that lies off the tread.
int TyreDeformation::FindProfilePoint(float x, float radius) const {
    using Point = WheelCollisionProfile::Point;
    const auto apart = [](const Point& a, const Point& b) {  // squared distance
        return (a.lateral - b.lateral) * (a.lateral - b.lateral) +
               (a.radial - b.radial) * (a.radial - b.radial);
    };
    const auto& points = profile.points;
    const Point vertex{x, -radius};
    const auto nearest =
        std::ranges::min_element(points, {}, [&](const Point& p) { return apart(p, vertex); });
    // The first and the last point reach only half as far.
    const bool first = nearest == points.begin(), last = nearest + 1 == points.end();
    // A vertex is off when it lies beyond the nearest point's reach and also farther from the
    // neighbour than the two points are from each other. The distances are squared, so a share of
    // 0.25 means half the step.
    const auto isOff = [&](const Point& neighbour, float share) {
        const float step = apart(*nearest, neighbour);
        return apart(*nearest, vertex) > step * share && apart(neighbour, vertex) > step;
    };
    if (first ? isOff(nearest[1], 0.25f) : isOff(nearest[-1], 1)) return -1;
    if (last ? isOff(nearest[-1], 0.25f) : isOff(nearest[1], 1)) return -1;
    return int(nearest - points.begin());
}

// Writes samples into the shader's constants. Two samples of 14 bits share a word; its other bits make it a
// normal float.
void TyreDeformation::PushSamples(std::span<const uint16_t> ring, size_t start, size_t count) {
    constexpr uint32_t low = 0x3FFF, high = low << 14, two = 0x40000000;
    const size_t samples = SampleCount();
    if (samples == 0 || samples > ring.size()) return;
    for (size_t n = start % samples; count > 0;) {
        // An odd sample goes into the high half of its word and the even one after it into the low
        // half. Starting at 3 with a count of 3, samples 3 and 4 fill one word, then 5 replaces
        // the high half of the next and leaves its low half alone.
        float& word = constants[firstSamples + (n + 1) / 2];
        const uint32_t bits = std::bit_cast<uint32_t>(word), sample = ring[n] & low;
        const bool both = n % 2 && count > 1 && n + 1 < samples;
        const uint32_t other = both ? ring[n + 1] : bits;
        // Bit 30 is set and bits 28 and 29 are clear, so the exponent field stays between 128 and
        // 159 and no sample can make an infinity or a NaN.
        word = std::bit_cast<float>(two | (n % 2 ? sample << 14 | (other & low) : (bits & high) | sample));
        count -= 1 + both, n += 1 + both;
        // A pair is written only if both samples lie inside the ring, so n can reach the end but
        // never pass it.
        if (n == samples) n = 0;
    }
}

// --- drawing --------------------------------------------------------------------------------------

void TyreDeformation::InstallCallback() {
    const Shader* const shader = renderDevice->FindShader(shaderName, false);
    if (const ShaderPass* const pass = shader ? shader->GetPass(0) : nullptr; pass && pass->vertex)
        pass->vertex->SetCallback(
            pass->vertex->constants | userDefinedConstants,
            [](VertexShader&, View*, MeshPart* drawn) { TyreShaderPassCallback(drawn); });
}

// A part that is nobody's tyre must not take the shape of the tyre that was drawn before it.
void TyreDeformation::TyreShaderPassCallback(const MeshPart* drawn) {
    // The table is filled by Setup, so a tyre found here already has its owner and its part.
    const auto entry = tyreCallbackTable.find(drawn);
    const std::span<const float> values =
        entry == tyreCallbackTable.end() ? constantsAtRest : entry->second->PrepareConstants();
    SetVertexShaderConstants(firstRegister, values.data(), int(values.size() / 4));
}

std::span<const float> TyreDeformation::PrepareConstants() {
    constexpr float smallestSize = 0.018f;  // of the screen's height
    const Vec3 centre = graphics->ToWorld(part->position);
    const View* const view = cameraManager->GetActiveView();
    const bool near = view && ProjectedSizeFactor(centre, *view, profile.radius) > smallestSize;
    constants[groundDistance] = -profile.radius;
    if (near && part->attached) {
        UpdateTyreGroundPlane(centre);
        // Two inverse rotations take the normal from the world to the body and from there to the
        // tyre, where the mesh's vertices are.
        const Vec3 normal =
            part->orientation.TransposeTimes(graphics->body.orientation.TransposeTimes(ground.normal));
        for (int axis = 0; axis < 3; ++axis) constants[size_t(groundNormal + axis)] = normal[axis];
        constants[groundDistance] = ground.distance + playerFile->tireGroundOffset.current;
    }
    // The smoothing of the road may have lifted the car, so the tyre is made a little larger.
    constants[outerRadius] = profile.radius + std::min(0.01f, float(specialFX->heightFilterPasses) *
                                                                  specialFX->heightFilterMaxOffset / 2);

    const bool whole = near && graphics->IsViewed() && playerFile->fullTireShader;
    constants[showsSamples] = whole;
    if (whole) return constants;
    // Enough registers for the samples of the first angle: 12 points give 48 floats, and their
    // last sample lies in float 46. The upload is much shorter than the whole ring when there are
    // many angles.
    const size_t firstRow = std::min(constants.size(), 4 * (profile.points.size() / 8 + 11));
    // 0x4001 sets the lowest bit of both samples in a word, so neither of them is 0.
    if (!playerFile->fullTireShader)
        for (size_t i = firstSamples; i < firstRow; ++i)
            constants[i] = std::bit_cast<float>(std::bit_cast<uint32_t>(constants[i]) | 0x4001);
    return std::span(constants).first(firstRow);
}

// Finds the plane through the ground at the corners of a small square under the wheel.
void TyreDeformation::UpdateTyreGroundPlane(const Vec3& wheelCentre) {
    // A ground found within about 1 mm of here is kept, which spares the query when several parts
    // of one tyre are drawn or the car stands still. The far-off starting centre makes the first
    // call go through.
    if ((wheelCentre - ground.centre).LengthSquared() <= 1.0000001e-6f) return;
    constexpr double half = 0.1, deepest = 5, noGround = -1e17;  // m
    const Vec3d centre(wheelCentre), corner = centre - Vec3d(half, 0, half);
    std::array<Vec3d, 4> samples, kept;
    std::array<const CollisionTriangle*, 4> triangles{};
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = {corner.x + 2 * half * double(i / 2), noGround, corner.z + 2 * half * double(i % 2)};
    walls.clear();
    TrackCollisionMesh.SampleHeightGrid(corner, 2, 2 * half, samples.data(), triangles.data(), walls);

    std::optional<GroundPlane> plane;
    size_t count = 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        if (!triangles[i]) continue;
        const GroundPlane drawn = GetDrawnPlane(*triangles[i], centre);
        // The first triangle's plane serves when fewer than three corners give a usable point.
        if (!plane) plane = drawn;
        Vec3d point = samples[i] - centre;
        if (const Vec3d& n = drawn.normal; n.y > 0) {
            // Solves the drawn plane for the height at this corner. A plane that is upright or
            // faces down has no such height, and the sampled one is kept.
            point.y = (drawn.distance - n.x * point.x - n.z * point.z) / n.y;
            if (triangles[i]->surface < specialFX->materials.size())
                point.y -= specialFX->materials[triangles[i]->surface].sink;
        }
        // Ground more than 5 m below the tyre's lowest point is ignored, so that a corner over a
        // drop doesn't tilt the plane.
        if (point.y > -constants[meshRadius] - deepest) kept[count++] = point;
    }
    if (count >= 3) plane = FitGroundPlane(std::span(kept).first(count));
    // With no triangle at all, the ground is level and just touches the mesh.
    const auto [normal, distance] = plane.value_or(GroundPlane{{0, 1, 0}, -constants[meshRadius]});
    ground = {wheelCentre, Vec3(normal), float(distance)};
}

void VehicleGraphics::SetTyreProfiles(const std::array<WheelCollisionProfile, 4>& profiles) {
    fittings->deformation.SetTyreProfiles(profiles);
}

// The new tyres know neither their owner nor their part, and the old ones take their table entries
// with them, so Setup has to run again before the new shapes are drawn.
void VehicleDeformation::SetTyreProfiles(const std::array<WheelCollisionProfile, 4>& profiles) {
    for (size_t i = 0; i < tyres.size(); ++i) tyres[i] = std::make_unique<TyreDeformation>(profiles[i]);
}

// Passes on just the part of the ring that the record marks as used. A wheel without a tyre object
// is ignored.
void VehicleDeformation::PushTyreDeflection(int wheel, const FrameWheelRecord& record) {
    if (TyreDeformation* const tyre = tyres[size_t(wheel)].get())
        tyre->PushSamples(record.samples, size_t(record.firstSample), size_t(record.usedSamples));
}
