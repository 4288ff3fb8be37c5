#include "camera/replay/workingfile.h"

namespace {
constexpr size_t batchSize = 1 << 16;  // bytes
}

WorkingFile::WorkingFile(std::string fileName) : name(std::move(fileName)) {
    failed = !file.OpenWrite(name, SmartFile::plain, true);
    dataStart = file.Tell();
    tail.reserve(4 * batchSize), batch.reserve(4 * batchSize);
    writer = std::thread([this] { RunWriter(); });
}

WorkingFile::~WorkingFile() {
    {
        const std::lock_guard held(lock);
        ending = true;
    }
    changed.notify_all();
    writer.join();
    file.Close();
    if (!DeleteMemoryFile(name)) DeleteFileForced(name);
}

void WorkingFile::Append(std::span<const uint8_t> bytes) {
    tail.insert(tail.end(), bytes.begin(), bytes.end());
    if (tail.size() < batchSize || writing) return;
    handedOver += int64_t(tail.size());
    batch.swap(tail);
    tail.clear();
    {
        const std::lock_guard held(lock);
        writing = true;
    }
    changed.notify_all();
}

void WorkingFile::RunWriter() {
    std::unique_lock held(lock);
    for (;;) {
        changed.wait(held, [this] { return writing || ending; });
        if (ending) return;
        held.unlock();
        if (!file.SeekEnd() || file.Write(batch.data(), batch.size()) != batch.size() || !file.Flush())
            failed = true;
        held.lock();
        writing = false;
        changed.notify_all();
    }
}

void WorkingFile::WaitForWriter() {
    if (!writing) return;
    std::unique_lock held(lock);
    changed.wait(held, [this] { return !writing; });
}

bool WorkingFile::Read(int64_t position, std::span<uint8_t> bytes) {
    if (position < 0 || position + std::ssize(bytes) > GetSize()) return false;
    const auto fromFile = size_t(std::clamp<int64_t>(handedOver - position, 0, std::ssize(bytes)));
    if (fromFile > 0) {
        WaitForWriter();
        if (failed || file.Seek(dataStart + position) < 0 || file.Read(bytes.data(), fromFile) != fromFile)
            return false;
    }
    std::copy_n(tail.begin() + std::max<int64_t>(position - handedOver, 0), bytes.size() - fromFile,
                bytes.begin() + ptrdiff_t(fromFile));
    return true;
}
