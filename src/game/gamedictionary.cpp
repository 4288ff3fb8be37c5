/*
 * Reads pairs of text and translation from a file into a sorted table and answers lookups by
 * binary search. The constructor installs a hook for the text functions, but that hook goes
 * through the global `gameDictionary`, so it finds nothing until the pointer is set and `Load` has
 * filled the table.
 */
#include "game/gamedictionary.h"

#include <clocale>

#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"

namespace {

constexpr std::string_view localeKey = "__OSC_LOCALE_STRING";

bool TranslateForText(std::string_view text, std::string& translation) {
    // When nothing is found, `translation` keeps what the caller had in it.
    const auto found = gameDictionary ? gameDictionary->Translate(text) : std::nullopt;
    if (found) translation = *found;
    return found.has_value();
}

// A line has the form "key", =, "text". Either text may hold quotes and commas of its own.
std::optional<std::pair<std::string_view, std::string_view>> SplitLine(std::string_view line) {
    constexpr std::string_view between = "\", =, \"";
    line = TrimBlanks(line);
    const size_t at = line.find(between);
    if (at == std::string_view::npos || !line.starts_with('"') || !line.ends_with('"')) return {};
    const size_t start = at + between.size();
    // The closing quote must be a separate one from the quote that ends the separator, or the
    // length below would wrap round. For "Yes", =, "Ja" the separator is at 4 and the translation
    // starts at 11, with length 14 - 1 - 11 = 2.
    if (line.size() <= start) return {};
    return std::pair{line.substr(1, at - 1), line.substr(start, line.size() - 1 - start)};
}

}  // namespace

GameDictionary::GameDictionary() { translateHook = TranslateForText; }
GameDictionary::~GameDictionary() { translateHook = nullptr; }

bool GameDictionary::Load(std::string_view fileName) {
    const std::optional<std::string> content = ReadTextFile(fileName);
    if (!content) return false;
    std::vector<Entry> read;
    std::string_view rest = *content;
    for (int number = 1; !rest.empty(); ++number) {
        const std::string_view line = TrimBlanks(rest.substr(0, rest.find('\n')));
        // A last line without a line break takes the whole rest, which ends the loop.
        rest.remove_prefix(std::min(rest.find('\n'), rest.size() - 1) + 1);
        if (line.empty() || line.starts_with("//")) continue;
        if (const auto pair = SplitLine(line))
            read.push_back({std::string(pair->first), std::string(pair->second)});
        else
            TRACE(1, "%s, line %d is not of the form \"text\", =, \"translation\"",
                  std::string(fileName).c_str(), number);
    }
    // Stable, so that of two entries with the same text the first in the file wins: `lower_bound`
    // stops at it.
    std::stable_sort(read.begin(), read.end(),
                     [](const Entry& a, const Entry& b) { return a.text < b.text; });
    entries = std::move(read);
    if (const auto locale = Translate(localeKey)) std::setlocale(LC_CTYPE, std::string(*locale).c_str());
    return true;
}

// The result points into the table and is invalid after the next `Load`.
std::optional<std::string_view> GameDictionary::Translate(std::string_view text) const {
    const auto found =
        std::lower_bound(entries.begin(), entries.end(), text,
                         [](const Entry& entry, std::string_view key) { return entry.text < key; });
    if (found == entries.end() || found->text != text) return {};
    return found->translation;
}
