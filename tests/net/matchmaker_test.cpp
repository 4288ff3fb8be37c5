// The test plays the matchmaking service, request by request.
#include "net/matchmaker.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>

#include "foundation/text.h"
#include "net/web/httpclient.h"
#include "servicedouble.h"
#include "support/tempfolder.h"

namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

struct Matchmaking : testing::Test {
    void SetUp() override {
        matchmaker.SetEndpoint({"127.0.0.1", service.Port(), 600});
        matchmaker.SetAccount("a@b", "p&q=\xe9 ");
        matchmaker.GetAdvertisedListing()->lanAddress = 0x0200000A;
    }
    std::string Retrieve(const std::string& reply, const char* direction = "Ascend", const char* field = "",
                         const char* value = "") {
        EXPECT_TRUE(matchmaker.RetrieveServers(direction, field, "is", value));
        const std::string request = service.Answer(reply);
        EXPECT_TRUE(Eventually([&] { return !matchmaker.IsRetrievingServers(); }));
        return request;
    }
    std::string Names() {
        std::string names;
        for (size_t i = 0; const auto server = matchmaker.GetServer(i); ++i)
            names += server->serverName + ",";
        return names;
    }

    TempFolder folder;
    ServiceDouble service;
    Matchmaker matchmaker;
};

TEST_F(Matchmaking, AsksForTheList) {
    const std::string request = Retrieve("[]");
    EXPECT_THAT(request, StartsWith("POST /Servers/Query/0/0/ascend/server_name/is/any/null/ HTTP/1.1\r\n"));
    EXPECT_THAT(request,
                HasSubstr("User-Agent: OXA wTavik 0.01\r\nAccept: text/*\r\n"
                          "Content-Type: application/x-www-form-urlencoded\r\nPragma: no-cache\r\n"));
    EXPECT_THAT(request, EndsWith("\r\n\r\nemail=a@b&password=p%26q%3d%c3%a9%20"));

    matchmaker.SetPasswordFilter(true);
    // Newer versions of the library write escapes in capitals.
    EXPECT_THAT(LowerCase(Retrieve("[]", "decend", "mod_name", "a/b?\r\n")),
                StartsWith("post /servers/query/0/0/decend/mod_name/is/a%2fb%3f%0d%0a/exclusive/ "));
    matchmaker.SetDevelopmentList(true);
    EXPECT_THAT(LowerCase(Retrieve("[]", "", "server_name", "..")),
                StartsWith("post /servers/development/%2e%2e "));
    EXPECT_THAT(Retrieve("[]", "", "track_name", "x"), StartsWith("POST /Servers/Development/any/ "));
}

TEST_F(Matchmaking, ReadsAndSortsTheList) {
    Retrieve("[" + Entry(R"("server_name": "alpha", "is_anonymous": 1, "has_password": 2, "http_port": 80)") +
             "," + Entry(R"("server_name": "broken", "mod_status_msg": 1)") + ", 5," +
             Entry(R"("server_name": "Race 2", "cur_players": 12)") + "," +
             Entry(R"("server_name": "Race", "cur_players": 0)") + "]");
    ASSERT_EQ(Names(), "alpha,Race 2,Race,");
    const ServerListing first = *matchmaker.GetServer(0), second = *matchmaker.GetServer(1);
    EXPECT_TRUE(first.isAnonymous && first.hasPassword && first.isClosed && first.httpPort == 80);
    EXPECT_FALSE(second.isAnonymous || second.hasPassword || second.inDevelopment || second.httpPort != 0);
    EXPECT_EQ(first.lanAddress, 0x0200000Au);
    EXPECT_EQ(first.wanAddress, 0xFFFFFFFF);
    EXPECT_EQ(first.wanJoinPort, 54297);
    EXPECT_FLOAT_EQ(first.GetVersion(), 1.085f);

    matchmaker.SortServers(SortField::currentPlayers, false);
    EXPECT_EQ(Names(), "Race 2,alpha,Race,");
    matchmaker.SortServers(SortField::serverName, true);
    EXPECT_EQ(Names(), "Race,Race 2,alpha,");

    const std::string entry = Entry(R"("server_name": "x")");
    for (const std::string& reply : {entry, "[" + entry + "][]", "[" + entry + ",1 ]"}) {
        Retrieve(reply);
        EXPECT_EQ(Names(), "");
    }
}

TEST_F(Matchmaking, ContactsNobodyWithoutAnEndpointOrAccount) {
    matchmaker.SetAccount("a@b", "");
    EXPECT_FALSE(matchmaker.RetrieveServers("", "", "", ""));
    matchmaker.SetAccount("a@b", "p");
    matchmaker.SetEndpoint({});
    EXPECT_FALSE(matchmaker.RetrieveServersAndWait("", "", "", ""));
    matchmaker.Advertise(true);
    EXPECT_FALSE(matchmaker.IsAdvertising());
}

