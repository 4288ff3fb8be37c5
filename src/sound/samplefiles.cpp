#include "sound/samplefiles.h"

#include <mutex>
#include <set>

#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "platform/system.h"

namespace {

std::mutex faultLock;
std::set<std::string, LessNoCase> reportedFaults;

}  // namespace

SampleFolders::SampleFolders() : packageMode(MasIsPackageMode()) {}

SampleFolders::~SampleFolders() {
    for (const std::string& folder : folders) {
        CloseFolderArchives(folder);
        MasRemoveSearchPath(folder, true);
    }
    MasSelectPackageMode(packageMode);
}

void SampleFolders::Add(const std::string& folder) {
    if (std::ranges::count(folders, folder) > 0 || !platform::FolderExists(folder)) return;
    folders.push_back(folder);
    MasAddSearchPath(folder, true);
    OpenFolderArchives(folder);
}

std::unique_ptr<MasFile> OpenStreamFile(std::string_view name) {
    const bool packageMode = MasIsPackageMode();
    MasSelectPackageMode(false);
    std::unique_ptr<MasFile> file = MasOpenFile(name);
    MasSelectPackageMode(packageMode);
    return file;
}

void ReportSoundFault(const std::string& text) {
    const std::lock_guard lock(faultLock);
    if (reportedFaults.insert(text).second) TRACE(1, "%s", text.c_str());
}

void ForgetSoundFaults() {
    const std::lock_guard lock(faultLock);
    reportedFaults.clear();
}
