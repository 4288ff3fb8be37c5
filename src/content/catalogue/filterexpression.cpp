#include "content/catalogue/filterexpression.h"

#include "foundation/text.h"

std::vector<std::string_view> SplitClassWords(std::string_view words) {
    constexpr std::string_view separators = " ,\t\n";
    std::vector<std::string_view> result;
    for (size_t start = 0; (start = words.find_first_not_of(separators, start)) != std::string_view::npos;) {
        const size_t end = std::min(words.find_first_of(separators, start), words.size());
        result.push_back(words.substr(start, end - start));
        start = end;
    }
    return result;
}

std::vector<FilterWord> SplitFilterExpression(std::string_view expression) {
    constexpr std::string_view separators = " ,\t|&!";
    std::vector<FilterWord> result;
    FilterMode mode = filterOr;
    for (size_t at = 0; at < expression.size();) {
        switch (expression[at]) {
            case '|':
                mode = filterOr;
                break;
            case '&':
                mode = filterAnd;
                break;
            case '!':
                mode = filterNot;
                break;
        }
        if (separators.find(expression[at]) != std::string_view::npos) {
            ++at;
            continue;
        }
        const size_t end = std::min(expression.find_first_of(separators, at), expression.size());
        const std::string_view word = expression.substr(at, end - at);
        if (TextEqualNoCase(word, "OR:"))
            mode = filterOr;
        else if (TextEqualNoCase(word, "AND:"))
            mode = filterAnd;
        else if (TextEqualNoCase(word, "NOT:"))
            mode = filterNot;
        else
            result.push_back({word, mode});
        at = end;
    }
    return result;
}

bool ParseFilterExpression(std::string_view words, std::string_view expression) {
    const std::vector<std::string_view> items = SplitClassWords(words);
    const auto matches = [&](std::string_view word) {
        if (word == "*") return !items.empty();
        return std::any_of(items.begin(), items.end(),
                           [&](std::string_view item) { return TextEqualNoCase(item, word); });
    };
    bool anyOr = false, anyAnd = false, allAnd = true;
    for (const FilterWord& filter : SplitFilterExpression(expression)) {
        const bool found = matches(filter.word);
        if (filter.mode == filterNot && found) return false;
        if (filter.mode == filterOr) anyOr |= found;
        if (filter.mode == filterAnd) anyAnd = true, allAnd &= found;
    }
    return anyOr || (anyAnd && allAnd);
}

std::vector<int32_t> MarkFilterWords(std::string_view expression, std::span<const std::string> names) {
    std::vector<int32_t> modes(names.size());
    for (const FilterWord& filter : SplitFilterExpression(expression))
        for (size_t i = 0; i < names.size(); ++i)
            if (TextEqualNoCase(names[i], filter.word)) modes[i] = filter.mode;
    return modes;
}
