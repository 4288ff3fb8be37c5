// Render states, blending and fog, each sent only when it changes, and the states that a new device begins
// with.
#include <bit>

#include "render/renderdevice.h"
#include "scene/scene.h"

using platform::RenderState;

// The cache has to mirror the device: a state changed on `drawing` directly would go unnoticed
// here, and a later call with the cached value would be dropped.
void RenderDevice::SetRenderState(RenderState state, uint32_t value) {
    if (!drawing || renderStates[size_t(state)] == value) return;
    renderStates[size_t(state)] = value;
    drawing->SetState(state, value);
}
// The bits of the float are passed on, not its value rounded to an integer: 1.0f is sent as
// 0x3F800000.
void RenderDevice::SetRenderState(RenderState state, float value) {
    SetRenderState(state, std::bit_cast<uint32_t>(value));
}
// The answer comes from the cache and not from the device; after `ForgetStates` it is 0xFFFFFFFF
// until the state is set.
uint32_t RenderDevice::GetRenderState(RenderState state) const {
    return drawing ? renderStates[size_t(state)] : 0;
}

// `cullMode` is kept apart from the render state, so that code which switches culling off for a
// moment, as the wireframe does, can put it back.
void RenderDevice::SetCullMode(platform::CullMode mode) {
    if (!drawing || mode == cullMode) return;
    cullMode = mode;
    SetRenderState(RenderState::cullMode, mode);
}

// The whole mask is remembered for `GetColorWriteMask`, but only the bits in `allColors` reach the
// device.
void RenderDevice::SetColorWriteMask(uint32_t mask) {
    if (!drawing) return;
    colorWriteMask = mask;
    SetRenderState(RenderState::colorWrite, mask & allColors);
}
uint32_t RenderDevice::GetColorWriteMask() const { return drawing ? colorWriteMask : allColors; }

// Works from the difference between `wanted` and the last mode, so `blendMode`, `blendWord` and
// `blendAlphaReference` must match what the device has. `word` holds the source factor in its low
// 16 bits and the destination factor in its high 16 bits.
void RenderDevice::SetBlendMode(uint32_t wanted, uint32_t word, uint32_t reference) {
    if (!drawing) return;
    // Compares the halves separately, so a change of one factor sends one state.
    const auto setFactors = [&](uint32_t to) {
        if ((to ^ blendWord) & 0xFFFF) SetRenderState(RenderState::sourceBlend, to & 0xFFFF);
        if ((to ^ blendWord) >> 16) SetRenderState(RenderState::destinationBlend, to >> 16);
        blendWord = to;
    };
    const uint32_t changed = wanted ^ blendMode, added = wanted & changed;
    if (changed & alphaBlending) {
        SetRenderState(RenderState::alphaBlend, (wanted & alphaBlending) ? 1u : 0u);
        setFactors(wanted & alphaBlending ? word : opaqueBlend);
    }
    if (changed & alphaTest) SetRenderState(RenderState::alphaTest, wanted & alphaTest);
    if (added & additiveBlending) {
        SetRenderState(RenderState::alphaBlend, 1u);
        setFactors(BlendWord(platform::blendOne, platform::blendOne));
    } else if ((changed & additiveBlending) && !(wanted & alphaBlending)) {
        SetRenderState(RenderState::alphaBlend, 0u);
        setFactors(opaqueBlend);
    }
    // Shading flags act when they are added. Dropping the flat flag alone sends nothing;
    // `gouraudShading` has to be named to get smooth shading back.
    if (added & (flatShading | alsoFlatShading))
        SetRenderState(RenderState::shadeMode, uint32_t(platform::shadeFlat));
    if (added & gouraudShading) SetRenderState(RenderState::shadeMode, uint32_t(platform::shadeGouraud));
    // While alpha testing is off the reference is ignored and not stored, so a new value is still
    // noticed when the test comes on.
    if ((wanted & alphaTest) && reference != blendAlphaReference) {
        SetRenderState(RenderState::alphaReference, reference);
        blendAlphaReference = reference;
    }
    // Catches a new `word` while the flags stay the same. Being last, it also decides when alpha
    // and additive blending are both wanted: the factors end as `word`, not as one and one.
    if ((wanted & alphaBlending) && word != blendWord) setFactors(word);
    blendMode = wanted;
}

