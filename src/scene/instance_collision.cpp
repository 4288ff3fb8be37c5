// Line segments of an instance that meet the triangles of others.
#include "render/renderdevice.h"
#include "scene/scene.h"

void Instance::SetCollisionPoints(const std::vector<Segment>& segments) {
    if (meshes.empty()) return;
    collision = std::make_unique<CollisionRecord>();
    const Vec3 centre = meshes.front()->localCentre;
    for (const Segment& segment : segments) {
        CollisionPoint& point = collision->points.emplace_back();
        point.start = segment.start, point.end = segment.end;
        for (const Vec3& end : {segment.start, segment.end})
            collision->reach = std::max(collision->reach, (end - centre).Length());
    }
}

void Instance::ClearCollisionHits(int n) {
    if (!collision) return;
    for (int i = 0; i < int(collision->points.size()); ++i) {
        if (n != allPoints && i != n) continue;
        CollisionPoint& point = collision->points[size_t(i)];
        point.state &= ~CollisionPoint::hit;
        point.contact.mesh = nullptr;
    }
}

int Instance::TestCollision(Instance& other, bool testTriangles) {
    if (&other == this || !collision || meshes.empty()) return 0;
    if (flags & transformChanged) UpdateTransform(nullptr);
    const Vec3 centre = meshes.front()->GetWorldCenter();
    int available = 0;
    collision->hitCount = 0;
    for (CollisionPoint& point : collision->points) {
        if (point.state & CollisionPoint::off) continue;
        ++available;
        point.worldStart = TransformPoint(point.start, worldMatrix);
        point.worldEnd = TransformPoint(point.end, worldMatrix);
    }
    const auto isDone = [&] { return collision->hitCount >= available; };
    if (other.flags & hidden) return 0;
    if (isDone()) return 1;
    if (other.IsMoveable() && other.flags & transformChanged) other.UpdateTransform(nullptr);
    for (const auto& mesh : other.meshes) {
        if (!(mesh->flags & Mesh::collisionTarget)) continue;
        const float reach = collision->reach + mesh->radius;
        if (testTriangles && reach * reach > DistanceSquared(centre, mesh->GetWorldCenter()))
            TestMeshTriangles(other, *mesh, centre);
    }
    return isDone() ? 1 : 0;
}

namespace {

struct WorldTriangle {
    Vec3 a, b, c, normal;
};

// Whether a point of the triangle's plane lies inside it. Both are looked at along the axis that the normal
// points along most.
bool Contains(const WorldTriangle& triangle, const Vec3& point) {
    const int dropped = DominantDirection(triangle.normal) / 2;
    const int u = dropped == 0 ? 1 : 0, v = dropped == 2 ? 1 : 2;
    const auto side = [&](const Vec3& from, const Vec3& to) {
        return (to[u] - from[u]) * (point[v] - from[v]) - (to[v] - from[v]) * (point[u] - from[u]);
    };
    const float ab = side(triangle.a, triangle.b), bc = side(triangle.b, triangle.c),
                ca = side(triangle.c, triangle.a);
    return (ab >= 0 && bc >= 0 && ca >= 0) || (ab <= 0 && bc <= 0 && ca <= 0);
}

}  // namespace

void Instance::TestMeshTriangles(Instance& other, Mesh& mesh, const Vec3& centre) {
    const Matrix44* const matrix = other.IsMoveable() ? &other.worldMatrix : nullptr;
    const auto toWorld = [&](const Vec3& point) { return matrix ? TransformPoint(point, *matrix) : point; };
    for (int n = 0; n < mesh.GetTriangleCount(); ++n) {
        const MeshTriangle& triangle = mesh.triangles[size_t(n)];
        const float reach = collision->reach + triangle.radius;
        if (reach * reach < DistanceSquared(centre, toWorld(triangle.centre))) continue;

        const Vec3 normal = mesh.planes[size_t(triangle.plane)].normal;
        WorldTriangle world;
        mesh.GetTriangle(n, world.a, world.b, world.c);
        world = {toWorld(world.a), toWorld(world.b), toWorld(world.c),
                 matrix ? RotateVector(normal, *matrix) : normal};
        const float offset = Dot(world.normal, world.a);
        for (size_t i = 0; i < collision->points.size(); ++i) {
            CollisionPoint& point = collision->points[i];
            if (point.state & (CollisionPoint::off | CollisionPoint::skipped)) continue;
            // A segment counts only where it goes through the triangle from the front to the back.
            const float start = Dot(world.normal, point.worldStart), end = Dot(world.normal, point.worldEnd);
            if (!(start > offset && offset > end)) continue;
            const float way = start - end;
            const float fraction = way < 1e-9f ? 0 : (start - offset) / way;
            const Vec3 position = Vec3Lerp(point.worldStart, point.worldEnd, fraction);
            if (!Contains(world, position)) continue;

            ++collision->hitCount;
            point.state = CollisionPoint::hit;
            point.contact = {.source = this,
                             .target = &other,
                             .mesh = &mesh,
                             .material = mesh.GetTriangleMaterial(n),
                             .point = int32_t(i),
                             .triangle = n,
                             .userData = 0,
                             .normal = world.normal,
                             .position = position,
                             .distance = (point.worldEnd - position).Length()};
            TriggerActorEvent(point.contact);
        }
    }
}

const ActorEvent* Instance::GetCollisionContact(int n) {
    if (!collision) {
        SetEngineError(-1, "No collision object in instance %s", name.c_str());
        return nullptr;
    }
    if (n >= int(collision->points.size())) {
        SetEngineError(-1, "Invalid collision point index in instance %s", name.c_str());
        return nullptr;
    }
    if (n < 0 || !(collision->points[size_t(n)].state & CollisionPoint::hit)) return nullptr;
    return &collision->points[size_t(n)].contact;
}

void Instance::TriggerActorEvent(ActorEvent& event) {
    if (scene) scene->TriggerActorEvent(event);
}
