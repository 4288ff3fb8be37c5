/*
 * Keeps what a cockpit's mirrors show in step with the driver's eye and the player file.
 * MirrorPlane is laid once from a seated eye, and GetRearviewEye later reflects the moving eye in
 * it to get the position, angles and fields of view for the rear view. CockpitMirror works apart
 * from that: it finds a mesh, remembers its vertices at rest, and shifts vertices and texture
 * coordinates whenever a setting changes. Find must have succeeded before Apply has an effect.
 */
#include "world/vehiclegraphics/mirrors.h"

#include <algorithm>

#include "camera/cameramanager.h"
#include "foundation/text.h"
#include "foundation/units.h"
#include "game/settings/plrfile.h"
#include "scene/instance.h"
#include "scene/material.h"
#include "scene/mesh.h"
#include "world/vehiclegraphics/cockpitshake.h"
#include "world/vehiclegraphics/vehiclefittings.h"

namespace {

// Moves two points away from the given one, in opposite directions along the axis, until the eye sees them
// that angle apart. Gives their distance from the given point; none when the angle is never reached.
std::optional<float> FindHalfExtent(const Vec3& eye, const Vec3& point, const Vec3& axis, float angle,
                                    float step) {
    constexpr int mostSteps = 10000;
    float before = 0;
    for (int i = 1; i <= mostSteps; ++i) {
        const float reach = float(i) * step;
        const float seen = GetAngleBetween(eye, point + axis * reach, point - axis * reach);
        // Written as a negation so that a NaN also ends the search, as does an angle that has
        // stopped growing.
        if (!(seen > before)) break;
        // Interpolates between the last two steps: with step 0.01, reach 0.03, angles 0.2 then 0.3
        // and 0.25 wanted, the result is 0.025.
        if (seen >= angle) return reach - step * (seen - angle) / (seen - before);
        before = seen;
    }
    return std::nullopt;
}

}  // namespace

float GetAngleBetween(const Vec3& eye, const Vec3& a, const Vec3& b) {
    // Rounding can push the dot product of two unit vectors just past 1, where acos would give
    // NaN.
    return std::acos(std::clamp(Dot((a - eye).Normalized(), (b - eye).Normalized()), -1.f, 1.f));
}

void MirrorPlane::Setup(const Vec3& eye, const Vec3& mirror, float width, float height) {
    const Vec3 toEye = eye - mirror;
    // The division by normal.z below needs a depth between eye and mirror. Without one, the plane
    // keeps what it held before, which is a zero normal if it was never laid.
    if (toEye.z == 0) return;
    normal = toEye.Normalized();
    const Vec3 halfway = (eye + mirror) / 2;
    // The reflecting plane passes through the halfway point. This solves its equation for z at the
    // mirror's own x and y, so that the edges are centred on the mirror as seen along z.
    const float aside = normal.x * (mirror.x - halfway.x) + normal.y * (mirror.y - halfway.y);
    point = {mirror.x, mirror.y, halfway.z - aside / normal.z};

    // The step grows with the distance to the mirror, so a far mirror takes no more steps than a
    // near one.
    const float step = std::min(width, height) * toEye.Length() * 0.03183099f;
    const auto findEdge = [&](const Vec3& axis, float angle, const Vec3& otherwise) {
        const std::optional<float> extent = FindHalfExtent(eye, point, axis, angle, step);
        return extent ? axis * *extent : otherwise;
    };
    // Level and at right angles to the normal; it cannot have zero length, because normal.z is not
    // 0 here.
    const Vec3 across = Vec3(normal.z, 0, -normal.x).Normalized();
    const Vec3 left = findEdge(across, width, {0.1f, 0, 0});
    const Vec3 top = findEdge(Cross(normal, across), height, {0, 0.1f, 0});
    edges = {point + left, point - left, point + top, point - top};
}

void CockpitMirror::Find(Instance& cockpit, std::string_view name) {
    for (const auto& candidate : cockpit.meshes) {
        if (!ContainsNoCase(candidate->name, name)) continue;
        // Apply rewrites the vertices later, so the mesh must be made deformable first. If several
        // names match, the last mesh is the one kept.
        candidate->SetDeformable(true);
        mesh = candidate.get();
    }
}

void CockpitMirror::RememberVertices() {
    // Must run before the first move: Apply always starts from these values, so offsets and zooms
    // do not add up from one setting to the next.
    for (const MeshVertex& vertex : mesh->vertices)
        rest.push_back({vertex.position, vertex.uv[0][0], vertex.uv[0][1]});
    for (const MeshPart& part : mesh->parts)
        if (part.material && TextEqualNoCase(part.material->name, "MIRROR"))
            for (int i = 0; i < part.vertexCount; ++i) rest[size_t(part.firstVertex + i)].isGlass = true;
}

