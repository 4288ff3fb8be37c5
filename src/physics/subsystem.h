// A group of constraints that are solved together and not one after the other: for loops of stiff joints,
// which the iterations alone would leave loose.
#pragma once

#include "physics/constraint.h"
#include "physics/mlcp.h"

namespace pTavik {

class pmSubsystem {
  public:
    std::string name;

    void SetName(std::string_view text) { name = text; }
    void AddConstraint(pmBaseConstraint& constraint);  // once only; the group does not own it
    void RemoveConstraint(pmBaseConstraint& constraint);
    // Puts another one in its place.
    void ReplaceConstraint(pmBaseConstraint& old, pmBaseConstraint& by);
    void Clear();
    const std::vector<pmBaseConstraint*>& GetConstraints() const { return constraints; }

    // After the constraints' PrepareRows.
    void Solve();

    int CountRestrictedMotions() const;  // rows
    int CountUniqueMotions() const;      // velocities and rotations of bodies that the rows can change

  private:
    void Assemble();
    bool SolveWithFewHeld();

    std::vector<pmBaseConstraint*> constraints;
    int held = 0;
    MlcpSolver solver;
    std::vector<pmRow*> rows;
    std::vector<double> matrix, wanted, lower, upper, impulses;
    std::vector<double> trialMatrix, trial;
};

}  // namespace pTavik
