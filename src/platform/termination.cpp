#include "platform/termination.h"

#include <signal.h>

#include <atomic>

namespace platform {

namespace {
constexpr int watched[] = {SIGTERM, SIGINT, SIGHUP};
struct sigaction previous[std::size(watched)];
std::atomic<bool> requested;
}  // namespace

TerminationWatch::TerminationWatch() {
    requested = false;
    struct sigaction action {};
    action.sa_handler = [](int) { requested = true; };
    for (size_t i = 0; i < std::size(watched); ++i) {
        // A closed terminal sends SIGHUP twice: through the shell, and again when that has ended.
        action.sa_flags = SA_RESTART | (watched[i] == SIGHUP ? 0 : SA_RESETHAND);
        sigaction(watched[i], &action, &previous[i]);
        // A signal that the program was started to ignore stays ignored: nohup is to keep it alive when the
        // terminal closes.
        if (previous[i].sa_handler == SIG_IGN) sigaction(watched[i], &previous[i], nullptr);
    }
}

TerminationWatch::~TerminationWatch() {
    for (size_t i = 0; i < std::size(watched); ++i) sigaction(watched[i], &previous[i], nullptr);
}

bool TerminationWatch::IsRequested() const { return requested; }

}  // namespace platform
