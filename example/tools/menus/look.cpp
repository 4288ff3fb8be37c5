#include "look.h"

#include "foundation/text.h"
#include "kit/cards.h"

using namespace colour;

namespace {

constexpr float cornerRadius = 4, middle = rowHeight / 2.0f;
constexpr int arrowWidth = 24, thumbHeight = 36;

std::string Sized(std::string_view name, int width, int height) {
    return FormatText("%s_%dx%d", std::string(name).c_str(), width, height);
}

std::string Hex(const Paint& paint) {
    return FormatText("%02x%02x%02x", int(paint.r * 255), int(paint.g * 255), int(paint.b * 255));
}

}  // namespace

void PaintArrow(Picture& picture, float x, float y, float dx, float dy, const Paint& paint) {
    constexpr float depth = 2.25f, spread = 4.5f;
    PaintStroke(picture,
                {{x - dx * depth - dy * spread, y - dy * depth - dx * spread},
                 {x + dx * depth, y + dy * depth},
                 {x - dx * depth + dy * spread, y - dy * depth + dx * spread}},
                2, paint);
}

void PaintTick(Picture& picture, float x, float y, const Paint& paint) {
    PaintStroke(picture, {{x - 5, y}, {x - 1.5f, y + 3.5f}, {x + 5, y - 4}}, 2.2f, paint);
}

void PaintCross(Picture& picture, float x, float y, const Paint& paint) {
    for (const float slope : {-4.0f, 4.0f})
        PaintStroke(picture, {{x - 4, y - slope}, {x + 4, y + slope}}, 2.2f, paint);
}

void PaintTile(Picture& picture, const Paint& paint) {
    // Transparent pixels of the same colour keep the corners from fraying when the picture is scaled.
    picture.Fill([&](float, float) { return Paint{paint.r, paint.g, paint.b, 0}; });
    PaintBox(picture, {0, 0, float(picture.Width()), float(picture.Height())}, cornerRadius, paint);
}

// --- what has been asked for ------------------------------------------------------------------------

std::string Look::Paint(const std::string& name, int width, int height, const Painter& painter) {
    const std::string file = name.find('.') == std::string::npos ? name + ".tga" : name;
    if (!pictures.contains(file)) {
        Picture picture = MakeClearPicture(width, height);
        painter(picture);
        SpreadColours(picture);
        pictures[file] = EncodeAs(picture, file);
        sizes[file] = {width, height};
    }
    return file;
}

const Style& Look::Define(Style style) {
    const std::string name = style.name;
    return styles.try_emplace(name, std::move(style)).first->second;
}

std::vector<PackedFile> Look::GetPictures() const {
    std::vector<PackedFile> files;
    for (const auto& [name, bytes] : pictures) files.push_back({name, bytes});
    return files;
}

std::string Look::WriteStyles() const {
    const auto writePicture = [&](const std::string& file, const char* indent) {
        const auto [width, height] = sizes.at(file);
        return FormatText("%sPOS-W-H=(0, 0, %d, %d)\n%sSURFACE=\"%s\"\n", indent, width, height, indent,
                          file.c_str());
    };
    std::string script;
    for (const auto& [name, style] : styles) {
        script += FormatText("ATTRIBUTESET=\"%s\"\n{\n", name.c_str());
        if (style.clicks) script += "  SOUND_CLICK=\"click.wav\"\n";
        for (size_t i = 0; i < style.fonts.size(); ++i)
            script += FormatText("  FONT%zu=\"%s\"\n", i + 1, GetFontName(style.fonts[i]).c_str());
        for (const auto [x, y] : style.offsets) script += FormatText("  OFFSET_PAIR=(%d, %d)\n", x, y);
        for (const std::string& frame : style.frames) {
            size_t end = frame.find('|');
            script += "  FRAME=\"X\"\n  {\n" + writePicture(frame.substr(0, end), "    ");
            for (int step = 1; end != std::string::npos; ++step) {
                const size_t begin = end + 1;
                end = frame.find('|', begin);
                script += FormatText("    SUBANIMFRAME=\"%d\"\n    {\n%s    }\n", step,
                                     writePicture(frame.substr(begin, end - begin), "      ").c_str());
            }
            script += "  }\n";
        }
        script += "}\n";
    }
    return script;
}

