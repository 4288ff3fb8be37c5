// The HUD layout file: "NAME = values" lines. The last line of the stat bar's and of the tachometer's size
// opens that box; what follows belongs to it.
#include <charconv>
#include <cmath>

#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "hud/layout/hudlayout.h"
#include "platform/system.h"

namespace {

using P = HudParam;

std::string savedLayout;  // the text of the layout as it was last read or written

// --- reading --------------------------------------------------------------------------------------

// Takes a number off the beginning of the text, with the comma behind it.
template <class T>
bool TakeNumber(std::string_view& text, T& number) {
    text = TrimBlanks(text);
    if (text.starts_with('+')) text.remove_prefix(1);
    T value{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || !std::isfinite(double(value))) return false;
    text = TrimBlanks(text.substr(size_t(end - text.data())));
    if (text.starts_with(',')) text.remove_prefix(1);
    number = value;
    return true;
}

class LayoutReader {
  public:
    explicit LayoutReader(HudLayout& target) : layout(target) {}

    // False for a line that cannot be used.
    bool ReadLine(std::string_view line) {
        line = TrimBlanks(line.substr(0, line.find("//")));
        if (line.empty()) return true;
        const size_t equals = line.find('=');
        key = TrimBlanks(line.substr(0, equals));
        value = equals == std::string_view::npos ? "" : TrimBlanks(line.substr(equals + 1));
        if (const int index = FindParameterName(key); index >= 0) return ReadParameter(index);
        if (value.empty()) return false;
        if (key == "MAS_FILE") return layout.masFile = Word(), true;
        if (key == "FONT") return layout.fontNames.emplace_back(Word()), true;
        if (key == "IMAGE" || key == "TEXT" || key == "DGAUGE") return BeginElement();
        return image ? ReadImageKey() : text ? ReadTextKey() : gauge && ReadGaugeKey();
    }

  private:
    std::string_view Word() const { return value.substr(0, value.find_first_of(" \t")); }

    template <class T>
    bool Pair(std::string_view wanted, T& first, T& second) const {
        std::string_view rest = value;
        T a{}, b{};
        if (key != wanted || !TakeNumber(rest, a) || !TakeNumber(rest, b)) return false;
        first = a, second = b;
        return true;
    }
    bool Rect(std::string_view placeKey, std::string_view sizeKey, FlatRect& rect) const {
        return Pair(placeKey, rect.x, rect.y) || Pair(sizeKey, rect.width, rect.height);
    }

    bool ReadParameter(int index) {
        if (index < P::attachable) layout.attachment[size_t(index)] = box;
        if (index == P::HUDSTATSBAR_SCREENYSIZE) box = onStatBar;
        if (index == P::HUDTACH_SCREENYSIZE) box = onTach;
        return TakeNumber(value, layout.params[size_t(index)]);
    }

    bool BeginElement() {
        if (box == noAttachment) return false;
        HudElements& elements = box == onStatBar ? layout.statBar : layout.tach;
        image = nullptr, text = nullptr, gauge = nullptr;
        if (key == "IMAGE") {
            image = &elements.images.emplace_back();
            return (image->kind = FindLampName(Word())) >= 0;
        }
        if (key == "DGAUGE") {
            gauge = &elements.gauges.emplace_back();
            return (gauge->kind = FindGaugeName(Word())) >= 0;
        }
        text = &elements.texts.emplace_back();
        text->kind = FindTextName(value);  // the whole value, since some names have blanks
        if (text->kind < 0) text->kind = FindTextName(Word());
        return text->kind >= 0;
    }

    bool ReadImageKey() {
        return Rect("ScreenPos", "ScreenSize", image->screen) ||
               Rect("TexturePos", "TextureSize", image->texture);
    }

    bool ReadTextKey() {
        if (key == "FontName") {
            const auto found = std::ranges::find(layout.fontNames, Word());
            if (found == layout.fontNames.end()) return false;
            text->font = int32_t(found - layout.fontNames.begin()) + 1;
            return true;
        }
        if (int64_t first = 0, second = 0; Pair("Colors", first, second)) {
            constexpr uint32_t rgb = 0xFFFFFF;
            text->colour1 = uint32_t(first) & rgb, text->colour2 = uint32_t(second) & rgb;
            return true;
        }
        return Pair("ScreenPos", text->screenPos.x, text->screenPos.y) ||
               Pair("Scale", text->scale.x, text->scale.y);
    }

