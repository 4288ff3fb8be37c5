// States, buffers, shaders and the draws that use them.
#include <epoxy/gl.h>

#include <bit>

#include "platform/graphics/private.h"

namespace platform {

// --- buffers --------------------------------------------------------------------------------------

Buffer::~Buffer() {
    if (!device) return;
    device->buffers.erase(this);
    if (!name) return;
    device->usedMemory -= bytes;
    for (VertexLayout* layout : device->layouts) layout->LetGo(name);
    glDeleteBuffers(1, &name);
}

BufferRef GraphicsDevice::CreateBuffer(BufferKind kind, int bytes, BufferUse use) {
    if (!self || !self->CanDraw() || bytes <= 0) return nullptr;
    auto buffer = std::make_shared<Buffer>();
    buffer->kind = kind, buffer->use = use, buffer->bytes = bytes;
    if (use == BufferUse::managed) buffer->copy.resize(size_t(bytes));
    glCreateBuffers(1, &buffer->name);
    glNamedBufferStorage(buffer->name, bytes, nullptr,
                         GL_MAP_READ_BIT | GL_MAP_WRITE_BIT | GL_DYNAMIC_STORAGE_BIT);
    buffer->device = self.get();
    self->buffers.insert(buffer.get());
    self->usedMemory += bytes;
    return buffer;
}

void* GraphicsDevice::LockBuffer(Buffer& buffer, int offset, int bytes, BufferLock lock) {
    if (bytes == 0) bytes = buffer.bytes - offset;
    if (buffer.locked || !buffer.name || !self || !self->CanDraw() || offset < 0 || bytes <= 0 ||
        bytes > buffer.bytes - offset)
        return nullptr;
    buffer.lockOffset = offset, buffer.lockBytes = bytes;
    buffer.written = lock != BufferLock::readOnly;
    void* data = nullptr;
    if (buffer.use == BufferUse::managed) {
        data = buffer.copy.data() + offset;
    } else {
        const GLbitfield access =
            lock == BufferLock::readOnly      ? GL_MAP_READ_BIT
            : lock == BufferLock::discard     ? GL_MAP_WRITE_BIT | GL_MAP_INVALIDATE_BUFFER_BIT
            : lock == BufferLock::noOverwrite ? GL_MAP_WRITE_BIT | GL_MAP_UNSYNCHRONIZED_BIT
                                              : GL_MAP_WRITE_BIT | GL_MAP_READ_BIT;
        data = glMapNamedBufferRange(buffer.name, offset, bytes, access);
    }
    buffer.locked = data != nullptr;
    return data;
}

void GraphicsDevice::UnlockBuffer(Buffer& buffer) {
    if (!buffer.locked) return;
    buffer.locked = false;
    if (!buffer.name || !self || !self->context) return;
    if (buffer.use != BufferUse::managed)
        glUnmapNamedBuffer(buffer.name);
    else if (buffer.written)
        glNamedBufferSubData(buffer.name, buffer.lockOffset, buffer.lockBytes,
                             buffer.copy.data() + buffer.lockOffset);
}

// --- vertex layouts -------------------------------------------------------------------------------

VertexLayout::~VertexLayout() {
    if (!device) return;
    device->layouts.erase(this);
    if (name) glDeleteVertexArrays(1, &name);
}

// A vertex array would keep the buffer's memory, and take the next buffer of that name for the same.
void VertexLayout::LetGo(uint32_t buffer) {
    if (indices == buffer) glVertexArrayElementBuffer(name, indices = 0);
    for (GLuint i = 0; i < maxStreams; ++i) {
        if (streams[i].buffer != buffer) continue;
        glVertexArrayVertexBuffer(name, i, 0, 0, 0);
        streams[i] = {};
    }
}

VertexLayoutRef GraphicsDevice::CreateVertexLayout(std::span<const VertexElement> elements) {
    if (!self || !self->context || elements.empty()) return nullptr;
    auto layout = std::make_shared<VertexLayout>();
    for (const VertexElement& element : elements) {
        if (element.stream >= maxStreams) return nullptr;
        layout->inPixels |= element.usage == VertexUsage::positionT;
    }
    layout->elements.assign(elements.begin(), elements.end());
    layout->device = self.get();
    self->layouts.insert(layout.get());
    return layout;
}

namespace {

int LocationOf(const VertexElement& element) {
    constexpr std::string_view semantics[] = {"POSITION",  "BLENDWEIGHT", "BLENDINDICES", "NORMAL",
                                              "PSIZE",     "TEXCOORD",    "TANGENT",      "BINORMAL",
                                              "POSITIONT", "COLOR",       "FOG"};
    return GetAttributeLocation(semantics[size_t(element.usage)], element.index);
}

void MakeVertexArray(VertexLayout& layout) {
    glCreateVertexArrays(1, &layout.name);
    for (const VertexElement& element : layout.elements) {
        const int location = LocationOf(element);
        if (location < 0) continue;
        const GLuint slot = GLuint(location);
        glEnableVertexArrayAttrib(layout.name, slot);
        glVertexArrayAttribBinding(layout.name, slot, element.stream);
        const auto floats = [&](int count) {
            glVertexArrayAttribFormat(layout.name, slot, count, GL_FLOAT, GL_FALSE, element.offset);
        };
        switch (element.type) {
            case VertexType::float1:
                floats(1);
                break;
            case VertexType::float2:
                floats(2);
                break;
            case VertexType::float3:
                floats(3);
                break;
            case VertexType::float4:
                floats(4);
                break;
            case VertexType::color:
                glVertexArrayAttribFormat(layout.name, slot, GL_BGRA, GL_UNSIGNED_BYTE, GL_TRUE,
                                          element.offset);
                break;
            case VertexType::ubyte4:
                glVertexArrayAttribFormat(layout.name, slot, 4, GL_UNSIGNED_BYTE, GL_FALSE, element.offset);
                break;
        }
    }
}

}  // namespace

void GraphicsDevice::SetVertexLayout(const VertexLayoutRef& layout) {
    if (!self || self->layout == layout) return;
    self->layout = layout;
    self->streamsChanged = self->programChanged = true;
}

void GraphicsDevice::SetStream(int stream, const BufferRef& buffer, int offset, int stride) {
    if (!self || stream < 0 || stream >= maxStreams) return;
    self->streams[size_t(stream)] = {buffer, offset, stride};
    self->streamsChanged = true;
}

void GraphicsDevice::SetIndices(const BufferRef& buffer) {
    if (self) self->indices = buffer, self->streamsChanged = true;
}

bool GraphicsDevice::Implementation::PrepareVertices(bool indexed) {
    if (!layout || (indexed && (!indices || !indices->name || indices->locked))) return false;
    if (!streamsChanged) return true;
    VertexLayout& l = *layout;
    if (!l.name) MakeVertexArray(l);
    glBindVertexArray(l.name);
    for (const VertexElement& element : l.elements) {
        const size_t i = element.stream;
        const Stream& stream = streams[i];
        const VertexLayout::Stream wanted{stream.buffer ? stream.buffer->name : 0, stream.offset,
                                          stream.stride};
        if (!wanted.buffer) return false;
        if (l.streams[i] == wanted) continue;
        glVertexArrayVertexBuffer(l.name, GLuint(i), wanted.buffer, wanted.offset, wanted.stride);
        l.streams[i] = wanted;
    }
    const uint32_t wantedIndices = indices ? indices->name : 0;
    if (l.indices != wantedIndices) glVertexArrayElementBuffer(l.name, l.indices = wantedIndices);
    streamsChanged = false;
    return true;
}

// --- shaders --------------------------------------------------------------------------------------

namespace {

GLuint CompileStage(GLenum kind, const std::string& text, std::string* log) {
    const GLuint shader = glCreateShader(kind);
    const char* start = text.c_str();
    glShaderSource(shader, 1, &start, nullptr);
    glCompileShader(shader);
    GLint good = 0, length = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &good);
    glGetShaderiv(shader, GL_INFO_LOG_LENGTH, &length);
    if (log && length > 1) {
        std::string message(size_t(length), '\0');
        glGetShaderInfoLog(shader, length, nullptr, message.data());
        *log += message.c_str();
    }
    return shader;
}

}  // namespace

