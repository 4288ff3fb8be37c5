// What a view leaves out: instances and meshes outside its frustum, beyond its reach, or of another level of
// detail.
#include "scene/instance.h"
#include "scene/mesh.h"
#include "scene/view.h"

// Sets `visibleInView` and `crossing` anew for this view. An instance without children returns
// true before anything is measured; one with children is tested as a whole by its sphere, then by
// its box.
bool Instance::Cull(View& view) {
    if (flags & (stamp | billboard)) UpdateTransform(&view);
    flags &= ~crossing;
    if (!(flags & hasChildren)) {
        if (!parent) flags |= visibleInView;
        return true;
    }
    flags &= ~visibleInView;
    const float reach = view.cornerDistance + radius;
    const bool mirrored = flags & reflected;
    if (DistanceSquared(worldCentre, view.eyePoint) > reach * reach && !mirrored) return false;

    // The planes face outwards, so a positive distance lies outside. With a radius of 2, a centre
    // at 3 is outside, one at 1 or -1 crosses the plane, and one at -3 is inside.
    const auto isOutside = [&](const Vec3& centre) {
        for (const Plane& plane : view.worldPlanes) {
            const float distance = plane.Distance(centre);
            if (distance > radius) return true;
            if (distance > -radius) flags |= crossing;
        }
        return false;
    };
    if (isOutside(worldCentre) && !(mirrored && !isOutside(TransformPoint(localCentre, mirroredMatrix))))
        return false;
    // The box can still rule out an instance whose sphere crosses a plane. Reflected ones skip
    // this, as these corners say nothing about the mirror image.
    if (flags & crossing && !mirrored && !box.IsEmpty()) {
        for (const Plane& plane : view.worldPlanes) {
            const auto isInFront = [&](const Vec3& corner) { return plane.Distance(corner) > 0; };
            if (std::all_of(std::begin(box.transformed), std::end(box.transformed), isInFront)) return false;
        }
    }
    flags |= visibleInView;
    return true;
}

bool Instance::Cull(View& view, Mesh& mesh) {
    // A hidden mesh is brought up to date as well: the meshes after it in a chain of detail levels measure
    // their distance from its centre.
    if (IsMoveable() || mesh.skeleton) {
        if (mesh.skeleton) mesh.UpdateSkeleton();
        mesh.GetWorldCenter();
        mesh.TransformBox();
    }
    if (mesh.flags & Mesh::hidden) {
        mesh.flags |= Mesh::culled;
        return false;
    }
    uint32_t result = mesh.CullSphere(view, mesh.worldCentre);
    if (result == Mesh::crossing) result = mesh.CullBox(view);
    // A mesh outside the frustum may still show in the mirror, so it is tested again at its
    // mirrored place. One out of range is not, since the range does not depend on the point
    // tested.
    if (result & Mesh::culled && !(result & Mesh::outOfRange) && mesh.flags & Mesh::reflected) {
        result = mesh.CullSphere(view, TransformPoint(mesh.localCentre, mirroredMatrix));
        if (result == Mesh::crossing) {
            // A copy, so that the mesh's own box keeps its unmirrored corners.
            BoundingBox mirrored = mesh.box;
            mirrored.Transform(mirroredMatrix);
            result = mesh.CullBox(view, mirrored);
        }
    }
    return !(result & (Mesh::outOfRange | Mesh::culled));
}

uint32_t Mesh::CullSphere(const View& view, const Vec3& point, bool useLod) {
    constexpr int farPlane = 5;
    flags &= ~(outOfRange | crossing | culled);
    if (planeCount > 4) {
        const float reach = view.cornerDistance + radius;
        if (view.worldPlanes[farPlane].Distance(point) > radius ||
            DistanceSquared(point, view.eyePoint) > reach * reach) {
            flags |= culled;
            return culled;
        }
    }
    if (useLod) {
        const float scale = (instance ? instance->lodScale : 1) * view.lodFactor;
        const float in = lodIn * scale, out = lodOut * scale;
        const float lodSquared = DistanceSquared(*sortCentre, view.eyePoint);
        // The near end is exclusive and the far end inclusive: with ranges of 0 to 10 and 10 to
        // 50, a distance of exactly 10 passes only the first. A near end of 0 is not tested.
        if (lodSquared > out * out || (in > 0 && lodSquared <= in * in)) {
            flags |= outOfRange | culled;
            return outOfRange | culled;
        }
    }
    for (int i = 0; i < planeCount; ++i) {
        const float distance = view.worldPlanes[i].Distance(point);
        if (distance > radius) {
            flags |= culled;
            return culled;
        }
        if (distance > -radius) flags |= crossing;
    }
    return flags & crossing;
}

// Needs up-to-date transformed corners. Only a box with all eight in front of one and the same
// plane is culled, so one beyond an edge of the frustum may be kept though none of it is inside.
uint32_t Mesh::CullBox(const View& view, const BoundingBox& tested) {
    flags &= ~(outOfRange | crossing | culled);
    for (int i = 0; i < planeCount; ++i) {
        int inFront = 0;
        for (const Vec3& corner : tested.transformed) inFront += view.worldPlanes[i].Distance(corner) > 0;
        if (inFront == 8) {
            flags = (flags & ~crossing) | culled;
            return culled;
        }
        if (inFront > 0) flags |= crossing;
    }
    return flags & crossing;
}

// These leave out the view's `lodFactor`, which `CullSphere` multiplies in.
float Mesh::GetLodIn() const { return lodIn * (instance ? instance->lodScale : 1); }
float Mesh::GetLodOut() const { return lodOut * (instance ? instance->lodScale : 1); }
float Mesh::GetShadowRange() const { return shadowRange * (instance ? instance->lodScale : 1); }

// Overwrites the scale of the whole tree below, whatever the children had.
void Instance::SetLodScale(float value) {
    lodScale = value;
    for (const auto& child : children) child->SetLodScale(value);
}
