#include "platform/system.h"

#include <dirent.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <sched.h>
#include <spawn.h>
#include <strings.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>
#if defined(__x86_64__)
#include <cpuid.h>
#include <x86intrin.h>
#endif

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
    const auto start = GetProcessStart();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}
uint32_t TickCount() {
    return uint32_t(std::chrono::duration_cast<std::chrono::milliseconds>(
                        std::chrono::steady_clock::now().time_since_epoch())
                        .count());
}
void SleepMs(double duration) {
    std::this_thread::sleep_for(std::chrono::duration<double, std::milli>(duration));
}
void SleepUntil(double performanceTime) {
    std::this_thread::sleep_until(GetProcessStart() +
                                  std::chrono::duration_cast<std::chrono::steady_clock::duration>(
                                      std::chrono::duration<double>(performanceTime)));
}

// --- paths and files ------------------------------------------------------------------------------

namespace {

// The folder's entry that equals the name without regard to case; empty when there is none.
std::string FindEntryNoCase(const std::string& folder, const std::string& name) {
    DIR* directory = opendir(folder.empty() ? "." : folder.c_str());
    if (!directory) return {};
    std::string found;
    while (const dirent* entry = readdir(directory)) {
        if (strcasecmp(entry->d_name, name.c_str()) == 0 && (found.empty() || entry->d_name < found))
            found = entry->d_name;
    }
    closedir(directory);
    return found;
}

}  // namespace

std::string DiskPath(std::string_view path) {
    std::string result(path);
    std::replace(result.begin(), result.end(), '\\', '/');
    if (result.empty() || access(result.c_str(), F_OK) == 0) return result;

    // Walk down element by element, with the letter case of what is there.
    std::string found = result[0] == '/' ? "/" : "";
    size_t start = 0;
    while (start < result.size()) {
        const size_t end = std::min(result.find('/', start), result.size());
        const std::string element = result.substr(start, end - start);
        start = end + 1;
        if (element.empty()) continue;
        const std::string wanted = found + element;
        if (access(wanted.c_str(), F_OK) == 0) {
            found = wanted;
        } else {
            const std::string entry = FindEntryNoCase(found, element);
            if (entry.empty()) {
                found = wanted;
                if (end < result.size()) found += result.substr(end);
                return found;
            }
            found += entry;
        }
        if (end < result.size()) found += '/';
    }
    return found;
}

std::string ProgramPath(std::string_view diskPath) {
    std::string result(diskPath);
    std::replace(result.begin(), result.end(), '/', '\\');
    return result;
}

namespace {
bool GetStatus(std::string_view path, struct stat& status) {
    return stat(DiskPath(path).c_str(), &status) == 0;
}
}  // namespace

bool FileExists(std::string_view path) {
    struct stat status;
    return GetStatus(path, status) && S_ISREG(status.st_mode);
}
bool FolderExists(std::string_view path) {
    struct stat status;
    return GetStatus(path, status) && S_ISDIR(status.st_mode);
}
int64_t FileSize(std::string_view path) {
    struct stat status;
    return GetStatus(path, status) && S_ISREG(status.st_mode) ? int64_t(status.st_size) : -1;
}
FileTimes GetFileTimes(std::string_view path) {
    struct stat status;
    if (!GetStatus(path, status)) return {};
    return {status.st_atim.tv_sec, status.st_mtim.tv_sec, status.st_ctim.tv_sec};
}

std::vector<FolderEntry> ListFolder(std::string_view path) {
    std::vector<FolderEntry> entries;
    const std::string folder = DiskPath(path);
    DIR* const directory = opendir(folder.empty() ? "." : folder.c_str());
    if (!directory) return entries;
    while (const dirent* found = readdir(directory)) {
        const std::string_view name = found->d_name;
        if (name == "." || name == "..") continue;
        FolderEntry& entry = entries.emplace_back(std::string(name), false, name[0] == '.', -1);
        struct stat status;
        if (fstatat(dirfd(directory), found->d_name, &status, 0) != 0) continue;  // vanished, or a dead link
        entry.folder = S_ISDIR(status.st_mode);
        entry.size = entry.folder ? 0 : status.st_size;
    }
    closedir(directory);
    std::sort(entries.begin(), entries.end(), [](const auto& a, const auto& b) { return a.name < b.name; });
    return entries;
}