// --- texts and buttons ------------------------------------------------------------------------------

std::string Look::Tile(int width, int height, const ::Paint& paint) {
    if (paint.a == 0) return Paint("clear", 4, 4, [](Picture&) {});
    return Paint(Sized("tile" + Hex(paint), width, height), width, height,
                 [&](Picture& picture) { PaintTile(picture, paint); });
}

const Style& Look::Text(Type type) { return Define({.name = "Text" + GetFontName(type), .fonts = {type}}); }

const Style& Look::Plate(const std::string& picture, int width, int height) {
    return Define({picture.substr(0, picture.find('.')), width, height, {}, {}, {picture}});
}

const Style& Look::RowLabel(int width) {
    return Define({Sized("RowLabel", width, rowHeight),
                   width,
                   rowHeight,
                   {Type::muted},
                   {{padding, 0}},
                   {Tile(width, rowHeight, tile)}});
}

// States: at rest, pressed, under the pointer, both, disabled. Fonts: at rest, under the pointer, pressed,
// disabled.
const Style& Look::Push(Button kind, int width, int height) {
    constexpr ::Paint none{0, 0, 0, 0}, brightGold{1, 0.82f, 0.3f}, darkGold{0.8f, 0.57f, 0.05f};
    const auto define = [&](const char* name, std::vector<Type> fonts, const std::string& rest,
                            const std::string& over, const std::string& pressed,
                            const std::string& disabled) -> const Style& {
        return Define({Sized(name, width, height),
                       width,
                       height,
                       fonts,
                       {},
                       {rest, pressed, over, pressed, disabled},
                       true});
    };
    const auto flat = [&](const ::Paint& paint) { return Tile(width, height, paint); };
    const auto outline = [&](const ::Paint& paint) {
        return Paint(Sized("edge" + Hex(paint), width, height), width, height, [&](Picture& picture) {
            const float right = float(width) - 1, bottom = float(height) - 1;
            for (const Area& edge : {Area{0, 0, right + 1, 2}, Area{0, bottom - 1, right + 1, 2},
                                     Area{0, 0, 2, bottom + 1}, Area{right - 1, 0, 2, bottom + 1}})
                PaintBox(picture, edge, 0, paint);
        });
    };
    using enum Type;
    switch (kind) {
        case Button::primary:
            return define("Primary", {onGold, onGold, onGold, strongFaint}, flat(gold), flat(brightGold),
                          flat(darkGold), flat(well));
        case Button::tab:
            return define("Tab", {strong, strongAccent, strongAccent, strongFaint}, flat(none), flat(none),
                          flat(tile), flat(none));
        case Button::overlay:
            return define("Overlay", {strong, strong, strong, strongFaint}, flat(none), outline(gold),
                          outline(white), flat(none));
        case Button::plain:
            break;
    }
    return define("Button", {strong, strong, strongAccent, strongFaint}, flat(hover), flat(line), flat(tile),
                  flat(well));
}

// --- rows that change a setting ---------------------------------------------------------------------

