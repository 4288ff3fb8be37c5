// A body is moved in the physics editor, and the constraints' attachments on it stay or go along.
#include "devtools/physicseditor/editormodel.h"

using namespace pTavik;
using Constraint = pmBaseConstraint;

namespace {

// Rewrites what the constraint has on the body, so that it stays in the world when the body takes this pose.
void KeepAttachments(Constraint& constraint, const pmRigidBody& body, const Matrix33d& orientation,
                     const Vec3d& position) {
    constexpr size_t endOfVector[Constraint::vectorCount] = {0, 0, 0, 1, 0, 1, 2};
    const pmEnds ends = GetEnds(constraint);
    const Matrix33d change = Transposed(orientation) * body.orientation;
    const Vec3d shift = orientation.TransposeTimes(body.position - position);
    if (const auto offset = constraint.GetOriOffset(); offset && ends[0] == &body)
        constraint.SetOriOffset(change * *offset);

    // All are read first: a hinge makes its other axes anew when the first is set.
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
