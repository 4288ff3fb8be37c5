#include "screens/multiplayer/serverlist.h"

#include "content/catalogue/contentlists.h"
#include "foundation/text.h"
#include "game/commandline.h"
#include "game/settings/mpfile.h"
#include "multiplayer/browser/serverbrowser.h"
#include "multiplayer/netcomm.h"
#include "screens/frontend.h"
#include "screens/multiplayer/joining.h"

namespace {

constexpr uint32_t rowColour = 0xFFD3D3D3;
constexpr char lockGlyph = char(185), crossGlyph = char(186), tickGlyph = char(187);  // of the list's font

std::vector<Options_MultiGameList*> gameLists;  // in the order in which they were made
std::vector<std::string> typedAddresses;        // shown as the first rows, whose data is empty

Options_MultiGameList* GetMainList() {
    return GetUniqueWidget<Options_MultiGameList>(APP_Unique_Selbox_Multiplayer_GameList);
}

std::string FormatColumn(const ServerInfo& server, char letter) {
    const ServerListing& listing = server.listing;
    switch (letter) {
        case 'n':
            return server.settings.serverName;
        case 'm':
            return server.GetModName();
        case 'c':
            return TranslateText(listing.trackName);
        case 'h':
            return FormatText("%d/%d", listing.currentPlayers, listing.maxPlayers);
        case 'p':
            return listing.modId;
        case 'a':
            return {server.hasMod ? tickGlyph : crossGlyph};
        default:
            return {};
    }
}

std::string FormatRow(const ServerInfo& server, std::string_view letters) {
    std::string row;
    for (const char letter : letters) {
        if (letter == 'w')
            row = server.listing.hasPassword ? lockGlyph : ' ';
        else
            row += FormatColumn(server, letter);
        AppendTab(row);
    }
    return row;
}

// The row of an address that the player has typed. Nothing else is known of that server.
std::string FormatRow(std::string_view address, std::string_view letters) {
    std::string row;
    for (const char letter : letters) AppendTab(row += letter == 'n' ? address : " ");
    return row;
}

void AddRow(std::string_view text, const RowOptions& row) {
    for (Options_MultiGameList* list : gameLists) list->AddItem(text, row);
}

void ClearGameLists() {
    for (Options_MultiGameList* list : gameLists) list->ClearItems();
}

}  // namespace

// --- a server -------------------------------------------------------------------------------------

bool ServerInfo::HasOurVersion() const { return listing.GetVersion() == ProgramVersion; }

std::string ServerInfo::GetModName() const {
    return modManager.GetModNameForFile(listing.modName + ".kvn").value_or(listing.modName);
}

std::optional<ServerInfo> GetServerInfo(size_t index) {
    ServerInfo server;
    const auto choice = netComm->browser->SelectServerToJoin(index, server.settings, server.listing);
    if (choice == ServerBrowserState::noServer) return std::nullopt;
    server.index = index;
    server.hasMod = choice == ServerBrowserState::joinable;
    server.hasDetails = netComm->browser->details.GetFetchedDetails(server.listing);
    server.settings.switches = uint8_t(server.listing.details.packedFlags);
    return server;
}

bool IsListedServerSelected() {
    const Options_MultiGameList* list = GetMainList();
    return list && !list->GetSelectedData().empty();
}

std::optional<ServerInfo> GetSelectedServer() {
    if (!IsListedServerSelected()) return std::nullopt;
    return GetServerInfo(size_t(LeadingInt(GetMainList()->GetSelectedData())));
}

std::optional<std::string> GetSelectedAddress() {
    const Options_MultiGameList* list = GetMainList();
    if (!list || !list->GetSelectedData().empty() ||
        size_t(list->GetSelectedIndex()) >= typedAddresses.size())
        return std::nullopt;
    return typedAddresses[size_t(list->GetSelectedIndex())];
}

// --- the rows -------------------------------------------------------------------------------------

