#include "foundation/configline.h"

#include <charconv>
#include <limits>

#include "foundation/text.h"

namespace {

bool IsBlank(char c) { return c == ' ' || c == '\t'; }
bool IsLineEnd(char c) { return c == '\r' || c == '\n'; }

// Reads a number, which may begin with "+". One beyond the range of its type reads as the nearest value that
// the type has: "1e999", which stands for no limit, as infinity.
template <class T>
const char* ScanNumber(const char* at, const char* end, T& out) {
    while (at != end && IsBlank(*at)) ++at;
    if (at != end && *at == '+' && at + 1 != end && at[1] != '-') ++at;
    T value{};
    const auto [stop, error] = std::from_chars(at, end, value);
    if (error == std::errc::invalid_argument) return nullptr;
    if (error == std::errc::result_out_of_range) {
        const bool negative = *at == '-';
        if constexpr (std::is_integral_v<T>) {
            value = negative ? std::numeric_limits<T>::min() : std::numeric_limits<T>::max();
        } else {
            const std::string_view digits(at + negative, size_t(stop - at - negative));
            const size_t exponent = digits.find_first_of("eE");
            const bool tiny = exponent != std::string_view::npos ? digits[exponent + 1] == '-'
                                                                 : digits[0] == '0' || digits[0] == '.';
            value = tiny ? 0 : std::numeric_limits<T>::infinity();
            if (negative) value = -value;
        }
    }
    if (value != value) return nullptr;  // "nan" is no number
    out = value;
    return stop;
}

const char* ScanNumber(const char* at, const char* end, bool& out) {
    int value = 0;
    const char* stop = ScanNumber(at, end, value);
    if (stop) out = value != 0;
    return stop;
}

// Reads "(a,b,c)", or also "a" for a single value. Gives each value to `store` until that gives false.
template <class T, class Store>
bool ScanList(std::string_view value, int count, Store store) {
    const char* at = value.data();
    const char* const end = at + value.size();
    const bool parenthesis = at != end && *at == '(';
    if (!parenthesis && count > 1) return false;
    if (parenthesis) ++at;
    for (int i = 0; i < count; ++i) {
        if (i > 0 && (at == end || *at++ != ',')) return false;
        T number{};
        at = ScanNumber(at, end, number);
        if (!at || !store(i, number)) return false;
    }
    return true;
}

std::string_view UpToBlank(std::string_view value) { return value.substr(0, value.find_first_of(" \t")); }

}  // namespace

ConfigLine::Kind ConfigLine::Normalize(std::string_view line) {
    text.clear();
    line = TrimBlanks(line);
    bool quoted = false, inParentheses = false, commented = false;
    for (size_t i = 0; i < line.size(); ++i) {
        char c = line[i];
        if (IsLineEnd(c) || c == 0) break;
        if (c == '"') {
            quoted = !quoted;
        } else if (!quoted) {
            if (c == '/' && i + 1 < line.size() && line[i + 1] == '/') {
                commented = true;
                break;
            }
            if (IsBlank(c) && inParentheses) continue;
            if (c == '(') inParentheses = true;
            if (c == ')') inParentheses = false;
            c = Upper(c);
        }
        text += c;
    }
    while (!text.empty() && IsBlank(text.back())) text.pop_back();
    if (text.empty()) return commented ? comment : empty;
    return text.back() == '}' && !commented ? closing : content;
}

std::string_view ConfigLine::FindValue(std::string_view key) const {
    const std::string_view line = text;
    const bool skipBlanks = !key.empty() && IsBlank(key.back());
    for (size_t equals = line.find('='); equals != std::string_view::npos; equals = line.find('=', equals)) {
        const size_t start = equals - key.size();
        const bool found = equals >= key.size() && (start == 0 || IsBlank(line[start - 1])) &&
                           TextEqualNoCase(line.substr(start, key.size()), key);
        ++equals;
        if (found) {
            std::string_view value = line.substr(equals);
            while (skipBlanks && !value.empty() && IsBlank(value[0])) value.remove_prefix(1);
            return value;
        }
        if (equals < line.size() && line[equals] == '"')  // a "=" in a quoted text follows no key
            equals = std::min(line.find('"', equals + 1), line.size());
    }
    return {};
}

template <class T>
bool ConfigLine::ReadNumbers(std::string_view key, T* const* outputs, int count) const {
    const std::string_view value = FindValue(key);
    return value.data() && ScanList<T>(UpToBlank(value), count, [&](int i, T number) {
               *outputs[i] = number;
               return true;
           });
}
template bool ConfigLine::ReadNumbers(std::string_view, int* const*, int) const;
template bool ConfigLine::ReadNumbers(std::string_view, float* const*, int) const;
template bool ConfigLine::ReadNumbers(std::string_view, double* const*, int) const;
template bool ConfigLine::ReadNumbers(std::string_view, bool* const*, int) const;

bool ConfigLine::ReadModified(std::string_view key, double* const* outputs, int count) const {
    if (!StartsWithNoCase(text, key)) return false;
    std::string_view rest = std::string_view(text).substr(key.size());
    char change = '=';
    if (!rest.empty() && rest[0] != '=') {
        change = rest[0];
        rest.remove_prefix(1);
    }
    if (rest.empty() || rest[0] != '=' || std::string_view("=+*-/").find(change) == std::string_view::npos)
        return false;
    return ScanList<double>(UpToBlank(rest.substr(1)), count, [&](int i, double number) {
        double& output = *outputs[i];
        switch (change) {
            case '+':
                output += number;
                break;
            case '-':
                output -= number;
                break;
            case '*':
                output *= number;
                break;
            case '/':
                if (number == 0) return false;
                output /= number;
                break;
            default:
                output = number;
        }
        return true;
    });
}

bool ConfigLine::ReadQuoted(std::string_view key, std::string& out) const {
    const std::string_view line = text;
    const size_t equals = line.find('=');
    if (equals == std::string_view::npos || !TextEqualNoCase(line.substr(0, equals), key)) return false;
    std::string_view value = line.substr(equals + 1);
    if (!value.empty() && value[0] == '"') value.remove_prefix(1);
    value = value.substr(0, value.find('"'));
    if (value.empty()) return false;
    out = value;
    return true;
}

bool ConfigLine::ReadTextPair(std::string_view key, std::string& first, std::string* second) const {
    std::string_view value = FindValue(key);
    if (!value.data()) return false;
    value = UpToBlank(value);
    const size_t comma = value.find(',');
    const std::string_view parts[] = {value.substr(0, comma), comma == std::string_view::npos
                                                                  ? std::string_view()
                                                                  : value.substr(comma + 1)};
    if (!parts[0].empty()) first = UpperCase(parts[0]);
    if (second && !parts[1].empty()) *second = UpperCase(parts[1]);
    return true;
}

bool ConfigLine::LineEquals(std::string_view word) const { return TextEqualNoCase(text, word); }