void CockpitMirror::Apply(const Setting& setting) {
    // The exchange stores the new setting and compares the old one. A first call with the default
    // setting therefore leaves the mesh untouched, which is right because the default maps each
    // vertex to itself.
    if (!mesh || std::exchange(applied, setting) == setting) return;
    if (rest.empty()) RememberVertices();
    for (size_t i = 0; i < rest.size(); ++i) {
        mesh->SetVertexPosition(int(i), rest[i].position + setting.offset);
        if (!rest[i].isGlass) continue;
        float(&uv)[2] = mesh->vertices[i].uv[0];
        // Zooms about the middle of the picture, which lies at u 0.5 and v -0.5. With size 0.5 and
        // horizontal 0.1, a u of 1 becomes 0.85.
        uv[0] = (rest[i].u - 0.5f) * setting.size + 0.5f + setting.horizontal;
        uv[1] = (rest[i].v + 0.5f) * setting.size - 0.5f + setting.vertical;
    }
    mesh->ComputeOrientedBounds(true);
}

// --- the mirrors of a vehicle ---------------------------------------------------------------------

VehicleGraphics::RearviewEye VehicleGraphics::GetRearviewEye() const {
    enum MovingRearview { movesEye = 1, turnsAndZooms = 2, ignoresHeadTracking = 4 };
    const PlayerFile& profile = *playerFile;
    const MirrorPlane& plane = fittings->mirrorPlane;
    RearviewEye view{{ToWorld(fittings->info.mirrorPosition), body.angles},
                     profile.rearviewWidth * radiansPerDegreeF,
                     profile.rearviewHeight * radiansPerDegreeF};
    const int32_t moving = profile.movingRearview;
    if (viewMode != VehicleViewMode::cockpit || plane.normal == Vec3() || moving == 0) return view;

    Vec3 eye = GetSeatedEye(*this) + GetCockpitShake(*this).offset +
               Vec3(profile.mirrorAdjustmentHoriz, profile.mirrorAdjustmentVert, 0);
    if (!cameraManager->IsFreeLookOn() && !(moving & ignoresHeadTracking)) eye -= GetHeadTrackingOffset();
    // From here on the view is that of the eye's mirror image, still in the vehicle's axes.
    const Vec3 image = plane.Reflect(eye);
    if (moving & movesEye) view.position = ToWorld(image);
    if (moving & turnsAndZooms) {
        const Vec3 direction = (plane.point - image).Normalized();
        const Vec3 side = Cross(Vec3(0, 1, 0), direction).Normalized();
        Matrix33 turn;
        turn.SetColumn(0, side), turn.SetColumn(1, Cross(direction, side)), turn.SetColumn(2, direction);
        view.angles = (body.orientation * turn).GetEuler();
        // The edges were laid with the saved angles, so only the change since then may count: 40
        // saved and 50 now widens the view by 1.25.
        const auto zoom = [](const PFFloat& angle) {
            return angle.saved > 0 ? angle.current / angle.saved : 1;
        };
        const auto& [left, right, top, bottom] = plane.edges;
        view.horizontalFov = GetAngleBetween(image, left, right) * zoom(profile.rearviewWidth);
        view.verticalFov = GetAngleBetween(image, top, bottom) * zoom(profile.rearviewHeight);
    }
    return view;
}

void VehicleGraphics::SetupMirrorPlane(const Vec3& eyeOffset) {
    // Uses the saved angles rather than the current ones, because GetRearviewEye multiplies by
    // their ratio afterwards.
    fittings->mirrorPlane.Setup(eyePoint + eyeOffset, fittings->info.mirrorPosition,
                                playerFile->rearviewWidth.saved * radiansPerDegreeF,
                                playerFile->rearviewHeight.saved * radiansPerDegreeF);
    mirrorEdges = fittings->mirrorPlane.edges;
}

void VehicleGraphics::UpdateCockpitMirrors() {
    const PlayerFile& p = *playerFile;
    // The order is the one in which ModelSurvey::FindCockpit fills the array.
    auto& [left, centre, right] = fittings->mirrors;
    left.Apply({p.leftMirrorHoriz, p.leftMirrorVert, p.leftMirrorSize, {}});
    centre.Apply({p.centerMirrorHoriz,
                  p.centerMirrorVert,
                  p.centerMirrorSize,
                  {p.mirrorPhysicalX, p.mirrorPhysicalY, p.mirrorPhysicalZ}});
    right.Apply({p.rightMirrorHoriz, p.rightMirrorVert, p.rightMirrorSize, {}});
}
