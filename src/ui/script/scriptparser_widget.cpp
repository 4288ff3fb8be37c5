// One widget of a script: its place, texts, tooltip and actions.
#include "ui/script/scriptkeys.h"
#include "ui/script/scriptparser.h"

GizmoPointer ScriptParser::ReadGizmoObject(std::string_view type, Options_Layer* layer, Options_Page* page) {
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
            // The widget is given this block alone. The block may be that of a type which the widget had
            // before, so it must not run on into the lines after it.
            const std::string block(TrimBlanks(lines.SkipBlock()));
            ScriptLines data(block);
            if (!data.ReadLine() || !gizmo->ReadCustomData(data))
                gizmo->givenTexts.push_back({customDataKey, block});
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

// True when the line gave the widget's place or size, and holds nothing else.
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
