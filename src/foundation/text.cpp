#include "foundation/text.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

namespace {

char Lower(char c) { return c >= 'A' && c <= 'Z' ? char(c + ('a' - 'A')) : c; }

}  // namespace

int CompareNoCase(std::string_view a, std::string_view b) {
    const size_t shared = std::min(a.size(), b.size());
    for (size_t i = 0; i < shared; ++i) {
        const int difference = int((unsigned char)Lower(a[i])) - int((unsigned char)Lower(b[i]));
        if (difference != 0) return difference;
    }
    return a.size() < b.size() ? -1 : a.size() > b.size();
}

bool TextEqualNoCase(std::string_view a, std::string_view b) {
    return a.size() == b.size() && CompareNoCase(a, b) == 0;
}
bool StartsWithNoCase(std::string_view text, std::string_view start) {
    return text.size() >= start.size() && CompareNoCase(text.substr(0, start.size()), start) == 0;
}
bool EndsWithNoCase(std::string_view text, std::string_view end) {
    return text.size() >= end.size() && CompareNoCase(text.substr(text.size() - end.size()), end) == 0;
}

size_t FindTextNoCase(std::string_view text, std::string_view part) {
    if (part.empty()) return std::string_view::npos;
    const auto found = std::search(text.begin(), text.end(), part.begin(), part.end(),
                                   [](char a, char b) { return Lower(a) == Lower(b); });
    return found == text.end() ? std::string_view::npos : size_t(found - text.begin());
}

bool MatchesPattern(std::string_view name, std::string_view pattern) {
    if (pattern == "*.*") return true;
    size_t n = 0, p = 0, starAt = std::string_view::npos, resumeAt = 0;
    while (n < name.size()) {
        if (p < pattern.size() && pattern[p] == '*') {
            starAt = p++, resumeAt = n;
        } else if (p < pattern.size() && (pattern[p] == '?' || Lower(pattern[p]) == Lower(name[n]))) {
            ++p, ++n;
        } else if (starAt != std::string_view::npos) {
            p = starAt + 1, n = ++resumeAt;
        } else {
            return false;
        }
    }
    return pattern.find_first_not_of('*', p) == std::string_view::npos;
}

std::string UpperCase(std::string_view text) {
    std::string result(text);
    std::transform(result.begin(), result.end(), result.begin(), Upper);
    return result;
}
std::string LowerCase(std::string_view text) {
    std::string result(text);
    std::transform(result.begin(), result.end(), result.begin(), Lower);
    return result;
}

std::string_view WithoutUtf8Mark(std::string_view text) {
    constexpr std::string_view mark = "\xEF\xBB\xBF";
    return text.starts_with(mark) ? text.substr(mark.size()) : text;
}

std::string_view TrimBlanks(std::string_view text) {
    text = WithoutUtf8Mark(text);
    const auto isBlank = [](char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; };
    while (!text.empty() && isBlank(text.front())) text.remove_prefix(1);
    while (!text.empty() && isBlank(text.back())) text.remove_suffix(1);
    return text;
}

std::string FormatTextV(const char* format, va_list arguments) {
    char buffer[512];
    va_list again;
    va_copy(again, arguments);
    const int length = std::vsnprintf(buffer, sizeof buffer, format, arguments);
    std::string text;
    if (length >= int(sizeof buffer)) {
        text.resize(size_t(length));
        std::vsnprintf(text.data(), size_t(length) + 1, format, again);
    } else if (length > 0) {
        text.assign(buffer, size_t(length));
    }
    va_end(again);
    return text;
}

std::string FormatText(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::string text = FormatTextV(format, arguments);
    va_end(arguments);
    return text;
}

std::string FormatThousands(int number) {
    if (number < 1000) return std::to_string(number);
    return FormatThousands(number / 1000) + FormatText(",%03d", number % 1000);
}

std::string FormatDecimal1(float number, bool separators) {
    std::string text = FormatText("%.1f", double(number));
    const double shown = std::strtod(text.c_str(), nullptr);
    if (separators && shown >= 1000 && shown < 2147483648.0)
        text = FormatThousands(int(shown)) + text.substr(text.size() - 2);
    if (text.ends_with(".0")) text.resize(text.size() - 2);
    return text;
}

bool (*translateHook)(std::string_view text, std::string& translation) = nullptr;

std::string TranslateText(std::string_view text) {
    std::string translation;
    if (translateHook && translateHook(text, translation)) return translation;
    return std::string(text);
}
