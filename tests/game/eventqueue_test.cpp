/*
 * Checks event queues when they are full, when another thread posts to them and when several
 * threads do so at once. Add lets the queue hand out an event, fills its header and stores one
 * number as payload; Numbers walks the queue and reads the numbers back, so a test can compare
 * content and order. The queues share one pool, whose count of used events must return to zero.
 */
#include "game/events/eventqueue.h"

#include <gtest/gtest.h>

#include <thread>

#include "game/events/eventtypes.h"

namespace {

void Add(EventQueue& queue, EventCategory category, int type, int32_t number) {
    const EventHandle event = queue.AddEvent();
    event->Init(Delivery::local, category, 0, type, 4);
    event->Put(0, number);
}

std::vector<int32_t> Numbers(const EventQueue& queue) {
    std::vector<int32_t> numbers;
    // ReadNext moves position on itself and returns null at the end, so the loop has no step of
    // its own.
    for (int position = 0; const GameEvent* event = queue.ReadNext(position);)
        numbers.push_back(event->Get<int32_t>(0));
    return numbers;
}

TEST(EventQueue, FullOneGivesUpSurfaceEventsThenTheOldest) {
    EventQueues queues;
    EventQueue& queue = queues.stepB;
    for (int i = 0; i < EventQueue::capacity; ++i)
        Add(queue, EventCategory::misc, i == 3 ? int(MiscEvent::Gripline) : int(MiscEvent::LuckyDog), i);
    Add(queue, EventCategory::misc, MiscEvent::LuckyDog, 1000);
    Add(queue, EventCategory::misc, MiscEvent::LuckyDog, 1001);
    const std::vector<int32_t> numbers = Numbers(queue);
    ASSERT_EQ(numbers.size(), size_t(EventQueue::capacity));
    // Event 3 is the one Gripline and goes first, to make room for 1000; then 0, the oldest, goes
    // for 1001.
    EXPECT_EQ(std::vector(numbers.begin(), numbers.begin() + 4), (std::vector{1, 2, 4, 5}));
    EXPECT_EQ(numbers.back(), 1001);
    queues.Clear();
    EXPECT_EQ(queues.pool.CountUsed(), 0);
}

TEST(EventQueue, EventsOfOtherThreadsWaitUntilTheyAreTakenIn) {
    EventQueues queues;
    eventQueues = &queues;
    Add(queues.stepB, EventCategory::misc, MiscEvent::LuckyDog, 1);
    GameEvent event;
    event.Init(Delivery::local, EventCategory::misc, 0, MiscEvent::LuckyDog, 4);
    event.Put(0, 2);
    // join comes before 3 is added, so 2 is posted earlier and still ends up behind 3:
    // MergePending decides its place, not the time of posting.
    std::thread([&] { PostEventCopy(event); }).join();
    Add(queues.stepB, EventCategory::misc, MiscEvent::LuckyDog, 3);
    EXPECT_EQ(Numbers(queues.stepB), (std::vector{1, 3}));
    queues.stepB.MergePending();
    EXPECT_EQ(Numbers(queues.stepB), (std::vector{1, 3, 2}));
    eventQueues = nullptr;
}

TEST(EventQueue, ManyThreadsHandOverWithoutLoss) {
    constexpr int threads = 4, perThread = 20000, mostAhead = 4000;
    EventQueues queues;
    std::atomic<int> posted{0}, received{0};
    std::vector<std::thread> posters;
    for (int t = 0; t < threads; ++t)
        posters.emplace_back([&, t] {
            for (int i = 0; i < perThread; ++i) {
                while (posted - received > mostAhead) std::this_thread::yield();
                Add(queues.stepA, EventCategory::misc, MiscEvent::LuckyDog, t * perThread + i);
                ++posted;
            }
        });
    std::vector<int> next(threads, 0);  // number of each thread's next event: they keep their order
    std::vector<GameEvent*> events;
    while (received < threads * perThread) {
        queues.stepA.MergePending();
        queues.stepA.TakeAll(events);
        for (const GameEvent* event : events) {
            const int number = event->Get<int32_t>(0);
            // 45000, say, is event 5000 of thread 2.
            EXPECT_EQ(number % perThread, next[size_t(number / perThread)]++);
        }
        queues.pool.Return(events);
        received += int(events.size());
    }
    for (std::thread& poster : posters) poster.join();
    EXPECT_EQ(queues.pool.CountUsed(), 0);
}

}  // namespace
