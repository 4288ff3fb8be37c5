#include "scene/files/scenefilereader.h"

#include <cstdlib>

#include "foundation/masmanager.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "foundation/unknownkey.h"
#include "render/textures/missingfiles.h"

bool SceneFileReader::Open(std::string_view name, bool allowLoose) {
    if (name.starts_with("?|")) {  // a text that was composed in memory
        std::optional<std::string> text = ReadTextFile(name);
        if (text) OpenText(std::move(*text));
        return text.has_value();
    }
    const std::unique_ptr<MasFile> file = MasOpenFile(name, {.keep = false, .allowLoose = allowLoose});
    if (!file) return false;
    fileName = name;
    OpenText(std::string(reinterpret_cast<const char*>(file->Data()), size_t(file->Size())));
    return true;
}

void SceneFileReader::OpenText(std::string text) {
    data = std::move(text);
    position = 0, lineNumber = 0;
    line.clear(), value = {};
}

// The text after the last line feed is ignored.
bool SceneFileReader::NextLine(std::string_view& raw) {
    const size_t end = data.find('\n', position);
    if (end == std::string::npos) {
        position = data.size();
        return false;
    }
    raw = std::string_view(data).substr(position, end - position);
    position = end + 1;
    ++lineNumber;
    if (raw.size() > maxLine) raw = raw.substr(0, maxLine);
    return true;
}

SceneFileReader::Kind SceneFileReader::ReadLine() {
    line.clear(), value = {}, known.clear();
    std::string_view raw;
    return NextLine(raw) ? NormalizeLine(raw) : endOfFile;
}

void SceneFileReader::ReportUnknownKeys() const {
    const std::string_view original = MissingFiles::GetOriginal(fileName);
    if (original.empty()) return;
    for (const std::string_view key : GetUnknownKeys()) ReportUnknownKey(original, lineNumber, key);
}

std::vector<std::string_view> SceneFileReader::GetUnknownKeys() const {
    std::vector<std::string_view> keys;
    bool quoted = false;
    for (size_t i = 0, start = 0; i < line.size(); ++i) {
        quoted ^= line[i] == '"';
        if (quoted) continue;
        if (line[i] == ' ') start = i + 1;
        if (line[i] == '=' && std::ranges::count(known, start) == 0)
            keys.push_back(std::string_view(line).substr(start, i - start));
    }
    return keys;
}

void SceneFileReader::ReportOpenBlock(int firstLine) const {
    const std::string original(MissingFiles::GetOriginal(fileName));
    const std::string_view last = std::string_view(data).substr(data.rfind('\n') + 1);
    const bool lacksLineFeedOnly = TrimBlanks(last.substr(0, last.find("//"))).ends_with('}');
    if (!original.empty() && !lacksLineFeedOnly)
        TRACE(1, "A \"}\" is missing in the block that begins here (%s, line %d)", original.c_str(),
              firstLine);
}

void SceneFileReader::SkipBlock() {
    for (int depth = 1; depth > 0;) {
        const Kind kind = ReadLine();
        if (kind == endOfFile) return;
        depth += (kind == blockStart) - (kind == blockEnd);
    }
}

SceneFileReader::Kind SceneFileReader::NormalizeLine(std::string_view raw) {
    raw = written = TrimBlanks(raw.substr(0, raw.find("//")));
    if (raw.empty()) return empty;

    // Keys in upper case, values as written, and no blanks around "=" and after ",".
    bool inKey = true, inQuotes = false;
    for (const char written : raw) {
        const char c = written == '\t' && !inQuotes ? ' ' : written;
        const char last = line.empty() ? '\0' : line.back();
        if (c == '"') inQuotes = !inQuotes;
        if (c == ' ' && !inQuotes) {
            inKey = true;
            if (last == '=' || last == ',' || last == '(' || last == ' ') {
                if (last == '=') inKey = false;  // a blank after "=": the value is still to come
                continue;
            }
            line += c;
        } else if (c == '=' && !inQuotes) {
            if (last == ' ') line.pop_back();
            line += c;
            inKey = false;
        } else {
            if ((c == ',' || c == ')') && last == ' ' && !inQuotes) line.pop_back();
            line += inKey && c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c;
        }
    }
    return raw.back() == '{' ? blockStart : raw.back() == '}' ? blockEnd : content;
}

