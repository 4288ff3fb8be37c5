#include "net/web/json.h"

#include <optional>

#include "foundation/tracelog.h"

namespace wTavik {

namespace {

constexpr int maxDepth = 64;

bool IsDigit(char16_t c) { return c >= '0' && c <= '9'; }
bool IsSpace(char16_t c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
char16_t Lower(char16_t c) { return c >= 'A' && c <= 'Z' ? char16_t(c - 'A' + 'a') : c; }

char16_t TakeCodeUnit(JSON_Stream& stream) {
    int unit = 0;
    for (int i = 0; i < 4; ++i) {
        const size_t digit = std::u16string_view(u"0123456789abcdef").find(Lower(stream.Peek()));
        if (digit == std::u16string_view::npos) break;
        unit = unit * 16 + int(digit);
        stream.Take();
    }
    return char16_t(unit);
}

// An empty value of the class that begins with this character, or none.
std::unique_ptr<JSON_Value> MakeValue(char16_t first) {
    if (IsDigit(first) || first == '-') return std::make_unique<JSON_Number>();
    if (first == '"') return std::make_unique<JSON_String>();
    if (first == '[') return std::make_unique<JSON_Array>();
    if (first == '{') return std::make_unique<JSON_Object>();
    if (first == 't' || first == 'f' || first == 'n') return std::make_unique<JSON_State>();
    return nullptr;
}

// An object within another value always decodes its escapes.
bool ParseInner(JSON_Value& value, JSON_Stream& stream, bool decodeEscapes) {
    const bool isObject = stream.Peek() == '{', nests = isObject || stream.Peek() == '[';
    stream.depth += nests;
    const bool parsed = stream.depth < maxDepth && value.Parse(stream, decodeEscapes || isObject);
    stream.depth -= nests;
    return parsed;
}

}  // namespace

std::u16string Widen(std::string_view text) {
    std::u16string wide;
    for (const unsigned char c : text) wide += c;
    return wide;
}

std::string Narrow(std::u16string_view text) { return {text.begin(), text.end()}; }

char16_t JSON_Stream::Take() {
    const char16_t taken = Peek();
    if (!AtEnd()) rest.remove_prefix(1);
    return taken;
}

bool JSON_State::Parse(JSON_Stream& stream, bool) {
    const char16_t first = Lower(stream.Peek());
    text = first == 't' ? u"true" : first == 'f' ? u"false" : u"null";
    for (const char16_t letter : text)
        if (Lower(stream.Take()) != letter) return false;
    return true;
}

bool JSON_String::Parse(JSON_Stream& stream, bool decodeEscapes) {
    if (stream.Take() != '"') return true;
    while (!stream.AtEnd()) {
        const char16_t c = stream.Take();
        if (c == '"') break;
        if (c != '\\' || !decodeEscapes) {
            text += c;
        } else if (!stream.AtEnd()) {
            const char16_t escaped = stream.Take();
            text += escaped == 'u' ? TakeCodeUnit(stream) : escaped;
        }
    }
    return true;
}

bool JSON_Number::Parse(JSON_Stream& stream, bool) {
    for (;;) {
        const char16_t c = stream.Peek();
        if (c == ',' || c == ']' || c == '}') return true;
        if (!IsDigit(c) && !(c == '-' && text.empty()) && !(c == '.' && text.find('.') == text.npos))
            return false;
        text += stream.Take();
    }
}

bool JSON_Array::Parse(JSON_Stream& stream, bool decodeEscapes) {
    if (stream.Take() != '[') return false;
    while (!stream.AtEnd()) {
        if (std::unique_ptr<JSON_Value> value = MakeValue(stream.Peek())) {
            if (!ParseInner(*value, stream, decodeEscapes)) return false;
            elements.push_back(std::move(value));
        } else if (stream.Take() == ']') {
            break;
        }
    }
    return true;
}

bool JSON_Object::Parse(JSON_Stream& stream, bool decodeEscapes) {
    if (stream.Take() != '{') return false;
    std::optional<JSON_String> key;
    bool valueFollows = false;
    while (!stream.AtEnd()) {
        if (valueFollows) {
            std::unique_ptr<JSON_Value> value = MakeValue(stream.Peek());
            if (!value) {
                stream.Take();
                continue;
            }
            if (!ParseInner(*value, stream, decodeEscapes)) return false;
            members.try_emplace(key->GetValue(), std::move(value));
            key.reset();
            valueFollows = false;
        } else if (stream.Peek() == '"') {
            key.emplace().Parse(stream, true);
        } else {
            const char16_t c = stream.Take();
            if (c == '}') break;
            if (c != ':' && c != ',' && !IsSpace(c)) return false;
            valueFollows = c == ':' && key;
        }
    }
    return true;
}

bool JSON_Parser::ParseJson(std::u16string_view text, bool decodeEscapes) {
    JSON_Stream stream{text};
    while (!stream.AtEnd()) {
        if (stream.Peek() != '{' && stream.Peek() != '[') {
            stream.Take();
            continue;
        }
        std::unique_ptr<JSON_Value> value = MakeValue(stream.Peek());
        if (!value->Parse(stream, decodeEscapes)) {
            TRACE(2, "JSON text cannot be read at character %zu", text.size() - stream.rest.size());
            return false;
        }
        values.push_back(std::move(value));
    }
    return true;
}

}  // namespace wTavik
