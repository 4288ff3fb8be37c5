/*
 * Steers a replay from the tool bar's buttons and the position slider. Playback commands and
 * slider moves both pass through PostReplayEvent, which requests the replay view if it is not
 * active and posts a system event. The buttons for minimizing, vehicle and camera act directly
 * instead. Each button also counts the time since its page was entered, from which the fade of its
 * picture is worked out.
 */
#include "screens/replay/replaycontrols.h"

#include "camera/cameramanager.h"
#include "camera/replay/replayman.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/events/programevents.h"
#include "game/game.h"
#include "screens/menustate.h"
#include "ui/drawing/drawing.h"

namespace {

// More commands, numbered after the playback modes. They have no effect, since the replay keeps no
// bookmarks.
enum : int8_t { removeAllBookmarks = 13, nextBookmark, previousBookmark, saveBookmarks };

// Gives the command that each button's event carries. OnClick treats the minimize, vehicle and
// camera buttons by themselves, so they have no entry.
constexpr std::pair<WidgetType, int8_t> commands[] = {
    {APP_Button_ReplayToBeginning, PlaybackMode::begin},
    {APP_Button_ReplayRewind, PlaybackMode::reverseScan},
    {APP_Button_ReplayBackward, PlaybackMode::playBackwards},
    {APP_Button_ReplayStop, PlaybackMode::stop},
    {APP_Button_ReplayPlay, PlaybackMode::play},
    {APP_Button_ReplayFastForward, PlaybackMode::forwardScan},
    {APP_Button_ReplayToEnd, PlaybackMode::end},
    {APP_Button_ReplayDropBookmark, PlaybackMode::dropBookmark},
    {APP_Button_ReplayRemoveBookmark, PlaybackMode::removeBookmark},
    {APP_Button_ReplayRemoveAllBookmarks, removeAllBookmarks},
    {APP_Button_ReplaySaveBookmarks, saveBookmarks},
    {APP_Button_ReplayGotoNextBookmark, nextBookmark},
    {APP_Button_ReplayGotoPrevBookmark, previousBookmark}};

// The view is requested before the event is posted: a simulation step begins the view first, and looks at the
// events then.
template <EventPayload Payload>
void PostReplayEvent(int type, const Payload& payload) {
    if (!game->IsRunning()) return;
    if (!replayMan->viewActive) replayMan->viewRequested = true;
    GameEvent event;
    FillEvent(event, Delivery::unrecorded, EventCategory::system, float(game->GetSimTime()), type, payload);
    PostEventCopy(event);
}

}  // namespace

void Options_ButtonReplayToolbar::OnPageEnter() {
    Options_ClickButton::OnPageEnter();
    shownTime = 0;
}

int Options_ButtonReplayToolbar::OnClick() {
    if (type == APP_Button_ReplayMinimize) {
        menuState.ReplayMinimized = !menuState.ReplayMinimized;
        return handled;
    }
    // Minimizing changes only the menu state and is done above. Everything from here on needs a
    // running session.
    if (!game->IsRunning()) return refused;
    if (type == APP_Button_ReplayChangeVehicle) cameraManager->ViewNextSlot();
    if (type == APP_Button_ReplayChangeCamera) cameraManager->SelectNextTracksideGroup();
    for (const auto& [button, command] : commands)
        if (button == type) PostReplayEvent(SystemEvent::ReplayControl, ReplayControl{command});
    // This is also the result after a command was posted, so a caller cannot read it as a failure.
    return refused;
}

std::array<uint32_t, 4> Options_ButtonReplayToolbar::GetColours() const {
    constexpr float fadeTime = 0.88f;  // s
    constexpr float topAlpha = 170, bottomAlpha = 68;
    const float share = std::clamp(shownTime / fadeTime, 0.0f, 1.0f);
    // The alpha goes into the top byte, above plain white. Squaring the share makes the fade start
    // slowly: after 0.44 s the share is 0.5, its square 0.25, and the top alpha 42 of 170.
    const auto white = [&](float alpha) { return uint32_t(share * share * alpha) << 24 | 0xFFFFFF; };
    return {white(topAlpha), white(bottomAlpha), white(bottomAlpha), white(topAlpha)};
}

void Options_ButtonReplayToolbar::DrawFrame() {
    // The animation advances before the test for visibility, so it runs on while the button is
    // hidden.
    AdvanceStateAnimation();
    if (!visible) return;
    const OptionsFrame* frame = GetStateFrame(state);
    if (frame) frame = frame->GetAnimationFrame(frameIndex);
    if (frame && frame->surface)
        frame->surface->DrawShaded(ToPixels(MenuRect::At(left, top, frame->Width(), frame->Height())),
                                   GetColours());
    Draw();
}

void Options_ReplaySlider::UpdateSlider() {
    // During a drag the position is only sent, not read back, so the replay cannot pull the slider
    // away from the pointer. With no view and no loaded replay it rests at 1, the end of the
    // recording.
    if (dragging)
        PostReplayEvent(SystemEvent::ReplayPosition, ReplayPosition{position});
    else
        position = replayMan->viewActive || replayMan->replayLoaded ? replayMan->GetPositionFraction() : 1;
}