void GraphicsDevice::Implementation::DeleteOrphanedPrograms() {
    std::erase_if(programs, [](const auto& entry) {
        if (entry.second.IsOrphan()) glDeleteProgram(entry.second.name);
        return entry.second.IsOrphan();
    });
}

uint32_t GraphicsDevice::Implementation::GetProgram(const ShaderCodeRef& vertex, const ShaderCodeRef& pixel,
                                                    std::string* log) {
    const auto known = programs.find({vertex.get(), pixel.get()});
    if (known != programs.end() && !known->second.IsOrphan() && !log) return known->second.name;

    DeleteOrphanedPrograms();
    Program& entry = programs[{vertex.get(), pixel.get()}];
    entry.vertex = vertex, entry.pixel = pixel;
    const ProgramText text = platform::LinkShaders(*vertex, *pixel);
    const GLuint vertexStage = CompileStage(GL_VERTEX_SHADER, text.vertex, log);
    const GLuint pixelStage = CompileStage(GL_FRAGMENT_SHADER, text.pixel, log);
    const GLuint linked = glCreateProgram();
    glAttachShader(linked, vertexStage);
    glAttachShader(linked, pixelStage);
    glLinkProgram(linked);
    GLint good = 0, length = 0;
    glGetProgramiv(linked, GL_LINK_STATUS, &good);
    glGetProgramiv(linked, GL_INFO_LOG_LENGTH, &length);
    if (log && length > 1) {
        std::string message(size_t(length), '\0');
        glGetProgramInfoLog(linked, length, nullptr, message.data());
        *log += message.c_str();
    }
    glDeleteShader(vertexStage);
    glDeleteShader(pixelStage);
    if (entry.name) glDeleteProgram(entry.name);
    entry.name = good ? linked : 0;
    if (!good) glDeleteProgram(linked);
    return entry.name;
}

