// The dedicated server's pages together: which one is shown, and their way to the windows and back.
#pragma once

#include <memory>

#include "foundation/timer.h"
#include "multiplayer/dedicated/setuppages.h"
#include "multiplayer/dedicated/statuspage.h"

inline constexpr std::string_view serverCaption = "OXA Dedicated Server";
inline constexpr int longestGameName = 26;

// A line of text, with up to two buttons that also close it.
class NoticePage : public ServerPage {
  public:
    NoticePage(std::string_view caption, std::string_view notice);
    NoticePage& AddAnswer(std::string_view answer, Action action = {});
    void SetText(std::string_view notice);

  private:
    int answers = 0;
};

class ServerFrontEnd {
  public:
    struct Pages {
        explicit Pages(DedicatedServer& server);

        ProfilePage profile;
        VehiclePage vehicles;
        StatusPage status;
        EventPage events;
        OptionsPage options;
        WeatherPage weather;
        NoticePage closing, exitQuestion, warning;
    };

    ServerFrontEnd(DedicatedServer& owner, bool wantsWindows);
    bool HasWindows() const { return windows != nullptr; }

    std::unique_ptr<Pages> pages;  // from `CreatePages` on
    void CreatePages();            // once the profile and the dictionary are there
    void InitPagesOfMod();

    void ShowPage(ServerPage& page, bool minimised = false);  // in place of the one that was shown
    void GoOnTo(ServerPage& page);                            // fills the page anew before it shows it
    void LoadTrack();
    void AskToExit();
    void Warn(std::string_view text);

    void HandleInput();        // what the operator has done since the last tick
    void Refresh(bool force);  // status, buttons and windows, ten times a second; forced: at once

  private:
    [[nodiscard]] std::vector<ServerPage*> ListPages();  // in the order of their windows' numbers
    void UpdateWindows();

    DedicatedServer& server;
    NoticePage initNotice;
    ServerPage* shown = nullptr;
    Stopwatch sinceRefresh;
    std::unique_ptr<platform::DialogWindows> windows;
};
