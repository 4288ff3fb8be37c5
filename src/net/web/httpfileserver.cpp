#include "net/web/httpfileserver.h"

#include <algorithm>
#include <utility>

#include "foundation/tracelog.h"
#include "net/web/urlencoding.h"

namespace wTavik {
namespace {

// The file goes out piece by piece, so a connection costs the same memory whatever it asks for.
class HTTP_Connection : public platform::Exchange {
  public:
    explicit HTTP_Connection(const HttpFileServer& owner) : server(owner) {}

    bool Take(std::string_view received) override {
        for (const char byte : received) {
            const HttpRequestParser::Result result = parser.Consume(byte);
            if (result == HttpRequestParser::Result::incomplete) continue;
            const HttpReply reply = result == HttpRequestParser::Result::complete
                                        ? server.HandleRequest(parser.request, file)
                                        : HttpReply::StockReply(HttpReply::badRequest);
            piece = reply.ToBuffers();
            bytesLeft = reply.status == HttpReply::ok ? file.GetSize() : 0;
            return true;
        }
        return false;
    }

    std::string_view NextPiece() override {
        constexpr uint64_t pieceSize = 65536;
        if (!std::exchange(replySent, true)) return piece;
        piece.resize(std::min(bytesLeft, pieceSize));
        if (!piece.empty()) piece.resize(file.Read(piece));
        bytesLeft -= piece.size();
        return piece;
    }

  private:
    const HttpFileServer& server;
    HttpRequestParser parser;
    platform::ConfinedFile file;
    std::string piece;
    bool replySent = false;
    uint64_t bytesLeft = 0;
};

}  // namespace
}  // namespace wTavik

namespace {

constexpr uint64_t megabyte = 1 << 20;

bool IsPlainPath(std::string_view path) {
    return path.starts_with('/') && path.find("..") == path.npos && path.find('\\') == path.npos &&
           path.find('\0') == path.npos;
}

std::string_view GetExtension(std::string_view path) {
    const size_t last = path.find_last_of("./");
    return path[last] == '.' ? path.substr(last + 1) : "";
}

}  // namespace

HttpFileServer::HttpFileServer(Settings given)
    : settings(std::move(given)),
      server([this] { return std::make_unique<wTavik::HTTP_Connection>(*this); }, settings.limits) {}

bool HttpFileServer::Listen() {
    const std::string error = server.Listen(settings.address, settings.port);
    if (!error.empty())
        TRACE(1, "The HTTP server cannot listen at %s:%d: %s", settings.address.c_str(), settings.port,
              error.c_str());
    return error.empty();
}

void HttpFileServer::Run() {
    if (const std::string error = server.Run(); !error.empty())
        TRACE(1, "The HTTP server has stopped: %s", error.c_str());
}

HttpReply HttpFileServer::HandleRequest(const HttpRequest& request, platform::ConfinedFile& file) const {
    std::optional<std::string> path = UrlDecode(request.uri);
    if (!path || !IsPlainPath(*path)) return HttpReply::StockReply(HttpReply::badRequest);
    if (path->ends_with('/')) *path += "index.html";
    if ((settings.isOffered && !settings.isOffered(*path)) || !file.Open(settings.documentRoot, *path) ||
        file.GetSize() >= settings.sizeLimit * megabyte)
        return HttpReply::StockReply(HttpReply::notFound);
    return HttpReply::ForContent(file.GetSize(), MimeTypeForExtension(GetExtension(*path)));
}
