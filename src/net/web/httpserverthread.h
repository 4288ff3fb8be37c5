// Runs the file server until it is stopped.
#pragma once

#include "foundation/thread.h"
#include "net/web/httpfileserver.h"

namespace wTavik {

class HTTP_ServerThread : private tTavik::Thread {
  public:
    HTTP_ServerThread();
    ~HTTP_ServerThread() override { StopServer(); }

    // False when a server runs already, or when the address or the port cannot be used.
    [[nodiscard]] bool StartServer(const HttpFileServer::Settings& settings);
    void StopServer();
    using Thread::IsRunning;
    [[nodiscard]] uint16_t GetPort() const { return server ? server->GetPort() : 0; }
    [[nodiscard]] const std::string& GetDocumentRoot() const { return documentRoot; }

  private:
    void Run();

    std::string documentRoot;
    std::unique_ptr<HttpFileServer> server;
};

}  // namespace wTavik
