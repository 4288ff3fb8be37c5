// The lenient reader for the JSON of the matchmaking service and of other servers. It skips what it does not
// expect before a value, keeps numbers as text, and knows no escapes but \u and "the next character itself".
#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace wTavik {

// Widen makes a character of each byte, and Narrow cuts each character to a byte again.
[[nodiscard]] std::u16string Widen(std::string_view text);
[[nodiscard]] std::string Narrow(std::u16string_view text);

struct JSON_Stream {
    std::u16string_view rest;
    int depth = 0;  // of the arrays and objects that are open

    [[nodiscard]] bool AtEnd() const { return rest.empty(); }
    [[nodiscard]] char16_t Peek() const { return AtEnd() ? 0 : rest.front(); }
    char16_t Take();
};

class JSON_Value {
  public:
    virtual ~JSON_Value() = default;
    // The stream stands at the value's first character.
    [[nodiscard]] virtual bool Parse(JSON_Stream& stream, bool decodeEscapes) = 0;
};

class JSON_Scalar : public JSON_Value {
  public:
    [[nodiscard]] const std::u16string& GetValue() const { return text; }

  protected:
    std::u16string text;
};

// "true", "false" or "null".
class JSON_State : public JSON_Scalar {
  public:
    bool Parse(JSON_Stream& stream, bool decodeEscapes) override;
    [[nodiscard]] bool IsTrue() const { return text == u"true"; }
};

class JSON_String : public JSON_Scalar {
  public:
    bool Parse(JSON_Stream& stream, bool decodeEscapes) override;
};

class JSON_Number : public JSON_Scalar {
  public:
    bool Parse(JSON_Stream& stream, bool decodeEscapes) override;
};

// An array of values. `Get` gives null for a missing element or one of another class.
class JSON_Array : public JSON_Value {
  public:
    bool Parse(JSON_Stream& stream, bool decodeEscapes) override;
    [[nodiscard]] size_t Size() const { return elements.size(); }
    template <class T = JSON_Value>
    [[nodiscard]] const T* Get(size_t index) const {
        return index < Size() ? dynamic_cast<const T*>(elements[index].get()) : nullptr;
    }

  private:
    std::vector<std::unique_ptr<JSON_Value>> elements;
};

class JSON_Object : public JSON_Value {
  public:
    bool Parse(JSON_Stream& stream, bool decodeEscapes) override;  // of two equal keys the first counts
    template <class T = JSON_Value>
    [[nodiscard]] const T* Get(std::string_view key) const {
        const auto found = members.find(Widen(key));
        return found != members.end() ? dynamic_cast<const T*>(found->second.get()) : nullptr;
    }

    std::map<std::u16string, std::unique_ptr<JSON_Value>> members;
};

class JSON_Parser {
  public:
    // Collects every array and object of the top level. False when one of them is broken.
    [[nodiscard]] bool ParseJson(std::u16string_view text, bool decodeEscapes = true);
    [[nodiscard]] size_t Size() const { return values.size(); }
    template <class T = JSON_Value>
    [[nodiscard]] const T* Get(size_t index) const {
        return index < Size() ? dynamic_cast<const T*>(values[index].get()) : nullptr;
    }

  private:
    std::vector<std::unique_ptr<JSON_Value>> values;
};

}  // namespace wTavik
