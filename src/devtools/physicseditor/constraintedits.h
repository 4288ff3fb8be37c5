// Changes of a constraint's parameters by a person, each with what must change along with it.
#pragma once

#include <string>
#include <string_view>

#include "physics/constraint.h"

// Numbers in fields that take "inf" and "-inf".
[[nodiscard]] std::string FormatBarNumber(double number);
[[nodiscard]] double ParseBarNumber(double lowest, double highest, const std::string& text);

// Each takes the number of a scalar parameter.
namespace constraint_edits {

using Constraint = pTavik::pmBaseConstraint;

double Get(const Constraint& constraint, int number);  // 0 for one that it lacks
void Set(Constraint& constraint, int number, double value);
void SetRate(Constraint& constraint, int number, double rate);         // never both rates of a row at 0
void SetErrorLimit(Constraint& constraint, int number, double limit);  // pushes the other limit along
double GetForce(const Constraint& constraint, int number);             // of an impulse
void SetForce(Constraint& constraint, int number, double force);

// The stability has 256 levels. A value far beyond them, as this step makes it, moves it by one, up or down.
inline constexpr double stabilityStep = 1e7;
void SetStability(Constraint& constraint, int number, double value);

// Takes the number of a vector parameter. Body A's axes stay a right-handed frame, in which the first rules.
void SetLocalAxis(Constraint& constraint, int number, const Vec3d& direction);

void SnapAnchor(Constraint& constraint, size_t end);  // of end A or B, to where the other's is in the world
void SnapLimitsToCurrentError(Constraint& constraint);

}  // namespace constraint_edits
