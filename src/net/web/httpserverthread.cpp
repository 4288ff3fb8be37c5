#include "net/web/httpserverthread.h"

namespace wTavik {

HTTP_ServerThread::HTTP_ServerThread() : Thread([this](Thread&) { Run(); }) {}

bool HTTP_ServerThread::StartServer(const HttpFileServer::Settings& settings) {
    if (IsRunning()) return false;
    StopServer();
    documentRoot = settings.documentRoot;
    server = std::make_unique<HttpFileServer>(settings);
    if (server->Listen()) return Start();
    server.reset();
    return false;
}

void HTTP_ServerThread::StopServer() {
    if (server) server->Stop();
    Stop();
    server.reset();
}

void HTTP_ServerThread::Run() {
    if (!Enter()) return;
    server->Run();
    Leave();
}

}  // namespace wTavik
