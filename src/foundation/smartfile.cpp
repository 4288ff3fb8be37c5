#include "foundation/smartfile.h"

#include <zlib.h>

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <map>
#include <mutex>

#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "platform/filename.h"
#include "platform/system.h"

namespace {

constexpr std::string_view headerStart = "//[[gT";
constexpr std::string_view headerLine = "//[[gT1.002]]\n";
constexpr std::string_view memoryPrefix = "?|";
constexpr int compressionLevels[] = {0, 1, 4, 7, 9};  // indexed by `SmartFile::Kind`

}  // namespace

class SmartFile::Backend {
  public:
    virtual ~Backend() = default;
    virtual size_t Read(void* buffer, size_t count) = 0;
    virtual size_t Write(const void* bytes, size_t count) = 0;
    virtual bool Flush() = 0;
    virtual int64_t Tell() = 0;
    virtual bool Seek(int64_t position) = 0;
    virtual bool SeekEnd() = 0;
    virtual bool Close() = 0;                   // false when written bytes were lost
    virtual bool IsDamaged() { return false; }  // a read failed before the end
    // The next line without its line feed; false at the end.
    virtual bool Gets(std::string& line) = 0;
};

namespace {

using Backend = SmartFile::Backend;

class PlainFile : public Backend {
  public:
    explicit PlainFile(std::FILE* f) : file(f) {}
    ~PlainFile() override { PlainFile::Close(); }
    size_t Read(void* buffer, size_t count) override {
        Turn(reading);
        return std::fread(buffer, 1, count, file);
    }
    size_t Write(const void* bytes, size_t count) override {
        Turn(writing);
        return count > 0 ? std::fwrite(bytes, 1, count, file) : 0;
    }
    bool Flush() override { return std::fflush(file) == 0; }
    int64_t Tell() override { return ftello(file); }
    bool Seek(int64_t position) override {
        last = neither;
        return fseeko(file, position, SEEK_SET) == 0;
    }
    bool SeekEnd() override {
        last = neither;
        return fseeko(file, 0, SEEK_END) == 0;
    }
    bool Close() override {
        const bool complete = !file || std::fclose(file) == 0;
        file = nullptr;
        return complete;
    }
    bool IsDamaged() override { return std::ferror(file) != 0; }
    bool Gets(std::string& line) override {
        Turn(reading);
        int c = getc_unlocked(file);
        if (c == EOF) return false;
        for (; c != EOF && c != '\n'; c = getc_unlocked(file)) line += char(c);
        return true;
    }

  private:
    enum Use { neither, reading, writing };
    // The library wants a seek between reading and writing.
    void Turn(Use use) {
        if (last != neither && last != use) fseeko(file, 0, SEEK_CUR);
        last = use;
    }
    std::FILE* file;
    Use last = neither;
};

class GzipFile : public Backend {
  public:
    explicit GzipFile(gzFile f) : file(f) { gzbuffer(file, 65536); }
    ~GzipFile() override { GzipFile::Close(); }
    size_t Read(void* buffer, size_t count) override {
        const size_t read = gzfread(buffer, 1, count, file);
        int error = Z_OK;
        gzerror(file, &error);
        damaged |= error != Z_OK;
        return read;
    }
    size_t Write(const void* bytes, size_t count) override { return gzfwrite(bytes, 1, count, file); }
    bool Flush() override { return gzflush(file, Z_SYNC_FLUSH) == Z_OK; }
    int64_t Tell() override { return gztell(file); }
    bool Seek(int64_t position) override { return gzseek(file, position, SEEK_SET) == position; }
    bool SeekEnd() override { return false; }
    bool Close() override {
        const bool complete = !file || gzclose(file) == Z_OK;
        file = nullptr;
        return complete;
    }
    bool IsDamaged() override { return damaged; }
    bool Gets(std::string& line) override {
        int c = gzgetc(file);
        if (c < 0) return false;
        for (; c >= 0 && c != '\n'; c = gzgetc(file)) line += char(c);
        return true;
    }

  private:
    gzFile file;
    bool damaged = false;  // newer versions of the library forget a failure at the next read
};

// --- files in memory ------------------------------------------------------------------------------

class MemoryFileStore {
  public:
    using Contents = std::shared_ptr<std::string>;

