// Compiled shaders that are older than a source are made again.
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "render/shaders/shadersystem.h"
#include "world/vidman.h"

void VidMan::PurgeOldShaders() {
    int64_t newestSource = -1;
    DirectoryScan sources;
    ScanWithCoreFolder(MakePath(Folder::sharedContent), "*", sources);
    for (const std::string& path : sources)
        newestSource = std::max(newestSource, platform::GetFileTimes(path).modification);
    DirectoryScan compiled;
    compiled.Scan("*.obj", MakePath(Folder::log, "Shaders\\"));
    for (const std::string& path : compiled)
        if (platform::GetFileTimes(path).modification < newestSource) shaderPurgePending = true;
    if (shaderPurgePending) PurgeShaderObjectCache();
    shaderPurgePending = false;
}
