#include "net/session/netthread.h"

#include "platform/system.h"

void NetThread::Start(std::function<void()> function) {
    Stop();
    const std::lock_guard lock(mutex);
    suspended = true;
    stopping = false;
    worker = std::thread([run = std::move(function)] {
        platform::SetThreadPriority(platform::Priority::high);
        run();
    });
}

bool NetThread::NextPass() {
    std::unique_lock lock(mutex);
    working = false;
    changed.notify_all();
    changed.wait(lock, [&] { return stopping || !suspended; });
    working = !stopping;
    return working;
}

void NetThread::Stop() {
    {
        const std::lock_guard lock(mutex);
        stopping = true;
    }
    changed.notify_all();
    Wake();
    if (worker.joinable()) worker.join();
}

void NetThread::Suspend() {
    std::unique_lock lock(mutex);
    suspended = true;
    Wake();
    changed.wait(lock, [&] { return !working || !suspended; });
}

void NetThread::Resume() {
    const std::lock_guard lock(mutex);
    suspended = false;
    changed.notify_all();
}
