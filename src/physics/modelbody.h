// One rigid body of the articulated model: its state, the forces on it, three ways to step it, and its share
// of the constraints that touch it.
#pragma once

#include <string>
#include <vector>

#include "foundation/vector.h"

struct pmModelHinge;

// A link is a body's side of a constraint. Local vectors are in body axes from the centre of mass, world ones
// are the same turned into the world.
struct pmModelJointLink {
    Vec3d localOffset, worldOffset;
    int firstRow = 0;
    bool positive = false;
};
struct pmModelHingeLink {
    Vec3d axis, perpendicular1, perpendicular2;  // body axes
    Vec3d worldPerpendicular1, worldPerpendicular2;
    const pmModelHinge* hinge = nullptr;
    int firstRow = 0;
    bool positive = false;
};
struct pmModelBarLink {
    Vec3d localOffset, worldOffset;
    int firstRow = 0;
    bool positive = false;
    double restLength = 0;  // m
    Vec3d direction;        // world, unit, from the negative to the positive end
};

class pmModelBody {
  public:
    std::string name;
    Vec3d position;         // m, the centre of mass
    Matrix33d orientation;  // body axes to world
    Vec3d velocity;         // m/s
    Vec3d angularVelocity;  // rad/s
    Vec3d angularMomentum;  // kg m2/s
    double mass = 0;        // kg
    double inverseMass = 0;
    Vec3d inertia;  // kg m2, about the body's axes
    Vec3d inverseInertia;
    Matrix33d worldInverseInertia;
    Vec3d force, torque;  // accumulated until the caller clears them

    std::vector<pmModelJointLink> jointLinks;
    std::vector<pmModelHingeLink> hingeLinks;
    std::vector<pmModelBarLink> barLinks;

    void Init(std::string_view bodyName, double bodyMass, const Vec3d& principalInertia);
    void SetOrientationEuler(const Vec3d& angles);  // keeps the angular momentum
    void SetAngularVelocity(const Vec3d& w);
    void SetInertia(const Vec3d& principalInertia);  // keeps the angular velocity
    void UpdateAngularMomentum();                    // from the angular velocity
    void UpdateWorldInverseInertia();
    void SetOrientationAndSpin(const Matrix33d& to, const Vec3d& w);

    // The offset is in world axes, from the centre.
    Vec3d GetVelocityAt(const Vec3d& offset) const { return velocity + Cross(angularVelocity, offset); }
    void AddForceAtPoint(const Vec3d& offset, const Vec3d& f) {
        force += f;
        torque += Cross(offset, f);
    }
    void SubtractForceAtPoint(const Vec3d& offset, const Vec3d& f) { AddForceAtPoint(offset, -f); }
    void AddForceAtWorldPoint(const Vec3d& point, const Vec3d& f) { AddForceAtPoint(point - position, f); }

    // Saves the state, then steps with the velocities from before the step.
    void StepExplicit(double step);
    // Steps the velocities first, then the pose with the new velocities. Saves nothing.
    void StepSemiImplicit(double step);
    // Steps the state saved by StepExplicit with the present forces and velocities. A result below 1 says
    // that the forces have changed too much since, and that a step shortened by this factor would do.
    double StepFromSaved(double step);
    void RestoreSaved();

    // Calls visit(rowA, rowB) for every pair of constraint rows that this body couples, a row with itself
    // included, rowA >= rowB.
    template <class Visit>
    void ForEachCoupledPair(Visit visit) const {
        for (size_t i = 0; i < rows.size(); ++i)
            for (size_t k = 0; k <= i; ++k) visit(rows[i].index, rows[k].index);
    }
    // Lists the rows of the links; to be called once, when all links are there.
    void PrepareRows();
    // Adds the body's part of the constraint system: J M^-1 Jt to the matrix's lower triangle, and subtracts
    // from the vector what the errors, their rates and the free accelerations ask for.
    void Assemble(double* const* matrix, double* vector);

  private:
    struct State {
        Vec3d position;
        Matrix33d orientation;
        Vec3d velocity, angularMomentum, force, torque;
    };
    // A constraint row's Jacobian on this body with its sign, and the same times the inverse masses.
    struct Row {
        int index = 0;
        int slot = 0;  // the row's number in the order of the links
        double jacobian[6], response[6];
    };
    void UpdateInertiaAndSpin();
    void FillRow(int slot, double sign, const Vec3d& linear, const Vec3d& angular);
    void AddJointTerms(double* vector, const Vec3d& linear, const Vec3d& angular);
    void AddHingeTerms(double* vector, const Vec3d& angular);
    void AddBarTerms(double* vector, const Vec3d& linear, const Vec3d& angular);
    Vec3d PointDemand(const Vec3d& offset, const Vec3d& linear, const Vec3d& angular) const;

    State saved;
    std::vector<Row> rows;  // by ascending index
    std::vector<int> rowOfSlot;
};
