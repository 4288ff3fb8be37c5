#include "ui/script/treewriter.h"

#include <algorithm>

#include "render/font.h"
#include "ui/optionsscreens.h"
#include "ui/script/scriptkeys.h"
#include "ui/script/scriptwriter.h"
#include "ui/script/widgetwriter.h"

namespace {

// --- comments, decorated with the block and line characters of code page 437 ----------------------

void WriteBox(ScriptWriter& out, std::string title) {
    constexpr size_t width = 74;
    title.resize(width - 2, ' ');
    const std::string blanks(width - 2, ' ');
    out.WriteLine("//" + std::string(width, '\xDC'));
    for (const std::string& row : {blanks, title, blanks}) out.WriteLine("//\xDD" + row + '\xDE');
    out.WriteLine("//" + std::string(width, '\xDF'));
}

void WriteBanner(ScriptWriter& out) {
    WriteBox(out, " Options Screens Configuration File");
    WriteBox(out, " Written by the menu builder, which keeps no comments.");
    out.WriteLine();
}

constexpr size_t sectionWidth = 21, layerWidth = 47;

void WriteHeading(ScriptWriter& out, std::string_view title, size_t width = sectionWidth) {
    const std::string rule(width, '\xC4');
    out.WriteLine("//\xDA" + rule + '\xBF');
    out.WriteLine(std::string("//\xB3   ").append(title));
    out.WriteLine("//\xC0" + rule + '\xD9');
}

void WriteSpacedHeading(ScriptWriter& out, std::string_view title, size_t width = sectionWidth) {
    out.WriteLine("  ");
    WriteHeading(out, title, width);
    out.WriteLine("  ");
}

// --- definitions ----------------------------------------------------------------------------------

void WriteResolution(ScriptWriter& out, MenuSize size) {
    out.WriteLine();
    out.WriteInt("Screen_Rez_X", size.width);
    out.WriteInt("Screen_Rez_Y", size.height);
    out.WriteLine();
}

void WriteSourceArchives(ScriptWriter& out, const Options_Screens& screens, ScriptFile file) {
    WriteHeading(out, "Source MAS Files");
    out.WriteLine();
    for (const OptionsArchiveEntry& entry : screens.archives)
        if (entry.script == file) out.WriteText("Source_MAS", entry.file);
    out.WriteLine();
}

void WriteFonts(ScriptWriter& out, const Options_Screens& screens, ScriptFile file) {
    WriteHeading(out, "Fonts");
    for (const auto& font : screens.fonts) {
        if (font->script != file) continue;
        out.BeginBlock("OptionsFont", font->name);
        out.WriteText("File", font->file);
        out.WriteColour("ColorARGB", font->colour);
        out.WriteFloatPair("Scale", font->scaleX, font->scaleY);
        if (font->font && font->font->IsTrueType()) {
            out.WriteInt("PointSize", font->pointSize);
            out.WriteInt("Weight", font->weight);
            out.WriteColour("OutlineARGB", font->outlineColour);
        }
        out.EndBlock();
    }
}

void WritePlaceAndSize(ScriptWriter& out, const MenuRect& rect) {
    out.WriteIntQuad("Pos-w-h", rect.left, rect.top, rect.Width(), rect.Height());
}

void BeginFrame(ScriptWriter& out, std::string_view key, std::string_view value, const OptionsFrame& frame) {
    out.BeginBlock(key, value);
    WritePlaceAndSize(out, frame);
    if (frame.surface) out.WriteText("Surface", frame.surface->name);
}

void WriteFrame(ScriptWriter& out, const OptionsFrame& frame) {
    if (!frame.surface) return;
    BeginFrame(out, "Frame", "X", frame);
    if (frame.animationStep != OptionsFrame::defaultStep)
        out.WriteText("AnimDelta", FormatText("%f", frame.animationStep));
    if (frame.animationRule != 0) out.WriteText("AnimRule", FormatText("%d", frame.animationRule));
    for (int step = 0; const OptionsFrame& subFrame : frame.subFrames) {
        BeginFrame(out, "SubAnimFrame", FormatText("%d", ++step), subFrame);
        out.EndBlock();
    }
    out.EndBlock();
}

void WriteAttributeSets(ScriptWriter& out, const Options_Screens& screens, ScriptFile file) {
    WriteHeading(out, "Attribute Sets");
    for (const auto& set : screens.attributeSets) {
        if (set->script != file) continue;
        out.BeginBlock("AttributeSet", set->name);
        if (const auto [width, height] = set->GetSize(); width > 0 || height > 0)
            out.WriteIntPair("Size", width, height);
        for (const auto [x, y] : set->offsetPairs) out.WriteIntPair("Offset_Pair", x, y);
        for (size_t i = 0; i < set->sounds.size(); ++i)
            out.WriteText(soundKeys[std::min(i, soundKeys.size() - 1)], set->sounds[i]);
        for (size_t i = 0; i < fontKeys.size(); ++i) out.WriteText(fontKeys[i], set->fonts[i]);
        for (const OptionsFrame& frame : set->frames) WriteFrame(out, frame);
        out.EndBlock();
    }
}

// --- layers, pages and commands -------------------------------------------------------------------

void WritePage(ScriptWriter& out, const Options_Page& page) {
    out.BeginBlock("Page", page.GetName());
    if (page.Width() != -1 || page.Height() != -1) WritePlaceAndSize(out, page);
    out.WriteText("Name", page.GetName());
    if (const OptionsSurface* picture = page.GetBackground()) out.WriteText("Surface", picture->name);
    out.WriteText("EnterTarget", page.enterTarget);
    out.WriteText("ESCTarget", page.escapeTarget);
    for (const GizmoPointer& gizmo : page.gizmos) WriteGizmo(out, *gizmo, page);
    // Must come last: widgets that are read after it are added to the page that it names.
    out.WriteText("Page_Pointer", page.pagePointer);
    out.EndBlock();
}

void WriteLayer(ScriptWriter& out, const Options_Layer& layer) {
    const char* type = layer.GetType() == Options_Layer::modal ? "MODAL" : "NORMAL";
    WriteSpacedHeading(out, layer.GetName(), layerWidth);
    out.BeginBlock("Layer", TextEqualNoCase(layer.typeText, type) ? layer.typeText : type);
    out.WriteText("Name", layer.GetName());
    out.WriteText("Sound_Focus", layer.focusSound);
    out.WriteText("Sound_LostFocus", layer.lostFocusSound);
    for (const GizmoPointer& gizmo : layer.gizmos) WriteGizmo(out, *gizmo, layer);
    for (const auto& page : layer.pages) WritePage(out, *page);
    out.EndBlock();
}

void WriteGlobalGizmos(ScriptWriter& out, const Options_Screens& screens) {
    WriteSpacedHeading(out, "Global Gizmos");
    for (const GizmoPointer& gizmo : screens.screenGizmos) WriteGizmo(out, *gizmo, {});
}

void WriteCommands(ScriptWriter& out, Options_Screens& screens, const ScriptRecord& record) {
    const auto write = [&](std::string_view key, std::string_view name) {
        constexpr std::string_view changedWithoutQuotes = "\"/{}()";
        if (name.find_first_of(changedWithoutQuotes) != name.npos || name.ends_with(' '))
            out.WriteText(key, UpperCase(name));
        else if (!name.empty())
            out.WriteLine(std::string(key).append("=") + UpperCase(name));
    };
    WriteSpacedHeading(out, "OSC Commands");
    write("DoPage", screens.startPages.start);
    write("MAINMENU", screens.startPages.mainMenu);
    write("MultiplayerDoPage", screens.startPages.multiplayerStart);
    write("MultiplayerMAINMENU", screens.startPages.multiplayerMainMenu);
    if (screens.loadingScreenPage) write("LoadingScreenPage", screens.loadingScreenPage->GetName());
    if (const OptionsFont* font = screens.GetDefaultFont()) write("SystemFont", font->name);
    for (const std::string& name : record.disabledGizmos) out.WriteText("Disable_Gizmo", name);
    for (const auto& [key, colour] : GetBuilderColourKeys(screens.builderSettings))
        out.WriteInt(key, int(*colour));
    out.WriteInt("Builder_Max_Menuitems", screens.builderSettings.maxMenuItems);
    out.WriteInt("Builder_Verbose", screens.builderSettings.verbose);
}

}  // namespace

WrittenScript WriteTree(Options_Screens& screens, const ScriptRecord& record, ScriptFile file) {
    WrittenScript written;
    ScriptWriter out;
    WriteBanner(out);
    // The core script gets the same resolution: if it had another one, it would not be written.
    WriteResolution(out, designSize);
    WriteSourceArchives(out, screens, file);
    WriteFonts(out, screens, file);
    WriteAttributeSets(out, screens, file);
    for (const auto& layer : screens.layers) {
        if (layer->script != file) continue;
        WriteLayer(out, *layer);
        for (const auto& page : layer->pages) written.pageNames.push_back(page->GetName());
    }
    if (file == ScriptFile::ui) {
        WriteGlobalGizmos(out, screens);
        WriteCommands(out, screens, record);
    }
    written.text = out.GetText();
    return written;
}
