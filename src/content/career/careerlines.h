// The lines of a career file. Each section has one function that lists its keys. It is called with a reader
// or with a writer, which gets the key and the value of every line.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/keywordfile.h"
#include "foundation/text.h"

class SmartFile;

// How a number with a fraction is written.
enum class Digits { points, three = 3, four = 4, six = 6 };

class CareerWriter {
  public:
    explicit CareerWriter(SmartFile& target) : file(target) {}

    void operator()(std::string_view key, int32_t value) { Put(key, std::to_string(value)); }
    void operator()(std::string_view key, float value, Digits digits) { Put(key, Format(value, digits)); }
    void operator()(std::string_view key, const std::string& value) { Put(key, Quote(value)); }
    template <size_t count>
    void operator()(std::string_view key, const std::array<float, count>& values) {
        std::string list;
        for (const float value : values) list += (list.empty() ? "(" : ",") + Format(value, Digits::three);
        Put(key, list + ")");
    }

    static std::string Quote(std::string text);

  private:
    static std::string Format(float value, Digits digits);
    void Put(std::string_view key, const std::string& value);

    SmartFile& file;
};

// Reads a career file. Unknown keys are ignored; anything else that cannot be read marks the file as damaged.
class CareerReader {
  public:
    KeywordFile file;

    bool NextLine();  // reads a line of the section; false on the blank line that ends it
    bool IsHeader(std::string_view header);
    bool WasTaken() const { return taken; }  // whether the current line had a known key
    bool IsDamaged() const { return damaged; }
    void ReportDamage(const char* what);

    bool HasKey(std::string_view key);
    void operator()(std::string_view key, int32_t& value) { Check(!HasKey(key) || file.Ints(key, value)); }
    void operator()(std::string_view key, bool& value) { Check(!HasKey(key) || file.Flags(key, value)); }
    void operator()(std::string_view key, float& value, Digits) {
        Check(!HasKey(key) || file.Floats(key, value));
    }
    void operator()(std::string_view key, std::string& value) {
        if (HasKey(key)) file.Quoted(key, value);
    }
    template <size_t count>
    void operator()(std::string_view key, std::array<float, count>& values) {
        Check(!HasKey(key) || file.Floats(key, values));
    }
    void KeepWithin(int32_t& value, int32_t least, int32_t most);

  private:
    void Check(bool usable) { damaged |= !usable; }  // without a report: `file` has made one

    bool taken = true, damaged = false;
};
