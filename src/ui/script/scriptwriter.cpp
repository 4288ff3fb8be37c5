#include "ui/script/scriptwriter.h"

#include "foundation/text.h"
#include "platform/filename.h"

namespace {

// A quote would end the text, a brace its block and a line break its line, so these are replaced.
std::string Quote(std::string_view value) {
    constexpr std::string_view unfit = "\"{}\r\n", substitutes = "'()  ";
    std::string quoted(value);
    for (char& character : quoted)
        if (const size_t at = unfit.find(character); at != std::string_view::npos)
            character = substitutes[at];
    return '"' + quoted + '"';
}

}  // namespace

// Lines are written in UTF-8, like the rest of the file: text editors cannot show a file in two encodings.
void ScriptWriter::WriteLine(std::string_view line) {
    text.append(2 * size_t(indentLevel), ' ').append(platform::Utf8Text(line));
    if (line.find('\n') == std::string_view::npos) text += '\n';
}

void ScriptWriter::WriteValue(std::string_view key, std::string_view value) {
    if (!key.empty()) WriteLine(std::string(key).append("=").append(value));
}

void ScriptWriter::WriteText(std::string_view key, std::string_view value) {
    if (!value.empty()) WriteValue(key, Quote(value));
}

void ScriptWriter::WriteInt(std::string_view key, int value) { WriteValue(key, FormatText("%d", value)); }
void ScriptWriter::WriteFloat(std::string_view key, float value) { WriteValue(key, FormatText("%f", value)); }

void ScriptWriter::WriteIntPair(std::string_view key, int a, int b) {
    WriteValue(key, FormatText("(%d,%d)", a, b));
}

void ScriptWriter::WriteIntQuad(std::string_view key, int a, int b, int c, int d) {
    WriteValue(key, FormatText("(%d,%d,%d,%d)", a, b, c, d));
}

void ScriptWriter::WriteFloatPair(std::string_view key, float a, float b) {
    WriteValue(key, FormatText("(%.3f,%.3f)", a, b));
}

void ScriptWriter::WriteColour(std::string_view key, uint32_t argb) {
    WriteIntQuad(key, int(argb >> 24), argb >> 16 & 0xFF, argb >> 8 & 0xFF, argb & 0xFF);
}

// A block without a value gets "X" as its value. Without a line for its key it would be read as a part of the
// block around it.
void ScriptWriter::BeginBlock(std::string_view key, std::string_view value) {
    WriteLine();
    WriteText(key, value.empty() ? "X" : value);
    OpenBrace();
}

void ScriptWriter::BeginCustomData() {
    WriteLine("CUSTOMDATA");
    OpenBrace();
}

void ScriptWriter::OpenBrace() {
    WriteLine("{");
    ++indentLevel;
}

void ScriptWriter::EndBlock() {
    if (indentLevel > 0) --indentLevel;
    WriteLine("}");
}
