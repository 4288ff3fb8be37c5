// State through which widgets of different topics communicate. It is reset whenever the menus are built.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "vehicledata/upgrades/upgradelist.h"

// What the next page change does with the choice of a carousel or list.
enum class PageAction : int32_t {
    normal,
    cancel,       // the choice is dropped
    alternative,  // the choice goes to the next page instead of the profile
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
    BrowserNote VehicleListTeam;     // the team whose vehicles are listed, instead of the profile's
    std::string PreviewVehicleFile;  // the vehicle whose team the pictures show
    std::string AltPickedVehicleFile, AltPickedTeam;
    std::string PendingTeam, PendingTrack;  // what the next list selects first
    BrowserNote SelectedVenueName;          // the venue whose layouts are listed, instead of the profile's
    std::string HighlightedKVNFile;
    std::string SelectedUIScript;
    bool CarouselScrolling = false;  // a carousel has moved in this update
    int32_t ShowOnlyOwned = 0;

    // --- the showroom ---
    float ShowroomReloadDelay = -1;       // s until the reload; negative: none is due
    bool ShowroomLiveryOnly = false;      // the reload just changes the textures
    bool ShowroomRefreshRequest = false;  // the vehicle is to be dressed anew
    bool skinReloadRequest = false;       // the skins' files have been listed anew
    std::string ShownVehicleFile, ShownLivery, ShownHelmet;

    // --- the upgrade that is selected ---
    UpgradeList currentUpgrades;        // what the showroom shows; the player races with the career's
    std::string SelectedUpgradeType;    // empty: none
    int32_t SelectedUpgradeLevel = -1;  // for a class package: the number of its class
    std::string SelectedUpgradeDescription, SelectedUpgradePrerequisite, SelectedUpgradeMinimumClass;
    int32_t SelectedUpgradePrice = 0;
    bool CareerButtonsPresent = false;
    int32_t SelectedSeasonVehicle = -1;  // the career's number of the vehicle for a new season

    // --- replays ---
    bool ReplayMinimized = false;        // the menus make way: the view fills the screen, not its widget
    bool ReplayRenameConfirmed = false;  // a replay of the new name may be overwritten
    std::string replayListPage;          // the page on which a replay was started, until it is loaded

    // --- what was typed into an input, for the button beside it ---
    std::string newProfileName, newControllerName, replayName;
    std::string gameName, hostAddress, matchmakerAddress, friendName;

    // --- the message line ---
    std::string GameMessageText;
    bool GameMessageNew = false, GameMessageImmediate = false;

    // --- others ---
    std::string controllerFileName;  // chosen in the list of controller files; without folder and extension
    int32_t comboChatView = 0;       // not 0: the combined chat lists show their second view, which is empty
    bool isAdmin = false;            // as the host has last told; opens the admin page
    std::string pageAfterSession;    // where to go once the player has agreed to end the session
    const class Options_Page* sessionPage = nullptr;  // the page shown last over a session, or null
    int32_t CreditsMode = 0;  // 0: the program's, 2: the mod's; odd: a button has asked for the other credits
};

inline MenuState menuState;
