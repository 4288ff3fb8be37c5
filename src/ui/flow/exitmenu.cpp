#include "ui/flow/exitmenu.h"

#include "camera/replay/replayman.h"
#include "foundation/text.h"
#include "game/automode.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "hud/drawing/alignedtext.h"
#include "hud/layout/hudlayout.h"
#include "hud/onscreen.h"
#include "input/controls.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/vehiclescoring.h"
#include "render/devicetypes.h"
#include "sound/soundman.h"
#include "ui/location.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"
#include "world/vidman.h"

namespace {

constexpr std::string_view entryNames[] = {"Exit To Monitor", "Tow Unimplemented", "Restart Race",
                                           "Instant Replay", "Cancel"};
constexpr float rowPitch = 0.035f;  // from row to row, as a fraction of the UI area's height
constexpr float rowShare = 0.9f;    // a row's box, as a fraction of the panel's width and of the pitch

// Whether the car is too fast for leaving it: some servers let a player leave only once his car has stopped.
bool IsTooFastToLeave(float limit) {
    constexpr float falling = -20;  // m/s: a car that has fallen off the world may always be left
    if (!IsNetworkGame() || !mpFile->received.mustBeStopped || !IsPlayerVehicleActive()) return false;
    const VehicleSlot& player = *dynMan->GetPlayerSlot();
    if (player.GetControlMode() != localPhysics) return false;
    const Vec3 velocity = player.vehicle->GetWorldVelocity();
    return Dot(velocity, velocity) > limit * limit && velocity.y > falling;
}

FlatRect ToScreen(const FlatRect& fractions) {
    return FlatRect{float(vidMan->uiLeft), float(vidMan->uiTop), float(vidMan->uiWidth),
                    float(vidMan->uiHeight)}
        .Part(fractions);
}

void QueueOutline(const FlatRect& rect, uint32_t colour) {
    const float right = rect.x + rect.width, bottom = rect.y + rect.height;
    const Vec3 corners[] = {{rect.x, rect.y, 0}, {right, rect.y, 0}, {right, bottom, 0}, {rect.x, bottom, 0}};
    std::array<ScreenLine, 4> lines;
    for (size_t i = 0; i < lines.size(); ++i)
        lines[i] = {corners[i], corners[(i + 1) % lines.size()], colour, colour};
    QueueScreenQuad(lines);
}

// Whether the key was pressed in this frame. A held key does not count: the menu would open and close in
// turn.
bool IsExitKeyPressed() {
    return hwInput->keyboard.WasKeyPressedInFrame(ScanCode::escape) || IsFrameControlActive(CC_AlternateEsc);
}

}  // namespace

void ExitMenu::CreatePicture() {
    if (!vidMan->HasScreen()) return;
    const HudFiles files;
    texture = LoadHudTexture();
    if (texture) panel = CreateQuads(texture.get());
}

void ExitMenu::DestroyPicture() {
    panel.reset();
    texture.reset();
}

// --- input ----------------------------------------------------------------------------------------

void ExitMenu::Update() {
    constexpr float drivingOn = 4;  // m/s; the menu closes when the car is faster
    if (options->RealtimeExitRequest == RealtimeExit::driving) {
        if (IsExitKeyPressed()) OnExitKey();
    } else if (options->RealtimeExitRequest == RealtimeExit::menuOpen) {
        LightRow();
        const std::optional<Entry> clicked = ExitMenuClickedEntry(), byKey = TakeKeyEntry();
        if (IsTooFastToLeave(drivingOn))
            Close(cancel);
        else if (clicked || byKey)
            Close(clicked ? *clicked : *byKey);
    }
}

void ExitMenu::OnExitKey() {
    constexpr float stopped = 2.5f;  // m/s
    constexpr int noticeLevel = 3;
    if (replayMan->IsInstantReplay()) return;  // the key ends only the replay
    if (autoMode->IsActive())
        autoMode->End();
    else if (IsTooFastToLeave(stopped))
        AddMessageCenterMessage(TranslateText("Vehicle must be stopped before exiting in multiplayer"),
                                noticeLevel);
    else if (panel && IsWanted())
        Open();
    else
        options->RealtimeExitRequest = RealtimeExit::leaveNow;
}

bool ExitMenu::IsWanted() const {
    constexpr int32_t inRaces = 1, always = 2;
    // Driving ends soon anyway, and the menu would leave the session paused.
    if (options->leaveTimer) return false;
    if (playerFile->exitMenu != inRaces) return playerFile->exitMenu == always;
    return game->IsRaceSession() && !replayMan->replayLoaded && IsPlayerVehicleActive() &&
           dynMan->GetPlayerSlot()->scoring->finishStatus == runningVehicle;
}

void ExitMenu::Open() {
    options->RealtimeExitRequest = RealtimeExit::menuOpen;
    pausedBefore = game->IsPaused();
    if (!IsNetworkGame() && !pausedBefore) {
        game->RunOnMainThread([] { game->SetPaused(true); });
        PauseAllSounds();
    }
    BuildExitMenuEntries();
    ShowMouseCursor();
}

