// Files: plain, gzip-compressed and in-memory ones behind one class.
//
// Written files begin with a header line ("//[[gT1.002]]"), except those of `WriteBinaryFile`. OpenRead
// consumes that line when it is there, and other readers skip it as a comment. Names that begin "?|" are
// in-memory files: they stay after closing.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class SmartFile {
  public:
    enum Kind { plain = 0, gzipFastest = 1, gzipFast = 2, gzipSmall = 3, gzipSmallest = 4 };
    class Backend;

    SmartFile();
    ~SmartFile();
    SmartFile(SmartFile&&) noexcept;
    SmartFile& operator=(SmartFile&&) noexcept;

    // Opens a file from memory, from the disk (plain or gzip) or from the opened archives. False when there
    // is none.
    [[nodiscard]] bool OpenRead(std::string_view name);
    // Creates the file, or empties an old one; a read-only file is made writable first when asked.
    [[nodiscard]] bool OpenWrite(std::string_view name, Kind kind = plain, bool makeWritable = false);
    // Opens an existing file, to write at its end.
    [[nodiscard]] bool OpenAppend(std::string_view name, Kind kind = plain, bool makeWritable = false);
    // True when everything written has reached the file.
    bool Close();
    bool IsOpen() const { return backend != nullptr; }

    size_t Read(void* buffer, size_t count);  // the bytes read, fewer at the end
    size_t Write(const void* bytes, size_t count);
    template <class T>
    [[nodiscard]] bool ReadValue(T& value) {
        return Read(&value, sizeof value) == sizeof value;
    }
    template <class T>
    bool WriteValue(const T& value) {
        return Write(&value, sizeof value) == sizeof value;
    }
    // The next line without its end; false at the end of the file.
    [[nodiscard]] bool Gets(std::string& line);
    bool Puts(std::string_view text) { return Write(text.data(), text.size()) == text.size(); }
    [[gnu::format(printf, 2, 3)]] bool Printf(const char* format, ...);
    bool Flush();

    int64_t Tell() const;
    int64_t Seek(int64_t position);  // the position, -1 on failure
    bool Rewind();                   // to the data after the header line
    bool SeekEnd();                  // impossible in a gzip file
    bool Skip(int64_t count);

  private:
    std::unique_ptr<Backend> backend;
    int64_t dataStart = 0;
    bool failed = false;
};

// A whole file as it stands, from memory, disk or archives, without its header line.
[[nodiscard]] std::optional<std::string> ReadWholeFile(std::string_view name);
// Reads a whole text file with its header line. Text formats skip that line as a comment, and count their
// lines right.
[[nodiscard]] std::optional<std::string> ReadTextFile(std::string_view name);
// Writes a file so that the old one is replaced only once the new one is complete.
[[nodiscard]] bool WriteWholeFile(std::string_view name, std::string_view content,
                                  SmartFile::Kind kind = SmartFile::plain);
// Writes just these bytes, without a header line, and replaces the old file only once the new one is
// complete.
[[nodiscard]] bool WriteBinaryFile(std::string_view name, std::string_view content);

bool DeleteMemoryFile(std::string_view name);
void MakeDirectoryTree(std::string_view path);  // every folder of the path
bool DeleteFileForced(std::string_view path);   // read-only ones too
bool CopyFileContents(std::string_view source, std::string_view destination);

struct FileChecksum {
    uint32_t whole = 0;
    uint32_t partial = 0;  // of the bytes before the offset
};
// The checksum is the same on every machine that plays together; none when the file is missing.
[[nodiscard]] std::optional<FileChecksum> ComputeFileChecksum(std::string_view name, uint32_t seedA,
                                                              uint32_t seedB, int64_t offset = -1);