// Offsets: the corners of the value, the label, the two arrows and the second value. States: at rest, after
// a step, under the pointer, down pressed, up pressed, disabled, second value pressed.
const Style& Look::Spin(int width, int field, int second) {
    const int down = width - field, up = width - arrowWidth - 4, value = down + arrowWidth;
    const std::string name = Sized(second ? "SpinPair" + std::to_string(second) : "Spin", width, field);
    const auto frame = [&](const char* state, const ::Paint& background, const ::Paint& left,
                           const ::Paint& right) {
        return Paint(name + state, width, rowHeight, [&](Picture& picture) {
            PaintTile(picture, background);
            PaintArrow(picture, float(down + arrowWidth / 2), middle, -1, 0, left);
            PaintArrow(picture, float(up + arrowWidth / 2), middle, 1, 0, right);
        });
    };
    const std::string over = frame("_over", hover, gold, gold);
    Style style{name,
                width,
                rowHeight,
                {Type::body, Type::muted, Type::faint},
                {{value, 0},
                 {up, rowHeight},
                 {padding, 0},
                 {down - second, rowHeight},
                 {down - 4, 0},
                 {value + 8, rowHeight},
                 {up - 8, 0},
                 {width, rowHeight}},
                {frame("", tile, muted, muted), over, over, frame("_down", hover, white, line),
                 frame("_up", hover, line, white), frame("_off", well, tile, tile), over},
                true};
    if (second) style.offsets.insert(style.offsets.end(), {{down - second, 0}, {down - 4, rowHeight}});
    return Define(style);
}

// Only the track is the widget, since a press anywhere on it moves the knob. Offsets: the track's corners,
// and the value's text behind it. Frames: at rest, under the pointer, the filled part, the knob.
const Style& Look::Slider(int width) {
    constexpr int knob = 14, textTop = 7;
    const std::string name = Sized("Slider", width, rowHeight);
    const auto track = [&](const char* state, const ::Paint& paint) {
        return Paint(name + state, width, rowHeight, [&](Picture& picture) {
            PaintBox(picture, {knob / 2.0f, middle - 2, float(width - knob), 4}, 2, paint);
        });
    };
    const std::string disc = Paint("knob", knob, knob, [](Picture& picture) {
        PaintDisc(picture, knob / 2.0f, knob / 2.0f, knob / 2.0f, white);
    });
    return Define({name,
                   width,
                   rowHeight,
                   {Type::body, Type::muted},
                   {{knob / 2, 0}, {width - knob / 2, rowHeight}, {width + 6, textTop}},
                   {track("", line), track("_over", faint), track("_full", gold), disc},
                   true});
}

std::string Look::Switch(int width, bool on, const ::Paint& background, bool enabled) {
    const std::string name = Sized((on ? "on" : "off") + Hex(background), width, rowHeight);
    return Paint(name, width, rowHeight, [&](Picture& picture) {
        const Area groove{float(width - padding - 34), middle - 9, 34, 18};
        PaintTile(picture, background);
        PaintBox(picture, groove, 9, on ? gold : enabled ? line : tile);
        PaintDisc(picture, groove.x + (on ? 25 : 9), middle, 6.5f, on ? night : enabled ? muted : line);
    });
}

// Offsets: the corners of what takes a click, and of the label. States: on, off, each under the pointer,
// disabled.
const Style& Look::CheckBox(int width) {
    return Define({Sized("CheckBox", width, rowHeight),
                   width,
                   rowHeight,
                   {Type::body, Type::muted},
                   {{0, 0}, {width, rowHeight}, {padding, 0}, {width, rowHeight}},
                   {Switch(width, true, tile), Switch(width, false, tile), Switch(width, true, hover),
                    Switch(width, false, hover), Switch(width, false, well, false)},
                   true});
}

// A button that is pressed while it is on.
const Style& Look::Toggle(int width) {
    return Define({Sized("Toggle", width, rowHeight),
                   width,
                   rowHeight,
                   {Type::muted, Type::body, Type::body, Type::faint},
                   {{padding, 0}, {width, rowHeight}},
                   {Switch(width, false, tile), Switch(width, true, tile), Switch(width, false, hover),
                    Switch(width, true, hover), Switch(width, false, well, false)},
                   true});
}

const Style& Look::Input(int width) {
    const std::string name = Sized("Input", width, rowHeight);
    const std::string field = Paint(name, width, rowHeight, [&](Picture& picture) {
        PaintTile(picture, line);
        PaintBox(picture, {1, 1, float(width - 2), rowHeight - 2}, cornerRadius - 1, night);
    });
    return Define(
        {name, width, rowHeight, {Type::body}, {{padding, 0}, {width - padding, rowHeight}}, {field}});
}

