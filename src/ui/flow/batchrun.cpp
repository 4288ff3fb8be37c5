#include "ui/flow/batchrun.h"

#include "content/catalogue/trackcatalogue.h"
#include "foundation/configline.h"
#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/settings/plrfile.h"

bool BatchRun::RunBatchStep() {
    const bool listed = list.IsOpen() || list.OpenRead(MakePath(Folder::userData, "batch.txt"));
    if (!(listed ? TakeNextSettings() : TakeNextTrack())) return false;
    ++stepsDone;
    TRACE(1, "Batch step %d: %s", stepsDone, playerFile->sceneFile.current.c_str());
    return true;
}

bool BatchRun::TakeNextTrack() {
    if (stepsDone >= GetTrackCount() || !playerFile->LoadProfile()) return false;
    SetCurrentTrackIndex(stepsDone);
    SetCurrentTrackFiles(*playerFile);
    return true;
}

// The next file of the list that holds settings is copied over the default profile and loaded.
bool BatchRun::TakeNextSettings() {
    const std::string profile = MakePath(Folder::userData, "Player\\player.PLR");
    ConfigLine line;
    for (std::string text; list.Gets(text);) {
        if (line.Normalize(text) != ConfigLine::content) continue;
        const std::string file = MakePath(Folder::userData, line.Text());
        // A file that is no profile must not replace the player's.
        SmartFile settings;
        const bool usable =
            settings.OpenRead(file) && std::make_unique<ProfileSettings>()->settings.Read(settings) > 0;
        if (usable) MakeDirectoryTree(StripToFolder(profile));
        if (usable && CopyFileContents(file, profile) && playerFile->LoadFile(profile)) {
            game->LoadStartMod();
            return true;
        }
        TRACE(1, "The batch passes over \"%s\"", file.c_str());
    }
    return false;
}
