#include "ui/script/widgetwriter.h"

#include <algorithm>

#include "ui/optionsscreens.h"
#include "ui/script/scriptkeys.h"
#include "ui/script/scriptwriter.h"
#include "ui/widgets/picture.h"
#include "ui/widgets/text.h"

namespace {

// Gives the text that the script had given, whatever the running game shows in its place.
const std::string& GetGivenText(const Options_BaseGizmo& gizmo, std::string_view key,
                                const std::string& shown) {
    const auto found = std::ranges::find(gizmo.givenTexts, key, &GivenText::key);
    return found == gizmo.givenTexts.end() ? shown : found->text;
}

// A text widget without CAPTION1 would show a default word, so a caption that was emptied is written as a
// blank.
void WriteCaption(ScriptWriter& out, const Options_BaseGizmo& gizmo, const CaptionKey& caption) {
    const std::string& text = GetGivenText(gizmo, caption.key, gizmo.*caption.caption);
    if (caption.key != captionKeys[0].key || !dynamic_cast<const Options_Text*>(&gizmo))
        out.WriteText(caption.key, text);
    else if (text != withoutCaption)
        out.WriteText(caption.key, text.empty() ? " " : text);
}

void WriteToolTip(ScriptWriter& out, const Options_BaseGizmo& gizmo) {
    const GizmoToolTip& tip = gizmo.toolTip;
    const GizmoToolTip usual;
    for (size_t i = 0; i < toolTipKeys.size(); ++i)
        out.WriteText(toolTipKeys[i], GetGivenText(gizmo, toolTipKeys[i], tip.lines[i]));
    if (tip.backgroundColour != usual.backgroundColour)
        out.WriteColour("ToolTipBGColorARGB", tip.backgroundColour);
    if (tip.backgroundMap != usual.backgroundMap)
        out.WriteText("ToolTipBGMap", tip.backgroundMap.empty() ? "none" : tip.backgroundMap);
    if (tip.justification != usual.justification) out.WriteInt("ToolTipTextJustification", tip.justification);
    if (tip.font != usual.font) out.WriteText("ToolTipFont", tip.font);
    if (tip.fontScaleX != usual.fontScaleX || tip.fontScaleY != usual.fontScaleY)
        out.WriteFloatPair("ToolTipFontScale", tip.fontScaleX, tip.fontScaleY);
    if (tip.fontColour != usual.fontColour) out.WriteColour("ToolTipFontColorARGB", tip.fontColour);
}

void WriteActions(ScriptWriter& out, std::string_view listName, const ActionList& actions) {
    if (actions.empty()) return;
    out.BeginBlock("Actions", listName);
    for (const OptionsAction& action : actions)
        for (const auto& [key, kind, named] : actionKeys)
            if (kind == action.kind) out.WriteText(key, named ? action.name : "X");
    out.EndBlock();
}

// Some widgets grow to the size of what they show. The script keeps the size that it gave them.
MenuRect GetGivenRect(const Options_BaseGizmo& gizmo) {
    if (const auto* text = dynamic_cast<const Options_Text*>(&gizmo)) return text->GetRectBeforeGrowth();
    const auto* const picture = dynamic_cast<const Options_Picture*>(&gizmo);
    if (!picture) return gizmo.GetRect();
    const auto [width, height] = picture->GetGivenSize();
    return MenuRect::At(gizmo.left, gizmo.top, width, height);
}

}  // namespace

void WriteGizmo(ScriptWriter& out, const Options_BaseGizmo& gizmo, const MenuRect& holder,
                std::string_view blockKey) {
    out.BeginBlock(blockKey, gizmo.typeName);
    const MenuRect place = GetGivenRect(gizmo);
    out.WriteIntPair("Position", place.left - holder.left, place.top - holder.top);
    const MenuSize size{place.Width(), place.Height()};
    if (!gizmo.attributes || gizmo.attributes->GetSize() != size || size == MenuSize())
        out.WriteIntPair("Width_Height", size.width, size.height);
    for (const auto [x, y] : gizmo.offsetPairs) out.WriteIntPair("Offset", x, y);
    if (gizmo.attributes) out.WriteText("AttributeSet", gizmo.attributes->name);
    out.WriteText("Name", gizmo.GetName());
    for (const CaptionKey& caption : captionKeys) WriteCaption(out, gizmo, caption);
    if (gizmo.justification == Justify::left) out.WriteText("Justification", "l");
    if (gizmo.justification == Justify::right) out.WriteText("Justification", "r");
    WriteToolTip(out, gizmo);
    for (const auto& [name, list] : actionListNames) WriteActions(out, name, gizmo.*list);
    for (const std::string& name : gizmo.friendGizmoNames) out.WriteText("FriendGizmo", name);
    // Children without a type name are not written: the widget has made them for itself.
    for (const GizmoPointer& child : gizmo.children)
        if (!child->typeName.empty()) WriteGizmo(out, *child, holder, "Child");
    gizmo.WriteCustomData(out);
    // Custom data that the widget's type does not know is written as it was read. It belongs to another type,
    // which the widget may have had before and may get again.
    const std::string unknownData = GetGivenText(gizmo, customDataKey, {});
    if (!unknownData.empty()) out.WriteLine(unknownData + '\n');
    out.EndBlock();
}
