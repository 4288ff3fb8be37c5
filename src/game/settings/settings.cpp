#include "game/settings/settings.h"

#include <cstdlib>

#include "foundation/safefile.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "platform/filename.h"

namespace {

thread_local SettingsList* openList = nullptr;

struct ValueText {
    std::string_view value;
    std::optional<std::string_view> comment;
};

// Splits what stands behind a key's "=". In a quoted value "//" is text, not a comment: it ends at the first
// quote that only a comment or nothing follows.
ValueText SplitValue(std::string_view text) {
    const auto commentAt = [](std::string_view rest) -> std::optional<std::string_view> {
        if (!rest.starts_with("//")) return {};
        rest.remove_prefix(2);
        return rest.starts_with(' ') ? rest.substr(1) : rest;
    };
    const std::string_view trimmed = TrimBlanks(text);
    if (trimmed.starts_with('"')) {
        for (size_t quote = trimmed.find('"', 1); quote != std::string_view::npos;
             quote = trimmed.find('"', quote + 1)) {
            const std::string_view rest = TrimBlanks(trimmed.substr(quote + 1));
            if (rest.empty() || rest.starts_with("//"))
                return {trimmed.substr(1, quote - 1), commentAt(rest)};
        }
    }
    const size_t slashes = trimmed.find("//");
    std::string_view value = TrimBlanks(trimmed.substr(0, slashes));
    if (value.starts_with('"')) value.remove_prefix(1);
    value = value.substr(0, value.rfind('"'));
    return {value, slashes == std::string_view::npos ? std::nullopt : commentAt(trimmed.substr(slashes))};
}

// The text as the file keeps it: on one line, and without a quote that would be read as the closing one.
std::string FileText(std::string_view text) {
    std::string result(text);
    for (char& c : result)
        if (c == '\n' || c == '\r') c = ' ';
    for (size_t i = 0; i < result.size(); ++i)
        if (result[i] == '"' && TrimBlanks(std::string_view(result).substr(i + 1)).starts_with("//"))
            result[i] = '\'';
    return result;
}

}  // namespace

// Writes UTF-8, as text editors expect it: people change names and passwords in these files.
void BasePF::WriteValue(SmartFile& file, std::string_view valueText) const {
    std::string line = key + "=\"" + platform::Utf8Text(valueText) + "\"";
    if (!comment.empty()) line += " // " + platform::Utf8Text(comment);
    file.Puts(line + "\n");
}

// --- list -----------------------------------------------------------------------------------------
void SettingsList::SetRegistering(SettingsList* list) { openList = list; }
void SettingsList::Register(BasePF& entry) {
    if (openList) openList->entries.push_back(&entry);
}

int SettingsList::Read(SmartFile& file, std::string_view fileName) {
    struct Line {
        int number;
        std::string value;
    };
    // When several entries have the same key, the first takes the first line with it, and so on.
    std::multimap<std::string, Line, LessNoCase> lines;
    int number = file.Tell() > 0 ? 1 : 0;  // the caller has already read the header line
    for (std::string text; ++number, file.Gets(text);) {
        const std::string_view line = TrimBlanks(text);
        if (line.empty() || line.starts_with("//")) continue;
        const size_t equals = line.find('=');
        lines.emplace(TrimBlanks(line.substr(0, equals)),
                      Line{number, std::string(equals == line.npos ? "" : line.substr(equals + 1))});
    }
    const auto place = [&](const Line& line) {
        return fileName.empty() ? ""
                                : FormatText("%s, line %d: ", std::string(fileName).c_str(), line.number);
    };

    int count = 0;
    for (BasePF* entry : entries) {
        const auto found = lines.lower_bound(entry->key);
        if (found == lines.end() || !TextEqualNoCase(found->first, entry->key)) continue;
        const ValueText value = SplitValue(found->second.value);
        if (value.comment) entry->comment = *value.comment;
        if (!entry->Parse(value.value))
            TRACE(1, "%sThe setting \"%s\" cannot be \"%s\"", place(found->second).c_str(),
                  entry->key.c_str(), std::string(value.value).c_str());
        lines.erase(found);
        ++count;
    }
    for (const auto& [key, line] : lines)
        if (!fileName.empty() && !key.starts_with('[') && !key.empty())
            TRACE(1, "%sThe setting \"%.80s\" is unknown or repeated", place(line).c_str(), key.c_str());
    return count;
}

void SettingsList::Write(SmartFile& file, std::string_view section, bool all) const {
    file.Puts(section);
    for (const BasePF* entry : entries)
        if (!entry->key.empty() && (all || !entry->IsUnchanged())) entry->Write(file);
}

bool SettingsList::Save(std::string_view path, std::string_view section) const {
    return WriteSafely(path, [&](SmartFile& file) { Write(file, section, true); });
}

void SettingsList::RevertAll() {
    for (BasePF* entry : entries) entry->Revert();
}
void SettingsList::CommitAll() {
    for (BasePF* entry : entries) entry->Commit();
}
BasePF* SettingsList::Find(std::string_view key) const {
    for (BasePF* entry : entries)
        if (TextEqualNoCase(entry->key, key)) return entry;
    return nullptr;
}

// --- numbers --------------------------------------------------------------------------------------
template <class T>
void PFData<T>::Write(SmartFile& file) const {
    if constexpr (std::is_floating_point_v<T>) {
        const bool tiny = current != 0 && std::fabs(current) < 0.001f;
        WriteValue(file, FormatText(tiny ? "%.10f" : "%.5f", double(current)));
    } else {
        WriteValue(file, std::to_string(int64_t(current)));
    }
}

template <class T>
bool PFData<T>::Parse(std::string_view valueText) {
    // A number that is too large for its type needs no check: strtoll and strtod give the nearest value that
    // they have.
    const std::string text(TrimBlanks(valueText));
    char* end = nullptr;
    if constexpr (std::is_floating_point_v<T>) {
        const double number = std::strtod(text.c_str(), &end);
        if (end != text.c_str()) SetClamped(T(std::clamp(number, double(minimum), double(maximum))));
    } else {
        const long long number = std::strtoll(text.c_str(), &end, 10);
        if (end != text.c_str()) current = T(std::clamp(number, (long long)(minimum), (long long)(maximum)));
    }
    return end != text.c_str();
}

template class PFData<bool>;
template class PFData<float>;
template class PFData<int32_t>;
template class PFData<uint32_t>;
template class PFData<int16_t>;
template class PFData<uint16_t>;
template class PFData<uint8_t>;

// --- texts and headings ---------------------------------------------------------------------------
void PFString::Setup(std::string_view entryKey, std::string_view value, std::string_view help,
                     bool registers) {
    key = entryKey, comment = help;
    current = saved = value;
    if (registers) SettingsList::Register(*this);
}
void PFString::Write(SmartFile& file) const { WriteValue(file, FileText(current)); }
bool PFString::Parse(std::string_view valueText) {
    current = valueText;
    return true;
}

void PFDataSeparator::Setup(std::string_view name) {
    key = "[ " + std::string(name) + " ]";
    SettingsList::Register(*this);
}
void PFDataSeparator::Write(SmartFile& file) const { file.Puts("\n" + key + "\n"); }
