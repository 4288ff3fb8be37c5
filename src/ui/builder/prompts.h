// Questions that must be answered before anything goes on. Each runs a loop of its own over the program's
// menus; without menus, or once the program is to end, it answers as after Escape. Main thread.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "ui/location.h"

struct OptionsFrame;

// The index of the chosen line, which is none of the first `headerCount`; -1 after Escape.
[[nodiscard]] int RunMenu(std::span<const std::string> lines, int headerCount);
bool ShowSystemMessage(std::string_view text);  // false after Escape
// One line; "" after Escape.
[[nodiscard]] std::string PromptForText(std::string_view initial, std::string_view caption, size_t maxLength);
[[nodiscard]] uint32_t PromptForColour(std::string_view caption);  // RGB

// A list menu whose entries say what they do.
class BuilderMenu {
  public:
    using Action = std::function<void()>;
    // Builds and shows it again after each choice, until that ends it or Escape is pressed.
    static void Run(const std::function<void(BuilderMenu&)>& build);

    void AddHeaders(std::initializer_list<std::string> headers);
    void AddTitle(std::string title, size_t dashes = 24);
    void Add(std::string entry, Action action = {});
    void AddLast(std::string entry, Action action = {});  // that ends the menu
    bool RunOnce() const;                                 // false after Escape or such an entry

  private:
    struct Entry {
        Action action;
        bool ends;
    };
    std::vector<std::string> lines;
    std::vector<Entry> entries;  // of the lines behind the headers
};

struct PointRequest {
    std::string prompt;
    const OptionsFrame* backdropFrame = nullptr;  // the wheel scrolls one that is higher than the screen
    MenuPoint origin{2, 2};                       // of the backdrop, and of the answer
    std::optional<MenuPoint> reference{};         // it is marked, and lets the step be skipped
};
struct PickedPoint {
    enum Answer { clicked, skipped, escape, space };
    Answer answer = escape;
    MenuPoint point{};
};
[[nodiscard]] PickedPoint PickPoint(const PointRequest& request);
[[nodiscard]] MenuRect SelectArea();  // that is dragged over the menus

// --- for loops of one's own ---
// Waits for its turn, and takes its keys and the mouse. False when the loop must end.
[[nodiscard]] bool TakeModalFrame();
[[nodiscard]] bool WasTyped(int scanCode);
void PresentModalFrame();  // without the builder's information box
[[nodiscard]] bool WaitForButtonsUp();