void RebuildGameLists() {
    if (gameLists.empty() || netComm->browser->IsQueryRunning()) return;
    const Options_MultiGameList& model = *gameLists.back();
    const std::string selected(model.GetSelectedText());
    const int selectedRow = model.GetSelectedIndex();
    ClearGameLists();

    for (const std::string& address : typedAddresses) {
        const std::string text = FormatRow(address, model.caption1);
        AddRow(text, {.layout = model.caption2, .value = text == selected ? fitServerColour : rowColour});
    }
    for (size_t index = 0; index < netComm->browser->matchmaker.GetServerCount(); ++index) {
        const std::optional<ServerInfo> server = GetServerInfo(index);
        if (!server) continue;
        const std::string text = FormatRow(*server, model.caption1);
        const bool fit = server->hasMod && server->HasOurVersion() && !server->listing.isClosed;
        const uint32_t colour = text != selected ? rowColour : fit ? fitServerColour : unfitServerColour;
        AddRow(text, {.layout = model.caption2, .data2 = std::to_string(index), .value = colour});
    }

    const bool any = model.GetItemCount() > 0;
    for (Options_MultiGameList* list : gameLists) {
        list->SetSelectable(any);
        if (list->GetItemText(selectedRow) == selected)
            list->SelectIndex(selectedRow);  // another server's row may have the same text
        else
            list->SelectByText(selected);
        if (!any) list->AddItem(TranslateText("No Games Available"), {.layout = "8"});
    }
}

void DropServerSelection() {
    for (Options_MultiGameList* list : gameLists) list->SelectIndex(-1);
}

void Options_MultiGameList::AddTypedAddress(std::string_view address) {
    netComm->browser->WaitForQuery();  // rows must not change while a query runs
    std::erase_if(typedAddresses, [&](const std::string& known) { return TextEqualNoCase(known, address); });
    typedAddresses.emplace(typedAddresses.begin(), address);
    RebuildGameLists();
    for (Options_MultiGameList* list : gameLists) list->SelectIndex(0, true);
}

// --- a list ---------------------------------------------------------------------------------------

Options_MultiGameList::Options_MultiGameList() {
    caption3 = "wnmchp";
    translateItems = false;
    gameLists.push_back(this);
}

Options_MultiGameList::~Options_MultiGameList() {
    std::erase(gameLists, this);
    if (gameLists.empty()) typedAddresses.clear();
}

// The selection stays, since other pages tell of the selected server.
void Options_MultiGameList::OnPageEnter() {
    Options_BaseGizmo* refresh = GetUniqueWidget(APP_Button_Multiplayer_RefreshGameList);
    if (refresh && refresh->page != page && GetSelectedItem()) return;
    ClearGameLists();
    if (refresh && mpFile->autoRetrieveServers && !netComm->IsAutoMode()) refresh->OnClick();
}

void Options_MultiGameList::Update() {
    RebuildGameLists();
    ShowPasswordOfPage();
    Options_ScrollingSelect::Update();
}

void Options_MultiGameList::Mirror() const {
    for (Options_MultiGameList* list : gameLists) {
        if (list == this) continue;
        list->SelectIndex(selectedRow);
        list->ScrollTo(topRow);
    }
}

int Options_MultiGameList::OnMousePress() {
    const int answer = Options_ScrollingSelect::OnMousePress();
    Mirror();
    return answer;
}

void Options_MultiGameList::OnMouseMove() { Options_ScrollingSelect::OnMouseMove(), Mirror(); }
void Options_MultiGameList::ScrollUp() { Options_ScrollingSelect::ScrollUp(), Mirror(); }
void Options_MultiGameList::ScrollDown() { Options_ScrollingSelect::ScrollDown(), Mirror(); }
void Options_MultiGameList::ScrollToEnd() { Options_ScrollingSelect::ScrollToEnd(), Mirror(); }

// --- friends and bookmarks ------------------------------------------------------------------------

int Options_ContactList::OnMousePress() {
    for (Options_ContactList* other : screens->FindGizmos<Options_ContactList>()) {
        if (other->typeName == typeName || !other->GetSelectedItem()) continue;
        other->SelectIndex(-1);
        DropServerSelection();
    }
    return Options_ScrollingSelect::OnMousePress();
}

void Options_MultiFriends::OnPageEnter() {
    ClearGameLists();
    netComm->browser->ClearServerList();
    ClearItems();
}

void Options_MultiFriends::Update() {
    RebuildGameLists();
    if (std::exchange(refreshRequested, false)) OnPageEnter();
}
