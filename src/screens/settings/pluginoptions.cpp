/*
 * Shows an option of a plug-in as a spin box whose range, labels and number format are read from
 * the section of CustomPluginOptions.ini that has the widget's name. Entering the page loads the
 * section, a step changes only `index` in memory, and `Apply` writes it back if a step was made.
 * Loading and saving share `VisitLines`, which hands out each line both raw and parsed, so that
 * saving can copy the other lines unchanged.
 */
#include "screens/settings/pluginoptions.h"

#include <charconv>
#include <cmath>

#include "foundation/configline.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "platform/filename.h"
#include "screens/gamemessage.h"

namespace {

std::string GetOptionsPath() { return playerFile->GetProfileFolder() + "CustomPluginOptions.ini"; }

enum class Place { outside, header, inside };

// Calls `visit` for each line with its original text and line break, with the same line as a `ConfigLine`,
// and with its place: outside the section, its header, or inside.
template <class Visit>
void VisitLines(std::string_view content, const std::string& section, Visit visit) {
    // Limits only the copy that is parsed; `raw` keeps the full line, so a long one is still saved
    // whole.
    constexpr size_t longestLine = 768;
    // The closing bracket is part of the comparison, so that section "A" does not match "[AB]".
    const std::string header = '[' + section + ']';
    bool inside = false;
    for (ConfigLine line; !content.empty();) {
        // Takes the line break along. For "a\nb" the first piece has 2 characters; the last line
        // has no break, and the minimum then takes the rest. The loop's test for empty content
        // keeps `size() - 1` from wrapping.
        const std::string_view raw = content.substr(0, std::min(content.find('\n'), content.size() - 1) + 1);
        content.remove_prefix(raw.size());
        std::string text(raw.substr(0, longestLine));
        platform::BringToProgramLetters(text);
        line.Normalize(text);
        const bool heading = line.Text().starts_with('[');
        if (heading) inside = StartsWithNoCase(line.Text(), header);
        visit(raw, line, !inside ? Place::outside : heading ? Place::header : Place::inside);
    }
}

}  // namespace

void Options_CustomPluginSpinBox::OnPageEnter() {
    Options_SpinBox::OnPageEnter();
    LoadDefinition();
}

void Options_CustomPluginSpinBox::LoadDefinition() {
    if (GetName().empty()) return;
    VisitLines(ReadTextFile(GetOptionsPath()).value_or(""), GetName(),
               [&](std::string_view, const ConfigLine& line, Place place) {
                   if (place == Place::inside) ReadKey(line);
               });
    // Without a usable NUMBER there is still one value, so that the range in `Step` does not end
    // below 0.
    count = std::max(count, 1);
}

void Options_CustomPluginSpinBox::ReadKey(const ConfigLine& line) {
    const bool known = line.ReadBools("WRAPAROUND", wrapAround) || line.ReadInts("NUMBER", count) ||
                       line.ReadInts("SETTING", index) || line.ReadInts("PRECISION", decimals) ||
                       line.ReadDoubles("STARTVALUE", startValue) ||
                       line.ReadDoubles("INCVALUE", increment) || line.ReadQuoted("PREFIX", prefix) ||
                       line.ReadQuoted("POSTFIX", postfix);
    if (!known) ReadLabel(line.Text());
}

// Reads a label such as ENUM[2]="High".
void Options_CustomPluginSpinBox::ReadLabel(std::string_view line) {
    constexpr std::string_view key = "ENUM[";
    constexpr size_t mostLabels = 1024;
    const size_t start = line.find(key), equals = line.find('=', start);
    // Covers a line without the key too, since a search that starts at `npos` finds nothing.
    if (equals == line.npos) return;
    // `from_chars` leaves the number alone when it cannot read one, so ENUM[x] keeps 1024 and is
    // refused below.
    size_t number = mostLabels;
    std::from_chars(line.data() + start + key.size(), line.data() + equals, number);
    if (number >= mostLabels) return;
    std::string_view label = TrimBlanks(line.substr(equals + 1));
    if (label.starts_with('"')) label.remove_prefix(1);
    if (label.ends_with('"')) label.remove_suffix(1);
    // Labels may come in any order: ENUM[2] as the first makes three entries, two of them empty.
    if (number >= labels.size()) labels.resize(number + 1);
    labels[number] = label;
}

void Options_CustomPluginSpinBox::Step(bool up) {
    index = SpinRange{0, count - 1, wrapAround}.Next(index, up);
    dirty = true;
}

void Options_CustomPluginSpinBox::RefreshCaption() {
    constexpr int mostDecimals = 6, longestCaption = 127;
    const double number = index * increment + startValue;
    // A label goes before the number. With a start of 10, an increment of 0.5 and index 3 the
    // number is 11.5, shown as "11.5" with one decimal and as "12" with none, as `floor` after
    // adding 0.5 takes halves upwards.
    const std::string shown = index >= 0 && size_t(index) < labels.size() ? labels[size_t(index)]
                              : decimals >= 1 && decimals <= mostDecimals
                                  ? FormatText("%.*f", decimals, number)
                                  : FormatText("%.0f", std::floor(number + 0.5));
    SetText(CopyStringN(prefix + shown + postfix, longestCaption));
}

void Options_CustomPluginSpinBox::Apply() {
    // The mark is cleared even if saving fails, so the message comes once and not again before
    // another step.
    if (std::exchange(dirty, false) && !SaveSetting())
        ShowGameMessage(TranslateText("CustomPluginOptions.ini cannot be written"), false);
}

// Rewrites only the line of the setting, since the rest of the file is the plug-in's. Where there is no file,
// none is made.
bool Options_CustomPluginSpinBox::SaveSetting() const {
    const std::string path = GetOptionsPath();
    const std::optional<std::string> old = ReadWholeFile(path);
    if (!old || GetName().empty()) return true;
    std::string content;
    VisitLines(*old, GetName(), [&](std::string_view raw, const ConfigLine& line, Place place) {
        // The old line is left out here, because the new one is written right after the header;
        // this also serves a section that had none.
        if (int setting = 0; place == Place::inside && line.ReadInts("SETTING", setting)) return;
        content += raw;
        if (place == Place::header)
            content += FormatText("%sSetting=%d\n", raw.ends_with('\n') ? "" : "\n", index);
    });
    // The copy of the old content has to succeed first, or the file itself is not touched.
    return WriteBinaryFile(path + ".bak", *old) && WriteBinaryFile(path, content);
}
