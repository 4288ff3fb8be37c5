// The mouse's buttons, and the shape of its pointer.
#include "input/devices/mouse.h"

#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "platform/window.h"

void MouseState::OnButton(size_t index, bool down) {
    bool* const buttons[] = {&leftButton, &middleButton, &rightButton};
    if (index >= clicked.size()) return;
    *buttons[index] = down;
    clicked[index] |= down && visible;
}

bool MouseState::TakeButton(Button button) {
    const bool down[] = {leftButton, middleButton, rightButton};
    return std::exchange(clicked[size_t(button)], false) || down[size_t(button)];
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
