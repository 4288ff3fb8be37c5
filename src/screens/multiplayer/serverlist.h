// The list of servers to join, and what the other widgets of the join pages ask of it.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "multiplayer/netsessionsettings.h"
#include "net/serverlisting.h"
#include "ui/widgets/scrollingselect.h"

// A server of the matchmaker's list.
struct ServerInfo {
    size_t index = 0;
    ServerListing listing;
    NetSessionSettings settings;
    bool hasMod = false;      // its mod is installed here
    bool hasDetails = false;  // the server itself has sent the listing's details

    [[nodiscard]] bool HasOurVersion() const;
    [[nodiscard]] std::string GetModName() const;  // as the catalogue shows it
};

// The colours of the selected row, for a server that looks fit to join and for one that does not.
inline constexpr uint32_t fitServerColour = 0xFFFFFF00, unfitServerColour = 0xFFFFFACD;

// CAPTION1 has a letter for each column: w password, n name, m mod, c track, h players, p mod id, a whether
// the mod is installed. All lists show the same rows, in the columns of the one that was made last.
// Addresses that the player has typed stand above the matchmaker's servers.
class Options_MultiGameList : public Options_ScrollingSelect {
  public:
    Options_MultiGameList();
    ~Options_MultiGameList() override;

    void OnPageEnter() override;
    int OnMousePress() override;
    void OnMouseMove() override;
    void Update() override;
    void ScrollUp() override;
    void ScrollDown() override;
    void ScrollToEnd() override;

    static void AddTypedAddress(std::string_view address);  // also selects it

  private:
    void Mirror() const;  // gives the other lists this one's selection and view
};

void RebuildGameLists();
void DropServerSelection();
[[nodiscard]] std::optional<ServerInfo> GetServerInfo(size_t index);
[[nodiscard]] std::optional<ServerInfo> GetSelectedServer();    // none when a typed address is selected
[[nodiscard]] std::optional<std::string> GetSelectedAddress();  // none unless a typed address is selected
[[nodiscard]] bool IsListedServerSelected();  // stays true while the list is being refreshed

// Friends and bookmarks. No service fills them; a press in one takes the selection from the other.
class Options_ContactList : public Options_ScrollingSelect {
  public:
    void OnPageEnter() override { ClearItems(); }
    int OnMousePress() override;
};

class Options_MultiBookmark : public Options_ContactList {};

class Options_MultiFriends : public Options_ContactList {
  public:
    void OnPageEnter() override;  // its servers take the place of the matchmaker's
    void Update() override;

    static inline bool refreshRequested = false;
};