bool GraphicsDevice::LinkShaders(const ShaderCodeRef& vertex, const ShaderCodeRef& pixel, std::string& log) {
    if (!self || !self->context || !vertex || !pixel) return false;
    self->programChanged = true;
    return self->GetProgram(vertex, pixel, &log) != 0;
}

void GraphicsDevice::SetVertexShader(const ShaderCodeRef& code) {
    if (!self || self->vertexCode == code) return;
    self->vertexCode = code;
    self->programChanged = true;
}
void GraphicsDevice::SetPixelShader(const ShaderCodeRef& code) {
    if (!self || self->pixelCode == code) return;
    self->pixelCode = code;
    self->programChanged = true;
}

const ShaderCodeRef& GraphicsDevice::Implementation::GetFixedPixel() {
    if (!stagesChanged) return fixedPixelCode;
    std::vector<FixedStage>& fixed = fixedStages;
    std::vector<int>& key = fixedKey;
    fixed.clear(), key.clear();
    for (size_t i = 0; i < stages.size(); ++i) {
        const auto value = [&](StageState state) { return int(stages[i].values[size_t(state)]); };
        if (value(StageState::colorOperation) <= int(stageDisable)) break;
        FixedStage stage;
        stage.colorOperation = value(StageState::colorOperation);
        stage.alphaOperation = value(StageState::alphaOperation);
        const StageState color[3] = {StageState::colorArgument1, StageState::colorArgument2,
                                     StageState::colorArgument0};
        const StageState alpha[3] = {StageState::alphaArgument1, StageState::alphaArgument2,
                                     StageState::alphaArgument0};
        for (size_t k = 0; k < 3; ++k)
            stage.colorArguments[k] = value(color[k]), stage.alphaArguments[k] = value(alpha[k]);
        stage.texCoord = value(StageState::texcoordIndex) & 7;
        stage.textured = samplers[i].image != nullptr;
        if (!stage.textured && stage.alphaArguments[0] == argumentTexture)
            stage.alphaArguments[0] = argumentDiffuse;
        for (const int part :
             {stage.colorOperation, stage.alphaOperation, stage.colorArguments[0], stage.colorArguments[1],
              stage.colorArguments[2], stage.alphaArguments[0], stage.alphaArguments[1],
              stage.alphaArguments[2], stage.texCoord, int(stage.textured)})
            key.push_back(part);
        fixed.push_back(stage);
    }
    ShaderCodeRef& code = fixedPixelCodes[key];
    if (!code) code = std::make_shared<ShaderCode>(MakeFixedPixelCode(fixed));
    stagesChanged = false;
    return fixedPixelCode = code;
}

