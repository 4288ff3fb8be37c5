// Puts the text of a menu script together from indented keys and blocks. An empty value is not written at
// all. A widget writes its custom data between `BeginCustomData` and `EndBlock`.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class ScriptWriter {
  public:
    void WriteLine(std::string_view line = {});
    void WriteText(std::string_view key, std::string_view value);
    void WriteInt(std::string_view key, int value);
    void WriteFloat(std::string_view key, float value);  // six decimals
    void WriteIntPair(std::string_view key, int a, int b);
    void WriteIntQuad(std::string_view key, int a, int b, int c, int d);
    void WriteFloatPair(std::string_view key, float a, float b);  // three decimals
    void WriteColour(std::string_view key, uint32_t argb);

    void BeginBlock(std::string_view key, std::string_view value);
    void BeginCustomData();
    void EndBlock();

    const std::string& GetText() const { return text; }

  private:
    void WriteValue(std::string_view key, std::string_view value);
    void OpenBrace();

    std::string text;
    int indentLevel = 0;
};
