// One web request, made directly (no proxy), without cookies, cache or redirection.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace platform {

struct WebLimits {
    double time = 20;                // s, for the whole exchange
    size_t replySize = 1 << 20;      // bytes
    std::function<bool()> wanted{};  // asked many times a second; false gives up
};

struct WebRequest {
    std::string url;  // http or https; certificates are verified
    std::string userAgent;
    std::vector<std::string> headers;  // "Name: value"
    std::optional<std::string> body;   // with one it is a POST
};

struct WebReply {
    int status = 0;
    int64_t contentLength = -1;  // as announced
    std::string body;
};

// None when no whole reply came within the limits.
[[nodiscard]] std::optional<WebReply> PerformWebRequest(const WebRequest& request, const WebLimits& limits);

}  // namespace platform
