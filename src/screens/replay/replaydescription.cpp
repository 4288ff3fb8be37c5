/*
 * Turns a replay file's header and its folder entry into lines of a scrollable text. Describe
 * clears the old lines once the file is open, then adds the header's part and the folder's part.
 * The two are independent: a header that cannot be read gives a single line with the reason, and
 * size and dates still follow. The helpers above the methods format the raw values.
 */
#include "screens/replay/replaydescription.h"

#include <ctime>

#include "camera/replay/replayformat.h"
#include "foundation/folderregistry.h"
#include "foundation/keyvalue.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "platform/system.h"

namespace {

// The replay may be a stranger's: what it names must not lead out of the mods' folder.
std::string FindSeriesName(std::string_view mod) {
    constexpr std::string_view extension = ".kvn";
    if (EndsWithNoCase(mod, extension)) mod.remove_suffix(extension.size());
    const std::string name(mod);
    KeyValueTree definition;
    // The bare name, without its extension, stands in when it contains "..", when the definition
    // cannot be read, or when that has no "Mod Name".
    if (name.find("..") != std::string::npos ||
        !definition.ReadFile(MakePath(Folder::mods, name + std::string(extension))))
        return name;
    return std::string(definition.root.GetValue("Mod Name").value_or(name));
}

// A negative number means that the session began at the track's own time, or at a random one.
std::string FormatStartTime(int minutes) {
    // The number counts minutes from midnight: 845 gives 14:05.
    return minutes < 0 ? TranslateText("N/A") : FormatText("%2d:%.2d", minutes / 60, minutes % 60);
}

std::string FormatLength(float duration) {
    constexpr float longest = 1e8f;  // s
    // The limit is applied before rounding, because a huge float would not fit an int. Zero,
    // negative and NaN lengths fail the comparison and give 0. For example, 3725 s becomes
    // 1:02:05.
    const int seconds = duration > 0 ? RoundFloatToInt(std::min(duration, longest)) : 0;
    return FormatText("%d:%02d:%02d", seconds / 3600, seconds / 60 % 60, seconds % 60);
}

std::string FormatDate(std::time_t time) {
    std::tm local{};
    localtime_r(&time, &local);
    // The C library counts years from 1900 and months from 0, hence the two additions.
    return FormatText("%d\\%.2d\\%.2d %d:%.2d", local.tm_year + 1900, local.tm_mon + 1, local.tm_mday,
                      local.tm_hour, local.tm_min);
}

}  // namespace

void Options_ReplayDescription::Describe(std::string_view name) {
    SmartFile file;
    if (!file.OpenRead(name)) return;
    ClearItems();
    DescribeHeader(file);
    DescribeFolderEntry(name);
}

void Options_ReplayDescription::AddLine(std::string_view label, const std::string& value) {
    AddWrappedText(TranslateText(label) + " " + value);
}

void Options_ReplayDescription::DescribeHeader(SmartFile& file) {
    ReplayHeader header;
    ReplayHeader::Body body;
    if (const std::string fault = header.ReadHeader(file, body); !fault.empty())
        return AddLine("The replay cannot be played:", fault);
    size_t participants = 0;
    // Only the slots before the safety car's are counted, and a slot with several entries adds
    // each of them.
    for (const auto& ofSlot : std::span(header.entries).first(VehicleSlot::safetyCar))
        participants += ofSlot.size();
    AddLine("Series:", FindSeriesName(header.mod));
    AddLine("Version:", FormatText("%1.2f", ReplayHeader::version));
    AddLine("Race Start Time:", FormatStartTime(header.raceStartingTime));
    AddLine("Number of Participants:", std::to_string(participants));
    AddLine("Length (hr:min:sec):", FormatLength(body.duration));
}

void Options_ReplayDescription::DescribeFolderEntry(std::string_view file) {
    const int64_t size = platform::FileSize(file);
    if (size < 0) return;
    const platform::FileTimes times = platform::GetFileTimes(file);
    // A negative creation time counts as unknown, and the time of modification takes its place.
    AddLine("Created:", FormatDate(times.creation >= 0 ? times.creation : times.modification));
    AddLine("Last Modified:", FormatDate(times.modification));
    // Adding 512 rounds to the nearest KB: 1535 bytes give 1 and 1536 give 2.
    AddLine("File Size:", FormatThousands(int((size + 512) / 1024)) + " KB");
}
