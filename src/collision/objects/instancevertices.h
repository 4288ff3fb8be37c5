// The vertices of all meshes of an instance: their extent, and moving and stretching them.
#pragma once

#include "collision/mesh/boundingtree.h"
#include "foundation/vector.h"

class Instance;

[[nodiscard]] FloatBox GetVertexBox(const Instance& instance);  // in the instance's own axes
// Moves the origin of an instance to its middle, so that it turns about that; nothing moves on the screen.
// The middle is a point between the mean of the first mesh's vertices (share 0) and the centre of the box
// around all vertices (share 1).
void CentreInstance(Instance& instance, float boxShare);
void TranslateInstanceVertices(Instance& instance, const Vec3& offset);  // moves them against the offset
void ScaleInstanceVertices(Instance& instance, const Vec3& factors);
