#include "net/session/joinrules.h"

namespace {
constexpr size_t maxRejoiners = 257;
}

void JoinRules::SetAcceptMode(AcceptMode mode) {
    const std::lock_guard lock(mutex);
    acceptMode = mode;
    if (mode != AcceptMode::rejoinOnly) rejoiners.clear();
}

AcceptMode JoinRules::GetAcceptMode() const {
    const std::lock_guard lock(mutex);
    return acceptMode;
}

void JoinRules::SetNodeLimit(size_t limit) {
    const std::lock_guard lock(mutex);
    nodeLimit = limit;
}

void JoinRules::SetPassword(std::string_view text) {
    const std::lock_guard lock(mutex);
    password = text.substr(0, std::min(text.find('\0'), JoinRequestPayload::passwordSize));
}

std::string JoinRules::GetPassword() const {
    const std::lock_guard lock(mutex);
    return password;
}

void JoinRules::AddBan(std::string_view address) {
    const std::lock_guard lock(mutex);
    bans.emplace(address);
}

void JoinRules::NoteDeparture(uint32_t address) {
    const std::lock_guard lock(mutex);
    if (acceptMode == AcceptMode::rejoinOnly && rejoiners.size() < maxRejoiners) rejoiners.insert(address);
}

JoinFailure JoinRules::CanAcceptJoin(bool flagged, size_t nodeCount) const {
    if (flagged ? acceptMode == AcceptMode::closed : acceptMode != AcceptMode::open)
        return JoinFailure::notAccepting;
    return nodeCount < nodeLimit ? JoinFailure::none : JoinFailure::sessionFull;
}

JoinFailure JoinRules::JudgePortRequest(bool flagged, size_t nodeCount) const {
    const std::lock_guard lock(mutex);
    return acceptMode == AcceptMode::rejoinOnly ? JoinFailure::none : CanAcceptJoin(flagged, nodeCount);
}

JoinFailure JoinRules::JudgeJoin(const JoinRequestPayload& request, uint32_t address,
                                 size_t nodeCount) const {
    const std::lock_guard lock(mutex);
    const JoinFailure refusal = CanAcceptJoin(request.flagged, nodeCount);
    if (refusal != JoinFailure::none && !rejoiners.contains(address)) return refusal;
    if (nodeCount >= maxNodes) return JoinFailure::sessionFull;
    if (!password.empty() && request.password != password) return JoinFailure::wrongPassword;
    return bans.contains(platform::AddressText(address)) ? JoinFailure::banned : JoinFailure::none;
}
