// How much each line carries, and how often positions go over it.
#include "game/settings/mpfile.h"
#include "multiplayer/messages/netsender.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/traffic/throttle.h"
#include "racecontrol/field.h"
#include "vehicle/vehicle.h"

namespace {

// The thinner a line, the more of it goes into the headers of datagrams.
int32_t ConvertKbps(int32_t kbps, const std::array<float, 4>& shares) {
    constexpr float largest = 1e9f;
    const int64_t bytes = int64_t(kbps) * 128;
    const float share = shares[size_t(bytes >= 5000) + (bytes >= 10000) + (bytes >= 500000)];
    return RoundFloatToInt(std::min(float(bytes) * share, largest));
}

}  // namespace

int32_t NetCommThrottle::RateFromKbps(int32_t kbps) {
    return ConvertKbps(kbps, {0.65f, 0.70f, 0.75f, 0.80f});
}

int32_t NetCommThrottle::ClassBoundFromKbps(int32_t kbps) {
    return ConvertKbps(kbps, {0.70f, 0.75f, 0.80f, 0.85f});
}

int32_t NetCommThrottle::ConnectionClass(int32_t rate) {
    static const std::array bounds{ClassBoundFromKbps(14), ClassBoundFromKbps(28), ClassBoundFromKbps(64),
                                   ClassBoundFromKbps(128), ClassBoundFromKbps(256)};
    return int32_t(std::ranges::lower_bound(bounds, rate) - bounds.begin());
}

float NetCommThrottle::GetSendInterval(int32_t rate) {
    constexpr float batchesPerSecond[] = {6, 8, 12, 14, 16, 635};
    return 1 / batchesPerSecond[ConnectionClass(rate)];
}

void NetCommThrottle::ApplyConnectionPreset() {
    constexpr int32_t presets[] = {14, 28, 64, 128, 256, 5000, 128};  // kbps
    const auto type = size_t(mpFile->netConnectionType.current);
    if (type >= std::size(presets)) return;
    mpFile->upstreamRatedKBPS.SetClamped(presets[type]);
    mpFile->downstreamRatedKBPS.SetClamped(presets[type]);
}

int32_t NetCommThrottle::NodeRate(int node) const {
    return nodes[size_t(node)].unthrottled ? RateFromKbps(mpFile->maxDataPerClient.maximum)
                                           : std::max(share, 0);
}

// How often a client sends its car's location: as its own line and its share of the host's allow.
void NetSender::UpdateLocationSendInterval(uint8_t hostRateCode, int drivers) {
    constexpr double bytesPerUpdate = 115, ownShare = 0.7, hostShare = 0.6;
    constexpr double enough = 6, beyondEnough = 0.8;  // Hz, and how much of the rest is used
    const double up = NetCommThrottle::RateFromKbps(mpFile->upstreamRatedKBPS) * ownShare;
    const double down =
        NetCommThrottle::ClassBoundFromKbps(DecodeRateCode(hostRateCode)) * hostShare / std::max(drivers, 1);
    double rate = std::min(up, down) / bytesPerUpdate;
    if (rate > enough) rate = (rate - enough) * beyondEnough + enough;
    locationSendInterval = 1 / std::clamp(rate, fewestLocations, mostLocations);
}

void NetCommThrottle::ComputeShare() {
    share = std::min(totalRate / std::max(activeCount, 1), RateFromKbps(mpFile->maxDataPerClient));
}
