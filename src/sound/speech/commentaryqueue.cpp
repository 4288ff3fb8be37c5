#include "sound/speech/commentaryqueue.h"

#include "game/settings/plrfile.h"
#include "sound/chance.h"

void CommentaryQueue::ExpireCommentaryRequests(float now) {
    std::erase_if(requests, [now](const CommentaryRequest& waiting) {
        return now > waiting.time + waiting.event->timeToLive;
    });
}

void CommentaryQueue::QueueCommentaryEvent(const CommentaryRequest& request, bool force, float now) {
    ExpireCommentaryRequests(now);
    const CommentaryEvent& event = *request.event;
    const int32_t detail = playerFile->spotterDetail;
    if (!(force && detail >= 1) && (detail < event.detail || event.probability < chance::Unit())) return;
    const auto yields = [&](const CommentaryRequest& waiting) {
        return waiting.event->priority < event.priority;
    };
    requests.insert(std::ranges::find_if(requests, yields), request);
    if (requests.size() > capacity) requests.pop_back();
}

std::optional<CommentaryRequest> CommentaryQueue::TakeNext(float now) {
    if (std::fabs(lastActivity - now) < gap) return std::nullopt;
    ExpireCommentaryRequests(now);
    while (!requests.empty()) {
        const CommentaryRequest request = requests.front();
        requests.erase(requests.begin());
        if (std::fabs(now - request.event->lastPlayed) <= request.event->spacing) continue;
        request.event->lastPlayed = now;
        gap = request.event->pause;
        return request;
    }
    return std::nullopt;
}

void CommentaryQueue::Clear() {
    requests.clear();
    lastActivity = -1, gap = 0;
}
