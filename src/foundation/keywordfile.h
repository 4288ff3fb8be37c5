// The text files of cars, tracks, drivers and careers: sections that run from a header line to the next blank
// line, with one KEY=value a line. A reader takes the lines one by one and offers each to every key it knows;
// whoever wrote a line that nobody can use is told so in the trace log, with file and line.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <string>
#include <string_view>
#include <tuple>
#include <utility>

#include "foundation/configline.h"
#include "foundation/vector.h"

class KeywordFile {
  public:
    // Reads a file from memory, disk or the opened archives.
    [[nodiscard]] bool Open(std::string_view fileName);
    const std::string& Name() const { return name; }
    void SetName(std::string_view shown) { name = shown; }  // the name to report, when a copy is read
    int LineNumber() const { return lineNumber; }

    // The next line outside sections; false at the end of the file.
    bool NextLine();
    // The next line of a section; false on the blank line, or end of file, that ends it. Reports the line
    // before when no key took it.
    bool NextKeyLine();
    // The next line of a block in braces, where blank lines mean nothing. False on the line that ends in "}".
    bool NextBlockLine();
    // For a line from `NextLine` that its reader cannot use. Reports it when a blank line has just ended a
    // section: the line was probably meant for that section, and so were those that follow.
    void ReportIfCutOff();
    void SkipSection() {
        while (ReadLine() && kind != ConfigLine::empty) continue;
        accepted = true;
    }
    void Rewind() { position = 0, lineNumber = 0; }
    // Lines that no key takes stay unreported: for readers that want a few keys only, or read a file twice.
    void SetQuiet(bool on) { quiet = on; }

    const ConfigLine& Line() const { return line; }
    const std::string& Text() const { return line.Text(); }
    bool Contains(std::string_view upperCase) const { return Text().find(upperCase) != std::string::npos; }
    std::string_view Key() const { return key; }  // what stands before "=", or "+=" and its like
    void Accept() { accepted = true; }            // somebody could use the line
    // The line as it stands in the file. In `Text`, a name without quotes is in upper case and has lost the
    // blanks within its parentheses.
    std::string_view RawText() const;

    // Each of the functions that follow reads the values of one key. It is true when the line has that key
    // and a value for every output, which may also be one std::array or Vector3. With fewer values the first
    // outputs get what is there. Missing and surplus values are reported.
    template <class... Outputs>
    bool Ints(std::string_view wanted, Outputs&... outputs) {
        return Take(
            wanted, [this](auto k, auto&... v) { return line.ReadInts(k, v...); }, outputs...);
    }
    template <class... Outputs>
    bool Floats(std::string_view wanted, Outputs&... outputs) {
        return Take(
            wanted, [this](auto k, auto&... v) { return line.ReadFloats(k, v...); }, outputs...);
    }
    template <class... Outputs>
    bool Flags(std::string_view wanted, Outputs&... outputs) {
        return Take(
            wanted, [this](auto k, auto&... v) { return line.ReadBools(k, v...); }, outputs...);
    }
    // Reads numbers that a file can only set, with "=".
    template <class... Outputs>
    bool Plain(std::string_view wanted, Outputs&... outputs) {
        return Take(
            wanted, [this](auto k, auto&... v) { return line.ReadDoubles(k, v...); }, outputs...);
    }
    // Reads numbers that a file can set with "=", or change with "+=", "-=", "*=" and "/=".
    template <class... Outputs>
    bool Numbers(std::string_view wanted, Outputs&... outputs) {
        return Take(
            wanted, [this](auto k, auto&... v) { return line.ReadDoublesModified(k, v...); }, outputs...);
    }
    // The next call takes only numbers above 0: file.Positive().Numbers("Mass", mass).
    KeywordFile& Positive() {
        positiveOnly = true;
        return *this;
    }
    // The next call takes infinity, which files write as 1e999, for a limit that nothing reaches.
    KeywordFile& Limits() {
        limits = true;
        return *this;
    }
    // A quoted text; "" is none.
    bool Quoted(std::string_view wanted, std::string& output);

    bool WereAllFinite() const { return allFinite; }  // so far; an infinite one is reported, not taken

    // One trace line: the message with the file and the line's number.
    [[gnu::format(printf, 2, 3)]] void Report(const char* format, ...) const;

  private:
    bool ReadLine();
    bool HasKey(std::string_view wanted) const;
    size_t CountValues() const;
    void ReportValues(size_t wanted) const;

    template <class Reader, class... Outputs>
    bool Take(std::string_view wanted, Reader read, Outputs&... outputs) {
        const bool positive = std::exchange(positiveOnly, false),
                   mayBeInfinite = std::exchange(limits, false);
        if (!HasKey(wanted)) return false;
        accepted = true;
        std::tuple<Outputs...> values(outputs...);
        const bool complete = std::apply([&](auto&... value) { return read(wanted, value...); }, values);
        if (!complete || CountValues() != sizeof...(outputs)) ReportValues(sizeof...(outputs));
        const auto bound = [](auto& value) {
            constexpr auto most = std::numeric_limits<float>::max();
            value = std::remove_reference_t<decltype(value)>(std::clamp<double>(value, -most, most));
        };
        if (mayBeInfinite) std::apply([&](auto&... value) { (bound(value), ...); }, values);
        if (!std::apply([](auto... value) { return (std::isfinite(double(value)) && ...); }, values)) {
            Report("%s must be finite", std::string(key).c_str());
            allFinite = false;
            return false;
        }
        if (positive && !std::apply([](auto... value) { return ((value > 0) && ...); }, values)) {
            Report("%s must be above 0 and keeps its value", std::string(key).c_str());
            return false;
        }
        std::tie(outputs...) = values;
        return complete;
    }
    template <class Reader, class T, size_t count>
    bool Take(std::string_view wanted, Reader read, std::array<T, count>& outputs) {
        return std::apply([&](auto&... output) { return Take(wanted, read, output...); }, outputs);
    }
    template <class Reader, class T>
    bool Take(std::string_view wanted, Reader read, Vector3<T>& output) {
        return Take(wanted, read, output.x, output.y, output.z);
    }

    std::string name, content;
    size_t lineStart = 0, position = 0;
    int lineNumber = 0;
    ConfigLine line;
    ConfigLine::Kind kind = ConfigLine::empty;
    std::string_view key;
    bool sectionEnded = false;  // by a blank line before this one
    bool accepted = true, quiet = false, positiveOnly = false, limits = false, allFinite = true;
};
