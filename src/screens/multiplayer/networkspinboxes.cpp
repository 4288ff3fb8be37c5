#include "screens/multiplayer/networkspinboxes.h"

#include <ranges>

#include "foundation/text.h"
#include "game/settings/mpfile.h"
#include "multiplayer/traffic/throttle.h"
#include "screens/frontend.h"
#include "screens/multiplayer/serverlist.h"

namespace {

constexpr int32_t customConnection = 6;  // the last "Net Connection Type"

// The steps grow with the rate. Past one end comes the other.
int32_t StepDataRate(int32_t kbps, bool up) {
    constexpr struct {
        int32_t from, to, step;
    } bands[] = {{10, 100, 1}, {100, 500, 5}, {500, 1000, 10}, {1000, 5000, 50}, {5000, 10000, 100}};
    const auto &slowest = bands[0], &fastest = bands[std::size(bands) - 1];
    if (up) {
        for (const auto& band : bands)
            if (kbps < band.to) return (kbps / band.step + 1) * band.step;
        return slowest.from;
    }
    for (const auto& band : bands | std::views::reverse)
        if (kbps > band.from) return (kbps - 1) / band.step * band.step;
    return fastest.to;
}

PFLong& GetLimit(WidgetType type) {
    MPFile& file = *mpFile;
    PFLong* const limits[] = {
        &file.allowedTractionControl, &file.allowedAntilockBrakes, &file.allowedStabilityControl,
        &file.allowedAutoShift,       &file.allowedAutoClutch,     &file.allowedInvulnerability,
        &file.allowedOppositeLock,    &file.allowedSteeringHelp,   &file.allowedBrakeHelp,
        &file.allowedSpinRecovery,    &file.allowedAutoPit,        &file.forcedDrivingView};
    return *limits[type - APP_SpinBox_MultiAllowedAid_Throttle];
}

}  // namespace

std::string FormatDataRate(int32_t kbps) { return FormatText("%d %s", kbps, TranslateText("kbps").c_str()); }

std::string_view NameAidLevel(int aid, int32_t level) {
    const bool hasThreeLevels = aid == aidThrottleControl || aid == aidSteeringHelp;
    const bool hasTwoLevels = aid == aidAntilockBrakes || aid == aidStabilityControl || aid == aidBrakeHelp;
    if (level == 0) return "Disallowed";
    if (level == 1 && aid == aidShiftMode) return "Up Allowed";
    if (level == 2 && aid == aidShiftMode) return "Up or Down Only";
    if (level == 1 && (hasThreeLevels || hasTwoLevels)) return "Low Allowed";
    return level == 2 && hasThreeLevels ? "Medium Allowed" : "Allowed";
}

// --- the list of servers --------------------------------------------------------------------------

Options_ServerFilterSpinBox::Options_ServerFilterSpinBox(PFString* entry, std::vector<Entry> choices)
    : setting(entry), entries(std::move(choices)) {
    if (!setting) return;
    const auto known = std::ranges::find(entries, setting->current, &Entry::key);
    Choose(known == entries.end() ? 0 : size_t(known - entries.begin()));
}

void Options_ServerFilterSpinBox::Step(bool up) {
    Choose(size_t(SpinRange{0, int32_t(entries.size()) - 1}.Next(int32_t(shown), up)));
}

void Options_ServerFilterSpinBox::Choose(size_t index) {
    shown = index;
    if (setting) setting->Set(entries[shown].key);
}

Options_SpinBoxMultiGameSpectate::Options_SpinBoxMultiGameSpectate()
    : Options_BoolSpinBox(APP_SpinBox_MultiGameSpectate, mpFile->spectatorMode.current, "Off", "On") {}

void Options_SpinBoxMultiGameSpectate::UpdateInput() {
    // The box may also stand on the page where a game is hosted.
    const bool joins = FindOnShownPage(APP_Unique_Selbox_Multiplayer_GameList);
    const std::optional<ServerInfo> server = joins ? GetSelectedServer() : std::nullopt;
    const bool barred = server && server->hasDetails &&
                        !server->settings.Has(NetSessionSettings::allowSpectators) &&
                        !server->settings.Has(NetSessionSettings::allowPassengers);
    if (barred) setting = false;
    if (barred != disabled) SetDisabled(barred);
    RefreshCaption();
}

int Options_LocalGameCheckBox::OnPress() {
    mpFile->multiplayerEnumType.SetClamped(IsChecked() ? localServers : internetServers);
    return handled;
}

void Options_LocalGameCheckBox::UpdateCheckBox() { ShowChecked(mpFile->multiplayerEnumType == localServers); }

// --- the connection -------------------------------------------------------------------------------

Options_MultConnectSpinBox::Options_MultConnectSpinBox()
    : Options_SBSpinBox(
          APP_SpinBox_MultPlay_ConnectionType, mpFile->netConnectionType.current, {0, customConnection, true},
          {"Modem < 56K", "Modem 56K", "ISDN", "Cable/DSL 128K Up", "Cable/DSL 256K Up", "LAN", "Custom"}) {}

void Options_MultConnectSpinBox::Step(bool up) {
    Options_SBSpinBox::Step(up);
    NetCommThrottle::ApplyConnectionPreset();
}

void Options_MultThroughputSpinBox::Step(bool up) {
    kbps.SetClamped(StepDataRate(kbps, up));
    mpFile->netConnectionType.SetClamped(customConnection);
}

// --- a host ---------------------------------------------------------------------------------------

Options_SpinBoxMultiDrivingAidsAllowed::Options_SpinBoxMultiDrivingAidsAllowed(WidgetType widgetType)
    : Options_SBSpinBox(widgetType, GetLimit(widgetType).current,
                        {GetLimit(widgetType).minimum, GetLimit(widgetType).maximum, true}) {}

void Options_SpinBoxMultiDrivingAidsAllowed::RefreshCaption() {
    if (type != APP_SpinBox_MultiForceDrivingView) {
        SetText(NameAidLevel(type - APP_SpinBox_MultiAllowedAid_Throttle, *value));
        return;
    }
    const std::string views[] = {"None", "No Swingman",
                                 TranslateText("Nose") + ", " + TranslateText("Cockpit"), "Cockpit",
                                 "Tracking Cameras"};
    if (size_t(*value) < std::size(views)) SetText(views[*value]);
}

Options_SpinBoxMultiGameAnnounce::Options_SpinBoxMultiGameAnnounce()
    : Options_BoolSpinBox(APP_SpinBox_MultiGameAnnounce, mpFile->announceHost.current) {}

void Options_SpinBoxMultiGameAnnounce::Step(bool) { setting = !setting && mpFile->announceAllowed; }
