// What the system asks of its host: clocks, paths, folders, shared libraries, processes.
//
// Paths inside the program have back-slashes and any letter case. Only the functions here turn one into a
// path on disk: every name that a library or the host gets has gone through `DiskPath`.
#pragma once

#include <cstdint>
#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// --- clocks ---------------------------------------------------------------------------------------
double PerformanceTime();       // s, monotonic, from the process's start
uint32_t TickCount();           // ms, monotonic
void SleepMs(double duration);  // ms, fractions are kept
void SleepUntil(double performanceTime);

// --- paths and files ------------------------------------------------------------------------------
// The path on disk of a program path. Each folder or file is found in any letter case, in UTF-8 or Latin-1; a
// name that is not there is given in UTF-8. Relative paths count from the working folder.
std::string DiskPath(std::string_view path);
// The program path of a path on disk.
std::string ProgramPath(std::string_view diskPath);

struct FileTimes {  // seconds since 1970
    int64_t access = -1, modification = -1, creation = -1;
};
struct FolderEntry {
    std::string name;
    bool folder = false;
    bool hidden = false;
    int64_t size = 0;
};

[[nodiscard]] bool FileExists(std::string_view path);
[[nodiscard]] bool FolderExists(std::string_view path);
[[nodiscard]] int64_t FileSize(std::string_view path);  // -1 when missing
FileTimes GetFileTimes(std::string_view path);
std::vector<FolderEntry> ListFolder(
    std::string_view path);                // gives its entries sorted by name, without "." and ".."
bool CreateFolder(std::string_view path);  // one level; true when it is there afterwards
bool MakeWritable(std::string_view path);
bool RemoveFile(std::string_view path);
bool RemoveFolderTree(std::string_view path);
bool RenameFile(std::string_view from, std::string_view to);  // replaces an existing one in one step
// A log, which begins empty unless another process still writes it: then both add to what stands there.
[[nodiscard]] std::FILE* OpenLog(std::string_view path);
[[nodiscard]] std::string GetWorkingFolder();  // program path with a trailing back-slash
bool SetWorkingFolder(std::string_view path);

// --- threads and processes ------------------------------------------------------------------------
enum class Priority { low, normal, high, realtime };
bool SetThreadPriority(Priority priority);  // of the calling thread; false when the host refuses
bool SetProcessPriority(Priority priority);
bool SetProcessorMask(uint64_t mask);  // of the process
uint64_t CurrentThreadId();
int ProcessorCount();
bool StartProcess(std::string_view program, const std::vector<std::string>& arguments);

// A lock that only one process at a time can hold; it ends with its holder.
class NamedLock {
  public:
    NamedLock() = default;
    ~NamedLock() { Release(); }
    NamedLock(const NamedLock&) = delete;
    NamedLock& operator=(const NamedLock&) = delete;
    [[nodiscard]] bool Take(std::string_view name);  // false when another process holds it
    void Release();

  private:
    int handle = -1;
};

// --- shared libraries -----------------------------------------------------------------------------
class SharedLibrary {
  public:
    SharedLibrary() = default;
    ~SharedLibrary() { Close(); }
    SharedLibrary(SharedLibrary&& other) noexcept : handle(other.handle) { other.handle = nullptr; }
    SharedLibrary& operator=(SharedLibrary&& other) noexcept;
    [[nodiscard]] std::string Open(std::string_view path);  // what is wrong with it; empty once it is open
    void Close();
    [[nodiscard]] void* Find(const char* symbol) const;  // none when it exports no such name
    explicit operator bool() const { return handle != nullptr; }

  private:
    void* handle = nullptr;
};

// --- machine --------------------------------------------------------------------------------------
struct MachineInfo {
    std::string osName;  // "Debian GNU/Linux 12"
    int osMajor = 0, osMinor = 0, osBuild = 0;
    uint64_t memoryBytes = 0;
    std::string processorVendor, processorBrand;
    uint32_t processorSignature = 0;
};
const MachineInfo& GetMachineInfo();
uint64_t ReadCycleCounter();

}  // namespace platform
