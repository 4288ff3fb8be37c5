// Reading a file that a stranger has named.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace platform {

class ConfinedFile {
  public:
    ConfinedFile() = default;
    ~ConfinedFile() { Close(); }
    ConfinedFile(const ConfinedFile&) = delete;
    ConfinedFile& operator=(const ConfinedFile&) = delete;

    // `name` ("/folder/file", in any letter case) must lead from the root to a regular file, downwards only
    // and through no link.
    [[nodiscard]] bool Open(std::string_view root, std::string_view name);
    void Close();
    [[nodiscard]] uint64_t GetSize() const { return size; }
    size_t Read(std::span<char> buffer);  // 0 at the end and on failure

  private:
    int handle = -1;
    uint64_t size = 0;
};

}  // namespace platform
