#include "net/web/httpserverreply.h"

#include <algorithm>

#include "foundation/text.h"

namespace {

struct StatusRow {
    int code;
    const char* reason;
    const char* heading = reason;
};

const StatusRow& FindStatus(int code) {
    static constexpr StatusRow rows[] = {
        {500, "Internal Server Error"},  // also for a status without a row
        {200, "OK"},
        {201, "Created"},
        {202, "Accepted"},
        {204, "No Content", "Content"},
        {300, "Multiple Choices"},
        {301, "Moved Permanently"},
        {302, "Moved Temporarily"},
        {304, "Not Modified"},
        {400, "Bad Request"},
        {401, "Unauthorized"},
        {403, "Forbidden"},
        {404, "Not Found"},
        {501, "Not Implemented"},
        {502, "Bad Gateway"},
        {503, "Service Unavailable"},
    };
    const StatusRow* found = std::ranges::find(rows, code, &StatusRow::code);
    return found != std::end(rows) ? *found : rows[0];
}

}  // namespace

HttpReply HttpReply::ForContent(uint64_t size, std::string_view type) {
    return {ok, {{"Content-Length", std::to_string(size)}, {"Content-Type", std::string(type)}}, {}};
}

HttpReply HttpReply::StockReply(int status) {
    const StatusRow& row = FindStatus(status);
    const std::string page =
        status == ok ? ""
                     : FormatText("<html><head><title>%s</title></head><body><h1>%d %s</h1></body></html>",
                                  row.reason, row.code, row.heading);
    return {status, ForContent(page.size(), "text/html").headers, page};
}

std::string HttpReply::ToBuffers() const {
    const StatusRow& row = FindStatus(status);
    std::string bytes = FormatText("HTTP/1.0 %d %s\r\n", row.code, row.reason);
    for (const HttpHeader& header : headers) bytes += header.name + ": " + header.value + "\r\n";
    return bytes + "\r\n" + content;
}

std::string_view MimeTypeForExtension(std::string_view extension) {
    static constexpr std::pair<std::string_view, std::string_view> types[] = {
        {"gif", "image/gif"},  {"htm", "text/html"}, {"html", "text/html"},
        {"jpg", "image/jpeg"}, {"png", "image/png"}, {"kvmod", "application/zip"}};
    for (const auto& [known, type] : types)
        if (known == extension) return type;
    return "text/plain";
}