// --- constants ------------------------------------------------------------------------------------

void ConstantBlock::Set(int first, const void* source, int count) {
    if (first < 0 || count <= 0 || first + count > registers) return;
    std::memcpy(&values[size_t(first)], source, size_t(count) * 16);
    if (changedFrom >= changedTo) changedFrom = first, changedTo = first + count;
    changedFrom = std::min(changedFrom, first);
    changedTo = std::max(changedTo, first + count);
}

// Registers behind those that the shader uses wait for one that does.
void ConstantBlock::Send(int used) {
    const int to = std::min(changedTo, used);
    if (changedFrom >= to) return;
    glNamedBufferSubData(buffer, changedFrom * 16, (to - changedFrom) * 16, &values[size_t(changedFrom)]);
    changedFrom = to;
}

void GraphicsDevice::SetVertexFloats(int first, const float* values, int registers) {
    if (self) self->constants[vertexFloatBinding].Set(first, values, registers);
}
void GraphicsDevice::SetPixelFloats(int first, const float* values, int registers) {
    if (self) self->constants[pixelFloatBinding].Set(first, values, registers);
}
void GraphicsDevice::SetVertexInts(int first, const int32_t* values, int registers) {
    if (self) self->constants[vertexIntBinding].Set(first, values, registers);
}
void GraphicsDevice::SetPixelInts(int first, const int32_t* values, int registers) {
    if (self) self->constants[pixelIntBinding].Set(first, values, registers);
}
namespace {
void SetBools(ConstantBlock& block, int first, const bool* values, int count) {
    for (int i = 0; i < count; ++i) {
        const uint32_t value[4] = {values[i]};
        block.Set(first + i, value, 1);
    }
}
}  // namespace
void GraphicsDevice::SetVertexBools(int first, const bool* values, int count) {
    if (self) SetBools(self->constants[vertexBoolBinding], first, values, count);
}
void GraphicsDevice::SetPixelBools(int first, const bool* values, int count) {
    if (self) SetBools(self->constants[pixelBoolBinding], first, values, count);
}

// --- states ---------------------------------------------------------------------------------------

namespace {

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
GLenum ToCompare(uint32_t compare) {
    constexpr GLenum functions[] = {GL_NEVER,   GL_NEVER,    GL_LESS,   GL_EQUAL, GL_LEQUAL,
                                    GL_GREATER, GL_NOTEQUAL, GL_GEQUAL, GL_ALWAYS};
    return compare < std::size(functions) ? functions[compare] : GL_ALWAYS;
}
void Enable(GLenum capability, bool on) { on ? glEnable(capability) : glDisable(capability); }

}  // namespace

void GraphicsDevice::Implementation::ApplyDepthBias() {
    const float bias = std::bit_cast<float>(states[size_t(RenderState::depthBias)]);
    const float slope = std::bit_cast<float>(states[size_t(RenderState::slopeDepthBias)]);
    const bool on = bias != 0 || slope != 0;
    Enable(GL_POLYGON_OFFSET_FILL, on);
    Enable(GL_POLYGON_OFFSET_LINE, on);
    if (!on) return;
    // The driver counts in the smallest steps of the depth format.
    const bool coarse = depthStencil && depthStencil.image->GetDescription().format == SurfaceFormat::d16;
    glPolygonOffset(slope, bias * (coarse ? 65536.0f : 16777216.0f));
}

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
            glPolygonMode(GL_FRONT_AND_BACK, value == fillPoint       ? GL_POINT
                                             : value == fillWireframe ? GL_LINE
                                                                      : GL_FILL);
            break;
        case RenderState::cullMode:
            Enable(GL_CULL_FACE, value != cullNone);
            glCullFace(value == cullClockwise ? GL_FRONT : GL_BACK);
            break;
        case RenderState::alphaBlend:
            Enable(GL_BLEND, value != 0);
            break;
        case RenderState::sourceBlend:
        case RenderState::destinationBlend:
            glBlendFunc(ToBlendFactor(states[size_t(RenderState::sourceBlend)]),
                        ToBlendFactor(states[size_t(RenderState::destinationBlend)]));
            break;
        case RenderState::blendOperation: {
            constexpr GLenum operations[] = {
                GL_FUNC_ADD, GL_FUNC_ADD, GL_FUNC_SUBTRACT, GL_FUNC_REVERSE_SUBTRACT, GL_MIN, GL_MAX};
            glBlendEquation(value < std::size(operations) ? operations[value] : GL_FUNC_ADD);
            break;
        }
        case RenderState::colorWrite:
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
            drawState.alphaReference = float(states[size_t(RenderState::alphaReference)] & 255) / 255;
            drawState.alphaTest = states[size_t(RenderState::alphaTest)]
                                      ? float(states[size_t(RenderState::alphaCompare)])
                                      : float(compareAlways);
            drawStateChanged = true;
            break;
        case RenderState::textureFactor:
            for (int i = 0; i < 4; ++i)
                drawState.textureFactor[i] = float(value >> (i == 3 ? 24 : 16 - 8 * i) & 255) / 255;
            drawStateChanged = true;
            break;
        default:
            break;  // shaders do their own fog and lighting
    }
}

