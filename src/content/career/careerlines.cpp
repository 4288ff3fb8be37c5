#include "content/career/careerlines.h"

#include "foundation/smartfile.h"

std::string CareerWriter::Quote(std::string text) {
    std::ranges::replace(text, '"', '\'');
    std::ranges::replace_if(
        text, [](char c) { return c == '\n' || c == '\r'; }, ' ');
    return '"' + text + '"';
}

std::string CareerWriter::Format(float value, Digits digits) {
    return digits == Digits::points ? FormatDecimal1(value) : FormatText("%.*f", int(digits), value);
}

void CareerWriter::Put(std::string_view key, const std::string& value) {
    file.Printf("%s=%s\n", std::string(key).c_str(), value.c_str());
}

bool CareerReader::NextLine() {
    if (!std::exchange(taken, true) && file.Key().empty()) ReportDamage("The line cannot be understood");
    const int before = file.LineNumber();
    if (file.NextKeyLine()) return !(taken = false);
    if (file.LineNumber() == before || !file.Text().empty()) ReportDamage("The file ends too early");
    return false;
}

bool CareerReader::IsHeader(std::string_view header) {
    if (!file.Key().empty() || !file.Contains(header)) return false;
    file.Accept();
    return taken = true;
}

bool CareerReader::HasKey(std::string_view key) {
    if (!TextEqualNoCase(file.Key(), key)) return false;
    file.Accept();
    return taken = true;
}

void CareerReader::ReportDamage(const char* what) {
    if (!std::exchange(damaged, true)) file.Report("%s", what);
}

void CareerReader::KeepWithin(int32_t& value, int32_t least, int32_t most) {
    if (value < least || value > most) ReportDamage("A number of the section is out of range");
    value = std::clamp(value, least, most);
}
