// Opening a file of the content: the loose one on the disk, if there is one, else the one in an archive.
#include "foundation/masmanager_lists.h"
#include "platform/filename.h"
#include "platform/system.h"

using namespace mas;

namespace {

// The disk path of a loose file: the name as given, then below the search folders. Empty when none has it.
std::string FindLooseFile(std::string_view name) {
    std::string found = manager.looseFiles.FindFile({}, name);
    for (const Lists* list : manager.InOrder())
        for (const SearchFolder& folder : list->folders)
            if (found.empty()) found = manager.looseFiles.FindFile(folder.path, name);
    return found;
}

std::unique_ptr<MasFile> ReadLooseFile(const std::string& diskPath) {
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(diskPath.c_str(), "rb"),
                                                               std::fclose);
    const std::string path = platform::ProgramPath(diskPath);
    const int64_t size = platform::FileSize(path);
    if (!file || size < 0) return nullptr;
    std::vector<uint8_t> bytes(static_cast<size_t>(size));
    bytes.resize(std::fread(bytes.data(), 1, bytes.size(), file.get()));
    if (std::ferror(file.get())) return nullptr;
    const platform::FileTimes times = platform::GetFileTimes(path);
    return std::make_unique<MasFile>(MasFile{std::make_shared<const std::vector<uint8_t>>(std::move(bytes)),
                                             0, times.access, times.modification, times.creation});
}

}  // namespace

std::unique_ptr<MasFile> MasOpenFile(std::string_view givenName, MasOpenOptions options) {
    if (givenName.empty()) return nullptr;
    const std::string name = platform::ProgramPath(givenName);
    std::string loosePath;
    ArchivedFile archived;
    {
        const Guard guard(managerLock);
        if (!manager.kept.empty()) {
            const auto kept = manager.kept.find(UpperCase(name));
            if (kept != manager.kept.end()) return std::make_unique<MasFile>(kept->second);
        }
        if (manager.diskFiles || options.allowLoose) loosePath = FindLooseFile(name);
        if (loosePath.empty()) archived = FindArchivedFile(name);
    }
    // The file is read without the lock, so that other threads need not wait for it.
    std::unique_ptr<MasFile> file;
    if (!loosePath.empty()) {
        file = ReadLooseFile(loosePath);
    } else if (archived.entry) {
        if (auto bytes = archived.archive->Extract(*archived.entry))
            file = std::make_unique<MasFile>(MasFile{std::move(bytes)});
        else
            Report("%s in MAS file %s is damaged", archived.entry->name.c_str(),
                   archived.archive->Path().c_str());
    }
    if (file && options.keep) {
        const Guard guard(managerLock);
        manager.kept.emplace(UpperCase(name), *file);
    }
    return file;
}

void MasForgetFile(std::string_view name) {
    const Guard guard(managerLock);
    manager.kept.erase(UpperCase(platform::ProgramPath(name)));
}

bool MasHasFile(std::string_view givenName) {
    const std::string name = platform::ProgramPath(givenName);
    const Guard guard(managerLock);
    return !name.empty() &&
           (manager.kept.contains(UpperCase(name)) || (manager.diskFiles && !FindLooseFile(name).empty()) ||
            FindArchivedFile(name).entry);
}

bool MasGets(MasFile& file, std::string& line) {
    const char* const start = reinterpret_cast<const char*>(file.Data()) + file.position;
    const char* const end = reinterpret_cast<const char*>(file.Data()) + file.Size();
    line.clear();
    if (start >= end) return false;
    const char* at = start;
    while (at != end && *at != '\n' && *at != '\r' && *at != 0) ++at;
    line.assign(start, at);
    if (at != end) {
        const char first = *at++;
        if (first != 0 && at != end && (*at == '\n' || *at == '\r') && *at != first) ++at;
    }
    file.position += at - start;
    platform::BringToProgramLetters(line);
    return true;
}

int64_t MasRead(void* buffer, MasFile& file, int64_t count) {
    count = std::clamp<int64_t>(count, 0, file.Size() - file.position);
    if (count > 0) std::memcpy(buffer, file.Data() + file.position, size_t(count));
    file.position += count;
    return count;
}

void MasSeek(MasFile& file, int64_t offset, MasSeekOrigin origin) {
    const int64_t from = origin == MasSeekOrigin::start     ? 0
                         : origin == MasSeekOrigin::current ? file.position
                                                            : file.Size();
    file.position = std::clamp<int64_t>(offset, -from, file.Size() - from) + from;
}
