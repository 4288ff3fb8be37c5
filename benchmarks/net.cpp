// The session layer and the file server, over the loopback address. Processor time is that of the whole
// process.
#include "../tests/net/testnode.h"
#include "foundation/timer.h"
#include "net/web/httpserverthread.h"
#include "support/figure.h"
#include "support/processortime.h"
#include "support/tempfolder.h"

namespace {

constexpr size_t locationSize = 55;  // bytes

// Sets the maintenance interval to NetTiming's default, so that the host's periodic work, which
// counts as processor time here, comes at that pace.
void AsInTheGame(NetInterfaceParams& params) {
    params.timing.maintenanceInterval = NetTiming().maintenanceInterval;
}

// A node without a thread, so that every other thread's work is the host's.
struct PlainClient {
    RawUdp udp;
    RawTcp tcp;

    // Needs a host that is already hosting. The port request goes out by UDP, and its answer names
    // the TCP port to connect to. Over TCP the client then tells its own UDP address, asks to join
    // and takes one frame from the host.
    explicit PlainClient(const TestNode& host) {
        udp.Send(PortRequest().Write() + "App 1.0", host.Port());
        const std::string answer = udp.Next();
        tcp = RawTcp(PortAnswer::Read(*GetHandshakeText(AsNetBytes(answer)))->tcpPort);
        Send(NetMessageKind::implData, WriteImplData(Loopback(udp.Port())));
        Send(NetMessageKind::joinRequest, JoinRequestPayload().Write());
        tcp.NextFrame();
    }
    void Send(NetMessageKind kind, const std::string& payload) {
        tcp.Send(AsNetText(NetFrame(kind, AsNetBytes(payload)).GetBytes()));
    }
};

// Relays 50,000 messages, each in and out in a datagram of its own: the most expensive way.
void Relay(benchmark::State& state) {
    // The loop relays whole rounds of one message per client, so 50,000 is rounded up: 486 rounds
    // of 103 make 50,058.
    constexpr int clients = 103, messages = 50000;
    TestNode host(AsInTheGame);
    // The extra place is the host's own.
    host.Host(clients + 1);
    std::vector<PlainClient> field;
    for (int i = 0; i < clients; ++i) field.emplace_back(host);
    const NetFrame location(NetMessageKind::appData, std::vector<uint8_t>(locationSize));
    const platform::Endpoint hostAddress = Loopback(host.Port());
    uint8_t buffer[512];
    double clientsTime = 0;  // s; does not count, since the clients would run on other machines
    // Runs `work` for each client in turn and adds the time it took to `clientsTime`, which is
    // taken off the result at the end.
    const auto asEachClient = [&](const auto& work) {
        clientsTime += TimeOf([&] { std::ranges::for_each(field, work); });
    };
    const double start = ReadProcessClock();
    for (auto _ : state) {
        for (int relayed = 0; relayed < messages; relayed += clients) {
            asEachClient(
                [&](PlainClient& client) { client.udp.socket.SendTo(location.GetBytes(), hostAddress); });
            for (int i = 0; i < clients; ++i) {
                ReceivedAppData got;
                if (!Eventually([&] { return (got = host->ReceiveAppData(buffer)).result == NetResult::ok; }))
                    return state.SkipWithError("a message was lost");
                // Passes each message to the next node: 1 to 2, 102 to 103, and 103 back to 1. So
                // in a round each client is sent exactly one message, which is what it reads
                // below.
                const SendParams to = SendParams::ToNode(got.sender % clients + 1);
                (void)host->SendAppData({buffer, got.length}, &to, {});
            }
            // Must come before the clients read, since they wait for the messages queued above.
            host->FlushAppMessages();
            asEachClient([](PlainClient& client) { client.udp.Next(); });
        }
    }
    // Processor seconds times 100, so 0.4 s gives 40. It is not divided by the number of passes,
    // so it holds for a run of one pass.
    state.counters["value"] = (ReadProcessClock() - start - clientsTime) * 100;
}

void FlushToWire(benchmark::State& state) {
    TestNode host(AsInTheGame);
    host.Host();
    PlainClient client(host);
    platform::SocketWaiter waiter;
    waiter.Add(client.udp.socket, true, false);
    std::vector<double> times;
    for (auto _ : state) {
        platform::SleepMs(2.5);  // a simulation step, in which the thread falls asleep
        host.Send(std::string(locationSize, 'x'), {});
        // Started after the message is queued, so that only the flush and the way to the client's
        // socket are timed.
        const Stopwatch watch;
        host->FlushAppMessages();
        waiter.Wait(1000);
        times.push_back(watch.GetElapsed());
        // Takes the datagram off the socket; left there, it would end the next pass's wait at
        // once.
        client.udp.Poll();
    }
    // The median, which a few late wake-ups of the system don't shift: of 100 sorted times it is
    // the one at index 50.
    std::ranges::sort(times);
    state.counters["value"] = times[times.size() / 2] * 1000;
}

void Idle(benchmark::State& state) {
    TestNode host(AsInTheGame);
    host.Host(104);
    std::vector<PlainClient> field;
    for (int i = 0; i < 103; ++i) field.emplace_back(host);
    // Leaves time for the work of 103 joins to end before the clock is read.
    platform::SleepMs(500);
    const double start = ReadProcessClock();
    for (auto _ : state) platform::SleepMs(1000);
    // A pass lasts one second, so 0.005 s of processor time gives 0.5 %. This too holds for one
    // pass only.
    state.counters["value"] = (ReadProcessClock() - start) * 100;
}

void ServeFile(benchmark::State& state) {
    constexpr size_t megabytes = 100;
    const TempFolder folder;
    folder.Write("mod.kvmod", std::string(megabytes << 20, 'x'));
    wTavik::HTTP_ServerThread server;
    // Port 0 lets the system pick a free one, which GetPort() tells afterwards.
    if (!server.StartServer({"127.0.0.1", 0, folder.Path(), megabytes + 1}))
        return state.SkipWithError("no port");
    std::vector<uint8_t> buffer(1 << 18);
    const Stopwatch watch;
    size_t received = 0;
    for (auto _ : state) {
        RawTcp client(server.GetPort());
        client.Send("GET /mod.kvmod HTTP/1.0\r\n\r\n");
        platform::SocketWaiter waiter;
        waiter.Add(client.socket, true, false);
        // `count` starts at 1 only to enter the loop. HTTP/1.0 without keep-alive ends the reply
        // by closing the connection, and the receive of 0 bytes that follows ends the loop.
        for (size_t count = 1; count > 0; received += count) {
            waiter.Wait(10000);
            count = client.socket.Receive(buffer).count;
        }
    }
    // Whole units of 2^20 bytes; the shift drops the few bytes of the reply's header. Both the
    // bytes and the time run over all passes, so their number doesn't matter.
    state.counters["value"] = double(received >> 20) / watch.GetElapsed();
}

}  // namespace

int main() {
    return RunFigures({
        {"net", "relay 50,000 messages among 103 nodes", "% of 1 s", 100, false, Relay, 1},
        {"net", "from a flush to the wire", "ms", 1, false, FlushToWire, 100},
        {"net", "idle host with 103 nodes", "% of core", 1, false, Idle, 1},
        {"net", "serve a file of 100 MB", "MB/s", 200, true, ServeFile, 1},
    });
}
