#include "net/netinterface.h"

#include <algorithm>
#include <mutex>

#include "net/session/netmanager.h"

namespace {

constexpr uint32_t newestFormat = 1;

class NetInterfaceRegistry {
  public:
    ~NetInterfaceRegistry() {
        // At the end of the program the owners of these interfaces are gone: they must not be called any
        // more.
        for (const auto& net : living) net->GetManager().Silence();
    }
    NetInterface* Add(std::unique_ptr<NetInterface> net) {
        const std::lock_guard lock(mutex);
        return living.emplace_back(std::move(net)).get();
    }
    std::unique_ptr<NetInterface> Take(const NetInterface* net) {
        const std::lock_guard lock(mutex);
        const auto found = std::ranges::find(living, net, &std::unique_ptr<NetInterface>::get);
        if (found == living.end()) return nullptr;
        std::unique_ptr<NetInterface> taken = std::move(*found);
        living.erase(found);
        return taken;
    }

  private:
    std::mutex mutex;
    std::vector<std::unique_ptr<NetInterface>> living;
};

NetInterfaceRegistry registry;

}  // namespace

NetInterface* CreateNetInterface(const NetInterfaceParams& params) {
    if (params.format > newestFormat) return nullptr;
    std::unique_ptr<NetInterface> net(new NetInterface(params));
    if (!net->manager->OpenSockets()) return nullptr;
    net->manager->GetResponse().Attached();
    return registry.Add(std::move(net));
}

bool DestroyNetInterface(NetInterface*& net) {
    const std::unique_ptr<NetInterface> taken = registry.Take(net);
    if (!taken) return false;
    taken->GetManager().GetResponse().Detached();
    taken->GetManager().CloseSockets();  // while the pointer still serves the owner's callbacks
    net = nullptr;
    return true;
}

NetInterface::NetInterface(const NetInterfaceParams& params)
    : manager(std::make_unique<NetManager>(params)) {}
NetInterface::~NetInterface() = default;

void NetInterface::LeaveSession() { manager->LeaveSession(); }
NetSessionState NetInterface::GetSessionState() const { return manager->GetSessionState(); }
JoinFailure NetInterface::GetJoinFailure() const { return manager->GetJoinFailure(); }

void NetInterface::SetPassword(std::string_view password) { manager->rules.SetPassword(password); }
void NetInterface::AddBan(std::string_view address) { manager->rules.AddBan(address); }
void NetInterface::SetAcceptMode(AcceptMode mode) { manager->rules.SetAcceptMode(mode); }
AcceptMode NetInterface::GetAcceptMode() const { return manager->rules.GetAcceptMode(); }

SessionDesc NetInterface::GetSessionDesc() const { return manager->GetSessionDesc(); }
void NetInterface::SetSessionDesc(const SessionDesc& description) { manager->SetSessionDesc(description); }
bool NetInterface::SetLocalNodeData(NetBytes data) { return manager->SetLocalNodeData(data); }
std::vector<uint8_t> NetInterface::GetLocalNodeData() const { return manager->GetLocalNodeData(); }
int NetInterface::GetLocalNodeId() const { return manager->GetLocalNodeId(); }
int NetInterface::GetLocalNodeIndex() const { return manager->GetLocalNodeIndex(); }
void NetInterface::ReportAllNodeData() { manager->ReportAllNodeData(); }
uint32_t NetInterface::GetNodeAddress(int node) const { return manager->GetNodeAddress(node); }
bool NetInterface::RemoveNode(int node) { return manager->RemoveNode(node); }
void NetInterface::SetTrusted(int node, bool trusted) { manager->SetTrusted(node, trusted); }

NetResult NetInterface::SendAppData(NetBytes data, const SendParams* to, const SendOptions& options) {
    return to ? manager->SendAppData(data, *to, options)
              : manager->SendAppData(data, SendParams::ToAll(), options);
}
void NetInterface::FlushAppMessages(size_t minimumFill) { manager->FlushAppMessages(minimumFill); }
void NetInterface::SetMaxAppMessageSize(size_t size) { manager->SetMaxAppMessageSize(size); }
void NetInterface::SetNagle(bool coalesce) { manager->SetNagle(coalesce); }
ReceivedAppData NetInterface::ReceiveAppData(std::span<uint8_t> buffer) {
    return manager->ReceiveAppData(buffer);
}

void NetInterface::SendSyncRequest() { manager->SendSyncRequest(); }
std::optional<SyncResult> NetInterface::GetSyncResult() { return manager->GetSyncResult(); }
void NetInterface::DropSyncRequest() { manager->DropSyncRequest(); }

void NetInterface::SuspendThread() { manager->SuspendThread(); }
void NetInterface::ResumeThread() { manager->ResumeThread(); }
