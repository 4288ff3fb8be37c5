#include "multiplayer/session/netcommresponse.h"

#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "multiplayer/messages/messagerules.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/playertable.h"
#include "multiplayer/session/sessionchanges.h"

namespace {

constexpr int logLevel = 2, longestLine = 1024;

std::string GetTimeStamp() {
    const uint32_t ms = platform::TickCount();
    return FormatText("%3.3u:%2.2u:%2.2u.%3.3u", ms / 3'600'000, ms / 60'000 % 60, ms / 1000 % 60, ms % 1000);
}

}  // namespace

std::optional<SyncAnswer> NetCommResponse::GetSyncAnswer(int) {
    if (!inMainLoop || netComm->changes->IsRestartPending()) return std::nullopt;
    return SyncAnswer{game->GetContinuousSimTime(), {uint8_t(game->GetSession())}};
}

double NetCommResponse::GetCost(NetBytes appData) { return GetMessageCost(appData); }

void NetCommResponse::Flooded(int node, std::string_view address) {
    TRACE(1, "Node %d (%s) sends too much: what goes beyond is dropped", node, std::string(address).c_str());
}

void NetCommResponse::NodeData(int, int node, NodeKind kind, NetBytes data) {
    netComm->players->OnNodeData(node, kind, data);
}

void NetCommResponse::NodeRemove(std::string_view address, int node, int index) {
    Log("Node Remove: (address: %s nodeID=%d, Index=%d)", std::string(address).c_str(), node, index);
    const std::lock_guard held(departedLock);
    if (node >= 0 && node < maxNodes) departed[size_t(node)] = true;
}

bool NetCommResponse::HasDeparted(int node) const {
    const std::lock_guard held(departedLock);
    return departed[size_t(node)];
}

NodeSet NetCommResponse::TakeDeparted() {
    const std::lock_guard held(departedLock);
    return std::exchange(departed, {});
}

// --- the log: who joins and leaves, and what goes wrong -------------------------------------------

void NetCommResponse::Log(const char* format, ...) {
    if (TraceLog::level < logLevel) return;
    // The network thread must not wait for the log: when another thread writes, the line is dropped.
    const std::unique_lock held(logLock, std::chrono::system_clock::now() + std::chrono::milliseconds(1));
    if (!held) {
        ++missedLines;
        return;
    }
    va_list arguments;
    va_start(arguments, format);
    const std::string message = CopyStringN(FormatTextV(format, arguments), longestLine);
    va_end(arguments);
    if (message.empty()) return;

    const std::string path = MakePath(Folder::log, "NetCommResponse.txt");
    SmartFile file;
    if (!(logBegun ? file.OpenAppend(path) : file.OpenWrite(path))) return;
    if (!std::exchange(logBegun, true)) file.Puts("NetComm Response Object log file\n-----\n\n");
    file.Puts(GetTimeStamp() + " " + message + "\n");
}

void NetCommResponse::ReportMissedLines() const {
    if (missedLines == 0) return;
    const std::string rule(44, '?');
    TRACE(1, "%s", rule.c_str());
    TRACE(1, "NETCOMM:  %d Missed Log calls...", missedLines.load());
    TRACE(1, "%s", rule.c_str());
}

void NetCommResponse::JoinResult(bool ok, std::string_view host) {
    Log("Join %s @ %s", ok ? "OK" : "Fail", std::string(host).c_str());
}

void NetCommResponse::ConnectionClosed(std::string_view address, std::string_view reason) {
    Log("Connection Closed (%s) reason: %s", std::string(address).c_str(), std::string(reason).c_str());
}

void NetCommResponse::SystemMessage(std::string_view text, int level) {
    Log("System Message(%d): \"%s\"", level, std::string(text).c_str());
}
void NetCommResponse::SessionUpdate(const SessionDesc&) { Log("Session Update Received"); }

void NetCommResponse::SendFailure(int kind, NetBytes payload) {
    Log("Message Send Failure: Type=%d, Size=%d", kind, int(payload.size()));
}

void NetCommResponse::BufferFull(int node) {
    Log("!!!!!!!!!!!!!  BUFFER FULL ON SEND TO NODE %d !!!!!!!!!!!", node);
}

void NetCommResponse::QueryResponse(int index, std::string_view text) {
    Log("Query Response (index=%d, %s)", index, std::string(text).c_str());
}

void NetCommResponse::SessionQuery(std::string_view address) {
    Log("Session Query from %s", std::string(address).c_str());
}

void NetCommResponse::JoinRequest(std::string_view address) {
    Log("Join request from %s", std::string(address).c_str());
}

void NetCommResponse::NodeAdd(std::string_view name, std::string_view address) {
    Log("Node Add: \"%s\" @ %s", std::string(name).c_str(), std::string(address).c_str());
}
