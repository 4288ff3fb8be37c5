// The career of a profile: its file, and what a session's end brings.
#include "content/career/career.h"
#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "platform/system.h"
#include "racecontrol/steward.h"

// A career belongs to a mod. While the profile's mod is not loaded, no career is read: `Game::LoadMod` comes
// back here for it.
void PlayerFile::LoadCareer() {
    career.Reset();
    if (const std::string file = GetCareerFile(); !file.empty())
        career.Load(file);
    else
        career.GrantAllVehicles();
    career.GiveSeasonSettings(mode[championshipMode]);
}

bool PlayerFile::SaveCareerStatus() {
    if (profileName.empty()) return false;
    std::string file = career.GetFileName();
    if (file.empty()) {  // a new career, which must not take the place of one that was never read
        file = GetCareerFile();
        if (file.empty() || platform::FileExists(file)) return true;
    } else if (playerFile != this) {
        return true;
    }
    career.TakeFromProfile();
    career.StoreSeasonSettings(mode[championshipMode]);
    return career.Save(file);
}

std::string PlayerFile::GetCareerFile() const {
    constexpr size_t longestPath = 255;
    const std::string_view mod = StripExtension(GetPathFileName(gameDescription.current));
    if (profileName.empty() || mod.empty() || !TextEqualNoCase(mod, FolderRegistry::Get().modName)) return {};
    const std::string file = GetProfileFolder() + std::string(mod) + ".cch";
    return file.size() <= longestPath ? file : "";
}

void PlayerFile::SessionEndAwards() {
    if (!steward->halfDistance || !career.session.awardsDue) return;
    if (IsQualifyingSession()) career.AwardQualifying();
    if (game->IsRaceSession()) career.AwardRaceResult();
    career.session.awardsDue = false;
    if (GetGameMode() == championshipMode) career.RecordCurrentSeasonRace();
}
