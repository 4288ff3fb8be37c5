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
    bool hasMod = false;      // it is installed here
    bool hasDetails = false;  // the server itself has filled in those of the listing

    [[nodiscard]] bool HasOurVersion() const;
    [[nodiscard]] std::string GetModName() const;  // as the catalogue shows it
};

// Of a server that looks fit to join, and of one that does not.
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

    static void AddTypedAddress(std::string_view address);  // and selects it

  private:
    void Mirror() const;  // the others get this one's selection and view
};

void RebuildGameLists();
void DropServerSelection();
[[nodiscard]] std::optional<ServerInfo> GetServerInfo(size_t index);
// At most one of the two has an answer.
[[nodiscard]] std::optional<ServerInfo> GetSelectedServer();
[[nodiscard]] std::optional<std::string> GetSelectedAddress();
[[nodiscard]] bool IsListedServerSelected();  // also while the list is being refreshed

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
