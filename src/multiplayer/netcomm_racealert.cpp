#include "multiplayer/netcomm_racealert.h"

#include "foundation/folderregistry.h"
#include "game/osman.h"
#include "game/settings/plrfile.h"
#include "world/vidman.h"

void NetComm::Alert::LoadSoundFile() {
    const std::string& file = playerFile->alertSound;
    if (!file.empty()) sound = LoadSound(MakePath(Folder::sounds, file), 1);
}

void NetComm::AlertPlayer() {
    constexpr int32_t priority = 2;
    if (playerFile->alertSound.current.empty()) return;
    if (platform::Window* window = osMan->GetMainWindow(); window && vidMan->HasScreen()) window->Show();
    if (alert->sound) alert->sound->Play(priority, {}, {}, 1, 1, true);
}
