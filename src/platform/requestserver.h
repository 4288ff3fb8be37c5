// A TCP server on one thread that reads one request from each connection, writes the answer and closes it.
// No peer can hold the thread or more than its share of the connections.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

namespace platform {

// What is said on one connection.
class Exchange {
  public:
    virtual ~Exchange() = default;
    [[nodiscard]] virtual bool Take(std::string_view received) = 0;  // true: enough, the answer follows
    [[nodiscard]] virtual std::string_view NextPiece() = 0;  // valid until the next call; empty at the end
};

struct ServerLimits {
    double requestTime = 15;  // s, for the whole request
    double pieceTime = 30;    // s, for each piece of the answer
    size_t connections = 256;
    size_t connectionsPerAddress = 32;
};

class RequestServer {
  public:
    using MakeExchange = std::function<std::unique_ptr<Exchange>()>;

    RequestServer(MakeExchange makeExchange, const ServerLimits& limits);
    ~RequestServer();  // not before Run has returned

    // Takes connections on a local address; an empty text means all of them, port 0 a free one. Gives what
    // went wrong, or an empty text.
    [[nodiscard]] std::string Listen(std::string_view address, uint16_t port);
    [[nodiscard]] uint16_t GetPort() const;
    [[nodiscard]] std::string Run();  // until Stop; gives what went wrong, or an empty text
    void Stop();                      // any thread, also before Run

  private:
    class Service;
    std::unique_ptr<Service> service;
};

}  // namespace platform
