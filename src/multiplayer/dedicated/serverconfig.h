// The dedicated server's own file: the events that it runs in turn, and a limit for the number of players.
#pragma once

#include <optional>
#include <string>
#include <vector>

struct TrackEntry;

class ServerConfig {
  public:
    static constexpr int notSet = -1;

    int MaxClients = notSet;

    [[nodiscard]] static std::string GetConfigPath();  // of the current profile and mod
    void ReadConfig();                                 // without a usable rotation: all tracks of the mod
    void WriteConfig();

    const std::vector<std::string>& GetRotation() const { return rotation; }  // track names
    void SetRotation(std::vector<std::string> tracks) { rotation = std::move(tracks), next = 0; }
    [[nodiscard]] std::optional<std::string> TakeNextEvent();

  private:
    bool ReadLines(const std::string& path);

    std::vector<std::string> rotation;
    size_t next = 0;
    std::string damagedFile;  // a faulty file, which is set aside before it is written anew
};

[[nodiscard]] std::vector<std::string> ListModTracks();  // tracks that pass the mod's "Track Filter"
[[nodiscard]] std::string GetTrackText(std::string_view key, std::string_view track = {});  // "" for none
// What lists and votes call the track: by its event, and where that tells too little also by its own name.
[[nodiscard]] std::string GetEventLabel(std::string_view track);
[[nodiscard]] const TrackEntry* FindTrackByEventLabel(std::string_view label);  // none for an unknown one
