// The mouse, as the messages of the window describe it, and the shapes of its pointer. It is
// `hwInput->mouse`. Main thread only.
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
    int32_t wheel = 0;  // sum of the notches, forward above 0; code that reads it may set it back to 0

    void SetRange(int32_t lastColumn, int32_t lastRow);  // also centres the position
    void SetRangeToScreen();
    void OnMessage(const platform::WindowMessage& message);
    // Keeps the pointer in the window. A hidden pointer stays at the centre; a visible one that reaches an
    // edge comes back at the opposite one.
    void Confine(bool on);
    enum class Button { left, middle, right };
    // Whether the button is down, or has been since the last call: a click may be shorter than a frame.
    bool TakeButton(Button button);
    // The place of the latest click. After one, the first call gives the place where the button went down,
    // and the second the place where it went up. Any other call gives the position of the pointer, which may
    // have moved on during a long frame. Call this before `TakeButton`.
    std::pair<int32_t, int32_t> TakePlace();
    void ForgetClicks();  // so that code which reads the buttons next does not get older clicks

    void LoadCursors();
    void ReleaseCursors();
    bool SetCursorShape(int32_t index);  // false when there is no such cursor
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
    bool comesBack = false;         // the next move is the pointer's way back from another window
    std::array<bool, 3> clicked{};  // indexed by `Button`
    // The places of the latest click that `TakePlace` has not given yet.
    std::optional<std::pair<int32_t, int32_t>> pressPlace, releasePlace;
    std::vector<std::shared_ptr<platform::Cursor>> cursors;
    int32_t currentCursor = 0;
};

void ShowMouseCursor();  // does nothing on a dedicated server
void HideMouseCursor();  // does nothing on a dedicated server
