#include "camera/rearviewmirror.h"

#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "render/shaders/shader.h"
#include "scene/scene.h"
#include "vehicle/vehicle.h"
#include "world/postfx/hdrstate.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

namespace {

RearviewMirror* GetMirror() { return cameraManager->attached ? &cameraManager->attached->mirror : nullptr; }

}  // namespace

RearviewMirror::~RearviewMirror() {
    for (Polygon* polygon : {frame, image})
        if (polygon) DestroyPolygon(polygon);
    if (rearView) rearView->SetEnabled(false), rearView->renderTarget = nullptr;
    if (texture) ReleaseTexture(texture);
}

bool RearviewMirror::SetupMirror(View* mainView) {
    texture = FindTexture("MIRROR.BMP");
    if (!texture) return false;
    ++texture->references;  // keeps the texture when its vehicle leaves
    if (texture->flags & Texture::renderTarget) {
        renderDevice->ReleaseTextureVideo(*texture, true);
        texture->flags &= ~uint32_t(Texture::noZBuffer);
        if (renderDevice->LoadTextureToVideo(texture) && mainView)
            rearView = mainView->scene->FindView("REARVIEW");
    }
    FillPlain();
    if (!rearView) return true;

    rearView->SetRenderTarget(texture);
    rearView->SetMirrored(true);
    ConfigureRearView();
    image = CreatePolygon(Polygon::screen, texture, 0, Polygon::clampedTexture);
    frame = CreatePolygon(Polygon::screen, nullptr);
    if (image && frame) BuildMirrorPolygons();
    UpdateMirrorView(playerFile->rearview != off, mainView);
    return true;
}

void RearviewMirror::ConfigureRearView() {
    const PlayerFile& profile = *playerFile;
    rearView->SetFlag(View::clearAll, true);
    rearView->SetFOV(profile.rearviewWidth * radiansPerDegreeF, profile.rearviewHeight * radiansPerDegreeF);
    // The own vehicle is hidden before the view gathers its meshes: later it would be too late.
    rearView->AddPreViewCallback(
        [](View&, void*) {
            if (RearviewMirror* mirror = GetMirror()) mirror->HideOwnVehicleForMirror();
        },
        nullptr);
    rearView->AddPostDrawCallback(
        [](View&, void*) {
            if (const RearviewMirror* mirror = GetMirror()) mirror->RestoreOwnVehicleAfterMirror();
        },
        nullptr);
    rearView->lodFactor = 0.5f;
    rearView->SetFlag(View::particles, profile.rearviewParticles);
    rearView->SetFlag(View::shadowMaps, false);
    rearView->SetClipPlanes(profile.rearviewFrontClip > 0 ? profile.rearviewFrontClip : rearView->nearClip,
                            profile.rearviewBackClip > 0 ? profile.rearviewBackClip : rearView->farClip);
}

// Makes the mirrors grey while they are off, so that they do not freeze on their last picture.
void RearviewMirror::FillPlain() const {
    constexpr uint32_t grey = 0xFF686B75;
    texture->FillRect({}, grey);
}

// A reset of the device empties the mirror's texture. A mirror that is off is not drawn again, so it is
// filled here.
void RearviewMirror::RestoreAfterReset() const {
    const bool on = rearView && rearView->flags & View::enabled;
    if (texture && !on) FillPlain();
}

void RearviewMirror::UpdateMirrorView(bool on, View* parent) {
    if (!rearView) return;
    rearView->SetEnabled(on);
    if (parent) {
        parent->AddChild(rearView);
        parent->SetChildOrder(*rearView, true);
        rearView->SetRenderTarget(texture);
    }
    if (!on) FillPlain();
}

void RearviewMirror::Place(const VehicleGraphics& vehicle) const {
    if (!rearView) return;
    const VehicleGraphics::RearviewEye eye = vehicle.GetRearviewEye();
    rearView->SetPositionAndOrientation(-eye.position, -eye.angles);
    rearView->SetFlag(View::fixedFov, playerFile->rearviewIndependent);
    rearView->SetFOV(eye.horizontalFov, eye.verticalFov);
}
