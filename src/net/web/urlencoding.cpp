#include "net/web/urlencoding.h"

#include <charconv>
#include <cstdint>

#include "foundation/text.h"
#include "net/web/httpclient.h"
#include "platform/filename.h"

std::string UrlEncode(std::string_view text, std::string_view also) {
    constexpr std::string_view unsafe = " \"<>#{}|\\^~[]`";
    std::string encoded;
    for (const char c : text) {
        const bool plain = c >= ' ' && c <= '~' && unsafe.find(c) == unsafe.npos && also.find(c) == also.npos;
        encoded += plain ? std::string(1, c) : FormatText("%%%02x", uint8_t(c));
    }
    return encoded;
}

std::optional<std::string> UrlDecode(std::string_view uri) {
    std::string path;
    for (size_t i = 0; i < uri.size(); ++i) {
        if (uri[i] != '%') {
            path += uri[i] == '+' ? ' ' : uri[i];
            continue;
        }
        const std::string_view digits = uri.substr(i + 1, 2);
        uint8_t byte = 0;
        if (digits.size() < 2 ||
            std::from_chars(digits.data(), digits.data() + 2, byte, 16).ec != std::errc())
            return std::nullopt;
        path += char(byte);
        i += 2;
    }
    return path;
}

std::string HttpClient::EncodeFormBody(const Form& form) {
    std::string body;
    for (const auto& [name, value] : form)
        body += (body.empty() ? "" : "&") + name + "=" + UrlEncode(platform::Utf8Text(value), "%&=+/");
    return body;
}

std::string HttpClient::EncodePathValue(std::string_view value) {
    const bool namesFolder = value == "." || value == "..";
    return UrlEncode(platform::Utf8Text(value), namesFolder ? "." : "%&=+/?");
}
