// The keys that the reader and the writer go through alike, spelled as they are written.
#pragma once

#include <array>
#include <cstdio>
#include <string>
#include <string_view>

#include "ui/basegizmo.h"
#include "ui/builder/buildersettings.h"

// By `GizmoSound`; the last is that of all further sounds.
inline constexpr std::array<std::string_view, 6> soundKeys{"Sound_Click",     "Sound_Release", "Sound_Focus",
                                                           "Sound_LostFocus", "Sound_Drag",    "Sound_Aux"};
inline constexpr std::array<std::string_view, 4> fontKeys{"Font1", "Font2", "Font3", "Font4"};
inline constexpr std::array<std::string_view, 3> toolTipKeys{"ToolTip", "ToolTip2", "ToolTip3"};

struct CaptionKey {
    std::string_view key;
    std::string Options_BaseGizmo::*caption;
};
inline constexpr CaptionKey captionKeys[] = {{"Caption1", &Options_BaseGizmo::caption1},
                                             {"Caption2", &Options_BaseGizmo::caption2},
                                             {"Caption3", &Options_BaseGizmo::caption3}};

// By the builder: it now counts, and not what the script has said.
inline void ChangeText(Options_BaseGizmo& gizmo, std::string_view key, std::string& shown, std::string text) {
    if (shown == text) return;
    shown = std::move(text);
    std::erase_if(gizmo.translatedTexts, [&](const TranslatedText& each) { return each.key == key; });
}

// What the running game puts in place of a value that the script has given: the script keeps its own.
inline void NoteGivenValue(Options_BaseGizmo& gizmo, std::string_view key, std::string given,
                           std::string shown) {
    for (TranslatedText& each : gizmo.translatedTexts) {
        if (each.key != key) continue;
        if (each.translation != given) each.original = std::move(given);  // the builder has changed it
        each.translation = std::move(shown);
        return;
    }
    gizmo.translatedTexts.push_back({key, std::move(given), std::move(shown)});
}
// None when the builder has changed it since.
inline const std::string* FindGivenValue(const Options_BaseGizmo& gizmo, std::string_view key,
                                         std::string_view shown) {
    for (const TranslatedText& each : gizmo.translatedTexts)
        if (each.key == key && each.translation == shown) return &each.original;
    return nullptr;
}

inline constexpr std::string_view withoutCaption = "Nothing";  // what a text without CAPTION1 shows
inline constexpr std::string_view tabStyleKey = "TabStyle";

// A text's box grows with the text. Its size then tells what the script has given, and by how much it moved.
inline std::string DescribeSize(const MenuRect& rect) {
    return std::to_string(rect.Width()) + ' ' + std::to_string(rect.Height());
}
inline void NoteGrowth(Options_BaseGizmo& gizmo, const MenuRect& before) {
    std::erase_if(gizmo.translatedTexts, [](const TranslatedText& each) { return each.key == "Size"; });
    NoteGivenValue(gizmo, "Size",
                   DescribeSize(before) + ' ' + std::to_string(gizmo.left - before.left) + ' ' +
                       std::to_string(gizmo.top - before.top),
                   DescribeSize(gizmo));
}
inline MenuRect GetGivenPlace(const Options_BaseGizmo& gizmo) {
    int width = 0, height = 0, right = 0, down = 0;
    const std::string* const given = FindGivenValue(gizmo, "Size", DescribeSize(gizmo));
    if (!given || std::sscanf(given->c_str(), "%d %d %d %d", &width, &height, &right, &down) != 4)
        return gizmo.GetRect();
    return MenuRect::At(gizmo.left - right, gizmo.top - down, width, height);
}

struct ActionListName {
    std::string_view name;
    ActionList Options_BaseGizmo::*list;
};
inline constexpr ActionListName actionListNames[] = {{"Click", &Options_BaseGizmo::clickActions},
                                                     {"Release", &Options_BaseGizmo::releaseActions},
                                                     {"Focus", &Options_BaseGizmo::focusActions},
                                                     {"LostFocus", &Options_BaseGizmo::lostFocusActions}};

struct ActionKey {
    std::string_view key;
    ActionKind kind;
    bool named;  // else any value will do
};
inline constexpr ActionKey actionKeys[] = {
    {"Do_Page", ActionKind::doPage, true},           {"Do_Layer", ActionKind::doLayer, true},
    {"Do_Sound", ActionKind::doSound, true},         {"Drop_Popups", ActionKind::dropPopups, false},
    {"Exit_Game", ActionKind::exitGame, false},      {"SimulateClick", ActionKind::simulateClick, true},
    {"Do_Last_Page", ActionKind::doLastPage, false}, {"Run_Code", ActionKind::runCode, true}};

inline std::array<std::pair<std::string_view, uint32_t*>, 7> GetBuilderColourKeys(BuilderSettings& settings) {
    return {{{"Builder_Color_A_Outside", &settings.coloursA.outside},
             {"Builder_Color_A_Inside", &settings.coloursA.inside},
             {"Builder_Color_A_Selection", &settings.coloursA.selection},
             {"Builder_Color_B_Outside", &settings.coloursB.outside},
             {"Builder_Color_B_Inside", &settings.coloursB.inside},
             {"Builder_Color_B_Selection", &settings.coloursB.selection},
             {"Builder_Color_Highlighted_Section", &settings.highlightedSection}}};
}