    Contents Find(std::string_view name) {
        const std::lock_guard guard(lock);
        const auto found = files.find(name);
        return found == files.end() ? nullptr : found->second;
    }
    Contents Create(std::string_view name) {
        const std::lock_guard guard(lock);
        // Makes a new text instead of emptying the old one, which somebody may still read.
        return files[std::string(name)] = std::make_shared<std::string>();
    }
    void Replace(std::string_view name, Contents contents) {
        const std::lock_guard guard(lock);
        files[std::string(name)] = std::move(contents);
    }
    bool Delete(std::string_view name) {
        const std::lock_guard guard(lock);
        const auto found = files.find(name);
        if (found == files.end() || found->second.use_count() > 1) return false;
        files.erase(found);
        return true;
    }
    std::mutex lock;  // guards the list and all contents

  private:
    std::map<std::string, Contents, LessNoCase> files;
};
MemoryFileStore memoryFiles;

// A file whose bytes lie in memory: an in-memory one, or one from an archive.
template <class Bytes>
class MemoryFile : public Backend {
  public:
    explicit MemoryFile(std::shared_ptr<Bytes> b) : bytes(std::move(b)) {}
    size_t Read(void* buffer, size_t count) override {
        const auto guard = Lock();
        count = std::min(count, Left());
        if (count > 0) std::memcpy(buffer, bytes->data() + position, count);
        position += count;
        return count;
    }
    size_t Write(const void* source, size_t count) override {
        if constexpr (std::is_const_v<Bytes>) {
            return 0;
        } else {
            const auto guard = Lock();
            if (position + count > bytes->size()) bytes->resize(position + count);
            std::memcpy(bytes->data() + position, source, count);
            position += count;
            return count;
        }
    }
    bool Flush() override { return true; }
    int64_t Tell() override { return int64_t(position); }
    bool Seek(int64_t target) override {
        const auto guard = Lock();
        if (target < 0 || size_t(target) > bytes->size()) return false;
        position = size_t(target);
        return true;
    }
    bool SeekEnd() override {
        const auto guard = Lock();
        position = bytes->size();
        return true;
    }
    bool Close() override { return true; }
    bool Gets(std::string& line) override {
        const auto guard = Lock();
        const size_t left = Left();
        if (left == 0) return false;
        const char* const start = reinterpret_cast<const char*>(bytes->data()) + position;
        const void* const end = std::memchr(start, '\n', left);
        const size_t length = end ? size_t(static_cast<const char*>(end) - start) : left;
        line.append(start, length);
        position += length + (end ? 1 : 0);
        return true;
    }

  private:
    // Constant bytes need no lock.
    static auto Lock() {
        return std::is_const_v<Bytes> ? std::unique_lock<std::mutex>() : std::unique_lock(memoryFiles.lock);
    }
    size_t Left() const { return bytes->size() - std::min(position, bytes->size()); }
    std::shared_ptr<Bytes> bytes;
    size_t position = 0;
};

// --- opening --------------------------------------------------------------------------------------

std::FILE* OpenPlain(std::string_view name, const char* mode) {
    return std::fopen(platform::DiskPath(name).c_str(), mode);
}

bool HasGzipMark(std::FILE* file) {
    const int first = std::fgetc(file), second = std::fgetc(file);
    std::rewind(file);
    return first == 0x1f && second == 0x8b;
}

enum class Decoding { none, gzip };

std::unique_ptr<Backend> OpenForReading(std::string_view name, Decoding decoding) {
    if (name.starts_with(memoryPrefix)) {
        if (auto contents = memoryFiles.Find(name))
            return std::make_unique<MemoryFile<std::string>>(std::move(contents));
        return nullptr;
    }
    if (platform::FileExists(name)) {
        if (std::FILE* file = OpenPlain(name, "rb")) {
            if (decoding == Decoding::none || !HasGzipMark(file)) return std::make_unique<PlainFile>(file);
            std::fclose(file);
            if (const gzFile compressed = gzopen(platform::DiskPath(name).c_str(), "rb"))
                return std::make_unique<GzipFile>(compressed);
        }
    }
    if (const auto archived = MasOpenFile(name, {.allowLoose = true}))
        return std::make_unique<MemoryFile<const std::vector<uint8_t>>>(archived->contents);
    return nullptr;
}

std::unique_ptr<Backend> OpenForWriting(std::string_view name, SmartFile::Kind kind, bool append) {
    if (name.starts_with(memoryPrefix)) {
        auto contents = append ? memoryFiles.Find(name) : memoryFiles.Create(name);
        if (!contents) return nullptr;
        auto file = std::make_unique<MemoryFile<std::string>>(std::move(contents));
        if (append) file->SeekEnd();
        return file;
    }
    if (append) {
        // Appends in the form that the file has: one that is compressed in part could not be read back.
        std::FILE* const existing = OpenPlain(name, "rb");
        if (!existing) return nullptr;
        const bool compressed = HasGzipMark(existing);
        std::fclose(existing);
        if (!compressed)
            kind = SmartFile::plain;
        else if (kind == SmartFile::plain)
            kind = SmartFile::gzipSmall;
    }
    if (kind == SmartFile::plain) {
        std::FILE* const file = OpenPlain(name, append ? "ab+" : "wb+");
        if (!file) return nullptr;
        auto plain = std::make_unique<PlainFile>(file);
        if (append) plain->SeekEnd();
        return plain;
    }
    const std::string mode = FormatText("%s%d", append ? "ab" : "wb", compressionLevels[kind]);
    const gzFile file = gzopen(platform::DiskPath(name).c_str(), mode.c_str());
    return file ? std::make_unique<GzipFile>(file) : nullptr;
}

// Where the data begin: after the header line, if there is one. The file is left there.
int64_t PassHeader(Backend& file) {
    std::string line(headerStart.size(), 0);
    if (file.Read(line.data(), line.size()) == line.size() && line == headerStart && file.Gets(line))
        return file.Tell();
    file.Seek(0);
    return 0;
}

bool PrepareWriting(std::string_view name, bool makeWritable) {
    return !makeWritable || name.starts_with(memoryPrefix) || !platform::FileExists(name) ||
           platform::MakeWritable(name);
}

}  // namespace

