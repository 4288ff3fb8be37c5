// The keys that both the reader and the writer use, spelled as they are written.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "ui/basegizmo.h"
#include "ui/builder/buildersettings.h"

// In the order of `GizmoSound`; the last key serves for all further sounds.
inline constexpr std::array<std::string_view, 6> soundKeys{"Sound_Click",     "Sound_Release", "Sound_Focus",
                                                           "Sound_LostFocus", "Sound_Drag",    "Sound_Aux"};
inline constexpr std::array<std::string_view, 4> fontKeys{"Font1", "Font2", "Font3", "Font4"};
inline constexpr std::array<std::string_view, 3> toolTipKeys{"ToolTip", "ToolTip2", "ToolTip3"};
// The key under which a widget keeps custom data that its type does not know.
inline constexpr std::string_view customDataKey = "CustomData";

struct CaptionKey {
    std::string_view key;
    std::string Options_BaseGizmo::*caption;
};
inline constexpr CaptionKey captionKeys[] = {{"Caption1", &Options_BaseGizmo::caption1},
                                             {"Caption2", &Options_BaseGizmo::caption2},
                                             {"Caption3", &Options_BaseGizmo::caption3}};

// For changes by the builder: from now on the new text is written to the script, and no longer the one that
// the script had given.
inline void ChangeText(Options_BaseGizmo& gizmo, std::string_view key, std::string& shown, std::string text) {
    if (shown == text) return;
    shown = std::move(text);
    for (GivenText& given : gizmo.givenTexts)
        if (given.key == key) given.text = shown;
}

inline constexpr std::string_view withoutCaption = "Nothing";  // what a text widget without CAPTION1 shows
inline constexpr int defaultExtent = 100;  // the width and height of a widget that gets no size from anywhere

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
    bool named;  // the value is a name; else it does not matter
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
