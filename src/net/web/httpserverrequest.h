// A request to the file server, and the parser that builds it byte by byte as it arrives.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct HttpHeader {
    std::string name, value;
};

struct HttpRequest {
    std::string method, uri;
    int majorVersion = 0, minorVersion = 0;
    std::vector<HttpHeader> headers;
};

class HttpRequestParser {
  public:
    enum class Result { incomplete, complete, bad };
    static constexpr size_t maxRequestSize = 16384;  // bytes

    HttpRequest request;

    [[nodiscard]] Result Consume(char byte);

  private:
    enum class State {
        methodStart,
        method,
        uri,
        protocol,
        majorStart,
        major,
        minorStart,
        minor,
        lineEnd,
        lineStart,
        continuation,
        headerName,
        beforeValue,
        headerValue,
        lastLineEnd,
        complete,
        bad
    };
    State ReadRequestLine(char byte);
    State ReadHeaders(char byte);

    State state = State::methodStart;
    size_t size = 0;
    size_t protocolMatched = 0;  // characters
};
