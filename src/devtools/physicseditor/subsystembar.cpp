// The physics editor's bar of a subsystem: its constraints, which are solved together.
#include "devtools/physicseditor/objectbars.h"
#include "devtools/physicseditor/ptool.h"

using platform::BarVariable;
using platform::ToolBar;
using pTavik::pmSubsystem;

void OpenSubsystemBar(pTool& tool, pmSubsystem& subsystem) {
    if (const ToolBar* bar = FindSubsystemBar(subsystem.name))
        platform::RaiseToolBar(bar->GetName());
    else
        RebuildSubsystemBar(tool, subsystem);
}

void RefreshSubsystemBars(pTool& tool) {
    for (const auto& subsystem : tool.model.subsystems)
        if (FindSubsystemBar(subsystem->name)) RebuildSubsystemBar(tool, *subsystem);
}

void RebuildSubsystemBar(pTool& tool, pmSubsystem& subsystem) {
    ToolBar* const open = FindSubsystemBar(subsystem.name);
    ToolBar& bar = open ? *open : NewObjectBar(BarKind::subsystem, subsystem.name);
    BarBuilder entries = BeginObjectBar(bar);

    const auto rename = [&](const std::string& typed) {
        subsystem.SetName(MakeUniqueName(tool.model.subsystems, subsystem, typed));
        bar.SetParameter("", "label", subsystem.name);
        tool.BuildMainBar();
    };
    entries
        .Text(
            "Subsystem Name", [&] { return subsystem.name; }, rename)
        .Help("This name must be unique among subsystems within the whole system, and is case-insensitive.");

    const auto addPicker = [&](std::string_view name, auto change) {
        const auto pick = [&, change](int32_t choice) {
            pTavik::pmBaseConstraint* const constraint = tool.ConstraintFromChoice(choice);
            if (!constraint) return;
            (subsystem.*change)(*constraint);
            RebuildSubsystemBar(tool, subsystem);
        };
        entries.Choice(
            name, "EnumConstraints", [] { return 0; }, pick);
    };
    addPicker("Add Constraint", &pmSubsystem::AddConstraint);
    addPicker("Remove Constraint", &pmSubsystem::RemoveConstraint);

    entries
        .Add("Degrees of Freedom",
             BarVariable::With<int32_t>([&] { return subsystem.CountRestrictedMotions(); }))
        .Help(
            "The degrees of freedom that the subsystem restricts, unless it is overconstrained. Its "
            "constraints are solved together, exactly: group those that the iterations alone leave loose, "
            "such as a closed loop, or a light body between heavy ones.");
    entries
        .Add("# of Unique Motions",
             BarVariable::With<int32_t>([&] { return subsystem.CountUniqueMotions(); }))
        .Help(
            "How many motions its constraints affect. A body's whole velocity counts as one, and so does its "
            "whole rotation. For information only.");
    entries.Group("Constraints");
    for (const pTavik::pmBaseConstraint* constraint : subsystem.GetConstraints())
        entries.Button(constraint->name, {});
}
