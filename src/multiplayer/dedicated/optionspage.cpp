// The page of the rules that the server's events run under.
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/dedicated/frontend.h"
#include "multiplayer/rules/adminorder.h"
#include "racecontrol/racelength.h"

namespace {

GameModeSettings& Rules() { return playerFile->mode[multiplayerMode]; }

int ToPercent(float share) { return int(std::lround(share * 100)); }

}  // namespace

OptionsPage::OptionsPage(DedicatedServer& server)
    : ServerPage(serverCaption, 740, 580, [&] { server.frontEnd->AskToExit(); }) {
    Add(Control::frame, "Event Options", {margin, 26, 716, 504});
    next = {24, 36, 340, rowHeight};
    AddNames();
    AddRules();
    AddSessions();
    AddRace();
    AddTimeAndWeather();
    next = {400, 36, 316, rowHeight};
    AddAids();
    AddOpponents();

    AddButton("<< Back", {margin, 542, 110, buttonHeight},
              [&] { server.frontEnd->ShowPage(server.frontEnd->pages->events); });
    loadButton =
        &AddButton("Load Track >>", {598, 542, 130, buttonHeight}, [&] { server.frontEnd->LoadTrack(); });
}

void OptionsPage::Init() {
    ServerPage::Init();
    racePercentage = ToPercent(Rules().raceLength);
    RefreshRaceLengthFields();
}

void OptionsPage::Apply() {
    if (maximumAI->value < minimumAI->value) std::swap(maximumAI->value, minimumAI->value);
    StoreSettings();
    Rules().raceLength.SetClamped(float(racePercentage) / 100);
}

OptionsPage::Control& OptionsPage::AddOption(Control::Kind kind, std::string_view caption) {
    constexpr int captionWidth = 140;
    Control& option = AddField(kind, caption, next, captionWidth);
    next.y += rowStep;
    return option;
}

OptionsPage::Control& OptionsPage::AddChoice(std::string_view caption,
                                             std::initializer_list<std::string_view> items) {
    Control& choice = AddOption(Control::choice, caption);
    SetItems(choice, items);
    return choice;
}

void OptionsPage::AddNames() {
    Bind(AddOption(Control::edit, "Race Name"), mpFile->defaultGameName, longestGameName);
    Bind(AddOption(Control::secretEdit, "Password"), mpFile->joinPassword, 15);
    Bind(AddOption(Control::edit, "MOTD"), mpFile->motd, 95);
}

void OptionsPage::AddRules() {
    const std::initializer_list<std::string_view> usage = {"Off", "Normal", "2x", "3x",
                                                           "4x",  "5x",     "6x", "7x"};
    Bind(AddChoice("Flag Rules", {"None", "Black Only", "Full"}), Rules().flagRules);
    Bind(AddChoice("Fuel Usage", usage), Rules().fuelConsumptionMultiplier);
    Bind(AddChoice("Tire Usage", usage), Rules().tireWearMultiplier);
    Bind(AddChoice("Mech Failures", {"Off", "Normal", "Time Scaled"}), Rules().failureRate);
}

// --- the race -------------------------------------------------------------------------------------

void OptionsPage::AddRace() {
    Bind(AddChoice("Type of Start",
                   {"Standing", "Formation/Standing", "Rolling", "Use Track Default", "Fast Rolling"}),
         Rules().formationLap);
    Control& finish = AddChoice(
        "Race Length", {"% Track Laps", "% Track Time", "% Track Default", "Laps", "Time", "Laps and Time"});
    Bind(finish, Rules().raceFinishCriteria, -RaceFinish::shareOfLaps);
    OnChange(finish, [this] { RefreshRaceLengthFields(); });

    raceLaps = &AddOption(Control::edit, "Race Laps");
    raceTime = &AddOption(Control::edit, "Race Time");
    raceLaps->maximum = raceTime->maximum = 15;
    OnChange(*raceLaps, [this] { SetRaceLaps(), RefreshRaceLengthFields(); });
    OnChange(*raceTime, [this] { SetRaceTime(), RefreshRaceLengthFields(); });
}

