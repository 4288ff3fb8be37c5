// The physics editor's bar for each opened body, constraint or subsystem. A bar is found by its label, which
// is its object's name; a constraint's group stands before it. While a bar is open, its body or constraint is
// drawn in the highlight colour.
#pragma once

#include <string_view>

#include "devtools/harness/barbuilder.h"
#include "devtools/physicseditor/editormodel.h"

class pTool;

// The `Open` functions make an object's bar, or bring it to the front.
void OpenRigidBodyBar(pTool& tool, EditedBody& edited);
void OpenConstraintBar(pTool& tool, EditedConstraint& edited);
void OpenSubsystemBar(pTool& tool, pTavik::pmSubsystem& subsystem);

void RebuildSubsystemBar(pTool& tool, pTavik::pmSubsystem& subsystem);  // opens it when it is closed
void RefreshSubsystemBars(pTool& tool);                                 // refreshes the bars that are open

[[nodiscard]] platform::ToolBar* FindBodyBar(std::string_view name);
[[nodiscard]] platform::ToolBar* FindConstraintBar(std::string_view name);
[[nodiscard]] platform::ToolBar* FindSubsystemBar(std::string_view name);
void DeleteObjectBars();

// --- for the files that fill these bars -------------------------------------------------------------
enum class BarKind { body, constraint, subsystem };
platform::ToolBar& NewObjectBar(BarKind kind, std::string_view label);
// Empties the bar, and adds the button that closes it.
BarBuilder BeginObjectBar(platform::ToolBar& bar);
void CloseGroups(platform::ToolBar& bar, std::initializer_list<std::string_view> groups);

void AddRepEntry(BarBuilder& entries, const char* label, const char* definition, bool& flag);
void AddRepEntry(BarBuilder& entries, const char* label, const char* definition, double& number);
void AddRepEntry(BarBuilder& entries, const char* label, const char* definition, Vec3d& vector);
void AddRepEntry(BarBuilder& entries, const char* label, const char* definition, int32_t& color);
template <class Rep>
void AddRepProperty(BarBuilder& entries, Rep& rep, const RepProperty<Rep>& property) {
    std::visit([&](auto member) { AddRepEntry(entries, property.label, property.definition, rep.*member); },
               property.member);
}

inline constexpr std::string_view gravityEnergyHelp =
    "The energy of gravity, measured from ground level at 0.0 along y, so it is negative below the ground.";
inline constexpr std::string_view totalEnergyHelp =
    "This is the sum of the approximate kinetic plus potential energy.  This value may wobble slightly "
    "around the true value, and of course may also dissipate with damping, or change with other factors such "
    "as motors or user edits.";
