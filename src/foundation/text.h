// Text helpers: comparing and searching without regard to letter case, path names, formatted and translated
// text.
#pragma once

#include <cstdarg>
#include <cstddef>
#include <string>
#include <string_view>

// Another name for the type of all texts.
using SimpleString = std::string;

// --- comparing ------------------------------------------------------------------------------------
[[nodiscard]] bool TextEqualNoCase(std::string_view a, std::string_view b);
[[nodiscard]] int CompareNoCase(std::string_view a, std::string_view b);  // < 0, 0, > 0
[[nodiscard]] bool StartsWithNoCase(std::string_view text, std::string_view start);
[[nodiscard]] bool EndsWithNoCase(std::string_view text, std::string_view end);
// Where the part begins in the text, or npos; an empty part is nowhere.
[[nodiscard]] size_t FindTextNoCase(std::string_view text, std::string_view part);
[[nodiscard]] inline bool ContainsNoCase(std::string_view text, std::string_view part) {
    return FindTextNoCase(text, part) != std::string_view::npos;
}
// "*" and "?" as in file patterns, without regard to case; "*.*" matches everything.
[[nodiscard]] bool MatchesPattern(std::string_view name, std::string_view pattern);

struct LessNoCase {
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const { return CompareNoCase(a, b) < 0; }
};

// --- changing -------------------------------------------------------------------------------------
[[nodiscard]] inline char Upper(char c) { return c >= 'a' && c <= 'z' ? char(c - ('a' - 'A')) : c; }
[[nodiscard]] std::string UpperCase(std::string_view text);
[[nodiscard]] std::string LowerCase(std::string_view text);
[[nodiscard]] std::string_view WithoutUtf8Mark(std::string_view text);  // some editors begin a file with it
// The text without a UTF-8 mark, and without blanks, tabs and line ends at both sides.
[[nodiscard]] std::string_view TrimBlanks(std::string_view text);
// At most this many characters of the text.
[[nodiscard]] inline std::string CopyStringN(std::string_view text, int count) {
    return std::string(text.substr(0, count > 0 ? size_t(count) : 0));
}

// --- path names -----------------------------------------------------------------------------------
[[nodiscard]] std::string_view StripToFolder(std::string_view path);    // up to and with the last slash
[[nodiscard]] std::string_view GetPathFileName(std::string_view path);  // after the last slash
// The path without its last "." and what follows; a dot in the first character or in a folder's name does not
// count.
[[nodiscard]] std::string_view StripExtension(std::string_view path);
// Writes each character that file names cannot hold, and the first one of a reserved device name, as "+~" and
// two hexadecimal digits. `UnescapeFileName` turns them back.
[[nodiscard]] std::string EscapeFileName(std::string_view name);
[[nodiscard]] std::string UnescapeFileName(std::string_view name);
// The name with '.', '/' and '\' replaced by '_'. What `UnescapeFileName` would take for an escape, such as
// "+~2F", gets a '-' for its '+'.
[[nodiscard]] std::string SanitizeFileName(std::string_view name);

// --- formatting -----------------------------------------------------------------------------------
[[nodiscard, gnu::format(printf, 1, 2)]] std::string FormatText(const char* format, ...);
[[nodiscard, gnu::format(printf, 1, 0)]] std::string FormatTextV(const char* format, va_list arguments);
[[nodiscard]] std::string FormatThousands(int number);  // "12,345"
[[nodiscard]] std::string FormatDecimal1(float number,
                                         bool separators = false);  // one decimal, left out when it is 0

// The text in the user's language, or the text itself when it has no translation.
[[nodiscard]] std::string TranslateText(std::string_view text);
// Set by the dictionary; gives false when it has no translation.
extern bool (*translateHook)(std::string_view text, std::string& translation);
