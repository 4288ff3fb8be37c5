// The articulated model under a car: rigid bodies tied together by joints (two points stay together), hinges
// (two axes stay parallel) and bars (two points keep their distance).
//
// One step: ClearForces, add the outer forces to the bodies, Solve, ApplyConstraintForces, and one of the
// Step functions.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "foundation/linear.h"
#include "physics/modelbody.h"

class pmModelSolver;

// How strongly every model pulls constraint errors back: 1/s2 on the error, 1/s on its rate.
inline double pmModelPositionGain = 16384.0;
inline double pmModelVelocityGain = 256.0;

struct pmModelRecord {
    std::string name;
    pmModelBody* positiveBody = nullptr;
    pmModelBody* negativeBody = nullptr;
    int firstRow = 0;
    bool released = false;  // the bodies are free of each other; may change between solves

    bool Connects(const pmModelBody* a, const pmModelBody* b) const {
        return (positiveBody == a && negativeBody == b) || (positiveBody == b && negativeBody == a);
    }
};
struct pmModelJoint : pmModelRecord {
    pmModelJointLink* positiveLink = nullptr;
    pmModelJointLink* negativeLink = nullptr;
    Vec3d point;  // in the world at the last `ResetLinks`; does not follow the bodies

    void UpdateLinks();
};
struct pmModelHinge : pmModelRecord {
    pmModelHingeLink* positiveLink = nullptr;
    pmModelHingeLink* negativeLink = nullptr;
    Vec3d axis;  // in the world at the last `ResetLinks`; does not follow the bodies

    void UpdateLinks();
    Vec3d AxisError() const;  // the rotation from the negative body's axis to the positive one's
};
struct pmModelBar : pmModelRecord {
    pmModelBarLink* positiveLink = nullptr;
    pmModelBarLink* negativeLink = nullptr;
    Vec3d positiveEnd, negativeEnd;  // in the world at the last `ResetLinks`; does not follow the bodies

    void UpdateLinks();
    void ResetLength();  // the present distance becomes the length
    // What the ends' turning about each other adds to the length's acceleration, in m/s2.
    double CentrifugalRate() const;
};

class pmModel {
  public:
    static constexpr int maxRows = 256;  // the general solver's limit

    pmModel() = default;
    pmModel(pmModel&&) = default;
    pmModel& operator=(pmModel&&) = default;

    std::vector<pmModelBody> bodies;
    std::vector<pmModelJoint> joints;
    std::vector<pmModelHinge> hinges;
    std::vector<pmModelBar> bars;

    void Clear() { *this = pmModel(); }
    // Reads a model's text file. Gives 0, or -1 with an empty model and the reason in "pmodel_error.txt".
    [[nodiscard]] int Load(std::string_view path);

    pmModelBody* FindBody(std::string_view name);  // none for an unknown name
    pmModelBar* FindBar(std::string_view name);

    int RowCount() const { return rowCount; }
    bool HasFixedSolver() const { return fixedSolver != nullptr; }

    void UpdateLinks();
    void Solve();
    void ApplyConstraintForces();
    // The force along a bar as the body of this link feels it. For a joint it is the first component of its
    // force.
    template <class Link>
    double GetLinkForce(const Link& link) const {
        return link.positive ? vector[link.firstRow] : -vector[link.firstRow];
    }
    void ClearForces();

    void StepExplicit(double step);
    void StepSemiImplicit(double step);
    double StepFromSaved(double step);  // returns the smallest result of the bodies' StepFromSaved
    void RestoreSaved();

    // Moves and turns a body, and with it all bodies, or only those that are tied to it (`connectedOnly`).
    void MoveConnected(const pmModelBody& body, const Vec3d& position, const Vec3d& angles,
                       bool connectedOnly);

    // Prepares links, rows and solver, once the bodies and records are there. `useFixedSolver` is false only
    // to compare the solvers.
    void Build(bool useFixedSolver = true);
    // Works out the links and the lengths of the bars from the records' points and axes in the world. To be
    // called after these or the bodies were moved by hand.
    void ResetLinks();

  private:
    template <class Record, class Link>
    void AddLinks(std::vector<Record>& records, std::vector<Link> pmModelBody::*links);
    void OrderConstraints();
    void MarkPattern();
    void ReleaseRow(int row);
    // Calls visit(record, number of its rows) for all joints, hinges and bars.
    template <class Visit>
    void ForEachRecord(Visit visit) {
        for (pmModelJoint& joint : joints) visit(joint, 3);
        for (pmModelHinge& hinge : hinges) visit(hinge, 2);
        for (pmModelBar& bar : bars) visit(bar, 1);
    }

    int rowCount = 0;
    std::vector<double> storage;  // the matrix of the general solver
    std::vector<double*> ownRows;
    std::vector<double> ownVector;
    double* const* rows = nullptr;  // the matrix's rows: the fixed solver's, or `ownRows`
    double* vector = nullptr;
    pmModelSolver* fixedSolver = nullptr;  // null: the general solver is used
    SparseLdltSolver generalSolver;
};
