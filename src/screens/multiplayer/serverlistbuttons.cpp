#include "screens/multiplayer/serverlistbuttons.h"

#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "game/settings/mpfile.h"
#include "multiplayer/netcomm.h"
#include "screens/menustate.h"
#include "screens/multiplayer/joining.h"
#include "screens/multiplayer/serverlist.h"
#include "ui/optionsscreens.h"
#include "ui/widgets/textinputbox.h"

namespace {

// The matchmaker's account is kept nowhere but in its inputs.
std::string GetTypedText(WidgetType inputType) {
    for (const Options_TextInputBox* input : optionsScreens->FindGizmos<Options_TextInputBox>())
        if (FindWidgetType(input->typeName) == inputType) return input->GetText();
    return {};
}

}  // namespace

int Options_MultiRefreshList::OnClick() {
    constexpr int32_t descending = 1;
    ServerBrowserState& browser = *netComm->browser;
    browser.details.StopAllDetailsFetches();
    FolderRegistry::Get().ScanComponents();  // a mod that was missing may have been installed
    browser.ApplyEndpoint();
    browser.matchmaker.SetAccount(GetTypedText(TextInput_Multi_OV_Email),
                                  GetTypedText(TextInput_Multi_OV_Password));
    browser.matchmaker.SetPasswordFilter(mpFile->filterPasswordServers);
    browser.matchmaker.RetrieveServers(mpFile->multiplayerSortType == descending ? "decend" : "ascend",
                                       mpFile->filterFirstOperand.current, mpFile->filterOperator.current,
                                       mpFile->filterSecondOperand.current);
    return handled;
}

int Options_MultiRefreshStop::OnClick() {
    netComm->browser->matchmaker.StopRetrievingServers();
    return handled;
}

std::string DescribeQuery() { return TranslateText(OrBlank(netComm->browser->GetQueryStatusText())); }

int Options_MultiAddServer::OnClick() {
    if (menuState.hostAddress.empty()) return refused;
    Options_MultiGameList::AddTypedAddress(menuState.hostAddress);
    return handled;
}

int Options_MultiSortButton::OnClick() {
    netComm->browser->SortServerList(column);
    RebuildGameLists();
    return handled;
}

void Options_MultiBookmarkButton::OnPageEnter() {
    Options_ClickButton::OnPageEnter();
    SetDisabled(netComm->IsHosting());
}

int Options_MultiRefreshFriends::OnClick() {
    Options_MultiFriends::refreshRequested = true;
    return handled;
}
