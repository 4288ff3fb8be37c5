// A script's layers, pages, widgets and commands.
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
    // The first name counts, and it must be of a page that has been read.
    const auto readOnce = [&](std::string_view key, std::string& stored) {
        if (!lines.Text(key, name)) return false;
        if (stored.empty()) stored = name;
        return true;
    };
    MenuStartPages& pages = screens.startPages;
    if (readOnce("DOPAGE", pages.start)) reading.startPage = screens.FindPage(pages.start);
    if (readOnce("MultiplayerDOPAGE", pages.multiplayerStart))
        reading.multiplayerStartPage = screens.FindPage(pages.multiplayerStart);
    readOnce("MAINMENU", pages.mainMenu);
    readOnce("MultiplayerMAINMENU", pages.multiplayerMainMenu);
    if (lines.Text("LOADINGSCREENPAGE", name)) screens.SetLoadingScreenPage(screens.FindPage(name));
    if (lines.Text("SYSTEMFONT", name)) screens.SetDefaultFont(name);
    if (lines.Text("DISABLE_GIZMO", name)) {
        if (Options_BaseGizmo* gizmo = screens.FindGizmo(name)) gizmo->SetDisabled(true);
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

// --- widgets --------------------------------------------------------------------------------------

GizmoPointer ScriptParser::ReadGizmoObject(std::string_view type, Options_Layer* layer, Options_Page* page) {
    constexpr int defaultExtent = 100;
    if (IsTooDeep()) return nullptr;
    GizmoPointer gizmo = screens.reader->CreateGizmo(type);
    if (!gizmo) {
        Warn(FormatText("undefined gizmo type %s", UpperCase(type).c_str()));
        lines.SkipBlock();
        return nullptr;
    }
    gizmo->Attach(&screens, layer, page);
    GivenLayout given;
    ReadBlock([&] {
        std::string value;
        if (ReadGizmoLayout(*gizmo, given) || ReadGizmoTexts(*gizmo)) return;
        if (lines.HasKey("NAME")) return ReadName(*gizmo);
        if (lines.Text("FRIENDGIZMO", value)) return gizmo->AddFriendGizmo(value);
        if (lines.Text("ACTIONS", value)) return ReadActions(*gizmo, value);
        if (lines.Text("CHILD", value)) {
            if (GizmoPointer child = ReadGizmoObject(value, layer, page)) gizmo->AddChild(std::move(child));
        } else if (lines.Contains("CUSTOMDATA")) {
            // The end of a block that nobody reads must not pass for the widget's own.
            const int lineNumber = lines.GetLineNumber();
            if (!gizmo->ReadCustomData(lines) && lines.GetLineNumber() == lineNumber) lines.SkipBlock();
        }
    });
    const auto keep = [&](std::string_view key, std::string& shown, bool translated) {
        gizmo->givenTexts.push_back({key, shown});
        if (translated) shown = TranslateText(shown);
    };
    for (const auto& [key, caption] : captionKeys) keep(key, (*gizmo).*caption, key == captionKeys[0].key);
    for (size_t i = 0; i < toolTipKeys.size(); ++i) keep(toolTipKeys[i], gizmo->toolTip.lines[i], true);
    gizmo->LoadedFromScript();
    if (gizmo->Width() <= 0 || gizmo->Height() <= 0) gizmo->SetSize(defaultExtent, defaultExtent);
    return gizmo;
}

// True when the line holds nothing else.
bool ScriptParser::ReadGizmoLayout(Options_BaseGizmo& gizmo, GivenLayout& given) {
    if (const auto rect = ReadPlaceAndSize()) gizmo.SetRect(*rect), given.size = true;
    if (const auto corner = ReadPoint("POSITION")) gizmo.MoveTo(*corner);
    if (const auto size = ReadPoint("WIDTH_HEIGHT")) gizmo.SetSize(size->x, size->y), given.size = true;
    if (const auto pairs = ReadTwoPoints("POS2-OFFSET")) {
        gizmo.offsetPairs.push_back({pairs->left, pairs->top});
        gizmo.offsetPairs.push_back({pairs->right, pairs->bottom});
        given.offsets = true;
    }
    if (const auto pair = ReadPoint("OFFSET")) gizmo.offsetPairs.push_back(*pair);
    std::string name;
    if (!lines.Text("ATTRIBUTESET", name)) return false;
    gizmo.attributes = screens.FindAttributeSet(name);
    gizmo.ApplyAttributeLayout(!given.size, !given.offsets);
    return true;
}

// True when the line holds nothing but one of the widget's texts.
bool ScriptParser::ReadGizmoTexts(Options_BaseGizmo& gizmo) {
    GizmoToolTip& tip = gizmo.toolTip;
    lines.Colour("ToolTipBGColorARGB", tip.backgroundColour);
    lines.Colour("ToolTipFontColorARGB", tip.fontColour);
    lines.Ints("ToolTipTextJustification", tip.justification);
    lines.Floats("ToolTipFontScale", tip.fontScaleX, tip.fontScaleY);

    for (const auto& [key, caption] : captionKeys)
        if (lines.Text(key, gizmo.*caption)) return true;
    for (size_t i = 0; i < toolTipKeys.size(); ++i)
        if (lines.Text(toolTipKeys[i], tip.lines[i])) return true;
    if (lines.Text("ToolTipBGMap", tip.backgroundMap)) {
        if (TextEqualNoCase(tip.backgroundMap, "none")) tip.backgroundMap.clear();
        return true;
    }
    if (std::string letter; lines.Text("JUSTIFICATION", letter)) {
        if (letter == "l") gizmo.justification = Justify::left;
        if (letter == "r") gizmo.justification = Justify::right;
        if (letter == "c") gizmo.justification = Justify::centre;
        return true;
    }
    return lines.Text("ToolTipFont", tip.font);
}

void ScriptParser::ReadActions(Options_BaseGizmo& gizmo, std::string_view listName) {
    ActionList unwanted, *actions = &unwanted;
    for (const auto& [name, list] : actionListNames)
        if (TextEqualNoCase(name, listName)) actions = &(gizmo.*list);
    ReadBlock([&] {
        for (const auto& [key, kind, named] : actionKeys)
            if (std::string name; named ? lines.Text(key, name) : lines.HasKey(key))
                actions->push_back({kind, name});
    });
}
