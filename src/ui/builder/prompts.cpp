/*
 * Runs the builder's modal questions and its menus of actions. A loop of its own calls
 * TakeModalFrame for fresh input, then looks at Pointer and WasTyped, and stops once that call
 * returns false. The text and colour questions rest on ModalTextInput, while messages and menus
 * rest on RunMenu. BuilderMenu keeps the shown lines and the actions in two lists, and finds the
 * action of a chosen line by its distance from the headers.
 */
#include "ui/builder/prompts.h"

#include <algorithm>

#include "foundation/text.h"
#include "input/scancodes.h"
#include "ui/drawing/drawing.h"
#include "ui/modaltextinput.h"
#include "ui/optionsscreens.h"

// --- for code that runs a loop of its own ---------------------------------------------------------

bool TakeModalFrame() {
    constexpr int frameLength = 16;  // ms
    // Without the screens there is neither a host nor a mouse to read, so a caller's loop ends at
    // its first turn.
    if (!optionsScreens) return false;
    optionsScreens->host.Pause(frameLength);
    optionsScreens->host.TakeFrameInput();
    optionsScreens->ReadMouse();
    return menuResult != MenuResult::quit;
}

// Needs the screens to exist, since the pointer is not tested here. After a TakeModalFrame that
// returned true this holds.
const MenuPointer& Pointer() { return optionsScreens->GetCursorState(); }

bool WasTyped(int scanCode) {
    const MenuHost& host = optionsScreens->host;
    // During text entry the keys are in a different list. The mask leaves only the scan code of a
    // key for the comparison.
    return std::ranges::any_of(host.IsTextEntry() ? host.GetTextKeys() : host.GetMenuKeys(),
                               [&](uint16_t key) { return (key & TypedKey::scanCodeMask) == scanCode; });
}

void PresentModalFrame() { optionsScreens->host.WaitMenuFrame(); }

bool WaitForButtonsUp() {
    if (!optionsScreens) return false;
    // The state already read is tested first, so with both buttons up this returns true without
    // taking a frame.
    while (Pointer().left || Pointer().right)
        if (!TakeModalFrame()) return false;
    return true;
}

// --- texts ----------------------------------------------------------------------------------------

bool ShowSystemMessage(std::string_view text) {
    const std::string lines[] = {"Options Editor - SYSTEM MESSAGE", "", std::string(text), "", "OK"};
    // Four of the five lines count as headers, so only "OK", index 4, can be chosen, and just -1
    // makes the result false.
    return RunMenu(lines, int(std::size(lines)) - 1) >= 0;
}

std::string PromptForText(std::string_view initial, std::string_view caption, size_t maxLength) {
    const OptionsFont* font = optionsScreens ? optionsScreens->GetDefaultFont() : nullptr;
    if (!font) return "";
    // Multiplying before dividing keeps the integer arithmetic from losing the fraction: 15 / 100
    // alone would be 0.
    const MenuPoint place{designSize.width * 15 / 100, designSize.height * 40 / 100};
    const auto [width, height] = optionsScreens->MeasureTextWithFont({}, caption);
    const auto drawBoxes = [&, w = float(width), h = float(height)] {
        // This box starts two units further up and left and is drawn first, so it shows as an edge
        // around the second one.
        FillRect(MenuRect::At(place.x - 2, place.y - 2, int(2.2f * w), int(2.65f * h)), 0x006699);
        FillRect(MenuRect::At(place.x, place.y, int(2.05f * w), int(2.55f * h)), 0x880022);
    };
    return ModalTextInput(*optionsScreens, font->name, caption, std::string(initial), place, maxLength,
                          drawBoxes);
}

uint32_t PromptForColour(std::string_view caption) {
    uint32_t colour = 0;
    for (const char* channel : {"Red", "Green", "Blue"}) {
        const std::string prompt =
            FormatText("%s - Enter %s Value (0-255)", std::string(caption).c_str(), channel);
        // The earlier channels move up by eight bits, so 255, 128 and 0 give 0xFF8000. The cast
        // keeps the low eight bits, which makes 256 a 0, and an empty answer is 0 too.
        colour = colour << 8 | uint8_t(std::atoi(PromptForText({}, prompt, 3).c_str()));
    }
    return colour;
}

// --- menus of actions -----------------------------------------------------------------------------

void BuilderMenu::AddHeaders(std::initializer_list<std::string> headers) {
    lines.insert(lines.end(), headers);
}
void BuilderMenu::AddTitle(std::string title, size_t dashes) {
    AddHeaders({title, std::string(dashes, '-')});
}

// A line and its entry are added together. RunOnce relies on this, and on the headers being added
// before the first entry.
void BuilderMenu::Add(std::string entry, Action action) {
    lines.push_back(std::move(entry));
    entries.push_back({std::move(action), false});
}

void BuilderMenu::AddLast(std::string entry, Action action) {
    Add(std::move(entry), std::move(action));
    entries.back().ends = true;
}

bool BuilderMenu::RunOnce() const {
    const int headerCount = int(lines.size() - entries.size()), chosen = RunMenu(lines, headerCount);
    if (chosen < 0) return false;
    const auto& [action, ends] = entries[size_t(chosen - headerCount)];
    // An entry without an action does nothing, and the menu goes on unless the entry ends it.
    if (action) action();
    return !ends;
}

void BuilderMenu::Run(const std::function<void(BuilderMenu&)>& build) {
    for (bool again = true; again;) {
        BuilderMenu menu;
        // The actions run after `build` has returned, so they must hold copies of its local
        // variables. References to objects that outlive the menu are fine.
        build(menu);
        again = menu.RunOnce();
    }
}
