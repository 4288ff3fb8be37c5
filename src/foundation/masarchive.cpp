#include "foundation/masarchive.h"

#include <sys/stat.h>
#include <unistd.h>
#include <zlib.h>

#include <cstring>

#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "platform/filename.h"
#include "platform/system.h"

namespace {

uint32_t ReadNumber(const uint8_t* bytes) {
    return uint32_t(bytes[0]) | uint32_t(bytes[1]) << 8 | uint32_t(bytes[2]) << 16 | uint32_t(bytes[3]) << 24;
}

// Reads and unscrambles the file's next bytes, a multiple of 16.
bool ReadHeaderBlock(std::FILE* file, std::vector<uint8_t>& bytes) {
    if (std::fread(bytes.data(), 1, bytes.size(), file) != bytes.size()) return false;
    for (size_t i = 0; i < bytes.size(); i += 16)
        UnscrambleBlock16(&bytes[i], &bytes[i], MasArchive::scrambling);
    return true;
}

// Compression makes data at most about a thousand times smaller: an entry that claims more is damaged.
bool IsPlausibleSize(const MasArchive::Entry& entry) {
    if (!(entry.flags & MasArchive::compressedFlag)) return entry.fullSize == entry.storedSize;
    return entry.fullSize / 1040 <= entry.storedSize;
}

// The file's identity, size and time of change. They differ for another file of the same name, and after each
// writing.
std::array<int64_t, 4> GetFileState(const std::string& diskPath) {
    struct stat status;
    if (stat(diskPath.c_str(), &status) != 0) return {};
    return {int64_t(status.st_ino), status.st_size, status.st_mtim.tv_sec, status.st_mtim.tv_nsec};
}

}  // namespace

std::shared_ptr<MasArchive> MasArchive::Open(std::string_view path, std::string& reason) {
    auto archive = std::make_shared<MasArchive>();
    archive->path = path;
    const std::string diskPath = platform::DiskPath(path);
    archive->state = GetFileState(diskPath);
    archive->file.reset(std::fopen(diskPath.c_str(), "rb"));
    reason = archive->file ? archive->ReadDirectory() : "it cannot be opened";
    return reason.empty() ? archive : nullptr;
}

bool MasArchive::IsCurrent() const { return GetFileState(platform::DiskPath(path)) == state; }

std::string MasArchive::ReadDirectory() {
    const int64_t size = platform::FileSize(path);
    std::vector<uint8_t> header(headerSize);
    if (!ReadHeaderBlock(file.get(), header)) return "it is shorter than its header";
    const std::string_view mark(reinterpret_cast<const char*>(header.data()), magic.size());
    if ((mark != magic && mark != packageMagic) || header[magic.size()] != 0) return "it is no archive";
    const uint32_t count = ReadNumber(&header[16]);
    const int64_t dataStart = headerSize + int64_t(count) * entrySize;
    if (dataStart > size) return FormatText("it is shorter than its directory of %u entries", count);

    std::vector<uint8_t> directory(size_t(count) * entrySize);
    if (!ReadHeaderBlock(file.get(), directory)) return "its directory cannot be read";
    entries.reserve(count);
    for (uint32_t i = 0; i < count; ++i) {
        const uint8_t* const record = &directory[size_t(i) * entrySize];
        const char* const name = reinterpret_cast<const char*>(record);
        const size_t length = strnlen(name, nameSize);
        if (length == 0 || length == nameSize) return FormatText("entry %u has no valid name", i);
        const uint8_t* const numbers = record + nameSize;
        Entry entry{UpperCase(platform::ProgramName(GetPathFileName({name, length}))), ReadNumber(numbers),
                    ReadNumber(numbers + 4), ReadNumber(numbers + 8), ReadNumber(numbers + 12)};
        if (entry.offset < dataStart || int64_t(entry.offset) + entry.storedSize > size)
            return FormatText("%s lies outside of it", entry.name.c_str());
        if (!IsPlausibleSize(entry)) return FormatText("%s has an impossible size", entry.name.c_str());
        entries.push_back(std::move(entry));
    }
    index.reserve(entries.size());
    std::string key;
    for (size_t i = 0; i < entries.size(); ++i) {
        platform::SetNameKey(key, entries[i].name);
        index.emplace(key, i);  // of entries with equal names the first counts
    }
    return {};
}

MasArchive::Bytes MasArchive::Extract(const Entry& entry) const {
    const bool compressed = entry.flags & compressedFlag;
    std::vector<uint8_t> stored(entry.storedSize);
    // `pread` leaves the file's own position alone, so threads don't disturb each other.
    const int handle = fileno(file.get());
    for (size_t done = 0; done < stored.size();) {
        const ssize_t count = pread(handle, &stored[done], stored.size() - done, off_t(entry.offset + done));
        if (count <= 0) return nullptr;
        done += size_t(count);
    }
    if (!compressed) return std::make_shared<const std::vector<uint8_t>>(std::move(stored));
    std::vector<uint8_t> full(entry.fullSize);
    uLongf length = entry.fullSize;
    uint8_t nothing = 0;  // zlib wants a valid address even for an empty file
    if (uncompress(full.empty() ? &nothing : full.data(), &length, stored.data(), entry.storedSize) != Z_OK ||
        length != entry.fullSize)
        return nullptr;
    return std::make_shared<const std::vector<uint8_t>>(std::move(full));
}
