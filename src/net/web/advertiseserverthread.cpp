#include "net/web/advertiseserverthread.h"

#include <charconv>
#include <limits>

#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "net/web/httpclient.h"

namespace wTavik {

namespace {

constexpr size_t maxAnswerSize = 65536;  // bytes
constexpr uint32_t noInterval = 90000;   // the service's way to say that it wants no further cycle
constexpr int statusOk = 200;

std::optional<uint32_t> ReadLeadingNumber(std::string_view text) {
    text = TrimBlanks(text);
    uint32_t number = 0;
    const std::errc error = std::from_chars(text.data(), text.data() + text.size(), number).ec;
    if (error == std::errc::invalid_argument) return std::nullopt;
    return error == std::errc() ? number : std::numeric_limits<uint32_t>::max();
}

std::string GetRegistrationPath(const ServerListing& server) {
    return FormatText("/Servers/Pong/%u/%u/%u/%u/%u/%u/", server.wanAddress, server.wanJoinPort,
                      server.wanQueryPort, server.lanAddress, server.lanJoinPort, server.lanQueryPort);
}

HttpClient::Form GetRegistrationForm(const ServerListing& server) {
    const auto word = [](bool flag) { return flag ? "True" : "False"; };
    return {{"server_name", server.serverName},
            {"http_port", std::to_string(server.httpPort)},
            {"package_name", server.packageName},
            {"mod_name", server.modName},
            {"track_name", server.trackName},
            {"has_pass", word(server.hasPassword)},
            {"is_closed", word(server.isClosed)},
            {"mod_sig", server.modSignature},
            {"mod_id", server.modId},
            {"mod_version", server.modVersion},
            {"version", FormatText("%g", server.GetVersion())},
            {"session", std::to_string(server.session)},
            {"max_players", std::to_string(server.maxPlayers)},
            {"cur_players", std::to_string(server.currentPlayers)},
            {"in_development", word(server.inDevelopment)},
            {"is_anonymous", word(server.isAnonymous)}};
}

}  // namespace

AdvertiseServerThread::AdvertiseServerThread() : Thread([this](Thread&) { Run(); }) {}

void AdvertiseServerThread::SetMatchmaker(const MatchmakerEndpoint& endpoint) {
    const std::lock_guard lock(guard);
    matchmaker = endpoint;
}

void AdvertiseServerThread::SetDocumentRoot(std::string_view folder) {
    const std::lock_guard lock(guard);
    documentFolder = folder;
    if (!folder.empty() && !folder.ends_with('\\')) documentFolder += '\\';
}

std::string AdvertiseServerThread::GetStatus() const {
    const std::lock_guard lock(guard);
    return status;
}

AdvertiseServerThread::LockedListing::~LockedListing() {
    const std::lock_guard offer(owner.offerGuard);
    owner.offeredPackage = owner.listing.packageName;
}

bool AdvertiseServerThread::IsOffered(std::string_view path) const {
    const std::lock_guard lock(offerGuard);
    const std::string_view name = path.substr(1);
    return TextEqualNoCase(name, ServerDetails::fileName) || TextEqualNoCase(name, offeredPackage);
}

void AdvertiseServerThread::Run() {
    if (!Enter()) return;
    while (RunCycle() && KeepRunning()) {
    }
    if (IsRunning()) {
        const std::lock_guard lock(guard);
        status = "Could not connect to matchmaker.";
    }
    Leave();
}

bool AdvertiseServerThread::RunCycle() {
    std::unique_lock lock(guard);
    const MatchmakerEndpoint service = matchmaker;
    lock.unlock();
    HttpClient client({service.timeLimit, maxAnswerSize, [this] { return IsRunning(); }});
    if (!client.Connect(service.host, service.port) || !Ping(client)) return false;
    const std::optional<int> interval = Register(client);
    if (!interval) return false;
    WriteDetails();
    SetWaitInterval(*interval);
    return true;
}

bool AdvertiseServerThread::Ping(HttpClient& client) {
    if (!client.Get("/Servers/Ping/")) return false;
    const std::optional<uint32_t> address = ReadLeadingNumber(client.ReadAll());
    const std::lock_guard lock(guard);
    if (address) listing.wanAddress = *address;
    return address.has_value();
}

std::optional<int> AdvertiseServerThread::Register(HttpClient& client) {
    std::unique_lock lock(guard);
    const ServerListing server = listing;
    lock.unlock();
    if (!client.Post(GetRegistrationPath(server), GetRegistrationForm(server))) return std::nullopt;

    // The service answers with a message for the operator, a line feed, and the interval.
    const std::string answer = client.ReadAll();
    const size_t lineEnd = answer.find('\n');
    if (client.GetStatusCode() != statusOk || lineEnd == 0 || lineEnd == answer.npos) return std::nullopt;
    const uint32_t interval = ReadLeadingNumber(answer.substr(lineEnd)).value_or(0);
    if (interval == noInterval) return std::nullopt;
    lock.lock();
    status = answer.substr(0, lineEnd);
    return int(std::min<uint32_t>(interval, std::numeric_limits<int>::max()));
}

void AdvertiseServerThread::WriteDetails() {
    std::unique_lock lock(guard);
    if (listing.httpPort == 0 || documentFolder.empty()) return;
    const std::string path = documentFolder + std::string(ServerDetails::fileName);
    const std::string json = listing.details.ToJson();
    lock.unlock();
    if (!WriteBinaryFile(path, json)) TRACE(3, "Could not write %s", path.c_str());
}

}  // namespace wTavik
