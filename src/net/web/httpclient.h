// Asks one host, one request at a time: Connect, Get or Post, then the status and Read. For one thread at a
// time.
#pragma once

#include <span>
#include <string_view>

#include "platform/webclient.h"

class HttpClient {
  public:
    using Form = std::vector<std::pair<std::string, std::string>>;  // names and values

    // A request takes a bounded time and memory. A worker passes `wanted`, so that stopping it is quick.
    explicit HttpClient(platform::WebLimits requestLimits = {}) : limits(std::move(requestLimits)) {}

    // Only notes the host; false when the text is no host name. Port 443 means HTTPS.
    [[nodiscard]] bool Connect(std::string_view host, uint16_t port);
    [[nodiscard]] bool ConnectAddress(uint32_t address, uint16_t port);  // first octet in the lowest bits
    bool Close();                                                        // false when it was not connected

    // True when a whole reply has come. Parts of a path that people have chosen need EncodePathValue.
    [[nodiscard]] bool Get(std::string_view path);
    [[nodiscard]] bool Post(std::string_view path, const Form& form);

    // The status, the length and `Read` give -1 without a reply.
    [[nodiscard]] int GetStatusCode() const;         // also -1 for an unusual one
    [[nodiscard]] int64_t GetContentLength() const;  // also -1 when none was announced
    int Read(std::span<char> buffer);                // the bytes read, 0 at the end
    [[nodiscard]] std::string ReadAll();             // the rest of the body

    // Texts travel as UTF-8.
    [[nodiscard]] static std::string EncodeFormBody(const Form& form);
    [[nodiscard]] static std::string EncodePathValue(std::string_view value);

  private:
    bool Send(std::string_view path, std::vector<std::string> headers, std::optional<std::string> body);

    platform::WebLimits limits;
    std::string origin;  // "http://host:port"; empty when closed
    std::optional<platform::WebReply> reply;
    size_t position = 0;  // of the next `Read` in the reply's body
};
