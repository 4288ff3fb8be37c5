// Saves a picture of the screen.
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/framelock.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "input/controls.h"
#include "input/hwinput.h"
#include "render/renderdevice.h"
#include "sound/soundsystem.h"
#include "world/vidman.h"

void VidMan::SaveScreenshot() {
    Expect(!physicsThread->IsCurrentThread());
    if (!IsFrameControlActive(CC_Screenshot)) return;
    const FrameUnlock stepsGoOn;  // a large picture takes a while to write
    if (screenshotSound) screenshotSound->Play(2, {}, {}, playerFile->soundFXVolume, 1, true);
    Texture* screen = renderDevice->GetActiveColorTarget();
    if (!screen || screen->Save("", playerFile->screenshotFileType) != 0)
        TRACE(1, "The screenshot could not be saved: %s", GetEngineError().text.c_str());
    else if (!screenshotSound)
        AddMessageCenterMessage(TranslateText("Screen Saved"), 3);
}
