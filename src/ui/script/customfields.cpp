#include "ui/script/customfields.h"

#include "foundation/text.h"
#include "ui/builder/prompts.h"
#include "ui/script/scriptlines.h"
#include "ui/script/scriptwriter.h"

namespace {

void Read(const ScriptLines& lines, std::string_view key, int& value) { lines.Ints(key, value); }
void Read(const ScriptLines& lines, std::string_view key, float& value) { lines.Floats(key, value); }
void Read(const ScriptLines& lines, std::string_view key, uint32_t& colour) { lines.Colour(key, colour); }

std::string FormatValue(int value) { return FormatText("(%d)", value); }
std::string FormatValue(uint32_t argb) {
    return FormatText("(%u, %u, %u, %u)", argb >> 24, argb >> 16 & 255, argb >> 8 & 255, argb & 255);
}

std::string FormatValue(const CustomField& field) {
    if (const auto real = std::get_if<float*>(&field.value))
        return FormatText("(%.*f)", field.decimals, **real);
    const auto whole = std::get_if<int*>(&field.value);
    return whole ? FormatValue(**whole) : FormatValue(*std::get<uint32_t*>(field.value));
}

void Write(ScriptWriter& out, std::string_view key, int value) { out.WriteInt(key, value); }
void Write(ScriptWriter& out, std::string_view key, float value) { out.WriteFloat(key, value); }
void Write(ScriptWriter& out, std::string_view key, uint32_t colour) {
    out.WriteLine(std::string(key) + '=' + FormatValue(colour));
}

void Parse(const std::string& text, int& value) { value = std::atoi(text.c_str()); }
void Parse(const std::string& text, float& value) { value = std::strtof(text.c_str(), nullptr); }
void Parse(const std::string& text, uint32_t& argb) {
    uint32_t a = 0, r = 0, g = 0, b = 0;
    if (std::sscanf(text.c_str(), "%u ,%u ,%u ,%u", &a, &r, &g, &b) == 4)
        argb = (a & 255) << 24 | (r & 255) << 16 | (g & 255) << 8 | (b & 255);
}

}  // namespace

void ReadCustomFields(ScriptLines& lines, CustomFields fields) {
    while (lines.NextInBlock())
        for (const CustomField& field : fields)
            std::visit([&](auto* value) { Read(lines, field.key, *value); }, field.value);
}

void WriteCustomFields(ScriptWriter& out, CustomFields fields) {
    out.BeginCustomData();
    for (const CustomField& field : fields)
        std::visit([&](auto* value) { Write(out, field.key, *value); }, field.value);
    out.EndBlock();
}

void AddCustomFields(BuilderMenu& menu, CustomFields fields) {
    constexpr size_t longestAnswer = 63;
    for (const CustomField& field : fields)
        menu.Add(std::string(field.label) + FormatValue(field), [field] {
            if (const std::string answer = PromptForText({}, field.prompt, longestAnswer); !answer.empty())
                std::visit([&](auto* value) { Parse(answer, *value); }, field.value);
        });
}

void EditCustomFields(std::string_view title, CustomFields fields) {
    BuilderMenu::Run([&](BuilderMenu& menu) {
        menu.AddHeaders({std::string(title)});
        AddCustomFields(menu, fields);
    });
}
