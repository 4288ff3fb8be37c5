#include "support/dataroot.h"

#include <cstdlib>
#include <fstream>
#include <sstream>
#include <stdexcept>

#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/tracelog.h"
#include "game/config.h"

namespace fs = std::filesystem;

namespace {
fs::path MakeFolder() {
    std::string pattern = (fs::temp_directory_path() / "kelvane-XXXXXX").string();
    if (!mkdtemp(pattern.data())) throw std::runtime_error("cannot make " + pattern);
    return pattern;
}
}  // namespace

StartFolder::StartFolder() : folder(MakeFolder()), previous(fs::current_path()) {
    WriteFile("Core/data.path", ".\\\n");
    fs::current_path(folder);
}

StartFolder::~StartFolder() {
    fs::current_path(previous);
    fs::remove_all(folder);
}

void StartFolder::WriteFile(std::string_view path, std::string_view content) const {
    fs::create_directories((folder / path).parent_path());
    std::ofstream(folder / path, std::ios::binary) << content;
}

std::string StartFolder::ReadFile(std::string_view path) const {
    std::ostringstream text;
    text << std::ifstream(folder / path, std::ios::binary).rdbuf();
    return text.str();
}

void StartFolder::AddExampleContent() const {
    for (const char* source : {KELVANE_SOURCE_DIR "/example/content", KELVANE_BINARY_DIR "/content"})
        if (fs::exists(source))
            fs::copy(source, folder, fs::copy_options::recursive | fs::copy_options::overwrite_existing);
}

DataRoot::DataRoot() {
    components.emplace();
    if (!FolderRegistry::Get().Prepare()) throw std::runtime_error("no data root");
    config->ParseCommandLine("");
    MakeDirectoryTree(MakePath(Folder::log));
    TraceLog::Open(MakePath(Folder::log), "");
}

std::string DataRoot::ReadTrace() const { return ReadFile("Forgeyard/UserData/Log/trace.txt"); }
