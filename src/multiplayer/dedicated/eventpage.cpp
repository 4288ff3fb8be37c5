// The page of the events that the server runs in turn.
#include "content/catalogue/trackcatalogue.h"
#include "foundation/text.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/dedicated/frontend.h"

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
