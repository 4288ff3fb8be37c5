// Clocks, threads and processes, shared libraries, and what the machine is.
#include "platform/system.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <sched.h>
#include <spawn.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>
#if defined(__x86_64__)
#include <cpuid.h>
#include <x86intrin.h>
#endif

// POSIX leaves this declaration to the program. StartProcess hands it on so that the child
// inherits the environment.
extern char** environ;

namespace platform {

namespace fs = std::filesystem;

// --- clocks ---------------------------------------------------------------------------------------

namespace {

// Taken when it is first asked for: global stopwatches of other files may be made before this file's globals.
std::chrono::steady_clock::time_point GetProcessStart() {
    static const auto start = std::chrono::steady_clock::now();
    return start;
}

}  // namespace

double PerformanceTime() {
    // Fetched before the present time is read. In a single expression the first call might read
    // the clock first and give a negative time.
    const auto start = GetProcessStart();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}
uint32_t TickCount() {
    // Wraps to 0 after 2^32 ms, about 49.7 days. Unsigned differences between two counts stay
    // right across one wrap.
    return uint32_t(std::chrono::duration_cast<std::chrono::milliseconds>(
                        std::chrono::steady_clock::now().time_since_epoch())
                        .count());
}
void SleepMs(double duration) {
    std::this_thread::sleep_for(std::chrono::duration<double, std::milli>(duration));
}
void SleepUntil(double performanceTime) {
    // Takes a moment on the scale of PerformanceTime, not a duration; one that has already passed
    // returns at once.
    std::this_thread::sleep_until(GetProcessStart() +
                                  std::chrono::duration_cast<std::chrono::steady_clock::duration>(
                                      std::chrono::duration<double>(performanceTime)));
}

// --- threads and processes ------------------------------------------------------------------------

bool SetThreadPriority(Priority priority) {
    // Tries the round-robin scheduler first. If the host refuses, the thread falls through to the
    // shared scheduler with a nice value of -10, for realtime and high alike.
    if (priority == Priority::realtime || priority == Priority::high) {
        sched_param parameters{};
        parameters.sched_priority = priority == Priority::realtime ? 10 : 1;
        if (pthread_setschedparam(pthread_self(), SCHED_RR, &parameters) == 0) return true;
    }
    const sched_param shared{};
    // A thread that was round-robin before must return to the shared scheduler, where the nice
    // value counts.
    pthread_setschedparam(pthread_self(), SCHED_OTHER, &shared);
    const int nice = priority == Priority::low ? 10 : priority == Priority::normal ? 0 : -10;
    // Linux keeps nice values per thread, so the thread's id limits the change to the caller.
    // Values below 0 usually need a privilege, and without it the result is false.
    return setpriority(PRIO_PROCESS, id_t(gettid()), nice) == 0;
}
bool SetProcessPriority(Priority priority) {
    const int nice = priority == Priority::low ? 10 : priority == Priority::normal ? 0 : -10;
    return setpriority(PRIO_PROCESS, 0, nice) == 0;
}
bool SetProcessorMask(uint64_t mask) {
    cpu_set_t set;
    CPU_ZERO(&set);
    // Bit i stands for processor i, so a mask of 5 allows processors 0 and 2. An empty mask makes
    // the host's call fail.
    for (int i = 0; i < 64; ++i)
        if (mask >> i & 1) CPU_SET(i, &set);
    // The 0 means the calling thread; other threads that already run keep their processors.
    return sched_setaffinity(0, sizeof set, &set) == 0;
}
uint64_t CurrentThreadId() {
    static thread_local const auto id = uint64_t(gettid());  // asked in every step: spare the system call
    return id;
}
// The library may answer 0 when it doesn't know the count.
int ProcessorCount() { return std::max(1, int(std::thread::hardware_concurrency())); }

bool StartProcess(std::string_view program, const std::vector<std::string>& arguments) {
    std::string path = DiskPath(program);
    std::vector<std::string> texts{path};
    texts.insert(texts.end(), arguments.begin(), arguments.end());
    std::vector<char*> pointers;
    // The pointers are collected only once `texts` is complete, since a growing vector moves its
    // strings and would leave them dangling. The list must end with a null.
    for (std::string& text : texts) pointers.push_back(text.data());
    pointers.push_back(nullptr);
    pid_t child;
    return posix_spawn(&child, path.c_str(), nullptr, nullptr, pointers.data(), environ) == 0;
}

// Holds a lock on an open file, not the mere existence of that file. The host drops the lock when
// the process ends, so a file left behind doesn't block the next start.
bool NamedLock::Take(std::string_view name) {
    Release();
    std::string file(name);
    for (char& c : file)
        if (c == '\\' || c == '/' || c == ' ') c = '_';
    const char* runtimeFolder = getenv("XDG_RUNTIME_DIR");
    std::error_code error;
    const std::string temporaryFolder = fs::temp_directory_path(error).string();
    for (const std::string& folder : {std::string(runtimeFolder ? runtimeFolder : ""), temporaryFolder}) {
        if (folder.empty()) continue;
        const std::string path = folder + "/" + file + std::to_string(getuid()) + ".lock";
        // O_CLOEXEC matters to the lock: a started child that inherited the descriptor would keep
        // the lock after this process had let go.
        handle = open(path.c_str(), O_CREAT | O_RDWR | O_CLOEXEC | O_NOFOLLOW, 0600);
        if (handle < 0) continue;  // the session's folder may belong to somebody else, or be gone
        // Doesn't wait. Failure here means no lock, and the next folder isn't tried, because
        // another process may hold the lock in this one.
        if (flock(handle, LOCK_EX | LOCK_NB) == 0) return true;
        Release();
        return false;
    }
    return true;  // where no file can be made there is no sign of another process
}
void NamedLock::Release() {
    // Closing the descriptor gives up the lock; the file itself stays.
    if (handle >= 0) close(handle);
    handle = -1;
}

// --- shared libraries -----------------------------------------------------------------------------

SharedLibrary& SharedLibrary::operator=(SharedLibrary&& other) noexcept {
    // The former library passes to `other` and isn't closed here. Assigning an object to itself
    // changes nothing.
    std::swap(handle, other.handle);
    return *this;
}
// An empty result means success. RTLD_NOW makes missing functions show up here and not at their
// first call.
std::string SharedLibrary::Open(std::string_view path) {
    Close();
    std::error_code error;
    // A bare name would be searched in the host's own folders.
    handle = dlopen(fs::absolute(DiskPath(path), error).c_str(), RTLD_NOW | RTLD_LOCAL);
    if (handle) return {};
    const char* const reason = dlerror();
    return reason ? reason : "unknown error";
}
void SharedLibrary::Close() {
    if (handle) dlclose(handle);
    handle = nullptr;
}
void* SharedLibrary::Find(const char* symbol) const { return handle ? dlsym(handle, symbol) : nullptr; }

// --- machine --------------------------------------------------------------------------------------

namespace {

MachineInfo ReadMachineInfo() {
    MachineInfo info;
    utsname name{};
    uname(&name);
    // A release such as "6.8.0-45-generic" gives 6, 8 and 0. Numbers that don't match leave their
    // fields as they were.
    sscanf(name.release, "%d.%d.%d", &info.osMajor, &info.osMinor, &info.osBuild);
    info.osName = name.sysname;
    std::ifstream release("/etc/os-release");
    for (std::string line; std::getline(release, line);)
        if (line.starts_with("PRETTY_NAME=\"")) info.osName = line.substr(13, line.size() - 14);
    info.memoryBytes = uint64_t(sysconf(_SC_PHYS_PAGES)) * uint64_t(sysconf(_SC_PAGE_SIZE));
#if defined(__x86_64__)
    unsigned r[4];
    const auto append = [](std::string& text, unsigned value) {
        // Takes the lowest byte first, as the processor packs its text, and skips zero bytes.
        for (int shift = 0; shift < 32; shift += 8)
            if (const char c = char(value >> shift)) text += c;
    };
    if (__get_cpuid(0, &r[0], &r[1], &r[2], &r[3]))
        for (const int i : {1, 3, 2}) append(info.processorVendor, r[i]);
    if (__get_cpuid(1, &r[0], &r[1], &r[2], &r[3])) info.processorSignature = r[0];
    // Three leaves of 16 bytes each make up to 48 characters. A leaf that the processor lacks is
    // passed over.
    for (unsigned leaf = 0x80000002; leaf <= 0x80000004; ++leaf)
        if (__get_cpuid(leaf, &r[0], &r[1], &r[2], &r[3]))
            for (const unsigned value : r) append(info.processorBrand, value);
#endif
    return info;
}

}  // namespace

const MachineInfo& GetMachineInfo() {
    // Read once, at the first call; later calls get the same object.
    static const MachineInfo info = ReadMachineInfo();
    return info;
}

// The unit depends on the processor type: time-stamp counts on x86-64, ticks of the steady clock
// elsewhere.
uint64_t ReadCycleCounter() {
#if defined(__x86_64__)
    return __rdtsc();
#else
    return uint64_t(std::chrono::steady_clock::now().time_since_epoch().count());
#endif
}

}  // namespace platform
