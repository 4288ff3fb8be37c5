// Filter expressions over class words: "GT|CUP" passes either word, "&GT WET" needs both, and "*!NO_AI"
// passes everything without that word.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

enum FilterMode : int32_t { filterOr = 1, filterAnd = 2, filterNot = 4 };

struct FilterWord {
    std::string_view word;
    FilterMode mode;
};

// A mode such as "|" also holds for the words that follow, until another mode is given.
[[nodiscard]] std::vector<FilterWord> SplitFilterExpression(std::string_view expression);
// Splits at blanks, commas, tabs and line feeds.
[[nodiscard]] std::vector<std::string_view> SplitClassWords(std::string_view words);
// True when the words (a vehicle's classes, a track's properties) pass the expression.
[[nodiscard]] bool ParseFilterExpression(std::string_view words, std::string_view expression);
// For each name, the `FilterMode` that it has where it last stands in the expression, or 0.
[[nodiscard]] std::vector<int32_t> MarkFilterWords(std::string_view expression,
                                                   std::span<const std::string> names);
