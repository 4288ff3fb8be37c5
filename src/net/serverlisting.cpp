#include "net/serverlisting.h"

#include <charconv>
#include <cmath>

#include "foundation/bytestream.h"
#include "net/web/json.h"
#include "platform/sockets.h"

using namespace wTavik;

namespace {

// The number at the start of the text, or 0.
template <class T>
T LeadingNumber(std::string_view text) {
    T number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

// Each function stores the member when it is there and of the right kind, and says whether it was.
struct MemberReader {
    const JSON_Object& object;

    bool Text(std::string_view key, std::string& text) const {
        const auto* value = object.Get<JSON_String>(key);
        if (value) text = Narrow(value->GetValue());
        return value;
    }
    template <class T>
    bool Number(std::string_view key, T& number) const {
        const auto* value = object.Get<JSON_Number>(key);
        if (value) number = T(LeadingNumber<int64_t>(Narrow(value->GetValue())));
        return value;
    }
    bool Word(std::string_view key, bool& flag) const {
        const auto* value = object.Get<JSON_State>(key);
        if (value) flag = value->IsTrue();
        return value;
    }
    bool WordOrNumber(std::string_view key, bool& flag) const {
        const auto* value = object.Get<JSON_Number>(key);
        if (value) flag = value->GetValue() != u"0";
        return value || Word(key, flag);
    }
    bool Address(std::string_view key, uint32_t& address) const {
        std::string text;
        if (!Text(key, text)) return false;
        address = platform::ParseAddress(text).value_or(platform::broadcastAddress);
        return true;
    }
};

// A number among the details. The file and the LAN reply have them in the order of `detailNumbers`.
struct NumberMember {
    std::string_view key;
    int32_t ServerDetails::*field;
    bool required = true;
};
constexpr NumberMember detailNumbers[] = {
    {"aids", &ServerDetails::aids},
    {"ping", &ServerDetails::ping},
    {"packed_flags", &ServerDetails::packedFlags},
    {"stream", &ServerDetails::stream},
    {"num_ai", &ServerDetails::numAI},
    {"special_pack", &ServerDetails::specialPack},
    {"damage_mult", &ServerDetails::damageMult},
    {"rules", &ServerDetails::rules, false},
    {"laps_left", &ServerDetails::lapsLeft},
    {"time_left", &ServerDetails::timeLeft},
};

}  // namespace

std::string ServerDetails::ToJson() const {
    std::string json;
    const auto add = [&](std::string_view key, const std::string& value) {
        json.append(json.empty() ? "{\"" : ",\"").append(key).append("\":").append(value);
    };
    add("game_name", '"' + gameName + '"');
    for (const NumberMember& member : detailNumbers)
        add(member.key, std::to_string(uint32_t(this->*member.field)));
    add("fixed_setups", fixedSetups ? "true" : "false");
    add("fixed_upgrades", fixedUpgrades ? "true" : "false");
    add("finish_type", std::to_string(uint32_t(finishType)));
    return json + "}";
}

bool ServerDetails::FromJson(std::string_view text) {
    JSON_Parser parser;
    if (!parser.ParseJson(Widen(text)) || !parser.Get<JSON_Object>(0)) return false;
    const MemberReader read{*parser.Get<JSON_Object>(0)};
    ServerDetails details = *this;
    for (const NumberMember& member : detailNumbers)
        if (!read.Number(member.key, details.*member.field) && member.required) return false;
    if (!read.Text("game_name", details.gameName) || !read.Word("fixed_setups", details.fixedSetups) ||
        !read.Word("fixed_upgrades", details.fixedUpgrades) ||
        !read.Number("finish_type", details.finishType))
        return false;
    *this = details;
    return true;
}

void ServerDetails::FromQueryReply(std::span<const uint8_t> reply) {
    // Every field but the last counts only when something follows it.
    ByteReader reader(reply);
    for (std::string* text : {&gameName, &password}) {
        if (reader.Remaining() <= sizeof(uint32_t)) break;
        const auto size = reader.Get<uint32_t>();
        if (size > reader.Remaining()) return;
        *text = reader.GetText(size);
    }
    for (const NumberMember& member : detailNumbers)
        if (reader.Remaining() > sizeof(int32_t)) reader.Get(this->*member.field);
    for (bool* flag : {&fixedUpgrades, &fixedSetups})
        if (reader.Position() > 0 && reader.Remaining() > 1) *flag = reader.Get<uint8_t>() != 0;
    if (reader.Position() > 0 && reader.Remaining() >= sizeof finishType) reader.Get(finishType);
}

void ServerListing::SetVersion(double number) {
    constexpr double absurd = 1e30;
    version = std::abs(number) < absurd ? float(std::floor(number * 1000 + 0.5) / 1000) : 0;
}

std::optional<ServerListing> ServerListing::FromFields(const JSON_Object& fields) {
    const MemberReader read{fields};
    ServerListing server;
    std::string versionText;
    const bool complete =
        read.Address("lan_ip", server.lanAddress) && read.Number("lan_query_port", server.lanQueryPort) &&
        read.Number("lan_join_port", server.lanJoinPort) && read.Address("wan_ip", server.wanAddress) &&
        read.Number("wan_query_port", server.wanQueryPort) &&
        read.Number("wan_join_port", server.wanJoinPort) && read.Text("server_name", server.serverName) &&
        read.Text("mod_name", server.modName) && read.Text("track_name", server.trackName) &&
        read.WordOrNumber("has_password", server.hasPassword) &&
        read.WordOrNumber("is_closed", server.isClosed) && read.Text("mod_signature", server.modSignature) &&
        read.Text("mod_id", server.modId) && read.Text("mod_version", server.modVersion) &&
        read.Text("mod_status_code", server.modStatusCode) &&
        read.Text("mod_status_msg", server.modStatusMessage) && read.Text("version", versionText) &&
        read.Number("session", server.session) && read.Number("cur_players", server.currentPlayers) &&
        read.Number("max_players", server.maxPlayers) &&
        read.WordOrNumber("in_development", server.inDevelopment);
    if (!complete) return std::nullopt;
    server.SetVersion(LeadingNumber<double>(versionText));
    read.Number("http_port", server.httpPort);
    read.Text("package_name", server.packageName);
    read.WordOrNumber("is_anonymous", server.isAnonymous);
    return server;
}

bool LessForSort(const ServerListing& a, const ServerListing& b, SortField field) {
    switch (field) {
        case SortField::serverName:
        case SortField::initial:
            return a.serverName < b.serverName;
        case SortField::modName:
            return a.modName < b.modName;
        case SortField::trackName:
            return a.trackName < b.trackName;
        case SortField::currentPlayers:
            return a.currentPlayers < b.currentPlayers;
    }
    return false;
}
