// The list of servers, their details, and a host's own entry.
#include <gmock/gmock.h>

#include "../net/servicedouble.h"
#include "foundation/folderregistry.h"
#include "multiplayer/browser/serverbrowser.h"
#include "serverrig.h"

using namespace testing;

namespace {

void UseMatchmaker(const ServiceDouble& service) {
    mpFile->matchmakerAddress.Set("127.0.0.1");
    mpFile->matchmakerTCPPort.SetClamped(service.Port());
    netComm->browser->ApplyEndpoint();
}

TEST(ServerBrowser, SortsTheListAndJoinsOnlyWithTheServersMod) {
    Session session;
    ServiceDouble service;
    RawUdp host;
    ServerBrowserState& browser = *netComm->browser;
    UseMatchmaker(service);
    FolderRegistry::Get().ScanComponents();
    browser.matchmaker.SetAccount("a@b", "c");
    ASSERT_TRUE(browser.matchmaker.RetrieveServers("ascend", "", "", ""));
    EXPECT_EQ(browser.GetQueryStatusText(), "Query Running");
    service.Answer(
        "[" + Entry(R"("server_name": "C", "in_development": true)") + "," + Entry(R"("server_name": "B")") +
        "," +
        Entry(FormatText(
            R"("server_name": "A", "mod_signature": "%s", "is_anonymous": true, "lan_ip": "127.0.0.1", "lan_join_port": %d)",
            FolderRegistry::Get().GetComponents().front().signature.c_str(), host.Port())) +
        "]");
    ASSERT_TRUE(Eventually([&] { return !browser.IsQueryRunning(); }));
    for (const auto column : {browser.nameColumn, browser.pingColumn, browser.nameColumn}) {
        browser.SortServerList(column);  // each call turns the direction
        EXPECT_EQ(browser.matchmaker.GetServer(0)->serverName, "A");
    }

    NetSessionSettings settings;
    ServerListing listing;
    for (size_t i = 0;
         const auto choice : {browser.joinable, browser.modMissing, browser.joinable, browser.noServer})
        EXPECT_EQ(browser.SelectServerToJoin(i++, settings, listing), choice) << i;
    EXPECT_EQ(settings.serverName, "C");

    mpFile->multiplayerEnumType.SetClamped(0);
    playerFile->playerNick.Set("Nick");
    EXPECT_FALSE(browser.SendJoinRequest(3));
    ASSERT_TRUE(browser.SendJoinRequest(0));
    EXPECT_THAT(host.Next(), HasSubstr("Kelvane2Editor"));
    EXPECT_EQ(netComm->joinPlayerName, "Nick");
}

TEST(ServerBrowser, AHostPublishesItsStateButNotItsPassword) {
    ServiceDouble service;
    ServerRig rig;
    UseMatchmaker(service);
    mpFile->httpServerPort.SetClamped(RawListener().Port());
    mpFile->joinPassword.Set("sesame");
    mpFile->minimumAI.SetClamped(2);
    FolderRegistry::Get().ScanComponents();
    // Another version of the mod is installed while the program runs.
    rig.Write("Packages/example.kvmod", "package");
    const std::string file = "Forgeyard/KVN/example.kvn";
    std::string definition = rig.Read(file);
    rig.Write(file, definition.replace(definition.find("1.0"), 3, "1.1"));
    ASSERT_TRUE(game->LoadMod("example"));
    rig.Start();
    constexpr int32_t day = 24 * 60 * 60;  // s
    EXPECT_LT(netComm->browser->matchmaker.GetAdvertisedListing()->details.timeLeft, day);
    netComm->browser->RefreshListing();
    service.Answer("16777343");
    EXPECT_THAT(service.Answer("OK\n60000"), AllOf(HasSubstr("example.kvmod"), HasSubstr("Larkfield"),
                                                   HasSubstr("mod_version=1.1"), Not(HasSubstr("sesame"))));
    ASSERT_TRUE(Eventually([&] { return !rig.Read("Packages/server_details.json").empty(); }));

    ServerListing listing;
    ServerBrowserState::FillAdvertisedListing(listing);
    EXPECT_TRUE(listing.hasPassword && !listing.isClosed);
    EXPECT_EQ(listing.wanJoinPort, netComm->net->GetSessionDesc().endpoint.port);
    const ServerDetails published = std::exchange(listing.details, {});
    listing.lanAddress = platform::loopbackAddress;
    DetailsFetchers fetchers;
    ASSERT_TRUE(fetchers.StartDetailsFetch(listing, true));
    ASSERT_TRUE(Eventually([&] { return fetchers.GetFetchedDetails(listing); }));
    EXPECT_EQ(listing.details.numAI, 2);
    EXPECT_EQ(listing.details.aids, published.aids);
    EXPECT_EQ(listing.details.stream, netComm->GetSessionSettings()->rateCode);
    netComm->browser->StopPublishing(true);
    netComm->browser->RefreshListing();
    EXPECT_EQ(netComm->browser->matchmaker.GetAdvertisedListing()->httpPort, 0) << "nobody listens there";

    mpFile->httpServerMaxFileSize.SetClamped(10);
    rig.Write("Packages/example.kvmod", std::string(10 << 20, 'x'));
    ServerBrowserState::FillAdvertisedListing(listing);
    EXPECT_EQ(listing.packageName, "");
}

TEST(ServerBrowser, AServerThatTheMatchmakerHasLostIsListedAgain) {
    ServiceDouble service;
    ServerRig rig;
    UseMatchmaker(service);
    rig.Start();
    service.Answer("out of order");
    ASSERT_TRUE(Eventually([] { return !netComm->browser->matchmaker.IsAdvertising(); }));
    ASSERT_TRUE(Eventually([&] { return rig.Tick(1), netComm->browser->matchmaker.IsAdvertising(); }));
    service.Answer("16777343");
    EXPECT_THAT(service.Answer("OK\n60000"), HasSubstr("Larkfield"));
}

TEST(DetailsFetchers, EachServerHasItsOwnAndNoneHoldsUpTheRefresh) {
    ServiceDouble silent, broken;
    ServerListing first, second, withoutPort;
    first.wanAddress = second.wanAddress = platform::loopbackAddress;
    first.httpPort = silent.Port(), second.httpPort = broken.Port(), withoutPort.httpPort = 1024;
    DetailsFetchers fetchers;
    EXPECT_FALSE(fetchers.StartDetailsFetch(withoutPort, false));
    ASSERT_TRUE(fetchers.StartDetailsFetch(first, false) && fetchers.StartDetailsFetch(second, false));
    EXPECT_THAT(broken.Answer("{ nonsense"), StartsWith("GET /server_details.json "));
    ASSERT_TRUE(Eventually([&] { return !fetchers.IsFetchingDetails(second); }));
    EXPECT_FALSE(fetchers.GetFetchedDetails(second));
    EXPECT_TRUE(fetchers.IsFetchingDetails(first));
    fetchers.StopAllDetailsFetches();
    EXPECT_FALSE(fetchers.IsFetchingDetails(first));
}

}  // namespace
