#include "camera/rearviewmirror.h"

#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "game/dynman.h"
#include "game/physicsthread.h"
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

// In fractions of the UI area.
struct Panel {
    float centreX, centreY, width, height;
    float tilt;  // rad
    float fromU, toU;
};
constexpr Panel panels[] = {{0.5f, 0.06f, 0.3f, 0.1f, 0, 0.35f, 0.65f},
                            {0.12f, 0.08f, 0.2f, 0.1f, -0.08f, 0, 0.25f},
                            {0.88f, 0.08f, 0.2f, 0.1f, 0.08f, 0.75f, 1}};
constexpr int panelVertices = 6, allVertices = panelVertices * int(std::size(panels));

void FillPanels(Polygon& polygon, float margin, uint32_t color) {
    constexpr float corners[panelVertices][2] = {{0, 0}, {0, 1}, {1, 1}, {0, 0}, {1, 1}, {1, 0}};
    const float areaWidth = float(vidMan->uiWidth), areaHeight = float(vidMan->uiHeight);
    polygon.AllocateVertices(Polygon::screen, allVertices);
    polygon.flags |= Polygon::triangleList;
    int vertex = 0;
    for (const Panel& panel : panels)
        for (const auto& [across, down] : corners) {
            const float x = (across - 0.5f) * (panel.width * areaWidth + 2 * margin);
            const float y = (down - 0.5f) * (panel.height * areaHeight + 2 * margin);
            const float cos = std::cos(panel.tilt), sin = std::sin(panel.tilt);
            polygon.SetScreenVertex(vertex++,
                                    float(vidMan->uiLeft) + panel.centreX * areaWidth + x * cos - y * sin,
                                    float(vidMan->uiTop) + panel.centreY * areaHeight + x * sin + y * cos, 0,
                                    std::lerp(panel.fromU, panel.toU, across), down, color);
        }
}

// The virtual mirror is drawn after the picture's exposure, and needs its own.
void SetMirrorLumConstants(Polygon&) {
    const HdrState* hdr = GetHdrState();
    if (!hdr) return;
    const float constants[] = {hdr->blackPoint, 1 / (hdr->whitePoint * hdr->whitePoint), hdr->blackPoint,
                               1 / hdr->postGamma};
    SetPixelShaderConstants(0, constants, 1);
}

// None while the player's vehicle is being edited: then it shows in the mirror.
Instance* GetBodyToHide() {
    const StepLock lock;
    if (IsPlayerVehicleActive() && dynMan->GetPlayerSlot()->vehicle->model->GetEditorMode() > 0)
        return nullptr;
    const VehicleGraphics* vehicle = GetViewedGraphics();
    return vehicle ? vehicle->body.instance : nullptr;
}

RearviewMirror* GetMirror() { return cameraManager->attached ? &cameraManager->attached->mirror : nullptr; }

bool IsVirtualMirrorShown() {
    return cameraManager->IsAttachedCurrent() && cameraManager->attached->ShowsVirtualMirror();
}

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
    ++texture->references;  // its vehicle may leave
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
    // Before the view gathers its meshes: later, hiding would change nothing.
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

// So that the vehicle's mirrors do not freeze on their last picture.
void RearviewMirror::FillPlain() const {
    constexpr uint32_t grey = 0xFF686B75;
    texture->FillRect({}, grey);
}

// The device empties what is drawn into, and a mirror that is off is not drawn again.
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

// --- around the drawing of the rear view ----------------------------------------------------------

void RearviewMirror::HideOwnVehicleForMirror() {
    if (playerFile->rearviewCull) SetVisGroups(VisGroup::notInMirror, false);
    rearView->scene->EnableShadows(false);
    rearView->SetShadowMapsEnabled(false);
    if (Instance* body = GetBodyToHide()) {
        bodyWasVisible = body->IsVisible(), bodyWasRendered = body->IsRendered();
        body->Hide();
    }
}

void RearviewMirror::RestoreOwnVehicleAfterMirror() const {
    SetVisGroups(VisGroup::notInMirror, true);
    if (playerFile->shadows > 0) {
        rearView->scene->EnableShadows(true);
        rearView->SetShadowMapsEnabled(true);
    }
    // It stays hidden from a driver who looks behind: he would see nothing but the engine's cover.
    const AttachedKind kind = cameraManager->GetAttachedKind();
    const bool seenFromInside = kind != AttachedKind::none && kind != AttachedKind::swingman;
    if (seenFromInside && cameraManager->attached->IsLookingBehind()) return;
    if (Instance* body = GetBodyToHide()) body->SetVisibility(bodyWasVisible, bodyWasRendered);
}

// --- the virtual mirror ---------------------------------------------------------------------------

void RearviewMirror::BuildMirrorPolygons() {
    constexpr uint32_t black = 0xFF000000, white = 0xFFFFFFFF;
    constexpr float border = 2;  // pixels
    FillPanels(*frame, border, black);
    FillPanels(*image, 0, white);
    SetMirrorMode();
    if (const HdrState* hdr = GetHdrState()) {
        image->SetLayerShader(renderDevice->FindShader("L2DrawLumMap", true), 0);
        image->SetLayerFrameTexture(hdr->luminance, 1, 0);
        PolygonLayer& layer = *image->GetLayer(0);
        layer.flags &= ~uint32_t(PolygonLayer::coverTarget);
        layer.before = SetMirrorLumConstants;
    }
}

void RearviewMirror::SetMirrorMode() {
    if (!frame || !image) return;
    const int32_t mode = playerFile->rearview;
    const int first = mode == sides ? panelVertices : 0, end = mode == centre ? panelVertices : allVertices;
    for (Polygon* polygon : {frame, image}) {
        polygon->SetStartVertex(first);
        polygon->SetVertexCount(end - first);
    }
}

void RearviewMirror::DrawPanels() const {
    if (!frame || !image) return;
    for (Polygon* polygon : {frame, image})
        (void)polygon->Draw(renderDevice->GetActiveColorTarget(), nullptr);
}

void DrawVirtualMirror() {
    if (IsVirtualMirrorShown()) GetMirror()->DrawPanels();
}

float GetLeftMirrorEnd() {
    const Panel& left = panels[1];
    if (!IsVirtualMirrorShown() || playerFile->rearview == RearviewMirror::centre)
        return float(vidMan->uiLeft);
    return float(vidMan->uiLeft) + (left.centreX + left.width / 2) * float(vidMan->uiWidth);
}
