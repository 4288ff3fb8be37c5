#include "screens/replay/replaydisplay.h"

#include "camera/replay/replayman.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/framelock.h"
#include "game/game.h"
#include "hud/onscreen.h"
#include "hud/scene/vehiclelabels.h"
#include "input/hwinput.h"
#include "input/scancodes.h"
#include "multiplayer/netcomm.h"
#include "scene/scene.h"
#include "screens/menustate.h"
#include "screens/replay/replayfiles.h"
#include "ui/drawing/drawing.h"
#include "ui/optionsscreens.h"
#include "world/vidman.h"

namespace {

// Draws the view into a part of the screen, with as much to see from left to right as on the whole screen.
// All that is drawn for the view keeps to that part.
void RenderInto(View& view, const FlatRect& pixels, bool withLabels) {
    constexpr float widestFov = 2.8f;  // rad
    const ViewRect whole = view.GetViewport();
    const float hFov = view.hFov, vFov = view.vFov;
    const float fittedFov = std::min(vFov * view.aspect * pixels.height / pixels.width, widestFov);
    view.SetViewport(pixels.x, pixels.y, pixels.width, pixels.height);
    view.SetFOV(hFov, fittedFov);

    view.scene->Render(false);
    if (withLabels) DrawVehicleLabels();

    view.SetViewport(float(whole.left), float(whole.top), float(whole.width), float(whole.height));
    view.SetFOV(hFov, vFov);
    view.Activate(View::activateProjection | View::activateViewport | View::activateTarget);
}

}  // namespace

MenuRect Options_ReplayDisplay::GetViewRect() const {
    if (menuState.ReplayMinimized) return {0, 0, designSize.width, designSize.height};
    return {std::max(left, 0), std::max(top, 0), std::min(right, designSize.width),
            std::min(bottom, designSize.height)};
}

void Options_ReplayDisplay::Draw() {
    const VehicleSlot* viewed = dynMan->GetViewedSlot();
    if (!game->IsRunning() || !viewed || !GetMenuTarget()) return;
    if (replayMan->replayLoaded && !replayMan->viewActive) return;  // the cars are not in their places yet
    if (!ReadBetweenSteps([&] { return viewed->IsInUse(); })) return;
    View* view = vidMan->trackScene ? vidMan->trackScene->FindView("MAINVIEW") : nullptr;
    const FlatRect pixels = ToPixels(GetViewRect());
    if (!view || pixels.width < 1 || pixels.height < 1) return;
    // The overlays are laid out for the whole screen: around a smaller view they would lie on the menus. Only
    // the labels adapt to the view's size.
    const bool overlays = Width() + 1 >= designSize.width && Height() + 1 >= designSize.height;
    RenderInto(*view, pixels, !overlays);
    if (overlays) onScreen->DrawFrame();
}

void Options_ReplayDisplay::OnPageEnter() {
    menuState.ReplayMinimized = false;
    sessionTime = 0;
    hwInput->ApplyAxisZones();
    hwInput->SetDefaultControlModes();
    hwInput->SetDefaultKeyModes();
}

void Options_ReplayDisplay::UpdatePicture() {
    LeaveFailedReplay(*screens);
    vidMan->SaveScreenshot();
    const bool fullScreen = TextEqualNoCase(caption1, "MAX");
    // When the clock has gone back, the host has begun another session, and the player's car waits for him.
    // So the full screen ends: the player would take its picture for the view from his car.
    const double now = game->GetSimTime();
    const bool newSession = IsNetworkGame() && now + 1 < std::exchange(sessionTime, now);
    if (fullScreen && newSession) return void(screens->GoBack());
    if (IsKeyTriggeredInFrame(ScanCode::enter) && screens->AreKeysForShownPage()) {
        if (TextEqualNoCase(caption1, "MIN")) GoToPage("REPLAY_FULLSCREEN");
        if (fullScreen) screens->GoBack();
    } else if (fullScreen && IsKeyTriggeredInFrame(ScanCode::del)) {
        ShowCursor(cursorHidden);
    }
}

void Options_ReplayDisplay::ShowCursor(bool on) {
    if (cursorHidden != on) return;
    cursorHidden = !on;
    on ? ShowMouseCursor() : HideMouseCursor();
}