SmartFile::SmartFile() = default;
SmartFile::~SmartFile() { Close(); }
SmartFile::SmartFile(SmartFile&&) noexcept = default;
SmartFile& SmartFile::operator=(SmartFile&& other) noexcept {
    if (this != &other) {
        Close();
        backend = std::move(other.backend);
        dataStart = other.dataStart;
        failed = other.failed;
    }
    return *this;
}

bool SmartFile::OpenRead(std::string_view name) {
    Close();
    backend = OpenForReading(name, Decoding::gzip);
    if (backend) dataStart = PassHeader(*backend);
    return IsOpen();
}

bool SmartFile::OpenWrite(std::string_view name, Kind kind, bool makeWritable) {
    Close();
    if (!PrepareWriting(name, makeWritable)) return false;
    backend = OpenForWriting(name, kind, false);
    if (!backend) return false;
    if (!Puts(headerLine)) {
        Close();
        return false;
    }
    dataStart = int64_t(headerLine.size());
    return true;
}

bool SmartFile::OpenAppend(std::string_view name, Kind kind, bool makeWritable) {
    Close();
    if (!PrepareWriting(name, makeWritable)) return false;
    if (const auto existing = OpenForReading(name, Decoding::gzip)) dataStart = PassHeader(*existing);
    backend = OpenForWriting(name, kind, true);
    return IsOpen();
}

bool SmartFile::Close() {
    const bool complete = !backend || (backend->Close() && !failed);
    backend.reset();
    dataStart = 0;
    failed = false;
    return complete;
}

size_t SmartFile::Read(void* buffer, size_t count) { return backend ? backend->Read(buffer, count) : 0; }
size_t SmartFile::Write(const void* bytes, size_t count) {
    const size_t done = backend && count > 0 ? backend->Write(bytes, count) : 0;
    if (done < count) failed = true;
    return done;
}

bool SmartFile::Gets(std::string& line) {
    line.clear();
    if (!backend || !backend->Gets(line)) return false;
    if (line.ends_with('\r')) line.pop_back();
    platform::BringToProgramLetters(line);
    return true;
}

bool SmartFile::Printf(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::string text = FormatTextV(format, arguments);
    va_end(arguments);
    return Puts(text);
}

bool SmartFile::Flush() {
    if (!backend || !backend->Flush()) failed = true;
    return !failed;
}

int64_t SmartFile::Tell() const { return backend ? backend->Tell() : -1; }
int64_t SmartFile::Seek(int64_t position) {
    return backend && position >= 0 && backend->Seek(position) ? position : -1;
}
bool SmartFile::Rewind() { return Seek(dataStart) >= 0; }
bool SmartFile::SeekEnd() { return backend && backend->SeekEnd(); }
bool SmartFile::Skip(int64_t count) { return backend && Seek(backend->Tell() + count) >= 0; }

