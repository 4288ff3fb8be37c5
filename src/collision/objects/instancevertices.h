// The vertices of all meshes of an instance: their extent, and moving and stretching them.
#pragma once

#include "collision/mesh/boundingtree.h"
#include "foundation/vector.h"

class Instance;

[[nodiscard]] FloatBox GetVertexBox(const Instance& instance);  // in the instance's own axes
// Lets the instance turn about its middle, without moving what is seen of it: a point between the mean of the
// first mesh's vertices (0) and the centre of the box of all (1).
void CentreInstance(Instance& instance, float boxShare);
void TranslateInstanceVertices(Instance& instance, const Vec3& offset);  // by minus the offset
void ScaleInstanceVertices(Instance& instance, const Vec3& factors);
