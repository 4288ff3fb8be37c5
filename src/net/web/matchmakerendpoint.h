// Where the matchmaking service is.
#pragma once

#include <cstdint>
#include <string>

struct MatchmakerEndpoint {
    std::string host;  // empty: there is none, and nobody is contacted
    uint16_t port = 80;
    double timeLimit = 20;  // s, for one request
};
