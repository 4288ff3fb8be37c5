// Reads the upgrades that go with a pairing of car and track.
#include "vehicledata/upgrades/upgradeconfig.h"

#include "foundation/directoryscan.h"
#include "foundation/masmanager.h"
#include "foundation/tracelog.h"

namespace {

constexpr size_t none = std::string_view::npos;

// Takes the first quoted text off the line, with all that stands before it.
std::optional<std::string> TakeQuoted(std::string_view& line) {
    const size_t open = line.find('"'), close = open == none ? none : line.find('"', open + 1);
    if (close == none) return {};
    const std::string text(line.substr(open + 1, close - open - 1));
    line.remove_prefix(close + 1);
    return text;
}

std::optional<UpgradeConfig> ReadConfig(std::string_view line, MasFile& file) {
    const std::optional<std::string> name = TakeQuoted(line);
    if (!name) return {};
    UpgradeConfig config{*name, {}, {}};
    if (const size_t equals = line.find('='); equals != none) {
        line.remove_prefix(equals);
        const std::optional<std::string> value = TakeQuoted(line);
        if (!value) return {};
        config.value = *value;
    } else {
        if (line.find(':') == none) return {};
        config.list.Read(file);
    }
    return config;
}

}  // namespace

std::vector<UpgradeConfig> ReadUpgradeConfigs(std::string_view pattern, std::string_view folder,
                                              const char* kind) {
    std::vector<UpgradeConfig> configs;
    DirectoryScan scan;
    scan.Scan(pattern, folder);
    for (const std::string& path : scan) {
        const std::unique_ptr<MasFile> file = MasOpenFile(path);
        for (std::string text; file && MasGets(*file, text);) {
            const std::string_view line = std::string_view(text).substr(0, text.find("//"));
            if (line.find('"') == none) continue;
            if (std::optional<UpgradeConfig> config = ReadConfig(line, *file)) {
                configs.push_back(std::move(*config));
                continue;
            }
            TRACE(1, "Couldn't figure out line in %s file \"%s\":", kind, path.c_str());
            TRACE(1, "Erroneous line->%s", text.c_str());
        }
    }
    return configs;
}