// Only copies the scene's values into `fog` and sends no state. Without fog the colour, distances
// and density keep their earlier values, so `enabled` has to be looked at first.
void RenderDevice::SetFog(const Scene& scene) {
    if (!drawing) return;
    fog.mode = scene.GetFogMode();
    fog.enabled = fog.mode != Scene::fogNone;
    if (!fog.enabled) return;
    fog.color = scene.GetFogColorRGB();
    fog.start = scene.GetFogIn(), fog.end = scene.GetFogOut();
    fog.density = scene.GetFogDensity();
}

// The filling stands for "not known", so a later call with another value goes to the device even
// if it repeats what was set before.
void RenderDevice::ForgetStates() { renderStates.fill(0xFFFFFFFF); }

// Needs `drawing`, which is used below without a test. Forgetting comes first, since values cached
// for an earlier device would otherwise keep equal ones from being sent to the new one.
void RenderDevice::SetInitialStates() {
    ForgetStates();
    ResetShaderConstantCaches();
    // A plain int such as 1 would suit the integer and the float version of `SetRenderState`
    // equally well; the parameter type here settles on the integer one.
    const auto set = [&](RenderState state, uint32_t value) { SetRenderState(state, value); };
    set(RenderState::fillMode, platform::fillSolid), set(RenderState::cullMode, cullMode);
    set(RenderState::dither, 1), set(RenderState::fog, 0), set(RenderState::clipping, 1);
    set(RenderState::depthTest, depthTestDefault), set(RenderState::depthCompare, platform::compareLess);
    set(RenderState::depthWrite, 1), set(RenderState::textureFactor, 0xFFFFFFFF);
    set(RenderState::scissorTest, 0), set(RenderState::stencil, 0);
    set(RenderState::alphaTest, 0), set(RenderState::alphaCompare, platform::compareGreaterEqual);
    set(RenderState::alphaReference, 63), set(RenderState::specular, 0), set(RenderState::lighting, 0);
    set(RenderState::alphaBlend, 0), set(RenderState::sourceBlend, platform::blendOne);
    set(RenderState::destinationBlend, platform::blendZero),
        set(RenderState::shadeMode, platform::shadeGouraud);
    set(RenderState::colorWrite, colorWriteMask);
    // These describe the states just sent: no blending, factors one and zero, smooth shading and a
    // reference of 63. `SetBlendMode` sends differences from them, so they must be changed
    // together with the states above.
    blendMode = gouraudShading, blendWord = opaqueBlend, blendAlphaReference = 63;
    SetTransform(platform::TransformKind::world, Matrix44());
    SetTransform(platform::TransformKind::view, Matrix44());
    // Every stage is reset, but only those below `PixelShader::maxStages` become active.
    for (int i = 0; i < int(stages.size()); ++i) {
        stages[size_t(i)].active = i < PixelShader::maxStages;
        stages[size_t(i)].Reset(i);
        SamplerCache& sampler = samplers[size_t(i)];
        sampler.Setup(i, false);
        sampler.SetFilter(SamplerCache::bilinear);
        sampler.SetFilter(flags & linearMips ? SamplerCache::trilinear : SamplerCache::bilinear);
    }
    drawing->SetStream(0, nullptr, 0, 0);
    drawing->SetIndices(nullptr);
    drawing->SetVertexShader(nullptr), drawing->SetPixelShader(nullptr);
    // These members record what is bound. They are emptied together with the bindings above, so
    // that they do not name buffers or shaders the new device does not have.
    currentPass = {};
    currentVertexCode = nullptr, currentPixelCode = nullptr;
    currentVertices = nullptr, currentVertexObject = currentIndexObject = nullptr;
}
