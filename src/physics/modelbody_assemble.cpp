// A body's terms of the constraint system.
//
// Every constraint row asks for the acceleration -(kp error + kd error rate) of its error. Both bodies of a
// constraint add their halves, the negative one with the opposite sign.
#include "physics/model.h"
#include "physics/modelbody.h"

// Builds each body's share of A and b. PrepareRows numbers the rows by slot, 3 per joint, then 2
// per hinge, then 1 per bar, and sorts them by index. In each solve the three Add methods fill the
// rows in that same slot order and subtract from the vector, and Assemble then multiplies the rows
// in pairs into the matrix. Since it adds to what is there, matrix and vector must be cleared
// before the first body, and the links' world vectors must be up to date.
void pmModelBody::PrepareRows() {
    rows.clear();
    const auto list = [&](int first, int count) {
        for (int i = 0; i < count; ++i) rows.push_back({first + i, int(rows.size()), {}, {}});
    };
    for (const pmModelJointLink& link : jointLinks) list(link.firstRow, 3);
    for (const pmModelHingeLink& link : hingeLinks) list(link.firstRow, 2);
    for (const pmModelBarLink& link : barLinks) list(link.firstRow, 1);
    std::sort(rows.begin(), rows.end(), [](const Row& a, const Row& b) { return a.index < b.index; });
    rowOfSlot.resize(rows.size());
    // With a joint at rows 6 to 8 and a bar at row 2, slots 0 to 3 have the indices 6, 7, 8, 2.
    // After sorting, rowOfSlot is 1, 2, 3, 0.
    for (size_t i = 0; i < rows.size(); ++i) rowOfSlot[size_t(rows[i].slot)] = int(i);
}

void pmModelBody::FillRow(int slot, double sign, const Vec3d& linear, const Vec3d& angular) {
    Row& row = rows[size_t(rowOfSlot[size_t(slot)])];
    const Vec3d turned = worldInverseInertia * angular;
    for (int i = 0; i < 3; ++i) {
        row.jacobian[i] = sign * linear[i];
        row.jacobian[i + 3] = sign * angular[i];
        row.response[i] = sign * inverseMass * linear[i];
        row.response[i + 3] = sign * turned[i];
    }
}

// Absolute positions and velocities are enough, since the other body's half has the opposite sign
// and leaves only the difference. The last three terms are the acceleration of the point itself.
Vec3d pmModelBody::PointDemand(const Vec3d& offset, const Vec3d& linear, const Vec3d& angular) const {
    const Vec3d spin = Cross(angularVelocity, offset);
    return (position + offset) * pmModelPositionGain + (velocity + spin) * pmModelVelocityGain + linear +
           Cross(angular, offset) + Cross(angularVelocity, spin);
}

void pmModelBody::AddJointTerms(double* vector, const Vec3d& linear, const Vec3d& angular) {
    int slot = 0;
    for (const pmModelJointLink& link : jointLinks) {
        const double sign = link.positive ? 1 : -1;
        const Vec3d& r = link.worldOffset;
        // The angular part is the offset crossed with the row's axis: the torque of a unit force
        // along it.
        FillRow(slot++, sign, {1, 0, 0}, {0, r.z, -r.y});
        FillRow(slot++, sign, {0, 1, 0}, {-r.z, 0, r.x});
        FillRow(slot++, sign, {0, 0, 1}, {r.y, -r.x, 0});
        const Vec3d demand = PointDemand(r, linear, angular);
        for (int i = 0; i < 3; ++i) vector[link.firstRow + i] -= sign * demand[i];
    }
}

void pmModelBody::AddHingeTerms(double* vector, const Vec3d& angular) {
    int slot = int(jointLinks.size()) * 3;
    for (const pmModelHingeLink& link : hingeLinks) {
        const double sign = link.positive ? 1 : -1;
        const Vec3d &w1 = link.worldPerpendicular1, &w2 = link.worldPerpendicular2;
        FillRow(slot++, sign, {}, w1);
        FillRow(slot++, sign, {}, w2);
        // The perpendiculars turn with the body. This changes the rates of both rows by the products with
        // `about`.
        const double about = Dot(angularVelocity, Cross(w1, w2));
        Vec3d demand = angularVelocity * pmModelVelocityGain + angular;
        // AxisError belongs to the pair and not to one body, so only the positive side adds it.
        if (link.positive) demand += link.hinge->AxisError() * pmModelPositionGain;
        vector[link.firstRow] -= sign * (Dot(w1, demand) - Dot(angularVelocity, w2) * about);
        vector[link.firstRow + 1] -= sign * (Dot(w2, demand) + Dot(angularVelocity, w1) * about);
    }
}

void pmModelBody::AddBarTerms(double* vector, const Vec3d& linear, const Vec3d& angular) {
    int slot = int(jointLinks.size()) * 3 + int(hingeLinks.size()) * 2;
    for (const pmModelBarLink& link : barLinks) {
        const double sign = link.positive ? 1 : -1;
        FillRow(slot++, sign, link.direction, Cross(link.worldOffset, link.direction));
        vector[link.firstRow] -= sign * Dot(link.direction, PointDemand(link.worldOffset, linear, angular));
        // The two halves add up to the present length, but the error is only what exceeds the rest
        // length: at 2.1 m with a rest length of 2 m, -2.1 kp + 2 kp leaves -0.1 kp.
        if (link.positive) vector[link.firstRow] += pmModelPositionGain * link.restLength;
    }
}

void pmModelBody::Assemble(double* const* matrix, double* vector) {
    const Vec3d linear = force * inverseMass;
    const Vec3d angular = worldInverseInertia * (torque - Cross(angularVelocity, angularMomentum));
    AddJointTerms(vector, linear, angular);
    AddHingeTerms(vector, angular);
    AddBarTerms(vector, linear, angular);
    for (size_t i = 0; i < rows.size(); ++i) {
        const double* const j = rows[i].jacobian;
        double* const entries = matrix[rows[i].index];
        // The rows are sorted, so the column never exceeds the row and only the lower triangle is
        // written. The constraint's other body adds to the same entries.
        for (size_t k = 0; k <= i; ++k) {
            const double* const g = rows[k].response;
            entries[rows[k].index] +=
                (j[0] * g[0] + j[1] * g[1] + j[2] * g[2]) + (j[3] * g[3] + j[4] * g[4] + j[5] * g[5]);
        }
    }
}
