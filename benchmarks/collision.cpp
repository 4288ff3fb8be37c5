// Ground, contacts and loose objects.
#include <malloc.h>

#include <numbers>

#include "../tests/collision/loosetrack.h"
#include "foundation/text.h"
#include "support/allocations.h"
#include "support/figure.h"

namespace {

// Times and weighs the collision code on made-up ground. main builds one mesh and lends it to two
// figures: QueryGround asks it for heights, and LoadTrack writes it to a cache and reads it back.
// BuildTrack and MeasureTrack build meshes of their own, and MoveObjects lays its ground from the
// same Rough. The global heightGrid is shared state: QueryGround rebuilds it from its mesh, while
// BuildTrack and MeasureTrack empty it before they start.
constexpr int terrainSide = 316;  // 200,000 triangles
// The second term adds bumps of at most 5 cm, which repeat about every 2.1 m along x and 3.1 m
// along z.
double Rough(double x, double z) { return Hills(x, z) + 0.05 * std::sin(x * 3) * std::sin(z * 2); }

void BuildTrackMesh(CollisionMesh& mesh) {
    // Local, so it is gone again before MeasureTrack reads the heap and does not count as kept
    // memory.
    TriangleMeshBuilder builder;
    AddTerrain(builder, terrainSide, 3, Rough);
    MakeGround(mesh, builder);
}

// Looks for the ground below all wheels of a full field on a lap, 400 times a second.
void QueryGround(benchmark::State& state, const CollisionMesh& mesh) {
    constexpr int cars = 104;
    constexpr double speed = 60, step = 0.0025, lapRadius = 400;  // m/s, s, m
    mesh.BuildHeightGrid(heightGrid);
    double time = 0;
    for (auto _ : state) {
        time += step;
        for (int car = 0; car < cars; ++car) {
            // 60 / 400 gives 0.15 rad a second. The cars are 0.06 rad apart, about 24 m, so 104 of
            // them take up 6.24 of the circle's 6.28 rad: the field fills the lap without
            // overlapping itself.
            const double angle = time * speed / lapRadius + car * 0.06;
            const double radius = lapRadius + 30 * std::sin(angle * 5);
            const Vec3d centre{radius * std::sin(angle), 20, radius * std::cos(angle)};
            for (const Vec3d wheel : {Vec3d(1, 0, 2), Vec3d(-1, 0, 2), Vec3d(1, 0, -2), Vec3d(-1, 0, -2)})
                benchmark::DoNotOptimize(mesh.QueryHeight(centre + wheel, 1.2).height);
        }
    }
    // An iteration makes 416 queries, given here in millions. The flag multiplies them by the
    // iterations and divides by the time: 2000 iterations in 0.1 s would give 8.32 M/s.
    state.counters["value"] =
        benchmark::Counter(cars * 4 * 1e-6, benchmark::Counter::kIsIterationInvariantRate);
}

void BuildTrack(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        heightGrid = {};
        malloc_trim(0);  // gives the memory back: a program builds the grid only once, on fresh pages
        state.ResumeTiming();
        // Lives inside the timed part, so its destruction at the end of the round is timed too.
        CollisionMesh mesh;
        BuildTrackMesh(mesh);
    }
}

double MeasureTrack() {  // MB
    // A grid left by an earlier figure would count in the first reading and make the difference
    // too small.
    heightGrid = {};
    const double before = CountHeapBytes();
    CollisionMesh mesh;
    BuildTrackMesh(mesh);
    return (CountHeapBytes() - before) * 1e-6;
}

void LoadTrack(benchmark::State& state, CollisionMesh& mesh) {
    const TempFolder folder;
    mesh.ComputeContentChecksum();
    // Written ahead of the loop, so that only reading is timed. An error here keeps the loop from
    // running.
    if (!mesh.WriteCache("track.cbash")) state.SkipWithError("the cache cannot be written");
    for (auto _ : state) {
        if (!mesh.ReadCache("track.cbash")) state.SkipWithError("the cache is refused");
    }
}

