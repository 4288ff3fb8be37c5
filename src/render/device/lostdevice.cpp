// A lost device: noticing and resetting it, letting go of what lies in its video memory, and making all that
// again.
#include "foundation/tracelog.h"
#include "render/device/devicequery.h"
#include "render/font.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "render/textures/textureresources.h"
#include "scene/scene.h"

// Needs a device in drawing. Gives -1 when the reset or the setup after it fails, and -2 when the
// device works again; no path gives 0.
int RenderDevice::ResetLostDevice() {
    // Has to come before the reset: Direct3D refuses it while resources in default video memory
    // still exist.
    ReleaseVideoResources({});
    // A reset returns the device's states to their defaults, so remembered values would no longer
    // match it.
    ForgetStates();
    if (!drawing->Reset(drawing->GetPresentParameters())) {
        SetEngineError(-2, "Device lost ;o - error 0x%X", unsigned(drawing->GetState()));
        return -1;
    }
    // The flags change only after this succeeds, so a failure here leaves lost as it was.
    if (SetupHWDevice(true) != 0 || CreateScreenTargets(0, 0) != 0) return -1;
    lost = false;
    wasReset = true;
    // A failure here is traced and no more; the caller still gets -2.
    if (RestoreVideoResources() != 0) TRACE(1, "%s", GetEngineError().text.c_str());
    return -2;
}

// The answer sticks: a state that is not ready sets lost, but a ready one does not clear it.
// ResetLostDevice does that.
bool RenderDevice::IsDeviceLost() {
    if (drawing && drawing->GetState() != platform::DeviceState::ready) lost = true;
    return lost;
}

// Stays true after a reset, however often it is asked, until the device is next found not ready.
bool RenderDevice::WasDeviceReset() {
    if (drawing && drawing->GetState() != platform::DeviceState::ready) wasReset = false;
    return wasReset;
}

// The argument chooses among the back buffers, core resources, render targets and particle
// buffers. Other textures, polygons, fonts, queries, instances and pools are let go whatever it
// says.
void RenderDevice::ReleaseVideoResources(const VideoResources& which) {
    if (!drawing) return;
    if (which.backBuffer) {
        for (Texture* target : {GetActiveColorTarget(), hdBackBuffer})
            if (target) {
                // Either of these two may be absent, while backBuffer and zBuffer below must exist
                // when the back buffer is released.
                ReleaseZBuffer(*target);
                SetImage(*target, Texture::videoSurface, nullptr);
            }
        ReleaseZBuffer(*backBuffer);
        SetImage(*backBuffer, Texture::videoSurface, nullptr);
        SetImage(*zBuffer, Texture::videoSurface, nullptr);
        // Its surface may just have gone, so no target may count as current any longer.
        currentTarget = nullptr;
    }
    if (which.core) ReleaseCoreResources();
    for (const auto& frames : GetTextures())
        for (int i = 0; i < frames[0].frameCount; ++i)
            ReleaseTextureVideo(frames[size_t(i)], which.renderTargets);
    ReleasePolygonBuffers();
    ReleaseFontObjects();
    for (const auto& query : queries) query->Release();
    for (const auto& scene : GetSceneList()) {
        if (which.particleSystems)
            for (const auto* list : {&scene->particles, &scene->blendedParticles})
                for (const auto& system : *list) system->ReleaseBuffers();
        if (which.renderTargets)
            for (const auto* list : {&scene->projectors, &scene->projectors2})
                for (const auto& projector : *list) projector->ReleaseTargetVideo();
        for (Instance* instance : scene->ListInstances()) instance->ReleaseBuffers();
    }
    // Comes after the instances have let go of their buffers, as meshes can hold ranges of the
    // pools.
    ReleasePoolBuffers();
    // UpdateMemoryMonitor reads this count as a sign of scarce memory, and the count starts afresh
    // now that memory has been emptied.
    statistics.fullEvictions = 0;
}

// Makes render targets at once, but not ordinary textures: those have lost inStep, so
// LoadTextureToVideo brings them back when they are next needed.
int RenderDevice::RestoreVideoResources() {
    if (!drawing) return 0;
    for (const auto& frames : GetTextures())
        for (int i = 0; i < frames[0].frameCount; ++i) {
            Texture& texture = frames[size_t(i)];
            // A target that kept its image is passed over, so this also works after a partial
            // release.
            if (!texture.Has(Texture::renderTarget) || GetImage(texture, Texture::videoTexture)) continue;
            // The HD back buffer and "RenderTarget01" are drawn into with the screen's depth.
            const bool sharesDepth = !texture.Has(Texture::noZBuffer) &&
                                     (&texture == hdBackBuffer || &texture == screenTargets[1]);
            // The flag is lent for one call, so that no depth buffer is made for this texture. It
            // is taken back before the result is looked at, so a failure does not leave it set.
            if (sharesDepth) texture.flags |= Texture::noZBuffer;
            const int result = CreateTextureResources(texture, texture.levels, uint32_t(texture.msaaMode));
            if (sharesDepth) texture.flags &= ~uint32_t(Texture::noZBuffer);
            // One failed target ends the whole restoring; polygons, core resources, pools and
            // scenes are then not reached.
            if (result != 0) {
                SetEngineError(-1, "Error restoring render target for texture %s", texture.name.c_str());
                return -1;
            }
            // New video memory has no defined content, so the target is cleared before anything
            // reads it.
            FillRect(texture, 0, 0, texture.width, texture.height, 0);
        }
    StartExposure();
    for (const auto& polygon : GetPolygons()) {
        polygon->ResolveTextures();
        polygon->ResolveTargets();
    }
    if (CreateCoreResources() != 0) TRACE(1, "%s", GetEngineError().text.c_str());
    RecreatePoolBuffers();
    for (const auto& scene : GetSceneList()) {
        if (Light* sun = scene->GetSun()) sun->flags |= Light::changeBits;
        scene->PrepareResources(true, true);
    }
    // The index stays put after a failure, because destroying the query moves the next one into
    // its place.
    for (size_t i = 0; i < queries.size();)
        if (queries[i]->CreateObject(*drawing) == 0)
            ++i;
        else
            DestroyQuery(queries[i].get());
    // The level itself does not change; this applies it again, since a reset also returns the
    // samplers to their defaults.
    SetTextureFilter(textureFilterLevel);
    return 0;
}
