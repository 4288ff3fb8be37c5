// The virtual mirror: the panels at the top of the picture.
#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "camera/rearviewmirror.h"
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

// Place and size of a mirror's panel, in fractions of the UI area.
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

// The virtual mirror is drawn after the exposure of the picture, and so needs an exposure of its own.
void SetMirrorLumConstants(Polygon&) {
    const HdrState* hdr = GetHdrState();
    if (!hdr) return;
    const float constants[] = {hdr->blackPoint, 1 / (hdr->whitePoint * hdr->whitePoint), hdr->blackPoint,
                               1 / hdr->postGamma};
    SetPixelShaderConstants(0, constants, 1);
}

bool IsVirtualMirrorShown() {
    return cameraManager->IsAttachedCurrent() && cameraManager->attached->ShowsVirtualMirror();
}

}  // namespace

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
    if (IsVirtualMirrorShown()) cameraManager->attached->mirror.DrawPanels();
}

float GetLeftMirrorEnd() {
    const Panel& left = panels[1];
    if (!IsVirtualMirrorShown() || playerFile->rearview == RearviewMirror::centre)
        return float(vidMan->uiLeft);
    return float(vidMan->uiLeft) + (left.centreX + left.width / 2) * float(vidMan->uiWidth);
}
