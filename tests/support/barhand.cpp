/*
 * Turns names into presses, values and drags on a tool bar. Pressing, setting and reading pass
 * through `FindEntry`, which settles on one entry, and `Bar`, which looks the bar up afresh at
 * each call. A bar or entry that is not found becomes a runtime_error.
 */
#include "support/barhand.h"

#include <algorithm>
#include <stdexcept>

#include "input/hwinput.h"

void BarHand::Press(std::string_view button) const {
    if (!Bar().Press(FindEntry(button))) throw std::runtime_error("not a button: " + std::string(button));
    if (afterAction) afterAction();
}

void BarHand::DragBeside(int fromX, int fromY, int toX, int toY) const {
    // The first call shows the button down at the start, the second shows it already up at the
    // end; there is no step between. `afterAction` must be set here.
    MouseState& mouse = hwInput->mouse;
    mouse.x = fromX, mouse.y = fromY, mouse.leftButton = true;
    afterAction();
    mouse.x = toX, mouse.y = toY, mouse.leftButton = false;
    afterAction();
}

void BarHand::Set(std::string_view name, const platform::BarValue& value) const {
    if (!Bar().SetValue(FindEntry(name), value)) throw std::runtime_error("cannot set " + std::string(name));
    if (afterAction) afterAction();
}

platform::BarValue BarHand::GetValue(std::string_view name) const {
    return Bar().GetValue(FindEntry(name)).value();
}

bool BarHand::IsOpen() const { return platform::FindToolBar(barName) != nullptr; }
std::string BarHand::Title() const { return IsOpen() ? Bar().GetParameter("", "label").value_or("") : ""; }
std::vector<std::string> BarHand::Entries() const { return Bar().ListEntries(); }
bool BarHand::Has(std::string_view wholeName) const { return std::ranges::count(Entries(), wholeName) > 0; }

platform::ToolBar& BarHand::Bar() const {
    if (!IsOpen()) throw std::runtime_error("no tool bar " + barName);
    return *platform::FindToolBar(barName);
}

std::string BarHand::FindEntry(std::string_view name) const {
    // A whole name wins over beginnings: with entries "Speed" and "Speed limit", "Speed" finds the
    // first, while "Spe" fits both and throws.
    if (Has(name)) return std::string(name);
    std::vector<std::string> matches;
    std::string all;
    for (const std::string& entry : Entries()) {
        if (entry.starts_with(name)) matches.push_back(entry);
        all += "\n  " + entry;
    }
    if (matches.size() == 1) return matches.front();
    throw std::runtime_error("no single \"" + std::string(name) + "\" on \"" + Title() + "\":" + all);
}
