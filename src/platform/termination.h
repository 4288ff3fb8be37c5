// Requests from outside to end the process (SIGTERM, Ctrl-C, a closed terminal), for a program that has no
// window to get them.
#pragma once

namespace platform {

// While a `TerminationWatch` exists, the first such request is only noted; a second SIGTERM or Ctrl-C ends
// the process as usual.
class TerminationWatch {
  public:
    TerminationWatch();
    ~TerminationWatch();
    TerminationWatch(const TerminationWatch&) = delete;
    TerminationWatch& operator=(const TerminationWatch&) = delete;

    [[nodiscard]] bool IsRequested() const;
};

}  // namespace platform
