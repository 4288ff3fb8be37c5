// What the command line asks of a network game.
#pragma once

#include <optional>
#include <string>
#include <string_view>

struct LaunchOptions {
    enum class Mode { none, dedicated, host, join };
    enum ServerDisplay { withPages, oneClick, noWindow };

    Mode mode = Mode::none;
    ServerDisplay serverDisplay = withPages;
    std::string password, gameName;
    std::string joinAddress;
    bool joinsByName = false;  // the address is the name of a listed server
    int maxPlayers = -1;       // -1: not given
    std::optional<int> port;
    bool queryDevelopment = false;

    [[nodiscard]] static LaunchOptions Parse(std::string_view text);
};

// The address as "host:port", with the usual port when it has none.
[[nodiscard]] std::string WithPort(std::string_view address, int usualPort);
