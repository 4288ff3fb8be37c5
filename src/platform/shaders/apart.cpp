/*
 * Runs work in a forked process with limited memory and time, and brings its text back through a
 * pipe. A crash, the alarm or a failed write gives a status other than 0, and the caller then gets
 * no value. The parent reads to the end before it waits, since a child with more text than the
 * pipe holds would block in write and never exit.
 */
#include <signal.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <fstream>

#include "platform/shaders/steps.h"

namespace platform {

namespace {

void LimitMemory() {
    constexpr rlim_t room = 512 << 20;  // bytes beside what the process has already
    std::ifstream sizes("/proc/self/statm");
    rlim_t data = 0;  // pages, the sixth number
    for (int i = 0; i < 6; ++i) sizes >> data;
    // The child begins with the parent's data already counted, so the limit is relative to that.
    const rlim_t most = data * rlim_t(sysconf(_SC_PAGE_SIZE)) + room;
    const rlimit limit{most, most};
    if (sizes) setrlimit(RLIMIT_DATA, &limit);
}

// In the new process. Nobody is to be told when it dies.
[[noreturn]] void Answer(int pipe, const std::function<std::string()>& work) {
    constexpr unsigned patience = 60;  // s
    LimitMemory();
    prctl(PR_SET_DUMPABLE, 0);
    // Handlers inherited from the parent could keep the child from dying with a signal status.
    for (const int deadly : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT, SIGALRM}) signal(deadly, SIG_DFL);
    alarm(patience);
    const std::string answer = work();
    for (size_t sent = 0; sent < answer.size();) {
        const ssize_t count = write(pipe, answer.data() + sent, answer.size() - sent);
        if (count <= 0) _exit(1);
        sent += size_t(count);
    }
    _exit(0);
}

}  // namespace

std::optional<std::string> RunApart(const std::function<std::string()>& work) {
    int ends[2];
    if (pipe(ends) != 0) return std::nullopt;
    const pid_t child = fork();
    if (child == 0) Answer(ends[1], work);
    // While the parent holds a writing end, read would never see the end of the stream.
    close(ends[1]);
    std::string answer;
    char buffer[65536];
    for (ssize_t count; (count = read(ends[0], buffer, sizeof buffer)) > 0 || (count < 0 && errno == EINTR);)
        if (count > 0) answer.append(buffer, size_t(count));
    close(ends[0]);
    // Stays -1, a failure, when fork made no child.
    int status = -1;
    while (child > 0 && waitpid(child, &status, 0) < 0 && errno == EINTR) continue;
    return status == 0 ? std::optional(answer) : std::nullopt;
}

}  // namespace platform
