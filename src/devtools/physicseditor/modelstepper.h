// Steps the physics editor's model, timing each phase and measuring how well the iterations converge.
#pragma once

#include <cstdint>
#include <vector>

#include "physics/constraint.h"

class EditorModel;

class ModelStepper {
  public:
    double minChangeThreshold = 1e-10;  // N s: impulses about as small count as unchanged
    bool testConvergence = false;       // the next step iterates until next to nothing is left to do

    // --- of the latest step ---
    double prepTime = 0, subsystemTime = 0, motionTime = 0, locationTime = 0;  // s
    struct Change {  // of the impulses in one pass, as shares of their size
        // Of all rows together; mean and largest of the single rows.
        double total = 0, average = 0, maximum = 0;
        double impulse = 0;  // the sum of the impulses
    };
    Change penultimate, last;

    void Step(EditorModel& model);  // does nothing once the model has flown apart

  private:
    using Impulses = std::vector<double>;

    void IterateMotion(uint32_t passes);
    void NoteImpulses(Impulses& impulses) const;
    Change Compare(const Impulses& before, const Impulses& after) const;

    std::vector<pTavik::pmBaseConstraint*> active;  // constraints of the testing group come first
    Impulses beforePenultimate, beforeLast, afterLast;
};
