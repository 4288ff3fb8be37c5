// Finding sound files, and telling of those that cannot be used.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

struct MasFile;

// While an object of this class lives, samples are also looked for in its folders and in their archives.
class SampleFolders {
  public:
    SampleFolders();
    SampleFolders(const SampleFolders&) = delete;
    ~SampleFolders();
    void Add(const std::string& folder);  // does nothing when the folder does not exist

  private:
    bool packageMode;
    std::vector<std::string> folders;
};

// Opens the file of a stream. It is looked for among the game's own files first, whatever package is open.
[[nodiscard]] std::unique_ptr<MasFile> OpenStreamFile(std::string_view name);

// Writes a trace line, but each text only once: a hundred cars with the same files would repeat it. Any
// thread.
void ReportSoundFault(const std::string& text);
void ForgetSoundFaults();
