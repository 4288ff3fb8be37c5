#include "vehicledata/setup/garageparameter.h"

#include <cmath>

#include "foundation/keywordfile.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"

namespace {

constexpr double mostChoices = 10000;  // nobody scrolls through more, and each may take memory for texts

enum class Suffix { none, range, setting, special };

// Finds which of the keys of the parameter `name` a key is.
Suffix FindSuffix(std::string_view key, std::string_view name) {
    if (!StartsWithNoCase(key, name)) return Suffix::none;
    const std::string_view rest = key.substr(name.size());
    return TextEqualNoCase(rest, "Range")     ? Suffix::range
           : TextEqualNoCase(rest, "Setting") ? Suffix::setting
           : TextEqualNoCase(rest, "Special") ? Suffix::special
                                              : Suffix::none;
}

}  // namespace

void SpecialChoice::SetText(Part part, std::string_view text, bool append) {
    constexpr size_t shownLength = 27;
    if (part == prefixPart) prefix = text.substr(0, shownLength);
    if (part == suffixPart) suffix = text.substr(0, shownLength);
    if (part == valuePart) value = (append ? value : std::string()) + std::string(text);
}

int32_t ToWhole(double value) {
    constexpr double largest = 1e6;
    return std::isnan(value) ? 0 : int32_t(std::clamp(value, -largest, largest));
}

int GarageParameter::FindNearest(double wanted) const {
    int nearest = 0;
    for (int i = 1; i < choices; ++i)
        if (std::abs(GetValue(i) - wanted) < std::abs(GetValue(nearest) - wanted)) nearest = i;
    return nearest;
}

bool GarageParameter::Read(KeywordFile& file, std::string_view name, double scale) {
    const Suffix suffix = FindSuffix(file.Key(), name);
    if (suffix == Suffix::none) return false;
    if (suffix == Suffix::range) {
        double first = min / scale, spacing = step / scale, count = choices;
        if (!file.Numbers(file.Key(), first, spacing, count)) return true;
        if (!(count >= 0.5 && count <= mostChoices))
            file.Report("%s needs 1 to %.0f choices", std::string(file.Key()).c_str(), mostChoices);
        min = scale * first, step = scale * spacing;
        choices = int(std::lrint(std::clamp(count, 1.0, mostChoices)));
        // The range may have shrunk below what was chosen and labelled, so the choice is made again.
        Choose(chosen);
        defaultChoice = std::min(defaultChoice, choices - 1);
        if (!specials.empty()) specials.resize(size_t(choices));
    } else if (suffix == Suffix::setting) {
        double index = chosen;
        if (!file.Numbers(file.Key(), index)) return true;
        const double wanted = std::nearbyint(index);
        if (wanted < 0 || wanted > choices - 1)
            file.Report("%s is %.0f, but the choices are 0 to %d", std::string(file.Key()).c_str(), wanted,
                        choices - 1);
        chosen = int(std::clamp(wanted, 0.0, double(choices - 1)));
    } else {
        ReadSpecial(file);
    }
    return true;
}

// Reads <name>Special=(index,prefix,suffix,value). Items stand bare or in quotes; a back-slash takes the next
// character as it is, and "\+" in the value appends it to the one that is there.
void GarageParameter::ReadSpecial(KeywordFile& file) {
    file.Accept();
    const std::string& line = file.Text();
    const auto fail = [&] { file.Report("Error parsing special value: \"%s\"", line.c_str()); };
    size_t at = file.Key().size();
    if (line.compare(at, 2, "=(") != 0) return fail();
    at += 2;
    int index = 0;
    const size_t comma = line.find(',', at);
    const std::string number = line.substr(at, comma - at);
    char* end = nullptr;
    index = int(std::clamp(std::strtol(number.c_str(), &end, 10), -1L, long(mostChoices)));
    if (comma == std::string::npos || number.empty() || *end || index < 0 || index >= choices) return fail();
    at = comma + 1;

    specials.resize(size_t(choices));
    for (int part = SpecialChoice::prefixPart; part <= SpecialChoice::valuePart; ++part) {
        std::string item;
        bool quoted = false, append = false;
        for (;; ++at) {
            if (at >= line.size()) return fail();
            const char c = line[at];
            if (c == '\\' && at + 1 < line.size()) {
                if (line[++at] == '+')
                    append = true;
                else
                    item += line[at];
            } else if (c == '"') {
                quoted = !quoted;
            } else if (!quoted && (c == ',' || c == ')')) {
                break;
            } else if (quoted || c != ' ') {
                item += c;
            }
        }
        if (!item.empty()) specials[size_t(index)].SetText(SpecialChoice::Part(part), item, append);
        if (line[at++] == ')') return;
    }
}

void GarageParameter::WriteLine(SmartFile& file, std::string_view key) const {
    if (!present) return;
    file.Printf("%s%.*s=%d//%s\n", chosen == defaultChoice ? "//" : "", int(key.size()), key.data(), chosen,
                valueText.c_str());
}

void GarageParameter::SetFromFraction(float fraction) {
    const double position =
        fraction >= 0.5f
            ? defaultChoice + std::nearbyint((choices - defaultChoice - 1) * (2.0 * fraction - 1))
            : std::nearbyint(defaultChoice * 2.0 * fraction);
    Choose(int(std::clamp(position, 0.0, double(choices - 1))));
}
