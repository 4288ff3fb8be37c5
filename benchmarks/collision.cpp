// Ground, contacts and loose objects.
#include "../tests/collision/terrain.h"
#include "../tests/support/tempfolder.h"
#include "support/figure.h"

#include <cmath>

namespace {

constexpr int terrainSide = 316;  // 200,000 triangles
double Rough(double x, double z) { return Hills(x, z) + 0.05 * std::sin(x * 3) * std::sin(z * 2); }

void BuildTrackMesh(CollisionMesh& mesh) {
    TriangleMeshBuilder builder;
    AddTerrain(builder, terrainSide, 3, Rough);
    MakeGround(mesh, builder);
}

// The wheels of a full field on a lap, 400 times a second.
void QueryGround(benchmark::State& state) {
    constexpr int cars = 104;
    constexpr double speed = 60, step = 0.0025, lapRadius = 400;  // m/s, s, m
    CollisionMesh mesh;
    BuildTrackMesh(mesh);
    double time = 0;
    for (auto _ : state) {
        time += step;
        for (int car = 0; car < cars; ++car) {
            const double angle = time * speed / lapRadius + car * 0.06;
            const double radius = lapRadius + 30 * std::sin(angle * 5);
            const Vec3d centre{radius * std::sin(angle), 20, radius * std::cos(angle)};
            for (const Vec3d wheel : {Vec3d(1, 0, 2), Vec3d(-1, 0, 2), Vec3d(1, 0, -2), Vec3d(-1, 0, -2)})
                benchmark::DoNotOptimize(mesh.QueryHeight(centre + wheel, 1.2).height);
        }
    }
    state.counters["value"] =
        benchmark::Counter(cars * 4 * 1e-6, benchmark::Counter::kIsIterationInvariantRate);
}

void BuildTrack(benchmark::State& state) {
    for (auto _ : state) {
        CollisionMesh mesh;
        BuildTrackMesh(mesh);
    }
}

void LoadTrack(benchmark::State& state) {
    const TempFolder folder;
    CollisionMesh mesh;
    BuildTrackMesh(mesh);
    mesh.ComputeContentChecksum();
    if (!mesh.WriteCache("track.cbash")) state.SkipWithError("the cache cannot be written");
    for (auto _ : state) {
        if (!mesh.ReadCache("track.cbash")) state.SkipWithError("the cache is refused");
    }
}

}  // namespace

int main() {
    return RunFigures({
        {"collision", "height queries of 104 cars, 200,000 triangles", "M/s", 5, true, QueryGround},
        {"collision", "building that mesh, its tree and grid", "s", 2, false, BuildTrack, 1},
        {"collision", "loading it from its cache", "ms", 50, false, LoadTrack, 5},
    });
}
