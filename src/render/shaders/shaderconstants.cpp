// Shader constants: copies of what the device has, so that nothing is sent twice, and what the engine fills
// in for a scene, a view, a material and a mesh part. A matrix takes four registers, one for each of its
// rows.
#include <array>
#include <cstring>

#include "foundation/units.h"
#include "render/renderdevice.h"
#include "render/shaders/constantregisters.h"
#include "render/textures/texturestage.h"
#include "scene/animation.h"
#include "scene/scene.h"

using namespace shaderconstants;

namespace shaderconstants {

ConstantState state;

Matrix44 ReflectAt(const Matrix44* matrix, const Instance* instance, const Scene* scene) {
    const bool own = instance && instance->flags & Instance::hasReflectPlane;
    const Plane plane = own ? instance->reflectPlane : scene ? scene->reflectPlane : Plane{{0, 1, 0}, 0};
    return ReflectMatrix(matrix, plane.normal.x, plane.normal.y, plane.normal.z, plane.d);
}

}  // namespace shaderconstants

namespace {

template <size_t size>
bool Store(std::array<Registers4, size>& cache, int first, const float* values, int& registers) {
    if (first < 0 || first >= int(size)) return false;
    registers = std::min(registers, int(size) - first);
    const size_t bytes = size_t(std::max(registers, 0)) * sizeof(Registers4);
    if (bytes == 0 || std::memcmp(&cache[size_t(first)], values, bytes) == 0) return false;
    std::memcpy(&cache[size_t(first)], values, bytes);
    return true;
}
template <size_t size>
void Read(const std::array<Registers4, size>& cache, int first, float* values, int registers) {
    if (first < 0 || registers < 0 || first + registers > int(size)) return;
    std::memcpy(values, &cache[size_t(first)], size_t(registers) * sizeof(Registers4));
}
bool StoreBools(std::array<bool, boolRegisters>& cache, int first, const bool* values, int count) {
    if (first < 0 || count < 0 || first + count > boolRegisters) return false;
    std::copy_n(values, count, cache.begin() + first);
    return true;
}

Matrix44 Product(const Matrix44& a, const Matrix44& b) {
    Matrix44 product;
    product.SetProduct(a, b);
    return product;
}

// Turns facing parts towards the view, or towards the light when their shadow is drawn.
void SetFacing(const View* view, const MeshPart& part, bool towardsLight, bool mirrored) {
    const Mesh& mesh = *part.mesh;
    float tilt = 0, turn = 0;
    if (towardsLight) {
        if (state.light) {
            const Vec3 direction = state.light->GetDirection();
            tilt = AsinFloat(std::clamp(direction.y, -1.0f, 1.0f));
            turn = Atan2Float(-direction.x, direction.z);
        }
    } else if (view && mirrored) {
        const Vec3 angles = GetMatrixAngles(ReflectAt(&view->worldMatrix, mesh.instance, state.scene));
        tilt = angles.x;
        turn = piF - angles.y;
    } else if (view) {
        tilt = view->negAngles.x;
        turn = piF - view->negAngles.y;
    }
    if (mesh.flags & Mesh::noTilt) tilt = 0;
    if (mesh.flags & Mesh::noTurn) turn = 0;
    if (state.skipWind) {
        EngineTransform transform;
        transform.SetAngles(tilt, turn, 0);
        SetVertexMatrix(vertexRegister::textureMatrix, transform.matrix);
    }
    SetVertex(vertexRegister::facing,
              {{tilt, turn, mesh.facingValue, mesh.flags & Mesh::texturedShadow ? 0.0f : 1.0f}});
}

// `forced` leaves out the eye and the view matrix: the draw is not seen from the view.
void SetTransforms(const VertexShader* shader, const View* view, const MeshPart* part, bool forced,
                   bool towardsLight, bool mirrored) {
    const Instance* instance = part && part->mesh ? part->mesh->instance : nullptr;
    const Matrix44 identity;
    const Matrix44& world = !instance  ? identity
                            : mirrored ? instance->mirroredMatrix
                                       : instance->worldMatrix;
    const Matrix44& viewProjection = view ? view->viewProjection : identity;
    if (shader && !shader->code) {
        renderDevice->SetTransform(platform::TransformKind::world, world);
        renderDevice->SetTransform(platform::TransformKind::view, view ? view->transform.matrix : identity);
        renderDevice->SetTransform(platform::TransformKind::projection, view ? view->projection : identity);
        return;
    }
    const bool moved = mirrored || (part && part->flags & MeshPart::moveable);
    SetVertexMatrix(vertexRegister::viewProjection, moved ? Product(world, viewProjection) : viewProjection);
    SetVertexMatrix(vertexRegister::world, world);
    if (!forced && view) {
        Vec3 eye = view->eyePoint;
        if (mirrored) eye = TransformPoint(eye, ReflectAt(nullptr, instance, state.scene));
        SetVertex(vertexRegister::eye, Make(eye, 0));
        const Matrix44& camera = view->transform.matrix;
        SetVertexMatrix(vertexRegister::view, moved ? Product(world, camera) : camera);
    }
    if (part && part->mesh && part->flags & MeshPart::facing)
        SetFacing(view, *part, forced || towardsLight, mirrored);
}

void SetSkinning(const MeshPart& part) {
    const Skeleton* skeleton = part.mesh->skeleton.get();
    if (!(part.mesh->flags & Mesh::vertexKinds) || !skeleton) {
        if (!state.noSkinning) SetVertexBool(vertexRegister::skinned, false);
        state.noSkinning = true;
        return;
    }
    SetVertexBool(vertexRegister::skinned, true);
    state.noSkinning = false;
    std::array<float, maxBones * 16> matrices;
    int count = 0;
    for (const uint8_t bone : part.extraData) {
        if (count == maxBones) break;
        if (bone < skeleton->bones.size())
            std::memcpy(&matrices[size_t(count) * 16], skeleton->bones[bone].final.Data(),
                        16 * sizeof(float));
        else
            std::memcpy(&matrices[size_t(count) * 16], Matrix44().Data(), 16 * sizeof(float));
        ++count;
    }
    SetVertexShaderConstants(vertexRegister::bones, matrices.data(), count * 4);
}

void SetMaterialLighting(Material& material, const MeshPart* part, bool mirrored) {
    if (state.material == &material && !mirrored) return;
    if (state.scene) material.UpdateLighting(*state.scene, state.light);
    if (state.light) {
        const Instance* instance = part && part->mesh ? part->mesh->instance : nullptr;
        const Matrix44 mirror = ReflectAt(nullptr, instance, state.scene);
        material.SetLightDirection(*state.light, mirrored ? &mirror : nullptr);
    }
    const MaterialLighting& lighting = material.lighting;
    const auto pack = [](const Color4& color) { return Registers4{{color.r, color.g, color.b, color.a}}; };
    const Registers4 values[] = {pack(lighting.color1), pack(lighting.color2),
                                 Make(lighting.direction, lighting.shadow),
                                 Make(lighting.color3, lighting.specularPower)};
    SetVertex(vertexRegister::materialDirection, values[2]);
    SetPixelShaderConstants(pixelRegister::lighting, values[0].v, 4);
    state.material = mirrored ? nullptr : &material;
}

// From a view's clip space to the picture of the whole screen, of which the view may cover only a part.
Matrix44 ClipToScreenPicture(const View& view) {
    Matrix44 matrix = ClipToTexture(view.width, view.height);
    if (view.renderTarget || renderDevice->backBufferWidth <= 0 || renderDevice->backBufferHeight <= 0)
        return matrix;
    const auto fit = [&](int axis, int start, int size, int whole) {
        const float share = float(size) / float(whole);
        matrix.m[axis][axis] *= share;
        matrix.m[3][axis] = matrix.m[3][axis] * share + float(start) / float(whole);
    };
    fit(0, view.left, view.width, renderDevice->backBufferWidth);
    fit(1, view.top, view.height, renderDevice->backBufferHeight);
    return matrix;
}

// From world space to the material's projected texture: the screen's own picture, or a reflection.
void SetTextureProjection(const Material& material, const View* view) {
    if (material.flags & Material::readsScreen) {
        if (!view || view->width <= 0 || view->height <= 0) return;
        SetVertexMatrix(vertexRegister::textureMatrix,
                        Product(view->viewProjection, ClipToScreenPicture(*view)));
    } else if (material.reflectionMapper) {
        SetVertexMatrix(vertexRegister::textureMatrix, material.reflectionMapper->planarTextureMatrix);
    }
}

const TextureStage* GetMaterialStage(const Material& material, int n) {
    return n >= 0 && n < int(material.stages.size()) ? &material.stages[size_t(n)] : nullptr;
}

// Fog as the vertex shaders compute it, by its mode.
Registers4 GetFogValues(const Scene& scene, const View* view) {
    switch (scene.fogMode) {
        case Scene::fogConstant:
            return {{0, 0, scene.fogDensity, float(scene.fogMode)}};
        case Scene::fogLinear: {
            const float depth = std::max(scene.fogOut - scene.fogIn, 1e-6f);
            return {{1 / depth, scene.fogOut / depth, 1, float(scene.fogMode)}};
        }
        case Scene::fogExp:
        case Scene::fogExp2:
            if (!view) return {{0, 0, 0, float(scene.fogMode)}};
            return {{view->worldMatrix.m[2][0], view->worldMatrix.m[2][2], scene.fogDensity,
                     float(scene.fogMode)}};
        default:
            return {{0, 0, 1, 0}};
    }
}

void SetShadowConstants(const CascadedShadowMap& maps, const View& view, Registers4& screen) {
    const int cascades = std::min(maps.cascadeCount, CascadedShadowMap::maxCascades);
    for (int i = 0; i < cascades; ++i)
        SetPixelMatrix(pixelRegister::cascades + 4 * i, maps.textureMatrices[size_t(i)]);
    Registers4 filter = {};
    if (!maps.views.empty() && maps.views[0]->width > 0) {
        const auto side = float(maps.views[0]->width);  // half of the page in an atlas
        filter.v[0] = maps.filterSize / side;
        filter.v[1] = -filter.v[0];
    }
    if (maps.flags & CascadedShadowMap::hasAmbient && !maps.views.empty()) {
        SetPixelMatrix(pixelRegister::ambientCascade, maps.textureMatrices[size_t(cascades)]);
        const View& ambient = *maps.views.back();
        if (ambient.width > 0 && ambient.height > 0) {
            filter.v[2] = maps.filterSize / float(ambient.width);
            screen.v[0] = filter.v[2];
            screen.v[1] = maps.filterSize / float(ambient.height);
        }
    }
    SetPixel(pixelRegister::shadowFilter, filter);
    const size_t last = maps.farDistances.size();
    const float end = last > 0 ? maps.farDistances[last - 1] : 0;
    const float before = last > 1 ? maps.farDistances[last - 2] : 0;
    const float fadeStart = before + (end - before) * maps.fadeOut;
    const float fade = end == fadeStart ? 1 : 1 / (end - fadeStart);
    SetPixel(pixelRegister::shadowFade, {{view.nearClip, view.farClip, fade * fadeStart, fade}});
}

// Sets the matrix that finds a place of the world in the screen target's texture. The samples of the shadows
// take their jitter from there.
void SetJitterProjection(const View& view) {
    if (view.width <= 0 || view.height <= 0) return;
    SetPixelMatrix(pixelRegister::ambientCascade,
                   Product(view.viewProjection, ClipToTexture(view.width, view.height)));
}

}  // namespace

