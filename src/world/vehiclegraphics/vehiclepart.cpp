/*
 * Keeps the pose of a vehicle's movable pieces in records beside their scene instances, and
 * measures the extent of meshes. Capture fills a record from an instance, SetPose changes only the
 * record, and Place writes it to the instance. The wheel code uses the measured bounds to find a
 * tyre's centre.
 */
#include "world/vehiclegraphics/vehiclepart.h"

#include <algorithm>

#include "collision/objects/instancevertices.h"
#include "scene/instance.h"
#include "scene/mesh.h"

void VehiclePart::Capture(Instance* found, bool recentre) {
    *this = {};
    if (!found) return;
    // Recentring comes before the pose is read, so that the record holds the position it leaves
    // behind.
    if (recentre) CentreInstance(*found, 0);
    instance = found;
    position = found->GetPosition();
    angles = found->GetOrientation();
    orientation.SetEuler(angles);
    attached = true;
    visible = found->IsVisible();
}

void VehiclePart::SetPose(const Vec3& newPosition, const Matrix33& newOrientation) {
    position = newPosition;
    orientation = newOrientation;
    // Place passes on the angles, not the matrix, so they must follow each new orientation.
    angles = orientation.GetEuler();
}

void VehiclePart::Place() const {
    if (attached) instance->SetPositionAndOrientation(position, angles);
}

void MeshBounds::Include(const Vec3& point) {
    for (int axis = 0; axis < 3; ++axis) {
        minimum[axis] = std::min(minimum[axis], point[axis]);
        maximum[axis] = std::max(maximum[axis], point[axis]);
    }
}

MeshBounds ComputeMeshBounds(const Instance& instance) {
    // Without any mesh at level 0, all meshes count.
    const auto isNearest = [](const auto& mesh) { return mesh->lodIn == 0; };
    const bool hasNearest = std::ranges::any_of(instance.meshes, isNearest);
    MeshBounds bounds;
    for (const auto& mesh : instance.meshes)
        if (!hasNearest || isNearest(mesh))
            for (const MeshVertex& vertex : mesh->vertices) bounds.Include(vertex.position);
    return bounds;
}

void AddPartToBounds(const Instance& instance, MeshBounds& bounds) {
    const MeshBounds own = ComputeMeshBounds(instance);
    // Empty bounds still hold FLT_MAX and -FLT_MAX, which would ruin the total.
    if (own.IsEmpty()) return;
    bounds.Include(own.minimum + instance.GetPosition());
    bounds.Include(own.maximum + instance.GetPosition());
}

void RecentreWheel(Instance* tyre, Instance* spindle, float offsetX) {
    if (!tyre) return;
    // The centre is measured once, before anything moves, so that tyre and spindle shift by the
    // same amount.
    const Vec3 centre = ComputeMeshBounds(*tyre).GetCentre() + Vec3(offsetX, 0, 0);
    for (Instance* part : {tyre, spindle}) {
        if (!part) continue;
        part->Move(centre);
        TranslateInstanceVertices(*part, centre);
    }
}
