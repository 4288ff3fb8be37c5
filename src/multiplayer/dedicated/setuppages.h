// The pages on which the operator sets the dedicated server up, in the order in which he meets them.
#pragma once

#include "multiplayer/dedicated/serverpage.h"
#include "world/weather/weatherschedule.h"

class DedicatedServer;

// The choice of the profile and the mod.
class ProfilePage : public ServerPage {
  public:
    explicit ProfilePage(DedicatedServer& server);
    void Init() override;

  private:
    void LoadChoices() const;

    Control *profiles, *mods;
    std::vector<std::string> profileFiles;
    std::vector<std::pair<std::string, std::string>> modVersions;  // name and version
};

// The vehicles that may race.
class VehiclePage : public ServerPage {
  public:
    explicit VehiclePage(DedicatedServer& server);
    void Init() override;

  private:
    void AddRestrictions(int top);
    [[nodiscard]] std::string MakeFilter() const;
    void RebuildVehicleFilter();

    Control *available, *selected, *opponents;
};

// The rotation of events, the connection, and how many players it carries.
class EventPage : public ServerPage {
  public:
    explicit EventPage(DedicatedServer& owner);
    void Init() override;
    void RefreshButtons();
    void OnServerStarted();

    [[nodiscard]] std::vector<std::string> GetRotation() const;  // track names
    [[nodiscard]] int GetPlayerLimit() const { return players.slider->value; }
    [[nodiscard]] static int BandwidthPlayerLimit(int64_t kbps);

  private:
    struct EventList {
        Control *events, *location, *type;
    };
    struct Slider {
        Control *slider, *text;
    };
    void AddEventLists();
    void AddConnection(int top);
    Slider AddSlider(std::string_view caption, int top);

    static void ShowEventInfo(const EventList& list);
    void AddSelectedEvents();
    void RemoveSelectedEvents();
    void MoveSelectedEvent(int places);
    void RotateToTop();
    void EditWeather();

    static void RefreshRateSlider(const Slider& rate, int32_t kbps);
    void RefreshPlayersSlider();
    void RefreshSliders();

    DedicatedServer& server;
    EventList available, selected;
    Slider upload, download, players;
    std::vector<Control*> eventButtons;  // enabled while one event alone is selected
    Control *optionsButton, *exitButton;
};

// The rules of the events.
class OptionsPage : public ServerPage {
  public:
    explicit OptionsPage(DedicatedServer& server);
    void Init() override;
    void Apply();  // everything on the page into the settings

    Control* loadButton;

  private:
    Control& AddOption(Control::Kind kind, std::string_view caption);
    Control& AddChoice(std::string_view caption, std::initializer_list<std::string_view> items);
    void AddSessionLength(std::string_view caption, PFLong& minutes, std::function<bool()> isOn,
                          std::function<void(bool)> switchTo);
    void AddNames();
    void AddRules();
    void AddSessions();
    void AddRace();
    void AddTimeAndWeather();
    void AddAids();
    void AddOpponents();

    void SetRaceLaps();
    void SetRaceTime();
    void SetRacePercentage(const Control& field);
    void RefreshRaceLengthFields();

    Control::Place next;  // the place of the next option
    Control *raceLaps, *raceTime, *minimumAI, *maximumAI;
    int racePercentage = 0;
};

// The weather plan of one event.
class WeatherPage : public ServerPage {
  public:
    explicit WeatherPage(DedicatedServer& server);
    void EditPlanOf(std::string_view track);

  private:
    void AddRow(int node, std::string_view caption, int top);
    Control& AddValue(Control::Kind kind, int node, WeatherSchedule::Field field, Control::Place place);
    void AdjustRainToSky(int node, Control& rainChance);
    [[nodiscard]] WeatherSchedule::List GetList() const;
    void RefreshWeatherRows();

    Control* session;
    std::vector<std::pair<Control*, Control*>> skiesAndRain;
    WeatherSchedule plan;
    std::string file;
};
