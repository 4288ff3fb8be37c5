#include "net/web/httpserverrequest.h"

#include <charconv>
#include <cstdint>

namespace {

constexpr std::string_view protocolName = "HTTP/";

bool IsCtl(unsigned char byte) { return byte <= 31 || byte == 127; }
bool IsTspecial(char byte) {
    return std::string_view("()<>@,;:\\\"/[]?={} \t").find(byte) != std::string_view::npos;
}
bool IsToken(char byte) { return uint8_t(byte) <= 127 && !IsCtl(byte) && !IsTspecial(byte); }
bool IsBlank(char byte) { return byte == ' ' || byte == '\t'; }

// Each function adds the byte to the text when it is of the function's kind, and says whether it is.
bool AddToken(std::string& text, char byte) {
    if (IsToken(byte)) text += byte;
    return IsToken(byte);
}
bool AddText(std::string& text, char byte) {
    if (!IsCtl(byte)) text += byte;
    return !IsCtl(byte);
}
bool AddDigit(int& version, char byte) {
    constexpr int tooLarge = 1000000;
    if (byte < '0' || byte > '9' || version >= tooLarge) return false;
    version = version * 10 + (byte - '0');
    return true;
}

}  // namespace

HttpRequestParser::Result HttpRequestParser::Consume(char byte) {
    if (++size > maxRequestSize)
        state = State::bad;
    else
        state = state < State::lineEnd ? ReadRequestLine(byte) : ReadHeaders(byte);
    return state == State::complete ? Result::complete
           : state == State::bad    ? Result::bad
                                    : Result::incomplete;
}

HttpRequestParser::State HttpRequestParser::ReadRequestLine(char byte) {
    using enum State;
    switch (state) {
        case method:
            if (byte == ' ') return uri;
            [[fallthrough]];
        case methodStart:
            return AddToken(request.method, byte) ? method : bad;
        case uri:
            if (byte == ' ') return protocol;
            return AddText(request.uri, byte) ? uri : bad;
        case protocol:
            if (byte != protocolName[protocolMatched]) return bad;
            return ++protocolMatched == protocolName.size() ? majorStart : protocol;
        case major:
            if (byte == '.') return minorStart;
            [[fallthrough]];
        case majorStart:
            return AddDigit(request.majorVersion, byte) ? major : bad;
        case minor:
            if (byte == '\r') return lineEnd;
            [[fallthrough]];
        case minorStart:
            return AddDigit(request.minorVersion, byte) ? minor : bad;
        default:
            return bad;
    }
}

HttpRequestParser::State HttpRequestParser::ReadHeaders(char byte) {
    using enum State;
    switch (state) {
        case lineEnd:
            return byte == '\n' ? lineStart : bad;
        case lineStart:
            if (byte == '\r') return lastLineEnd;
            if (IsBlank(byte) && !request.headers.empty()) return continuation;
            return AddToken(request.headers.emplace_back().name, byte) ? headerName : bad;
        case headerName:
            if (byte == ':') return beforeValue;
            return AddToken(request.headers.back().name, byte) ? headerName : bad;
        case beforeValue:
            return byte == ' ' ? headerValue : bad;
        case continuation:
            if (IsBlank(byte)) return continuation;
            [[fallthrough]];
        case headerValue:
            if (byte == '\r') return lineEnd;
            return AddText(request.headers.back().value, byte) ? headerValue : bad;
        case lastLineEnd:
            return byte == '\n' ? complete : bad;
        default:
            return bad;
    }
}
