// One line of the keyword text formats: KEY=value pairs with numbers, vectors in parentheses and quoted
// texts. A reader gives each line to `Normalize` and then tries every key it knows.
#pragma once

#include <string>
#include <string_view>

class ConfigLine {
  public:
    enum Kind {
        content = 0,
        empty = 1,    // readers end a section on it
        closing = 2,  // ends in "}"
        comment = 3,
        noToken = 4,
    };

    // Prepares a line: upper case outside quotes, no blanks at the ends and inside parentheses, no comment.
    Kind Normalize(std::string_view line);
    const std::string& Text() const { return text; }

    // Reads KEY=(a,b,c), with as many values as outputs; a single value may also be written as KEY=a. True
    // when all were read; values before a failure stay stored.
    template <class... Outputs>
    [[nodiscard]] bool ReadInts(std::string_view key, Outputs&... outputs) const {
        int* list[] = {&outputs...};
        return ReadNumbers(key, list, int(sizeof...(outputs)));
    }
    template <class... Outputs>
    [[nodiscard]] bool ReadFloats(std::string_view key, Outputs&... outputs) const {
        float* list[] = {&outputs...};
        return ReadNumbers(key, list, int(sizeof...(outputs)));
    }
    template <class... Outputs>
    [[nodiscard]] bool ReadDoubles(std::string_view key, Outputs&... outputs) const {
        double* list[] = {&outputs...};
        return ReadNumbers(key, list, int(sizeof...(outputs)));
    }
    template <class... Outputs>
    [[nodiscard]] bool ReadBools(std::string_view key, Outputs&... outputs) const {
        bool* list[] = {&outputs...};
        return ReadNumbers(key, list, int(sizeof...(outputs)));
    }
    // Reads a line that begins with KEY=, KEY+=, KEY*=, KEY-= or KEY/=. Its values replace the outputs, or
    // change them, one by one.
    template <class... Outputs>
    [[nodiscard]] bool ReadDoublesModified(std::string_view key, Outputs&... outputs) const {
        double* list[] = {&outputs...};
        return ReadModified(key, list, int(sizeof...(outputs)));
    }

    // Reads the value of a line that has this key before its first "=": the text in quotes with its letter
    // case, or the rest of the line. False when there is no value, or an empty one.
    [[nodiscard]] bool ReadQuoted(std::string_view key, std::string& out) const;
    // Reads a KEY=first,second line, as texts in upper case. A missing part leaves its output alone.
    [[nodiscard]] bool ReadTextPair(std::string_view key, std::string& first,
                                    std::string* second = nullptr) const;
    [[nodiscard]] bool LineEquals(std::string_view word) const;

  private:
    template <class T>
    bool ReadNumbers(std::string_view key, T* const* outputs, int count) const;
    bool ReadModified(std::string_view key, double* const* outputs, int count) const;
    std::string_view FindValue(std::string_view key) const;  // null data when the line lacks the key

    std::string text;
};
