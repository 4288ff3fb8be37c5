#include "screens/settings/soundsettings.h"

#include <cmath>

#include "game/game.h"
#include "game/settings/plrfile.h"
#include "sound/commentary.h"
#include "sound/soundman.h"
#include "ui/optionsscreens.h"

// A profile may hold a number beyond the ends, from which the arrows only lead back.
void Options_SoundChannelsSpinBox::Step(bool up) {
    constexpr int32_t fewest = 8, most = 64;
    PFLong& channels = playerFile->maximumEffects;
    if (up ? channels < most : channels > fewest) channels.SetClamped(channels + (up ? 1 : -1));
}

void Options_SoundChannelsSpinBox::RefreshCaption() { SetNumber(playerFile->maximumEffects); }

Options_SpeakerConfigSpinBox::Options_SpeakerConfigSpinBox() : Options_SettingSpinBox(noPlace) {
    AddStrings({"Windows Settings", "Headphones", "Single Speaker", "Stereo Speakers", "SRS Circle Surround",
                "4.0 Speakers", "5.1 Speakers", "6.1 Speakers", "7.1 Speakers", "8.1 Speakers"});
}

void Options_SpeakerConfigSpinBox::OnPageEnter() {
    Options_SpinBox::OnPageEnter();
    channelsAtEntry = playerFile->outputChannels;
}

void Options_SpeakerConfigSpinBox::Step(bool up) {
    playerFile->outputChannels.SetClamped(playerFile->outputChannels + (up ? 1 : -1));
}

void Options_SpeakerConfigSpinBox::RefreshCaption() {
    SetText(GetString(playerFile->outputChannels - playerFile->outputChannels.minimum));
}

void Options_SpeakerConfigSpinBox::Apply() {
    if (playerFile->outputChannels == channelsAtEntry || game->GetState() != GameState::Setup) return;
    channelsAtEntry = playerFile->outputChannels;
    soundMan->Exit();
    soundMan->Enter();
    screens->ReloadSounds();
    StartMusic();
}

void Options_VolumeSlider::UpdateSlider() {
    caption1 = FormatPercent(setting);
    if (type == APP_Slider_Sound_SpotterVolume) SetCommentaryVolume(setting);
    if (type == APP_Slider_Sound_MusicVolume) SetMusicVolume(setting);
}
