#include "platform/shaders/compilerprocess.h"

#include <signal.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <fstream>

namespace platform {

namespace {

// Calls `send` or `recv` until all bytes are through.
bool TransferAll(auto call, int link, auto* data, size_t size) {
    while (size > 0) {
        const ssize_t count = call(link, data, size, MSG_NOSIGNAL);
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) return false;
        data += count, size -= size_t(count);
    }
    return true;
}

bool Send(int link, std::string_view text) {
    const size_t length = text.size();
    return TransferAll(send, link, reinterpret_cast<const char*>(&length), sizeof length) &&
           TransferAll(send, link, text.data(), length);
}

std::optional<std::string> Receive(int link) {
    constexpr size_t longest = 64 << 20;  // no sound answer is longer
    size_t length = 0;
    if (!TransferAll(recv, link, reinterpret_cast<char*>(&length), sizeof length) || length > longest)
        return std::nullopt;
    std::string text(length, '\0');
    return TransferAll(recv, link, text.data(), length) ? std::optional(text) : std::nullopt;
}

void LimitMemory() {
    constexpr rlim_t room = 512 << 20;  // bytes beside what the process has already
    std::ifstream sizes("/proc/self/statm");
    rlim_t data = 0;  // pages of data: the sixth number in "statm"
    for (int i = 0; i < 6; ++i) sizes >> data;
    const rlim_t most = data * rlim_t(sysconf(_SC_PAGE_SIZE)) + room;
    const rlimit limit{most, most};
    if (sizes) setrlimit(RLIMIT_DATA, &limit);
}

// The new process: it answers questions until the program closes the link. The program's own handlers must
// not report its crash. It closes the files that it has inherited, or they would stay open when the program
// closes them.
[[noreturn]] void Answer(int link, ApartProcess::Work work) noexcept {
    constexpr unsigned patience = 60;  // s
    constexpr int ownLink = STDERR_FILENO + 1;
    LimitMemory();
    prctl(PR_SET_DUMPABLE, 0);
    prctl(PR_SET_NAME, "shaders");
    for (const int deadly : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT, SIGALRM}) signal(deadly, SIG_DFL);
    dup2(link, ownLink);
    close_range(ownLink + 1, ~0U, 0);
    while (const std::optional<std::string> question = Receive(ownLink)) {
        alarm(patience);  // for this answer, and then for the next question
        if (!Send(ownLink, work(*question))) break;
    }
    _exit(0);
}

}  // namespace

void ApartProcess::Start() {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return;
    process = fork();
    if (process == 0) {
        close(ends[0]);  // else the process would never see the program end
        Answer(ends[1], work);
    }
    close(ends[1]);
    link = ends[0];
}

void ApartProcess::Stop() {
    if (link >= 0) close(link);  // the process ends when its link closes
    while (process > 0 && waitpid(process, nullptr, 0) < 0 && errno == EINTR) continue;
    link = -1, process = 0;
}

std::optional<std::string> ApartProcess::AskOnce(std::string_view question) const {
    return Send(link, question) ? Receive(link) : std::nullopt;
}

std::optional<std::string> ApartProcess::Ask(std::string_view question) {
    const std::lock_guard guard(lock);
    std::optional<std::string> answer = AskOnce(question);
    if (!answer) {  // the process does not run yet, or has died, maybe of an earlier question
        Stop(), Start();
        answer = AskOnce(question);
    }
    if (!answer) Stop();
    return answer;
}

}  // namespace platform
