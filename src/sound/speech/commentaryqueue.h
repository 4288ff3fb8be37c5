// What waits to be said, the most important first. Times are seconds of simulation time; `now` is that of the
// present frame.
#pragma once

#include <optional>

#include "sound/speech/commentaryscript.h"

struct CommentaryRequest {
    CommentaryEvent* event;
    CommentaryInputs inputs;
    float time;  // when it was asked for
};

class CommentaryQueue {
  public:
    static constexpr size_t capacity = 16;
    CommentaryQueue() { requests.reserve(capacity + 1); }

    // With `force` the request is taken whatever the event's detail and probability, unless the spotter is
    // switched off.
    void QueueCommentaryEvent(const CommentaryRequest& request, bool force, float now);
    void NoteSpeech(float now) { lastActivity = now; }
    // The next request to speak; none while the pause after the last one lasts. Requests whose event was
    // played too recently are dropped.
    [[nodiscard]] std::optional<CommentaryRequest> TakeNext(float now);
    void Clear();

  private:
    void ExpireCommentaryRequests(float now);

    std::vector<CommentaryRequest> requests;
    float lastActivity = -1, gap = 0;
};
