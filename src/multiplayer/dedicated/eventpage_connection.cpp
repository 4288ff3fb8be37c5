// The event page's lower part: the server's connection, and how many players it can carry.
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "game/settings/mpfile.h"
#include "game/vehicleslot.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/dedicated/setuppages.h"
#include "multiplayer/ratecode.h"
#include "multiplayer/traffic/throttle.h"
#include "racecontrol/rules/rules.h"

namespace {

constexpr int captionWidth = 130;
constexpr int firstConnectionType = 1, customConnectionType = 6;  // of "Net Connection Type" in the list

int GetMaxOpponents() {  // of the season, else of the mod
    constexpr std::string_view key = "Max Opponents";
    const std::string ofMod(contentSettings.root.GetValue(key).value_or("31"));
    return GetRuleInt(key, std::atoi(ofMod.c_str()));
}

}  // namespace

EventPage::Slider EventPage::AddSlider(std::string_view caption, int top) {
    return {&AddField(Control::slider, caption, {margin, top, 550, rowHeight}, captionWidth),
            &AddText(std::string(caption) + " text", {570, top, 98, rowHeight})};
}

void EventPage::AddConnection(int top) {
    Control& type =
        AddField(Control::choice, "Connection Type:", {margin, top, 380, rowHeight}, captionWidth);
    SetItems(type, {"56K Modem", "ISDN", "Cable/DSL 128 kbps upload", "Cable/DSL 256 kbps upload", "LAN",
                    "Custom"});
    Bind(
        type, [] { return std::max(mpFile->netConnectionType - firstConnectionType, 0); },
        [](int item) { mpFile->netConnectionType.SetClamped(item + firstConnectionType); });
    OnChange(type, [this] {
        NetCommThrottle::ApplyConnectionPreset();
        RefreshSliders();
    });

    upload = AddSlider("Upload Speed:", top += rowStep);
    download = AddSlider("Download Speed:", top += rowStep);
    const auto setsRate = [this](const Slider& rate, PFLong& kbps) {
        rate.slider->maximum = UINT8_MAX;
        OnChange(*rate.slider, [this, &rate, &kbps] {
            kbps.SetClamped(DecodeRateCode(uint8_t(rate.slider->value)));
            RefreshSliders();
        });
    };
    setsRate(upload, mpFile->upstreamRatedKBPS);
    setsRate(download, mpFile->downstreamRatedKBPS);

    players = AddSlider("Players:", top += rowStep);
    OnChange(*players.slider, [this] {
        server.config.MaxClients = mpFile->maxMPPlayers.SetClamped(players.slider->value);
        players.text->text = std::to_string(server.config.MaxClients);
    });
    top += rowStep + 4;
    Bind(Add(Control::checkBox, "In Development", {margin, top, 180, rowHeight}), mpFile->inDevelopment);
    Bind(Add(Control::checkBox, "Enforce Full Name", {200, top, 180, rowHeight}), mpFile->enforceRealName);
}

void EventPage::RefreshSliders() {
    RefreshRateSlider(upload, mpFile->upstreamRatedKBPS);
    RefreshRateSlider(download, mpFile->downstreamRatedKBPS);
    RefreshPlayersSlider();
}

void EventPage::RefreshRateSlider(const Slider& rate, int32_t kbps) {
    rate.slider->value = EncodeRateCode(kbps);
    rate.text->text = FormatText("%d %s", kbps, TranslateText("kbps").c_str());
    rate.slider->enabled = rate.text->enabled = mpFile->netConnectionType == customConnectionType;
}

int EventPage::BandwidthPlayerLimit(int64_t kbps) {
    const double scale = mpFile->lessenRestrictions ? 0.5 : 1;
    const auto need = [&](double count) {
        const double seenByEach = std::min(std::max(std::pow(count, 0.6), 5.0), count);
        return scale * (count * seenByEach + 2);
    };
    int count = 3;
    while (count < VehicleSlot::fieldCount && need(count + 1) <= double(kbps)) ++count;
    return count;
}

void EventPage::RefreshPlayersSlider() {
    constexpr int fewest = 2;
    const int carried = BandwidthPlayerLimit(
        std::min<int64_t>(mpFile->upstreamRatedKBPS, 2 * int64_t(mpFile->downstreamRatedKBPS)));
    const int opponents = mpFile->lessenRestrictions ? VehicleSlot::fieldCount - 1 : GetMaxOpponents();
    const int limit = std::max(fewest, std::min(carried - 1, opponents) + 1);

    int& wanted = server.config.MaxClients;
    if (wanted >= limit) wanted = ServerConfig::notSet;
    players.slider->minimum = fewest, players.slider->maximum = limit;
    players.slider->value = mpFile->maxMPPlayers.SetClamped(wanted >= fewest ? wanted : limit);
    players.text->text = std::to_string(players.slider->value);
}
