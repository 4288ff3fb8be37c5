#include "game/events/eventqueue.h"

#include "foundation/tracelog.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/physicsthread.h"

// --- pool -----------------------------------------------------------------------------------------
GameEvent* EventPool::Get() {
    const std::lock_guard held(lock);
    if (free.empty()) {
        blocks.push_back(std::make_unique<GameEvent[]>(blockSize));
        free.reserve(blocks.size() * blockSize);  // so that returning a record never allocates
        for (int i = blockSize; i-- > 0;) free.push_back(&blocks.back()[size_t(i)]);
    }
    GameEvent* event = free.back();
    free.pop_back();
    return event;
}

void EventPool::Return(GameEvent* event) {
    const std::lock_guard held(lock);
    free.push_back(event);
}

void EventPool::Return(const std::vector<GameEvent*>& events) {
    const std::lock_guard held(lock);
    free.insert(free.end(), events.begin(), events.end());
}

int EventPool::CountUsed() const {
    const std::lock_guard held(lock);
    return int(blocks.size()) * blockSize - int(free.size());
}

// --- queue ----------------------------------------------------------------------------------------
EventHandle::~EventHandle() {
    if (event) queue->Submit(event);
}

EventHandle EventQueue::AddEvent() {
    GameEvent* event = pool.Get();
    event->SetHeader({}, 0, {}, GameEvent::noSlot, 0, 0);  // clears what its earlier use has left
    event->time = 0, event->sender = GameEvent::noSender;
    return {this, event};
}

void EventQueue::Submit(GameEvent* event) {
    const std::lock_guard held(lock);
    if (owner == std::this_thread::get_id()) {
        Append(event);
    } else if (handedOver.size() < handedOverCapacity) {
        handedOver.push_back(event);
    } else {
        TRACE(1, "Event of another thread dropped: %s", GetEventTypeName(event->code).c_str());
        pool.Return(event);
    }
}

void EventQueue::Append(GameEvent* event) {
    if (entries.size() >= capacity) {
        auto victim = std::find_if(entries.begin(), entries.end(), [](const GameEvent* queued) {
            return queued->Is(EventCategory::misc, MiscEvent::Gripline);
        });
        if (victim == entries.end()) {
            for (size_t i = 0; i < entries.size(); ++i)
                TRACE(1, "Event Queue Overflow Event %d et=%.2f %s", int(i), double(entries[i]->time),
                      GetEventTypeName(entries[i]->code).c_str());
            victim = entries.begin();
        }
        pool.Return(*victim);
        entries.erase(victim);
    }
    entries.push_back(event);
}

const GameEvent* EventQueue::ReadNext(int& position) const {
    const std::lock_guard held(lock);
    return position >= 0 && position < int(entries.size()) ? entries[size_t(position++)] : nullptr;
}

int EventQueue::Count() const {
    const std::lock_guard held(lock);
    return int(entries.size());
}

void EventQueue::MergePending() {
    const std::lock_guard held(lock);
    owner = std::this_thread::get_id();
    // Events for which the queue has no room wait for the next call.
    const size_t count = std::min(handedOver.size(), capacity - std::min(entries.size(), size_t(capacity)));
    const auto end = handedOver.begin() + ptrdiff_t(count);
    entries.insert(entries.end(), handedOver.begin(), end);
    handedOver.erase(handedOver.begin(), end);
}

void EventQueue::TakeAll(std::vector<GameEvent*>& events) {
    events.clear();
    const std::lock_guard held(lock);
    owner = std::this_thread::get_id();
    entries.swap(events);
}

void EventQueue::Clear() {
    const std::lock_guard held(lock);
    pool.Return(entries), pool.Return(handedOver);
    entries.clear(), handedOver.clear();
}

// --- queues ---------------------------------------------------------------------------------------
void EventQueues::Process(EventQueue& queue) {
    Expect(&queue == &mainLoop ? !physicsThread->IsCurrentThread() : HoldsSteps());
    if (&queue != &stepB) queue.MergePending();
    // Dispatching may process the queue again, from a loop of the menus: every call has a list of its own.
    std::vector<GameEvent*> events = std::move(queue.spare);
    queue.TakeAll(events);
    const bool step = &queue != &mainLoop;
    for (GameEvent*& event : events) {
        if (step && event->category == EventCategory::vfx)
            HandOverVfx(event), event = nullptr;
        else
            DispatchEvent(*event);
    }
    std::erase(events, nullptr);
    pool.Return(events);
    queue.spare = std::move(events);
}

void EventQueues::HandOverVfx(GameEvent* event) {
    const std::lock_guard held(vfxLock);
    if (vfx.size() < vfxCapacity) {
        vfx.push_back(event);
    } else {
        TRACE(1, "Effect dropped: %s", GetEventTypeName(event->code).c_str());
        pool.Return(event);
    }
}

void EventQueues::DispatchVfx() {
    Expect(!physicsThread->IsCurrentThread());
    std::vector<GameEvent*> events = std::move(vfxSpare);
    events.clear();
    {
        const std::lock_guard held(vfxLock);
        events.swap(vfx);
    }
    for (GameEvent* event : events) DispatchEvent(*event);
    pool.Return(events);
    vfxSpare = std::move(events);
}

void EventQueues::Clear() {
    mainLoop.Clear(), stepA.Clear(), stepB.Clear();
    const std::lock_guard held(vfxLock);
    pool.Return(vfx);
    vfx.clear();
}

void PostEventCopy(const GameEvent& event) { PostEventCopy(event, eventQueues->stepB); }
void PostEventCopy(const GameEvent& event, EventQueue& queue) { event.CopyTo(*queue.AddEvent()); }