// --- cached constants -----------------------------------------------------------------------------------

void SetVertexShaderConstants(int first, const float* values, int registers) {
    if (Store(state.vertex, first, values, registers) && GetGraphicsDevice())
        GetGraphicsDevice()->SetVertexFloats(first, values, registers);
}
void SetPixelShaderConstants(int first, const float* values, int registers) {
    if (Store(state.pixel, first, values, registers) && GetGraphicsDevice())
        GetGraphicsDevice()->SetPixelFloats(first, values, registers);
}
void SetVertexShaderBoolConstants(int first, const bool* values, int count) {
    if (StoreBools(state.vertexBools, first, values, count) && GetGraphicsDevice())
        GetGraphicsDevice()->SetVertexBools(first, values, count);
}
void SetPixelShaderBoolConstants(int first, const bool* values, int count) {
    if (StoreBools(state.pixelBools, first, values, count) && GetGraphicsDevice())
        GetGraphicsDevice()->SetPixelBools(first, values, count);
}
void SetVertexShaderConstantsI(int first, const int* values, int registers) {
    if (GetGraphicsDevice()) GetGraphicsDevice()->SetVertexInts(first, values, registers);
}
void SetPixelShaderConstantsI(int first, const int* values, int registers) {
    if (GetGraphicsDevice()) GetGraphicsDevice()->SetPixelInts(first, values, registers);
}
void GetVertexShaderConstants(int first, float* values, int registers) {
    Read(state.vertex, first, values, registers);
}
void GetPixelShaderConstants(int first, float* values, int registers) {
    Read(state.pixel, first, values, registers);
}
bool GetVertexShaderBoolConstant(int n) {
    return n >= 0 && n < boolRegisters && state.vertexBools[size_t(n)];
}

