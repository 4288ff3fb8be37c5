// Changes of a constraint's parameters by a person, each with what must change along with it.
#pragma once

#include <string>
#include <string_view>

#include "physics/constraint.h"

// A tool bar shows numbers that may be infinite as texts, in which "inf" and "-inf" may be typed.
[[nodiscard]] std::string FormatBarNumber(double number);
[[nodiscard]] double ParseBarNumber(double lowest, double highest, const std::string& text);

// In these functions `number` tells which of the constraint's parameters is meant.
namespace constraint_edits {

using Constraint = pTavik::pmBaseConstraint;

double Get(const Constraint& constraint, int number);  // 0 when the constraint lacks the parameter
void Set(Constraint& constraint, int number, double value);
// When spring and damper rate of a row would both be 0, the other one gets a faint value.
void SetRate(Constraint& constraint, int number, double rate);
// Moves the opposite limit along when the two would cross.
void SetErrorLimit(Constraint& constraint, int number, double limit);
// The force of a parameter that the constraint stores as an impulse per step.
double GetForce(const Constraint& constraint, int number);
void SetForce(Constraint& constraint, int number, double force);

// The tool bar's field for the stability changes by this huge step. `SetStability` takes such a change for a
// click on the field's arrows, and moves the stability to the next of its 256 levels, up or down.
inline constexpr double stabilityStep = 1e7;
void SetStability(Constraint& constraint, int number, double value);

// Sets an axis on a body. Where body A has three, the other two are turned so that they stay a right-handed
// frame.
void SetLocalAxis(Constraint& constraint, int number, const Vec3d& direction);

void SnapAnchor(Constraint& constraint, size_t end);  // moves the anchor of end A or B to the other's
void SnapLimitsToCurrentError(Constraint& constraint);

}  // namespace constraint_edits
