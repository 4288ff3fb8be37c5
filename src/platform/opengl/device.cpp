// The life of the drawing device, its loss, and its queries.
#include <SDL.h>
#include <epoxy/gl.h>
#include <malloc.h>

#include <cstdio>

#include "platform/opengl/private.h"
#include "platform/system.h"

namespace platform {

// --- the context ----------------------------------------------------------------------------------

bool GraphicsDevice::Implementation::MakeContext() {
    SDL_Window* window = static_cast<SDL_Window*>(GetWindow());
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_RESET_NOTIFICATION, SDL_GL_CONTEXT_RESET_LOSE_CONTEXT);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_FLAGS, SDL_GL_CONTEXT_ROBUST_ACCESS_FLAG);
    context = SDL_GL_CreateContext(window);
    if (!context) {  // a driver that cannot tell when it loses the device
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_RESET_NOTIFICATION, SDL_GL_CONTEXT_RESET_NO_NOTIFICATION);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_FLAGS, 0);
        context = SDL_GL_CreateContext(window);
    }
    ++contextNumber;
    return context != nullptr;
}

void GraphicsDevice::Implementation::DropContext() {
    // The context takes the driver's objects with it: only their numbers are forgotten here.
    for (DeviceImage* image : images) image->texture = 0, image->changed = true;
    for (Buffer* buffer : buffers) buffer->name = 0, buffer->locked = false;
    for (VertexLayout* known : layouts) {
        known->name = known->indices = 0;
        std::fill(std::begin(known->streams), std::end(known->streams), VertexLayout::Stream());
    }
    usedMemory = 0;
    frames.clear();
    programs.clear();
    program = {};
    for (ConstantBlock& block : constants) block.buffer = 0;
    drawStateBuffer = 0;
    for (Sampler& sampler : samplers) sampler.name = sampler.bound = 0;
    if (context) SDL_GL_DeleteContext(context);
    context = nullptr;
}

// --- adapters -------------------------------------------------------------------------------------

namespace {

// "4.5 (Core Profile) Mesa 22.3.6": the numbers of the last word, or of the first where the last has none.
uint64_t ParseDriverVersion(std::string_view text) {
    const size_t blank = text.rfind(' ');
    std::string_view word = blank == text.npos ? text : text.substr(blank + 1);
    if (word.empty() || word[0] < '0' || word[0] > '9') word = text;
    unsigned parts[4] = {};
    std::sscanf(std::string(word).c_str(), "%u.%u.%u.%u", &parts[0], &parts[1], &parts[2], &parts[3]);
    uint64_t version = 0;
    for (const unsigned part : parts) version = version << 16 | (part & 0xFFFF);
    return version;
}

int GetInteger(GLenum name) {
    GLint value = 0;
    glGetIntegerv(name, &value);
    return value;
}

constexpr uint64_t assumedTextureMemory = uint64_t(2) << 30;  // where the driver does not tell

// Bytes that the graphics card may use: its own memory, and what the system lends it, which is nearly all in
// many laptops.
uint64_t GetCardMemory() {
    if (!epoxy_has_gl_extension("GL_NVX_gpu_memory_info")) return assumedTextureMemory;
    const int kibibytes = GetInteger(GL_GPU_MEMORY_INFO_TOTAL_AVAILABLE_MEMORY_NVX);
    return kibibytes > 0 ? uint64_t(kibibytes) << 10 : assumedTextureMemory;
}

}  // namespace

