#include "collision/objects/instancevertices.h"

#include "scene/instance.h"
#include "scene/mesh.h"

namespace {

template <class Change>
void ChangeVertices(Instance& instance, Change change) {
    for (const auto& mesh : instance.meshes) {
        for (int v = 0; v < mesh->GetVertexCount(); ++v)
            mesh->SetVertexPosition(v, change(mesh->GetVertexPosition(v)));
        mesh->ComputeOrientedBounds(true);
        mesh->ComputeTriangleBounds();
    }
}

}  // namespace

FloatBox GetVertexBox(const Instance& instance) {
    FloatBox box;
    for (const auto& mesh : instance.meshes)
        for (int v = 0; v < mesh->GetVertexCount(); ++v) box.Add(Vec3d(mesh->GetVertexPosition(v)));
    return box;
}

void CentreInstance(Instance& instance, float boxShare) {
    if (instance.meshes.empty() || instance.meshes[0]->GetVertexCount() == 0) return;
    const Mesh& first = *instance.meshes[0];
    Vec3 mean;
    for (int v = 0; v < first.GetVertexCount(); ++v)
        mean += first.GetVertexPosition(v) / float(first.GetVertexCount());
    const FloatBox box = GetVertexBox(instance);
    const Vec3 boxCentre =
        (Vec3(box.min[0], box.min[1], box.min[2]) + Vec3(box.max[0], box.max[1], box.max[2])) * 0.5f;
    const Vec3 origin = Vec3Lerp(mean, boxCentre, boxShare);
    instance.Move(RotateVector(origin, instance.transform.matrix));
    TranslateInstanceVertices(instance, origin);
}

void TranslateInstanceVertices(Instance& instance, const Vec3& offset) {
    ChangeVertices(instance, [&](const Vec3& position) { return position - offset; });
}

void ScaleInstanceVertices(Instance& instance, const Vec3& factors) {
    ChangeVertices(instance,
                   [&](const Vec3& p) { return Vec3(p.x * factors.x, p.y * factors.y, p.z * factors.z); });
}