    bool ReadGaugeKey() {
        if (key == "Texture") return gauge->texture = Word(), true;
        if (FlatPoint frame; Pair("TextureRec", frame.x, frame.y))
            return gauge->frames.push_back(frame), true;
        return Rect("ScreenPos", "ScreenSize", gauge->screen);
    }

    HudLayout& layout;
    std::string_view key, value;
    HudAttachment box = noAttachment;
    HudImage* image = nullptr;  // of `image`, `text` and `gauge`, at most one is the current element
    HudText* text = nullptr;
    HudGauge* gauge = nullptr;
};

bool ReadLayoutFile(const std::string& path) {
    const std::optional<std::string> text = ReadTextFile(path);
    if (text) ParseHudLayout(*text, path, hudLayout);
    return text.has_value();
}

bool ReadAnyLayoutFile() {
    DirectoryScan scan;
    ScanWithCoreFolder(MakePath(Folder::hud), "*.ini", scan);
    scan.Sort();
    const auto found = std::ranges::find_if(scan, ReadLayoutFile);
    if (found != scan.end()) playerFile->hudFile.Set(*found);
    return found != scan.end();
}

// --- writing --------------------------------------------------------------------------------------

class LayoutWriter {
  public:
    explicit LayoutWriter(const HudLayout& source) : layout(source) {}
    std::string out;

    void Section(const char* comment, int first, int last) {
        out += comment;
        for (int index = first; index <= last; ++index) Parameter(index, layout.params[size_t(index)]);
    }

    // Writes the parameters that are attached to no box. The file has no place for parameters on an MFD, so
    // they become unattached, at the same spot.
    void Unattached() {
        for (int index = 0; index < P::attachable; ++index) {
            const int32_t attachment = layout.attachment[size_t(index)];
            if (attachment == onStatBar || attachment == onTach) continue;
            const FlatRect box = layout.GetBox(attachment);
            const float value = layout.params[size_t(index)];
            const float onScreen = index % 2 ? box.y + value * box.height : box.x + value * box.width;
            Parameter(index, index < P::TVOP_tachNeedleScale ? onScreen : value);
        }
    }

    void Box(const char* comment, HudAttachment box, const HudElements& elements) {
        out += comment;
        for (int index = 0; index < P::attachable; ++index)
            if (layout.attachment[size_t(index)] == box) Parameter(index, layout.params[size_t(index)]);
        for (const HudImage& image : elements.images)
            if (image.kind >= 0) Write(image);
        for (const HudText& text : elements.texts)
            if (text.kind >= 0) Write(text);
        for (const HudGauge& gauge : elements.gauges)
            if (gauge.kind >= 0) Write(gauge);
    }

    void Word(std::string_view key, std::string_view word) { (((out += key) += " = ") += word) += '\n'; }

  private:
    void Parameter(int index, float value) { Word(GetParameterName(index), FormatText("%f", value)); }
    void Pair(std::string_view key, float x, float y) { Word(key, FormatText("%.3f, %.3f", x, y)); }
    void Screen(const FlatRect& rect) {
        Pair("ScreenPos", rect.x, rect.y);
        Pair("ScreenSize", rect.width, rect.height);
    }

    void Write(const HudImage& image) {
        Word("IMAGE", GetLampName(image.kind));
        Screen(image.screen);
        Pair("TexturePos", image.texture.x, image.texture.y);
        Pair("TextureSize", image.texture.width, image.texture.height);
    }
    void Write(const HudText& text) {
        Word("TEXT", GetTextName(text.kind));
        Pair("ScreenPos", text.screenPos.x, text.screenPos.y);
        Pair("Scale", text.scale.x, text.scale.y);
        Word("Colors", FormatText("%u, %u", text.colour1, text.colour2));
        if (size_t(text.font - 1) < layout.fontNames.size())
            Word("FontName", layout.fontNames[size_t(text.font - 1)]);
    }
    void Write(const HudGauge& gauge) {
        Word("DGAUGE", GetGaugeName(gauge.kind));
        Word("Texture", gauge.texture);
        Screen(gauge.screen);
        for (const FlatPoint& frame : gauge.frames) Pair("TextureRec", frame.x, frame.y);
    }