void ExitMenu::Close(Entry chosen) {
    if (!pausedBefore) game->RunOnMainThread([] { game->SetPaused(false); });
    if (chosen != cancel)
        StopAllSounds();
    else if (!game->IsPaused())
        ResumeAllSounds();
    if (vidMan->cursorRequests == 0) HideMouseCursor();
    options->RealtimeExitRequest = chosen == exitToMonitor ? RealtimeExit::leaveNow : RealtimeExit::driving;
    if (chosen == restartRace) options->requestedSession = game->GetSession();
    if (chosen == instantReplay) replayMan->viewRequested = true;
}

void ExitMenu::BuildExitMenuEntries() {
    const int32_t phase = game->GetSessionPhase();
    const bool begun = phase == SessionPhase::formationLap || phase >= SessionPhase::green;
    entries = {exitToMonitor};
    if (!IsNetworkGame() && game->IsRaceSession() && begun) entries.push_back(restartRace);
    if (!IsNetworkGame() && replayMan->state == ReplayMan::recording) entries.push_back(instantReplay);
    entries.push_back(cancel);
    scale = 0;
    buttonWasDown = false;
    // No row is lit at first: keys that choose have other uses in the car, and Enter alone must not end a
    // race.
    lit.reset();
    pointer = {hwInput->mouse.x, hwInput->mouse.y};
    hwInput->mouse.ForgetClicks();
}

// The entry on which the mouse button was released.
std::optional<ExitMenu::Entry> ExitMenu::ExitMenuClickedEntry() {
    const std::pair<int, int> place = hwInput->mouse.TakePlace();
    const bool down = hwInput->mouse.TakeButton(MouseState::Button::left);
    if (!std::exchange(buttonWasDown, down) || down) return std::nullopt;
    const std::optional<size_t> row = ExitMenuRowAt(place);
    return row ? std::optional(entries[*row]) : std::nullopt;
}

std::optional<size_t> ExitMenu::ExitMenuRowAt(std::pair<int, int> pixel) const {
    const auto x = float(pixel.first), y = float(pixel.second);
    for (size_t row = 0; row < entries.size(); ++row) {
        const FlatRect rect = GetRowRect(row);
        if (x >= rect.x && x <= rect.x + rect.width && y >= rect.y && y <= rect.y + rect.height) return row;
    }
    return std::nullopt;
}

void ExitMenu::LightRow() {
    const std::pair<int, int> now(hwInput->mouse.x, hwInput->mouse.y);
    if (std::exchange(pointer, now) != now) lit = ExitMenuRowAt(now);
    // In the car a held arrow key counts as triggered all the time, so only fresh presses are taken.
    const KeyboardDevice& keys = hwInput->keyboard;
    const int step = keys.WasKeyPressedInFrame(ScanCode::down) - keys.WasKeyPressedInFrame(ScanCode::up);
    if (step != 0) lit = size_t(std::clamp(lit ? int(*lit) + step : 0, 0, int(entries.size()) - 1));
}

std::optional<ExitMenu::Entry> ExitMenu::TakeKeyEntry() const {
    if (IsExitKeyPressed()) return cancel;
    return lit && hwInput->keyboard.WasKeyPressedInFrame(ScanCode::enter) ? std::optional(entries[*lit])
                                                                          : std::nullopt;
}

// --- looks ----------------------------------------------------------------------------------------

float ExitMenu::GetWidth() const { return scale * 0.25f * float(vidMan->uiWidth) / float(vidMan->uiHeight); }

float ExitMenu::GetRowCentre(size_t row) const {
    return 0.5f + (float(row + 1) - float(entries.size() + 1) / 2) * rowPitch * scale;
}

FlatRect ExitMenu::GetRowRect(size_t row) const {
    const float width = rowShare * GetWidth(), height = rowShare * rowPitch * scale;
    return ToScreen({0.5f - width / 2, GetRowCentre(row) - height / 2, width, height});
}

void ExitMenu::LayoutExitMenu() {
    const float width = GetWidth(), height = scale * rowPitch * float(entries.size() + 1);
    SetQuad(*panel, 0, ToScreen({0.5f - width / 2, 0.5f - height / 2, width, height}),
            ToTextureCoordinates(hudLayout.GetRect(HudParam::EXITCONF_TEXXPOS), texture.get()), opaqueWhite);
}

void ExitMenu::Draw() {
    constexpr uint32_t outline = 0x404040, litOutline = 0x606000, yellow = 0xFFFFFF00;
    constexpr float growth = 10;  // per s, as a fraction of the panel's full area
    if (!panel) return;
    if (scale < 1) {
        scale = std::min(1.f, std::sqrt(std::abs(float(vidMan->frameTime) * growth) + scale * scale));
        LayoutExitMenu();
    }
    DrawFlat(panel);
    // The rows grow with the screen, and so must their texts.
    const float textScale = GetHudParameter(HudParam::TVOP_MCfontScale) * scale;
    const float scaleX = textScale * float(vidMan->uiWidth) / float(defaultDesignSize.width),
                scaleY = textScale * float(vidMan->uiHeight) / float(defaultDesignSize.height);
    for (size_t row = 0; row < entries.size(); ++row) {
        QueueOutline(GetRowRect(row), row == lit ? litOutline : outline);
        DrawFontText(hudLayout.GetMessageFontName(), TranslateText(entryNames[entries[row]]), 0.5f,
                     GetRowCentre(row), row == lit ? yellow : opaqueWhite, Anchor::centre, scaleX, scaleY);
    }
}