void RenderDevice::ResetShaderConstantCaches() {
    state = ConstantState();
    if (drawing) {
        drawing->SetVertexFloats(0, state.vertex[0].v, vertexRegisters);
        drawing->SetPixelFloats(0, state.pixel[0].v, pixelRegisters);
        drawing->SetVertexBools(0, state.vertexBools.data(), boolRegisters);
        drawing->SetPixelBools(0, state.pixelBools.data(), boolRegisters);
    }
    constexpr int samplersReset = 8;
    for (int i = 0; i < samplersReset; ++i) {
        samplers[size_t(i)].SetMipMode(-1);
        samplers[size_t(i)].SetFilter(SamplerCache::pointFilter);
        samplers[size_t(i)].SetSRGB(false);
    }
}

// --- scene, part and material ---------------------------------------------------------------------------

void SetSceneVertexConstants(Scene* scene, View* view) {
    state.scene = scene;
    state.light = scene ? scene->GetSun() : nullptr;
    state.material = nullptr;
    state.noSkinning = true;
    const int mode = scene ? scene->fogMode : 0;
    const bool values[] = {false, false, mode == Scene::fogLinear || mode == Scene::fogExp2,
                           mode == Scene::fogExp || mode == Scene::fogExp2};
    SetVertexShaderBoolConstants(0, values, 4);
    if (scene) SetVertex(vertexRegister::fog, GetFogValues(*scene, view));
    constexpr int pointLightLevel = 2, noPixelShaders = 256;
    if (renderDevice->shaderCaps.vertexLevel > pointLightLevel && (!scene || scene->omniLightCount <= 0)) {
        state.noPointLights = false;
        SetNoPointLights();
    }
    if (renderDevice->shaderCaps.pixelLevel != noPixelShaders)
        SetTransforms(nullptr, view, nullptr, false, false, false);
    const std::optional<std::string> skipWind = renderDevice->GetShaderDefine("SKIP_WIND");
    state.skipWind = skipWind && std::atoi(skipWind->c_str()) != 0;
    SetVertex(vertexRegister::pi, {{piF, 2 * piF, 0, 0}});
}

