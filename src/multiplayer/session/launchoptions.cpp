#include "multiplayer/session/launchoptions.h"

#include <algorithm>

#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/commandline.h"

namespace {

constexpr size_t nowhere = std::string_view::npos;
constexpr int longestPassword = 15, longestGivenGameName = 63, longestAddress = 79;
constexpr int fewestPlayers = 2, mostPlayers = 104;

// The value of an option, which may be in any letter case. The value's quotes may be missing, since a shell
// takes them away.
std::optional<std::string> FindValue(std::string_view text, std::string_view option) {
    const size_t at = FindTextNoCase(text, option);
    if (at == nowhere) return std::nullopt;
    return FindOptionValue(text.substr(at), text.substr(at, option.size()));
}

int ToNumber(std::string_view text) {
    return int(std::clamp(std::strtoll(std::string(text).c_str(), nullptr, 10), -1'000'000ll, 1'000'000ll));
}

void ReadJoinAddress(std::string_view value, LaunchOptions& options) {
    constexpr std::string_view link = "kv2://";
    value = TrimBlanks(value);
    options.joinsByName = value.starts_with('=');
    if (options.joinsByName) value.remove_prefix(1);
    const bool quoted = value.starts_with('"');
    if (quoted) value.remove_prefix(1);
    value = value.substr(0, value.find(quoted ? '"' : ' '));
    if (const size_t at = FindTextNoCase(value, link); at != nowhere) value.remove_prefix(at + link.size());
    if (!options.joinsByName) value = value.substr(0, value.find_first_of(" /"));
    options.joinAddress = CopyStringN(value, longestAddress);
}

void ReadMode(std::string_view text, LaunchOptions& options) {
    const auto has = [&](std::string_view option) { return FindTextNoCase(text, option) != nowhere; };
    if (has("+dedicated")) {
        options.mode = LaunchOptions::Mode::dedicated;
        if (has("+oneclick")) options.serverDisplay = LaunchOptions::oneClick;
        if (has("+nowindow")) options.serverDisplay = LaunchOptions::noWindow;
    } else if (has("+host")) {
        options.mode = LaunchOptions::Mode::host;
        TRACE(1, "NetComm activated autohost mode");
    } else if (has("+connect") || has("+autojoin")) {
        options.mode = LaunchOptions::Mode::join;
        TRACE(1, "NetComm activated autojoin mode");
        const std::string_view option = has("+connect") ? "+connect" : "+autojoin";
        ReadJoinAddress(text.substr(FindTextNoCase(text, option) + option.size()), options);
    }
    options.queryDevelopment = has("+querydevelopment");
}

}  // namespace

LaunchOptions LaunchOptions::Parse(std::string_view text) {
    LaunchOptions options;
    ReadMode(text, options);
    if (const auto password = FindValue(text, "+password ")) {
        options.password = CopyStringN(*password, longestPassword);
        TRACE(1, "Setting Game Password to: \"%s\"", "***");
    }
    options.gameName = CopyStringN(FindValue(text, "+gamename ").value_or(""), longestGivenGameName);
    if (!options.gameName.empty()) TRACE(1, "Setting Game Name to: \"%s\"", options.gameName.c_str());
    if (const auto players = FindValue(text, "+maxplayers "))
        options.maxPlayers = std::clamp(ToNumber(*players), fewestPlayers, mostPlayers);
    for (const std::string_view option : {"+queryportstart", "+portstart"})
        if (const auto port = FindValue(text, option)) options.port = ToNumber(*port);
    return options;
}

std::string WithPort(std::string_view address, int usualPort) {
    const size_t colon = address.find(':');
    if (colon != nowhere && ToNumber(address.substr(colon + 1)) != 0) return std::string(address);
    const std::string whole = std::string(address.substr(0, colon)) + ":" + std::to_string(usualPort);
    TRACE(1,
          "*** Autojoin address specified port 0 (or other reserved port), assigning multiplayer.ini port of "
          "%d",
          usualPort);
    TRACE(1, "*** New address string = \"%s\"", whole.c_str());
    return whole;
}
