#include "camera/sideviews.h"

#include "scene/scene.h"
#include "ui/options.h"

namespace {

constexpr float third = 1.0f / 3;

void CoverScreen(View& view, size_t screen, const ViewAdjustment& by = {}) {
    view.SetViewport(float(screen) * third + by.xOffset, by.yOffset, by.widthMult * third, by.heightMult,
                     View::fractionOfBackBuffer);
}

// Turns a view about the upright of its own picture. Turned about the world's upright, neighbouring pictures
// would not meet where a camera looks down.
Vec3 TurnSideways(const Vec3& viewAngles, float angle) {
    EngineTransform turn, own;  // made from negated angles, since a view's matrix undoes its angles
    turn.SetAngles(Vec3(0, -angle, 0));
    own.SetAngles(-viewAngles);
    Matrix44 product;
    product.SetProduct(turn.matrix, own.matrix);
    return -GetMatrixAngles(product);
}

}  // namespace

void SideViews::SetupSideViews(View& mainView) {
    CoverScreen(mainView, centre);
    for (const Screen screen : {left, right}) {
        const char* name = screen == left ? "LEFTVIEW" : "RIGHTVIEW";
        View*& view = views[screen] = mainView.scene->FindView(name, &mainView);
        if (!view) {
            view = mainView.scene->CreateView(name);
            view->SetClearColor(0);
            // In monitor mode the side views are switched on when driving begins.
            view->SetEnabled(!options->monitorMode);
            view->SetClipPlanes(mainView.nearClip, mainView.farClip);
            view->shadowGroups = mainView.shadowGroups;
            CoverScreen(*view, screen);
            mainView.AddChild(view);
            mainView.SetChildOrder(*view, true);
        }
        adjustments[screen].xCenter = float(view->centerX);
        adjustments[screen].yCenter = float(view->centerY);
    }
}

bool SideViews::PlaceSideViews(View& mainView) const {
    if (!views[left]) return false;
    CoverScreen(mainView, centre);
    for (const Screen screen : {left, right}) {
        View& view = *views[screen];
        const ViewAdjustment by = adjustments[screen].useAdjust ? adjustments[screen] : ViewAdjustment();
        CoverScreen(view, screen, by);
        if (by.useAdjust) view.SetCenterX(int(by.xCenter)), view.SetCenterY(int(by.yCenter));
        const float horizontal = mainView.hFov * by.hFovMult;
        view.SetFlag(View::fixedFov, by.useAdjust);
        view.SetFOV(horizontal, mainView.vFov * by.vFovMult, View::force);
        view.SetPositionAndOrientation(
            mainView.GetPosition(),
            TurnSideways(mainView.GetOrientation(), screen == left ? horizontal : -horizontal));
        view.lodFactor = mainView.lodFactor;
        view.SetClipPlanes(mainView.nearClip, mainView.farClip);
    }
    return true;
}