// A cone of two rings, as tracks have them.
std::unique_ptr<Mesh> MakeCone() {
    constexpr int segments = 16;
    auto mesh = std::make_unique<Mesh>();
    mesh->flags |= Mesh::collisionTarget;
    mesh->parts.emplace_back();
    const auto addRing = [&](float radius, float height) {
        for (int i = 0; i < segments; ++i) {
            const float angle = float(i) * 2 * std::numbers::pi_v<float> / segments;
            mesh->vertices.emplace_back().position = {radius * std::sin(angle), height,
                                                      radius * std::cos(angle)};
        }
    };
    addRing(0.2f, 0);
    addRing(0.08f, 0.4f);
    // The rings have taken the indices 0 to 15 and 16 to 31, so the middle of the base becomes 32
    // and the tip 33.
    mesh->vertices.emplace_back().position = {0, 0, 0};
    mesh->vertices.emplace_back().position = {0, 0.7f, 0};
    const auto addTriangle = [&](int a, int b, int c) {
        const Vec3 &p = mesh->vertices[size_t(a)].position, &q = mesh->vertices[size_t(b)].position,
                   &r = mesh->vertices[size_t(c)].position;
        MeshTriangle& triangle = mesh->triangles.emplace_back();
        triangle.vertices[0] = uint16_t(a), triangle.vertices[1] = uint16_t(b),
        triangle.vertices[2] = uint16_t(c);
        // Taken before the plane is added, so it is the index that the new plane gets. The order
        // of a, b and c decides which way its normal points.
        triangle.plane = int32_t(mesh->planes.size());
        mesh->planes.push_back({Cross(r - p, q - p).Normalized(), 0});
    };
    for (int i = 0; i < segments; ++i) {
        const int next = (i + 1) % segments;
        // Each segment gets a slice of the base, two halves of the wall and a slice of the tip, 64
        // triangles in all. For the last segment next is 0, which closes the rings.
        addTriangle(2 * segments, next, i);
        addTriangle(i, next, segments + i);
        addTriangle(next, segments + next, segments + i);
        addTriangle(segments + i, segments + next, 2 * segments + 1);
    }
    return mesh;
}

// One collision pass over cones beside the road, some of which have been hit and move.
void MoveObjects(benchmark::State& state) {
    constexpr int resting = 500, moving = 50, passesBetweenHits = 50;
    LooseTrack track;
    track.SetGround(terrainSide, Rough, 3);
    for (int i = 0; i < resting + moving; ++i) {
        const float x = float(i % 50) * 4 - 100, z = float(i / 50) * 3;
        Instance& cone = *track.world.scene.CreateEmptyInstance(FormatText("CONE%d", i), Instance::moveable);
        cone.AddMesh(MakeCone());
        cone.SetPosition({x, float(Rough(double(x), double(z))) + 0.05f, z});
    }
    LoadCollisionObjects();
    int passes = 0;
    for (auto _ : state) {
        if (passes++ % passesBetweenHits == 0)
            for (int i = 0; i < moving; ++i) {
                // Takes every eleventh cone, 0, 11, 22 up to 539, so the hits are spread over all
                // the rows.
                CollisionObject& cone =
                    *collisionObjects.Find(ObjectKind::cone, i * (resting + moving) / moving);
                const double angle = i + passes;
                // Starts from where the cone is now, so a later hit carries on from where the last
                // one left it.
                track.Release(cone, track.time, cone.loose->position + Vec3d(0, 0.3, 0),
                              {4 * std::sin(angle), 2, 4 * std::cos(angle)}, {0.3, 0, 0.3});
            }
        track.Pass();
    }
    if (collisionObjects.active.size() < moving) state.SkipWithError("the objects do not move");
}

}  // namespace

int main() {
    CollisionMesh mesh;
    BuildTrackMesh(mesh);
    return RunFigures({
        {"collision", "height queries of 104 cars, 200,000 triangles", "M/s", 5, true,
         [&](benchmark::State& state) { QueryGround(state, mesh); }, 2000},
        {"collision", "building that mesh, its tree and grid", "s", 0.3, false, BuildTrack, 1},
        {"collision", "what they keep in memory", "MB", 25, false, Once<MeasureTrack>},
        {"collision", "loading it from its cache", "ms", 50, false,
         [&](benchmark::State& state) { LoadTrack(state, mesh); }, 5},
        {"collision", "pass of 500 resting and 50 moving objects", "ms", 1, false, MoveObjects, 500},
    });
}
