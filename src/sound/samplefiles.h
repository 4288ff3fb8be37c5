// Finding sound files, and telling of those that cannot be used.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

struct MasFile;

// While it lives, samples are also looked for in its folders and in their archives.
class SampleFolders {
  public:
    SampleFolders();
    SampleFolders(const SampleFolders&) = delete;
    ~SampleFolders();
    void Add(const std::string& folder);  // nothing for one that does not exist

  private:
    bool packageMode;
    std::vector<std::string> folders;
};

// Whatever package is open, a stream's file is looked for among the game's own first.
[[nodiscard]] std::unique_ptr<MasFile> OpenStreamFile(std::string_view name);

// A trace line that a hundred cars with the same files would otherwise repeat. Any thread.
void ReportSoundFault(const std::string& text);
void ForgetSoundFaults();
