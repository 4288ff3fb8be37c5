// The scalar parameters of constraints as a person sees them, in the order of a constraint's bar, and the
// other texts of that bar.
#pragma once

#include <span>
#include <string_view>

#include "devtools/physicseditor/constraintedits.h"

struct ConstraintProperty {
    enum Form { number, text, choice, flag };  // a text is a number that may be infinite
    struct Wording {
        const char* name = nullptr;
        const char* unit = nullptr;
    };

    int first;  // the parameter's number; that of direction 0 when there are three
    Form form;
    Wording linear, angular = {};  // the second for joints of rotations, where it differs
    const char* detail = "";       // a number's definition, or a choice's list
    const char* help = "";
    double (*get)(const pTavik::pmBaseConstraint&, int) = constraint_edits::Get;
    void (*set)(pTavik::pmBaseConstraint&, int, double) = constraint_edits::Set;  // none: it is only shown
    double lowest = -HUGE_VAL, highest = HUGE_VAL;                                // of a text
};

// Those that a constraint has once.
extern const ConstraintProperty stabilityProperty, ratioProperty, weightProperty, isoBreakProperty,
    locationSolvingProperty;

// Those that it may have for each direction. The entries of a row's properties alternate.
struct DirectedProperties {
    const char *linearGroup, *angularGroup;
    std::span<const ConstraintProperty> properties;
};
extern const std::span<const DirectedProperties> directedProperties;

[[nodiscard]] std::string_view GetBodyHelp(int type, size_t end);
extern const std::string_view constraintTypeHelp;
