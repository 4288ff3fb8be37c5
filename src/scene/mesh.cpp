/*
 * Keeps a mesh's flags in step with those of its parts, and ties the mesh to its instance and
 * scene. The instance must be set before Bind, which binds the parts, enters the mesh in the
 * scene's and instances' lists and then works out bounds and shadow range. Release goes the other
 * way, guided by flags that record what each part holds, and the destructor runs it too. The
 * switches in between write the same choice into the mesh and its parts, or swap pass lists and
 * alphas while a mesh fades.
 */
#include "scene/mesh.h"

#include "foundation/containers.h"
#include "foundation/text.h"
#include "render/renderdevice.h"
#include "render/textures/texturestage.h"
#include "scene/animation.h"
#include "scene/instance.h"
#include "scene/material.h"
#include "scene/scene.h"

Mesh::Mesh() = default;
Mesh::~Mesh() { Release(); }

// --- vertices and triangles --------------------------------------------------------------------------------

void Mesh::SetVertexPosition(int n, const Vec3& newPosition) {
    // Only an empty list is caught here: for a mesh with vertices, n must lie below
    // GetVertexCount().
    if (vertices.empty()) return;
    vertices[size_t(n)].position = newPosition;
    // Box, radius and triangle bounds keep their old values until ComputeBounds and
    // ComputeTriangleBounds run again.
    flags &= ~verticesReady;
}

void Mesh::SetVertexColor(int n, uint32_t color) {
    if (vertices.empty()) return;
    vertices[size_t(n)].color = color;
    flags &= ~verticesReady;
}

void Mesh::SetAllVertexColors(uint32_t color) {
    for (MeshVertex& vertex : vertices) vertex.color = color;
    flags &= ~verticesReady;
}

bool Mesh::GetTriangle(int n, Vec3& a, Vec3& b, Vec3& c) const {
    if (n < 0 || n >= GetTriangleCount()) return false;
    const MeshTriangle& triangle = triangles[size_t(n)];
    // These indices count from the mesh's first vertex, unlike those in the index list, to which a
    // part's firstVertex must be added.
    a = vertices[triangle.vertices[0]].position;
    b = vertices[triangle.vertices[1]].position;
    c = vertices[triangle.vertices[2]].position;
    return true;
}

Material* Mesh::GetTriangleMaterial(int n) const {
    if (n < 0 || n >= GetTriangleCount()) return nullptr;
    return parts[size_t(triangles[size_t(n)].part)].material;
}

// --- what depends on the instance --------------------------------------------------------------------------

bool Mesh::IsMoveable() const { return instance && instance->IsMoveable(); }

Instance* Mesh::GetTopInstance() const {
    if (!instance) return nullptr;
    // A root that has children is its own top, while a lone instance gives null. CountPart relies
    // on telling these apart and falls back to the instance itself.
    if (!instance->parent) return instance->children.empty() ? nullptr : instance;
    Instance* top = instance->parent;
    while (top->parent) top = top->parent;
    return top;
}

const Vec3& Mesh::GetWorldCenter() {
    // While centreValid is set, a changed world matrix goes unnoticed, so the flag has to be
    // cleared for the centre to follow the instance.
    if (!(flags & centreValid)) {
        worldCentre = instance ? TransformPoint(localCentre, instance->worldMatrix) : localCentre;
        flags |= centreValid;
    }
    return worldCentre;
}

// --- switches ----------------------------------------------------------------------------------------------

void Mesh::SetDepthBias(float value) {
    for (MeshPart& part : parts) {
        part.depthBias = value;
        part.flags = value != 0 ? part.flags | MeshPart::hasDepthBias : part.flags & ~MeshPart::hasDepthBias;
    }
}

void Mesh::SetNoCulling(bool on) {
    for (MeshPart& part : parts)
        part.flags = on ? part.flags | MeshPart::noCulling : part.flags & ~MeshPart::noCulling;
}

void Mesh::SetDeformable(bool on) {
    flags = on ? flags | deformable : flags & ~deformable;
    for (MeshPart& part : parts)
        part.flags = on ? part.flags | MeshPart::deformable : part.flags & ~MeshPart::deformable;
    // The buffers go back on every call, even when the switch already had this value.
    if (renderDevice) renderDevice->ReleaseMeshBuffers(*this);
}

void Mesh::SetReflected(bool on) {
    flags = on ? flags | reflected : flags & ~reflected;
    for (MeshPart& part : parts)
        part.flags = on ? part.flags | MeshPart::mirrored : part.flags & ~MeshPart::mirrored;
}

namespace {

constexpr int16_t fadingState = 0x800;

}  // namespace

// Needs bound parts, since each part's material is read. The alpha is written to the material
// itself, so parts that share a material fade together.
void Mesh::SetFadeMode(bool on, int alpha, bool keepFlag, int sourceBlend, int destinationBlend) {
    for (MeshPart& part : parts) {
        Material& material = *part.material;
        const bool isBlended = material.flags & Material::blended;
        if (material.flags & Material::readsScreen) {
            part.flags = on ? part.flags | MeshPart::fading : part.flags & ~MeshPart::fading;
        } else if (on && isBlended) {
            part.passList = RenderPass::fadingBlended;
            // Specular alpha serves as the opacity at rest and scales the fade: alpha 128 with a
            // specular alpha of 0.5 gives 64. The two blend arguments have no effect on parts that
            // are already blended.
            material.SetAlpha(ColorKind::ambient, int(float(alpha) * material.GetAlpha(ColorKind::specular)));
        } else if (on) {
            part.passList = RenderPass::fading;
            part.fadeState |= fadingState;
            part.fadeValue1 = int16_t(sourceBlend), part.fadeValue2 = int16_t(destinationBlend);
            // Only the ambient alpha changes, which leaves the specular one intact to restore from
            // when fading ends.
            material.SetAlpha(ColorKind::ambient, alpha);
        } else if (part.passList == RenderPass::fading || part.passList == RenderPass::fadingBlended) {
            // The test for a fading pass list keeps a part that was not fading as it is.
            // savedPassList is not written here, so it must hold the normal list before fading
            // starts.
            part.passList = part.savedPassList;
            part.fadeState &= ~fadingState;
            material.SetAlpha(ColorKind::ambient, material.GetAlphaByte(ColorKind::specular));
        }
    }
    if (on) {
        bucket = flags & blended ? RenderPass::fadingBlended : RenderPass::fading;
        if (!keepFlag) flags &= ~registeredCaster;
    } else {
        flags |= registeredCaster;
        ChooseBucket();
    }
}

