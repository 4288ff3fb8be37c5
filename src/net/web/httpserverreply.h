// What the file server answers.
#pragma once

#include <cstdint>

#include "net/web/httpserverrequest.h"

struct HttpReply {
    enum Status { ok = 200, badRequest = 400, notFound = 404 };

    int status = ok;
    std::vector<HttpHeader> headers;
    std::string content;

    [[nodiscard]] static HttpReply StockReply(int status);
    // The head of a reply whose content is sent after it.
    [[nodiscard]] static HttpReply ForContent(uint64_t size, std::string_view type);
    [[nodiscard]] std::string ToBuffers() const;  // as it travels
};

[[nodiscard]] std::string_view MimeTypeForExtension(std::string_view extension);
