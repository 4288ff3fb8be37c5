// A real node against a peer made of plain sockets: every kind of message to the byte, and what a hostile
// peer can and cannot do.
#include <gtest/gtest.h>

#include <random>

#include "rawclient.h"

namespace {

using enum NetSessionState;
const std::string& tag = handshakeTag;

struct Wire : testing::Test {
    void SetUp() override { ASSERT_TRUE(host.Host(8)); }
    TestNode host;
};

TEST_F(Wire, Handshake) {
    RawUdp udp;
    const auto ask = [&](const std::string& text) { return udp.Send(tag + text, host.Port()), udp.Next(); };
    // An answer to it would be read by the first ask below, which would then fail.
    udp.Send(tag, host.Port());  // the tag alone is no request, and no frame either
    EXPECT_EQ(ask("TCPReqnApp 1"), tag + "TCPDeny2 (App 1.0)");
    const std::string answer = ask("TCPReq");
    EXPECT_TRUE(answer.starts_with(tag + "TCPInfo ")) << answer;
    EXPECT_TRUE(answer.ends_with(" 127.0.0.1:" + std::to_string(udp.Port()))) << answer;
    host->SetAcceptMode(AcceptMode::closed);
    EXPECT_EQ(ask("TCPReqyApp 1.0"), tag + "TCPDeny4");
}

TEST_F(Wire, WhatAHostSends) {
    SessionDesc description = host->GetSessionDesc();
    description.data = {0xAB};
    host->SetSessionDesc(description);
    host->SetLocalNodeData(AsNetBytes("H"));
    RawClient client(host);
    // Sent byte by byte, the two frames reach the host in pieces that it has to join up again.
    for (const char byte : ImplData(client.udp.Port()) + joinRequest) client.tcp.Send({&byte, 1});
    // A frame starts with two bytes, low byte first: the kind is in the top four bits and the
    // payload's length below, so 05 60 is kind 6 with five bytes. A node's entry begins with its
    // own length, then has 40 for a server or 20 for a player, the node data (48 is H), the id and
    // the position in the table.
    EXPECT_EQ(client.tcp.NextFrame(), Hex("05 60  05 40 48 00 00"));
    EXPECT_EQ(client.tcp.NextFrame(), Hex("04 60  04 20 01 01"));
    EXPECT_EQ(client.tcp.NextFrame(),
              Hex("0e 80  00000000 01 08 01 ab") + Big(host.Port()) + Hex("00000000"));
    EXPECT_EQ(client.tcp.NextFrame(), Hex("02 20  01 00"));

    // Kind 9 is echoed as kind 10 with the same float, here 1.5. An empty one is answered with -1.
    client.SendUdp(Hex("04 90  0000c03f"));
    EXPECT_EQ(client.udp.Next(), Hex("04 a0  0000c03f"));
    client.SendUdp(Hex("00 90"));
    EXPECT_EQ(client.udp.Next(), Hex("04 a0  000080bf"));
    client.SendUdp(Hex("04 b0  07000000"));
    EXPECT_EQ(client.udp.Next(), Hex("0e c0  07000000 0000000000005940 01 01"));
    host.now = 16;
    EXPECT_EQ(client.udp.Next(), Hex("04 90  00008041"));
    // The echo claims that the ping left 7.5 ms ago. Half of that round trip is 3.75 ms, cut down
    // to 3.
    client.SendUdp(Frame(10, std::string(AsNetText(NumberPayload(16 - 0.0075f)))));
    EXPECT_TRUE(host.Hears("(3 milliseconds)"));

    host.Send("r");
    EXPECT_EQ(client.NextBut(6), Hex("01 d0 72"));
    RawClient second(host);
    second.Join();
    // Closing the socket without a leave frame still counts as leaving: the first client is told
    // that node 2 is gone.
    second.tcp.socket.Close();
    EXPECT_EQ(client.NextBut(6), Hex("04 70  02000000"));
    host->RemoveNode(1);
    EXPECT_EQ(client.NextBut(6), Hex("00 50"));
    EXPECT_TRUE(client.tcp.Ends());
    EXPECT_TRUE(host.Hears("closed: Drop Flag Set"));

    host->SetPassword("x");
    RawClient guesser(host);
    // The second frame holds the right password, padded with zeros to 16 bytes and followed by one
    // more byte. It comes too late, as the refusal of the first has ended the connection.
    guesser.tcp.Send(joinRequest + Hex("11 10 78") + std::string(16, '\0'));
    EXPECT_TRUE(guesser.tcp.Ends());
    EXPECT_EQ(guesser.tcp.received, Hex("02 30  05 00")) << "no second guess";
}

TEST_F(Wire, SmallMessagesShareDatagrams) {
    RawClient client(host);
    client.Join();
    // A length byte, 0x1e = 30, goes before each message, so an entry takes 31 bytes. A message of
    // 256 bytes does not fit such a length and travels alone as kind 13.
    const std::string message(30, 'm'), entry = "\x1e" + message;
    const auto entries = [&](int count) {
        std::string all;
        while (count-- > 0) all += entry;
        return Frame(14, all);
    };
    for (int i = 0; i < 20; ++i) host.Send(message, {});
    host->FlushAppMessages(256);
    host.Send(std::string(256, 'l'), {});
    host->FlushAppMessages();
    host.Send(std::string(255, 's'), {});
    host.Send("now", {.sendNow = true});
    host->FlushAppMessages();
    // FlushAppMessages(256) leaves five entries, 155 bytes, waiting, so the long message overtakes
    // them. In the same way "now" overtakes the 255 bytes queued before it. These then leave as a
    // plain kind 13, because no other message shares their datagram.
    for (const std::string& expected : {entries(15), Frame(13, std::string(256, 'l')), entries(5),
                                        Frame(13, "now"), Frame(13, std::string(255, 's'))})
        EXPECT_EQ(client.udp.Next(), expected);

    host->SetMaxAppMessageSize(5000);
    for (int i = 0; i < 34; ++i) host.Send(message, {});
    // 33 entries make 1023 bytes, and a 34th would make 1054. The full batch leaves without a
    // flush, and the higher message limit does not make it longer.
    EXPECT_EQ(client.udp.Next(), entries(33));

    // The last entry claims five bytes but has one. The two before it are still delivered, and the
    // rest is dropped.
    client.SendUdp(Frame(14, Hex("01 61  02 6263  05 64")));
    client.SendUdp(Frame(13, "end"));
    for (const char* expected : {"1:a", "1:bc", "1:end"}) EXPECT_EQ(host.Next(), expected);
}

TEST(WireOfClient, ItAsksAgainAndBelievesOnlyItsHost) {
    RawUdp hostUdp, impostor;
    RawListener listener, trap;
    TestNode client;
    ASSERT_TRUE(client.BeginJoin(hostUdp.Port(), "pw", true));
    EXPECT_EQ(hostUdp.Next(), tag + "TCPReqyApp 1.0");
    EXPECT_EQ(hostUdp.Next(), tag + "TCPReqyApp 1.0");
    const auto info = [](uint16_t port) {
        return tag + "TCPInfo " + std::to_string(port) + " 127.0.0.1:4660";
    };
    // All sockets are on one machine, so the impostor differs from the host in its port alone. It
    // speaks first: a client that believed it would give up or connect to the trap.
    impostor.Send(tag + "TCPDeny3", client.Port());
    impostor.Send(info(trap.Port()), client.Port());
    hostUdp.Send(info(listener.Port()), client.Port());

    RawTcp tcp = listener.Next();
    // The 4660 in the host's answer is 0x1234: the client passes on the port that the host saw,
    // not the one it knows itself.
    EXPECT_EQ(tcp.NextFrame(), ImplData(0x1234));
    EXPECT_EQ(tcp.NextFrame(), Hex("11 10") + "pw" + std::string(14, '\0') + "\1");
    // The frame that completes the join comes last, so a joined client has already judged all the
    // entries before it. The session description claims ten bytes of data, which with port and
    // address makes 16, but 17 follow, and it is not taken.
    tcp.Send(Frame(2, Hex("09 00")) +  // for a node that the client does not know
             Frame(6, Hex("05 40 48 00 00")) + Frame(6, Hex("04 20 05 01")) +  // the host, the client
             Frame(6, Hex("04 40 06 02")) +                                    // a second server
             Frame(6, Hex("04 20 ff 02")) + Frame(6, Hex("04 20 d0 02")) +     // ids out of range
             Frame(6, Hex("09 20 07 02")) + Frame(6, Hex("03 20 07 02")) +     // wrong lengths
             Frame(8, Hex("00000000 01 08 0a") + std::string(17, 'x')) + Frame(2, Hex("05 00")));
    ASSERT_TRUE(client.Reaches(joined));
    EXPECT_EQ(client.Table(), "0/0/2/H 1/5/1/ ");
    EXPECT_EQ(client.Count("session x"), 0u);
    client->SetLocalNodeData(AsNetBytes("C"));
    EXPECT_EQ(tcp.NextFrame(), Hex("05 60  05 20 43 05 01"));

    // Takes out older datagrams, so that the next one is the sync request.
    while (hostUdp.Poll()) {
    }
    client->SendSyncRequest();
    EXPECT_EQ(hostUdp.Next(), Hex("04 b0  01000000"));
    // Three datagrams must have no effect: a stranger's time of 100, the removal of node 0 over
    // UDP, and a time that is not a number. The last one's time of 10 counts, but its 255 bytes of
    // data are dropped.
    impostor.Send(Frame(12, Hex("01000000 0000000000005940 00")), client.Port());
    hostUdp.Send(Frame(7, Hex("00000000")), client.Port());  // a kind that counts only over TCP
    hostUdp.Send(Frame(12, Hex("01000000 000000000000f87f 00")), client.Port());
    hostUdp.Send(Frame(12, Hex("01000000 0000000000002440 ff") + std::string(255, 'x')), client.Port());
    std::optional<SyncResult> result;
    ASSERT_TRUE(Eventually([&] { return (result = client->GetSyncResult()).has_value(); }));
    EXPECT_NEAR(result->peerTime, 10, 1e-3);
    EXPECT_TRUE(result->data.empty());

    client->LeaveSession();
    EXPECT_EQ(tcp.NextFrame(), Hex("00 50"));
}

TEST(WireOfClient, AJoinEndsWhenTheHostIsSilentOrDeaf) {
    RawUdp hostUdp;
    TestNode client;
    ASSERT_TRUE(client.BeginJoin(hostUdp.Port()));
    client.now = 26;
    EXPECT_TRUE(client.Reaches(none));
    EXPECT_EQ(client->GetJoinFailure(), JoinFailure::noAnswer);

    // This port is bound but does not listen, so connecting to it fails. The other one accepts,
    // but nothing keeps the connection that rude.Next() returns, so it ends at once.
    platform::Socket deaf = platform::Socket::Stream();
    ASSERT_EQ(deaf.Bind(Loopback(0)), platform::SocketError::none);
    RawListener rude;
    for (const uint16_t port : {deaf.GetLocal().port, rude.Port()}) {
        ASSERT_TRUE(client.BeginJoin(hostUdp.Port()));
        hostUdp.Send(tag + "TCPInfo " + std::to_string(port) + " 127.0.0.1:1", client.Port());
        if (port == rude.Port()) rude.Next();
        EXPECT_TRUE(client.Reaches(none));
        EXPECT_EQ(client->GetJoinFailure(), JoinFailure::noConnection);
    }
}

TEST_F(Wire, ANodeSpeaksOnlyForItself) {
    TestNode honest;
    ASSERT_EQ(honest.Join(host), JoinFailure::none);
    RawClient rogue(host), stranger(host);
    rogue.Join();
    // The rogue is properly joined as node 2. Among other things it tries to take over the honest
    // node's port, rewrite node 1, become a server, add node 9, remove node 1 and cut the session
    // to one player. The checks at the end of the test show that none of it took hold.
    const std::string forged[] = {joinRequest,
                                  Frame(2, Hex("01 00")),
                                  Frame(3, Hex("03 00")),
                                  ImplData(honest.Port()),
                                  Frame(6, Hex("05 20 58 01 01")),
                                  Frame(6, Hex("05 40 58 02 02")),
                                  Frame(6, Hex("05 20 58 09 03")),
                                  Frame(7, Hex("01000000")),
                                  Frame(8, Hex("00000000 01 01 00 0000 00000000")),
                                  Frame(13, std::string(1537, 'x')),
                                  Frame(15, "?")};
    for (const std::string& frame : forged) rogue.SendUdp(frame), rogue.tcp.Send(frame);
    // These are a leave frame, which does not count over UDP, a length of two with one byte behind
    // it, half a header and an oversized datagram.
    for (const std::string& datagram : {Hex("00 50"), Hex("02 d0 78"), Hex("d0"), std::string(9000, 'x')})
        rogue.SendUdp(datagram);
    stranger.udp.Send(Frame(13, "stranger"), host.Port());
    stranger.udp.Send(Frame(9, "ping"), host.Port());
    stranger.tcp.Send(ImplData(9, "7f000002") + Frame(13, "stranger") + Frame(6, Hex("05 20 58 01 01")));
    stranger.tcp.socket.Close();
    // Once this close is logged, the host has dealt with the stranger's TCP connection, so the
    // checks below cannot run too early.
    ASSERT_TRUE(host.Hears("closed: Closed By Peer"));

    rogue.SendUdp(Frame(13, "udp"));
    // A forged message that got through would turn up here in place of the rogue's real one.
    EXPECT_EQ(host.Next(), "2:udp");
    rogue.tcp.Send(Frame(13, "tcp"));
    EXPECT_EQ(host.Next(), "2:tcp");
    EXPECT_EQ(host.Table(), "0/0/2/ 1/1/1/ 2/2/1/ ");
    EXPECT_EQ(host->GetSessionDesc().maxPlayers, 8);
    EXPECT_TRUE(host.IsIn(hosting));
    EXPECT_FALSE(stranger.udp.Poll());
}

TEST_F(Wire, WhoComesAndGoesInALoopHasToWait) {
    size_t visits = 0;
    const auto isLetIn = [&] {
        RawClient visitor(host);
        visitor.Join();
        return !visitor.tcp.ended;
    };
    for (; visits < 100 && isLetIn(); ++visits)
        ASSERT_TRUE(Eventually([&] { return host.Count("closed: ") > visits; }));
    // Thirty visits at the same clock time are let in and the next is turned away, which is logged
    // once. At five seconds a visitor gets in again.
    EXPECT_EQ(visits, 30u);
    EXPECT_EQ(host.Count("flooded by -1"), 1u);
    host.now = 5;
    EXPECT_TRUE(isLetIn());
}

TEST_F(Wire, WhoComesBackBeforeHisDeadConnectionIsDroppedIsHeardAsHimself) {
    RawClient client(host);
    client.Join();
    // Holding on to the old connection keeps the host from seeing it close, so nodes 1 and 2 share
    // one UDP port for a while.
    const RawTcp dead = std::exchange(client.tcp, {});
    client.Connect();
    client.Join();
    host.now = 20;
    client.SendUdp(Frame(13, "back"));
    EXPECT_EQ(host.Next(), "2:back");
    // Node 1 has now been silent for 26 seconds, but node 2 only for the 6 since its message. So
    // node 1 alone is dropped, and node 2 moves up to position 1 with its id unchanged.
    host.now = 26;
    EXPECT_TRUE(host.Hears("gone 1"));
    EXPECT_EQ(host.Table(), "0/0/2/ 1/2/1/ ");
}

TEST_F(Wire, NobodyIsHeardAsAnotherWhosePortHeHasNamed) {
    RawClient client(host), rogue(host);
    client.Join();
    rogue.JoinAs(client.udp.Port());
    client.SendUdp(Frame(13, "own"));
    EXPECT_EQ(host.Next(), "1:own");
}

TEST_F(Wire, IdleConnectionsGiveWayAndANodeThatDoesNotReadIsDropped) {
    RawClient deaf(host);
    deaf.Join();
    std::vector<RawTcp> idle;
    for (int i = 0; i < 130; ++i) idle.emplace_back(deaf.tcpPort);
    EXPECT_TRUE(idle.front().Ends());
    EXPECT_EQ(TestNode().Join(host), JoinFailure::none);

    const std::string bulk(1500, 'b');
    // The system's own socket buffers take in the first messages, so it may need many rounds of 20
    // x 1500 bytes before the host runs out of room.
    EXPECT_TRUE(Eventually([&] {
        for (int i = 0; i < 20; ++i) host.Send(bulk);
        return host.Count("Out of outgoing buffer room") > 0;
    }));
    EXPECT_TRUE(host.Hears("gone 1"));
}

TEST_F(Wire, AnHonestPairGoesOnAmidMutatedFrames) {
    TestNode honest;
    ASSERT_EQ(honest.Join(host), JoinFailure::none);
    honest->SetLocalNodeData(AsNetBytes("honest"));
    const std::string samples[] = {joinRequest,
                                   ImplData(1),
                                   Frame(6, Hex("06 20 5858 02 02")),
                                   Frame(7, Hex("01000000")),
                                   Frame(8, Hex("00000000 01 08 01 ab 0000 00000000")),
                                   Frame(10, Hex("0000807f")),
                                   Frame(11, "abcd"),
                                   Frame(12, Hex("01000000 0000000000002440 01 00")),
                                   Frame(14, Hex("01 61 02 6263")),
                                   tag + "TCPReqnApp 1.0"};
    std::mt19937 random(1);
    for (int round = 0; round < 20; ++round) {
        RawClient rogue(host);
        // In rounds 0, 4, 8, 12 and 16 the rogue sends without having joined.
        if (round % 4 != 0) rogue.Join();
        for (int i = 0; i < 100; ++i) {
            std::string frame = samples[random() % std::size(samples)];
            frame[random() % frame.size()] = char(random());
            rogue.SendUdp(frame);
            // The length is right: in a stream a wrong one would only swallow the frames that follow.
            rogue.tcp.Send(Frame(random() % 16, frame.substr(2, random() % 24)));
        }
        honest.Send(std::to_string(round));
        std::string next;
        // A mutated frame may turn into a valid message from the rogue, which is skipped here.
        // "-1:" ends the loop as well, so that the assertion fails instead of the loop going on.
        while (!(next = host.Next()).starts_with("1:") && !next.starts_with("-1:")) {
        }
        ASSERT_EQ(next, "1:" + std::to_string(round));
        rogue.tcp.socket.Close();
        // The count must match exactly: one close more would mean that a connection other than the
        // rogue's had ended too.
        ASSERT_TRUE(Eventually([&] { return host.Count("closed: ") == size_t(round) + 1; }));
    }
    EXPECT_TRUE(honest.Shows("0/0/2/ 1/1/1/honest "));
}

}  // namespace
