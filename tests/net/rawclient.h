// A client made of plain sockets, and the bytes of the session protocol.
#pragma once

#include "testnode.h"

inline const std::string handshakeTag = "<<BNWsock>> ";

inline std::string Little(uint16_t number) { return {char(number), char(number >> 8)}; }
inline std::string Big(uint16_t number) { return {char(number >> 8), char(number)}; }
inline std::string Frame(int kind, const std::string& payload) {
    return Little(uint16_t(kind * 4096 + payload.size())) + payload;
}
inline std::string ImplData(uint16_t port, const char* address = "7f000001") {
    return Hex("10 40 02 00") + Little(port) + Hex(address) + std::string(8, '\0');
}
inline const std::string joinRequest = Hex("11 10") + std::string(17, '\0');

struct RawClient {
    const uint16_t hostPort;
    RawUdp udp;
    uint16_t tcpPort = 0;
    RawTcp tcp;

    explicit RawClient(const TestNode& host) : hostPort(host.Port()) { Connect(); }
    void Connect() {  // may be called again, to connect anew from the same address
        udp.Send(handshakeTag + "TCPReqnApp 1.0", hostPort);
        tcpPort = uint16_t(std::stoi(udp.Next().substr(handshakeTag.size() + 8)));
        tcp = RawTcp(tcpPort);
    }
    void Join() { JoinAs(udp.Port()); }
    void JoinAs(uint16_t port) {
        tcp.Send(ImplData(port) + joinRequest);
        while (!tcp.ended && !tcp.NextFrame().starts_with(Hex("02 20"))) {
        }
    }
    void SendUdp(const std::string& bytes) { udp.Send(bytes, hostPort); }
    std::string NextBut(int kind) {  // the next frame that is not of this kind
        std::string frame;
        do frame = tcp.NextFrame();
        while (frame.size() >= 2 && uint8_t(frame[1]) >> 4 == kind);
        return frame;
    }
};
