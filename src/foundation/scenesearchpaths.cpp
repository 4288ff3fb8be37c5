// The archives and search folders that a scene file names, open as long as its scene.
#include "foundation/configline.h"
#include "foundation/masmanager_lists.h"

using namespace mas;

void MountSceneSearchPaths(std::string_view sceneFile, std::string_view baseFolder) {
    const Guard guard(managerLock);
    const auto file = MasOpenFile(sceneFile, {.allowLoose = true});
    if (!file) {
        Report("Could not open scene file %s for its search paths", std::string(sceneFile).c_str());
        return;
    }
    const std::string base = WithBackslash(baseFolder);
    std::string text, value;
    for (ConfigLine line; MasGets(*file, text);) {
        line.Normalize(text);
        MasArchive* archive = nullptr;
        if (line.ReadQuoted("SearchPath", value)) {
            const std::string path = base + value;
            if (MasAddSearchPath(path) != -1) manager.scenePaths.push_back(path);
        } else if (line.ReadQuoted("MASFile", value) && MasOpenArchive(archive, value) == 0) {
            manager.sceneArchives.push_back(archive);
        }
    }
}

void UnmountSceneSearchPaths() {
    const Guard guard(managerLock);
    std::vector<MasArchive*> archives;
    archives.swap(manager.sceneArchives);
    for (MasArchive* archive : archives) MasReleaseArchive(archive);
    for (const std::string& path : manager.scenePaths) MasRemoveSearchPath(path);
    manager.scenePaths.clear();
}