bool GraphicsDevice::Open() {
    if (self) return true;
    // Pictures take and give back many MiB while they are loaded: the heap keeps that memory, since new pages
    // cost more than the work on them.
    mallopt(M_MMAP_THRESHOLD, 64 << 20);
    mallopt(M_TRIM_THRESHOLD, 128 << 20);
    auto opened = std::make_unique<Implementation>();
    opened->hidden = Window::Create("", {.width = 16, .height = 16}, false);
    if (!opened->hidden || !opened->MakeContext() || epoxy_gl_version() < 45) return false;
    const auto text = [](GLenum name) {
        return std::string(reinterpret_cast<const char*>(glGetString(name)));
    };
    opened->renderer = text(GL_RENDERER);
    opened->vendor = text(GL_VENDOR);
    opened->driverVersion = ParseDriverVersion(text(GL_VERSION));
    Capabilities& can = opened->capabilities;
    can.maxTextureWidth = can.maxTextureHeight = GetInteger(GL_MAX_TEXTURE_SIZE);
    can.maxVertexIndex = 0xFFFFF;  // of buffers; a draw's own indices have 16 bits
    can.maxStreams = maxStreams;
    can.maxTargets = std::min(maxTargets, GetInteger(GL_MAX_DRAW_BUFFERS));
    // Mesa's software renderer hangs in anisotropic filters where a texture is seen from its edge.
    const bool software = opened->renderer.find("llvmpipe") != std::string::npos;
    if (!software && (epoxy_has_gl_extension("GL_EXT_texture_filter_anisotropic") ||
                      epoxy_has_gl_extension("GL_ARB_texture_filter_anisotropic"))) {
        can.maxAnisotropy = GetInteger(GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT);
        can.anisotropicMinification = can.anisotropicMagnification = can.maxAnisotropy > 1;
    }
    // Since version 25 Mesa's software renderer tells its memory too, but as random numbers.
    can.textureMemory = software ? assumedTextureMemory : GetCardMemory();
    opened->maxSamples = GetInteger(GL_MAX_COLOR_TEXTURE_SAMPLES);
    for (const GLenum format : {GL_SRGB8_ALPHA8, GL_RGBA16F, GL_DEPTH24_STENCIL8}) {
        GLint most = 1;  // drivers may do fewer for large pixels
        glGetInternalformativ(GL_TEXTURE_2D_MULTISAMPLE, format, GL_SAMPLES, 1, &most);
        opened->maxSamples = std::min(opened->maxSamples, most);
    }
    self = std::move(opened);
    return true;
}

// --- life of the device ---------------------------------------------------------------------------

bool GraphicsDevice::Implementation::MakeBackBuffer() {
    if (parameters.windowed && parameters.window && (parameters.width <= 0 || parameters.height <= 0))
        SDL_GL_GetDrawableSize(static_cast<SDL_Window*>(parameters.window), &parameters.width,
                               &parameters.height);
    if (parameters.width <= 0 || parameters.height <= 0) return false;
    ImageDescription description{.format = parameters.format,
                                 .memory = ImageMemory::video,
                                 .width = parameters.width,
                                 .height = parameters.height,
                                 .target = true,
                                 .samples = parameters.samples};
    const auto make = [&]() -> ImageRef {
        const auto image = std::make_shared<DeviceImage>(description);
        return MakeTexture(*image) ? image : nullptr;
    };
    backBuffer = make();
    description.samples = 1;
    front = make();
    targets = {Surface{backBuffer}};
    depthStencil = {};
    return backBuffer && front;
}

bool GraphicsDevice::Create(const PresentParameters& parameters) {
    if (!self) return false;
    Destroy();
    self->parameters = parameters;
    SDL_Window* window = static_cast<SDL_Window*>(self->GetWindow());
    if (!self->context && !self->MakeContext()) return false;
    if (SDL_GL_MakeCurrent(window, self->context) != 0) return false;
    SDL_GL_SetSwapInterval(parameters.waitForBlank ? 1 : 0);
    self->SetDefaults();
    self->created = self->MakeBackBuffer();
    self->state = DeviceState::ready;
    return self->created && SetRenderTarget(0, {});
}

void GraphicsDevice::Destroy() {
    if (!self || !self->created) return;
    Implementation& d = *self;
    d.created = false;
    d.backBuffer = d.front = nullptr;
    d.targets = {};
    d.depthStencil = {};
    d.layout = nullptr, d.indices = nullptr;
    d.streams = {};
    d.vertexCode = d.pixelCode = nullptr;
    for (Implementation::Sampler& sampler : d.samplers) sampler.image = nullptr;
    d.DropContext();
    d.parameters.window = nullptr;
}

bool GraphicsDevice::IsCreated() const { return self && self->created; }
const PresentParameters& GraphicsDevice::GetPresentParameters() const {
    static const PresentParameters none;
    return self ? self->parameters : none;
}
DeviceState GraphicsDevice::GetState() const { return self ? self->state : DeviceState::lost; }

bool GraphicsDevice::Reset(const PresentParameters& parameters) {
    if (!IsCreated() || self->state == DeviceState::lost) return false;
    Implementation& d = *self;
    d.backBuffer = d.front = nullptr;
    d.targets = {};
    d.depthStencil = {};
    d.streams = {};
    d.indices = nullptr;
    d.DropContext();
    d.parameters = parameters;
    if (!d.MakeContext()) return false;
    SDL_GL_SetSwapInterval(parameters.waitForBlank ? 1 : 0);
    d.SetDefaults();
    for (Buffer* buffer : d.buffers)
        if (buffer->use == BufferUse::managed) {
            glCreateBuffers(1, &buffer->name);
            glNamedBufferStorage(buffer->name, buffer->bytes, buffer->copy.data(), GL_DYNAMIC_STORAGE_BIT);
        }
    if (!d.MakeBackBuffer()) return false;
    d.state = DeviceState::ready;
    return SetRenderTarget(0, {});
}

