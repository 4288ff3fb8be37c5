// The file server from which other players fetch a host's details and its mod package. It answers one request
// on each connection, whatever its method, with a regular file below its root or with an error page.
#pragma once

#include "net/web/httpserverreply.h"
#include "platform/confinedfile.h"
#include "platform/requestserver.h"

class HttpFileServer {
  public:
    struct Settings {
        std::string address;  // empty: every local one
        uint16_t port = 0;    // 0: a free one
        std::string documentRoot;
        uint32_t sizeLimit = 10;  // MB; files of this size and more are not found
        // Asked, on the server's thread, for each path ("/name"). Without it every file is offered.
        std::function<bool(std::string_view)> isOffered{};
        platform::ServerLimits limits{};
    };

    explicit HttpFileServer(Settings given);

    [[nodiscard]] bool Listen();  // false, with a line in the log, when address or port are not to be had
    [[nodiscard]] uint16_t GetPort() const { return server.GetPort(); }
    void Run();                     // until Stop
    void Stop() { server.Stop(); }  // any thread

    // With status 200 the file is open, and its bytes belong after the reply's.
    [[nodiscard]] HttpReply HandleRequest(const HttpRequest& request, platform::ConfinedFile& file) const;

  private:
    const Settings settings;
    platform::RequestServer server;
};