    const HudLayout& layout;
};

}  // namespace

void ParseHudLayout(std::string_view text, std::string_view fileName, HudLayout& layout) {
    LayoutReader reader(layout);
    for (int number = 1; !text.empty(); ++number) {
        const std::string_view line = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        constexpr int longestQuote = 127;
        if (!reader.ReadLine(line))
            TRACE(1, "%s, line %d: cannot use \"%s\"", std::string(fileName).c_str(), number,
                  CopyStringN(TrimBlanks(line), longestQuote).c_str());
    }
}

// The layouts of the core folder can be chosen, too.
std::string GetHudLayoutPath() {
    const std::string folder = MakePath(Folder::hud), &name = playerFile->hudFile.current;
    const std::string core = FolderRegistry::Get().GetCoreCounterpart(folder);
    if (ContainsNoCase(name, folder) || ContainsNoCase(name, core)) return name;
    const bool isCore =
        !core.empty() && !platform::FileExists(folder + name) && platform::FileExists(core + name);
    return (isCore ? core : folder) + name;
}

// When no layout has been read, there is nothing to lose.
bool IsHudLayoutSaved() { return savedLayout.empty() || FormatHudLayout(hudLayout) == savedLayout; }

void ReadHudLayout() {
    ResetHudLayout();
    const FolderArchives archives(MakePath(Folder::hud));
    if (!ReadLayoutFile(GetHudLayoutPath()) && !ReadAnyLayoutFile())
        TRACE(1, "ERROR: No HUD INI file found.  Please fill your HUD directory with the nessecary files");
    savedLayout = FormatHudLayout(hudLayout);
}

std::string FormatHudLayout(const HudLayout& layout) {
    LayoutWriter file(layout);
    for (const std::string& font : layout.fontNames) file.Word("FONT", font);
    file.out += "// unattached parameters go here\n";
    file.Unattached();
    file.Section("\n// automap then HUD stat bar parameters\n", P::AUTOMAP_XSTART,
                 P::HUDSTATSBAR_SCREENYSIZE);
    file.Box("\n// parameters attached to HUD stat bar go here\n", onStatBar, layout.statBar);
    file.Section("\n// tach parameters\n", P::HUDTACH_SCREENXPOS, P::HUDTACH_SCREENYSIZE);
    file.Box("\n// parameters attached to tach go here\n", onTach, layout.tach);
    file.Section("\n// HUD MFD A (small) parameters\n", P::HUDMFDA_SCREENXPOS, P::HUDMFDA_SCREENYSIZE);
    file.out += "\n// parameters attached to HUD MFD A go here\n";
    file.Section("\n// HUD MFD B (large) parameters\n", P::HUDMFDB_SCREENXPOS, P::HUDMFDB_SCREENYSIZE);
    file.out += "\n// parameters attached to HUD MFD B  go here\n";
    file.Section("\n// HUD MFD C (damage) parameters\n", P::HUDMFDC_SCREENXPOS, P::HUDMFDE_SCREENYSIZE);
    file.out += "\n// parameters attached to HUD MFD C go here\n";
    file.Section("\n// HUD flag parameters\n", P::HUDFLAGS_SCREENXPOS, P::HUDFLAGS_SCREENYSIZE);
    file.out += "\n// parameters attached to HUD flag go here\n";
    file.Section("\n// remaining parameters\n", P::TVOP_timeXOffset, P::CHAT_MAXIMUM_WIDTH);
    file.Section("\n// texture cordinates\n", P::HUDSTATSBAR_TEXXPOS, P::EXITCONF_TEXYSIZE);
    file.out += "\n// mas file\n";
    file.Word("MAS_FILE", layout.masFile);
    return file.out;
}

bool WriteHudLayout(const HudLayout& layout) {
    std::string text = FormatHudLayout(layout);
    if (!WriteBinaryFile(GetHudLayoutPath(), text)) return false;
    savedLayout = std::move(text);
    return true;
}
