// How a body or a constraint looks in the physics editor. Most properties are rows of a table, by which the
// model file stores them and the object's bar edits them.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <variant>

#include "foundation/vector.h"

struct RepColors {                     // ARGB
    int32_t Color = 0, Highlight = 0;  // `Highlight` is used while the object's bar is open
};

struct RigidBodyGraphicsRep : RepColors {
    enum Shape : int32_t { Invalid = -1, Cuboid, Ellipsoid, ECylinderX, ECylinderY, ECylinderZ, Mesh };
    int32_t Type = Cuboid;
    bool AutoSize = true;  // the solid's size follows from the body's mass and inertia
    bool ShowOutline = true, WhiteHighlight = false;
    Vec3d HalfDimension{1, 1, 1};  // m
    // Names in a scene; the editor shows no scene, and only keeps them for the file.
    std::string Instance, Bone;
};

struct ConstraintGraphicsRep : RepColors {
    double Size = 0.15;  // m
    Vec3d Offset;        // m, of a picture that has no anchors to stand at
    bool OffsetRelativeToA = false, ShowLines = true, ShowTris = true;
};

struct ShapeName {
    const char *key, *label;
};
inline constexpr ShapeName shapeNames[] = {{"Cuboid", "Cuboid"},
                                           {"Ellipsoid", "Ellipsoid"},
                                           {"ECylinderX", "X-axis Cylinder (Ellipsoidal)"},
                                           {"ECylinderY", "Y-axis Cylinder (Ellipsoidal)"},
                                           {"ECylinderZ", "Z-axis Cylinder (Ellipsoidal)"},
                                           {"Mesh", "Mesh"}};

template <class Rep>
struct RepProperty {
    const char *key, *label;  // a vector's label has "*" for the axis
    std::variant<bool Rep::*, double Rep::*, Vec3d Rep::*, int32_t RepColors::*> member;
    const char* definition = "";
};

inline constexpr RepProperty<RigidBodyGraphicsRep> bodyRepProperties[] = {
    {"AutoSize", "Auto Size (uniform density)", &RigidBodyGraphicsRep::AutoSize},
    {"ShowOutline", "Show Outline", &RigidBodyGraphicsRep::ShowOutline},
    {"WhiteHighlight", "White Highlight Outline", &RigidBodyGraphicsRep::WhiteHighlight},
    {"HalfDimension", "Half Dimension *", &RigidBodyGraphicsRep::HalfDimension,
     "min=0.0001 max=100000.0 step=0.05 precision=4"},
    {"Color", "Color", &RepColors::Color, "opened=true alpha"},
    {"Highlight", "Highlight Color", &RepColors::Highlight, "opened=true alpha"}};

inline constexpr RepProperty<ConstraintGraphicsRep> constraintRepProperties[] = {
    {"Size", "Size", &ConstraintGraphicsRep::Size, "min=0.0 step=0.01 precision=4"},
    {"Offset", "Display Offset *", &ConstraintGraphicsRep::Offset, "step=0.01 precision=4"},
    {"OffsetRelativeToA", "Relative To Body A", &ConstraintGraphicsRep::OffsetRelativeToA},
    {"ShowLines", "Show Lines", &ConstraintGraphicsRep::ShowLines},
    {"ShowTris", "Show Polygons", &ConstraintGraphicsRep::ShowTris},
    {"Color", "Color", &RepColors::Color, "opened=true alpha"},
    {"Highlight", "Highlight Color", &RepColors::Highlight, "opened=true alpha"}};
