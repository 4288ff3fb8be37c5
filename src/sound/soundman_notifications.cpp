// The sounds that tell of players who come and go, of chat and the like.
#include "camera/viewtypes.h"
#include "foundation/folderregistry.h"
#include "sound/mixer/mixer.h"
#include "sound/soundman.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"

namespace {

constexpr std::string_view notificationFiles[Notification::count] = {
    "options\\welcome.wav",   "options\\playerJoined.wav",  "options\\playerLeft.wav",
    "Secondary\\Horn.wav",    "options\\chatMessageIn.wav", "ambient\\thunder_1.wav",
    "ambient\\thunder_2.wav", "ambient\\thunder_3.wav",     "click.wav",
    "CoinDrop.wav",
};

}  // namespace

void SoundMan::PlayNotification(int32_t index) {
    if (!soundSystem || index < 0 || index >= Notification::count) return;
    if (!notifications) notifications = soundSystem->CreateStream();
    notifications->OpenFile({MakePath(Folder::sounds, notificationFiles[index])});
}

void PlayNotificationSound(int32_t index) { soundMan->PlayNotification(index); }
