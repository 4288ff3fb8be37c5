#include "game/settings/config.h"

#include <charconv>

#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/commandline.h"
#include "platform/system.h"
#include "sound/commentary.h"

namespace {

constexpr std::string_view configFileName = "Config.ini";

struct FolderKey {
    std::string_view key;
    Folder folder;
};
constexpr FolderKey folderKeys[] = {
    {"ModsDir", Folder::mods},
    {"VehiclesDir", Folder::vehicles},
    {"LocationsDir", Folder::locations},
    {"HelmetsDir", Folder::helmets},
    {"TalentDir", Folder::talent},
    {"ShowroomDir", Folder::showroom},
    {"SoundsDir", Folder::sounds},
    {"MusicDir", Folder::music},
    {"CommentaryDir", Folder::commentary},
    {"HUDDir", Folder::hud},
    {"OptionsDir", Folder::options},
    {"MoviesDir", Folder::movies},
    {"ControllerDir", Folder::controllers},
    {"ScreenShotsDir", Folder::screenshots},
    {"PluginsDir", Folder::plugins},
    {"ReplaysDir", Folder::replays},
    {"PitCrewDir", Folder::pitCrew},
    {"SharedDir", Folder::sharedContent},
    {"FontsDir", Folder::fonts},
    {"LogDir", Folder::log},
    {"CoreDataDir", Folder::coreData},
    {"EditorModelsDir", Folder::editorModels},
    {"UISearchDir", Folder::uiSearch},
    {"UIPackagesDir", Folder::uiPackages},
};
constexpr std::string_view launchModes[] = {"Off",         "QuickRace",   "Replay",
                                            "MultiServer", "MultiClient", "Movie"};

// Walks over all entries of the file in their order, to read or to write them.
template <class Visitor, class Configuration>
void VisitEntries(Visitor&& visit, Configuration& c) {
    visit.Section("COMPONENTS");
    visit("LanguagesFile", c.LanguagesFile);
    visit("CPURating", c.CPURating);
    visit("SystemRAM", c.SystemRAM);
    visit("VideoRAM", c.VideoRAM);
    visit("ObjDetail", c.ObjDetail);
    visit("TexDetail", c.TexDetail);
    visit("VideoGUID", c.VideoGUID);
    visit("VideoDriver", c.VideoDriver);
    visit("VideoMode", c.VideoMode);
    visit("VideoRefresh", c.VideoRefresh);
    visit("VideoModeRes", c.VideoModeRes);
    visit("WindowedMode", c.WindowedMode);
    visit("RunBenchmarks", c.RunBenchmarks);
    visit("FSAA", c.FSAA);
    visit("VSync", c.VSync);
    visit("WidescreenUI", c.WidescreenUI);
    visit("UsePostFX", c.UsePostFX);
    visit("UseHDRProcess", c.UseHDRProcess);
    visit("ShaderLevel", c.ShaderLevel);
    visit("SubViews", c.SubViews);
    visit("MinimumVidRes", c.MinimumVidRes);
    visit("MaximumVidRes", c.MaximumVidRes);
    visit("CustomVidRes", c.CustomVidRes);
    visit.Section("INSTALL");
    visit("InstallFrom", c.InstallFrom);
    visit("ModDevProgram", c.ModDevProgram);
    for (const FolderKey& entry : folderKeys) visit(entry.key, entry.folder);
    visit("ReplaysSubDir", FolderRegistry::Get().replaySubFolder);
    visit("CommentaryFile", commentaryFile);
    visit.Section("AUTOLAUNCH");
    visit("Mode", c.Mode);
    visit("LaunchTime", c.LaunchTime);
}

struct Writer {
    std::string text;

    void Section(std::string_view name) {
        text += FormatText("%s[%s]\n", text.empty() ? "" : "\n", std::string(name).c_str());
    }
    void Put(std::string_view key, std::string_view value) {
        text.append(key).append("=").append(value).append("\n");
    }
    void operator()(std::string_view key, const std::string& value) { Put(key, value); }
    void operator()(std::string_view key, int32_t value) { Put(key, FormatText("%d", value)); }
    void operator()(std::string_view key, bool value) { Put(key, value ? "1" : "0"); }
    void operator()(std::string_view key, float value) { Put(key, FormatText("%g", double(value))); }
    void operator()(std::string_view key, const Config::Size& value) {
        Put(key, FormatText("%d %d", value.width, value.height));
    }
    void operator()(std::string_view key, Config::AutoLaunch value) { Put(key, launchModes[value]); }
    void operator()(std::string_view key, Folder folder) {
        Put(key, FolderRegistry::Get().GetSetting(folder));
    }
};

// Takes the value of one line for the entry that has its key.
struct LineReader {
    std::string_view wantedSection, wantedKey, value;
    bool found = false, understood = false;

    void Section(std::string_view name) { inSection = TextEqualNoCase(name, wantedSection); }

