#include "foundation/keywordfile.h"

#include <cstdarg>

#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"

bool KeywordFile::Open(std::string_view fileName) {
    std::optional<std::string> read = ReadTextFile(fileName);
    if (!read) return false;
    name = fileName;
    content = std::move(*read);
    Rewind();
    return true;
}

bool KeywordFile::ReadLine() {
    if (position >= content.size()) return false;
    lineStart = position;
    const size_t end = std::min(content.find('\n', position), content.size());
    kind = line.Normalize(std::string_view(content).substr(position, end - position));
    position = end + 1;
    ++lineNumber;
    accepted = false;
    key = std::string_view(Text()).substr(0, Text().find('='));
    if (key.size() == Text().size()) key = {};
    if (!key.empty() && std::string_view("+-*/").find(key.back()) != std::string_view::npos)
        key.remove_suffix(1);
    return true;
}

bool KeywordFile::NextLine() {
    while (ReadLine()) {
        accepted = true;
        if (kind == ConfigLine::content) return true;
    }
    return false;
}

bool KeywordFile::NextKeyLine() {
    if (!accepted && !quiet && !key.empty())
        Report("Unknown key \"%s\" is ignored", std::string(key).c_str());
    if (!accepted && !quiet && Text().starts_with('['))
        Report("%s is ignored: a blank line must end the section before it", Text().c_str());
    accepted = true;
    while (ReadLine()) {
        if (kind == ConfigLine::content) return true;
        if (kind == ConfigLine::empty) return !(sectionEnded = true);
    }
    return false;
}

void KeywordFile::ReportIfCutOff() {
    if (!std::exchange(sectionEnded, false) || quiet || Text().starts_with('[')) return;
    Report("%s and what follows is ignored: a blank line has ended its section",
           std::string(key.empty() ? Text() : key).c_str());
}

bool KeywordFile::NextBlockLine() {
    if (!accepted && !quiet && !key.empty())
        Report("Unknown key \"%s\" is ignored", std::string(key).c_str());
    while (ReadLine()) {
        accepted = Text().ends_with('}');
        if (!Text().empty()) return !accepted;
    }
    accepted = true;
    if (!quiet) Report("The file ends before \"}\"");
    return false;
}

std::string_view KeywordFile::RawText() const {
    return TrimBlanks(std::string_view(content).substr(lineStart, position - lineStart));
}

bool KeywordFile::HasKey(std::string_view wanted) const {
    return key.size() == wanted.size() && TextEqualNoCase(key, wanted);
}

size_t KeywordFile::CountValues() const {
    return size_t(std::count(Text().begin() + ptrdiff_t(key.size()), Text().end(), ',')) + 1;
}

bool KeywordFile::Quoted(std::string_view wanted, std::string& output) {
    if (!HasKey(wanted)) return false;
    accepted = true;
    return line.ReadQuoted(wanted, output);
}

void KeywordFile::Report(const char* format, ...) const {
    va_list arguments;
    va_start(arguments, format);
    const std::string message = FormatTextV(format, arguments);
    va_end(arguments);
    TRACE(1, "%s (%s, line %d)", message.c_str(), name.c_str(), lineNumber);
}

void KeywordFile::ReportValues(size_t wanted) const {
    const char* const outcome = CountValues() > wanted ? "; the others are ignored"
                                : wanted == 1          ? " and keeps its value"
                                                       : "; those that are missing keep their values";
    Report("%s needs %zu number%s%s", std::string(key).c_str(), wanted, wanted == 1 ? "" : "s", outcome);
}
