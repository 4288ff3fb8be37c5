/*
 * Works out which samples of the sun's path reach each road point and how open the sky above it
 * is, and packs both into one word. CollectShadeCasters lists the triangles that throw shade.
 * Compute then builds one ParallelProbes for each of four steep directions and for each sample
 * with the sun up, and runs all casters through it. The sun path must be filled before Compute,
 * and the words come out in the order of the points.
 */
#include "world/road/roadshade.h"

#include <algorithm>
#include <numeric>

#include "foundation/text.h"
#include "scene/material.h"
#include "scene/mesh.h"
#include "scene/scene.h"

namespace {

// The lift puts the start of a probe above the road, so that the triangles around its own point
// lie behind it and do not count as hits.
constexpr float probeLift = 0.125f, probeLength = 1500;  // m

// Sends the same segment, such as a ray towards the sun, from every point of the road. Seen along its
// direction, each segment is a spot. A grid over the spots finds the few that a triangle can cross; following
// every segment through the scene takes many times as long.
class ParallelProbes {
  public:
    ParallelProbes(std::span<const Vec3> points, const Vec3& segment)
        : along(segment.Normalized()), length(segment.Length()) {
        // The helper axis must not be nearly parallel to the probes, or the cross product shrinks
        // towards zero. Steep probes therefore use the x axis.
        across = Cross(along, std::fabs(along.y) < 0.9f ? Vec3{0, 1, 0} : Vec3{1, 0, 0}).Normalized();
        up = Cross(across, along);
        // This gives about four cells for each point: 10000 points make 201 cells a side.
        side = int(2 * std::sqrt(double(points.size()))) + 1;
        std::vector<Vec3> seen;
        seen.reserve(points.size());
        for (const Vec3& point : points) seen.push_back(See(point + Vec3{0, probeLift, 0}));
        // The ranges must be complete before the sorting, which uses them to choose the cells.
        // Without points they stay inverted, and Meets then turns every triangle away.
        for (const Vec3& place : seen) columns.Include(place.x), rows.Include(place.y);
        SortIntoCells(seen);
    }

    // Calls `visit(point)` for each probe that crosses the triangle.
    template <class Visit>
    void FindCrossing(const std::array<Vec3, 3>& corners, Visit visit) const {
        const Vec3 a = See(corners[0]), b = See(corners[1]), c = See(corners[2]);
        const float left = std::min(a.x, std::min(b.x, c.x)), right = std::max(a.x, std::max(b.x, c.x));
        const float bottom = std::min(a.y, std::min(b.y, c.y)), top = std::max(a.y, std::max(b.y, c.y));
        if (!columns.Meets(left, right) || !rows.Meets(bottom, top)) return;
        const Vec3 ab = b - a, ac = c - a;
        const float area = ab.x * ac.y - ab.y * ac.x;
        // A triangle seen edge-on covers no spot, and its area would be a divisor of zero below.
        // The sign of the area depends on the winding; dividing by it makes both sides of a
        // triangle stop a probe.
        if (area == 0) return;

        const int firstColumn = columns.Find(left, side), lastColumn = columns.Find(right, side);
        for (int row = rows.Find(bottom, side), lastRow = rows.Find(top, side); row <= lastRow; ++row) {
            // The cells of a row lie one after the other, so a single run of spots covers all
            // columns from the first to the last.
            const uint32_t end = cellStarts[size_t(row * side + lastColumn + 1)];
            for (uint32_t k = cellStarts[size_t(row * side + firstColumn)]; k < end; ++k) {
                const float x = spots[k].place.x - a.x, y = spots[k].place.y - a.y;
                // These are the weights of corners b and c at the spot. At b itself, toB is area /
                // area = 1 and toC is 0. Spots on an edge count as inside.
                const float toB = (x * ac.y - y * ac.x) / area, toC = (ab.x * y - ab.y * x) / area;
                if (toB < 0 || toC < 0 || toB + toC > 1) continue;
                // The depth of the triangle at the spot, less that of the probe's start. Below
                // zero the triangle lies behind the probe, above the length beyond its end.
                const float distance = a.z + toB * ab.z + toC * ac.z - spots[k].place.z;
                if (distance >= 0 && distance <= length) visit(spots[k].point);
            }
        }
    }

  private:
    struct Range {
        float low = 1e30f, high = -1e30f;
        void Include(float value) { low = std::min(low, value), high = std::max(high, value); }
        bool Meets(float from, float to) const { return from <= high && to >= low; }
        int Find(float value, int cells) const {
            const float cell = (value - low) / (high - low) * float(cells);
            // Values outside the range go to the outermost cells. When all spots share one
            // coordinate, the division gives no number for them, the comparison fails and they
            // land in cell 0.
            return cell > 0 ? int(std::min(cell, float(cells - 1))) : 0;
        }
    };
    struct Spot {
        Vec3 place;
        uint32_t point;
    };

