// The curve along which a tracking camera travels: a Catmull-Rom spline from the second control point to the
// last but one.
#pragma once

#include <span>
#include <vector>

#include "foundation/vector.h"

class KeywordFile;
class SmartFile;

struct ControlPoint {
    Vec3 position;       // negated, like a camera's
    float distance = 0;  // m in straight lines from the first point
};

class MovementPath {
  public:
    static constexpr size_t fewestPoints = 4, mostInFiles = 20;

    bool IsEmpty() const { return points.empty(); }
    std::span<const ControlPoint> GetPoints() const { return points; }
    bool SetPoints(std::span<const Vec3> positions);  // false, and nothing changed, with too few positions
    void Clear() { points.clear(); }

    // Each stretch of the curve counts as long as the straight line that ends at its first point.
    float GetLength() const { return IsEmpty() ? 0 : points[points.size() - 3].distance; }
    // A distance beyond the path's ends gives the end; the path must not be empty.
    Vec3 Evaluate(float distance) const;

    void Parse(KeywordFile& file);  // reads the block that follows the key "MovementPath"
    void Write(SmartFile& file, int indentation) const;

  private:
    std::vector<ControlPoint> points;
};
