// The trace log: one text file, truncated at start-up, one lock, every entry flushed.
#pragma once

#include <cstdio>
#include <mutex>
#include <string>
#include <string_view>

// Writes an entry when the trace level is at least `level`: 1 for what a user should know, more for detail.
#define TRACE(atLevel, ...)                                                                 \
    do {                                                                                    \
        if (TraceLog::level >= (atLevel)) TraceLog::Write(__FILE__, __LINE__, __VA_ARGS__); \
    } while (false)

class TraceLog {
  public:
    static inline int level = 3;  // 0: off
    static inline bool timeStamps = false;

    // Opens "trace.txt" in the folder and writes the command line without its password, then what was logged
    // before. Reads "trace=%d" and "+logtime".
    static void Open(std::string_view logFolder, std::string_view commandLine);
    static void Close();
    [[gnu::format(printf, 3, 4)]] static void Write(const char* sourceFile, int line, const char* format,
                                                    ...);
};
