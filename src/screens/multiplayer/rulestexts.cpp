#include "screens/multiplayer/rulestexts.h"

#include <cstdio>

#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/racelength.h"
#include "racecontrol/rules/rules.h"
#include "screens/frontend.h"
#include "screens/lists/boxofwidgets.h"
#include "screens/multiplayer/allowedaids.h"
#include "screens/multiplayer/connectionspeed.h"
#include "ui/timeofday.h"

namespace {

std::string Pick(std::initializer_list<std::string_view> texts, int32_t index, std::string_view other = {}) {
    return std::string(size_t(index) < texts.size() ? texts.begin()[index] : other);
}

std::string DescribeMultiplier(int32_t factor) {
    return Pick({"Off", "Normal"}, factor, FormatText("%dx", factor));
}

std::string DescribeRaceLength(const RaceLength& length) {
    const auto [laps, minutes] = length;
    constexpr int32_t hour = 60;
    const std::string distance = FormatText("%d %s", laps, TranslateText("laps").c_str());
    const std::string time =
        minutes < hour ? FormatText("%d %s", minutes, TranslateText("mins").c_str())
                       : FormatText("%.1f %s", double(minutes) / hour, TranslateText("hours").c_str());
    return minutes == 0 ? distance : laps == 0 ? time : distance + ", " + time;
}

std::string DescribeStart(int32_t formation) {
    constexpr int32_t asTheTrackSays = 3, rolling = 2;
    if (formation == asTheTrackSays) {
        formation = GetRuleInt("FormationAndStart", 0);
        if (formation < 0 || formation > rolling) formation = 0;
    }
    return Pick({"Standing", "Formation/Standing", "Rolling", "?", "Fast Rolling"}, formation, "?");
}

std::string DescribeStartingTime(int32_t minutes) {
    enum : int32_t { random = -3, randomDaytime, asTheTrackSays };
    if (minutes == asTheTrackSays) {
        const std::string rule(GetRuleText("RaceStart").value_or(""));
        if (int hour = 0, minute = 0; std::sscanf(rule.c_str(), "%4d:%4d", &hour, &minute) == 2)
            minutes = 60 * hour + minute;
    }
    if (minutes < 0) return Pick({"Random", "Random Daytime"}, minutes - random, "Track Default");
    const std::string time = FormatMinutesOfDay(minutes);
    const size_t half = time.rfind(' ') + 1;  // where "AM" or "PM" begins
    return time.substr(0, half) + TranslateText(time.substr(half));
}

// The value of the rule in words; none while it is not known.
std::optional<std::string> DescribeRule(WidgetType type) {
    if (IsBetween(type, APP_TextValue_MPSetting_ThrottleAssist, APP_TextValue_MPSetting_PitlaneAssist)) {
        const auto aid = DrivingAid(type - APP_TextValue_MPSetting_ThrottleAssist);
        return std::string(NameAidLevel(aid, playerFile->GetAidAllowance(aid)));
    }
    const GameModeSettings& rules = playerFile->Current();
    switch (type) {
        case APP_TextValue_MPSetting_DamageMultiplier:
            return FormatText("%d%%", rules.damageMultiplier.current);
        case APP_TextValue_MPSetting_FlagRules:
            return Pick({"None", "Black Only", "Full"}, std::clamp(rules.flagRules.current, 0, 2));
        case APP_TextValue_MPSetting_FuelUsage:
            return DescribeMultiplier(rules.fuelConsumptionMultiplier);
        case APP_TextValue_MPSetting_TyreWear:
            return DescribeMultiplier(rules.tireWearMultiplier);
        case APP_TextValue_MPSetting_MechanicalFailures:
            return Pick({"Off", "Normal", "Time Scaled", "Scripted"}, rules.failureRate);
        case APP_TextValue_MPSetting_DataRate:
            if (const auto settings = netComm->ReadSessionSettings())
                return FormatDataRate(DecodeRateCode(settings->rateCode));
            return std::nullopt;
        case APP_TextValue_MPSetting_Num_AI:
            return std::to_string(rules.opponents.current);
        case APP_TextValue_MPSetting_WeatherCondition:
            return Pick({"Sunny", "Overcast", "Raining", "Default", "Scripted", "...", "Changing weather"},
                        rules.weather, "...");
        case APP_TextValue_MPSetting_RaceLength:
            return DescribeRaceLength(GetChosenRaceLength());
        case APP_TextValue_MPSetting_RaceStartType:
            return DescribeStart(rules.formationLap);
        case APP_TextValue_MPSetting_RaceStartTime:
            return DescribeStartingTime(rules.raceStartingTime);
        case APP_TextValue_MPSetting_RaceTimeScale:
            return Pick({"Use Race %", "None", "Normal"}, rules.raceTimeScale + 1,
                        FormatText("X%d", rules.raceTimeScale.current));
        default:
            return std::nullopt;
    }
}

}  // namespace

void Options_MultiplayerSettings::Initialize() {
    for (const WidgetType box :
         {APP_Unique_ScrollBox_MP_ClientDifficulty, APP_Unique_ScrollBox_MP_ClientRules})
        Options_SBGizmoScrollBox::AddGizmoItem(GetUniqueWidget(box), *this);
}

void Options_MultiplayerSettings::Update() {
    if (std::optional<std::string> text = DescribeRule(type)) valueText = std::move(*text);
}

void Options_MultiplayerSettings::Draw() {
    enum { valuePair, labelPair, labelEndPair };
    const MenuPoint corner{left, top};
    const MenuPoint valueAt = GetOffsetPoint(valuePair).value_or(corner);
    GetPen(2).Draw(Translated(valueText), valueAt.x, valueAt.y);

    const MenuPen pen = GetPen(1);
    const std::string_view label = Translated(caption1);
    MenuPoint labelAt = GetOffsetPoint(labelPair).value_or(corner);
    if (const std::optional<MenuPoint> end = GetOffsetPoint(labelEndPair))
        labelAt = {end->x - pen.Measure(label).width, end->y};
    pen.Draw(label, labelAt.x, labelAt.y);
}