void OptionsPage::AddTimeAndWeather() {
    static constexpr int specialTimes = 3, step = 30, noon = 12 * 60;  // minutes
    Control& start = AddChoice("Race Start Time", {"Random", "Random Daytime", "Track Default"});
    for (int time = 0; time < 2 * noon; time += step)
        start.items.push_back(FormatText("%d:%02d %s", (time / 60 + 11) % 12 + 1, time % 60,
                                         TranslateText(time < noon ? "AM" : "PM").c_str()));
    PFLong& time = Rules().raceStartingTime;
    Bind(
        start, [&time] { return (time < 0 ? time : time / step) + specialTimes; },
        [&time](int item) { time.SetClamped((item - specialTimes) * (item < specialTimes ? 1 : step)); });

    static constexpr int scales[] = {-1, 0, 1, 2, 3, 4, 5, 10, 15, 20, 25, 30, 45, 60};
    PFLong& scale = Rules().raceTimeScale;
    Bind(
        AddChoice("Race Time Scale", {"Use Race %", "None", "Normal", "x2", "x3", "x4", "x5", "x10", "x15",
                                      "x20", "x25", "x30", "x45", "x60"}),
        [&scale] {
            return int(
                std::ranges::min_element(scales, {}, [&](int each) { return std::abs(each - scale); }) -
                scales);
        },
        [&scale](int item) { scale.SetClamped(scales[item]); });

    Bind(AddChoice("Weather Type", {"Sunny", "Overcast", "Rainy", "Default", "Scripted"}), Rules().weather);
}

// --- aids and opponents ---------------------------------------------------------------------------

void OptionsPage::AddAids() {
    Add(Control::label, "Driving Aids Allowed:", next);
    next.y += rowStep;
    using Aid = std::pair<const char*, PFLong*>;
    for (const auto& [caption, level] :
         {Aid{"Traction Control", &mpFile->allowedTractionControl},
          Aid{"Anti-Lock Braking", &mpFile->allowedAntilockBrakes},
          Aid{"Stability Control", &mpFile->allowedStabilityControl},
          Aid{"Auto Shifting", &mpFile->allowedAutoShift}, Aid{"Steering Help", &mpFile->allowedSteeringHelp},
          Aid{"Braking Help", &mpFile->allowedBrakeHelp}}) {
        Control& field = AddOption(Control::numberEdit, caption);
        field.maximum = level->maximum;
        Bind(field, *level);
    }
    const auto addSwitch = [this](std::string_view caption, auto& setting) {
        Bind(Add(Control::checkBox, caption, next), setting);
        next.y += rowStep;
    };
    addSwitch("Auto Clutch", mpFile->allowedAutoClutch);
    addSwitch("Invulnerability", mpFile->allowedInvulnerability);
    addSwitch("Auto Pit Stop", mpFile->allowedAutoPit);
    addSwitch("Opposite Lock", mpFile->allowedOppositeLock);
    addSwitch("Spin Recovery", mpFile->allowedSpinRecovery);
    addSwitch("AI Toggle", mpFile->allowAIToggle);
}

void OptionsPage::AddOpponents() {
    next.y += rowStep;
    const auto addPercentage = [this](std::string_view caption, PFLong& setting, int least, int most) {
        constexpr int textWidth = 46;
        Control& text = AddText(std::string(caption) + " text",
                                {next.x + next.width - textWidth, next.y, textWidth, rowHeight});
        Control& slider = AddOption(Control::slider, caption);
        slider.place.width -= textWidth;
        slider.minimum = least, slider.maximum = most;
        Bind(
            slider,
            [&setting, &text, least, most] {
                text.text = FormatText("%d%%", std::clamp(setting.current, least, most));
                return setting.current;
            },
            [&setting](int percent) { setting.SetClamped(percent); });
    };
    addPercentage("Damage Multiplier", Rules().damageMultiplier, 0, 100);
    addPercentage("AI Strength", Rules().aiDriverStrength, 70, 120);

    constexpr int mostAI = 32;
    minimumAI = &AddOption(Control::numberEdit, "Minimum # of AI");
    maximumAI = &AddOption(Control::numberEdit, "Maximum # of AI");
    minimumAI->maximum = maximumAI->maximum = mostAI;
    Bind(*minimumAI, mpFile->minimumAI);
    Bind(*maximumAI, mpFile->maximumAI);
}
