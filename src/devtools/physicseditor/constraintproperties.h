// The scalar parameters of constraints as a person sees them, in the order of a constraint's bar, and the
// other texts of that bar.
#pragma once

#include <span>
#include <string_view>

#include "devtools/physicseditor/constraintedits.h"

struct ConstraintProperty {
    enum Form { number, text, choice, flag };  // `text` is for numbers that may be infinite
    struct Wording {
        const char* name = nullptr;
        const char* unit = nullptr;
    };

    int first;  // the parameter's number; with three directions, that of the first one
    Form form;
    Wording linear, angular = {};  // `angular` is for constraints of rotations, where their wording differs
    const char* detail = "";       // a number's definition, or a choice's list
    const char* help = "";
    double (*get)(const pTavik::pmBaseConstraint&, int) = constraint_edits::Get;
    // Null: the property is only shown.
    void (*set)(pTavik::pmBaseConstraint&, int, double) = constraint_edits::Set;
    double lowest = -HUGE_VAL, highest = HUGE_VAL;  // for the form `text`
};

// Properties that a constraint has once, not for each direction.
extern const ConstraintProperty stabilityProperty, ratioProperty, weightProperty, isoBreakProperty,
    locationSolvingProperty;

// Properties that a constraint may have for each of three directions. The bar shows all properties of a row
// for the first direction, then all for the second, and so on.
struct DirectedProperties {
    const char *linearGroup, *angularGroup;
    std::span<const ConstraintProperty> properties;
};
extern const std::span<const DirectedProperties> directedProperties;

[[nodiscard]] std::string_view GetBodyHelp(int type, size_t end);
extern const std::string_view constraintTypeHelp;
