// The pieces of a vehicle's model that move on it or come off it, and how large they are.
#pragma once

#include <cfloat>

#include "foundation/vector.h"

class Instance;

struct VehiclePart {
    Instance* instance = nullptr;  // none when the model lacks it
    // Where it stands on its parent; the body in the world.
    Vec3 position, angles;
    Matrix33 orientation;
    bool attached = false;  // never without an instance
    bool visible = false;   // as its model came

    // `recentre`: it is to turn about the middle of its vertices.
    void Capture(Instance* found, bool recentre = false);
    void SetPose(const Vec3& newPosition, const Matrix33& newOrientation);
    void Place() const;  // its instance, while it is attached
    bool IsDetached() const { return instance && !attached; }
};

struct MeshBounds {
    Vec3 minimum{FLT_MAX, FLT_MAX, FLT_MAX}, maximum{-FLT_MAX, -FLT_MAX, -FLT_MAX};

    bool IsEmpty() const { return minimum.x > maximum.x; }
    Vec3 GetCentre() const { return (minimum + maximum) * 0.5f; }
    void Include(const Vec3& point);
};

// In the instance's own axes, of its most detailed meshes; without its children.
[[nodiscard]] MeshBounds ComputeMeshBounds(const Instance& instance);
void AddPartToBounds(const Instance& instance, MeshBounds& bounds);  // as it stands on its parent
// Moves the origin of both to the tyre's centre, without moving what is seen of them. Either may be none.
void RecentreWheel(Instance* tyre, Instance* spindle, float offsetX);
