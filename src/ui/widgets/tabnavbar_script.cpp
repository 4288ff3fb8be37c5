// The custom data of the bar of tabs: its looks, and one "Tab" block that holds the blocks of all other tabs.
#include <algorithm>

#include "foundation/text.h"
#include "ui/script/actionlines.h"
#include "ui/script/scriptlines.h"
#include "ui/script/scriptwriter.h"
#include "ui/widgets/tabnavbar.h"

namespace {

constexpr struct {
    const char* key;
    int TabLook::*size;
} sizeKeys[] = {{"TabWidth", &TabLook::width},
                {"TabHeight", &TabLook::height},
                {"TabSpaceHorizontal", &TabLook::spaceHorizontal},
                {"TabSpaceVertical", &TabLook::spaceVertical}};

constexpr struct {
    const char *boxKey, *fontKey;
    uint32_t TabLook::Colours::*colour;
} colourKeys[] = {{"ColorNotSelected_ARGB", "TabFontColorNotSelected", &TabLook::Colours::notSelected},
                  {"ColorSelected_ARGB", "TabFontColorSelected", &TabLook::Colours::selected},
                  {"ColorRollover_ARGB", "TabFontColorRollover", &TabLook::Colours::rollover},
                  {"ColorDisabled_ARGB", "TabFontColorDisable", &TabLook::Colours::disabled}};

void ReadLook(const ScriptLines& lines, TabLook& look) {
    constexpr int largest = 10'000;
    for (const auto& [key, size] : sizeKeys)
        if (lines.Ints(key, look.*size)) look.*size = std::clamp(look.*size, -largest, largest);
    for (const auto& [boxKey, fontKey, colour] : colourKeys) {
        lines.Colour(boxKey, look.box.*colour);
        lines.Colour(fontKey, look.font.*colour);
    }
    lines.Floats("RolloverPulseTime", look.rolloverPulseTime);
    lines.Floats("TabFontScale", look.fontScale);
    lines.Text("Texture", look.texture);
}

// Reads the block of a tab, with its children. The current line opens the block.
void ReadTab(ScriptLines& lines, OptionsNavTab& tab, int depth) {
    constexpr int deepest = 32;
    lines.Text("Tab", tab.name);
    while (lines.NextInBlock()) {
        if (lines.HasKey("Tab")) {
            depth < deepest ? ReadTab(lines, tab.AddChild({}), depth + 1) : void(lines.SkipBlock());
        } else if (!ReadCustomAction(lines, tab.actions)) {
            if (std::string page; lines.Text("Page", page)) tab.actions.push_back({ActionKind::doPage, page});
            lines.Text("AutoSelectChild", tab.autoSelectChild);
            lines.Text("Friend", tab.friendName);
            lines.Ints("FriendPos", tab.friendX, tab.friendY);
            lines.Ints("VisOnUnselected", tab.visibility);
        }
    }
}

void WriteColour(ScriptWriter& out, const char* key, uint32_t argb) {
    out.WriteLine(
        FormatText("%s=(%u, %u, %u, %u)", key, argb >> 24, argb >> 16 & 0xFF, argb >> 8 & 0xFF, argb & 0xFF));
}

void WriteTab(ScriptWriter& out, const OptionsNavTab& tab) {
    out.BeginBlock("Tab", tab.name);
    WriteCustomActions(out, tab.actions);
    if (!tab.friendName.empty()) {
        out.WriteText("Friend", tab.friendName);
        out.WriteLine(FormatText("FriendPos=(%d,%d)", tab.friendX, tab.friendY));
    }
    out.WriteLine(FormatText("VisOnUnselected=%d", tab.visibility));
    out.WriteText("AutoSelectChild", tab.autoSelectChild);
    for (const auto& child : tab.children) WriteTab(out, *child);
    out.EndBlock();
}

}  // namespace

bool Options_TabNavBar::ReadCustomData(ScriptLines& lines) {
    while (lines.NextInBlock()) {
        if (!lines.HasKey("Tab")) {
            ReadLook(lines, look);
        } else if (root) {
            lines.SkipBlock();
        } else {
            root = std::make_unique<OptionsNavTab>();
            ReadTab(lines, *root, 0);
        }
    }
    return true;
}

bool Options_TabNavBar::WriteCustomData(ScriptWriter& out) const {
    out.BeginCustomData();
    for (const auto& [key, size] : sizeKeys) out.WriteLine(FormatText("%s=%d", key, look.*size));
    for (const auto& keys : colourKeys) WriteColour(out, keys.boxKey, look.box.*keys.colour);
    out.WriteLine(FormatText("RolloverPulseTime=%.3f", look.rolloverPulseTime));
    WriteQuoted(out, "Texture", look.texture);
    out.WriteLine(FormatText("TabFontScale=%.3f", look.fontScale));
    for (const auto& keys : colourKeys) WriteColour(out, keys.fontKey, look.font.*keys.colour);
    if (root) WriteTab(out, *root);
    out.EndBlock();
    return true;
}
