// The articulated model at work: solving for the constraint forces, stepping and moving.
//
// The solver finds the forces that make every row's acceleration cancel its error: A lambda = b with
// A = J M^-1 Jt over all constraint rows.
#include "physics/model.h"

#include "foundation/text.h"
#include "physics/modelsolver.h"

void pmModelJoint::UpdateLinks() {
    positiveLink->worldOffset = positiveBody->orientation * positiveLink->localOffset;
    negativeLink->worldOffset = negativeBody->orientation * negativeLink->localOffset;
}

void pmModelHinge::UpdateLinks() {
    positiveLink->worldPerpendicular1 = positiveBody->orientation * positiveLink->perpendicular1;
    positiveLink->worldPerpendicular2 = positiveBody->orientation * positiveLink->perpendicular2;
    // The other side's perpendiculars follow about its own axis.
    const Vec3d& axis = negativeLink->axis;
    const Vec3d first = negativeBody->orientation.TransposeTimes(positiveLink->worldPerpendicular1);
    negativeLink->perpendicular2 = Cross(axis, first);
    negativeLink->perpendicular1 = Cross(negativeLink->perpendicular2, axis);
    negativeLink->worldPerpendicular1 = negativeBody->orientation * negativeLink->perpendicular1;
    negativeLink->worldPerpendicular2 = negativeBody->orientation * negativeLink->perpendicular2;
}

Vec3d pmModelHinge::AxisError() const {
    return RotationVectorBetween(negativeBody->orientation * negativeLink->axis,
                                 positiveBody->orientation * positiveLink->axis);
}

void pmModelBar::UpdateLinks() {
    positiveLink->worldOffset = positiveBody->orientation * positiveLink->localOffset;
    negativeLink->worldOffset = negativeBody->orientation * negativeLink->localOffset;
    positiveLink->direction = negativeLink->direction =
        ((positiveBody->position + positiveLink->worldOffset) -
         (negativeBody->position + negativeLink->worldOffset))
            .Normalized();
}

void pmModelBar::ResetLength() {
    const Vec3d from = negativeBody->position + negativeBody->orientation * negativeLink->localOffset;
    const Vec3d to = positiveBody->position + positiveBody->orientation * positiveLink->localOffset;
    positiveLink->restLength = negativeLink->restLength = (to - from).Length();
}

double pmModelBar::CentrifugalRate() const {
    const Vec3d speed =
        positiveBody->velocity + Cross(positiveBody->angularVelocity, positiveLink->worldOffset) -
        negativeBody->velocity - Cross(negativeBody->angularVelocity, negativeLink->worldOffset);
    const double along = Dot(speed, positiveLink->direction);
    return (speed.LengthSquared() - along * along) / positiveLink->restLength;
}

pmModelBody* pmModel::FindBody(std::string_view name) {
    for (pmModelBody& body : bodies)
        if (TextEqualNoCase(body.name, name)) return &body;
    return nullptr;
}

pmModelBar* pmModel::FindBar(std::string_view name) {
    for (pmModelBar& bar : bars)
        if (!bar.name.empty() && TextEqualNoCase(bar.name, name)) return &bar;
    return nullptr;
}

void pmModel::UpdateLinks() {
    ForEachRecord([](auto& record, int) { record.UpdateLinks(); });
}

void pmModel::ReleaseRow(int row) {
    if (fixedSolver) return fixedSolver->ReleaseRow(row);
    std::fill_n(rows[row], rowCount, 0.0);
    for (int i = 0; i < rowCount; ++i) rows[i][row] = 0;
    rows[row][row] = 1;
    vector[row] = 0;
}

void pmModel::Solve() {
    if (rowCount == 0) return;
    if (fixedSolver) {
        fixedSolver->Clear();
    } else {
        std::fill(storage.begin(), storage.end(), 0.0);
        std::fill(ownVector.begin(), ownVector.end(), 0.0);
    }
    UpdateLinks();
    for (pmModelBody& body : bodies) body.Assemble(rows, vector);
    for (const pmModelBar& bar : bars) vector[bar.firstRow] -= bar.CentrifugalRate();
    ForEachRecord([this](const pmModelRecord& record, int count) {
        if (!record.released) return;
        for (int i = 0; i < count; ++i) ReleaseRow(record.firstRow + i);
    });
    if (fixedSolver)
        fixedSolver->FactorSolve();
    else
        generalSolver.FactorSolve(ownRows.data(), vector, rowCount);
}

void pmModel::ApplyConstraintForces() {
    for (const pmModelJoint& joint : joints) {
        const double* const lambda = vector + joint.firstRow;
        const Vec3d force(lambda[0], lambda[1], lambda[2]);
        joint.positiveBody->AddForceAtPoint(joint.positiveLink->worldOffset, force);
        joint.negativeBody->SubtractForceAtPoint(joint.negativeLink->worldOffset, force);
    }
    for (const pmModelHinge& hinge : hinges) {
        const double* const lambda = vector + hinge.firstRow;
        const auto torque = [lambda](const pmModelHingeLink& link) {
            return link.worldPerpendicular1 * lambda[0] + link.worldPerpendicular2 * lambda[1];
        };
        hinge.positiveBody->torque += torque(*hinge.positiveLink);
        hinge.negativeBody->torque -= torque(*hinge.negativeLink);
    }
    for (const pmModelBar& bar : bars) {
        const Vec3d force = bar.positiveLink->direction * vector[bar.firstRow];
        bar.positiveBody->AddForceAtPoint(bar.positiveLink->worldOffset, force);
        bar.negativeBody->SubtractForceAtPoint(bar.negativeLink->worldOffset, force);
    }
}

void pmModel::ClearForces() {
    for (pmModelBody& body : bodies) body.force = body.torque = {};
}

void pmModel::StepExplicit(double step) {
    for (pmModelBody& body : bodies) body.StepExplicit(step);
}

void pmModel::StepSemiImplicit(double step) {
    for (pmModelBody& body : bodies) body.StepSemiImplicit(step);
}

double pmModel::StepFromSaved(double step) {
    double scale = 1;
    for (pmModelBody& body : bodies) scale = std::min(scale, body.StepFromSaved(step));
    return scale;
}

void pmModel::RestoreSaved() {
    for (pmModelBody& body : bodies) body.RestoreSaved();
}

void pmModel::MoveConnected(const pmModelBody& body, const Vec3d& position, const Vec3d& angles,
                            bool connectedOnly) {
    std::vector<char> moved(bodies.size(), !connectedOnly);
    const auto mark = [&](const pmModelBody* of) -> char& { return moved[size_t(of - bodies.data())]; };
    mark(&body) = true;
    for (bool again = connectedOnly; again;) {
        again = false;
        ForEachRecord([&](const pmModelRecord& record, int) {
            char &a = mark(record.positiveBody), &b = mark(record.negativeBody);
            if (record.released || a == b) return;
            a = b = true;
            again = true;
        });
    }

    Matrix33d target;
    target.SetEuler(angles);
    const Vec3d oldPosition = body.position;
    const Matrix33d turn = target * Transposed(body.orientation);
    for (size_t i = 0; i < bodies.size(); ++i) {
        if (!moved[i]) continue;
        bodies[i].position = turn * (bodies[i].position - oldPosition) + position;
        bodies[i].SetOrientationEuler((turn * bodies[i].orientation).GetEuler());
    }
}
