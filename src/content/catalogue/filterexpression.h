// Filter expressions over class words: "GT|CUP" any of them, "&GT WET" all of them, "*!NO_AI" everything but
// one.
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

// A mode holds for all words until another one is named.
[[nodiscard]] std::vector<FilterWord> SplitFilterExpression(std::string_view expression);
// The words at blanks, commas, tabs and line feeds.
[[nodiscard]] std::vector<std::string_view> SplitClassWords(std::string_view words);
// True when the words (a vehicle's classes, a track's properties) pass the expression.
[[nodiscard]] bool ParseFilterExpression(std::string_view words, std::string_view expression);
// For each name the `FilterMode` in which the expression has it last, or 0.
[[nodiscard]] std::vector<int32_t> MarkFilterWords(std::string_view expression,
                                                   std::span<const std::string> names);
