// An atmosphere's options, and their files: lines of "key = value", with comments after "#".
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <sstream>

#include "foundation/text.h"
#include "platform/sky.h"

namespace platform {

std::optional<std::string> Atmosphere::Initialize(const ResourceLoader& resources) {
    std::vector<std::string> names = resources.List("Settings");
    std::ranges::sort(names);
    for (const std::string& name : names) {
        if (!name.ends_with(".sky") && !name.ends_with(".SKY")) continue;
        const auto text = resources.Load("Settings/" + name, true);
        if (!text) return name + " cannot be read";
        std::istringstream lines(text->data());
        int number = 1;
        for (std::string whole; std::getline(lines, whole); ++number) {
            const std::string_view line = TrimBlanks(std::string_view(whole).substr(0, whole.find('#')));
            if (line.empty()) continue;
            const size_t sign = line.find('=');
            if (sign == line.npos || sign == 0)
                return name + ", line " + std::to_string(number) + ": \"key = value\" is expected";
            SetOption(TrimBlanks(line.substr(0, sign)), TrimBlanks(line.substr(sign + 1)));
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