// --- binding -----------------------------------------------------------------------------------------------

void Mesh::CountPart(MeshPart& part, int sign) {
    // Totals are kept at the top of the hierarchy. The instance must not be null, which Release
    // checks before it calls.
    Instance* const top = GetTopInstance() ? GetTopInstance() : instance;
    top->groupIndices += sign * part.indexCount;
    (flags & deformable ? top->groupDeformableVertices : top->groupVertices) += sign * part.vertexCount;
    // The flag records that the part is in the totals, so Release subtracts it once and skips
    // parts that were never added.
    part.flags = sign > 0 ? part.flags | MeshPart::counted : part.flags & ~MeshPart::counted;
}

int Mesh::Bind(const MaterialLibrary& library) {
    Scene* const scene = instance->scene;
    name = UpperCase(name);
    for (MeshPart& part : parts) {
        // After a failure the earlier parts stay bound. Release can still give them back, because
        // it goes by each part's own flags.
        if (BindPart(part, library) != 0) {
            NotifyEngineError();
            return -1;
        }
    }

    const auto isFacing = [](const MeshPart& part) { return (part.flags & MeshPart::facing) != 0; };
    if (std::any_of(parts.begin(), parts.end(), isFacing)) {
        // Must come before the loop, which copies each triangle's radius into its corners for the
        // facing parts. A vertex shared by several triangles keeps the radius of the last one.
        ComputeTriangleBounds();
        for (const MeshTriangle& triangle : triangles)
            if (isFacing(parts[size_t(triangle.part)]))
                for (const uint16_t vertex : triangle.vertices)
                    vertices[vertex].secondColor = triangle.radius;
    }

    ChooseBucket();
    if (scene && flags & animatedStages) AddOnce(scene->animatedTextureMeshes, this);
    if (flags & lit) {
        flags |= pixelLit;
        instance->flags |= Instance::omniLit | Instance::spotLit;
        // Only an instance without a parent enters the scene's lists. The mesh itself goes to the
        // direct parent, not the top, and Release looks for it in that same place.
        if (scene && !instance->parent) {
            instance->flags |=
                instance->IsMoveable() ? Instance::inLitMoveableList : Instance::inLitStaticList;
            AddOnce(instance->IsMoveable() ? scene->litMoveables : scene->litStatics, instance);
        }
        AddOnce((instance->parent ? instance->parent : instance)->litMeshes, this);
    }
    // Meshes that are to share a sort centre must be pointed at it after Bind, since this resets
    // it to their own.
    sortCentre = &worldCentre;
    if (planeCount < 4 || planeCount > 6) planeCount = 6;
    // Has to precede the steps below: the box planes are built from the box's corners, and the
    // default shadow range adds the radius.
    ComputeBounds(true);
    if (!instance->IsMoveable()) {
        ComputeBoxPlanes();
        if (scene) {
            scene->SelectMeshLights(*instance, *this, Light::omni);
            scene->SelectMeshLights(*instance, *this, Light::spot);
        }
    }
    highlight = 0;
    SceneLoadProgressStep(false);
    constexpr float unsetShadowRange = 122500;  // exporters write this when nobody set a range
    if (shadowRange == 0 || shadowRange == unsetShadowRange)
        shadowRange = (scene ? scene->maxShadowRange : 0) + radius;
    // From here on the range is a squared distance. With a scene maximum of 100 and a radius of 5,
    // an unset range becomes 105 and is stored as 11025.
    shadowRange *= shadowRange;
    return 0;
}

void Mesh::Release() {
    for (MeshPart& part : parts) {
        // Runs while the instance is still set, because the totals are found through it.
        if (part.flags & MeshPart::counted && instance) CountPart(part, -1);
        if (part.flags & MeshPart::bound) {
            // The part's state lives in the material, so it must go before the material is
            // released.
            if (part.flags & MeshPart::animatedStages) part.material->RemovePartState(&part);
            GetMaterialLibrary().ReleaseMaterial(part.material, false);
            if (renderDevice) renderDevice->ReleaseShader(part.shader);
            part.flags &= ~MeshPart::bound;
        }
        part.material = nullptr, part.shader = nullptr;
    }
    if (renderDevice) renderDevice->ReleaseMeshBuffers(*this);
    skeleton.reset();
    // A repeated Release ends here, since the first one cleared the instance.
    if (!instance) return;
    // The lists hold plain pointers, so each entry must be gone before the mesh is destroyed.
    std::erase((instance->parent ? instance->parent : instance)->litMeshes, this);
    if (Scene* const scene = instance->scene) {
        std::erase(scene->animatedTextureMeshes, this);
        std::erase(scene->animatedMeshes, this);
        for (const auto& mapper : scene->reflectionMappers) mapper->RemoveMesh(this);
    }
    instance = nullptr;
}
