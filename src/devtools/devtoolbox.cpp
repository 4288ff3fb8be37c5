/*
 * Builds pages on a tool bar that is looked up by name at each call, so it may vanish between
 * calls without leaving a stale pointer. A page starts with `Reset` and is filled by the `Add`
 * functions, which hand buttons and variables to the bar. Presses and checkbox states come back
 * only through `Poll`, so an editor has to call it regularly for either to take effect.
 */
#include "devtools/devtoolbox.h"

#include <utility>

#include "foundation/text.h"
#include "foundation/tracelog.h"

using platform::BarVariable;
using platform::ToolBar;

namespace {

// Outside the class, so that a button's callback needs to capture no more than its value. A second
// press before the next `Poll` replaces the first.
int32_t pressedValue = DevToolBox::nothingPressed;

ToolBar* GetBar() { return platform::FindToolBar(DevToolBox::barName); }

std::string InGroup(std::string_view group) {
    group = TrimBlanks(group);
    if (group.empty()) return "";
    // A group that begins with a quote is taken as already quoted. The leading blank separates the
    // text from what stands before it: View becomes " group='View'".
    return group.starts_with('\'') ? " group=" + std::string(group) : " group='" + std::string(group) + "'";
}

}  // namespace

void DevToolBox::CreateBar() {
    // The shared bar always opens in the same place, whatever other bars are open.
    if (!GetBar()) platform::NewToolBar(barName)->Define("", "position='16 16'");
}

void DevToolBox::DeleteBar() { platform::DeleteToolBar(barName); }

void DevToolBox::Reset(std::string_view title) {
    if (ToolBar* bar = GetBar()) {
        TRACE(2, "Editor page: %s", std::string(title).c_str());
        // The bar's items go before the checkboxes are cleared below, because the bar points into
        // them.
        bar->RemoveAll();
        bar->SetParameter("", "label", title.empty() ? "Development Tool Box" : title);
    }
    buttonCount = 0;
    checkboxes.clear();
}

bool DevToolBox::AddItem(std::string_view group, int32_t value, std::string_view label) {
    ToolBar* bar = GetBar();
    if (!bar) return true;
    if (buttonCount == mostItems) return false;
    constexpr std::string_view keys = "1234567890-=";
    // The count before the button is added picks its key: the first gets 1, the tenth 0 and the
    // twelfth =. Later ones get none.
    const std::string key =
        hotKeys && buttonCount < keys.size() ? FormatText(" key=%c ", keys[buttonCount]) : "";
    if (!bar->AddButton(
            label, [value] { pressedValue = value; }, key + InGroup(group)))
        return false;
    ++buttonCount;
    return true;
}

bool DevToolBox::AddIntVar(std::string_view name, int32_t& variable, int32_t maximum,
                           std::string_view group) {
    return AddCallbackVar(name, BarVariable::Of(variable),
                          FormatText("min=%d max=%d step=%d", 0, maximum, 1) + InGroup(group));
}

bool DevToolBox::AddFloatVar(std::string_view name, float& variable, float minimum, float maximum, float step,
                             std::string_view group) {
    return AddCallbackVar(name, BarVariable::Of(variable),
                          FormatText("min=%f max=%f step=%f ", minimum, maximum, step) + InGroup(group));
}

bool DevToolBox::AddBoolVar(std::string_view name, bool& variable, std::string_view definition) {
    return AddCallbackVar(name, BarVariable::Of(variable), definition);
}

bool DevToolBox::AddEnumVar(std::string_view name, int32_t& variable, std::string_view definition) {
    // The set of choices bears the variable's own name and is defined before the variable that
    // refers to it.
    if (GetBar()) platform::DefineBarChoices(name, {});
    return AddCallbackVar(name, BarVariable::Of(variable).From(name), definition);
}

bool DevToolBox::AddReadOnlyEnumVar(std::string_view name, const int32_t& variable,
                                    std::string_view definition) {
    if (GetBar()) platform::DefineBarChoices(name, {});
    return AddCallbackVar(name, BarVariable::Of(variable).From(name), definition);
}

bool DevToolBox::AddCallbackVar(std::string_view name, BarVariable variable, std::string_view definition) {
    ToolBar* bar = GetBar();
    return !bar || bar->AddVariable(name, std::move(variable), definition);
}

bool DevToolBox::AddFlagVar(std::string_view name, int32_t& bits, int32_t mask) {
    if (!GetBar() || checkboxes.size() == mostItems) return true;
    checkboxes.reserve(mostItems);  // the bar points to them: they must not move
    // The box starts ticked if at least one bit of the mask is set. `Poll` later sets or clears
    // all bits of the mask together.
    checkboxes.push_back({(bits & mask) != 0, mask, &bits});
    if (AddBoolVar(name, checkboxes.back().on)) return true;
    // Without this, `Poll` would go on writing the bits of a box that the bar does not show.
    checkboxes.pop_back();
    return false;
}

bool DevToolBox::Define(std::string_view text) {
    // The text follows the bar's name directly, so it must bring its own blank or slash.
    return !GetBar() || platform::DefineToolBar(std::string(barName) + std::string(text));
}

std::optional<platform::Rect> DevToolBox::GetPlacement() {
    const ToolBar* bar = GetBar();
    return bar ? std::optional(bar->GetRect()) : std::nullopt;
}

int32_t DevToolBox::Poll() {
    // Bits outside the mask survive: 5 with mask 4 and the box off becomes 1. A change made
    // elsewhere to a masked bit lasts only until the next call.
    for (const Checkbox& box : checkboxes)
        *box.target = box.on ? *box.target | box.mask : *box.target & ~box.mask;
    return buttonCount == 0 ? nothingPressed : std::exchange(pressedValue, nothingPressed);
}
