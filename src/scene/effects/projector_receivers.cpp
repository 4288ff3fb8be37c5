// What projected light and shadow fall on.
#include "render/renderdevice.h"
#include "scene/effects/projector.h"
#include "scene/scene.h"

bool Projector::SphereInFrustum(const Vec3& centre, float sphereRadius, uint32_t& planeBits) const {
    planeBits = 0;
    for (int i = 0; i < 6; ++i) {
        const float distance = view->worldPlanes[i].Distance(centre);
        if (distance > sphereRadius) return false;
        if (distance > -sphereRadius) planeBits |= 1u << i;
    }
    return true;
}

bool Projector::Receives(const Instance& instance, uint32_t& planeBits) const {
    planeBits = 0;
    if (!instance.IsInVisGroups()) return false;
    if (flags & alwaysVisible || instance.children.empty()) return true;
    return SphereInFrustum(instance.GetPosition(), instance.radius, planeBits);
}

bool Projector::Receives(Mesh& mesh, uint32_t& planeBits) const {
    planeBits = 0;
    if (receiverMask != 0 && !(mesh.flags & receiverMask)) return false;
    if (flags & alwaysVisible) return true;
    if (mesh.flags & Mesh::culled) return false;
    if (!SphereInFrustum(mesh.GetWorldCenter(), mesh.radius, planeBits)) return false;
    // The mesh's box is tighter than its sphere: it may lie outside though the sphere doesn't.
    mesh.TransformBox();
    for (int i = 0; i < 6; ++i) {
        const auto isOutside = [&](const Vec3& corner) { return view->worldPlanes[i].Distance(corner) > 0; };
        if (planeBits & 1u << i &&
            std::all_of(std::begin(mesh.box.transformed), std::end(mesh.box.transformed), isOutside))
            return false;
    }
    return true;
}

void MeshPart::ReceiveProjectors(const std::vector<Projector*>& visible) {
    projectors.clear();
    for (const Projector* projector : visible) {
        uint32_t planeBits = 0;
        if (!projector->Receives(*mesh, planeBits)) continue;
        Projection& projection = projectors.emplace_back(Projection{projector, {}});
        if (projector->flags & Projector::fromSceneFile) continue;  // no list of triangles: it covers all
        const Matrix44* const matrix = mesh->IsMoveable() ? &mesh->instance->worldMatrix : nullptr;
        for (const MeshTriangle& triangle : mesh->triangles) {
            const Vec3 centre = matrix ? TransformPoint(triangle.centre, *matrix) : triangle.centre;
            if (&mesh->parts[size_t(triangle.part)] != this ||
                !projector->SphereInFrustum(centre, triangle.radius, planeBits))
                continue;
            for (const uint16_t vertex : triangle.vertices)
                projection.indices.push_back(uint16_t(vertex - firstVertex));
        }
        if (projection.indices.empty()) projectors.pop_back();
    }
}

void Scene::CollectProjectors(const View& view) {
    visibleProjectors.clear();
    projectedParts.clear();
    for (const auto* list : {&projectors, &projectors2})
        for (const auto& projector : *list)
            if (projector->Update(view)) visibleProjectors.push_back(projector.get());
}

void Scene::DrawProjectors(View& view) {
    using platform::RenderState;
    if (projectedParts.empty()) return;
    renderDevice->SetZWrite(false);
    renderDevice->SetRenderState(RenderState::depthCompare, uint32_t(platform::compareLessEqual));
    for (MeshPart* part : projectedParts) {
        Shader* const own = part->projectors.front().projector->shader;
        const ShaderPass pass = own ? renderDevice->SelectShaderPass(*own, 0) : ShaderPass();
        if (pass.vertex) {
            ApplyVertexConstants(*pass.vertex, &view, part);
            renderDevice->BindMeshPartStreams(*part);
            renderDevice->DrawMeshPartProjectors(*part, part->baseVertex, 0);
        }
        part->projectors.clear();
    }
    renderDevice->SetRenderState(RenderState::depthCompare, uint32_t(platform::compareLess));
    renderDevice->SetZWrite(true);
}
