// Names of files in texts: their folder, their extension, and characters that a file's name cannot have.
#include <cctype>
#include <cstdlib>

#include "foundation/text.h"

namespace {

// The character of an escape ("+~" and two hexadecimal digits) that begins the text, or -1.
int EscapedCharacter(std::string_view text) {
    if (text.size() < 4 || text[0] != '+' || text[1] != '~') return -1;
    if (!std::isxdigit((unsigned char)text[2]) || !std::isxdigit((unsigned char)text[3])) return -1;
    return int(std::strtol(std::string(text.substr(2, 2)).c_str(), nullptr, 16));
}

// Names that some systems keep for devices, with or without an extension.
bool IsDeviceName(std::string_view element) {
    element = element.substr(0, element.find('.'));
    for (const std::string_view name : {"CON", "PRN", "AUX", "NUL"})
        if (TextEqualNoCase(element, name)) return true;
    return element.size() == 4 && (StartsWithNoCase(element, "COM") || StartsWithNoCase(element, "LPT")) &&
           element[3] >= '1' && element[3] <= '9';
}

}  // namespace

// Makers of mods write paths with slashes as well as with back-slashes, so either ends a folder's name.
std::string_view StripToFolder(std::string_view path) {
    return path.substr(0, path.find_last_of("\\/") + 1);
}
std::string_view GetPathFileName(std::string_view path) {
    return path.substr(path.find_last_of("\\/") + 1);
}
std::string_view StripExtension(std::string_view path) {
    const size_t dot = path.find_last_of(".\\/");
    return dot == std::string_view::npos || dot == 0 || path[dot] != '.' ? path : path.substr(0, dot);
}

std::string EscapeFileName(std::string_view name) {
    std::string result;
    size_t elementStart = 0;
    for (size_t i = 0; i < name.size(); ++i) {
        const char c = name[i];
        if (c == '\\') elementStart = i + 1;
        const bool driveColon = c == ':' && i == 1;
        const bool unsafe = (unsigned char)c < 32 ||
                            (std::string_view("\"*/<>?|:").find(c) != std::string_view::npos && !driveColon);
        const bool device = i == elementStart && IsDeviceName(name.substr(i, name.find('\\', i) - i));
        if (unsafe || device)
            result += FormatText("+~%02X", unsigned((unsigned char)c));
        else
            result += c;
    }
    return result;
}

std::string UnescapeFileName(std::string_view name) {
    std::string result;
    for (size_t i = 0; i < name.size(); ++i) {
        const int escaped = EscapedCharacter(name.substr(i));
        result += escaped >= 0 ? char(escaped) : name[i];
        if (escaped >= 0) i += 3;
    }
    return result;
}

std::string SanitizeFileName(std::string_view name) {
    std::string result(name);
    for (size_t i = 0; i < result.size(); ++i) {
        if (result[i] == '.' || result[i] == '/' || result[i] == '\\') result[i] = '_';
        if (EscapedCharacter(std::string_view(result).substr(i)) >= 0) result[i] = '-';
    }
    return result;
}
