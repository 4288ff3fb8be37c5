#include "support/dataroot.h"

#include <cstdlib>
#include <stdexcept>

#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/tracelog.h"
#include "game/settings/config.h"
#include "support/paths.h"

StartFolder::StartFolder() {
    Write("Core\\data.path", ".\\\n");
    // Locks between instances lie there: another test's program must not count as a second one.
    setenv("XDG_RUNTIME_DIR", folder.c_str(), 1);
}

void StartFolder::AddExampleContent(const std::string& where) const {
    namespace fs = std::filesystem;
    for (const std::string& source : {SourceFolder() + "/example/content", BuildFolder() + "/content"})
        if (fs::exists(source))
            fs::copy(source, folder / where,
                     fs::copy_options::recursive | fs::copy_options::overwrite_existing);
}

DataRoot::DataRoot() {
    components.emplace();
    if (!FolderRegistry::Get().Prepare()) throw std::runtime_error("no data root");
    config->ParseCommandLine("");
    MakeDirectoryTree(MakePath(Folder::log));
    TraceLog::Open(MakePath(Folder::log), "");
}

std::string DataRoot::ReadTrace() const { return Read("Forgeyard/UserData/Log/trace.txt"); }
