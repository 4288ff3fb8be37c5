// What widgets of different topics tell each other. It begins anew with every set of menus.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "vehicledata/upgrades/upgradelist.h"

// What the next page change does with the choice of a carousel or list.
enum class PageAction : int32_t {
    normal,
    cancel,       // nothing is taken over
    alternative,  // it goes to the next page instead of the profile
};

// A team or venue that one browser names for another, which may stand on another page. It is meant for the
// player's vehicle or track of that moment: once he has another, it has lapsed.
class BrowserNote {
  public:
    void Set(std::string_view name, std::string_view forFile) { text = name, file = forFile; }
    void Clear() { text.reset(); }
    [[nodiscard]] const std::string& GetOr(const std::string& otherwise, std::string_view forFile) const {
        return text && file == forFile ? *text : otherwise;
    }

  private:
    std::optional<std::string> text;
    std::string file;
};

struct MenuState {
    // --- from the browsers of one page to those of the next ---
    PageAction PageOutAction = PageAction::normal, PageInAction = PageAction::normal;
    BrowserNote VehicleListTeam;     // whose vehicles are listed; else those of the profile's team
    std::string PreviewVehicleFile;  // that the team's pictures show
    std::string AltPickedVehicleFile, AltPickedTeam;
    std::string PendingTeam, PendingTrack;  // that the next list selects, once
    BrowserNote SelectedVenueName;          // whose layouts are listed; else those of the profile's track
    std::string HighlightedKVNFile;
    std::string SelectedUIScript;
    bool CarouselScrolling = false;  // one has moved in this update
    int32_t ShowOnlyOwned = 0;

    // --- the showroom ---
    float ShowroomReloadDelay = -1;       // s; negative: no reload is due
    bool ShowroomLiveryOnly = false;      // the reload just changes the textures
    bool ShowroomRefreshRequest = false;  // the vehicle is to be dressed anew
    bool skinReloadRequest = false;       // the skins' files have been listed anew
    std::string ShownVehicleFile, ShownLivery, ShownHelmet;

    // --- the upgrade that is selected ---
    UpgradeList currentUpgrades;        // that the showroom shows; the player races with the career's
    std::string SelectedUpgradeType;    // empty: none
    int32_t SelectedUpgradeLevel = -1;  // or the class of a class package
    std::string SelectedUpgradeDescription, SelectedUpgradePrerequisite, SelectedUpgradeMinimumClass;
    int32_t SelectedUpgradePrice = 0;
    bool CareerButtonsPresent = false;
    int32_t SelectedSeasonVehicle = -1;  // the career's number of the vehicle for a new season

    // --- replays ---
    bool ReplayMinimized = false;        // the view fills the screen instead of its widget
    bool ReplayRenameConfirmed = false;  // a replay of the new name may be overwritten
    std::string replayListPage;          // from which a file was started, until that has been loaded

    // --- what was typed into an input, for the button beside it ---
    std::string newProfileName, newControllerName, replayName;
    std::string gameName, hostAddress, matchmakerAddress, friendName;

    // --- the message line ---
    std::string GameMessageText;
    bool GameMessageNew = false, GameMessageImmediate = false;

    // --- others ---
    std::string controllerFileName;  // that is chosen in the list of them; without folder and extension
    int32_t comboChatView = 0;       // of the combined chat lists; not 0: they show something else
    bool isAdmin = false;            // as the host has last told; it opens the admin page
    std::string pageAfterSession;    // once the player has agreed to end it
    const class Options_Page* sessionPage = nullptr;  // the last one, if it was shown over a session
    int32_t CreditsMode = 0;  // even: the program's or the mod's are shown; odd: the others are asked for
};

inline MenuState menuState;
