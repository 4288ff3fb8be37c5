// Drawing over the finished picture, for the tool bars: it puts back all states that it changes.
#include "platform/opengl/private.h"

namespace platform {

namespace {

constexpr std::pair<RenderState, uint32_t> overlayStates[] = {
    {RenderState::depthTest, false},
    {RenderState::depthWrite, false},
    {RenderState::stencil, false},
    {RenderState::fillMode, fillSolid},
    {RenderState::cullMode, cullNone},
    {RenderState::fog, false},
    {RenderState::alphaTest, false},
    {RenderState::alphaToCoverage, false},
    {RenderState::alphaBlend, true},
    {RenderState::sourceBlend, blendSourceAlpha},
    {RenderState::destinationBlend, blendInverseSourceAlpha},
    {RenderState::blendOperation, 1},  // add
    {RenderState::colorWrite, 0x7},    // red, green and blue
    {RenderState::srgbWrite, false},
    {RenderState::scissorTest, true}};
constexpr std::pair<StageState, uint32_t> overlayStage[] = {{StageState::colorOperation, stageModulate},
                                                            {StageState::alphaOperation, stageModulate},
                                                            {StageState::colorArgument1, argumentTexture},
                                                            {StageState::alphaArgument1, argumentTexture},
                                                            {StageState::colorArgument2, argumentDiffuse},
                                                            {StageState::alphaArgument2, argumentDiffuse},
                                                            {StageState::texcoordIndex, 0}};
constexpr std::pair<SamplerState, uint32_t> overlaySampler[] = {{SamplerState::magnification, filterLinear},
                                                                {SamplerState::minification, filterLinear},
                                                                {SamplerState::mip, filterNone},
                                                                {SamplerState::srgbTexture, false}};

}  // namespace

void GraphicsDevice::DrawOverlay(const std::function<void()>& draw) {
    if (!self || !self->CanDraw()) return;
    Implementation& d = *self;
    const auto states = d.states;
    const auto stages = d.stages;
    const auto sampler = d.samplers[0];
    const auto stream = d.streams[0];
    const auto targets = d.targets;
    const Surface depth = d.depthStencil;
    const VertexLayoutRef layout = d.layout;
    const ShaderCodeRef vertexCode = d.vertexCode, pixelCode = d.pixelCode;
    const Rect viewport = d.viewport, scissor = d.scissor;
    const float minDepth = d.minDepth, maxDepth = d.maxDepth;

    for (int i = 0; i < int(targets.size()); ++i) SetRenderTarget(i, {});
    SetDepthStencil({});
    SetViewport({0, 0, d.parameters.width, d.parameters.height});
    SetVertexShader(nullptr);
    SetPixelShader(nullptr);
    for (const auto& [state, value] : overlayStates) SetState(state, value);
    for (const auto& [state, value] : overlayStage) SetStageState(0, state, value);
    SetStageState(1, StageState::colorOperation, stageDisable);
    for (const auto& [state, value] : overlaySampler) SetSamplerState(0, state, value);
    draw();

    for (const auto& [state, value] : overlaySampler)
        SetSamplerState(0, state, sampler.values[size_t(state)]);
    SetStageState(1, StageState::colorOperation, stages[1].values[size_t(StageState::colorOperation)]);
    for (const auto& [state, value] : overlayStage) SetStageState(0, state, stages[0].values[size_t(state)]);
    for (const auto& [state, value] : overlayStates) SetState(state, states[size_t(state)]);
    SetVertexShader(vertexCode);
    SetPixelShader(pixelCode);
    SetTexture(0, sampler.image);
    SetVertexLayout(layout);
    SetStream(0, stream.buffer, stream.offset, stream.stride);
    for (int i = 0; i < int(targets.size()); ++i) SetRenderTarget(i, targets[size_t(i)]);
    SetDepthStencil(depth);
    SetViewport(viewport, minDepth, maxDepth);
    SetScissorRect(scissor);
}

}  // namespace platform
