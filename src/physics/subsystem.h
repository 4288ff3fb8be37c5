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
    // Nothing happens when the group has the constraint already. The group does not own it.
    void AddConstraint(pmBaseConstraint& constraint);
    void RemoveConstraint(pmBaseConstraint& constraint);
    // Puts another constraint in the place of an old one.
    void ReplaceConstraint(pmBaseConstraint& old, pmBaseConstraint& by);
    void Clear();
    const std::vector<pmBaseConstraint*>& GetConstraints() const { return constraints; }

    // To be called after the constraints' PrepareRows.
    void Solve();

    int CountRestrictedMotions() const;  // the number of the constraints' rows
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
