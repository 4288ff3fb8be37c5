// Render states and samplers: blending, depth, culling, viewport, filters and addressing.
#include <epoxy/gl.h>

#include <bit>

#include "platform/opengl/private.h"

namespace platform {

namespace {

// Keeps render, stage and sampler states as plain numbers and turns them into OpenGL calls. A
// setter stores the value first and then, if the device can draw, has an Apply method read it back
// from the store, so states that share one OpenGL call are sent together. What the shaders need,
// such as the alpha test, texture factor and viewport, goes into drawState and is only marked as
// changed here. SetDefaults fills the stores and the driver of a new context with the same values,
// and it needs that context to be current.
GLenum ToBlendFactor(uint32_t factor) {
    constexpr GLenum factors[] = {GL_ONE,
                                  GL_ZERO,
                                  GL_ONE,
                                  GL_SRC_COLOR,
                                  GL_ONE_MINUS_SRC_COLOR,
                                  GL_SRC_ALPHA,
                                  GL_ONE_MINUS_SRC_ALPHA,
                                  GL_DST_ALPHA,
                                  GL_ONE_MINUS_DST_ALPHA,
                                  GL_DST_COLOR,
                                  GL_ONE_MINUS_DST_COLOR,
                                  GL_SRC_ALPHA_SATURATE};
    return factor < std::size(factors) ? factors[factor] : GL_ONE;
}
// The value is used as an index: 4 gives GL_LEQUAL and 8 GL_ALWAYS. Both 0 and 1 mean never, and a
// value above 8 lets everything pass.
GLenum ToCompare(uint32_t compare) {
    constexpr GLenum functions[] = {GL_NEVER,   GL_NEVER,    GL_LESS,   GL_EQUAL, GL_LEQUAL,
                                    GL_GREATER, GL_NOTEQUAL, GL_GEQUAL, GL_ALWAYS};
    return compare < std::size(functions) ? functions[compare] : GL_ALWAYS;
}
void Enable(GLenum capability, bool on) { on ? glEnable(capability) : glDisable(capability); }

}  // namespace

// Sends both bias states together, because glPolygonOffset takes them in one call. The result
// depends on the format of the depth surface, so BindTargets calls this again whenever the targets
// have changed.
void GraphicsDevice::Implementation::ApplyDepthBias() {
    // The state table holds whole numbers, so a float is stored as its bit pattern and must be
    // cast back, not converted.
    const float bias = std::bit_cast<float>(states[size_t(RenderState::depthBias)]);
    const float slope = std::bit_cast<float>(states[size_t(RenderState::slopeDepthBias)]);
    const bool on = bias != 0 || slope != 0;
    // Filled and wireframe polygons have separate switches in OpenGL, and both follow the bias so
    // that fillMode does not change it.
    Enable(GL_POLYGON_OFFSET_FILL, on);
    Enable(GL_POLYGON_OFFSET_LINE, on);
    if (!on) return;
    // The driver takes the bias as a number of the smallest steps of the depth format.
    const bool coarse = depthStencil && depthStencil.image->GetDescription().format == SurfaceFormat::d16;
    // A 16-bit depth has 65536 steps and a 24-bit one 16777216. A bias of 0.0001 thus becomes
    // about 6.55 units for d16 and about 1678 otherwise, which is also the scale used when there
    // is no depth surface.
    glPolygonOffset(slope, bias * (coarse ? 65536.0f : 16777216.0f));
}

// Sends one state from the table to the driver. The new value must already be in the table, since
// cases for paired states read their partner from there too. It does not check whether the device
// can draw; SetState does that.
void GraphicsDevice::Implementation::ApplyState(RenderState state) {
    const uint32_t value = states[size_t(state)];
    switch (state) {
        case RenderState::depthTest:
        case RenderState::depthWrite:
            // Without its test a driver writes no depth either.
            Enable(GL_DEPTH_TEST, states[size_t(RenderState::depthTest)] != 0);
            glDepthMask(states[size_t(RenderState::depthWrite)] != 0);
            break;
        case RenderState::depthCompare:
            glDepthFunc(ToCompare(value));
            break;
        case RenderState::fillMode:
            // Anything other than point or wireframe is drawn filled, so an unknown value still
            // gives a picture.
            glPolygonMode(GL_FRONT_AND_BACK, value == fillPoint       ? GL_POINT
                                             : value == fillWireframe ? GL_LINE
                                                                      : GL_FILL);
            break;
        case RenderState::cullMode:
            Enable(GL_CULL_FACE, value != cullNone);
            // SetDefaults makes clockwise triangles the front faces, so culling clockwise ones
            // means culling GL_FRONT. With cullNone the face chosen here has no effect, as culling
            // is off.
            glCullFace(value == cullClockwise ? GL_FRONT : GL_BACK);
            break;
        case RenderState::alphaBlend:
            Enable(GL_BLEND, value != 0);
            break;
        case RenderState::sourceBlend:
        case RenderState::destinationBlend:
            // One call sets both factors, so a change of either state sends the pair. The same
            // factors apply to colour and alpha.
            glBlendFunc(ToBlendFactor(states[size_t(RenderState::sourceBlend)]),
                        ToBlendFactor(states[size_t(RenderState::destinationBlend)]));
            break;
        case RenderState::blendOperation: {
            // Indexed by the state's value: 3 gives GL_FUNC_REVERSE_SUBTRACT, while 0 and values
            // above 5 fall back to adding.
            constexpr GLenum operations[] = {
                GL_FUNC_ADD, GL_FUNC_ADD, GL_FUNC_SUBTRACT, GL_FUNC_REVERSE_SUBTRACT, GL_MIN, GL_MAX};
            glBlendEquation(value < std::size(operations) ? operations[value] : GL_FUNC_ADD);
            break;
        }
        case RenderState::colorWrite:
            // Bits 0 to 3 stand for red, green, blue and alpha. The default of 15 writes all four,
            // and 7 leaves alpha untouched.
            glColorMask(value & 1, value >> 1 & 1, value >> 2 & 1, value >> 3 & 1);
            break;
        case RenderState::dither:
            Enable(GL_DITHER, value != 0);
            break;
        case RenderState::scissorTest:
            Enable(GL_SCISSOR_TEST, value != 0);
            break;
        case RenderState::srgbWrite:
            Enable(GL_FRAMEBUFFER_SRGB, value != 0);
            break;
        case RenderState::alphaToCoverage:
            Enable(GL_SAMPLE_ALPHA_TO_COVERAGE, value != 0);
            break;
        case RenderState::depthBias:
        case RenderState::slopeDepthBias:
            ApplyDepthBias();
            break;
        case RenderState::alphaTest:
        case RenderState::alphaCompare:
        case RenderState::alphaReference:
            // The alpha test is not a driver state here but part of drawState. Only the low byte
            // of the reference counts, so 128 becomes about 0.502.
            drawState.alphaReference = float(states[size_t(RenderState::alphaReference)] & 255) / 255;
            // A test that is switched off is stored as compareAlways, so drawState needs no
            // separate switch for it.
            drawState.alphaTest = states[size_t(RenderState::alphaTest)]
                                      ? float(states[size_t(RenderState::alphaCompare)])
                                      : float(compareAlways);
            drawStateChanged = true;
            break;
        case RenderState::textureFactor:
            // The packed colour has alpha in the top byte, then red, green and blue, while
            // drawState wants red first. The shifts are 16, 8, 0 and 24: 0x80FF4000 gives 1,
            // 0.251, 0 and 0.502.
            for (int i = 0; i < 4; ++i)
                drawState.textureFactor[i] = float(value >> (i == 3 ? 24 : 16 - 8 * i) & 255) / 255;
            drawStateChanged = true;
            break;
        default:
            break;  // shaders do their own fog and lighting
    }
}

// The value is stored even while the device cannot draw, but then nothing is sent to the driver.
void GraphicsDevice::SetState(RenderState state, uint32_t value) {
    if (!self || size_t(state) >= self->states.size()) return;
    self->states[size_t(state)] = value;
    if (self->CanDraw()) self->ApplyState(state);
}

void GraphicsDevice::SetStageState(int stage, StageState state, uint32_t value) {
    if (!self || stage < 0 || stage >= maxStages) return;
    uint32_t& stored = self->stages[size_t(stage)].values[size_t(state)];
    // Setting the same value again must not mark the stages and the program as changed, which
    // would cause needless work at the next draw.
    if (stored == value) return;
    stored = value;
    self->stagesChanged = self->programChanged = true;
}

// Expects 16 floats and copies them, so the caller's matrix may go away afterwards. Nothing is
// sent here; the flags leave that to a later step.
void GraphicsDevice::SetTransform(TransformKind kind, const float matrix[16]) {
    if (!self) return;
    std::copy_n(matrix, 16, self->transforms[size_t(kind)].begin());
    self->transformChanged = self->drawStateChanged = true;
}

// Does nothing, and stores nothing, while the device cannot draw. SetRenderTarget calls it for
// each new first target, so a viewport of one's own must be set after the target.
void GraphicsDevice::SetViewport(const Rect& rect, float minDepth, float maxDepth) {
    if (!self || !self->CanDraw()) return;
    Implementation& d = *self;
    d.viewport = rect, d.minDepth = minDepth, d.maxDepth = maxDepth;
    glViewport(rect.left, rect.top, rect.Width(), rect.Height());
    glDepthRangef(minDepth, maxDepth);
    DrawState& state = d.drawState;
    // At least 1, because an empty rectangle would otherwise divide by zero below.
    const float width = float(std::max(rect.Width(), 1)), height = float(std::max(rect.Height(), 1));
    // Clip space is 2 units wide, so half a pixel is 1 / width: 0.00125 for 800 pixels. The
    // height's share is negative because rows count downwards while clip-space y runs upwards.
    state.halfPixel[0] = 1 / width, state.halfPixel[1] = -1 / height;
    state.viewport[0] = float(rect.left), state.viewport[1] = float(rect.top);
    state.viewport[2] = width, state.viewport[3] = height;
    d.drawStateChanged = true;
}

void GraphicsDevice::SetScissorRect(const Rect& rect) {
    if (!self || !self->CanDraw()) return;
    self->scissor = rect;
    // OpenGL rejects a negative size, so an inverted rectangle becomes an empty one. The stored
    // rectangle stays as it was given.
    glScissor(rect.left, rect.top, std::max(rect.Width(), 0), std::max(rect.Height(), 0));
}

// --- samplers -------------------------------------------------------------------------------------

void GraphicsDevice::Implementation::ApplySampler(int number, SamplerState state) {
    Sampler& sampler = samplers[size_t(number)];
    // Read from the store, so the caller must have written the value there first.
    const uint32_t value = sampler.values[size_t(state)];
    const auto set = [&](GLenum name, GLint to) { glSamplerParameteri(sampler.name, name, to); };
    switch (state) {
        case SamplerState::addressU:
        case SamplerState::addressV:
        case SamplerState::addressW: {
            // The three address states are numbered from 1 in this order, hence the index less one
            // below. Modes 0 and 1 both repeat, and values above 4 are treated as 4, the border.
            constexpr GLenum axes[] = {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T, GL_TEXTURE_WRAP_R};
            constexpr GLint modes[] = {GL_REPEAT, GL_REPEAT, GL_MIRRORED_REPEAT, GL_CLAMP_TO_EDGE,
                                       GL_CLAMP_TO_BORDER};
            set(axes[size_t(state) - 1], modes[std::min(value, 4u)]);
            break;
        }
        case SamplerState::borderColor: {
            // Unpacks alpha, red, green and blue bytes, from the top down, into the red-first
            // order OpenGL expects.
            const float color[4] = {float(value >> 16 & 255) / 255, float(value >> 8 & 255) / 255,
                                    float(value & 255) / 255, float(value >> 24) / 255};
            glSamplerParameterfv(sampler.name, GL_TEXTURE_BORDER_COLOR, color);
            break;
        }
        case SamplerState::magnification:
            set(GL_TEXTURE_MAG_FILTER, value >= filterLinear ? GL_LINEAR : GL_NEAREST);
            break;
        case SamplerState::minification:
        case SamplerState::mip:
        case SamplerState::maxAnisotropy: {
            // OpenGL has one minification filter for what are two states here, so each change
            // rebuilds it from both. Linear minification with point mip gives
            // GL_LINEAR_MIPMAP_NEAREST; with filterNone only the base level is used.
            const uint32_t minification = sampler.values[size_t(SamplerState::minification)];
            const uint32_t mip = sampler.values[size_t(SamplerState::mip)];
            const bool smooth = minification >= filterLinear;
            set(GL_TEXTURE_MIN_FILTER, mip == filterNone ? (smooth ? GL_LINEAR : GL_NEAREST)
                                       : mip == filterPoint
                                           ? (smooth ? GL_LINEAR_MIPMAP_NEAREST : GL_NEAREST_MIPMAP_NEAREST)
                                           : (smooth ? GL_LINEAR_MIPMAP_LINEAR : GL_NEAREST_MIPMAP_LINEAR));
            // Anisotropy counts only when minification asks for it; otherwise 1 switches it off.
            // OpenGL refuses values below 1, so a stored 0 is raised to 1.
            if (capabilities.anisotropicMinification)
                glSamplerParameterf(
                    sampler.name, GL_TEXTURE_MAX_ANISOTROPY_EXT,
                    minification == filterAnisotropic
                        ? float(std::max(sampler.values[size_t(SamplerState::maxAnisotropy)], 1u))
                        : 1.0f);
            break;
        }
        case SamplerState::lodBias:
            glSamplerParameterf(sampler.name, GL_TEXTURE_LOD_BIAS, std::bit_cast<float>(value));
            break;
        case SamplerState::maxMipLevel:
            // The state names the most detailed level allowed, which is the lower limit of
            // OpenGL's level range: a value of 2 keeps levels 0 and 1 from being used.
            glSamplerParameterf(sampler.name, GL_TEXTURE_MIN_LOD, float(value));
            break;
        case SamplerState::srgbTexture:
            set(GL_TEXTURE_SRGB_DECODE_EXT, value ? GL_DECODE_EXT : GL_SKIP_DECODE_EXT);
            break;
    }
}

void GraphicsDevice::SetSamplerState(int sampler, SamplerState state, uint32_t value) {
    if (!self || sampler < 0 || sampler >= samplerCount) return;
    self->samplers[size_t(sampler)].values[size_t(state)] = value;
    if (self->CanDraw()) self->ApplySampler(sampler, state);
}

// Brings one texture unit in line with its sampler's image. A managed image whose pixels have
// changed is uploaded first, and the texture name is read only after that.
void GraphicsDevice::Implementation::BindImage(int number) {
    Sampler& sampler = samplers[size_t(number)];
    uint32_t wanted = 0;
    if (sampler.image) {
        DeviceImage& image = Get(sampler.image);
        if (!image.InVideo() && image.changed && image.GetDescription().memory == ImageMemory::managed)
            UploadAll(image);
        wanted = image.texture;
    }
    // The bound name is remembered to save repeated calls. No image means 0, which unbinds the
    // unit.
    if (sampler.bound != wanted) glBindTextureUnit(GLuint(number), sampler.bound = wanted);
}

void GraphicsDevice::SetTexture(int number, const ImageRef& image) {
    if (!self || number < 0 || number >= samplerCount) return;
    Implementation::Sampler& sampler = self->samplers[size_t(number)];
    // Only a change between no image and some image marks the stages as changed; replacing one
    // image with another keeps the present program. Samplers from maxStages on have no stage.
    if (number < maxStages && !sampler.image != !image) self->stagesChanged = self->programChanged = true;
    sampler.image = image;
    // One bit for each sampler, so samplerCount must not exceed 32. Sampler 3 has bit 8.
    const uint32_t bit = 1u << number;
    const bool managed = image && image->GetDescription().memory == ImageMemory::managed;
    self->managedSamplers = managed ? self->managedSamplers | bit : self->managedSamplers & ~bit;
    if (self->CanDraw()) self->BindImage(number);
}

// --- defaults of a new context --------------------------------------------------------------------

void GraphicsDevice::Implementation::SetDefaults() {
    // Puts the first row at the top and depth in the range 0 to 1. This is why Present has to turn
    // the picture over for the window.
    glClipControl(GL_UPPER_LEFT, GL_ZERO_TO_ONE);
    glFrontFace(GL_CW);
    // Flat shading takes its values from the first vertex of a primitive, where OpenGL by default
    // takes the last.
    glProvokingVertex(GL_FIRST_VERTEX_CONVENTION);
    glEnable(GL_PROGRAM_POINT_SIZE);
    glEnable(GL_TEXTURE_CUBE_MAP_SEAMLESS);
    glVertexAttrib4f(GLuint(GetAttributeLocation("COLOR", 0)), 1, 1, 1, 1);  // what has no colour is white

    constexpr int registers[6] = {256, 16, 16, 224, 16, 16};  // by ConstantBinding
    for (size_t i = 0; i < constants.size(); ++i) {
        ConstantBlock& block = constants[i];
        block.registers = registers[i];
        block.values.assign(size_t(registers[i]), {});
        block.changedFrom = block.changedTo = 0;
        glCreateBuffers(1, &block.buffer);
        // This storage cannot be resized later, only refilled. A register is four 32-bit values,
        // so 256 registers take 4096 bytes. The buffer starts with the same zeros as the block,
        // which is why its changed range is empty.
        glNamedBufferStorage(block.buffer, registers[i] * 16, block.values.data(), GL_DYNAMIC_STORAGE_BIT);
        // The block's index is also its binding point, so the order of the register counts must
        // match ConstantBinding.
        glBindBufferBase(GL_UNIFORM_BUFFER, GLuint(i), block.buffer);
    }
    glCreateBuffers(1, &drawStateBuffer);
    glNamedBufferStorage(drawStateBuffer, sizeof drawState, &drawState, GL_DYNAMIC_STORAGE_BIT);
    glBindBufferBase(GL_UNIFORM_BUFFER, drawStateBinding, drawStateBuffer);

    states.fill(0);
    const auto set = [&](RenderState state, uint32_t value) { states[size_t(state)] = value; };
    set(RenderState::depthTest, 1), set(RenderState::depthWrite, 1),
        set(RenderState::depthCompare, compareLessEqual);
    set(RenderState::fillMode, fillSolid), set(RenderState::shadeMode, shadeGouraud);
    set(RenderState::sourceBlend, blendOne), set(RenderState::destinationBlend, blendZero);
    set(RenderState::blendOperation, 1), set(RenderState::cullMode, cullCounterClockwise);
    set(RenderState::alphaCompare, compareAlways), set(RenderState::textureFactor, 0xFFFFFFFF);
    set(RenderState::colorWrite, 15), set(RenderState::clipping, 1);
    // States that share a call are listed once: depthTest also sends depthWrite, sourceBlend the
    // destination, depthBias the slope and alphaTest its comparison and reference.
    for (const RenderState state :
         {RenderState::depthTest, RenderState::depthCompare, RenderState::fillMode, RenderState::cullMode,
          RenderState::alphaBlend, RenderState::sourceBlend, RenderState::blendOperation,
          RenderState::colorWrite, RenderState::dither, RenderState::scissorTest, RenderState::srgbWrite,
          RenderState::alphaToCoverage, RenderState::depthBias, RenderState::alphaTest,
          RenderState::textureFactor})
        ApplyState(state);

    // Ordered by SamplerState. Entry 0 belongs to no state, so the loop below starts at 1.
    constexpr uint32_t samplerDefaults[12] = {
        0, addressWrap, addressWrap, addressWrap, 0, filterPoint, filterPoint, filterNone, 0, 0, 1, 0};
    for (int i = 0; i < samplerCount; ++i) {
        Sampler& sampler = samplers[size_t(i)];
        glCreateSamplers(1, &sampler.name);
        // Each sampler object is bound to its unit here, so ApplySampler can change its parameters
        // without binding it again.
        glBindSampler(GLuint(i), sampler.name);
        std::copy(std::begin(samplerDefaults), std::end(samplerDefaults), sampler.values.begin());
        for (int state = 1; state < 12; ++state) ApplySampler(i, SamplerState(state));
        sampler.image = nullptr;
    }
    managedSamplers = 0;
    for (size_t i = 0; i < stages.size(); ++i) {
        auto& values = stages[i].values;
        values.fill(0);
        const auto put = [&](StageState state, uint32_t value) { values[size_t(state)] = value; };
        // Only the first stage works at the start: it modulates texture and current colour and
        // takes alpha from the texture. The others are disabled.
        put(StageState::colorOperation, i ? stageDisable : stageModulate);
        put(StageState::alphaOperation, i ? stageDisable : stageSelect1);
        put(StageState::colorArgument1, argumentTexture), put(StageState::colorArgument2, argumentCurrent);
        put(StageState::alphaArgument1, argumentTexture), put(StageState::alphaArgument2, argumentCurrent);
        put(StageState::colorArgument0, argumentCurrent), put(StageState::alphaArgument0, argumentCurrent);
        put(StageState::texcoordIndex, uint32_t(i));
    }
    for (auto& matrix : transforms) {
        matrix.fill(0);
        // Every fifth of the 16 values lies on the diagonal, which makes an identity matrix.
        for (size_t i = 0; i < 16; i += 5) matrix[i] = 1;
    }
    vertexCode = pixelCode = nullptr;
    layout = nullptr;
    // A new context has none of the earlier work, so everything that is sent on demand is marked
    // as due.
    streamsChanged = programChanged = stagesChanged = targetsChanged = transformChanged = drawStateChanged =
        true;
}

}  // namespace platform
