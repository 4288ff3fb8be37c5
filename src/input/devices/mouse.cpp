// The mouse's buttons, the shape of its pointer, and the pointer's position.
#include "input/devices/mouse.h"

#include <algorithm>
#include <cmath>

#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "game/osman.h"
#include "game/settings/plrfile.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "platform/window.h"
#include "world/vidman.h"

namespace {

int32_t Limit(int32_t position, int32_t last) { return std::clamp(position, 0, std::max(last - 1, 0)); }

// A pointer that touches an edge comes back at the opposite edge.
int32_t Wrap(int32_t position, int32_t last) {
    return Limit(position <= 0 ? last - 2 : position >= last - 1 ? 1 : position, last);
}

// Converts a position between pixels of the window and pixels of the picture. The picture is scaled to fill
// the window, which in full screen is as large as the monitor.
int32_t Rescale(int32_t position, int32_t from, int32_t to) {
    return from > 0 ? int32_t(std::lround(double(position) * to / from)) : position;
}

}  // namespace

void MouseState::OnButton(size_t index, bool down) {
    bool* const buttons[] = {&leftButton, &middleButton, &rightButton};
    if (index >= clicked.size()) return;
    *buttons[index] = down;
    clicked[index] |= down && visible;
    if (!visible) return;
    releasePlace.reset();
    (down ? pressPlace : releasePlace) = {x, y};
}

bool MouseState::TakeButton(Button button) {
    const bool down[] = {leftButton, middleButton, rightButton};
    return std::exchange(clicked[size_t(button)], false) || down[size_t(button)];
}

std::pair<int32_t, int32_t> MouseState::TakePlace() {
    std::optional<std::pair<int32_t, int32_t>>& click = pressPlace ? pressPlace : releasePlace;
    return std::exchange(click, std::nullopt).value_or(std::pair(x, y));
}

void MouseState::ForgetClicks() {
    clicked = {};
    pressPlace.reset(), releasePlace.reset();
}

// --- the pointer's looks --------------------------------------------------------------------------

void MouseState::LoadCursors() {
    SetRangeToScreen();
    cursors.clear();
    constexpr int32_t shapes = 4;
    for (int32_t shape = 0; shape < shapes; ++shape) {
        const auto file = ReadWholeFile(playerFile->GetUIFolder() + FormatText("cursor%d.cur", shape));
        std::shared_ptr<platform::Cursor> cursor = file ? platform::MakeCursor(*file) : nullptr;
        if (!cursor) cursor = platform::GetStockCursor(shape);
        if (cursor) cursors.push_back(std::move(cursor));
    }
    SetCursorShape(0);
}

void MouseState::ReleaseCursors() {
    if (!cursors.empty()) platform::SetCursor(nullptr);
    cursors.clear();
}

bool MouseState::SetCursorShape(int32_t index) {
    if (index < 0 || size_t(index) >= cursors.size()) return false;
    platform::SetCursor(cursors[size_t(index)]);
    currentCursor = index;
    return true;
}

void MouseState::SetVisible(bool on) {
    if (netComm->IsServer()) return;
    visible = on;
    platform::ShowCursor(on);
}

void ShowMouseCursor() { hwInput->mouse.SetVisible(true); }
void HideMouseCursor() { hwInput->mouse.SetVisible(false); }

// --- the pointer's position -----------------------------------------------------------------------

void MouseState::SetRange(int32_t lastColumn, int32_t lastRow) {
    right = lastColumn, bottom = lastRow;
    x = right / 2, y = bottom / 2;
    ForgetClicks();  // the clicks were made on a picture of another size
    xScale = right > 0 ? 2 / float(right) : 0;
    yScale = bottom > 0 ? 2 / float(bottom) : 0;
}

// If the screen's size is the same, the pointer stays where it is, since the next click may come without a
// move.
void MouseState::SetRangeToScreen() {
    if (right != vidMan->screenWidth - 1 || bottom != vidMan->screenHeight - 1)
        SetRange(vidMan->screenWidth - 1, vidMan->screenHeight - 1);
}

void MouseState::OnMessage(const platform::WindowMessage& message) {
    using Message = platform::WindowMessage;
    if (message.kind == Message::mouseMove) {
        const auto [width, height] = GetWindowSize();
        MoveTo(Rescale(message.x, width, right + 1), Rescale(message.y, height, bottom + 1));
    } else if (message.kind == Message::mouseWheel) {
        wheel += std::clamp(message.value, -1, 1);
    } else if (message.kind == Message::mouseButton) {
        OnButton(size_t(message.index), message.value != 0);
    } else if (message.kind == Message::keyboardFocus) {
        comesBack = message.value != 0;
    }
}

void MouseState::MoveTo(int32_t toX, int32_t toY) {
    if (toX == x && toY == y) return;
    // While another window is active, the pointer can leave for it. Its way there and back turns no view.
    const bool away = confined && !osMan->keyboardFocus;
    if (!away && !std::exchange(comesBack, false)) movedX += toX - x, movedY += toY - y;
    if (!confined || away)
        x = Limit(toX, right), y = Limit(toY, bottom);
    else if (visible)
        x = Wrap(toX, right), y = Wrap(toY, bottom);
    else
        Centre();
    if (confined && !away && (x != toX || y != toY)) PlacePointer();
    normalisedX = float(x) * xScale, normalisedY = float(y) * yScale;
}

void MouseState::Centre() { x = (right + 1) / 2, y = (bottom + 1) / 2; }

void MouseState::PlacePointer() {
    const auto [width, height] = GetWindowSize();
    const int32_t windowX = Rescale(x, right + 1, width), windowY = Rescale(y, bottom + 1, height);
    // Takes the position that the window will report. Any other one would count as a move.
    x = Rescale(windowX, width, right + 1), y = Rescale(windowY, height, bottom + 1);
    if (platform::Window* window = osMan->GetMainWindow()) window->SetCursorPosition(windowX, windowY);
}

std::pair<int32_t, int32_t> MouseState::GetWindowSize() const {
    const platform::Window* window = osMan->GetMainWindow();
    if (!window) return {right + 1, bottom + 1};
    const platform::Rect area = window->GetClientRect();
    return {area.Width(), area.Height()};
}

void MouseState::Confine(bool on) {
    confined = on;
    if (on && !visible) Centre(), PlacePointer();
    if (platform::Window* window = osMan->GetMainWindow()) window->ConfineCursor(on);
}
