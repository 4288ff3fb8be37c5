// The pieces of a vehicle's model that move on it or come off it, and how large they are.
#pragma once

#include <cfloat>

#include "foundation/vector.h"

class Instance;

struct VehiclePart {
    Instance* instance = nullptr;  // null when the model lacks it
    // Its place on its parent; for the body, its place in the world.
    Vec3 position, angles;
    Matrix33 orientation;
    bool attached = false;  // never without an instance
    bool visible = false;   // whether the loaded model shows it

    // With `recentre`, the part will turn about the middle of its vertices.
    void Capture(Instance* found, bool recentre = false);
    void SetPose(const Vec3& newPosition, const Matrix33& newOrientation);
    void Place() const;  // moves its instance to `position` and `angles`, while the part is attached
    bool IsDetached() const { return instance && !attached; }
};

struct MeshBounds {
    Vec3 minimum{FLT_MAX, FLT_MAX, FLT_MAX}, maximum{-FLT_MAX, -FLT_MAX, -FLT_MAX};

    bool IsEmpty() const { return minimum.x > maximum.x; }
    Vec3 GetCentre() const { return (minimum + maximum) * 0.5f; }
    void Include(const Vec3& point);
};

// The bounds of the instance's most detailed meshes, in its own axes and without its children.
[[nodiscard]] MeshBounds ComputeMeshBounds(const Instance& instance);
void AddPartToBounds(const Instance& instance, MeshBounds& bounds);  // as it stands on its parent
// Moves the origins of `tyre` and `spindle` to the tyre's centre; nothing moves on the screen. Either may be
// null.
void RecentreWheel(Instance* tyre, Instance* spindle, float offsetX);
