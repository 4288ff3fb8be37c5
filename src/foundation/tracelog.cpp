#include "foundation/tracelog.h"

#include <cstdarg>
#include <ctime>

#include "foundation/text.h"
#include "platform/filename.h"
#include "platform/system.h"

namespace {

std::mutex logLock;
FILE* logFile = nullptr;
bool opened = false;       // the file has been asked for, whether it could be made or not
std::string earlyEntries;  // what was logged before the file was asked for

// The text in UTF-8. It is converted word by word, because names with letters outside of Latin-1 are in UTF-8
// already.
std::string GetLogLetters(std::string_view text) {
    std::string letters;
    for (size_t start = 0, end = 0; start < text.size(); start = end) {
        end = std::min(text.find_first_of(" \n\"\\", start + 1), text.size());
        letters += platform::Utf8Text(text.substr(start, end - start));
    }
    return letters;
}

void Append(std::string_view text) {
    const std::lock_guard lock(logLock);
    if (logFile) {
        const std::string letters = GetLogLetters(text);
        std::fwrite(letters.data(), 1, letters.size(), logFile);
        std::fflush(logFile);
    } else if (!opened) {
        earlyEntries += text;
    }
}

std::string HidePassword(std::string_view commandLine) {
    constexpr std::string_view option = "+password";
    std::string text(commandLine);
    const size_t at = FindTextNoCase(text, option);
    if (at == std::string::npos) return text;
    // "+password=WORD" is a slip of the user, but the word is secret all the same.
    const size_t start = std::min(text.find_first_not_of(" =", at + option.size()), text.size());
    size_t end = text.find(' ', start);
    if (start < text.size() && text[start] == '"')
        end = text.find('"', start + 1) + 1;  // 0 when the quotes are never closed
    return text.replace(start, end == 0 ? std::string::npos : std::min(end, text.size()) - start,
                        "####HIDDEN####");
}

}  // namespace

void TraceLog::Open(std::string_view logFolder, std::string_view commandLine) {
    Close();
    const size_t option = commandLine.find("trace=");
    if (option != std::string_view::npos)
        (void)std::sscanf(std::string(commandLine.substr(option)).c_str(), "trace=%d", &level);
    timeStamps = commandLine.find("+logtime") != std::string_view::npos;
    if (level <= 0) return;

    const std::string path = std::string(logFolder) + "trace.txt";
    std::string early;
    {
        const std::lock_guard lock(logLock);
        logFile = platform::OpenLog(path);
        opened = true;
        early.swap(earlyEntries);
    }
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    char date[32] = {};
    std::strftime(date, sizeof date, "%Y-%m-%d %H:%M:%S", &local);
    Write(__FILE__, __LINE__, "Command line: \"%s\", started %s", HidePassword(commandLine).c_str(), date);
    if (option != std::string_view::npos) Append(FormatText("\nTRACE LEVEL = %d", level));
    Append(early);
}

void TraceLog::Close() {
    const std::lock_guard lock(logLock);
    if (logFile) std::fclose(logFile);
    logFile = nullptr;
}

void TraceLog::Write(const char* sourceFile, int line, const char* format, ...) {
    const std::string_view path = sourceFile;
    const std::string name(path.substr(path.find_last_of("/\\") + 1));
    std::string entry = "\n";
    if (timeStamps) entry += FormatText("%7.1fs: ", platform::TickCount() / 1000.0);
    entry += FormatText("%-12.12s%5d: ", name.c_str(), line);
    va_list arguments;
    va_start(arguments, format);
    entry += FormatTextV(format, arguments);
    va_end(arguments);
    Append(entry);
}
