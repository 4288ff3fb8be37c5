// A body is moved in the physics editor, and the constraints' attachments on it stay or go along.
#include "devtools/physicseditor/editormodel.h"

using namespace pTavik;
using Constraint = pmBaseConstraint;

namespace {

// Rewrites the constraint's anchors and axes on a body that is about to take this pose, so that they keep
// their place in the world.
void KeepAttachments(Constraint& constraint, const pmRigidBody& body, const Matrix33d& orientation,
                     const Vec3d& position) {
    constexpr size_t endOfVector[Constraint::vectorCount] = {0, 0, 0, 1, 0, 1, 2};
    const pmEnds ends = GetEnds(constraint);
    const Matrix33d change = Transposed(orientation) * body.orientation;
    const Vec3d shift = orientation.TransposeTimes(body.position - position);
    if (const auto offset = constraint.GetOriOffset(); offset && ends[0] == &body)
        constraint.SetOriOffset(change * *offset);

    // All vectors are read before any is set: a hinge makes its other axes anew when the first is set.
    std::array<std::optional<Vec3d>, Constraint::vectorCount> vectors;
    for (size_t n = 0; n < vectors.size(); ++n)
        if (ends[endOfVector[n]] == &body) vectors[n] = constraint.GetVectorParam(int(n));
    for (size_t n = 0; n < vectors.size(); ++n)
        if (vectors[n])
            constraint.SetVectorParam(
                int(n), change * *vectors[n] + (n >= Constraint::LocalOffsetA ? shift : Vec3d()));
}

}  // namespace

void EditorModel::MoveBody(pmRigidBody& body, const Matrix33d& orientation, const Vec3d& position) {
    if (!OffsetsStayLocal)
        for (const auto& edited : constraints)
            KeepAttachments(*edited->constraint, body, orientation, position);
    body.position = position;
    if (orientation != body.orientation) body.SetOrientation(orientation);
}
