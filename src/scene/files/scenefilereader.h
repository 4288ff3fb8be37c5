// The line reader of scene files, shader descriptions and HDR profiles: KEY=value pairs, blocks in braces,
// numbers and words in parentheses.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

struct MasFile;

class SceneFileReader {
  public:
    enum Kind { content = 0, blockEnd = 1, empty = 2, endOfFile = 3, blockStart = 4 };
    static constexpr size_t maxLine = 1023;

    [[nodiscard]] bool Open(std::string_view name, bool allowLoose = false);
    void OpenText(std::string text);

    Kind ReadLine();
    // Reports the keys of this line that nobody has asked for. So it is called after all that could know
    // them.
    void ReportUnknownKeys() const;
    std::vector<std::string_view> GetUnknownKeys() const;
    // Reports that the file ended before the block that began in `firstLine`: its "}" is missing.
    void ReportOpenBlock(int firstLine) const;
    void SkipBlock();  // the rest of a block with the blocks in it
    const std::string& Line() const { return line; }
    int LineNumber() const { return lineNumber; }
    int openBlocks = 0;  // counted by whoever reads blocks within blocks

    // The key's value on this line: up to the next blank, or the whole rest when the line has one "=".
    [[nodiscard]] bool FindKey(std::string_view key);
    [[nodiscard]] bool FindSingleKey(std::string_view key);
    std::string_view Value() const { return value; }
    // The text of the line's first key up to the next double quote, with all its blanks.
    [[nodiscard]] bool ReadQuoted(std::string_view key, std::string& out, char separator = '=');

    // KEY=(a,b,c) or KEY=WORD: its elements in upper case, or a text in quotes as it is written; empty when
    // the key is absent.
    [[nodiscard]] std::vector<std::string> ReadTuple(std::string_view key);
    [[nodiscard]] bool ReadWord(std::string_view key, std::string& word);  // the first element of a tuple
    // KEY=(1,a,b): an integer, then words, which are given in upper case.
    [[nodiscard]] bool ReadCountedTuple(std::string_view key, int& number,
                                        std::vector<std::string>& elements);
    // KEY=(1,2,3): true when the key is there; absent numbers leave their outputs alone. The first character
    // of a value is always skipped.
    template <class... Outputs>
    bool ReadInts(std::string_view key, Outputs&... outputs) {
        int* list[] = {&outputs...};
        return ReadNumbers(key, list, int(sizeof...(outputs)));
    }
    template <class... Outputs>
    bool ReadFloats(std::string_view key, Outputs&... outputs) {
        float* list[] = {&outputs...};
        return ReadNumbers(key, list, int(sizeof...(outputs)));
    }

  private:
    template <class T>
    bool ReadNumbers(std::string_view key, T* const* outputs, int count);
    bool NextLine(std::string_view& raw);
    Kind NormalizeLine(std::string_view raw);
    bool FindValue(std::string_view key);

    std::string fileName, data;
    std::vector<size_t> known;  // positions in `line` of the keys that were asked for
    size_t position = 0;
    int lineNumber = 0;
    std::string line;
    std::string_view written;  // the line without comment and outer blanks
    std::string_view value;
};
