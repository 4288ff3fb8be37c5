// Stands in for the matchmaking service, or any other web server, request by request.
#pragma once

#include "loopback.h"

struct ServiceDouble : RawListener {
    // Waits for a request, answers it, and returns what was asked.
    std::string Answer(const std::string& body, const std::string& status = "200 OK") {
        RawTcp peer = Next();
        Eventually([&] { return peer.Poll(), IsWhole(peer.received); });
        peer.Send("HTTP/1.1 " + status + "\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n" +
                  body);
        return peer.received;
    }
    static bool IsWhole(const std::string& request) {
        const size_t end = request.find("\r\n\r\n"), length = request.find("Content-Length: ");
        return end != request.npos && (length == request.npos ||
                                       request.size() >= end + 4 + std::stoul(request.substr(length + 16)));
    }
};

// A server in the list. The first of two equal keys counts, so `changes` overrule the rest.
inline std::string Entry(const std::string& changes) {
    return R"({"fields": {)" + changes +
           R"(, "lan_ip": "10.0.0.2", "lan_query_port": 1, "lan_join_port": 2, "wan_ip": "bad", "wan_query_port": 3,
        "wan_join_port": 54297, "mod_name": "M", "track_name": "T", "has_password": 0, "is_closed": true,
        "mod_signature": "s", "mod_id": "i", "mod_version": "v", "mod_status_code": "c", "mod_status_msg": "m",
        "version": "1.0849", "session": 10, "cur_players": 8, "max_players": 20, "in_development": false}})";
}
