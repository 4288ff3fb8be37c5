// Solves for the forces that hold joints, hinges and bars together, and applies them.
//
// The solver finds the forces that make every row's acceleration cancel its error: A lambda = b with
// A = J M^-1 Jt over all constraint rows.
#include "physics/model.h"
#include "physics/sparsesolver.h"

// Turns the present state of bodies and links into constraint forces in two calls: Solve fills and
// solves the equations and leaves the forces in `vector`, and ApplyConstraintForces then reads
// them there by each constraint's firstRow. A bar turns as it moves, so the sideways speed of its
// ends adds an acceleration along it: with 3 m/s across a bar of 2 m the rate is 9 / 2 = 4.5 m/s2.
double pmModelBar::CentrifugalRate() const {
    const Vec3d speed =
        positiveBody->velocity + Cross(positiveBody->angularVelocity, positiveLink->worldOffset) -
        negativeBody->velocity - Cross(negativeBody->angularVelocity, negativeLink->worldOffset);
    const double along = Dot(speed, positiveLink->direction);
    return (speed.LengthSquared() - along * along) / positiveLink->restLength;
}

// With a lone 1 on the diagonal and 0 on the right side, the row's equation reads lambda = 0, so a
// released constraint applies no force.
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
    // The rate depends on the speeds of both bodies, so it is subtracted once per bar here and not
    // in each body's half.
    for (const pmModelBar& bar : bars) vector[bar.firstRow] -= bar.CentrifugalRate();
    // Rows are released last, since Assemble would add to them again.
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
        // A positive lambda pushes the two ends apart, a negative one pulls them together.
        const Vec3d force = bar.positiveLink->direction * vector[bar.firstRow];
        bar.positiveBody->AddForceAtPoint(bar.positiveLink->worldOffset, force);
        bar.negativeBody->SubtractForceAtPoint(bar.negativeLink->worldOffset, force);
    }
}
