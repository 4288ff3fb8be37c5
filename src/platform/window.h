// Windows and what comes from them: messages, the pointer, keys, message boxes. Main thread, except where
// said.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "platform/rect.h"

namespace platform {

struct WindowPlacement {
    int32_t width = 0, height = 0;  // client area
    bool windowed = true;           // centred on the monitor, else covering it
    int32_t monitor = 0;
};

// Where the window goes: centred on its monitor, and smaller where that has no room. A picture for three
// screens goes on over the monitors beside it.
[[nodiscard]] Rect FindWindowPlace(const WindowPlacement& placement, std::span<const Rect> monitors);

// A window that OpenGL can draw into.
class Window {
  public:
    // None when the host has no display.
    [[nodiscard]] static std::unique_ptr<Window> Create(std::string_view title,
                                                        const WindowPlacement& placement, bool visible);
    // Shows a picture (content of a ".bmp" file) and nothing else; none when it cannot be read.
    [[nodiscard]] static std::unique_ptr<Window> CreateSplash(std::string_view picture);
    ~Window();
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

    void Place(const WindowPlacement& placement);
    void Show();  // also when it is minimised
    void Hide();
    Rect GetClientRect() const;  // on the screen
    void ConfineCursor(bool on);
    void SetCursorPosition(int32_t x, int32_t y);      // in the client area
    void* GetLibraryWindow() const { return window; }  // for the other pieces of this layer

  private:
    Window() = default;
    void* window = nullptr;
};

// --- messages -------------------------------------------------------------------------------------
struct WindowMessage {
    enum Kind {
        none,
        quit,           // the user or the host wants the program to end
        keyboardFocus,  // value: gained
        deviceChange,
        mouseMove,
        mouseButton,  // index 0 left, 1 middle, 2 right; value: down
        mouseWheel,   // value: notches, forward above 0
        key,          // index: scan code, value: down
        character,    // value: code point
    };
    Kind kind = none;
    int32_t index = 0, value = 0;
    int32_t x = 0, y = 0;         // pointer in the client area
    const void* event = nullptr;  // the SDL_Event, for the other pieces of this layer
};
// Gives every waiting message of the program's windows to the procedure; of several moves of the pointer in a
// row only the last.
void PumpMessages(const std::function<void(const WindowMessage&)>& procedure);

// --- keyboard -------------------------------------------------------------------------------------
// Scan codes are those of a PC keyboard, 1-255, extended keys above 128. Any thread.
[[nodiscard]] bool IsKeyDown(int32_t scanCode);
[[nodiscard]] bool IsCapsLockOn();
[[nodiscard]] bool IsNumLockOn();
// What the key writes in the user's keyboard layout, as a code point; 0 for nothing.
[[nodiscard]] uint32_t GetKeyCharacter(int32_t scanCode, bool shift, bool alternateGraphic);
// The user's preferred language, taken for that of the keyboard layout: 0x0407 German, 0x0409 English, ...
[[nodiscard]] uint16_t GetKeyboardLanguage();

// --- pointer --------------------------------------------------------------------------------------
void ShowCursor(bool visible);
class Cursor;
[[nodiscard]] std::shared_ptr<Cursor> MakeCursor(std::string_view file);  // content of a ".cur" file
[[nodiscard]] std::shared_ptr<Cursor> GetStockCursor(int32_t shape);      // 0-3
void SetCursor(const std::shared_ptr<Cursor>& cursor);                    // none: the host's

// --- the rest -------------------------------------------------------------------------------------
bool IsUnattended();  // nobody is there to answer a question (KELVANE_UNATTENDED=1)
// Any thread. Without a person there the text goes to standard error and counts as answered with OK.
void ShowMessageBox(std::string_view text, std::string_view caption);
Rect GetMonitorRect(int32_t monitor);
void KeepDisplayAwake(bool on);

}  // namespace platform
