// When in a frame a mesh's parts are drawn: sky, solid, blended, or as their materials ask.
#include "foundation/text.h"
#include "render/renderdevice.h"
#include "render/textures/texturestage.h"
#include "scene/instance.h"
#include "scene/material.h"
#include "scene/mesh.h"
#include "scene/scene.h"

namespace {

// How the device blends and tests a material's parts.
constexpr uint32_t testAlpha = RenderDevice::alphaTest, drawBothSides = 4,
                   shade = RenderDevice::gouraudShading, blend = RenderDevice::alphaBlending;

struct PassChoice {
    int pass;  // -1: the part keeps the pass that it has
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

// Animated stages get a state of their own for this part. All stages get the texture addressing and filter
// that the shader describes.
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
    // While a mesh fades, the alpha of the specular colour remembers the full opacity. It is set only by the
    // first user of a material: for later ones the material may be fading now.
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
