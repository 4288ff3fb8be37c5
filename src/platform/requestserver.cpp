/*
 * Serves connections with asynchronous operations on the one thread that runs the io_context. An
 * accepted socket becomes a Connection with an Exchange of its own: received bytes go to Take
 * until it has enough, then the pieces of NextPiece are written one after the other, and at last
 * input is read and dropped until the peer closes. A timer closes the socket when one of these
 * phases takes too long. Listen has to succeed before Run, which would otherwise find no work and
 * return at once.
 */
#include "platform/requestserver.h"

#include <asio/io_context.hpp>
#include <asio/ip/tcp.hpp>
#include <asio/steady_timer.hpp>
#include <asio/write.hpp>

#include <algorithm>
#include <array>
#include <chrono>
#include <vector>

namespace platform {

namespace {

using asio::ip::tcp;

std::chrono::milliseconds Duration(double seconds) {
    return std::chrono::milliseconds(int64_t(seconds * 1000));
}

// A connection. It lives as long as one of its reads or writes is under way.
class Connection : public std::enable_shared_from_this<Connection> {
  public:
    Connection(tcp::socket accepted, asio::ip::address from, std::unique_ptr<Exchange> talk,
               const ServerLimits& serverLimits)
        : peer(std::move(from)),
          socket(std::move(accepted)),
          deadline(socket.get_executor()),
          exchange(std::move(talk)),
          limits(serverLimits) {}

    // Serves both the request and, called by Finish, the wait for the peer to close. Read does not
    // renew the deadline, so a peer that sends single bytes gains no time by it.
    void Start() {
        Allow(limits.requestTime);
        Read();
    }

    const asio::ip::address peer;

  private:
    void Allow(double seconds) {
        // Setting a new time cancels the pending wait, whose handler then gets an error and leaves
        // the socket open. The handler holds only a weak pointer, as the timer would otherwise
        // keep a finished connection alive until its deadline.
        deadline.expires_after(Duration(seconds));
        deadline.async_wait([weak = weak_from_this()](std::error_code error) {
            if (const auto self = weak.lock(); self && !error) self->socket.close(error);
        });
    }
    void Read() {
        // The shared pointer in the handler is what keeps the connection alive. After an error or
        // the end of the stream nothing new is started, so the object goes and its socket closes.
        socket.async_read_some(asio::buffer(buffer),
                               [self = shared_from_this()](std::error_code error, size_t count) {
                                   if (!error) self->HandleRead(count);
                               });
    }
    void HandleRead(size_t count) {
        // After Finish there is no exchange, and whatever still arrives is dropped here.
        if (exchange && exchange->Take({buffer.data(), count}))
            Write();
        else
            Read();
    }
    void Write() {
        const std::string_view piece = exchange->NextPiece();
        if (piece.empty()) return Finish();
        // Every piece gets its own time, so a long answer may take longer than pieceTime as a
        // whole. The next piece is asked for only when this one is written, as it stays valid no
        // longer.
        Allow(limits.pieceTime);
        asio::async_write(socket, asio::buffer(piece),
                          [self = shared_from_this()](std::error_code error, size_t) {
                              if (!error) self->Write();
                          });
    }
    // Reads on until the peer closes. Closing while bytes are unread would reset the stream, and could cost
    // the peer the end of its answer.
    void Finish() {
        exchange.reset();
        std::error_code ignored;
        socket.shutdown(tcp::socket::shutdown_send, ignored);
        Start();
    }

    tcp::socket socket;
    asio::steady_timer deadline;
    std::unique_ptr<Exchange> exchange;  // none once the answer is sent
    const ServerLimits limits;
    std::array<char, 8192> buffer;
};

}  // namespace

class RequestServer::Service {
  public:
    Service(MakeExchange make, const ServerLimits& serverLimits)
        : makeExchange(std::move(make)), limits(serverLimits) {}

    void Listen(std::string_view address, uint16_t wantedPort) {
        const tcp::endpoint endpoint(Resolve(address), wantedPort);
        acceptor.open(endpoint.protocol());
        acceptor.set_option(tcp::acceptor::reuse_address(true));
        acceptor.bind(endpoint);
        acceptor.listen();
        // Port 0 lets the system choose, so the real number is read back for GetPort.
        port = acceptor.local_endpoint().port();
        StartAccept();
    }

    // Stands before the acceptor and the timer, which are built on it and must be destroyed before
    // it.
    asio::io_context context;
    uint16_t port = 0;

  private:
    asio::ip::address Resolve(std::string_view address) {
        if (address.empty()) return asio::ip::address_v4::any();
        std::error_code error;
        // A numeric address needs no look-up. A name that cannot be resolved throws, and
        // RequestServer::Listen returns the message.
        const asio::ip::address numeric = asio::ip::make_address(address, error);
        if (!error) return numeric;
        return tcp::resolver(context)
            .resolve(address, "0", tcp::resolver::address_configured)
            .begin()
            ->endpoint()
            .address();
    }
    void StartAccept() {
        acceptor.async_accept([this](std::error_code error, tcp::socket socket) {
            if (!error) {
                HandleAccept(std::move(socket));
                return StartAccept();
            }
            // Most likely the process is out of descriptors, and would be again at once.
            constexpr double breath = 0.1;  // s
            pause.expires_after(Duration(breath));
            pause.async_wait([this](std::error_code) { StartAccept(); });
        });
    }
    void HandleAccept(tcp::socket socket) {
        std::error_code error;
        const asio::ip::address peer = socket.remote_endpoint(error).address();
        // Has to come first: the count below uses the result of lock() unchecked, and dead entries
        // would use up the limit.
        std::erase_if(connections, [](const auto& connection) { return connection.expired(); });
        const size_t ofPeer = std::ranges::count_if(
            connections, [&](const auto& connection) { return connection.lock()->peer == peer; });
        // Returning destroys the socket, which closes the connection without an answer.
        if (error || connections.size() >= limits.connections || ofPeer >= limits.connectionsPerAddress)
            return;
        const auto connection = std::make_shared<Connection>(std::move(socket), peer, makeExchange(), limits);
        connections.push_back(connection);
        connection->Start();
    }

    tcp::acceptor acceptor{context};
    asio::steady_timer pause{context};
    std::vector<std::weak_ptr<Connection>> connections;
    const MakeExchange makeExchange;
    const ServerLimits limits;
};

RequestServer::RequestServer(MakeExchange makeExchange, const ServerLimits& limits)
    : service(std::make_unique<Service>(std::move(makeExchange), limits)) {}

RequestServer::~RequestServer() = default;

std::string RequestServer::Listen(std::string_view address, uint16_t port) try {
    service->Listen(address, port);
    return {};
} catch (const std::exception& error) {
    return error.what();
}

uint16_t RequestServer::GetPort() const { return service->port; }

std::string RequestServer::Run() try {
    service->context.run();
    return {};
} catch (const std::exception& error) {
    return error.what();
}

// The context stays stopped, so a Run that begins after this returns at once.
void RequestServer::Stop() { service->context.stop(); }

}  // namespace platform
