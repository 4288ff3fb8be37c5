#include "multiplayer/dedicated/serverconfig.h"

#include "content/catalogue/filteredtracklist.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/configline.h"
#include "foundation/keyvalue.h"
#include "foundation/safefile.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "platform/filename.h"

namespace {

std::string_view CutComment(std::string_view line) {
    line = line.substr(0, std::min(line.find('\r'), line.find("//")));
    return line.substr(0, line.find_last_not_of(" \t") + 1);
}

}  // namespace

std::vector<std::string> ListModTracks() {
    FilteredTrackList list;
    BuildFilteredTrackList(list, contentSettings.root.GetValue("Track Filter").value_or("*"));
    std::vector<std::string> names;
    for (int i = 0; const TrackEntry* track = GetFilteredTrackEntry(list, i); ++i)
        names.push_back(track->name);
    return names;
}

std::string GetTrackText(std::string_view key, std::string_view track) {
    constexpr int longest = 79;
    return CopyStringN(GetTrackProperty(key, track).value_or(""), longest);
}

std::string GetEventLabel(std::string_view track) {
    const std::string event = GetTrackText("EventName", track);
    if (event.empty()) return std::string(track);
    for (int i = 0; const TrackEntry* other = GetTrackEntry(i); ++i)
        if (!TextEqualNoCase(other->name, track) &&
            TextEqualNoCase(GetTrackText("EventName", other->name), event))
            return FormatText("%s (%s)", event.c_str(), std::string(track).c_str());
    return event;
}

const TrackEntry* FindTrackByEventLabel(std::string_view label) {
    for (int i = 0; const TrackEntry* track = GetTrackEntry(i); ++i)
        if (TextEqualNoCase(GetEventLabel(track->name), label)) return track;
    return nullptr;
}

std::string ServerConfig::GetConfigPath() {
    return playerFile->GetProfileFolder() + "Dedicated" +
           std::string(StripExtension(playerFile->gameDescription.current)) + ".ini";
}

void ServerConfig::ReadConfig() {
    SetRotation({});
    const std::string path = GetConfigPath();
    damagedFile = ReadLines(path) ? "" : path;
    if (rotation.empty()) SetRotation(ListModTracks());
}

// False when the file has lines that cannot be used.
bool ServerConfig::ReadLines(const std::string& path) {
    std::istringstream lines(ReadTextFile(path).value_or(""));
    bool inTracks = false, sound = true;
    std::string whole;
    for (int number = 1; std::getline(lines, whole); ++number) {
        const std::string_view line = CutComment(whole);
        const auto complain = [&](const char* problem) {
            TRACE(1, "%s, line %d: %s", path.c_str(), number, problem);
            sound = false;
        };
        if (line.empty()) continue;
        if (line.starts_with("[TRACKS]")) {
            inTracks = true;
        } else if (inTracks) {
            IsTrackName(line) ? void(rotation.emplace_back(line)) : complain("the mod has no such track");
        } else if (!line.starts_with('[')) {
            ConfigLine setting;
            setting.Normalize(line);
            if (!setting.ReadInts("MaxClients", MaxClients))
                complain("this is not \"MaxClients=\" and a number");
        }
    }
    return sound;
}

void ServerConfig::WriteConfig() {
    const std::string path = GetConfigPath(), keptCopy = path + ".damaged";
    if (path == damagedFile) {
        if (!CopyFileContents(path, keptCopy)) {
            TRACE(1, "Cannot write %s: %s stays as it is", keptCopy.c_str(), path.c_str());
            return;
        }
        TRACE(1, "The old %s is kept as %s", path.c_str(), keptCopy.c_str());
        damagedFile.clear();
    }
    MakeDirectoryTree(StripToFolder(path));
    const bool written = WriteSafely(path, [&](SmartFile& file) {
        file.Puts(
            "//\n// Dedicated Server configuration file\n//\n\n"
            "// Note: most settings are now using the regular player file variables where available.  Other "
            "variables\n"
            "//       including LessenRestrictions, Password, and driving aids are now in the "
            "multiplayer.ini "
            "file.\n"
            "[SETTINGS]\n");
        file.Printf(
            "MaxClients=%d  // use this variable or the commandline option \"+maxplayers <X>\" only if you "
            "need "
            "to override the multiplayer.ini variable \"Max MP Players\"\n\n",
            MaxClients);
        file.Puts(
            "// Available track list depends on the track filter in the KVN file.\n"
            "// See comments for chat command to load a specific track directly.\n"
            "[TRACKS]");
        for (const std::string& track : rotation)  // in UTF-8, as text editors have it, for accented names
            file.Puts("\n" + platform::Utf8Text(track) + " //callvote event " +
                      platform::Utf8Text(GetEventLabel(track)));
        file.Puts("\n");
    });
    if (!written) TRACE(1, "Cannot write %s", path.c_str());
}

std::optional<std::string> ServerConfig::TakeNextEvent() {
    if (rotation.empty()) return {};
    return rotation[std::exchange(next, (next + 1) % rotation.size())];
}
