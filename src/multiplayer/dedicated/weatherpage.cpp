// The page on which the operator scripts the weather of one event.
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/dedicated/frontend.h"

namespace {
using Plan = WeatherSchedule;
constexpr int skyCount = 11, directionCount = 8;
constexpr int skyColumn = 22, rainColumn = 222, humidityColumn = 310, temperatureColumn = 400,
              windColumn = 500, directionColumn = 574, numberWidth = 66;
}  // namespace

WeatherPage::WeatherPage(DedicatedServer& server)
    : ServerPage(serverCaption, 720, 440, [&] { server.frontEnd->AskToExit(); }) {
    session = &Add(Control::choice, "Session", {margin, margin, 160, rowHeight});
    session->items = {"Qualifying", "Practice", "Race"};
    OnChange(*session, [this] { RefreshWeatherRows(); });
    Add(Control::label, "Sky & Rain Chance", {skyColumn, 44, 260, rowHeight});
    Add(Control::label, "Humidity", {humidityColumn, 44, 88, rowHeight});
    Add(Control::label, "Temperature", {temperatureColumn, 44, 98, rowHeight});
    Add(Control::label, "Wind", {windColumn, 44, 180, rowHeight});
    for (int node = 0; const char* caption : {"Race Start", "25%", "50%", "75%", "End"}) {
        AddRow(node, caption, 88 + 64 * node);
        ++node;
    }

    const auto back = [&] { server.frontEnd->ShowPage(server.frontEnd->pages->events); };
    AddButton("Cancel", {margin, 402, 110, buttonHeight}, back);
    AddButton("Save", {578, 402, 130, buttonHeight}, [this, &server, back] {
        MakeDirectoryTree(StripToFolder(file));
        if (!plan.Write(file)) return server.frontEnd->Warn("The weather plan cannot be written");
        playerFile->mode[multiplayerMode].weather.SetClamped(WeatherSetting::playersPlan);
        back();
    });
}

void WeatherPage::AddRow(int node, std::string_view caption, int top) {
    Add(Control::frame, caption, {margin, top, 696, 40});
    top += 9;
    const auto addNumber = [&](Plan::Field field, int left, int least) -> Control& {
        Control& number = AddValue(Control::numberEdit, node, field, {left, top, numberWidth, rowHeight});
        number.minimum = least, number.maximum = 100;
        return number;
    };
    Control& sky = AddValue(Control::choice, node, Plan::sky, {skyColumn, top, 192, rowHeight});
    for (int i = 0; i < skyCount; ++i) sky.items.push_back(GetSkyTypeName(i));
    Control& rainChance = addNumber(Plan::rainChange, rainColumn, 0);
    OnChange(sky, [this, node, &rainChance] { AdjustRainToSky(node, rainChance); });
    addNumber(Plan::humidity, humidityColumn, 0);
    addNumber(Plan::temperature, temperatureColumn, -20);
    addNumber(Plan::windSpeed, windColumn, 0);
    Control& direction =
        AddValue(Control::choice, node, Plan::windDirection, {directionColumn, top, 124, rowHeight});
    for (int i = 0; i < directionCount; ++i)
        direction.items.push_back(TranslateText(GetWindDirectionName(i)));
    skiesAndRain.emplace_back(&sky, &rainChance);
}

WeatherPage::Control& WeatherPage::AddValue(Control::Kind kind, int node, Plan::Field field,
                                            Control::Place place) {
    Control& control = Add(kind, std::string(GetNodeFieldName(field)) + ' ' + std::to_string(node), place);
    Bind(
        control,
        [=, this] {
            const int value = plan.GetNodeValue(node, GetList(), field);
            return kind == Control::choice ? std::max(value, 0) : value;
        },
        [=, this](int value) { plan.SetNodeValue(GetList(), node, field, value); });
    return control;
}

Plan::List WeatherPage::GetList() const {
    constexpr Plan::List lists[] = {Plan::qualifying, Plan::practice, Plan::race};
    return lists[std::clamp(session->value, 0, Plan::listCount - 1)];
}

void WeatherPage::AdjustRainToSky(int node, Control& rainChance) {
    constexpr int certain = 100;  // %
    const bool rainy = plan.GetNodeValue(node, GetList(), Plan::sky) >= firstRainySky;
    plan.SetNodeValue(GetList(), node, Plan::rainChange,
                      !rainy                 ? 0
                      : rainChance.value > 0 ? rainChance.value
                                             : certain);
    RefreshWeatherRows();
}

void WeatherPage::RefreshWeatherRows() {
    Init();
    for (const auto& [sky, rainChance] : skiesAndRain) rainChance->enabled = sky->value >= firstRainySky;
}

void WeatherPage::EditPlanOf(std::string_view track) {
    const std::string name(track), base = playerFile->GetProfileFolder() + "Settings\\" + name + '\\' + name;
    file = base + "s.wet";
    plan.SetDefaults();  // a file need not have every session
    if (!plan.Read(file)) (void)plan.Read(base + ".wet");
    RefreshWeatherRows();
}
