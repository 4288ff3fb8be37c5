// What is drawn into: targets with their depth.
#include <epoxy/gl.h>

#include "platform/opengl/private.h"

namespace platform {

// Finds or makes the framebuffer for a set of colour and depth surfaces, and binds the one for the
// current targets when it is needed. The setters only record surfaces and raise targetsChanged;
// BindTargets then looks the set up once, however many targets were changed. Finished framebuffers
// are kept in a list and used again.
uint32_t GraphicsDevice::Implementation::GetFrame(const std::array<Surface, maxTargets>& colors,
                                                  const Surface& depth) {
    Frame wanted;
    const auto describe = [&](size_t i, const Surface& surface) {
        wanted.images[i] = surface.image.get();
        wanted.levels[i] = surface.level, wanted.faces[i] = surface.face;
    };
    for (size_t i = 0; i < colors.size(); ++i) describe(i, colors[i]);
    describe(maxTargets, depth);
    // Images are compared by address, so an entry must not outlive its images, or a new image at
    // the same address would get the old framebuffer.
    for (const Frame& frame : frames)
        if (frame.images == wanted.images && frame.levels == wanted.levels && frame.faces == wanted.faces)
            return frame.name;

    glCreateFramebuffers(1, &wanted.name);
    const auto attach = [&](GLenum point, const Surface& surface) {
        // An empty surface, or an image without a texture, leaves its attachment point free.
        if (!surface || !Get(surface.image).texture) return false;
        const DeviceImage& image = Get(surface.image);
        // For these targets the face selects one layer; without it the whole level would be
        // attached.
        if (image.target == GL_TEXTURE_CUBE_MAP || image.target == GL_TEXTURE_3D)
            glNamedFramebufferTextureLayer(wanted.name, point, image.texture, surface.level, surface.face);
        else
            glNamedFramebufferTexture(wanted.name, point, image.texture, surface.level);
        return true;
    };
    GLenum buffers[maxTargets];
    // Shader output i goes to attachment i, and a gap becomes GL_NONE so that later targets keep
    // their numbers.
    for (size_t i = 0; i < colors.size(); ++i)
        buffers[i] =
            attach(GL_COLOR_ATTACHMENT0 + GLenum(i), colors[i]) ? GL_COLOR_ATTACHMENT0 + GLenum(i) : GL_NONE;
    glNamedFramebufferDrawBuffers(wanted.name, maxTargets, buffers);
    if (buffers[0] == GL_NONE) {
        // Reading is set to the first colour attachment by default, which does not exist here.
        glNamedFramebufferReadBuffer(wanted.name, GL_NONE);
        if (colors[0]) {  // a target without storage still has a size
            glNamedFramebufferParameteri(wanted.name, GL_FRAMEBUFFER_DEFAULT_WIDTH,
                                         colors[0].image->GetWidth());
            glNamedFramebufferParameteri(wanted.name, GL_FRAMEBUFFER_DEFAULT_HEIGHT,
                                         colors[0].image->GetHeight());
        }
    }
    if (depth) {
        const SurfaceFormat format = depth.image->GetDescription().format;
        const bool stencil = format == SurfaceFormat::d24s8 || format == SurfaceFormat::d24x8;
        attach(stencil ? GL_DEPTH_STENCIL_ATTACHMENT : GL_DEPTH_ATTACHMENT, depth);
    }
    frames.push_back(wanted);
    return wanted.name;
}

// Must run before drawing, since the setters bind nothing themselves.
void GraphicsDevice::Implementation::BindTargets() {
    if (!targetsChanged) return;
    drawFrame = GetFrame(targets, depthStencil);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, drawFrame);
    targetsChanged = false;
    ApplyDepthBias();  // it depends on the depth's format
}

bool GraphicsDevice::SetRenderTarget(int index, const Surface& surface) {
    if (!IsCreated() || index < 0 || index >= maxTargets) return false;
    // The first target is never left empty by choice: clearing it brings the back buffer back. The
    // other targets can be emptied.
    const Surface wanted = !surface && index == 0 ? Surface{self->backBuffer} : surface;
    // A surface outside its image is refused before anything changes.
    if (wanted && !Get(wanted.image).Contains(wanted)) return false;
    self->targets[size_t(index)] = wanted;
    self->targetsChanged = true;
    if (index == 0 && wanted) {  // the whole of a new target can be drawn into
        const Rect whole{0, 0, wanted.image->GetWidth(wanted.level), wanted.image->GetHeight(wanted.level)};
        SetViewport(whole);
        SetScissorRect(whole);
    }
    return true;
}

bool GraphicsDevice::SetDepthStencil(const Surface& surface) {
    if (!IsCreated()) return false;
    self->depthStencil = surface;
    self->targetsChanged = true;
    return true;
}
const Surface& GraphicsDevice::GetDepthStencil() const {
    // The method returns a reference, so without a device it needs an empty surface that outlives
    // the call.
    static const Surface none;
    return self ? self->depthStencil : none;
}

}  // namespace platform
