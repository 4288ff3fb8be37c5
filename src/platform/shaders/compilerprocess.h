// Runs work that may crash on its input in a process of its own. The process stays for further questions
// until none has come for a minute: its start copies the program's page tables, and each page that the
// program then writes costs a fault.
#pragma once

#include <sys/types.h>

#include <mutex>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

class ApartProcess {
  public:
    using Work = std::string (*)(std::string_view question);
    explicit ApartProcess(Work newWork) : work(newWork) {}
    ApartProcess(const ApartProcess&) = delete;
    ~ApartProcess() { Stop(); }

    std::optional<std::string> Ask(std::string_view question);  // none when the work dies of it

  private:
    void Start();
    void Stop();
    std::optional<std::string> AskOnce(std::string_view question) const;

    const Work work;
    std::mutex lock;
    pid_t process = 0;
    int link = -1;
};

}  // namespace platform
