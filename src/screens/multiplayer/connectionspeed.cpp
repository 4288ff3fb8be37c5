#include "screens/multiplayer/connectionspeed.h"

#include <ranges>

#include "foundation/text.h"
#include "game/settings/mpfile.h"
#include "multiplayer/traffic/throttle.h"

namespace {

constexpr int32_t customConnection = 6;  // the value of "Net Connection Type" for "Custom"

// The steps grow with the rate, and the arrows wrap around.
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

}  // namespace

std::string FormatDataRate(int32_t kbps) { return FormatText("%d %s", kbps, TranslateText("kbps").c_str()); }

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
