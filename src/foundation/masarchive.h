// One opened archive: a scrambled header and directory, then the files' bytes, each compressed or not.
//
//   16 bytes   magic with its terminating zero
//   16 bytes   number of entries (u32), zeros
//   256 bytes  for each entry: name (240, zero-terminated), offset, stored size, full size, flags (u32 each)
//
// All of that is scrambled in blocks of 16 bytes.
#pragma once

#include <array>
#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class MasArchive {
  public:
    static constexpr std::string_view magic = "GTAVIK_MAS_2.90", packageMagic = "GTAVIK_PKG_2.90";
    static constexpr int scrambling = 1;
    static constexpr uint32_t headerSize = 32, entrySize = 256, nameSize = 240;
    static constexpr uint32_t compressedFlag = 1;

    struct Entry {
        std::string name;  // upper case, without folders
        uint32_t offset, storedSize, fullSize, flags;
    };
    using Bytes = std::shared_ptr<const std::vector<uint8_t>>;

    // Opens an archive. None, with the reason, when the file cannot be read or is damaged.
    static std::shared_ptr<MasArchive> Open(std::string_view path, std::string& reason);

    const std::string& Path() const { return path; }
    const std::vector<Entry>& Entries() const { return entries; }
    const Entry* Find(const std::string& nameKey) const {
        const auto found = index.find(nameKey);
        return found == index.end() ? nullptr : &entries[found->second];
    }
    // Whether the file at the archive's path is still the one that was opened, and unchanged since then.
    bool IsCurrent() const;
    // The contents of an entry; none when its bytes are damaged. Any thread may call.
    Bytes Extract(const Entry& entry) const;

    int references = 1;

  private:
    std::string ReadDirectory();  // gives the reason why the archive is refused, "" when it isn't

    struct CloseFile {
        void operator()(std::FILE* f) const { std::fclose(f); }
    };
    std::string path;
    std::unique_ptr<std::FILE, CloseFile> file;
    std::array<int64_t, 4> state{};  // of the file when it was opened
    std::vector<Entry> entries;
    std::unordered_map<std::string, size_t> index;  // of `entries`, by `platform::SetNameKey`
};