// --- lists ------------------------------------------------------------------------------------------

std::string Look::Well(int width, int height) { return Tile(width, height, well); }

std::string Look::Thumb() {
    return Paint("thumb", scrollBarWidth, thumbHeight, [](Picture& picture) {
        PaintBox(picture, {5, 0, 6, thumbHeight}, 3, faint);
    });
}

// Offsets: the corners of the thumb's track and of the rows. Frames: three states, the thumb, the bar behind
// a row. Fonts: a row, the selected one, the one under the pointer.
const Style& Look::List(int width, int height) {
    constexpr int inset = 4, firstText = 8;
    const int bar = width - scrollBarWidth;
    const std::string background = Well(width, height);
    return Define({Sized("List", width, height),
                   width,
                   height,
                   {Type::body, Type::accent, Type::body},
                   {{bar, inset}, {width, height - inset}, {inset, firstText}, {bar, height}},
                   {background, background, background, Thumb(), Tile(bar - inset, listRowHeight - 2, tile)},
                   true});
}

// The offset pairs are the corners of four areas: two arrows (empty, since these boxes have none), the items,
// and the thumb's track.
const Style& Look::ScrollBox(const std::string& name, int width, int height,
                             std::vector<std::string> itemFrames, bool background) {
    constexpr size_t states = 5;
    const int inset = background ? 4 : 0, bar = width - scrollBarWidth;
    std::vector<std::string> frames(states, background ? Well(width, height) : Tile(0, 0, {0, 0, 0, 0}));
    frames.push_back(Thumb());
    frames.insert(frames.end(), itemFrames.begin(), itemFrames.end());
    return Define({Sized(name, width, height),
                   width,
                   height,
                   {Type::body, Type::accent, Type::body, Type::muted},
                   {{0, 0},
                    {0, 0},
                    {0, 0},
                    {0, 0},
                    {inset, inset},
                    {bar, height - inset},
                    {bar, inset},
                    {width, height - inset}},
                   frames,
                   true});
}

namespace {

using Mark = std::function<void(Picture&, float x, float y)>;

// For each mark a row at rest, and one under the pointer.
std::vector<std::string> PaintRows(Look& look, const char* name, int boxWidth,
                                   const std::vector<Mark>& marks) {
    const int width = boxWidth - Look::scrollBarWidth - 4;
    std::vector<std::string> frames;
    for (const Mark& mark : marks)
        for (const Paint& background : {well, tile})
            frames.push_back(
                look.Paint(Sized(name + std::to_string(frames.size()), width, Look::listRowHeight), width,
                           Look::listRowHeight, [&](Picture& picture) {
                               PaintTile(picture, background);
                               mark(picture, 10, Look::listRowHeight / 2.0f);
                           }));
    return frames;
}

}  // namespace

// Rows: a leaf, the selected leaf, a closed branch, an open one.
const Style& Look::Tree(int width, int height) {
    return ScrollBox("Tree", width, height,
                     PaintRows(*this, "tree", width,
                               {[](Picture& row, float x, float y) { PaintDisc(row, x, y, 2, line); },
                                [](Picture& row, float x, float y) { PaintDisc(row, x, y, 5, gold); },
                                [](Picture& row, float x, float y) { PaintArrow(row, x, y, 1, 0, muted); },
                                [](Picture& row, float x, float y) { PaintArrow(row, x, y, 0, 1, muted); }}));
}

// Rows: wanted, demanded, shut out, not asked about.
const Style& Look::CheckList(int width, int height) {
    return ScrollBox("CheckList", width, height,
                     PaintRows(*this, "check", width,
                               {[](Picture& row, float x, float y) { PaintTick(row, x, y, gold); },
                                [](Picture& row, float x, float y) { PaintTick(row, x, y, green); },
                                [](Picture& row, float x, float y) { PaintCross(row, x, y, red); },
                                [](Picture& row, float x, float y) { PaintDisc(row, x, y, 2, line); }}));
}
