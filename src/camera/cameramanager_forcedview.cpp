// The views that a server allows its drivers: any other one gives way to a view that is allowed.
#include <algorithm>

#include "camera/cameramanager.h"
#include "camera/tracksidecameramanager.h"
#include "foundation/text.h"
#include "game/settings/mpfile.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "multiplayer/netcomm.h"
#include "scene/instance.h"
#include "scene/view.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

std::string DescribeForcedView(int32_t forced) {
    std::string text = TranslateText("Forced Driving View:") + " ";
    if (forced == ForcedView::trackside) return text + TranslateText("Tracking Cameras");
    if (forced <= ForcedView::drivingCameras) text += TranslateText("TV Cockpit") + ", ";
    if (forced <= ForcedView::noseOrCockpit) text += TranslateText("Nose") + ", ";
    return text + TranslateText("Cockpit");
}

}  // namespace

int32_t GetForcedView() {
    return IsNetworkGame() && IsDrivingOwnView() ? mpFile->received.forcedDrivingView : ForcedView::none;
}

int32_t ForcedView::Allow(int32_t view, int32_t forced) {
    const bool noseOrCockpit = view == StartingView::nose || view == StartingView::cockpit;
    switch (forced) {
        case ForcedView::drivingCameras:
            return noseOrCockpit || view == StartingView::tvCockpit ? view : StartingView::cockpit;
        case ForcedView::noseOrCockpit:
            return noseOrCockpit ? view : StartingView::cockpit;
        case ForcedView::cockpit:
            return StartingView::cockpit;
        case ForcedView::trackside:
            return StartingView::trackside;
        default:
            return view;
    }
}

void CameraManager::CheckForcedDrivingView() {
    const int32_t forced = GetForcedView(), shown = GetShownStartingView();
    if (ForcedView::Allow(shown, forced) == shown ||
        (forced == ForcedView::trackside && trackside->IsEmpty()))
        return;
    // The camera key steps from the cockpit to the TV cockpit. Where that is forbidden the step goes on to
    // the nose: back in the cockpit, the key could never reach it.
    const bool passesTvCockpit = forced == ForcedView::noseOrCockpit && shown == StartingView::tvCockpit &&
                                 playerFile->startingView == StartingView::cockpit;
    SelectStartingView(passesTvCockpit ? int32_t(StartingView::nose) : playerFile->startingView);
    AddMessageCenterMessage(DescribeForcedView(forced), messageLevel);
}

void LimitFreeMove(Vec3& offset) {
    constexpr float forcedReach = 0.025f;  // m by which a player may move the eye in a forced view
    if (GetForcedView() != ForcedView::none)
        for (int axis = 0; axis < 3; ++axis)
            offset[axis] = std::clamp(offset[axis], -forcedReach, forcedReach);
}
