// The sounds of the menus.
#include <algorithm>

#include "sound/soundsystem.h"
#include "ui/drawing/resources.h"

bool MenuResources::RegisterSound(std::string_view name) {
    if (FindSound(name)) return true;
    if (name.empty() || !soundSystem) return false;
    const std::string folder = host.GetUIFolder();
    soundSystem->AddSearchPath(folder);
    SoundPointer sound = LoadSound(name, 1);
    soundSystem->RemoveSearchPath(folder);  // else its files would be found before those of the next menus
    return sound && sounds.emplace(name, std::move(sound)).second;
}

beepSoundSystem::beepSound* MenuResources::FindSound(std::string_view name) const {
    const auto found = sounds.find(name);
    return found == sounds.end() ? nullptr : found->second.get();
}

void MenuResources::ReloadSounds() {
    for (auto& [name, sound] : std::exchange(sounds, {})) {
        sound.reset();
        RegisterSound(name);
    }
}

void MenuResources::PlayOptionsSound(beepSoundSystem::beepSound* sound, float rate) const {
    constexpr int32_t priority = 0;
    if (sound) sound->Play(priority, {}, {}, std::clamp(host.GetClickVolume(), 0.0f, 1.0f), rate, true);
}
