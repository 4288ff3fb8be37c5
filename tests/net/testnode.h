// A node on the loopback address that notes what it is told. Its clock stands unless the test moves it, so no
// time-out strikes because the machine is busy.
#pragma once

#include <algorithm>
#include <atomic>
#include <mutex>

#include "loopback.h"
#include "net/netinterface.h"
#include "net/session/netmanager.h"

class TestNode : public Brisknet::Response {
  public:
    explicit TestNode(const std::function<void(NetInterfaceParams&)>& adjust = {}) {
        NetInterfaceParams params;
        params.response = this;
        params.basePort = 0;
        params.applicationId = "App 1.0";
        params.localAddress = platform::loopbackAddress;
        params.timing.maintenanceInterval = 0.02;
        params.timing.clock = [this] { return now.load(); };
        if (adjust) adjust(params);
        net = CreateNetInterface(params);
    }
    ~TestNode() override { DestroyNetInterface(net); }

    NetInterface* operator->() const { return net; }
    NetManager& Manager() const { return net->GetManager(); }
    uint16_t Port() const { return net->GetSessionDesc().endpoint.port; }

    bool Host(uint8_t maxPlayers = 64) {
        if (Manager().Host(maxPlayers) != NetResult::ok) return false;
        net->SetSessionDesc(net->GetSessionDesc());
        return true;
    }
    bool BeginJoin(uint16_t port, std::string_view password = "", bool flagged = false) {
        return Manager().Join(EndpointText(Loopback(port)), password, flagged) == NetResult::ok;
    }
    JoinFailure Join(const TestNode& host, std::string_view password = "", bool flagged = false) {
        const auto settled = [&] { return IsIn(NetSessionState::joined) || IsIn(NetSessionState::none); };
        if (!BeginJoin(host.Port(), password, flagged) || !Eventually(settled)) return JoinFailure::noAnswer;
        return net->GetJoinFailure();
    }
    bool IsIn(NetSessionState state) const { return net->GetSessionState() == state; }
    bool Reaches(NetSessionState state) const {
        return Eventually([&] { return IsIn(state); });
    }
    bool Counts(size_t nodes) const {
        return Eventually([&] { return Manager().GetNodeCount() == nodes; });
    }

    NetResult Send(std::string_view text, const SendOptions& options = {.reliable = true}) {
        return net->SendAppData(AsNetBytes(text), nullptr, options);
    }
    std::string Next() {  // "sender:text"
        uint8_t buffer[2048];
        ReceivedAppData got;
        Eventually([&] { return (got = net->ReceiveAppData(buffer)).result != NetResult::nothingReceived; });
        return std::to_string(got.sender) + ":" + std::string(AsNetText({buffer, got.length}));
    }
    std::string Table() {  // "index/id/kind/data " for each node
        table.clear();
        net->ReportAllNodeData();
        return table;
    }
    bool Shows(std::string_view wanted) {
        return Eventually([&] { return Table() == wanted; });
    }

    size_t Count(std::string_view part) const {
        const std::lock_guard lock(mutex);
        return std::ranges::count_if(notes,
                                     [&](const std::string& note) { return note.find(part) != note.npos; });
    }
    bool Hears(std::string_view part) const {
        return Eventually([&] { return Count(part) > 0; });
    }

    NetInterface* net = nullptr;
    std::atomic<double> now{0};   // s
    std::atomic<double> cost{0};  // s of the sender's allowance for each message to this host

  private:
    void Note(std::string text) {
        const std::lock_guard lock(mutex);
        notes.push_back(std::move(text));
    }
    double GetCost(NetBytes) override { return cost; }
    void Flooded(int node, std::string_view) override { Note("flooded by " + std::to_string(node)); }
    std::optional<SyncAnswer> GetSyncAnswer(int node) override { return SyncAnswer{100, {uint8_t(node)}}; }
    void JoinResult(bool ok, std::string_view host) override {
        Note((ok ? "joined " : "not joined ") + std::string(host));
    }
    void ConnectionClosed(std::string_view, std::string_view why) override {
        Note("closed: " + std::string(why));
    }
    void SystemMessage(std::string_view text, int) override { Note(std::string(text)); }
    void SessionUpdate(const SessionDesc& got) override {
        Note("session " + std::string(AsNetText(got.data)));
    }
    void NodeRemove(std::string_view, int node, int) override { Note("gone " + std::to_string(node)); }
    void SendFailure(int, NetBytes payload) override { Note("given up " + std::string(AsNetText(payload))); }
    void NodeData(int index, int node, NodeKind kind, NetBytes data) override {
        table += std::to_string(index) + "/" + std::to_string(node) + "/" + std::to_string(int(kind)) + "/" +
                 std::string(AsNetText(data)) + " ";
    }

    mutable std::mutex mutex;
    std::vector<std::string> notes;
    std::string table;
};
