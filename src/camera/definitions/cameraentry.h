// The blocks of camera files, line by line: what the cameras' own readers and writers build on.
#pragma once

#include <cmath>
#include <string>
#include <string_view>
#include <type_traits>

#include "foundation/keywordfile.h"

class SmartFile;

class CameraEntryReader {
  public:
    explicit CameraEntryReader(KeywordFile& openFile) : file(openFile) {}

    KeywordFile& file;
    size_t cascadesRead = 0;

    bool NextLine() { return file.NextBlockLine(); }  // false on the block's "}"

    // True when the line has the key and all its values. When some are missing, those that are there are
    // taken all the same.
    template <class... Numbers>
    bool Read(std::string_view key, Numbers&... outputs) {
        if (!Take(key)) return false;
        const std::tuple before(outputs...);
        bool complete = false;
        if constexpr ((std::is_integral_v<Numbers> && ...))
            complete = file.Line().ReadInts(key, outputs...);
        else
            complete = file.Line().ReadFloats(key, outputs...);
        if (!(std::isfinite(outputs) && ...)) std::tie(outputs...) = before, complete = false;
        if (!complete) ReportValues(key, sizeof...(outputs));
        return complete;
    }
    bool Read(std::string_view key, Vec3& output) { return Read(key, output.x, output.y, output.z); }
    bool ReadWord(std::string_view key, std::string& word);  // gives the word in upper case

  private:
    bool Take(std::string_view key);
    void ReportValues(std::string_view key, size_t count) const;
};

// Writes the title and "{" when it is made, "}" when it goes.
class CameraEntryWriter {
  public:
    CameraEntryWriter(SmartFile& openFile, int indentation, std::string_view title);
    ~CameraEntryWriter();
    CameraEntryWriter(const CameraEntryWriter&) = delete;
    CameraEntryWriter& operator=(const CameraEntryWriter&) = delete;

    [[gnu::format(printf, 2, 3)]] void Line(const char* format, ...) const;
    void Vector(const char* key, const Vec3& v) const { Line("%s=(%f, %f, %f)", key, v.x, v.y, v.z); }

  private:
    SmartFile& file;
    std::string margin;
};
