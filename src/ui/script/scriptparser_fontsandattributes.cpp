// A script's fonts, and the attribute sets with their sounds and pictures.
#include <algorithm>

#include "ui/script/scriptkeys.h"
#include "ui/script/scriptparser.h"

namespace {

constexpr int noState = -1;

}  // namespace

void ScriptParser::ReadDefinitions() {
    lines = ScriptLines(text);
    for (std::string name; lines.ReadLine() && !lines.Text("LAYER", name);) {
        if (lines.Text("OPTIONSFONT", name) && !screens.FindFont(name))
            ReadFont(name);
        else if (lines.Text("ATTRIBUTESET", name) && !screens.FindAttributeSet(name))
            ReadAttributeSet(name);
    }
}

void ScriptParser::ReadFont(std::string_view name) {
    auto font = std::make_unique<OptionsFont>();
    font->name = name;
    font->script = file;
    ReadBlock([&] {
        lines.Text("FILE", font->file);
        lines.Colour("COLORARGB", font->colour);
        lines.Floats("SCALE", font->scaleX, font->scaleY);
        lines.Ints("POINTSIZE", font->pointSize);
        lines.Ints("WEIGHT", font->weight);
        lines.Colour("OUTLINEARGB", font->outlineColour);
    });
    if (font->Load()) screens.fonts.push_back(std::move(font));
}

void ScriptParser::ReadAttributeSet(std::string_view name) {
    Options_GizmoBaseAttributes& set = screens.AppendAttributeSet(name);
    set.script = file;
    ReadBlock([&] {
        if (std::string any; lines.Text("FRAME", any)) return ReadFrame(set, noState);
        ReadSetSound(set);
        ReadSetFont(set);
        if (const auto size = ReadPoint("SIZE")) set.SetSize(size->x, size->y);
        if (const auto pair = ReadPoint("OFFSET_PAIR")) set.offsetPairs.push_back(*pair);
        if (const auto pairs = ReadTwoPoints("SECONDARYOFFSET")) {
            set.SetOffsetPair(0, {pairs->left, pairs->top});
            set.SetOffsetPair(1, {pairs->right, pairs->bottom});
        }
    });
}

void ScriptParser::ReadSetSound(Options_GizmoBaseAttributes& set) {
    std::string sound;
    for (int i = 0; i < int(soundKeys.size()); ++i) {
        if (!lines.Text(soundKeys[size_t(i)], sound)) continue;
        set.SetSound(i < GizmoSound::firstAuxiliary ? i : int(set.sounds.size()), sound);
        screens.RegisterSound(sound);
    }
}

void ScriptParser::ReadSetFont(Options_GizmoBaseAttributes& set) {
    std::string name;
    for (size_t i = 0; i < fontKeys.size(); ++i) {
        if (!lines.Text(fontKeys[i], name) && !(i == 0 && lines.Text("FONT", name))) continue;
        // The font is loaded under the name by which the widgets ask for it.
        set.fonts[i] = name.substr(0, name.find(".BMP"));
        screens.LoadFont(set.fonts[i]);
    }
}

// Reads a frame of an attribute set. The frame is added as soon as both its picture and its rectangle are
// known.
void ScriptParser::ReadFrame(Options_GizmoBaseAttributes& set, int parentState) {
    if (IsTooDeep()) return;
    std::optional<MenuRect> rect;
    std::string picture, value;
    bool tried = false, made = false, opened = false;
    int state = noState, rule = OptionsFrame::playOnce;
    float step = 0;
    ++depth;
    for (int64_t braces = 0; (!opened || braces > 0) && lines.ReadLine();) {
        opened |= lines.Contains("{");
        braces += std::ranges::count(lines.Line().Text(), '{') - std::ranges::count(lines.Line().Text(), '}');
        if (const auto given = ReadRectangle()) rect = given;
        lines.Text("SURFACE", picture);
        if (lines.Text("ANIMDELTA", value)) step = std::strtof(value.c_str(), nullptr);
        if (lines.Text("ANIMRULE", value)) rule = std::atoi(value.c_str());
        if (!tried && rect && !picture.empty()) {
            tried = true;
            made = set.AddFrame(set.GetFrame(parentState), rect, picture, true) != nullptr;
            if (made && parentState == noState) state = int(set.frames.size()) - 1;
        }
        if (made && lines.Text("SUBANIMFRAME", value)) ReadFrame(set, state);
    }
    --depth;
    if (state == noState) return;
    OptionsFrame& frame = set.frames[size_t(state)];
    if (step > 0) frame.animationStep = step;
    frame.animationRule = rule;
}
