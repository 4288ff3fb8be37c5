// Changes inputs in the ways that bring readers down: numbers at the ends of their ranges, lines that are
// missing, doubled or out of place, and keys that the reader knows though no seed has them.
#pragma once

#include <random>

#include "target.h"

class Mutator {
  public:
    explicit Mutator(const Reader& reader);

    // Gives the seed without its comments, which would draw most of the changes to themselves.
    [[nodiscard]] std::string Shorten(const std::string& seed) const;
    // False, with nothing changed, when it leaves this turn to the fuzzer's own changes of single bytes.
    bool Change(std::string& input, unsigned seed);

  private:
    using Lines = std::vector<std::string>;

    void ChangeText(Lines& lines);
    void ChangeNumber(Lines& lines);
    void ChangeWord(std::string& line);
    void ChangeBinaryNumber(std::string& bytes);
    std::string MakeLine(const Lines& lines);
    std::string MakeNumber();

    size_t Below(size_t limit) { return random() % limit; }
    auto& OneOf(auto& list) { return list[Below(std::size(list))]; }

    bool isText;
    std::vector<std::string> words{"1"};
    std::mt19937 random;
};
