#include "ui/script/scriptlines.h"

#include <algorithm>

#include "foundation/text.h"

namespace {

bool HasComment(std::string_view line) {
    bool quoted = false;
    for (size_t i = 0; i < line.size(); ++i) {
        quoted ^= line[i] == '"';
        if (!quoted && line.substr(i, 2) == "//") return true;
    }
    return false;
}

}  // namespace

bool ScriptLines::ReadLine() {
    // The rest of a longer line is read as the next line, unless a comment has begun.
    constexpr size_t longestLine = 255;
    while (position < text.size()) {
        lineStart = position;
        const std::string_view rest = std::string_view(text).substr(position, longestLine);
        const size_t length = std::min(rest.find_first_of("\r\n"), rest.size());
        position += length;
        if (HasComment(rest.substr(0, length)))
            position = std::min(text.find_first_of("\r\n", position), text.size());
        for (const char end : {'\r', '\n'})
            if (position < text.size() && text[position] == end) ++position;
        ++lineNumber;
        line.Normalize(rest.substr(0, length));
        if (!line.Text().empty()) return true;
    }
    return false;
}

bool ScriptLines::NextInBlock() { return ReadLine() && !line.Text().ends_with('}'); }

// If a "}" comes before any "{", the block ends there.
std::string_view ScriptLines::SkipBlock() {
    const size_t start = lineStart;
    bool opened = false;
    int64_t depth = 0;
    do {
        bool quoted = false;
        for (const char character : line.Text()) {
            quoted ^= character == '"';
            if (quoted) continue;
            opened |= character == '{';
            depth += (character == '{') - (character == '}');
        }
    } while ((opened ? depth > 0 : depth == 0) && ReadLine());
    return std::string_view(text).substr(start, position - start);
}

bool ScriptLines::HasKey(std::string_view key) const {
    const std::string_view whole = line.Text();
    return TextEqualNoCase(whole.substr(0, whole.find('=')), key);
}

bool ScriptLines::Text(std::string_view key, std::string& value) const {
    constexpr size_t longestText = 127;
    if (!line.ReadQuoted(key, value)) return false;
    if (value.size() > longestText) value.resize(longestText);
    return true;
}

bool ScriptLines::Colour(std::string_view key, uint32_t& argb) const {
    int a = 0, r = 0, g = 0, b = 0;
    if (!Ints(key, a, r, g, b)) return false;
    argb = uint32_t(a) << 24 | uint32_t(r) << 16 | uint32_t(g) << 8 | uint32_t(b);
    return true;
}