bool CreateFolder(std::string_view path) {
    mkdir(DiskPath(path).c_str(), 0777);
    return FolderExists(path);
}
bool MakeWritable(std::string_view path) {
    struct stat status;
    return GetStatus(path, status) && chmod(DiskPath(path).c_str(), status.st_mode | S_IWUSR) == 0;
}
bool RemoveFile(std::string_view path) { return unlink(DiskPath(path).c_str()) == 0; }
bool RemoveFolderTree(std::string_view path) {
    std::error_code error;
    return fs::remove_all(DiskPath(path), error) > 0 && !error;
}
bool RenameFile(std::string_view from, std::string_view to) {
    return rename(DiskPath(from).c_str(), DiskPath(to).c_str()) == 0;
}
std::FILE* OpenLog(std::string_view path) {
    std::FILE* const file = std::fopen(DiskPath(path).c_str(), "ae");  // no child keeps it locked
    if (!file) return nullptr;
    const bool shared = flock(fileno(file), LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
    if (shared || ftruncate(fileno(file), 0) == 0) return file;
    std::fclose(file);
    return nullptr;
}
std::string GetWorkingFolder() {
    std::error_code error;
    return ProgramPath(fs::current_path(error).string() + "/");
}
bool SetWorkingFolder(std::string_view path) { return chdir(DiskPath(path).c_str()) == 0; }

// --- threads and processes ------------------------------------------------------------------------

bool SetThreadPriority(Priority priority) {
    if (priority == Priority::realtime || priority == Priority::high) {
        sched_param parameters{};
        parameters.sched_priority = priority == Priority::realtime ? 10 : 1;
        if (pthread_setschedparam(pthread_self(), SCHED_RR, &parameters) == 0) return true;
    }
    const sched_param shared{};
    pthread_setschedparam(pthread_self(), SCHED_OTHER, &shared);
    const int nice = priority == Priority::low ? 10 : priority == Priority::normal ? 0 : -10;
    return setpriority(PRIO_PROCESS, id_t(gettid()), nice) == 0;
}
bool SetProcessPriority(Priority priority) {
    const int nice = priority == Priority::low ? 10 : priority == Priority::normal ? 0 : -10;
    return setpriority(PRIO_PROCESS, 0, nice) == 0;
}
bool SetProcessorMask(uint64_t mask) {
    cpu_set_t set;
    CPU_ZERO(&set);
    for (int i = 0; i < 64; ++i)
        if (mask >> i & 1) CPU_SET(i, &set);
    return sched_setaffinity(0, sizeof set, &set) == 0;
}
uint64_t CurrentThreadId() {
    static thread_local const auto id = uint64_t(gettid());  // asked in every step: spare the system call
    return id;
}
int ProcessorCount() { return std::max(1, int(std::thread::hardware_concurrency())); }

bool StartProcess(std::string_view program, const std::vector<std::string>& arguments) {
    std::string path = DiskPath(program);
    std::vector<std::string> texts{path};
    texts.insert(texts.end(), arguments.begin(), arguments.end());
    std::vector<char*> pointers;
    for (std::string& text : texts) pointers.push_back(text.data());
    pointers.push_back(nullptr);
    pid_t child;
    return posix_spawn(&child, path.c_str(), nullptr, nullptr, pointers.data(), environ) == 0;
}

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
        handle = open(path.c_str(), O_CREAT | O_RDWR | O_CLOEXEC | O_NOFOLLOW, 0600);
        if (handle < 0) continue;  // the session's folder may belong to somebody else, or be gone
        if (flock(handle, LOCK_EX | LOCK_NB) == 0) return true;
        Release();
        return false;
    }
    return true;  // where no file can be made there is no sign of another process
}
void NamedLock::Release() {
    if (handle >= 0) close(handle);
    handle = -1;
}

// --- shared libraries -----------------------------------------------------------------------------

SharedLibrary& SharedLibrary::operator=(SharedLibrary&& other) noexcept {
    std::swap(handle, other.handle);
    return *this;
}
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
    sscanf(name.release, "%d.%d.%d", &info.osMajor, &info.osMinor, &info.osBuild);
    info.osName = name.sysname;
    std::ifstream release("/etc/os-release");
    for (std::string line; std::getline(release, line);)
        if (line.starts_with("PRETTY_NAME=\"")) info.osName = line.substr(13, line.size() - 14);
    info.memoryBytes = uint64_t(sysconf(_SC_PHYS_PAGES)) * uint64_t(sysconf(_SC_PAGE_SIZE));
#if defined(__x86_64__)
    unsigned r[4];
    const auto append = [](std::string& text, unsigned value) {
        for (int shift = 0; shift < 32; shift += 8)
            if (const char c = char(value >> shift)) text += c;
    };
    if (__get_cpuid(0, &r[0], &r[1], &r[2], &r[3]))
        for (const int i : {1, 3, 2}) append(info.processorVendor, r[i]);
    if (__get_cpuid(1, &r[0], &r[1], &r[2], &r[3])) info.processorSignature = r[0];
    for (unsigned leaf = 0x80000002; leaf <= 0x80000004; ++leaf)
        if (__get_cpuid(leaf, &r[0], &r[1], &r[2], &r[3]))
            for (const unsigned value : r) append(info.processorBrand, value);
#endif
    return info;
}

}  // namespace

const MachineInfo& GetMachineInfo() {
    static const MachineInfo info = ReadMachineInfo();
    return info;
}

uint64_t ReadCycleCounter() {
#if defined(__x86_64__)
    return __rdtsc();
#else
    return uint64_t(std::chrono::steady_clock::now().time_since_epoch().count());
#endif
}

}  // namespace platform
