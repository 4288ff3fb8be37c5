// A menu script, line by line. A widget reads its own block with it:
//
//     while (lines.NextInBlock()) lines.Ints("YText", yText) || lines.Floats("Scale", scale);
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/configline.h"

class ScriptLines {
  public:
    explicit ScriptLines(std::string script = {}) : text(std::move(script)) {}

    bool ReadLine();     // the next that is neither empty nor a comment; false at the end
    bool NextInBlock();  // false on the line that ends with "}"
    // The one that begins with the next "{", on this line or below, with all inside it. Gives its text from
    // this line on.
    std::string_view SkipBlock();
    int GetLineNumber() const { return lineNumber; }
    const ConfigLine& Line() const { return line; }  // in upper case outside quotes
    bool Contains(std::string_view part) const { return line.Text().find(part) != std::string::npos; }
    bool HasKey(std::string_view key) const;  // with any value, or none

    // Each is true when the line has the key with all its values; else the outputs stay as they are.
    bool Text(std::string_view key, std::string& value) const;  // "" is none
    bool Colour(std::string_view key, uint32_t& argb) const;
    template <class... Values>
    bool Ints(std::string_view key, Values&... values) const {
        return [&](Values... read) {
            return line.ReadInts(key, read...) && ((values = read), ..., true);
        }(values...);
    }
    template <class... Values>
    bool Floats(std::string_view key, Values&... values) const {
        return [&](Values... read) {
            return line.ReadFloats(key, read...) && ((values = read), ..., true);
        }(values...);
    }

  private:
    std::string text;
    size_t lineStart = 0, position = 0;
    int lineNumber = 0;
    ConfigLine line;
};
