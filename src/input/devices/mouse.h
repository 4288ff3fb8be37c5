// The mouse as the window's messages leave it, and the pointer's shapes. It is `hwInput->mouse`.
// Main thread only.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

namespace platform {
class Cursor;
struct WindowMessage;
}  // namespace platform

class MouseState {
  public:
    int32_t x = 0, y = 0;                    // pixels of the picture
    float normalisedX = 0, normalisedY = 0;  // 0 to 2 across the screen
    int32_t movedX = 0, movedY = 0;          // sums of all moves
    bool leftButton = false, middleButton = false, rightButton = false;
    int32_t wheel = 0;  // sum of the notches, forward above 0; a reader may set it back

    void SetRange(int32_t lastColumn, int32_t lastRow);  // and centres the position
    void SetRangeToScreen();
    void OnMessage(const platform::WindowMessage& message);
    // Keeps the pointer in the window: a hidden one at its centre, a visible one wraps round its edges.
    void Confine(bool on);
    // It is down, or has been since the last call: a click may be shorter than a frame.
    enum class Button { left, middle, right };
    bool TakeButton(Button button);
    // Where a button went down, at the next call where it went up, and else where the pointer is: during a
    // long frame it may have left the place of the click. Call it before the buttons are taken.
    std::pair<int32_t, int32_t> TakePlace();
    void ForgetClicks();  // that were not for whoever reads the buttons next

    void LoadCursors();
    void ReleaseCursors();
    bool SetCursorShape(int32_t index);  // false without such a cursor
    int32_t GetCursorShape() const { return currentCursor; }
    void SetVisible(bool on);
    bool IsVisible() const { return visible; }

  private:
    void MoveTo(int32_t toX, int32_t toY);
    void OnButton(size_t index, bool down);
    void Centre();
    void PlacePointer();
    std::pair<int32_t, int32_t> GetWindowSize() const;

    int32_t right = 0, bottom = 0;
    float xScale = 0, yScale = 0;
    bool confined = false, visible = true;
    std::array<bool, 3> clicked{};                                        // by button
    std::optional<std::pair<int32_t, int32_t>> pressPlace, releasePlace;  // until they are taken
    std::vector<std::shared_ptr<platform::Cursor>> cursors;
    int32_t currentCursor = 0;
};

// The pointer on the screen; a dedicated server leaves it alone.
void ShowMouseCursor();
void HideMouseCursor();
