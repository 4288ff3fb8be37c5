// One typeface in three cuts. The sheets are twice as large as the text, for screens finer than the design.
#include <array>

#include "foundation/text.h"
#include "look.h"

namespace {

constexpr float narrowing = 0.92f, sheetScale = 2;

struct Cut {
    const char* file;
    float size;  // of the em, in the design's units
    bool bold;
};
constexpr std::array<Cut, 6> cuts{{{"MenuText", 15, false},
                                   {"MenuStrong", 15, true},
                                   {"MenuSmall", 12, false},
                                   {"MenuHeading", 12, true},
                                   {"MenuTitle", 28, true},
                                   {"MenuMarked", 15, false}}};
enum { text, strong, small, heading, title, marked };

struct MenuFont {
    const char* name;
    size_t cut;
    Paint paint;
};
// In the order of `Type`.
constexpr std::array<MenuFont, 13> fonts{{{"Body", text, colour::white},
                                          {"Muted", text, colour::muted},
                                          {"Faint", text, colour::faint},
                                          {"Accent", text, colour::gold},
                                          {"Strong", strong, colour::white},
                                          {"StrongAccent", strong, colour::gold},
                                          {"StrongFaint", strong, colour::faint},
                                          {"OnGold", strong, colour::night},
                                          {"Heading", heading, colour::gold},
                                          {"Note", small, colour::muted},
                                          {"Title", title, colour::white},
                                          {"Selected", text, colour::night},
                                          {"Marked", marked, colour::white}}};

const Lettering& GetLetters(size_t cut) {
    static const auto all = [] {
        std::vector<Lettering> letters;
        for (const Cut& each : cuts) letters.emplace_back(each.size * sheetScale, narrowing, 1.5f, each.bold);
        return letters;
    }();
    return all[cut];
}

int ToByte(float part) { return int(part * 255 + 0.5f); }

// Three characters give way to what the server list shows: a password, a missing mod, an installed one.
Picture PaintMarkedFont(const Lettering& letters) {
    enum { lock = 185, cross, tick };
    constexpr Paint ink{1, 1, 1};
    const int width = int(letters.GetWidth('W')) + 6, height = int(letters.GetLineHeight()) + 4;
    return MakeFontSheet(width, height, 255, [&](Picture& picture, int character, const Area& cell) {
        if (character < lock || character > tick) {
            letters.Paint(picture, char32_t(character), cell.x, cell.y, ink);
            return int(letters.GetWidth(char32_t(character)) + 0.75f);
        }
        const float x = cell.x + 12, y = cell.y + cell.height / 2;
        if (character == lock) {
            PaintBox(picture, {x - 10, y - 3, 20, 15}, 3, ink);
            PaintStroke(picture,
                        {{x - 6, y - 3}, {x - 5, y - 10}, {x, y - 12}, {x + 5, y - 10}, {x + 6, y - 3}}, 3,
                        ink);
        }
        if (character == cross)
            for (const float slope : {-8.0f, 8.0f})
                PaintStroke(picture, {{x - 8, y - slope}, {x + 8, y + slope}}, 4, ink);
        if (character == tick) PaintStroke(picture, {{x - 10, y}, {x - 3, y + 7}, {x + 10, y - 8}}, 4, ink);
        return 24;
    });
}

// The glyphs that tell of upgrades, from 0xF2 on: an upgrade that is not owned, one that is owned, and one
// that is installed. Then the same three for an upgrade that the showroom shows.
constexpr const char* pipsFont = "MenuPips";
Picture PaintPips() {
    constexpr int first = 0xF2, kinds = 3, size = 36;
    return MakeFontSheet(size, size, 255, [](Picture& picture, int character, const Area& cell) {
        const int pip = character - first;
        if (pip < 0 || pip >= 2 * kinds) return 1;
        const Paint paints[kinds] = {colour::line, colour::muted, colour::gold};
        PaintDisc(picture, cell.x + 14, cell.y + size / 2, pip < kinds ? 7 : 11, paints[pip % kinds]);
        return 28;
    });
}

// The tooltips' font. Its lines are so high that the ground of a single line covers the text of the row
// below.
Picture PaintToolTipFont() {
    constexpr float size = 14, lineHeight = 25;
    const Lettering letters(size * sheetScale, narrowing, 1.5f, false);
    const int width = int(letters.GetWidth('W')) + 6, height = int(lineHeight * sheetScale) + 4;
    return MakeFontSheet(width, height, 255, [&](Picture& picture, int character, const Area& cell) {
        if (character >= 127 && character < 160) return 0;
        letters.Paint(picture, char32_t(character), cell.x,
                      cell.y + (cell.height - letters.GetLineHeight()) / 2, {1, 1, 1});
        return int(letters.GetWidth(char32_t(character)) + 0.75f);
    });
}

}  // namespace

std::string GetFontName(Type type) { return type == Type::pips ? pipsFont : fonts[size_t(type)].name; }

int MeasureText(Type type, std::string_view words) {
    constexpr float rounding = 0.25f;  // pixels that a sheet adds to a letter, on average
    const float width = GetLetters(fonts[size_t(type)].cut).GetWidth(words) + rounding * float(words.size());
    return int(width / sheetScale) + 1;
}

std::string WriteFonts() {
    std::string script;
    for (const auto& [name, cut, paint] : fonts) {
        constexpr float pointsPerPixel = 0.75f;  // of the face that stands in where no sheet can be read
        script += FormatText("OPTIONSFONT=\"%s\"\n{\n  FILE=\"%s\"\n  COLORARGB=(255, %d, %d, %d)\n", name,
                             cuts[cut].file, ToByte(paint.r), ToByte(paint.g), ToByte(paint.b));
        script += FormatText("  SCALE=(%g, %g)\n  POINTSIZE=%d\n}\n", 1 / sheetScale, 1 / sheetScale,
                             int(cuts[cut].size * sheetScale * pointsPerPixel));
    }
    return script + FormatText("OPTIONSFONT=\"%s\"\n{\n  FILE=\"%s\"\n  SCALE=(%g, %g)\n}\n", pipsFont,
                               pipsFont, 1 / sheetScale, 1 / sheetScale);
}

std::vector<PackedFile> PaintFontSheets() {
    std::vector<PackedFile> sheets;
    for (size_t cut = 0; cut < cuts.size(); ++cut) {
        const Picture sheet =
            cut == marked ? PaintMarkedFont(GetLetters(cut)) : MakeTextFont(GetLetters(cut));
        sheets.push_back({std::string(cuts[cut].file) + ".tga", sheet.Encode()});
    }
    sheets.push_back({std::string(pipsFont) + ".tga", PaintPips().Encode()});
    // The program asks for the tooltips' font by this name.
    sheets.push_back({"FTIM14BLKOUTLINED.TGA", PaintToolTipFont().Encode()});
    return sheets;
}
