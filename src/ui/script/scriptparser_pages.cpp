// A script's layers, pages and commands.
#include <algorithm>

#include "ui/script/scriptkeys.h"
#include "ui/script/scriptparser.h"

void ScriptParser::ReadOptionsObject() {
    lines = ScriptLines(text);
    reading.log.LogInformation("Options Screens Hierarchy\n", depth);
    for (std::string type; lines.ReadLine();) {
        if (lines.Text("LAYER", type)) {
            ReadLayer(type);
        } else if (lines.Text("GIZMO", type)) {
            if (GizmoPointer gizmo = ReadGizmoObject(type, nullptr, nullptr))
                screens.AddScreenGizmo(std::move(gizmo));
        } else {
            ReadResolution();
            ReadCommand();
            ReadBuilderSetting();
        }
    }
}

void ScriptParser::ReadCommand() {
    std::string name;
    // When a page is named more than once, the first name counts.
    const auto readOnce = [&](std::string_view key, std::string& stored) {
        if (lines.Text(key, name) && stored.empty()) stored = name;
    };
    MenuStartPages& pages = screens.startPages;
    readOnce("DOPAGE", pages.start);
    readOnce("MultiplayerDOPAGE", pages.multiplayerStart);
    readOnce("MAINMENU", pages.mainMenu);
    readOnce("MultiplayerMAINMENU", pages.multiplayerMainMenu);
    lines.Text("LOADINGSCREENPAGE", reading.loadingPage);
    if (lines.Text("SYSTEMFONT", name)) screens.SetDefaultFont(name);
    if (lines.Text("DISABLE_GIZMO", name)) {
        reading.disabledGizmos.push_back(name);
        if (file == ScriptFile::ui) reading.record.disabledGizmos.push_back(name);
    }
}

void ScriptParser::ReadBuilderSetting() {
    BuilderSettings& settings = screens.builderSettings;
    std::string value;
    for (const auto& [key, colour] : GetBuilderColourKeys(settings))
        if (lines.Text(key, value)) *colour = uint32_t(std::atoi(value.c_str()));
    if (lines.Text("BUILDER_VERBOSE", value)) settings.verbose = std::atoi(value.c_str()) != 0;
    if (lines.Text("BUILDER_MAX_MENUITEMS", value))
        settings.maxMenuItems = std::clamp(std::atoi(value.c_str()), BuilderSettings::fewestMenuItems,
                                           BuilderSettings::mostMenuItems);
}

// --- layers and pages -----------------------------------------------------------------------------

void ScriptParser::ReadName(Options_BaseLocation& location) {
    std::string name;
    if (!lines.Text("NAME", name)) return;
    location.SetName(name);
    reading.log.LogInformation(location.GetName(), depth);
}

void ScriptParser::ReadLayer(const std::string& type) {
    const bool modal = TextEqualNoCase(type, "MODAL");
    if (!modal && !TextEqualNoCase(type, "NORMAL"))
        reading.log.ReportError(FormatText("undefined layer type %s", type.c_str()), ScriptLog::critical,
                                lines.GetLineNumber());
    Options_Layer& layer = screens.AddLayer(
        std::make_unique<Options_Layer>(modal ? Options_Layer::modal : Options_Layer::normal));
    layer.typeText = type;
    layer.script = file;
    layer.SetSize(designSize.width - 1, designSize.height - 1);
    ReadBlock([&] {
        ReadName(layer);
        if (lines.Text("SOUND_FOCUS", layer.focusSound)) screens.RegisterSound(layer.focusSound);
        if (lines.Text("SOUND_LOSTFOCUS", layer.lostFocusSound)) screens.RegisterSound(layer.lostFocusSound);
        if (lines.HasKey("PAGE")) return ReadPage(layer);
        if (std::string gizmoType; lines.Text("GIZMO", gizmoType))
            if (GizmoPointer gizmo = ReadGizmoObject(gizmoType, &layer, nullptr))
                screens.AddGizmoToLayer(std::move(gizmo), layer);
    });
}

void ScriptParser::ReadPage(Options_Layer& layer) {
    Options_Page& page = layer.AddPage(std::make_unique<Options_Page>());
    ReadBlock([&] {
        std::string value;
        ReadName(page);
        lines.Text("ENTERTARGET", page.enterTarget);
        lines.Text("ESCTARGET", page.escapeTarget);
        lines.Text("PAGE_POINTER", page.pagePointer);
        if (const auto rect = ReadRectangle()) page.SetRect(*rect);
        if (const auto points = ReadTwoPoints("LOCATION2"))
            page.SetSecondaryPoints(points->left, points->top, points->right, points->bottom);
        if (lines.Text("SURFACE", value)) {
            OptionsSurface* picture = screens.LoadSurface(value);
            if (!picture) Warn(FormatText("Could not load %s", value.c_str()));
            page.SetBackground(picture, file == ScriptFile::ui);
        }
        if (lines.Text("GIZMO", value))
            if (GizmoPointer gizmo = ReadGizmoObject(value, &layer, &page))
                screens.AddGizmoToPage(std::move(gizmo), page);
    });
}
