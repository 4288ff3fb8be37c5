// The page of the events that the server runs in turn.
#include "content/catalogue/trackcatalogue.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "game/settings/mpfile.h"
#include "game/vehicleslot.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/dedicated/frontend.h"
#include "multiplayer/dedicated/setuppages.h"
#include "multiplayer/ratecode.h"
#include "multiplayer/traffic/throttle.h"
#include "racecontrol/rules/rules.h"

namespace {

constexpr int captionWidth = 130;
constexpr int firstConnectionType = 1, customConnectionType = 6;  // values of "Net Connection Type"

int GetMaxOpponents() {  // of the season, else of the mod
    constexpr std::string_view key = "Max Opponents";
    const std::string ofMod(contentSettings.root.GetValue(key).value_or("31"));
    return GetRuleInt(key, std::atoi(ofMod.c_str()));
}

}  // namespace

using platform::DialogEvent;

EventPage::EventPage(DedicatedServer& owner)
    : ServerPage(serverCaption, 680, 520, [&] { owner.frontEnd->AskToExit(); }), server(owner) {
    Add(Control::frame, "Select Events To Run:", {margin, 26, 656, 290});
    AddEventLists();
    AddConnection(330);
    exitButton = &AddButton("Exit", {margin, 482, 110, buttonHeight}, [this] {
        server.HasStarted() ? server.frontEnd->ShowPage(server.frontEnd->pages->status)
                            : server.RequestExit();
    });
    optionsButton = &AddButton("Options >>", {538, 482, 130, buttonHeight},
                               [this] { server.frontEnd->GoOnTo(server.frontEnd->pages->options); });
    optionsButton->enabled = false;
}

void EventPage::Init() {
    ServerPage::Init();
    SetItems(*available.events, {});
    SetItems(*selected.events, {});
    std::vector<std::string>& names = available.events->items;
    for (const std::string& track : ListModTracks()) names.push_back(GetEventLabel(track));
    for (const std::string& track : server.config.GetRotation())
        if (const std::string event = GetEventLabel(track); std::ranges::count(names, event) > 0)
            selected.events->items.push_back(event);
    for (const std::string& event : selected.events->items) std::erase(names, event);
    SortListItems(*available.events);
    ShowEventInfo(available);
    ShowEventInfo(selected);
    RefreshSliders();
}

void EventPage::RefreshButtons() {
    for (Control* button : eventButtons) button->enabled = GetSingleSelection(*selected.events);
    optionsButton->enabled = !selected.events->items.empty();
}

void EventPage::OnServerStarted() { exitButton->text = TranslateText("<< Back"); }

// --- events ---------------------------------------------------------------------------------------

void EventPage::AddEventLists() {
    const auto addList = [&](std::string_view caption, const std::string& name, int left) {
        constexpr int width = 250;
        return EventList{&AddList(Control::multipleList, caption, {left, 32, width, 226}),
                         &AddText(name + " Location", {left, 262, width, rowHeight}),
                         &AddText(name + " Track Type", {left, 284, width, rowHeight})};
    };
    available = addList("Available Events:", "Available Event", 22);
    selected = addList("Selected Events:", "Selected Event", 408);
    OnChange(*available.events, [this] { ShowEventInfo(available); });
    OnChange(*selected.events, [this] { ShowEventInfo(selected); });
    On(DialogEvent::doubleClicked, *available.events, [this] { AddSelectedEvents(); });
    On(DialogEvent::doubleClicked, *selected.events, [this] { RemoveSelectedEvents(); });

    constexpr int left = 282, width = 116, half = 56;
    AddButton("Add >>", {left, 54, width, buttonHeight}, [this] { AddSelectedEvents(); });
    AddButton("<< Remove", {left, 86, width, buttonHeight}, [this] { RemoveSelectedEvents(); });
    eventButtons = {
        &AddButton("+", {left, 150, half, buttonHeight}, [this] { MoveSelectedEvent(-1); }),
        &AddButton("-", {left + width - half, 150, half, buttonHeight}, [this] { MoveSelectedEvent(1); }),
        &AddButton("Rotate To Top", {left, 182, width, buttonHeight}, [this] { RotateToTop(); }),
        &AddButton("Weather", {left, 232, width, buttonHeight}, [this] { EditWeather(); })};
}

void EventPage::ShowEventInfo(const EventList& list) {
    const std::string* event = GetSingleSelection(*list.events);
    const TrackEntry* track = event ? FindTrackByEventLabel(*event) : nullptr;
    const auto get = [&](std::string_view key) { return track ? GetTrackText(key, track->name) : ""; };
    const std::string type = get("TrackType"), length = get("Circuit Length");
    list.location->text = get("TrackName");
    list.type->text =
        type.empty() || length.empty() ? "" : FormatText("%s, %s", type.c_str(), length.c_str());
}

void EventPage::AddSelectedEvents() {
    MoveListItems(*available.events, *selected.events);
    ShowEventInfo(available);
}

void EventPage::RemoveSelectedEvents() {
    MoveListItems(*selected.events, *available.events);
    SortListItems(*available.events);
    ShowEventInfo(available);
    ShowEventInfo(selected);
}

void EventPage::MoveSelectedEvent(int places) {
    Control& list = *selected.events;
    if (!GetSingleSelection(list)) return;
    const int from = list.selection.front(), to = std::clamp(from + places, 0, int(list.items.size()) - 1);
    std::swap(list.items[size_t(from)], list.items[size_t(to)]);
    list.selection = {to};
}

void EventPage::RotateToTop() {
    Control& list = *selected.events;
    if (!GetSingleSelection(list)) return;
    std::ranges::rotate(list.items, list.items.begin() + list.selection.front());
    list.selection = {0};
}

void EventPage::EditWeather() {
    const std::string* event = GetSingleSelection(*selected.events);
    const TrackEntry* track = event ? FindTrackByEventLabel(*event) : nullptr;
    if (!track) return;
    WeatherPage& page = server.frontEnd->pages->weather;
    page.EditPlanOf(track->name);
    server.frontEnd->ShowPage(page);
}

std::vector<std::string> EventPage::GetRotation() const {
    std::vector<std::string> tracks;
    for (const std::string& event : selected.events->items)
        if (const TrackEntry* track = FindTrackByEventLabel(event)) tracks.push_back(track->name);
    return tracks;
}

// --- the connection, and how many players it can carry --------------------------------------------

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
