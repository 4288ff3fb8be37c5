// The page of the rules that the server's events run under.
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/dedicated/frontend.h"
#include "multiplayer/netsessionsettings.h"
#include "multiplayer/rules/adminorder.h"
#include "racecontrol/racelength.h"

namespace {

GameModeSettings& Rules() { return playerFile->mode[multiplayerMode]; }

int ToPercent(float share) { return int(std::lround(share * 100)); }

std::string WithUnit(int number, const char* unit) {
    return FormatText("%d %s", number, TranslateText(unit).c_str());
}

bool IsLengthAPercentage() { return Rules().raceFinishCriteria <= RaceFinish::shareOfBoth; }

// The number in the text, kept small enough that sums with it cannot overflow.
int ReadNumber(const std::string& text) {
    constexpr int64_t largest = 1000000;
    return int(std::clamp<int64_t>(std::strtoll(text.c_str(), nullptr, 10), -largest, largest));
}

// The minutes in a text such as "h:m:s", "h:m" or "m".
int ReadMinutes(const std::string& text) {
    std::vector<int> parts;
    std::istringstream stream(text);
    for (std::string part; std::getline(stream, part, ':');) parts.push_back(ReadNumber(part));
    if (parts.size() < 2) return ReadNumber(text);
    return parts[0] * 60 + parts[1] + (parts.size() > 2 && parts[2] >= 30);
}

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
    // The choice begins with three special times. Then it has a time for every 30 minutes of the day.
    static constexpr int specialTimes = 3, step = 30, noon = 12 * 60;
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

// --- practice, qualifying and warm-up -------------------------------------------------------------

// Adds the choice of a session's length: no session, the track's own length, and all lengths that the session
// settings can carry.
void OptionsPage::AddSessionLength(std::string_view caption, PFLong& minutes, std::function<bool()> isOn,
                                   std::function<void(bool)> switchTo) {
    constexpr int lastCode = 31;
    Control& choice = AddChoice(caption, {"Skip Session", "Use Track Default"});
    for (int code = 1; code <= lastCode; ++code)
        choice.items.push_back(WithUnit(DecodeSessionLength(code), code == 1 ? "minute" : "minutes"));
    Bind(
        choice, [isOn, &minutes] { return isOn() ? EncodeSessionLength(minutes) + 1 : 0; },
        [isOn, switchTo, &minutes](int item) {
            if (isOn() != (item > 0)) switchTo(item > 0);
            if (item > 0) minutes.SetClamped(DecodeSessionLength(item - 1));
        });
}

void OptionsPage::AddSessions() {
    PlayerFile& profile = *playerFile;
    const std::array practices{&profile.runPractice1, &profile.runPractice2, &profile.runPractice3,
                               &profile.runPractice4};
    AddSessionLength(
        "Practice Time", mpFile->practice1Time,
        [=] { return std::ranges::any_of(practices, [](const PFBool* runs) { return runs->current; }); },
        [=](bool on) {
            for (PFBool* runs : practices) runs->SetClamped(on && runs == practices.front());
        });
    AddSessionLength(
        "Qualify Time", mpFile->qualifyingTime, [] { return Rules().numQualSessions > 0; },
        [](bool on) { Rules().numQualSessions.SetClamped(on); });

    static constexpr int fewestLaps = 3, mostLaps = 15, lapsBeforeItem = 2, unlimited = 255;
    Control& laps = AddChoice("Qualify Laps", {"Use Track Default"});
    for (int count = fewestLaps; count <= mostLaps; ++count) laps.items.push_back(WithUnit(count, "laps"));
    laps.items.push_back(TranslateText("Unlimited"));
    Bind(
        laps,
        [] { return std::clamp<int>(mpFile->qualifyingLaps, lapsBeforeItem, mostLaps + 1) - lapsBeforeItem; },
        [](int item) {
            const int count = item + lapsBeforeItem;
            mpFile->qualifyingLaps.SetClamped(count < fewestLaps ? 0 : count > mostLaps ? unlimited : count);
        });

    AddSessionLength(
        "Warmup Time", mpFile->warmupTime, [] { return playerFile->runWarmup.current; },
        [](bool on) { playerFile->runWarmup.SetClamped(on); });
}

// --- the race's length ----------------------------------------------------------------------------
// What is typed becomes laps, minutes or a percentage.

void OptionsPage::SetRacePercentage(const Control& field) {
    const PFFloat& length = Rules().raceLength;
    racePercentage = std::clamp(ReadNumber(field.text), ToPercent(length.minimum), ToPercent(length.maximum));
}

void OptionsPage::SetRaceLaps() {
    constexpr int fewest = 2;
    if (IsLengthAPercentage()) return SetRacePercentage(*raceLaps);
    Rules().raceLaps.SetClamped(std::max(ReadNumber(raceLaps->text), fewest));
}

void OptionsPage::SetRaceTime() {
    constexpr int shortest = 3;  // minutes
    if (IsLengthAPercentage()) return SetRacePercentage(*raceTime);
    Rules().raceTime.SetClamped(std::max(ReadMinutes(raceTime->text), shortest));
}

void OptionsPage::RefreshRaceLengthFields() {
    const int32_t finish = Rules().raceFinishCriteria, minutes = Rules().raceTime;
    const auto show = [&](Control& field, bool counts, const std::string& length) {
        field.enabled = counts;  // or leaving the field would store its "N/A"
        field.text = !counts                 ? TranslateText("N/A")
                     : IsLengthAPercentage() ? FormatText("%d%%", racePercentage)
                                             : length;
    };
    show(*raceLaps, finish != RaceFinish::shareOfTime && finish != RaceFinish::time,
         std::to_string(Rules().raceLaps));
    show(*raceTime, finish != RaceFinish::shareOfLaps && finish != RaceFinish::laps,
         FormatText("%d:%02d:00", minutes / 60, minutes % 60));
}
