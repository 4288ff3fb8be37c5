// A script's headers and definitions.
#include "ui/script/scriptparser.h"

#include <algorithm>

#include "ui/script/scriptkeys.h"

namespace {

constexpr int noState = -1;

}  // namespace

ScriptParser::ScriptParser(Reading& shared, std::string_view path, ScriptFile scriptFile, std::string content)
    : reading(shared),
      screens(shared.screens),
      folder(StripToFolder(path)),
      text(std::move(content)),
      file(scriptFile) {}

std::optional<ScriptParser> ScriptParser::OpenScript(Reading& reading, std::string_view path,
                                                     ScriptFile file) {
    if (path.empty()) return std::nullopt;
    reading.screens.MountFolder(StripToFolder(path));
    std::optional<std::string> content = ReadTextFile(path);
    if (!content) return std::nullopt;
    return ScriptParser(reading, path, file, std::move(*content));
}

bool ScriptParser::IsTooDeep() {
    constexpr int deepest = 32;
    if (depth < deepest) return false;
    Warn("blocks nested too deeply");
    lines.SkipBlock();
    return true;
}

// --- places ---------------------------------------------------------------------------------------

void ScriptParser::ReadResolution() {
    constexpr int largest = 32767;
    MenuSize& size = file == ScriptFile::core ? reading.record.coreSize : designSize;
    for (const auto& [key, extent] : {std::pair("Screen_Rez_X", &size.width), {"Screen_Rez_Y", &size.height}})
        if (int value = 0; lines.Ints(key, value) && value > 0 && value <= largest) *extent = value;
}

MenuPoint ScriptParser::Scale(float x, float y) const {
    const MenuSize own = file == ScriptFile::core ? reading.record.coreSize : MenuSize();
    const auto scale = [](float value, int from, int to) {
        return ToPixel(from > 0 ? value * (float(to) / float(from)) : value);
    };
    return {scale(x, own.width, designSize.width), scale(y, own.height, designSize.height)};
}

std::optional<MenuPoint> ScriptParser::ReadPoint(std::string_view key) const {
    float x = 0, y = 0;
    return lines.Floats(key, x, y) ? std::optional(Scale(x, y)) : std::nullopt;
}

std::optional<MenuRect> ScriptParser::ReadTwoPoints(std::string_view key) const {
    float x1 = 0, y1 = 0, x2 = 0, y2 = 0;
    if (!lines.Floats(key, x1, y1, x2, y2)) return std::nullopt;
    const MenuPoint first = Scale(x1, y1), second = Scale(x2, y2);
    return MenuRect{first.x, first.y, second.x, second.y};
}

std::optional<MenuRect> ScriptParser::ReadPlaceAndSize() const {
    const std::optional<MenuRect> values = ReadTwoPoints("POS-W-H");
    if (!values) return std::nullopt;
    return MenuRect::At(values->left, values->top, values->right, values->bottom);
}

std::optional<MenuRect> ScriptParser::ReadRectangle() const {
    float top = 0, bottom = 0, left = 0, right = 0;
    if (!lines.Floats("LOCATION", top, bottom, left, right)) return ReadPlaceAndSize();
    const MenuPoint first = Scale(left, top), second = Scale(right, bottom);
    return MenuRect{first.x, first.y, second.x, second.y};
}

// --- headers --------------------------------------------------------------------------------------

void ScriptParser::ReadHeaders() {
    constexpr int headerLines = 33;
    lines = ScriptLines(text);
    for (int i = 0; i < headerLines && lines.ReadLine(); ++i) {
        ReadResolution();
        if (std::string name; lines.Text("SOURCE_MAS", name) && !screens.OpenUIArchive(name, folder, file))
            Warn(FormatText("Could Not Load MAS file %s (line %d)", name.c_str(), lines.GetLineNumber()));
    }
}

// --- definitions ----------------------------------------------------------------------------------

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
        // Under the name by which the widgets will ask for it.
        set.fonts[i] = name.substr(0, name.find(".BMP"));
        screens.LoadFont(set.fonts[i]);
    }
}

// The frame is made as soon as it has a picture and a rectangle.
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