void GraphicsDevice::SetState(RenderState state, uint32_t value) {
    if (!self || size_t(state) >= self->states.size()) return;
    self->states[size_t(state)] = value;
    if (self->CanDraw()) self->ApplyState(state);
}

void GraphicsDevice::SetStageState(int stage, StageState state, uint32_t value) {
    if (!self || stage < 0 || stage >= maxStages) return;
    uint32_t& stored = self->stages[size_t(stage)].values[size_t(state)];
    if (stored == value) return;
    stored = value;
    self->stagesChanged = self->programChanged = true;
}

void GraphicsDevice::SetTransform(TransformKind kind, const float matrix[16]) {
    if (!self) return;
    std::copy_n(matrix, 16, self->transforms[size_t(kind)].begin());
    self->transformChanged = self->drawStateChanged = true;
}

void GraphicsDevice::SetViewport(const Rect& rect, float minDepth, float maxDepth) {
    if (!self || !self->CanDraw()) return;
    Implementation& d = *self;
    d.viewport = rect, d.minDepth = minDepth, d.maxDepth = maxDepth;
    glViewport(rect.left, rect.top, rect.Width(), rect.Height());
    glDepthRangef(minDepth, maxDepth);
    DrawState& state = d.drawState;
    const float width = float(std::max(rect.Width(), 1)), height = float(std::max(rect.Height(), 1));
    state.halfPixel[0] = 1 / width, state.halfPixel[1] = -1 / height;
    state.viewport[0] = float(rect.left), state.viewport[1] = float(rect.top);
    state.viewport[2] = width, state.viewport[3] = height;
    d.drawStateChanged = true;
}

void GraphicsDevice::SetScissorRect(const Rect& rect) {
    if (!self || !self->CanDraw()) return;
    self->scissor = rect;
    glScissor(rect.left, rect.top, std::max(rect.Width(), 0), std::max(rect.Height(), 0));
}

// --- samplers -------------------------------------------------------------------------------------