void SetScenePixelConstants(Scene* scene, View* view) {
    constexpr int noPixelShaders = 256;
    if (renderDevice->shaderCaps.pixelLevel == noPixelShaders || !scene) return;
    SetPixelShaderConstants(pixelRegister::lighting, state.pixel[pixelRegister::cascades].v, 4);
    SetPixelBool(0, false);
    Registers4 screen = {{0, 0, 1 / float(std::max(renderDevice->backBufferWidth, 1)),
                          1 / float(std::max(renderDevice->backBufferHeight, 1))}};
    const bool shadows = view && view->flags & View::shadowMaps && scene->shadowMaps;
    if (shadows) {
        SetShadowConstants(*scene->shadowMaps, *view, screen);
        const bool jitter = renderDevice->flags & screenAfterShadowMaps;
        SetPixelBool(pixelRegister::jitter, jitter);
        if (jitter) SetJitterProjection(*view);
    }
    SetPixelBool(pixelRegister::shadows, shadows);
    SetPixel(pixelRegister::fog, Make(scene->fogColor, scene->fogDensity));
    SetPixel(pixelRegister::screen, screen);
    state.material = nullptr;
}

void ApplyVertexConstants(VertexShader& shader, View* view, MeshPart* part, uint32_t flags) {
    const bool mirrored = flags & mirroredDraw;
    const uint32_t forcedKinds = flags & ~mirroredDraw;
    const uint32_t kinds = forcedKinds ? forcedKinds : shader.constants;
    if (kinds == 0) return;
    const bool hasMesh = part && part->mesh;
    if (kinds & omniLightConstants && hasMesh)
        SetPointLights(*part, mirrored);
    else if (kinds & omniLightConstants && view)
        SetPointLightsAround(view->eyePoint);
    const bool castsShadow = kinds & shadowDrawConstants;
    if (castsShadow) {
        if (!part || !(part->flags & MeshPart::facing))
            SetVertex(vertexRegister::facing,
                      {{0, 0, 0, hasMesh && part->mesh->flags & Mesh::texturedShadow ? 0.0f : 1.0f}});
        SetTransforms(&shader, view, part, true, true, mirrored);
    }
    if (hasMesh) SetSkinning(*part);
    if (kinds & viewProjConstants)
        SetTransforms(&shader, view, part, castsShadow || forcedKinds, castsShadow, mirrored);
    if (kinds & materialLightConstants && part && part->material)
        SetMaterialLighting(*part->material, part, mirrored);
    if (kinds & textureProjectConstants && part && part->material)
        SetTextureProjection(*part->material, view);
    if (kinds & userDefinedConstants && shader.callback) shader.callback(shader, view, part);
}