bool SceneFileReader::FindValue(std::string_view key) {
    const std::string_view text(line);
    for (size_t at = text.find(key); at != std::string::npos; at = text.find(key, at + 1)) {
        const size_t end = at + key.size();
        if ((at == 0 || text[at - 1] == ' ') && end < text.size() && text[end] == '=') {
            value = text.substr(end + 1);
            known.push_back(at);
            return true;
        }
    }
    return false;
}

bool SceneFileReader::FindKey(std::string_view key) {
    if (!FindValue(key)) return false;
    const bool quoted = value.starts_with('"');
    const size_t end = quoted ? value.find('"', 1) : value.find(' ');
    value = value.substr(0, quoted && end != std::string_view::npos ? end + 1 : end);
    return true;
}

bool SceneFileReader::FindSingleKey(std::string_view key) {
    return std::count(line.begin(), line.end(), '=') == 1 && FindValue(key);
}

bool SceneFileReader::ReadQuoted(std::string_view key, std::string& out, char separator) {
    const size_t at = line.find(separator);
    if (at == std::string::npos || !TextEqualNoCase(std::string_view(line).substr(0, at), key)) return false;
    known.push_back(0);
    std::string_view text = TrimBlanks(written.substr(written.find(separator) + 1));
    if (text.starts_with('"')) text.remove_prefix(1);
    out = text.substr(0, text.find('"'));
    return true;
}

std::vector<std::string> SceneFileReader::ReadTuple(std::string_view key) {
    std::vector<std::string> elements;
    if (!FindSingleKey(key) && !FindKey(key)) return elements;
    std::string_view rest = value;
    // The brace that opens a block stands on the line of its key.
    if (rest.ends_with('{')) rest = TrimBlanks(rest.substr(0, rest.size() - 1));
    if (rest.size() >= 2 && rest.front() == '"' && rest.back() == '"') {
        elements.emplace_back(rest.substr(1, rest.size() - 2));  // a text in quotes is taken as written
        return elements;
    }
    if (rest.starts_with('(')) rest.remove_prefix(1);
    while (elements.size() < 8) {
        const size_t end = rest.find_first_of("(,");
        const std::string_view element = rest.substr(0, end);
        elements.push_back(UpperCase(TrimBlanks(element.substr(0, element.find(')')))));
        if (end == std::string_view::npos) break;
        rest.remove_prefix(end + 1);
    }
    return elements;
}

bool SceneFileReader::ReadWord(std::string_view key, std::string& word) {
    const std::vector<std::string> elements = ReadTuple(key);
    if (elements.empty()) return false;
    word = elements.front();
    return true;
}

bool SceneFileReader::ReadCountedTuple(std::string_view key, int& number,
                                       std::vector<std::string>& elements) {
    elements = ReadTuple(key);
    if (elements.empty()) return false;
    number = std::atoi(elements.front().c_str());
    elements.erase(elements.begin());
    return true;
}

template <class T>
bool SceneFileReader::ReadNumbers(std::string_view key, T* const* outputs, int count) {
    if (!FindSingleKey(key) && !FindKey(key)) return false;
    std::string text(value);
    const char* at = text.c_str();
    for (int i = 0; i < count && *at != '\0'; ++i) {
        ++at;  // the parenthesis or the comma
        char* end = nullptr;
        T number;
        if constexpr (std::is_same_v<T, float>)
            number = std::strtof(at, &end);
        else
            number = int(std::strtol(at, &end, 10));
        if (end != at && std::isfinite(float(number))) *outputs[i] = number;
        at = end;
        while (*at != '\0' && *at != ',') ++at;
    }
    return true;
}
template bool SceneFileReader::ReadNumbers(std::string_view, int* const*, int);
template bool SceneFileReader::ReadNumbers(std::string_view, float* const*, int);
