/*
 * Checks the network layer from address lookup and packet headers up to datagrams exchanged over
 * the loopback interface. The packet, buffer and scheduler tests open no socket, and the send rate
 * is measured on a clock that the test moves by hand. The client and query tests talk to a RawUdp
 * peer: it takes a datagram with Next, and lastSender then gives the port to answer to.
 */
#include <gtest/gtest.h>

#include "loopback.h"
#include "net/transport/hostresolver.h"
#include "net/transport/socket.h"
#include "net/web/lanquery.h"

namespace {

using namespace nTavik;

Packet Plain(std::string_view text, uint32_t priority = Packet::normalPriority) {
    Packet packet;
    packet.SetData(AsNetBytes(text));
    packet.priority = priority;
    return packet;
}

TEST(HostResolver, ReadsNumbersAndNames) {
    EXPECT_EQ(HostResolver::Resolve("255.255.255.255"), 0xFFFFFFFF);
    EXPECT_EQ(HostResolver::Resolve("1.2.3.4"), 0x04030201u);
    EXPECT_EQ(HostResolver::Resolve("localhost"), platform::loopbackAddress);
    for (const char* text : {"", "0.0.0.0", "1.2.3.999"}) EXPECT_EQ(HostResolver::Resolve(text), 0u);
}

TEST(Packet, HeadersToTheByte) {
    RTNPacket packet;
    EXPECT_FALSE(packet.SetData(AsNetBytes(std::string(4097, 'x'))));
    // WriteHeader puts its 24 bytes over the start of the data, so only the last of the 25 marks,
    // 21, is left.
    packet.SetData(AsNetBytes(std::string(25, '!')));
    packet.SetSequence(0xFFFFFFFF);
    packet.reliableFlags = 0x10000002;
    packet.integer = -2;
    packet.reals = {1, 2, -1};
    EXPECT_EQ(packet.WriteHeader(), 24u);
    EXPECT_EQ(AsNetText(packet.GetData()), Hex("ffffffff 02000010 feffffff 0000803f 00000040 000080bf 21"));

    RTNPacket read;
    read.CopyFrom(packet);
    EXPECT_EQ(read.ReadHeader(), 24u);
    EXPECT_EQ(read.GetSequence(), 0x80000000);
    EXPECT_EQ(read.reals, packet.reals);
}

TEST(PacketBuffer, KeepsTheNewest) {
    PacketBuffer buffer(256);
    for (int i = 0; i < 300; ++i) buffer.Push(Plain(std::to_string(i)), false);
    // A buffer made for 256 holds 257 packets. The oldest 300 - 257 = 43, numbers 0 to 42, have
    // been pushed out.
    EXPECT_EQ(buffer.Count(), 257u);
    EXPECT_EQ(AsNetText(buffer.PopFront()->GetData()), "43");
}

TEST(SendScheduler, TakesTurnsAndNumbersReliablePackets) {
    SendScheduler scheduler;
    EXPECT_FALSE(scheduler.Queue(Plain("", 5)));
    for (const Packet& packet : {Plain("a", 2), Plain("b", 2), Plain("X", 4), Plain("Y", 4)})
        scheduler.Queue(packet);
    std::string order;
    while (const auto packet = scheduler.Next()) order += AsNetText(packet->GetData());
    // X and Y were queued last, but priority 4 begins, and then the two priorities alternate
    // instead of 4 being emptied first.
    EXPECT_EQ(order, "XaYb");

    // Sequence numbers start at 1 and run separately for each destination, so port 2 does not
    // disturb the count of port 1.
    for (const auto& [port, sequence] : {std::pair(1, 1u), {1, 2u}, {2, 1u}, {1, 3u}}) {
        ReliablePacket packet;
        packet.destination = {1, uint16_t(port)};
        scheduler.Queue(packet);
        EXPECT_EQ(scheduler.Next()->GetSequence(), sequence);
    }
}

TEST(SendScheduler, SettlesNearItsTargetRate) {
    double now = 0;
    SendScheduler scheduler([&] { return now; });
    scheduler.SetTargetRate(80000);  // 100 of these packets a second
    const Packet packet = Plain(std::string(100, 'x'));
    int sentInLastSecond = 0;
    // A new packet is queued after each one sent, so the rate alone holds the scheduler back. Only
    // the last of 30 simulated seconds counts, when the rate has settled.
    for (scheduler.Queue(packet); now < 30; now += 0.0002)
        if (scheduler.Next()) scheduler.Queue(packet), sentInLastSecond += now > 29;
    EXPECT_NEAR(sentInLastSecond, 100, 10);
}

TEST(UDPClient, ExchangesPacketsWithItsPeer) {
    RawUdp peer;
    UDPClient client;
    Packet packet = Plain("there");
    EXPECT_FALSE(client.SendDatagram(packet));
    EXPECT_FALSE(client.Connect(peer.Port(), "0.0.0.0"));
    ASSERT_TRUE(client.Connect(peer.Port(), "127.0.0.1"));
    client.PauseSend();
    client.ResumeSend();
    // A connected client sends to its peer whatever destination the packet names.
    packet.destination = {0x7F000001, 9};
    ASSERT_TRUE(client.SendDatagram(packet));
    EXPECT_EQ(peer.Next(), "there");
    EXPECT_TRUE(client.WaitForSend(60000));

    peer.Send("back", peer.lastSender.port);
    ASSERT_TRUE(client.WaitForReceive(60000));
    EXPECT_EQ(client.Receive(packet), 4);
    EXPECT_EQ(packet.sender, (NetAddress{0x7F000001, peer.Port()}));
    EXPECT_EQ(client.Receive(packet), -1);
    client.PauseReceive();
    client.Close();
    client.Close();
}

TEST(LanQuery, ReadsTheReplyOrGivesUp) {
    RawUdp server;
    wTavik::QueryRequestThread query;
    query.SetTarget(platform::loopbackAddress, server.Port(), 60000);
    ASSERT_TRUE(query.Start());
    EXPECT_EQ(server.Next(), std::string("QUERY", 6));
    // Each string has a four-byte length before it, low byte first, and a closing zero is dropped:
    // 02000000 7000 reads as p.
    server.Send(Hex("01000000 47  02000000 7000  01000000 02000000 03000000 04000000 05000000 06000000"
                    "07000000 08000000 09000000 0a000000  01 00  0b000000"),
                server.lastSender.port);
    EXPECT_EQ(query.GetReply(), (ServerDetails{"G", "p", 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, false, true, 11}));

    // The same object is started again, so its first run must have ended.
    query.WaitFinished();
    query.SetTarget(platform::loopbackAddress, server.Port(), 10);
    ASSERT_TRUE(query.Start());
    EXPECT_FALSE(query.GetReply());

    // Both replies claim a longer string than they carry, 0x04030201 and 0xFFFFFFFF bytes, and
    // must leave the details at their defaults.
    for (const char* reply : {"01020304", "ffffffff 4142434445"}) {
        ServerDetails details;
        details.FromQueryReply(AsNetBytes(Hex(reply)));
        EXPECT_EQ(details, ServerDetails());
    }
}

}  // namespace
