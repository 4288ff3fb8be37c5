// Real nodes with each other.
#include <gtest/gtest.h>

#include "testnode.h"

namespace {

using enum NetSessionState;
constexpr JoinFailure accepted = JoinFailure::none;

TEST(NetInterface, IsCreatedAndDestroyedOnce) {
    NetInterfaceParams params;
    params.format = 2;
    EXPECT_EQ(CreateNetInterface(params), nullptr);
    params.format = 0;
    NetInterface* net = CreateNetInterface(params);
    NetInterface* copy = net;
    EXPECT_TRUE(DestroyNetInterface(net));
    EXPECT_EQ(net, nullptr);
    EXPECT_FALSE(DestroyNetInterface(copy));
    EXPECT_NE(CreateNetInterface(params), nullptr);  // is destroyed with the process
}

TEST(NetSession, EveryNodeLearnsOfEveryOtherAndOfTheSession) {
    TestNode host, ann, bob;
    ASSERT_TRUE(host.Host());
    host->SetLocalNodeData(AsNetBytes("host"));
    ASSERT_EQ(ann.Join(host), accepted);
    ann->SetLocalNodeData(AsNetBytes("old"));
    ann->SetLocalNodeData(AsNetBytes("ann"));
    ASSERT_EQ(bob.Join(host), accepted);
    bob->SetLocalNodeData(AsNetBytes("bob"));
    EXPECT_FALSE(bob->SetLocalNodeData(AsNetBytes(std::string(765, 'x'))));
    for (TestNode* node : {&host, &ann, &bob}) EXPECT_TRUE(node->Shows("0/0/2/host 1/1/1/ann 2/2/1/bob "));
    EXPECT_EQ(bob.Count("joined 127.0.0.1"), 1u);
    EXPECT_EQ(host->GetNodeAddress(2), platform::loopbackAddress);
    EXPECT_EQ(ann->GetNodeAddress(2), 0u);
    EXPECT_FALSE(host.Manager().PurgeOrphanNodes());

    SessionDesc description = host->GetSessionDesc();
    description.data = {'w', 'e', 't'};
    host->SetSessionDesc(description);
    EXPECT_TRUE(ann.Hears("session wet"));
    EXPECT_EQ(ann->GetSessionDesc().data, description.data);

    ann->LeaveSession();
    EXPECT_TRUE(ann->GetLocalNodeData().empty());
    EXPECT_TRUE(bob.Shows("0/0/2/host 1/2/1/bob "));
    EXPECT_TRUE(host.Hears("gone 1"));
    ASSERT_EQ(ann.Join(host), accepted);
    EXPECT_EQ(ann->GetLocalNodeId(), 1);
    EXPECT_EQ(ann->GetLocalNodeIndex(), 2);

    host->LeaveSession();
    EXPECT_TRUE(ann.Reaches(none) && bob.Reaches(none));
    EXPECT_EQ(bob.Table(), "");
}

TEST(NetSession, ARefusedNodeLearnsWhy) {
    const struct {
        std::function<void(TestNode&)> prepare;
        const char* password;
        JoinFailure outcome;
    } cases[] = {
        {[](TestNode& host) { host.Host(1); }, "", JoinFailure::sessionFull},
        {[](TestNode& host) { host->SetAcceptMode(AcceptMode::closed); }, "", JoinFailure::notAccepting},
        {[](TestNode& host) { host->SetAcceptMode(AcceptMode::rejoinOnly); }, "", JoinFailure::notAccepting},
        {[](TestNode& host) { host->SetPassword("secret"), host->AddBan("127.0.0.1"); }, "secre",
         JoinFailure::wrongPassword},
        {[](TestNode& host) { host->AddBan("127.0.0.1"); }, "", JoinFailure::banned},
        {[](TestNode& host) { host->AddBan("127.0.0.10"); }, "any", accepted},
        {[](TestNode& host) { host->SetPassword("0123456789abcdefXXXX"); }, "0123456789abcdefYY", accepted},
    };
    for (const auto& c : cases) {
        TestNode host, guest;
        ASSERT_TRUE(host.Host());
        c.prepare(host);
        EXPECT_EQ(guest.Join(host, c.password), c.outcome);
        EXPECT_EQ(guest.Count("not joined"), c.outcome == accepted ? 0u : 1u);
        EXPECT_EQ(host.Manager().GetNodeCount(), c.outcome == accepted ? 2u : 1u);
    }
    TestNode host, other([](NetInterfaceParams&params) { params.applicationId = "App 2.0"; });
    ASSERT_TRUE(host.Host());
    EXPECT_EQ(other.Join(host), JoinFailure::otherApplication);
}

TEST(NetSession, OnlyThoseWhoLeftMayComeBack) {
    TestNode host, guest;
    ASSERT_TRUE(host.Host(2));
    host->SetAcceptMode(AcceptMode::rejoinOnly);
    EXPECT_EQ(guest.Join(host), JoinFailure::notAccepting);
    ASSERT_TRUE(host.Hears("closed: "));
    EXPECT_EQ(guest.Join(host), JoinFailure::notAccepting) << "being turned away is not leaving";
    ASSERT_EQ(guest.Join(host, "", true), accepted);

    TestNode second, third;
    host->RemoveNode(1);
    ASSERT_EQ(second.Join(host), accepted);
    EXPECT_EQ(third.Join(host), accepted) << "also beyond the limit";
    host->SetAcceptMode(AcceptMode::open);
    host->SetAcceptMode(AcceptMode::rejoinOnly);
    EXPECT_EQ(guest.Join(host), JoinFailure::notAccepting);
}

TEST(NetSession, ARemovedNodeStillGetsItsLastMessage) {
    TestNode host, guest;
    ASSERT_TRUE(host.Host());
    ASSERT_EQ(guest.Join(host), accepted);
    guest.Send("unread");
    guest->SetLocalNodeData(AsNetBytes("sent"));
    ASSERT_TRUE(host.Shows("0/0/2/ 1/1/1/sent "));
    host->SuspendThread();
    host->SuspendThread();
    SessionDesc farewell = host->GetSessionDesc();
    farewell.data = {'b', 'y', 'e'};
    host->SetSessionDesc(farewell);
    EXPECT_TRUE(host->RemoveNode(1));
    EXPECT_FALSE(host->RemoveNode(1));
    EXPECT_TRUE(guest.Reaches(none));
    EXPECT_EQ(guest.Count("session bye"), 1u);

    host->ResumeThread();
    ASSERT_EQ(guest.Join(host), accepted);
    guest.Send("new");
    EXPECT_EQ(host.Next(), "1:new") << "the id's next owner does not answer for the last one's words";
}

TEST(NetSession, TakenPortsAreSkipped) {
    RawUdp squatter;
    TestNode host([&](NetInterfaceParams& params) { params.basePort = squatter.Port(); });
    TestNode guest([&](NetInterfaceParams& params) { params.basePort = squatter.Port(); });
    ASSERT_TRUE(host.Host());
    EXPECT_GT(host.Port(), squatter.Port());
    EXPECT_EQ(guest.Join(host), accepted);

    TestNode cornered([](NetInterfaceParams& params) { params.basePort = 65500; });  // no TCP port is left
    EXPECT_EQ(cornered.Manager().Host(8), NetResult::socketFailure);
    for (const char* address : {"127.0.0.1", "127.0.0.1:70000", "localhost:5", "127.0.0:5"})
        EXPECT_EQ(guest.Manager().Join(address, ""), NetResult::failed) << address;
}

TEST(NetSession, AHostIsJoinedByEachOfItsAddresses) {
    TestNode host([](NetInterfaceParams& params) { params.localAddress = platform::anyAddress; });
    TestNode guest;
    ASSERT_TRUE(host.Host());
    ASSERT_EQ(guest.Manager().Join("127.0.1.1:" + std::to_string(host.Port()), ""), NetResult::ok);
    ASSERT_TRUE(guest.Reaches(joined));
    guest->SendSyncRequest();
    EXPECT_TRUE(Eventually([&] { return guest->GetSyncResult().has_value(); }));
}

TEST(NetSession, MessagesKeepTheirSenderAndSize) {
    TestNode host, ann, bob;
    ASSERT_TRUE(host.Host());
    ASSERT_EQ(ann.Join(host), accepted);
    ASSERT_EQ(bob.Join(host), accepted);
    const SendParams toBob = SendParams::ToNode(2);
    ASSERT_EQ(host->SendAppData(AsNetBytes("bob only"), &toBob, {}), NetResult::ok);
    host.Send("all", {});
    host->FlushAppMessages();
    EXPECT_EQ(ann.Next(), "0:all");
    EXPECT_EQ(bob.Next(), "0:bob only");
    EXPECT_EQ(bob.Next(), "0:all");

    const std::string longest(1536, 'x');
    EXPECT_EQ(bob.Send(longest + "x"), NetResult::failed);
    bob.Send(longest, {});
    EXPECT_EQ(host.Next(), "2:" + longest);

    uint8_t small[3];
    EXPECT_EQ(host->ReceiveAppData(small).result, NetResult::nothingReceived);
    ann.Send("four");
    ann.Send("");
    EXPECT_TRUE(Eventually([&] { return host->ReceiveAppData(small).result == NetResult::bufferTooSmall; }));
    EXPECT_TRUE(Eventually([&] { return host->ReceiveAppData(small).result == NetResult::failed; }));
}

TEST(NetSession, ReliableMessagesOutlastAReaderThatLetsUnreliableOnesGo) {
    TestNode host, guest;
    ASSERT_TRUE(host.Host());
    ASSERT_EQ(guest.Join(host), accepted);
    constexpr int count = 2 * AppDataInbox::share;
    for (int i = 0; i < count; ++i) {
        guest.Send(std::to_string(i));
        guest.Send("u", {});
    }
    guest->SendSyncRequest();  // its answer tells that the datagrams before it have come
    ASSERT_TRUE(Eventually([&] { return guest->GetSyncResult().has_value(); }));
    int unreliable = 0;
    for (int i = 0; i < count; ++i) {
        std::string next;
        while ((next = host.Next()) == "1:u") ++unreliable;
        ASSERT_EQ(next, "1:" + std::to_string(i));
    }
    EXPECT_LE(unreliable, AppDataInbox::share);
}

TEST(NetSession, OfAFloodOnlyTheAllowanceArrivesAndItIsToldOnce) {
    TestNode host, flooder, guest;
    ASSERT_TRUE(host.Host());
    ASSERT_TRUE(flooder.Join(host) == accepted && guest.Join(host) == accepted);
    const auto arriving = [&](const SendOptions& options) {
        for (int i = 0; i < 50; ++i) flooder.Send("flood", options);
        flooder->FlushAppMessages();
        // A datagram and a message in the stream follow: when both have come, so has all that was sent
        // before.
        flooder->SendSyncRequest();
        flooder->SetLocalNodeData(AsNetBytes(options.reliable ? "streamed" : "sent"));
        EXPECT_TRUE(Eventually([&] { return flooder->GetSyncResult().has_value(); }));
        EXPECT_TRUE(Eventually(
            [&] { return host.Table().find(options.reliable ? "streamed" : "sent") != std::string::npos; }));
        guest.Send("hello");
        int count = 0;
        for (std::string next; (next = host.Next()) != "2:hello";) count += next == "1:flood";
        return count;
    };
    // A message is taken only while a multiple of its cost is left of the sender's allowance. So when costly
    // messages no longer arrive, cheap ones still do. The multiple is smaller for reliable messages.
    host.cost = 0.3;
    EXPECT_NEAR(arriving({.reliable = true}), 22, 1);
    host.now = 5;
    host.cost = 0.1;
    EXPECT_NEAR(arriving({}), 31, 3);
    EXPECT_EQ(host.Count("flooded by 1"), 1u);
    host->SetTrusted(1, true);
    EXPECT_EQ(arriving({.reliable = true}), 50);
}

TEST(NetSession, AQuietNodeIsPingedAndASilentOneDropped) {
    TestNode host, guest;
    ASSERT_TRUE(host.Host());
    ASSERT_EQ(guest.Join(host), accepted);
    host.now = 13;
    ASSERT_TRUE(host.Hears("Ping Ack from 127.0.0.1 - (0 milliseconds)"));
    EXPECT_EQ(host.Manager().GetNodePing(1)->count, 1);

    guest->SuspendThread();
    host.now = 37;
    EXPECT_TRUE(Eventually([&] { return host.Count("Queued ping") == 2; }));
    EXPECT_EQ(host.Manager().GetNodeCount(), 2u);
    host.now = 38.1;
    EXPECT_TRUE(host.Hears("closed: Maint Drop - conET=( 38.1000) lastActivity=( 13.0000) dt=( 25.1000)"));
    EXPECT_TRUE(host.Hears("gone 1"));
    guest->ResumeThread();
    EXPECT_TRUE(guest.Reaches(none));
}

TEST(NetSession, AClientEstimatesTheHostsTime) {
    TestNode host, guest;
    ASSERT_TRUE(host.Host());
    ASSERT_EQ(guest.Join(host), accepted);
    host->SuspendThread();
    guest->SendSyncRequest();
    guest.now = 0.5;
    host->ResumeThread();
    std::optional<SyncResult> result;
    ASSERT_TRUE(Eventually([&] { return (result = guest->GetSyncResult()).has_value(); }));
    EXPECT_EQ(result->roundTrip, 0.5);
    EXPECT_EQ(result->peerTime, 100.25);
    EXPECT_EQ(result->data, std::vector<uint8_t>{1});
    EXPECT_FALSE(guest->GetSyncResult());
}

TEST(ClockSync, TakesOnlyATimelyAnswerToTheLastQuestion) {
    ClockSync sync;
    const uint32_t old = sync.BeginRequest(0), last = sync.BeginRequest(1);
    sync.TakeResponse({old, {50, {}}}, 1.1);
    sync.TakeResponse({last, {50, {}}}, 3);
    EXPECT_FALSE(sync.TakeResult(3));
    sync.TakeResponse({sync.BeginRequest(4), {50, {}}}, 4);
    const std::optional<SyncResult> result = sync.TakeResult(6);
    EXPECT_NEAR(result->peerTime, 52, 1e-5);
    EXPECT_GT(result->roundTrip, 0);
}

TEST(NetSession, ADatagramThatCannotBeSentIsTriedSixTimes) {
    TestNode host([](NetInterfaceParams& params) { params.timing.retryDelay = 0.03; });
    ASSERT_TRUE(host.Host());
    RawUdp listener;
    SendParams to = SendParams::ToAddress(Loopback(listener.Port()));
    to.AddAddress(Loopback(0));
    ASSERT_EQ(host->SendAppData(AsNetBytes("hi"), &to, {.sendNow = true}), NetResult::ok);
    ASSERT_TRUE(host.Hears("given up hi"));
    EXPECT_EQ(host.Count("Failure to send UDP data to 127 0 0 1:0"), 6u);
    EXPECT_EQ(listener.Next(), Hex("02 d0") + "hi");
    EXPECT_FALSE(listener.Poll());
}

TEST(NetSession, AFullFieldJoinsAtOnce) {
    constexpr size_t clients = 103;
    const auto unhurried = [](NetInterfaceParams& params) { params.timing.maintenanceInterval = 0.333; };
    std::vector<std::unique_ptr<TestNode>> field;
    TestNode host(unhurried);
    ASSERT_TRUE(host.Host(clients + 1));
    for (size_t i = 0; i < clients; ++i)
        ASSERT_TRUE(field.emplace_back(std::make_unique<TestNode>(unhurried))->BeginJoin(host.Port()));
    for (const auto& node : field) {
        ASSERT_TRUE(node->Reaches(joined));
        (*node)->SetLocalNodeData(AsNetBytes(std::string(110, 'd')));
    }
    host.Send("go");
    for (const auto& node : field) {
        EXPECT_TRUE(node->Counts(clients + 1));
        EXPECT_EQ(node->Next(), "0:go");
    }
    EXPECT_EQ(TestNode().Join(host), JoinFailure::sessionFull);
}

}  // namespace
