#include "net/session/netclock.h"

#include <algorithm>
#include <utility>

namespace {
constexpr double maxRoundTrip = 2;     // s
constexpr double minRoundTrip = 1e-6;  // s; callers weigh an answer by its inverse
}  // namespace

uint32_t ClockSync::BeginRequest(double now) {
    const std::lock_guard lock(mutex);
    sendTime = now;
    return ++requestId;
}

void ClockSync::TakeResponse(const SyncResponsePayload& response, double now) {
    const std::lock_guard lock(mutex);
    if (!sendTime || response.requestId != requestId || now - *sendTime >= maxRoundTrip) return;
    const double roundTrip = std::max(now - *sendTime, minRoundTrip);
    result = SyncResult{response.answer.time + roundTrip / 2, roundTrip, response.answer.data};
    receiveTime = now;
    sendTime.reset();
}

std::optional<SyncResult> ClockSync::TakeResult(double now) {
    const std::lock_guard lock(mutex);
    if (result) result->peerTime += now - receiveTime;
    return std::exchange(result, std::nullopt);
}

void ClockSync::Reset() {
    const std::lock_guard lock(mutex);
    sendTime.reset();
    result.reset();
}
