// What waits to be said, the most important first. Times are seconds of the frame clock.
#pragma once

#include <optional>

#include "sound/speech/commentaryscript.h"

struct CommentaryRequest {
    CommentaryEvent* event;
    CommentaryInputs inputs;
    float time;  // s of simulation time
};

class CommentaryQueue {
  public:
    static constexpr size_t capacity = 16;
    CommentaryQueue() { requests.reserve(capacity + 1); }

    // `force`: whatever its detail and its probability, unless the spotter is switched off.
    void QueueCommentaryEvent(const CommentaryRequest& request, bool force, float now);
    void NoteSpeech(float now) { lastActivity = now; }
    // None while the last one's pause lasts. Requests whose event was played too lately are dropped.
    [[nodiscard]] std::optional<CommentaryRequest> TakeNext(float now);
    void Clear();

  private:
    void ExpireCommentaryRequests(float now);

    std::vector<CommentaryRequest> requests;
    float lastActivity = -1, gap = 0;
};
