// How fast game events get from the code that posts them to the code that handles them.
#include "game/components.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "support/figure.h"

namespace {

// Posts as many events as a busy step does, then dispatches them, and so on.
void PostAndDispatch(benchmark::State& state) {
    constexpr int events = 1'000'000, perStep = 100;
    const Components components;
    EventQueues& queues = *eventQueues;
    for (auto _ : state)
        for (int posted = 0; posted < events; posted += perStep) {
            for (int i = 0; i < perStep; ++i) {
                const EventHandle event = queues.stepB.AddEvent();
                event->Init(Delivery::reliable, EventCategory::system, 1, SystemEvent::CheckPoint, 11, i);
                event->Put(0, 1.5f);
            }
            queues.stepB.MergePending();
            queues.Process(queues.stepB);
        }
}

}  // namespace

int main() {
    return RunFigures({{.room = "events",
                        .name = "post, queue and dispatch a million events",
                        .unit = "s",
                        .aim = 0.3,
                        .run = PostAndDispatch,
                        .iterations = 1}});
}