    Vec3 See(const Vec3& point) const { return {Dot(point, across), Dot(point, up), Dot(point, along)}; }

    void SortIntoCells(std::span<const Vec3> seen) {
        const auto getCell = [&](const Vec3& place) {
            return size_t(rows.Find(place.y, side) * side + columns.Find(place.x, side));
        };
        cellStarts.assign(size_t(side * side + 1), 0);
        for (const Vec3& place : seen) ++cellStarts[getCell(place)];
        // A counting sort. Counts of 2, 0 and 3 with the extra entry become the ends 2, 2, 5, 5;
        // filling each cell from its end backwards leaves the starts 0, 2, 2, 5. The extra entry
        // closes the last cell.
        std::partial_sum(cellStarts.begin(), cellStarts.end(), cellStarts.begin());
        spots.resize(seen.size());
        for (uint32_t point = 0; point < seen.size(); ++point)
            spots[--cellStarts[getCell(seen[point])]] = {seen[point], point};
    }

    Vec3 along, across, up;
    float length;
    Range columns, rows;
    int side;                          // cells
    std::vector<Spot> spots;           // cell after cell
    std::vector<uint32_t> cellStarts;  // where each cell's spots begin
};

// How much of the sky is covered over each point, from 0 for an open sky to 8. Each of four probes counts 2
// when something stops it, but only 1 when that is a tree.
std::vector<uint8_t> MeasureCover(std::span<const Vec3> points, std::span<const RoadShade::Caster> casters) {
    constexpr float lean = 100;  // m sideways at the end of a probe
    constexpr Vec3 segments[] = {
        {lean, probeLength, 0}, {0, probeLength, lean}, {-lean, probeLength, 0}, {0, probeLength, -lean}};
    std::vector<uint8_t> cover(points.size());
    for (const Vec3& segment : segments) {
        const ParallelProbes probes(points, segment);
        // Keeps only the strongest obstacle of this direction, so that many triangles in the way
        // of one probe still add at most 2.
        std::vector<uint8_t> stopped(points.size());
        for (const RoadShade::Caster& caster : casters)
            probes.FindCrossing(caster.corners, [&](uint32_t point) {
                stopped[point] = std::max<uint8_t>(stopped[point], caster.tree ? 1 : 2);
            });
        for (size_t point = 0; point < cover.size(); ++point) cover[point] += stopped[point];
    }
    return cover;
}

}  // namespace

std::vector<RoadShade::Caster> CollectShadeCasters(const Scene& scene) {
    std::vector<RoadShade::Caster> casters;
    for (int i = 0; i < scene.GetInstanceCount(); ++i) {
        const Instance& instance = *scene.GetInstance(i);
        if (instance.IsMoveable()) continue;
        for (const auto& mesh : instance.meshes) {
            if (!(mesh->flags & (Mesh::shadowCaster | Mesh::shadowObject))) continue;
            const Material* material = nullptr;
            RoadShade::Caster caster;
            for (int t = 0; mesh->GetTriangle(t, caster.corners[0], caster.corners[1], caster.corners[2]);
                 ++t) {
                // The name is searched only when the material changes from one triangle to the
                // next. A triangle without material is no tree.
                if (const Material* own = mesh->GetTriangleMaterial(t); own != std::exchange(material, own))
                    caster.tree = own && ContainsNoCase(own->name, "TREE");
                casters.push_back(caster);
            }
        }
    }
    return casters;
}

void RoadShade::Compute(std::span<const Vec3> points, std::span<const Caster> casters) {
    words.clear();
    // The top two bits take the openness, rounded: cover 0 gives 3 - 4 / 8 = 3, cover 4 gives 3 -
    // 16 / 8 = 1, and cover 8 gives 3 - 28 / 8 = 0.
    for (const uint32_t cover : MeasureCover(points, casters))
        words.push_back((fullyOpen - (fullyOpen * cover + 4) / 8) << sampleCount);

    for (size_t sample = 0; sample < sampleCount; ++sample) {
        if (sunPath[sample].y <= 0) continue;  // the sun is below the horizon
        const uint32_t bit = 1u << sample;
        // Each point starts as sunlit and loses the bit at a hit; further hits change nothing.
        // Unlike in the cover, a tree blocks the sun as fully as a wall.
        for (uint32_t& word : words) word |= bit;
        const ParallelProbes probes(points, sunPath[sample] * probeLength);
        for (const Caster& caster : casters)
            probes.FindCrossing(caster.corners, [&](uint32_t point) { words[point] &= ~bit; });
    }
}
