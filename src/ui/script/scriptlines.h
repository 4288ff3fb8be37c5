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

    bool ReadLine();     // takes the next line that is neither empty nor a comment; false at the end
    bool NextInBlock();  // takes the next line of the block; false on the line that ends with "}"
    // Skips the block that begins with the next "{", on this line or a later one, with all blocks inside it.
    // Gives the skipped text, from the start of this line on.
    std::string_view SkipBlock();
    int GetLineNumber() const { return lineNumber; }
    const ConfigLine& Line() const { return line; }  // in upper case outside quotes
    bool Contains(std::string_view part) const { return line.Text().find(part) != std::string::npos; }
    bool HasKey(std::string_view key) const;  // whatever value follows, or none

    // `Text`, `Colour`, `Ints` and `Floats` are true when the line has the key with all its values. Otherwise
    // the outputs stay as they are.
    bool Text(std::string_view key, std::string& value) const;  // false for an empty text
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
