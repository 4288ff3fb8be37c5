// The file that a recording grows in. A thread of its own does the writing, so that no simulation step waits
// for the disk. It is deleted when this object ends.
#pragma once

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <span>
#include <string>
#include <thread>
#include <vector>

#include "foundation/smartfile.h"

class WorkingFile {
  public:
    explicit WorkingFile(std::string fileName);
    ~WorkingFile();

    bool HasFailed() const { return failed; }  // it could not be made, or something could not be written
    int64_t GetSize() const { return handedOver + int64_t(tail.size()); }
    void Append(std::span<const uint8_t> bytes);
    void WaitForWriter();
    // Reads anything that was appended, also when it is not on the disk yet.
    [[nodiscard]] bool Read(int64_t position, std::span<uint8_t> bytes);

  private:
    void RunWriter();

    const std::string name;
    std::vector<uint8_t> tail;  // bytes that the writer has not got yet
    int64_t handedOver = 0;
    std::atomic<bool> failed{false};

    // While `writing` is set, only the writer's thread may use `file` and `batch`.
    SmartFile file;
    std::vector<uint8_t> batch;
    int64_t dataStart = 0;

    std::mutex lock;
    std::condition_variable changed;
    std::atomic<bool> writing{false};
    bool ending = false;
    std::thread writer;
};
