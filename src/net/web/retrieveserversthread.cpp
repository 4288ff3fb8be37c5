#include "net/web/retrieveserversthread.h"

#include <algorithm>

#include "net/web/httpclient.h"
#include "net/web/json.h"

namespace wTavik {

namespace {
constexpr size_t maxListSize = 4 << 20;  // bytes; some thousands of servers
}

RetrieveServersThread::RetrieveServersThread() : Thread([this](Thread&) { Run(); }) {}

void RetrieveServersThread::SetMatchmaker(const MatchmakerEndpoint& endpoint) {
    const std::lock_guard lock(guard);
    request.matchmaker = endpoint;
}

void RetrieveServersThread::SetAccount(std::string_view email, std::string_view password) {
    const std::lock_guard lock(guard);
    request.email = email;
    request.password = password;
}

void RetrieveServersThread::SetQuery(std::string_view direction, std::string_view field,
                                     std::string_view comparison, std::string_view value) {
    const std::lock_guard lock(guard);
    request.direction = direction == "decend" ? "decend" : "ascend";  // the service's spelling
    request.field = field;
    request.comparison = comparison;
    request.value = value;
}

void RetrieveServersThread::SetFilterMode(std::string_view mode) {
    const std::lock_guard lock(guard);
    if (mode == "null" || mode == "inclusive" || mode == "exclusive") request.filterMode = mode;
}

void RetrieveServersThread::SetDevelopment(bool wanted) {
    const std::lock_guard lock(guard);
    request.development = wanted;
}

size_t RetrieveServersThread::GetCount() const {
    const std::lock_guard lock(guard);
    return listings.size();
}

std::optional<ServerListing> RetrieveServersThread::GetServer(size_t index) const {
    const std::lock_guard lock(guard);
    if (index >= listings.size()) return std::nullopt;
    return listings[index];
}

void RetrieveServersThread::Sort(SortField field, bool ascending) {
    const std::lock_guard lock(guard);
    std::ranges::sort(listings, [&](const ServerListing& a, const ServerListing& b) {
        return ascending ? LessForSort(a, b, field) : LessForSort(b, a, field);
    });
}

void RetrieveServersThread::Clear() {
    const std::lock_guard lock(guard);
    listings.clear();
}

std::string RetrieveServersThread::Request::GetPath() const {
    const auto encode = HttpClient::EncodePathValue;
    if (development)
        return "/Servers/Development/" + (field == "server_name" && !value.empty() ? encode(value) : "any/");
    const bool filtered = !field.empty() && !comparison.empty() && !value.empty();
    const std::string filter =
        filtered ? "/" + encode(field) + "/" + encode(comparison) + "/" + encode(value) + "/"
                 : "/server_name/is/any/";
    return "/Servers/Query/0/0/" + direction + filter + filterMode + "/";
}

void RetrieveServersThread::Run() {
    // The list is cleared before `Enter`, which lets `Start` return: so the caller never sees the old one.
    std::unique_lock lock(guard);
    listings.clear();
    const Request asked = request;
    lock.unlock();
    if (!Enter()) return;

    HttpClient client({asked.matchmaker.timeLimit, maxListSize, [this] { return IsRunning(); }});
    if (client.Connect(asked.matchmaker.host, asked.matchmaker.port) &&
        client.Post(asked.GetPath(), {{"email", asked.email}, {"password", asked.password}}) && KeepRunning())
        ReadList(client.ReadAll());
    Leave();
}

void RetrieveServersThread::ReadList(std::string_view reply) {
    JSON_Parser parser;
    if (!parser.ParseJson(Widen(reply.substr(0, reply.find('\0')))) || parser.Size() != 1) return;
    const auto* entries = parser.Get<JSON_Array>(0);
    for (size_t i = 0; entries && i < entries->Size(); ++i) {
        const auto* entry = entries->Get<JSON_Object>(i);
        const auto* fields = entry ? entry->Get<JSON_Object>("fields") : nullptr;
        std::optional<ServerListing> listing = fields ? ServerListing::FromFields(*fields) : std::nullopt;
        const std::lock_guard lock(guard);
        if (listing) listings.push_back(std::move(*listing));
    }
}

}  // namespace wTavik