TEST_F(Matchmaking, ASilentServiceHoldsNobody) {
    ASSERT_TRUE(matchmaker.RetrieveServers("", "", "", ""));
    matchmaker.Advertise(true);
    const RawTcp first = service.Next(), second = service.Next();
    EXPECT_FALSE(matchmaker.RetrieveServersAndWait("", "", "", ""));
    EXPECT_TRUE(matchmaker.StopRetrievingServers());
    matchmaker.Advertise(false);
    EXPECT_EQ(matchmaker.GetAdvertiseStatus(), "");

    matchmaker.SetEndpoint({"127.0.0.1", service.Port(), 0.05});
    EXPECT_TRUE(matchmaker.RetrieveServersAndWait("", "", "", ""));
    EXPECT_EQ(matchmaker.GetServerCount(), 0u);
}

TEST_F(Matchmaking, RegistersAndServesWhatItAdvertises) {
    folder.Write("mod.kvmod", "package");
    folder.Write("private.kvmod", "withheld");
    ASSERT_TRUE(matchmaker.StartHttpServer("127.0.0.1", 0, folder.Path(), 10));
    {
        const auto listing = matchmaker.GetAdvertisedListing();
        listing->serverName = "A \"B\"&has_pass=False";
        listing->packageName = "mod.kvmod";
        listing->wanJoinPort = 1, listing->wanQueryPort = 2, listing->lanJoinPort = 3, listing->httpPort = 4;
        listing->hasPassword = true;
        listing->maxPlayers = 20;
        listing->SetVersion(1.0804);
        listing->details.lapsLeft = 7;
    }
    matchmaker.Advertise(true);

    const std::string ping = service.Answer("16777343");
    EXPECT_THAT(ping, StartsWith("GET /Servers/Ping/ HTTP/1.1\r\n"));
    EXPECT_THAT(ping, HasSubstr("Accept: text/plain\r\n"));
    const std::string pong = service.Answer("Again\n0");
    EXPECT_THAT(pong, StartsWith("POST /Servers/Pong/16777343/1/2/33554442/3/2/ HTTP/1.1\r\n"));
    EXPECT_THAT(
        pong, EndsWith("\r\n\r\nserver_name=A%20%22B%22%26has_pass%3dFalse&http_port=4&package_name=mod.kvmod"
                       "&mod_name=&track_name=&has_pass=True&is_closed=False&mod_sig=&mod_id=&mod_version="
                       "&version=1.08&session=0&max_players=20&cur_players=0&in_development=False"
                       "&is_anonymous=False"));
    service.Answer("16777343");
    service.Answer("OK\n600000");
    EXPECT_TRUE(Eventually([&] { return matchmaker.GetAdvertiseStatus() == "OK"; }));

    HttpClient client({600});
    ASSERT_TRUE(client.ConnectAddress(platform::loopbackAddress, matchmaker.GetHttpPort()));
    ServerDetails details;
    EXPECT_TRUE(client.Get("server_details.json") && details.FromJson(client.ReadAll()));
    EXPECT_EQ(details.lapsLeft, 7);
    EXPECT_TRUE(client.Get("/mod.kvmod") && client.ReadAll() == "package");
    EXPECT_TRUE(client.Get("/private.kvmod") && client.GetStatusCode() == 404);
    EXPECT_TRUE(matchmaker.IsAdvertising());
}

TEST_F(Matchmaking, RegistrationEndsOnAUselessAnswer) {
    const std::pair<const char*, const char*> answers[] = {
        {"\n5", "200 OK"}, {"OK", "200 OK"}, {"OK\n90000", "200 OK"}, {"OK\n5", "500 Oops"}};
    for (const auto& [body, status] : answers) {
        matchmaker.Advertise(true);
        service.Answer("1");
        service.Answer(body, status);
        EXPECT_TRUE(Eventually([&] { return !matchmaker.IsAdvertising(); })) << body;
        EXPECT_EQ(matchmaker.GetAdvertiseStatus(), "Could not connect to matchmaker.");
    }
}

TEST(HttpClient, ReadsWithinItsLimits) {
    ServiceDouble service;
    HttpClient client({600, 10});
    const auto get = [&](const std::string& body, const std::string& status) {
        const auto answered = std::async(std::launch::async, [&] { service.Answer(body, status); });
        return client.Get("/");
    };
    EXPECT_FALSE(client.Close());
    EXPECT_FALSE(client.Get("/"));
    EXPECT_FALSE(client.Connect("user@127.0.0.1", 80));
    ASSERT_TRUE(client.Connect("127.0.0.1", service.Port()));

    ASSERT_TRUE(get("0123456789", "418 Teapot"));
    EXPECT_EQ(client.GetStatusCode(), -1);
    EXPECT_EQ(client.GetContentLength(), 10);
    char buffer[8];
    for (const int expected : {8, 2, 0}) EXPECT_EQ(client.Read(buffer), expected);

    EXPECT_TRUE(get("", "302 Found\r\nLocation: /elsewhere"));
    EXPECT_EQ(client.GetStatusCode(), 302);
    EXPECT_FALSE(get("0123456789x", "200 OK"));
    EXPECT_EQ(client.Read(buffer), -1);
    service.socket.Close();
    EXPECT_FALSE(client.Get("/"));
}

}  // namespace
