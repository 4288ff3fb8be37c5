// An atmosphere's options, and their files: lines of "key = value", with comments after "#".
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <sstream>

#include "platform/sky.h"

namespace platform {

namespace {

std::string Trimmed(const std::string& text) {
    constexpr const char* blanks = " \t\r";
    const size_t first = text.find_first_not_of(blanks);
    return first == std::string::npos ? "" : text.substr(first, text.find_last_not_of(blanks) + 1 - first);
}

}  // namespace

std::optional<std::string> Atmosphere::Initialize(const ResourceLoader& resources) {
    std::vector<std::string> names = resources.List("Settings");
    std::ranges::sort(names);
    for (const std::string& name : names) {
        if (!name.ends_with(".sky") && !name.ends_with(".SKY")) continue;
        const auto text = resources.Load("Settings/" + name, true);
        if (!text) return name + " cannot be read";
        std::istringstream lines(text->data());
        std::string line;
        for (int number = 1; std::getline(lines, line); ++number) {
            line = Trimmed(line.substr(0, line.find('#')));
            if (line.empty()) continue;
            const size_t sign = line.find('=');
            if (sign == std::string::npos || sign == 0)
                return name + ", line " + std::to_string(number) + ": \"key = value\" is expected";
            SetOption(Trimmed(line.substr(0, sign)), Trimmed(line.substr(sign + 1)));
        }
    }
    return std::nullopt;
}

void Atmosphere::SetOption(std::string_view key, std::string_view value) {
    options[std::string(key)] = value;
    if (key == "disable-tone-mapping") toneMapping = !GetFlag(key);
    computedFor.reset();
}

double Atmosphere::GetNumber(std::string_view key) const {
    constexpr double largest = 1e6;
    const auto found = options.find(key);
    const double number = found == options.end() ? 0 : std::strtod(found->second.c_str(), nullptr);
    return std::isnan(number) ? 0 : std::clamp(number, -largest, largest);
}

bool Atmosphere::GetFlag(std::string_view key) const {
    const auto found = options.find(key);
    return found != options.end() && found->second == "yes";
}

}  // namespace platform
