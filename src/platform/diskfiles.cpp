// Paths, files and folders on disk, whatever their letter case.
#include <dirent.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <bit>
#include <cerrno>
#include <filesystem>

#include "platform/filename.h"
#include "platform/system.h"

namespace platform {

namespace fs = std::filesystem;

namespace {

bool IsUtf8(std::string_view text) {
    for (size_t i = 0; i < text.size();) {
        const int ones = std::countl_one(uint8_t(text[i++]));
        if (ones == 1 || ones > 4) return false;
        for (int left = ones - 1; left > 0; --left)
            if (i == text.size() || std::countl_one(uint8_t(text[i++])) != 1) return false;
    }
    return true;
}

// The folder's entry that equals the name without regard to case; empty when there is none. The exact name is
// tried first, as some folders can be entered but not listed.
std::string FindEntry(const std::string& folder, const std::string& name) {
    const auto isThere = [&folder](const std::string& entry) {
        return access((folder + entry).c_str(), F_OK) == 0;
    };
    if (isThere(name)) return name;
    if (const std::string made = Utf8Text(name); made != name && isThere(made)) return made;
    DIR* directory = opendir(folder.empty() ? "." : folder.c_str());
    if (!directory) return {};
    std::string wanted, key, found;
    SetNameKey(wanted, name);
    while (const dirent* entry = readdir(directory)) {
        SetNameKey(key, entry->d_name);
        if (key == wanted && (found.empty() || entry->d_name < found)) found = entry->d_name;
    }
    closedir(directory);
    return found;
}

}  // namespace

// The program's own texts are Latin-1, but one from the command line or a dialog may be UTF-8 already.
std::string Utf8Text(std::string_view text) {
    if (IsUtf8(text)) return std::string(text);
    std::string result;
    for (const char letter : text) {
        const auto byte = uint8_t(letter);
        if (byte >= 0x80) result += char(0xc0 | byte >> 6);
        result += char(byte < 0x80 ? byte : 0x80 | (byte & 0x3f));
    }
    return result;
}

namespace {

// The letter of Latin-1 that has this accent; 0 when there is none. File names from Macs have each accent as
// a character of its own, after its letter.
char PutAccentOn(char letter, char accent) {
    constexpr struct {
        char accent;  // its second byte in UTF-8; the first is 0xcc
        const char *letters, *withAccent;
    } rows[] = {{'\x80', "AEIOU", "\xc0\xc8\xcc\xd2\xd9"},
                {'\x81', "AEIOUY", "\xc1\xc9\xcd\xd3\xda\xdd"},
                {'\x82', "AEIOU", "\xc2\xca\xce\xd4\xdb"},
                {'\x83', "ANO", "\xc3\xd1\xd5"},
                {'\x88', "AEIOU", "\xc4\xcb\xcf\xd6\xdc"},
                {'\x8a', "A", "\xc5"},
                {'\xa7', "C", "\xc7"}};
    constexpr char lowerCase = 0x20;  // the bit that small letters have, with and without accent
    for (const auto& row : rows)
        for (size_t i = 0; row.accent == accent && row.letters[i]; ++i)
            if ((letter | lowerCase) == (row.letters[i] | lowerCase))
                return char(row.withAccent[i] | (letter & lowerCase));
    return 0;
}

}  // namespace

std::string ProgramName(std::string_view diskName) {
    std::string name;
    for (size_t i = 0; i < diskName.size(); ++i) {
        const auto byte = uint8_t(diskName[i]);
        if (byte < 0x80) {
            name += char(byte);
            continue;
        }
        if (byte == 0xcc && i + 1 < diskName.size() && !name.empty()) {
            if (const char letter = PutAccentOn(name.back(), diskName[i + 1])) {
                name.back() = letter;
                ++i;
                continue;
            }
        }
        // In UTF-8 the letters of Latin-1 have two bytes, of which the first is 0xc2 or 0xc3.
        const bool isLatin1 = (byte == 0xc2 || byte == 0xc3) && ++i < diskName.size() &&
                              std::countl_one(uint8_t(diskName[i])) == 1;
        if (!isLatin1) return std::string(diskName);
        name += char(byte << 6 | (diskName[i] & 0x3f));
    }
    return name;
}

void SetNameKey(std::string& key, std::string_view name) {
    key = name;
    if (std::ranges::any_of(name, [](char c) { return uint8_t(c) >= 0x80; })) key = ProgramName(name);
    constexpr uint8_t division = 0xf7;  // no letter, though it stands among small letters
    for (char& letter : key) {
        const auto byte = uint8_t(letter);
        if ((byte >= 'a' && byte <= 'z') || (byte >= 0xe0 && byte <= 0xfe && byte != division))
            letter = char(byte - ('a' - 'A'));
    }
}

void BringToProgramLetters(std::string& text) {
    if (std::ranges::all_of(text, [](char c) { return uint8_t(c) < 0x80; })) return;
    // Each text in quotes and each comment is converted by itself. A text with a character that Latin-1 lacks
    // stays in UTF-8, and a dash in a comment must not keep the names beside it from being converted.
    const auto isEnd = [&text](size_t i) {
        return text[i] == '"' || text[i] == '\n' || text.compare(i, 2, "//") == 0;
    };
    std::string result;
    for (size_t start = 0, end = 0; start < text.size(); start = end) {
        do ++end;
        while (end < text.size() && !isEnd(end));
        result += ProgramName(std::string_view(text).substr(start, end - start));
    }
    text = std::move(result);
}

std::string DiskPath(std::string_view path) {
    std::string result(path);
    std::replace(result.begin(), result.end(), '\\', '/');
    if (result.empty() || access(result.c_str(), F_OK) == 0) return result;

    // Walk down element by element, with the names of what is there.
    std::string found = result[0] == '/' ? "/" : "";
    bool isThere = true;
    size_t start = 0;
    while (start < result.size()) {
        const size_t end = std::min(result.find('/', start), result.size());
        const std::string element = result.substr(start, end - start);
        start = end + 1;
        if (element.empty()) continue;
        const std::string entry = isThere ? FindEntry(found, element) : "";
        isThere = !entry.empty();
        found += isThere ? entry : Utf8Text(element);
        if (end < result.size()) found += '/';
    }
    return found;
}

std::string ProgramPath(std::string_view diskPath) {
    std::string result(diskPath);
    std::replace(result.begin(), result.end(), '/', '\\');
    return result;
}

namespace {
bool GetStatus(std::string_view path, struct stat& status) {
    return stat(DiskPath(path).c_str(), &status) == 0;
}
}  // namespace

bool FileExists(std::string_view path) {
    struct stat status;
    return GetStatus(path, status) && S_ISREG(status.st_mode);
}
bool FolderExists(std::string_view path) {
    struct stat status;
    return GetStatus(path, status) && S_ISDIR(status.st_mode);
}
int64_t FileSize(std::string_view path) {
    struct stat status;
    return GetStatus(path, status) && S_ISREG(status.st_mode) ? int64_t(status.st_size) : -1;
}
FileTimes GetFileTimes(std::string_view path) {
    struct stat status;
    if (!GetStatus(path, status)) return {};
    return {status.st_atim.tv_sec, status.st_mtim.tv_sec, status.st_ctim.tv_sec};
}

std::vector<FolderEntry> ListFolder(std::string_view path) {
    std::vector<FolderEntry> entries;
    // A damaged file may hand in a path with a zero byte. The system reads it only up to there and would list
    // a folder above, so that a search through subfolders would never end.
    if (path.find('\0') != path.npos) return entries;
    const std::string folder = DiskPath(path);
    DIR* const directory = opendir(folder.empty() ? "." : folder.c_str());
    if (!directory) return entries;
    while (const dirent* found = readdir(directory)) {
        const std::string_view name = found->d_name;
        if (name == "." || name == "..") continue;
        if (name.starts_with("._")) continue;  // notes that Macs keep beside a file of that name
        FolderEntry& entry = entries.emplace_back(ProgramName(name), false, name[0] == '.', -1);
        struct stat status;
        if (fstatat(dirfd(directory), found->d_name, &status, 0) != 0) continue;  // vanished, or a dead link
        entry.folder = S_ISDIR(status.st_mode);
        entry.size = entry.folder ? 0 : status.st_size;
    }
    closedir(directory);
    std::sort(entries.begin(), entries.end(), [](const auto& a, const auto& b) { return a.name < b.name; });
    return entries;
}

bool CreateFolder(std::string_view path) {
    mkdir(DiskPath(path).c_str(), 0777);
    return FolderExists(path);
}
bool MakeWritable(std::string_view path) {
    struct stat status;
    return GetStatus(path, status) && chmod(DiskPath(path).c_str(), status.st_mode | S_IWUSR) == 0;
}
bool RemoveFile(std::string_view path) { return unlink(DiskPath(path).c_str()) == 0; }
bool RemoveFolderTree(std::string_view path) {
    std::error_code error;
    return fs::remove_all(DiskPath(path), error) > 0 && !error;
}
// A file that cannot be read is not replaced: nobody knows what would be lost.
bool RenameFile(std::string_view from, std::string_view to) {
    const std::string target = DiskPath(to);
    const bool isUnread = faccessat(AT_FDCWD, target.c_str(), R_OK, AT_EACCESS) != 0 && errno != ENOENT;
    return !isUnread && rename(DiskPath(from).c_str(), target.c_str()) == 0;
}
std::FILE* OpenLog(std::string_view path) {
    // The "e" closes the file in child processes, which would otherwise keep it locked.
    std::FILE* const file = std::fopen(DiskPath(path).c_str(), "ae");
    if (!file) return nullptr;
    const bool shared = flock(fileno(file), LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
    if (shared || ftruncate(fileno(file), 0) == 0) return file;
    std::fclose(file);
    return nullptr;
}
std::string GetWorkingFolder() {
    std::error_code error;
    return ProgramPath(fs::current_path(error).string() + "/");
}
bool SetWorkingFolder(std::string_view path) { return chdir(DiskPath(path).c_str()) == 0; }

}  // namespace platform