void GraphicsDevice::Implementation::ApplySampler(int number, SamplerState state) {
    Sampler& sampler = samplers[size_t(number)];
    const uint32_t value = sampler.values[size_t(state)];
    const auto set = [&](GLenum name, GLint to) { glSamplerParameteri(sampler.name, name, to); };
    switch (state) {
        case SamplerState::addressU:
        case SamplerState::addressV:
        case SamplerState::addressW: {
            constexpr GLenum axes[] = {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T, GL_TEXTURE_WRAP_R};
            constexpr GLint modes[] = {GL_REPEAT, GL_REPEAT, GL_MIRRORED_REPEAT, GL_CLAMP_TO_EDGE,
                                       GL_CLAMP_TO_BORDER};
            set(axes[size_t(state) - 1], modes[std::min(value, 4u)]);
            break;
        }
        case SamplerState::borderColor: {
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
            const uint32_t minification = sampler.values[size_t(SamplerState::minification)];
            const uint32_t mip = sampler.values[size_t(SamplerState::mip)];
            const bool smooth = minification >= filterLinear;
            set(GL_TEXTURE_MIN_FILTER, mip == filterNone ? (smooth ? GL_LINEAR : GL_NEAREST)
                                       : mip == filterPoint
                                           ? (smooth ? GL_LINEAR_MIPMAP_NEAREST : GL_NEAREST_MIPMAP_NEAREST)
                                           : (smooth ? GL_LINEAR_MIPMAP_LINEAR : GL_NEAREST_MIPMAP_LINEAR));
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

void GraphicsDevice::Implementation::BindImage(int number) {
    Sampler& sampler = samplers[size_t(number)];
    uint32_t wanted = 0;
    if (sampler.image) {
        DeviceImage& image = Get(sampler.image);
        if (!image.InVideo() && image.changed && image.GetDescription().memory == ImageMemory::managed)
            UploadAll(image);
        wanted = image.texture;
    }
    if (sampler.bound != wanted) glBindTextureUnit(GLuint(number), sampler.bound = wanted);
}

void GraphicsDevice::SetTexture(int number, const ImageRef& image) {
    if (!self || number < 0 || number >= samplerCount) return;
    Implementation::Sampler& sampler = self->samplers[size_t(number)];
    if (number < maxStages && !sampler.image != !image) self->stagesChanged = self->programChanged = true;
    sampler.image = image;
    const uint32_t bit = 1u << number;
    const bool managed = image && image->GetDescription().memory == ImageMemory::managed;
    self->managedSamplers = managed ? self->managedSamplers | bit : self->managedSamplers & ~bit;
    if (self->CanDraw()) self->BindImage(number);
}

// --- defaults of a new context --------------------------------------------------------------------

void GraphicsDevice::Implementation::SetDefaults() {
    glClipControl(GL_UPPER_LEFT, GL_ZERO_TO_ONE);
    glFrontFace(GL_CW);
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
        glNamedBufferStorage(block.buffer, registers[i] * 16, block.values.data(), GL_DYNAMIC_STORAGE_BIT);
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
    for (const RenderState state :
         {RenderState::depthTest, RenderState::depthCompare, RenderState::fillMode, RenderState::cullMode,
          RenderState::alphaBlend, RenderState::sourceBlend, RenderState::blendOperation,
          RenderState::colorWrite, RenderState::dither, RenderState::scissorTest, RenderState::srgbWrite,
          RenderState::alphaToCoverage, RenderState::depthBias, RenderState::alphaTest,
          RenderState::textureFactor})
        ApplyState(state);

    constexpr uint32_t samplerDefaults[12] = {
        0, addressWrap, addressWrap, addressWrap, 0, filterPoint, filterPoint, filterNone, 0, 0, 1, 0};
    for (int i = 0; i < samplerCount; ++i) {
        Sampler& sampler = samplers[size_t(i)];
        glCreateSamplers(1, &sampler.name);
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
        put(StageState::colorOperation, i ? stageDisable : stageModulate);
        put(StageState::alphaOperation, i ? stageDisable : stageSelect1);
        put(StageState::colorArgument1, argumentTexture), put(StageState::colorArgument2, argumentCurrent);
        put(StageState::alphaArgument1, argumentTexture), put(StageState::alphaArgument2, argumentCurrent);
        put(StageState::colorArgument0, argumentCurrent), put(StageState::alphaArgument0, argumentCurrent);
        put(StageState::texcoordIndex, uint32_t(i));
    }
    for (auto& matrix : transforms) {
        matrix.fill(0);
        for (size_t i = 0; i < 16; i += 5) matrix[i] = 1;
    }
    vertexCode = pixelCode = nullptr;
    layout = nullptr;
    streamsChanged = programChanged = stagesChanged = targetsChanged = transformChanged = drawStateChanged =
        true;
}

// --- drawing --------------------------------------------------------------------------------------

bool GraphicsDevice::Implementation::PrepareDraw() {
    if (programChanged) {
        static const ShaderCodeRef fixedVertex[2] = {std::make_shared<ShaderCode>(GetFixedVertexCode(false)),
                                                     std::make_shared<ShaderCode>(GetFixedVertexCode(true))};
        // Vertices in pixels need no transform, whatever the shader.
        const ShaderCodeRef& vertex = layout && layout->inPixels ? fixedVertex[1]
                                      : vertexCode               ? vertexCode
                                                                 : fixedVertex[0];
        const ShaderCodeRef& pixel = pixelCode ? pixelCode : GetFixedPixel();
        program = {GetProgram(vertex, pixel), vertex, pixel};
        if (program.name) glUseProgram(program.name);
        programChanged = false;
    }
    if (!program.name) return false;
    const ShaderCode &vertex = *program.vertex, &pixel = *program.pixel;
    constants[vertexFloatBinding].Send(vertex.floatRegisters);
    constants[vertexIntBinding].Send(vertex.intRegisters);
    constants[vertexBoolBinding].Send(vertex.boolRegisters);
    constants[pixelFloatBinding].Send(pixel.floatRegisters);
    constants[pixelIntBinding].Send(pixel.intRegisters);
    constants[pixelBoolBinding].Send(pixel.boolRegisters);
    if (drawStateChanged) {
        if (transformChanged) {
            const auto multiply = [](const std::array<float, 16>& a, const std::array<float, 16>& b) {
                std::array<float, 16> product{};
                for (size_t row = 0; row < 4; ++row)
                    for (size_t column = 0; column < 4; ++column)
                        for (size_t k = 0; k < 4; ++k)
                            product[row * 4 + column] += a[row * 4 + k] * b[k * 4 + column];
                return product;
            };
            const auto all = multiply(
                multiply(transforms[size_t(TransformKind::world)], transforms[size_t(TransformKind::view)]),
                transforms[size_t(TransformKind::projection)]);
            std::copy(all.begin(), all.end(), drawState.transform);
            transformChanged = false;
        }
        glNamedBufferSubData(drawStateBuffer, 0, sizeof drawState, &drawState);
        drawStateChanged = false;
    }
    for (uint32_t managed = managedSamplers; managed; managed &= managed - 1) {
        const int sampler = std::countr_zero(managed);
        if (Get(samplers[size_t(sampler)].image).changed) BindImage(sampler);
    }
    BindTargets();
    return true;
}

namespace {
struct DriverPrimitive {
    GLenum mode;
    int vertices;
};
DriverPrimitive ToDriver(Primitive primitive, int count) {
    switch (primitive) {
        case Primitive::points:
            return {GL_POINTS, count};
        case Primitive::lines:
            return {GL_LINES, count * 2};
        case Primitive::lineStrip:
            return {GL_LINE_STRIP, count + 1};
        case Primitive::triangles:
            return {GL_TRIANGLES, count * 3};
        case Primitive::triangleStrip:
            return {GL_TRIANGLE_STRIP, count + 2};
        case Primitive::triangleFan:
            return {GL_TRIANGLE_FAN, count + 2};
    }
    return {GL_POINTS, 0};
}
}  // namespace

bool GraphicsDevice::Draw(Primitive primitive, int firstVertex, int primitiveCount) {
    if (!self || !self->CanDraw() || primitiveCount <= 0 || firstVertex < 0 ||
        !self->PrepareVertices(false) || !self->PrepareDraw())
        return false;
    const DriverPrimitive shape = ToDriver(primitive, primitiveCount);
    glDrawArrays(shape.mode, firstVertex, shape.vertices);
    return true;
}

bool GraphicsDevice::DrawIndexed(Primitive primitive, int baseVertex, int vertexCount, int firstIndex,
                                 int primitiveCount) {
    if (!self || !self->CanDraw() || primitiveCount <= 0 || vertexCount <= 0 || firstIndex < 0 ||
        !self->PrepareVertices(true) || !self->PrepareDraw())
        return false;
    const DriverPrimitive shape = ToDriver(primitive, primitiveCount);
    if (int64_t(firstIndex + shape.vertices) * 2 > self->indices->bytes) return false;
    glDrawRangeElementsBaseVertex(shape.mode, 0, GLuint(vertexCount - 1), shape.vertices, GL_UNSIGNED_SHORT,
                                  reinterpret_cast<void*>(uintptr_t(firstIndex) * 2), baseVertex);
    return true;
}

}  // namespace platform