// --- whole files ----------------------------------------------------------------------------------

namespace {

// None when the file cannot be read to its end.
std::optional<std::string> ReadRest(Backend& file) {
    constexpr size_t block = 1 << 16;
    std::string content;
    size_t length = 0;
    do {
        content.resize(std::max(length + block, length * 2));
        length += file.Read(content.data() + length, content.size() - length);
    } while (length == content.size());
    content.resize(length);
    if (file.IsDamaged()) return std::nullopt;
    return content;
}

// Writes the content beside the file and puts it in the file's place when it is complete.
bool ReplaceFile(std::string_view name, std::string_view header, std::string_view content,
                 SmartFile::Kind kind) {
    if (name.starts_with(memoryPrefix)) {
        memoryFiles.Replace(name, std::make_shared<std::string>(std::string(header).append(content)));
        return true;
    }
    const std::string newName = std::string(name) + ".new";
    const auto file = OpenForWriting(newName, kind, false);
    if (!file) return false;
    const bool written = file->Write(header.data(), header.size()) == header.size() &&
                         file->Write(content.data(), content.size()) == content.size();
    if (file->Close() && written && platform::RenameFile(newName, name)) return true;
    platform::RemoveFile(newName);
    return false;
}

}  // namespace

std::optional<std::string> ReadWholeFile(std::string_view name) {
    const auto file = OpenForReading(name, Decoding::gzip);
    if (!file) return std::nullopt;
    PassHeader(*file);
    return ReadRest(*file);
}

// A text in UTF-16 is refused, since none of its keys would be recognised.
std::optional<std::string> ReadTextFile(std::string_view name) {
    const auto file = OpenForReading(name, Decoding::gzip);
    std::optional<std::string> text = file ? ReadRest(*file) : std::nullopt;
    if (!text) return text;
    if (text->starts_with("\xFF\xFE") || text->starts_with("\xFE\xFF")) {
        TRACE(1, "%s is saved as UTF-16 and cannot be read: save it as UTF-8", std::string(name).c_str());
        return std::nullopt;
    }
    text->assign(WithoutUtf8Mark(*text));  // the mark would become a part of the first key
    if (text->find('\n') == text->npos) std::ranges::replace(*text, '\r', '\n');  // line ends of old editors
    platform::BringToProgramLetters(*text);
    return text;
}

bool WriteWholeFile(std::string_view name, std::string_view content, SmartFile::Kind kind) {
    return ReplaceFile(name, headerLine, content, kind);
}
bool WriteBinaryFile(std::string_view name, std::string_view content) {
    return ReplaceFile(name, {}, content, SmartFile::plain);
}

bool DeleteMemoryFile(std::string_view name) { return memoryFiles.Delete(name); }

void MakeDirectoryTree(std::string_view path) {
    for (size_t end = path.find('\\'); end != std::string_view::npos; end = path.find('\\', end + 1))
        if (end > 0) platform::CreateFolder(path.substr(0, end));
    if (!path.empty() && path.back() != '\\') platform::CreateFolder(path);
}

bool DeleteFileForced(std::string_view path) {
    platform::MakeWritable(path);
    return platform::RemoveFile(path);
}

bool CopyFileContents(std::string_view source, std::string_view destination) {
    const auto file = OpenForReading(source, Decoding::none);
    const auto content = file ? ReadRest(*file) : std::nullopt;
    return content && ReplaceFile(destination, {}, *content, SmartFile::plain);
}

std::optional<FileChecksum> ComputeFileChecksum(std::string_view name, uint32_t seedA, uint32_t seedB,
                                                int64_t offset) {
    constexpr size_t blockSize = 384;
    std::optional<std::string> content;
    // Sums the file that the game would load, loose or archived, so that players compare what they drive
    // with.
    if (const auto opened = MasOpenFile(name))
        content.emplace(opened->contents->begin(), opened->contents->end());
    else if (const auto file = OpenForReading(name, Decoding::none))
        content = ReadRest(*file);
    if (!content) return std::nullopt;
    FileChecksum sum;
    for (size_t i = 0; i < content->size(); ++i) {
        if (int64_t(i) == offset) sum.partial = sum.whole;
        sum.whole += (uint8_t((*content)[i]) + seedA) * (uint32_t(i % blockSize) + 1 + seedB);
    }
    if (offset >= int64_t(content->size())) sum.partial = sum.whole;
    return sum;
}