    template <class T>
    void operator()(std::string_view key, T& out) {
        if (!inSection || !TextEqualNoCase(key, wantedKey)) return;
        found = true;
        understood = Read(out);
    }
    void operator()(std::string_view key, const Folder& folder) {
        if (!inSection || !TextEqualNoCase(key, wantedKey)) return;
        found = understood = true;
        if (!value.empty()) FolderRegistry::Get().SetSetting(folder, value);
    }

  private:
    bool inSection = false;

    template <class T>
    bool ReadNumber(std::string_view text, T& out) {
        T number{};
        const char* end = text.data() + text.size();
        const auto [stop, error] = std::from_chars(text.data(), end, number);
        if (error != std::errc() || stop != end) return false;
        out = number;
        return true;
    }
    bool Read(std::string& out) {
        out = value;
        return true;
    }
    bool Read(int32_t& out) { return ReadNumber(value, out); }
    bool Read(float& out) { return ReadNumber(value, out) && std::isfinite(out); }
    bool Read(bool& out) {
        int32_t number = 0;
        if (!ReadNumber(value, number)) return false;
        out = number != 0;
        return true;
    }
    bool Read(Config::Size& out) {
        const size_t separator = value.find_first_of(" ,x");
        Config::Size size;
        if (separator == std::string_view::npos || !ReadNumber(value.substr(0, separator), size.width) ||
            !ReadNumber(TrimBlanks(value.substr(separator + 1)), size.height) || size.width < 0 ||
            size.height < 0)
            return false;
        out = size;
        return true;
    }
    bool Read(Config::AutoLaunch& out) {
        for (size_t i = 0; i < std::size(launchModes); ++i)
            if (TextEqualNoCase(value, launchModes[i])) {
                out = Config::AutoLaunch(i);
                return true;
            }
        return false;
    }
};

}  // namespace

void Config::ParseCommandLine(std::string_view commandLine) {
    const std::string path = MakePath(Folder::userData, configFileName);
    if (const std::optional<std::string> text = ReadTextFile(path))
        Parse(*text);
    else if (platform::FileExists(path))  // keeps the file, which may hold somebody's settings
        TRACE(1, "Cannot read \"%s\"", path.c_str());
    else if (!Write())
        TRACE(1, "Cannot write \"%s\"", path.c_str());
    if (commandLine.find("+dedicated") != std::string_view::npos) WindowedMode = true;
}

void Config::Parse(std::string_view text) {
    std::string section;
    for (int number = 1; !text.empty(); ++number) {
        const size_t end = std::min(text.find('\n'), text.size());
        const std::string_view line = TrimBlanks(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
        if (line.empty() || line.starts_with("//") || line.starts_with(';')) continue;
        if (line.starts_with('[')) {
            section = line.substr(1, line.find(']') - 1);
            continue;
        }
        // A crash can leave zeros in a line, and a path with zeros would name a folder that does not exist:
        // such a line is not used.
        const size_t equals = line.find('\0') == line.npos ? line.find('=') : line.npos;
        LineReader reader;
        if (equals != std::string_view::npos) {
            reader.wantedSection = section;
            reader.wantedKey = TrimBlanks(line.substr(0, equals));
            reader.value = TrimBlanks(line.substr(equals + 1));
            VisitEntries(reader, *this);
        }
        // Keys of other versions stand in the file without harm; a value that cannot be read keeps its
        // default.
        if (equals == std::string_view::npos || (reader.found && !reader.understood))
            TRACE(1, "Config.ini, line %d: cannot read \"%s\"", number, std::string(line).c_str());
    }
    VSync = std::clamp(VSync, 0, 3);
}

bool Config::Write() const {
    Writer writer;
    VisitEntries(writer, *this);
    writer.Section("VERSION");
    writer.Put("Version", FormatText("%.3f", double(ProgramVersion)));
    const std::string path = MakePath(Folder::userData, configFileName);
    MakeDirectoryTree(std::string(StripToFolder(path)));
    return WriteWholeFile(path, writer.text);
}

uint32_t Config::GetMultisampleFlags(int32_t fsaa) {
    constexpr int32_t firstLevel = 32, lastLevel = 39;
    if (fsaa >= firstLevel && fsaa <= lastLevel) return 0x10000u << (fsaa - firstLevel);
    // The device has its flags for 3 and 4 samples in reverse order.
    constexpr uint32_t fewSamples[] = {0, 0, 0x1, 0x4, 0x2, 0x8};
    if (fsaa >= 0 && fsaa < int32_t(std::size(fewSamples))) return fewSamples[fsaa];
    return fsaa >= 6 && fsaa <= 16 ? 0x10u << (fsaa - 6) : 0;
}

std::string Config::GetOSVersionString() const {
    const platform::MachineInfo& machine = platform::GetMachineInfo();
    return FormatText("%s %s Build %d", machine.osName.c_str(),
                      FormatText("%d.%d", machine.osMajor, machine.osMinor).c_str(), machine.osBuild);
}