void ApplyPixelConstants(PixelShader& shader, Material* material, MeshPart* part) {
    const uint32_t kinds = shader.constants;
    if (kinds == 0) return;
    constexpr uint32_t stageKinds =
        cubeMapBlendConstants | bumpScaleConstants | reflectionEnhanceConstants | textureAlphaScaleConstants;
    if (material && shader.code && kinds & stageKinds) {
        Registers4 values = state.pixel[pixelRegister::stages];
        if (kinds & textureAlphaScaleConstants) values.v[0] = material->GetAlpha(ColorKind::ambient);
        const TextureStage* const reflection = GetMaterialStage(*material, shader.reflectionStage);
        const TextureStage* const bump = GetMaterialStage(*material, shader.bumpStage);
        const TextureStage* const lerp = GetMaterialStage(*material, shader.lerpStage);
        if (kinds & reflectionEnhanceConstants && reflection) values.v[1] = reflection->reflectionEnhance;
        if (kinds & bumpScaleConstants && bump) values.v[2] = bump->bumpScale * (part ? part->bumpScale : 1);
        if (kinds & cubeMapBlendConstants && lerp) values.v[3] = lerp->factor;
        SetPixel(pixelRegister::stages, values);
    } else if (material && !shader.code && kinds & cubeMapBlendConstants) {
        if (const TextureStage* const lerp = GetMaterialStage(*material, shader.lerpStage))
            renderDevice->SetRenderState(platform::RenderState::textureFactor, lerp->factorColor);
    }
    if (material && material->flags & Material::hasSpecularStage) {
        const EnvCoefficients values = material->GetEnvCoefficients(false);
        SetPixel(pixelRegister::materialEnvironment, {{values.a, values.b, values.c, 0}});
    }
    if (part) SetPixelLights(part);
    if (material && part && part->flags & MeshPart::hasEnvStage) {
        const bool ready = !material->reflectionMapper || material->reflectionMapper->GetTexture();
        const EnvCoefficients values = ready ? material->GetEnvCoefficients(true) : EnvCoefficients{0, 0, 0};
        SetPixel(pixelRegister::environment, {{values.a, values.b, values.c, 0}});
    }
    if (kinds & userDefinedConstants && shader.callback) shader.callback(shader);
}
