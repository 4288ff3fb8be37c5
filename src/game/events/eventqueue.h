// The three event queues and the pool that their records come from.
//
// A queue belongs to the thread that processes it: the main loop's to the main thread, the others to the
// thread that runs the simulation steps. What other threads add waits until the owner takes it in, so that
// an event that came while the step's events were being sent is sent with the next step's.
#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "foundation/engineerror.h"
#include "game/events/gameevent.h"

class EventPool {
  public:
    GameEvent* Get();
    void Return(GameEvent* event);
    void Return(const std::vector<GameEvent*>& events);
    int CountUsed() const;

  private:
    static constexpr int blockSize = 256;
    mutable std::mutex lock;
    std::vector<std::unique_ptr<GameEvent[]>> blocks;
    std::vector<GameEvent*> free;
};

class EventQueue;

// A fresh record that is being filled. It joins its queue when the handle ends.
class EventHandle {
  public:
    EventHandle(EventQueue* target, GameEvent* record) : queue(target), event(record) {}
    EventHandle(EventHandle&& other) noexcept : queue(other.queue), event(other.event) {
        other.event = nullptr;
    }
    EventHandle& operator=(EventHandle&&) = delete;
    ~EventHandle();
    GameEvent* operator->() const { return event; }
    GameEvent& operator*() const { return *event; }

  private:
    EventQueue* queue;
    GameEvent* event;
};

class EventQueue {
  public:
    static constexpr int capacity = 512;
    // Far more than a step's worth: only a queue that nobody processes loses events of other threads.
    static constexpr int handedOverCapacity = 8192;

    explicit EventQueue(EventPool& events) : pool(events) {
        // Reserves enough that a busy step does not allocate.
        for (auto* list : {&entries, &spare}) list->reserve(capacity);
    }
    ~EventQueue() { Clear(); }

    // For any thread. A full queue gives up its first surface event (Misc::Gripline), else its oldest event.
    [[nodiscard]] EventHandle AddEvent();
    // The next event without removing it; none at the end. Start at position 0.
    const GameEvent* ReadNext(int& position) const;
    int Count() const;

    // Only for the thread that processes the queue: `MergePending` and `TakeAll` make the caller its owner.
    void MergePending();  // takes in what other threads added
    // Moves the events into the list. The caller returns them to the pool.
    void TakeAll(std::vector<GameEvent*>& events);
    void Clear();  // drops everything, also what other threads added

  private:
    friend EventHandle;
    friend class EventQueues;
    void Submit(GameEvent* event);
    void Append(GameEvent* event);  // the caller holds `lock`

    EventPool& pool;
    mutable std::mutex lock;
    std::vector<GameEvent*> entries, handedOver;
    std::vector<GameEvent*> spare;  // an empty list whose memory the next `EventQueues::Process` uses
    std::atomic<std::thread::id> owner{std::this_thread::get_id()};
};

class EventQueues : public GameComponent {
  public:
    EventPool pool;
    EventQueue mainLoop{pool};
    EventQueue stepA{pool};  // received and replayed events
    EventQueue stepB{pool};  // events that the game posts: they are sent, recorded and then dispatched

    // Dispatches the events of a queue; those that are posted meanwhile wait for the next call. The step
    // queues hand their VFX events to the main thread. Step B's queue is not merged here: that happens before
    // its events are sent.
    void Process(EventQueue& queue);
    void DispatchVfx();  // on the main thread, after it has processed `mainLoop`
    void Clear();

  private:
    static constexpr int vfxCapacity = 128;
    void HandOverVfx(GameEvent* event);
    std::mutex vfxLock;
    std::vector<GameEvent*> vfx, vfxSpare;
};
inline EventQueues* eventQueues = nullptr;

// Adds a copy of the event to a queue. Without one, to `stepB`, whose events are sent, recorded and
// dispatched.
void PostEventCopy(const GameEvent& event);
void PostEventCopy(const GameEvent& event, EventQueue& queue);

// Hands an event to the object that it concerns. The same on every instance of a network game.
void DispatchEvent(const GameEvent& event);
