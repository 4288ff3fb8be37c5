// The archive file system: files opened by name from memory, loose below search folders, or from archives,
// and held wholly in memory. Calls may come from several threads.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class MasArchive;

// One opened file. Copies share the contents.
struct MasFile {
    std::shared_ptr<const std::vector<uint8_t>> contents;
    int64_t position = 0;
    int64_t accessTime = -1, modificationTime = -1, creationTime = -1;  // -1 unknown

    const uint8_t* Data() const { return contents->data(); }
    int64_t Size() const { return int64_t(contents->size()); }
};

enum class MasSeekOrigin { start, current, end };

struct MasOpenOptions {
    bool keep = false;        // the file stays in the cache
    bool allowLoose = false;  // loose files even while the disk-files switch is off
};

[[nodiscard]] std::unique_ptr<MasFile> MasOpenFile(std::string_view name, MasOpenOptions options = {});
void MasForgetFile(std::string_view name);             // drops it from the cache
[[nodiscard]] bool MasHasFile(std::string_view name);  // whether it could be opened; reads nothing
// The next line without its end (CR, LF, CR LF, LF CR or a zero byte); false at the end.
[[nodiscard]] bool MasGets(MasFile& file, std::string& line);
int64_t MasRead(void* buffer, MasFile& file, int64_t count);  // the bytes copied
void MasSeek(MasFile& file, int64_t offset, MasSeekOrigin origin);

// Opens an archive. Gives 0, or another number with the reason in the engine error and the trace log.
int MasOpenArchive(MasArchive*& out, std::string_view path, bool package = false);
void MasReleaseArchive(MasArchive* archive, bool package = false);
int MasCloseArchiveByName(std::string_view fileName, bool package = false);
[[nodiscard]] bool MasIsPackageOpen(std::string_view path);                           // as a package archive
[[nodiscard]] std::string_view MasGetArchiveEntry(const MasArchive& archive, int n);  // "" past the end
[[nodiscard]] std::string MasFindArchiveFor(std::string_view name);                   // "" when none holds it

// Adds a search folder. Gives 0; -3 when the folder is listed already, which then gets one more reference; -1
// when it cannot be added.
int MasAddSearchPath(std::string_view folder, bool package = false);
int MasRemoveSearchPath(std::string_view folder, bool package = false);
[[nodiscard]] std::vector<std::string> MasGetSearchPaths(bool package = false);
void MasSetBaseFolder(std::string_view folder);  // where relative archive names are resolved

[[nodiscard]] bool MasIsPackageMode();  // whether the package lists come first
void MasSelectPackageMode(bool on);
[[nodiscard]] bool MasAreDiskFilesOn();
void MasSetDiskFiles(bool on);

struct FoundFile {
    std::string name, folder;  // joined they give the full name
};
[[nodiscard]] std::vector<FoundFile> MasFindFiles(std::string_view pattern);
[[nodiscard]] std::vector<FoundFile> MasFindArchivedFiles(std::string_view pattern);  // in archives alone
[[nodiscard]] std::vector<FoundFile> MasFindFilesWithDisk(std::string_view pattern);
// The subfolders down to `depth` levels (-1 no limit), each after its own subfolders, and last the folder
// itself.
[[nodiscard]] std::vector<std::string> MasListFolders(std::string_view folder, int depth);

void OpenFolderArchives(std::string_view folder);  // every archive of the folder, as package archives
void CloseFolderArchives(std::string_view folder);
void ClosePackageArchives();

// Keeps a folder's archives open while it lives, and with `top` those of every folder above it up to that
// one. They come before all other package archives, the nearest folder's first; nobody else closes them.
// Package search folders that are added meanwhile go when it does: those that one car's files name are not
// searched for the next car's.
class FolderArchives {
  public:
    explicit FolderArchives(std::string_view folder, std::string_view top = {});
    ~FolderArchives();
    FolderArchives(const FolderArchives&) = delete;
    FolderArchives& operator=(const FolderArchives&) = delete;

  private:
    const int number;
};

// Adds the search folders and archives that a scene file's SearchPath and MASFile lines name.
void MountSceneSearchPaths(std::string_view sceneFile, std::string_view baseFolder = {});
void UnmountSceneSearchPaths();

// Drops everything: archives, folders, cache, switches.
void ResetMasManager();

// Reversible scrambling of 16-byte blocks, as archive headers and binary files have it.
void ScrambleBlock16(const uint8_t* source, uint8_t* destination, int mode);
void UnscrambleBlock16(const uint8_t* source, uint8_t* destination, int mode);
