// Choosing a view by its type, and the groups of trackside cameras.
#include <algorithm>

#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "camera/tracksidecameramanager.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/settings/mpfile.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/rules/rules.h"
#include "scene/instance.h"
#include "scene/view.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

constexpr int32_t groups[] = {ViewType::trackside1, ViewType::trackside2, ViewType::trackside3,
                              ViewType::trackside4};

// The next group after `group` that has cameras, or `none` when there is no such group.
int32_t FindGroupAfter(const TracksideCameraManager& trackside, int32_t group, int32_t none) {
    for (const int32_t next : groups)
        if (next > group && trackside.HasGroup(next)) return next;
    return none;
}
int32_t FindFirstGroup(const TracksideCameraManager& trackside) {
    return FindGroupAfter(trackside, 0, ViewType::trackside1);
}

}  // namespace

int32_t CameraManager::GetViewType() const {
    if (!IsAttachedCurrent()) return viewType;
    const AttachedKind kind = attached->GetKind();
    const bool ownType = kind >= AttachedKind::nose && kind <= AttachedKind::onboard;
    return ownType ? ViewType::nose + int32_t(kind) : ViewType::swingman;
}

int32_t CameraManager::GetVehicleViewMode() const {
    const int32_t type = GetViewType();
    return int32_t(type == ViewType::nose        ? VehicleViewMode::nothing
                   : type == ViewType::cockpit   ? VehicleViewMode::cockpit
                   : type == ViewType::tvCockpit ? VehicleViewMode::tvCockpit
                                                 : VehicleViewMode::exterior);
}

bool CameraManager::SelectView(int32_t type, bool cycling) {
    if (!current) return false;
    if (type == ViewType::firstTrackside)
        type = GetRuleInt("Trackside1First", 0) ? ViewType::trackside1 : ViewType::tracksideCycle;
    if (type == ViewType::tracksideCycle || std::ranges::count(groups, type))
        return SelectTracksideView(type);
    if (type < ViewType::nose || type > ViewType::rightOfPits) return false;

    SetVisGroups(VisGroup::tracksideOnly, false);
    const bool steps = cycling && IsAttachedCurrent();
    current = attached.get();
    viewType = type;
    attached->SelectAttachedKind(AttachedKind(type - ViewType::nose), steps, !cycling);
    cameraChanged = true;
    return true;
}

bool CameraManager::SelectTracksideView(int32_t type) {
    if (trackside->IsEmpty()) return false;
    // A group without cameras would leave the picture as it is, and the vehicle would drive out of it.
    if (type != ViewType::tracksideCycle && !trackside->HasGroup(type)) type = FindFirstGroup(*trackside);
    const int32_t group = type == ViewType::tracksideCycle ? FindFirstGroup(*trackside) : type;
    const bool changes = !IsTracksideCurrent() || trackside->groupMask != group;
    trackside->groupMask = group;
    if (changes) trackside->ResetCamera();
    ShowTrackside(type);
    cameraChanged |= changes;
    return changes;
}

void CameraManager::ShowTrackside(int32_t type) {
    current = trackside.get();
    viewType = type;
    if (VehicleGraphics* vehicle = GetViewedGraphics())
        vehicle->SetVehicleViewMode(VehicleViewMode::exterior);
    attached->mirror.UpdateMirrorView(false, nullptr);  // trackside cameras have no mirror
    SetVisGroups(VisGroup::tracksideOnly, true);
}

bool CameraManager::SelectNextTracksideGroup() {
    if (!current) return false;
    SetFreeLook(false);
    const bool severalGroups = trackside->HasGroup(~ViewType::trackside1 & 0xF);
    bool changed = false;
    if (!IsTracksideCurrent()) {
        changed = SelectView(ViewType::firstTrackside, true);
    } else if (severalGroups) {
        changed = SelectView(viewType == ViewType::tracksideCycle
                                 ? ViewType::trackside1
                                 : FindGroupAfter(*trackside, viewType, ViewType::tracksideCycle),
                             true);
    }
    if (severalGroups) {
        const std::string title = CopyStringN(TranslateText("Trackside Camera Group"), 70);
        const auto group = std::ranges::find(groups, viewType);
        const std::string name =
            group == std::end(groups) ? TranslateText("CYCLE") : std::to_string(group - groups + 1);
        RemoveMessageCenterMessage(title, true);  // removes the message about the previous group
        AddMessageCenterMessage(title + " " + name, messageLevel);
    }
    return changed;
}

void CameraManager::AdvanceTracksideGroup() {
    if (IsTracksideCurrent() && viewType == ViewType::tracksideCycle)
        trackside->groupMask = FindGroupAfter(*trackside, trackside->groupMask, FindFirstGroup(*trackside));
}

void CameraManager::RestoreDrivingView() {
    FadeScreenIn(0.5f);
    scriptControl = false;
}
