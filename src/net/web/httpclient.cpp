#include "net/web/httpclient.h"

#include <algorithm>
#include <cctype>
#include <utility>

#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "net/web/urlencoding.h"
#include "platform/sockets.h"

namespace {

constexpr const char* userAgent = "OXA wTavik 0.01";
constexpr uint16_t securePort = 443;

bool IsKnownStatus(int code) {
    static constexpr std::pair<int, int> ranges[] = {{100, 101}, {200, 206}, {300, 305}, {307, 307},
                                                     {400, 415}, {449, 449}, {500, 505}};
    return std::ranges::any_of(ranges,
                               [&](auto range) { return code >= range.first && code <= range.second; });
}

}  // namespace

bool HttpClient::Connect(std::string_view host, uint16_t port) {
    Close();
    const auto belongsToName = [](unsigned char c) {
        return std::isalnum(c) || c == '.' || c == '-' || c == '_';
    };
    if (host.empty() || !std::ranges::all_of(host, belongsToName)) return false;
    origin = (port == securePort ? "https://" : "http://") + std::string(host) + ":" + std::to_string(port);
    return true;
}

bool HttpClient::ConnectAddress(uint32_t address, uint16_t port) {
    return Connect(platform::AddressText(address), port);
}

bool HttpClient::Close() {
    reply.reset();
    return !std::exchange(origin, "").empty();
}

bool HttpClient::Get(std::string_view path) { return Send(path, {"Accept: text/plain"}, std::nullopt); }

bool HttpClient::Post(std::string_view path, const Form& form) {
    return Send(path, {"Accept: text/*", "Content-Type: application/x-www-form-urlencoded"},
                EncodeFormBody(form));
}

bool HttpClient::Send(std::string_view path, std::vector<std::string> headers,
                      std::optional<std::string> body) {
    if (origin.empty()) {
        TRACE(2, "HTTP request without a connection");
        return false;
    }
    headers.emplace_back("Pragma: no-cache");
    const std::string url = origin + (path.starts_with('/') ? "" : "/") + UrlEncode(path, "");
    reply = platform::PerformWebRequest({url, userAgent, std::move(headers), std::move(body)}, limits);
    position = 0;
    return reply.has_value();
}

int HttpClient::GetStatusCode() const { return reply && IsKnownStatus(reply->status) ? reply->status : -1; }
int64_t HttpClient::GetContentLength() const { return reply ? reply->contentLength : -1; }

int HttpClient::Read(std::span<char> buffer) {
    if (!reply || buffer.empty()) return -1;
    const size_t count = reply->body.copy(buffer.data(), buffer.size(), position);
    position += count;
    return int(count);
}

std::string HttpClient::ReadAll() {
    return reply ? reply->body.substr(std::exchange(position, reply->body.size())) : "";
}
