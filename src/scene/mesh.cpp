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
    if (vertices.empty()) return;
    vertices[size_t(n)].position = newPosition;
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

float Mesh::GetLodIn() const { return lodIn * (instance ? instance->lodScale : 1); }
float Mesh::GetLodOut() const { return lodOut * (instance ? instance->lodScale : 1); }
float Mesh::GetShadowRange() const { return shadowRange * (instance ? instance->lodScale : 1); }
bool Mesh::IsMoveable() const { return instance && instance->IsMoveable(); }

Instance* Mesh::GetTopInstance() const {
    if (!instance) return nullptr;
    if (!instance->parent) return instance->children.empty() ? nullptr : instance;
    Instance* top = instance->parent;
    while (top->parent) top = top->parent;
    return top;
}

const Vec3& Mesh::GetWorldCenter() {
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

void Mesh::SetFadeMode(bool on, int alpha, bool keepFlag, int sourceBlend, int destinationBlend) {
    for (MeshPart& part : parts) {
        Material& material = *part.material;
        const bool isBlended = material.flags & Material::blended;
        if (material.flags & Material::readsScreen) {
            part.flags = on ? part.flags | MeshPart::fading : part.flags & ~MeshPart::fading;
        } else if (on && isBlended) {
            part.passList = RenderPass::fadingBlended;
            material.SetAlpha(ColorKind::ambient, int(float(alpha) * material.GetAlpha(ColorKind::specular)));
        } else if (on) {
            part.passList = RenderPass::fading;
            part.fadeState |= fadingState;
            part.fadeValue1 = int16_t(sourceBlend), part.fadeValue2 = int16_t(destinationBlend);
            material.SetAlpha(ColorKind::ambient, alpha);
        } else if (part.passList == RenderPass::fading || part.passList == RenderPass::fadingBlended) {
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

// --- bounds ------------------------------------------------------------------------------------------------

namespace {

float FarthestVertex(const std::vector<MeshVertex>& vertices, const Vec3& centre) {
    float squared = 0;
    for (const MeshVertex& vertex : vertices)
        squared = std::max(squared, (vertex.position - centre).LengthSquared());
    return std::sqrt(squared);
}

}  // namespace

void Mesh::ComputeBounds(bool setCentre) {
    BoundingBox bounds;
    for (const MeshVertex& vertex : vertices) bounds.Grow(vertex.position);
    if (vertices.empty()) bounds.Grow({});  // a point, so that what holds the mesh keeps its size
    box.SetFromMinMax(bounds.min, bounds.max);
    flags &= ~boxValid;
    if (setCentre) {
        localCentre = box.GetCentre();
        worldCentre = instance ? TransformPoint(localCentre, instance->worldMatrix) : localCentre;
    }
    radius = FarthestVertex(vertices, localCentre);
}

void Mesh::ComputeOrientedBounds(bool setCentre) {
    if (vertices.empty()) return;
    std::vector<Vec3d> points;
    points.reserve(vertices.size());
    for (const MeshVertex& vertex : vertices) points.emplace_back(vertex.position);
    const OrientedBox oriented(points);
    // Corner i has the sides of its three axes by this table.
    static constexpr bool sides[8][3] = {{1, 0, 0}, {1, 0, 1}, {0, 0, 1}, {0, 0, 0},
                                         {1, 1, 0}, {1, 1, 1}, {0, 1, 1}, {0, 1, 0}};
    for (int i = 0; i < 8; ++i)
        box.corners[i] = box.transformed[i] = oriented.Corner(sides[i][0], sides[i][1], sides[i][2]);
    box.ComputeMinMax();
    flags &= ~boxValid;
    if (setCentre) {
        localCentre = oriented.centre;
        worldCentre = instance ? TransformPoint(localCentre, instance->worldMatrix) : localCentre;
    }
    radius = FarthestVertex(vertices, localCentre);
}

MeshTriangle::Direction DominantDirection(const Vec3& n) {
    const float x = std::fabs(n.x), y = std::fabs(n.y), z = std::fabs(n.z);
    if (x > y && x > z) return n.x > 0 ? MeshTriangle::plusX : MeshTriangle::minusX;
    if (x <= y && y > z) return n.y > 0 ? MeshTriangle::plusY : MeshTriangle::minusY;
    return n.z > 0 ? MeshTriangle::plusZ : MeshTriangle::minusZ;
}

void Mesh::ComputeTriangleBounds() {
    constexpr float third = 0.333f;
    for (size_t i = 0; i < triangles.size(); ++i) {
        MeshTriangle& triangle = triangles[i];
        Vec3 a, b, c;
        GetTriangle(int(i), a, b, c);
        triangle.centre = a + (b - a) * third + (c - a) * third;
        float squared = 0;
        for (const Vec3& corner : {a, b, c})
            squared = std::max(squared, (corner - triangle.centre).LengthSquared());
        triangle.radius = std::sqrt(squared);
        triangle.direction = DominantDirection(planes[size_t(triangle.plane)].normal);
    }
}

void Mesh::ComputeBoxPlanes() {
    // Two edges of each face, as pairs of corners.
    static constexpr int edges[6][4] = {{0, 1, 1, 2}, {3, 2, 2, 6}, {7, 6, 6, 5},
                                        {4, 5, 5, 1}, {1, 5, 5, 6}, {4, 0, 0, 3}};
    for (int k = 0; k < 6; ++k) {
        const Vec3 *corners = box.corners, &a = corners[edges[k][0]];
        const Vec3 edge1 = (a - corners[edges[k][1]]).Normalized();
        const Vec3 edge2 = (corners[edges[k][2]] - corners[edges[k][3]]).Normalized();
        boxPlanes[k].normal = Cross(edge2, edge1).Normalized();
        boxPlanes[k].d = -Dot(boxPlanes[k].normal, a);
    }
}

void Mesh::TransformBox(const Matrix44* matrix) {
    if (flags & boxValid) return;
    static const Matrix44 identity;
    box.Transform(matrix ? *matrix : instance ? instance->worldMatrix : identity);
    box.ComputeMinMax();
    flags |= boxValid;
}

// --- binding -----------------------------------------------------------------------------------------------

namespace {

// How the device blends and tests a material's parts.
constexpr uint32_t testAlpha = RenderDevice::alphaTest, drawBothSides = 4,
                   shade = RenderDevice::gouraudShading, blend = RenderDevice::alphaBlending;

struct PassChoice {
    int pass;  // -1: the part keeps its own
    uint32_t meshFlags;
};

PassChoice ChoosePass(uint32_t materialFlags, uint32_t renderFlags, bool alternate) {
    constexpr uint32_t blended = Material::blended, background = Material::background;
    switch (materialFlags & (Material::blendedSolid | Material::overlay | Material::readsScreen |
                             Material::background | Material::blended)) {
        case 0:
            return {alternate                 ? RenderPass::alternate
                    : renderFlags & testAlpha ? RenderPass::alphaTested
                                              : RenderPass::solid,
                    0};
        case blended:
            return {alternate ? RenderPass::alternateBlended : RenderPass::blended, Mesh::blended};
        case background:
            return {RenderPass::sky, Mesh::background};
        case background | blended:
            return {RenderPass::blendedSky, Mesh::background | Mesh::blended};
        case Material::readsScreen:
        case Material::readsScreen | blended:
            return {RenderPass::screenReading, Mesh::readsScreen};
        case Material::overlay | blended:
            return {RenderPass::blended, Mesh::blended};
        case Material::blendedSolid:
            return alternate ? PassChoice{RenderPass::alternateBlended, Mesh::blended}
                             : PassChoice{RenderPass::blendedSolid, Mesh::blended | Mesh::blendedSolid};
        default:
            return {-1, 0};
    }
}

int BiasedPass(int bias) {
    return bias < 0 ? RenderPass::solid + bias : RenderPass::firstAfterBlended + bias - 1;
}

}  // namespace

void Mesh::ChooseBucket() {
    if (flags & blended)
        bucket = flags & background        ? RenderPass::blendedSky
                 : flags & blendedSolid    ? RenderPass::blendedSolid
                 : flags & alternatePasses ? RenderPass::alternateBlended
                                           : RenderPass::blended;
    else
        bucket = flags & background        ? RenderPass::sky
                 : flags & alternatePasses ? RenderPass::alternate
                 : flags & hasAlphaStage   ? RenderPass::alphaTested
                 : flags & readsScreen     ? RenderPass::screenReading
                                           : RenderPass::solid;
}

// Takes a stage's per-part state, and what the shader says of the stage.
void Mesh::BindStages(MeshPart& part, uint32_t& renderFlags) {
    const ShaderPass* pass = part.shader->GetPass(0);
    std::vector<TextureStage>& stages = part.material->stages;
    for (size_t i = 0; i < stages.size(); ++i) {
        TextureStage& stage = stages[i];
        if (stage.frameCount > 1) {
            stage.AddPartState(&part);
            stage.SetPartMode(&part, uint8_t(stage.animationSettings));
            stage.SetPartLoopStart(&part, 0);
            stage.SetPartLoopEnd(&part, uint8_t(std::max<size_t>(stage.sequence.size(), 1) - 1));
            part.flags |= MeshPart::animatedStages;
            flags |= animatedStages;
        }
        if (stage.flags & TextureStage::alpha) {
            renderFlags |= testAlpha;
            flags |= hasAlphaStage;
        }
        if (stage.kind == TextureStage::cubeMap) part.flags |= MeshPart::hasCubeStage;
        if (pass && pass->pixel && i < pass->pixel->stages.size()) {
            const ShaderStage& described = pass->pixel->stages[i];
            const auto address = [](int word) { return word == 1 || word == 2 ? word : 0; };
            stage.addressU = address(described.addressU);
            stage.addressV = address(described.addressV);
            stage.addressW = address(described.addressW);
            stage.bilinear = described.filter == 1;
            stage.lerp = described.lerp;
        }
    }
}

void Mesh::CountPart(MeshPart& part, int sign) {
    Instance* const top = GetTopInstance() ? GetTopInstance() : instance;
    top->groupIndices += sign * part.indexCount;
    (flags & deformable ? top->groupDeformableVertices : top->groupVertices) += sign * part.vertexCount;
    part.flags = sign > 0 ? part.flags | MeshPart::counted : part.flags & ~MeshPart::counted;
}

int Mesh::BindPart(MeshPart& part, const MaterialLibrary& library) {
    part.mesh = this;
    const Material* const own = library.GetFileMaterial(part.fileMaterial);
    Material* const material = own ? GetMaterialLibrary().FindByFullName(*own) : nullptr;
    if (!material) {
        SetEngineError(-1, "Material global/local mismatch.");
        return -1;
    }
    part.material = material;
    renderDevice->BindMaterialShader(part, instance->scene ? instance->scene->flags : 0);
    if (!part.shader) {
        SetEngineError(-1, "Could not find shader %s for mesh %s", material->shaderName.c_str(),
                       name.c_str());
        part.material = nullptr;
        return -1;
    }
    ++part.shader->references;
    material->AddRef();
    part.flags |= MeshPart::bound;
    CountPart(part, 1);
    part.drawMode = 4;
    part.primitiveCount = part.indexCount / 3;

    uint32_t renderFlags = shade;
    if (instance->IsMoveable()) {
        instance->worldMatrix.flags &= ~Matrix44::identityBit;
        part.flags |= MeshPart::moveable;
    }
    if (material->flags & Material::blended) renderFlags |= shade | blend, flags |= blended;
    if (material->flags & Material::blendedSolid) renderFlags |= blend;
    if (material->flags & Material::twoSided) renderFlags |= drawBothSides, part.flags |= MeshPart::noCulling;
    if (material->flags & Material::hasEnvStage) part.flags |= MeshPart::hasEnvStage;
    BindStages(part, renderFlags);
    if (material->LoadTextures() != 0) {
        SetEngineError(-256, "Error loading global material %s", material->name.c_str());
        return -1;
    }
    material->renderFlags = renderFlags;
    const Color4 specular = material->GetColor(ColorKind::specular);
    const Color4 emissive = material->GetColor(ColorKind::emissive);
    if (specular.r != 0 || specular.g != 0 || specular.b != 0) material->flags |= Material::specular;
    if (emissive.r != 0 || emissive.g != 0 || emissive.b != 0) part.flags |= MeshPart::hasColor4;
    // The specular alpha keeps the opacity while the mesh fades; a material that others use may be fading
    // now.
    if (material->loadCount == 1)
        material->ColorSet(ColorKind::specular).a = material->GetAlpha(ColorKind::ambient);

    const PassChoice choice = ChoosePass(material->flags, renderFlags, flags & alternatePasses);
    flags |= choice.meshFlags;
    if (choice.pass >= 0) part.passList = choice.pass;
    if (material->sortBias < -8 || material->sortBias > 8) material->sortBias = 0;
    if (material->sortBias != 0) part.passList = BiasedPass(material->sortBias);
    part.savedPassList = part.passList;

    if (flags & reflected || instance->flags & Instance::reflected) part.flags |= MeshPart::mirrored;
    if (flags & deformable) part.flags |= MeshPart::deformable;
    const ShaderPass* pass = part.shader->GetPass(0);
    if (pass && pass->vertex && pass->vertex->constants & stampWorldConstants) part.flags |= MeshPart::facing;
    return 0;
}

int Mesh::Bind(const MaterialLibrary& library) {
    Scene* const scene = instance->scene;
    name = UpperCase(name);
    for (MeshPart& part : parts) {
        if (BindPart(part, library) != 0) {
            NotifyEngineError();
            return -1;
        }
    }

    const auto isFacing = [](const MeshPart& part) { return (part.flags & MeshPart::facing) != 0; };
    if (std::any_of(parts.begin(), parts.end(), isFacing)) {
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
        if (scene && !instance->parent) {
            instance->flags |=
                instance->IsMoveable() ? Instance::inLitMoveableList : Instance::inLitStaticList;
            AddOnce(instance->IsMoveable() ? scene->litMoveables : scene->litStatics, instance);
        }
        AddOnce((instance->parent ? instance->parent : instance)->litMeshes, this);
    }
    sortCentre = &worldCentre;
    if (planeCount < 4 || planeCount > 6) planeCount = 6;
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
    constexpr float unsetShadowRange = 122500;  // as exporters write it
    if (shadowRange == 0 || shadowRange == unsetShadowRange)
        shadowRange = (scene ? scene->maxShadowRange : 0) + radius;
    shadowRange *= shadowRange;
    return 0;
}

void Mesh::Release() {
    for (MeshPart& part : parts) {
        if (part.flags & MeshPart::counted && instance) CountPart(part, -1);
        if (part.flags & MeshPart::bound) {
            if (part.flags & MeshPart::animatedStages) part.material->RemovePartState(&part);
            GetMaterialLibrary().ReleaseMaterial(part.material, false);
            if (renderDevice) renderDevice->ReleaseShader(part.shader);
            part.flags &= ~MeshPart::bound;
        }
        part.material = nullptr, part.shader = nullptr;
    }
    if (renderDevice) renderDevice->ReleaseMeshBuffers(*this);
    skeleton.reset();
    if (!instance) return;
    std::erase((instance->parent ? instance->parent : instance)->litMeshes, this);
    if (Scene* const scene = instance->scene) {
        std::erase(scene->animatedTextureMeshes, this);
        std::erase(scene->animatedMeshes, this);
        for (const auto& mapper : scene->reflectionMappers) mapper->RemoveMesh(this);
    }
    instance = nullptr;
}
