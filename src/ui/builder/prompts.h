// Questions that must be answered before anything else goes on. Each runs a loop of its own over the
// program's menus. Without menus, or once the program is to end, it gives the same answer as after Escape.
// Main thread.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "ui/location.h"

struct MenuPointer;
struct OptionsFrame;

// The index of the chosen line; the first `headerCount` lines cannot be chosen. -1 after Escape.
[[nodiscard]] int RunMenu(std::span<const std::string> lines, int headerCount);
bool ShowSystemMessage(std::string_view text);  // false after Escape
// Asks for one line of text; "" after Escape.
[[nodiscard]] std::string PromptForText(std::string_view initial, std::string_view caption, size_t maxLength);
[[nodiscard]] uint32_t PromptForColour(std::string_view caption);  // RGB

// A list menu in which each entry has the action that it performs.
class BuilderMenu {
  public:
    using Action = std::function<void()>;
    // Builds the menu and shows it, again and again, until an entry that was added by `AddLast` is chosen or
    // Escape is pressed.
    static void Run(const std::function<void(BuilderMenu&)>& build);

    void AddHeaders(std::initializer_list<std::string> headers);
    void AddTitle(std::string title, size_t dashes = 24);
    void Add(std::string entry, Action action = {});
    void AddLast(std::string entry, Action action = {});  // an entry that ends the menu
    bool RunOnce() const;                                 // false after Escape or an entry that ends the menu

  private:
    struct Entry {
        Action action;
        bool ends;
    };
    std::vector<std::string> lines;
    std::vector<Entry> entries;  // one for each line after the headers
};

struct PointRequest {
    std::string prompt;
    // The wheel scrolls a picture that is higher than the screen.
    const OptionsFrame* backdropFrame = nullptr;
    MenuPoint origin{2, 2};  // the backdrop's top left corner; the answer is relative to it
    // A point to mark on the backdrop. Only when there is one may the user answer `skipped`.
    std::optional<MenuPoint> reference{};
};
struct PickedPoint {
    enum Answer { clicked, skipped, escape, space };
    Answer answer = escape;
    MenuPoint point{};
};
[[nodiscard]] PickedPoint PickPoint(const PointRequest& request);
[[nodiscard]] MenuRect SelectArea();  // the area that the user drags over the menus

// --- for code that runs a loop of its own ---
// Waits for the next turn of the loop, and reads the keys and the mouse for it. False when the loop must end.
[[nodiscard]] bool TakeModalFrame();
[[nodiscard]] const MenuPointer& Pointer();  // the mouse
[[nodiscard]] bool WasTyped(int scanCode);
void PresentModalFrame();  // shows the frame without the builder's information box
[[nodiscard]] bool WaitForButtonsUp();