void GraphicsDevice::Lose(bool canReset) {
    if (IsCreated()) self->state = canReset ? DeviceState::canReset : DeviceState::lost;
}
void GraphicsDevice::AllowReset() {
    if (self && self->state == DeviceState::lost) self->state = DeviceState::canReset;
}

// --- memory ---------------------------------------------------------------------------------------

uint64_t GraphicsDevice::GetAvailableTextureMemory() const {
    if (!IsCreated()) return 0;
    const uint64_t used = uint64_t(std::max<int64_t>(self->usedMemory, 0)),
                   all = self->capabilities.textureMemory;
    return all > used ? all - used : 0;
}

// --- queries --------------------------------------------------------------------------------------

class DeviceQueryObject final : public Query {
  public:
    DeviceQueryObject(GraphicsDevice::Implementation& owner, QueryKind newKind)
        : device(&owner), kind(newKind) {
        device->queries.insert(this);
        if (kind == QueryKind::occlusion) glCreateQueries(GL_SAMPLES_PASSED, 1, &name);
        if (kind == QueryKind::timestamp) glCreateQueries(GL_TIMESTAMP, 1, &name);
        contextNumber = device->contextNumber;
    }
    ~DeviceQueryObject() override {
        if (!device) return;
        device->queries.erase(this);
        if (!IsAlive()) return;
        if (name) glDeleteQueries(1, &name);
        if (fence) glDeleteSync(fence);
    }
    bool Begin() override {
        if (!IsAlive()) return false;
        if (kind == QueryKind::occlusion) glBeginQuery(GL_SAMPLES_PASSED, name);
        return true;
    }
    bool End() override {
        if (!IsAlive()) return false;
        if (kind == QueryKind::occlusion) glEndQuery(GL_SAMPLES_PASSED);
        if (kind == QueryKind::timestamp) glQueryCounter(name, GL_TIMESTAMP);
        if (kind == QueryKind::event) {
            if (fence) glDeleteSync(fence);
            fence = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
        }
        return true;
    }
    std::optional<uint64_t> GetResult(bool flush) override {
        if (!IsAlive()) return std::nullopt;
        if (kind == QueryKind::timestampFrequency) return 1000000000;  // nanoseconds
        if (kind == QueryKind::event) {
            if (!fence) return std::nullopt;
            const GLenum result = glClientWaitSync(fence, flush ? GL_SYNC_FLUSH_COMMANDS_BIT : 0, 0);
            if (result == GL_TIMEOUT_EXPIRED) return std::nullopt;
            return 1;  // also when the card was lost: nothing more will come
        }
        if (flush) glFlush();
        GLuint64 ready = 0, value = 0;
        glGetQueryObjectui64v(name, GL_QUERY_RESULT_AVAILABLE, &ready);
        if (!ready) return std::nullopt;
        glGetQueryObjectui64v(name, GL_QUERY_RESULT, &value);
        return value;
    }
    void Forget() { device = nullptr; }

  private:
    // A query dies with the context that it was made in.
    bool IsAlive() const { return device && device->contextNumber == contextNumber && device->CanDraw(); }
    GraphicsDevice::Implementation* device;
    int contextNumber;
    QueryKind kind;
    GLuint name = 0;
    GLsync fence = nullptr;
};

std::unique_ptr<Query> GraphicsDevice::CreateQuery(QueryKind kind) {
    if (!self || !self->CanDraw()) return nullptr;
    switch (kind) {
        case QueryKind::event:
        case QueryKind::occlusion:
        case QueryKind::timestamp:
        case QueryKind::timestampFrequency:
            return std::make_unique<DeviceQueryObject>(*self, kind);
    }
    return nullptr;
}

GraphicsDevice::GraphicsDevice() = default;
GraphicsDevice::~GraphicsDevice() = default;

GraphicsDevice::Implementation::~Implementation() {
    backBuffer = front = nullptr;
    for (Surface& target : targets) target = {};
    depthStencil = {};
    layout = nullptr;
    indices = nullptr;
    for (Stream& stream : streams) stream = {};
    for (Sampler& sampler : samplers) sampler.image = nullptr;
    DropContext();
    for (DeviceImage* image : images) image->device = nullptr;
    for (Buffer* buffer : buffers) buffer->device = nullptr;
    for (VertexLayout* known : layouts) known->device = nullptr;
    for (DeviceQueryObject* query : queries) query->Forget();
}

}  // namespace platform
