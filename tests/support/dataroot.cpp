#include "support/dataroot.h"

#include <algorithm>
#include <cstdlib>
#include <stdexcept>

#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/config.h"
#include "platform/audio.h"
#include "sound/soundman.h"
#include "support/paths.h"

StartFolder::StartFolder() {
    Write("Core\\data.path", ".\\\n");
    // The locks between instances lie in this folder: programs of other tests must not count as instances.
    setenv("XDG_RUNTIME_DIR", folder.c_str(), 1);
}

void StartFolder::AddExampleContent(const std::string& where) const {
    namespace fs = std::filesystem;
    // Pictures, meshes and sounds are large and never written to: a link does for them.
    const auto isBulk = [](const fs::path& file) {
        return std::ranges::count(std::array{".TGA", ".GMT", ".DDS", ".WAV", ".MP3"},
                                  UpperCase(file.extension().string()));
    };
    for (const fs::path source : {SourceFolder() + "/example/content", BuildFolder() + "/content"}) {
        if (!fs::exists(source)) continue;
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator(source)) {
            const fs::path target = folder / where / entry.path().lexically_relative(source);
            fs::create_directories(entry.is_directory() ? target : target.parent_path());
            if (entry.is_directory()) continue;
            fs::remove(target);
            isBulk(target) ? fs::create_symlink(entry, target) : fs::copy(entry, target);
        }
    }
}

DataRoot::DataRoot() {
    components.emplace();
    if (!FolderRegistry::Get().Prepare()) throw std::runtime_error("no data root");
    config->ParseCommandLine("");
    soundMan->noSound = !platform::AudioOutput::loopback;  // unless a test listens
    MakeDirectoryTree(MakePath(Folder::log));
    TraceLog::Open(MakePath(Folder::log), "");
}

std::string DataRoot::ReadTrace() const { return Read("Forgeyard/UserData/Log/trace.txt"); }
