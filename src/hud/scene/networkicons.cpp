#include "hud/scene/networkicons.h"

#include <cmath>

#include "game/framelock.h"
#include "game/physicsthread.h"
#include "hud/drawing/alignedtext.h"
#include "hud/drawing/screenpoly.h"
#include "hud/onscreen.h"
#include "multiplayer/netcomm.h"
#include "ui/options.h"
#include "world/vidman.h"

namespace {

constexpr const char* fileNames[] = {"VehicleDisplay.bmp", "NetProblem.bmp", "NextTrack.bmp",
                                     "NextSession.bmp", "DevFiles\\ASM.bmp"};
std::array<ScreenPoly, size_t(StatusBitmap::count)> statusBitmaps;

// To be called while the interface's archive is open. A missing picture is simply not drawn.
void Load(size_t index) {
    constexpr int size = 32;
    if (!statusBitmaps[index].IsCreated())
        (void)statusBitmaps[index].Create({}, fileNames[index], fullAlpha, 0, 0, 0, size, size,
                                          Anchor::topLeft);
}

// A picture that circles the middle of the screen, as a sign that the program works.
bool DrawSpinner() {
    const int width = vidMan->uiWidth, height = vidMan->uiHeight, size = int(height / 2.22);
    const double radius = height / 8, angle = vidMan->graphicsTime;
    return DrawStatusBitmap(StatusBitmap::spinner, width / 2 + int(radius * std::sin(angle)) - size / 2,
                            height / 2 + int(radius * std::cos(angle)) - size / 2, size, size,
                            PulseColor(0x00FFFFFF, 0xBBFFFFFF));
}

std::optional<StatusBitmap> ChooseNetworkIcon() {
    const StepLock lock;
    const int players = netComm->GetPlayerInfoCount();
    if (netComm->GetNetworkRole() != NetworkRole::client && players <= 1) return {};
    if (netComm->IsTrackChangePending()) return StatusBitmap::nextTrack;
    if (netComm->IsSyncNotifyRecent()) return StatusBitmap::nextSession;
    if ((netComm->SessionAllowsVoting() && players <= 2) || !netComm->IsConnectionStalled()) return {};
    return StatusBitmap::netProblem;
}

}  // namespace

void LoadStatusBitmaps() {
    if (const InterfaceFiles files; files.IsOpen())
        for (size_t index = 0; index < statusBitmaps.size(); ++index) Load(index);
}

void ReleaseStatusBitmaps() {
    for (ScreenPoly& bitmap : statusBitmaps) bitmap.Release();
}

bool DrawStatusBitmap(StatusBitmap bitmap, int x, int y, int width, int height, uint32_t colour) {
    ScreenPoly& picture = statusBitmaps[size_t(bitmap)];
    picture.SetSize(width, height);
    picture.SetColor(colour);
    picture.Place(Anchor::topLeft, x, y, 1);
    picture.Draw();
    return picture.IsCreated();
}

bool DrawBusyIndicator() {
    constexpr size_t index = size_t(StatusBitmap::spinner);
    if (!statusBitmaps[index].IsCreated())
        if (const InterfaceFiles files; files.IsOpen()) Load(index);
    return DrawSpinner();
}

void DrawNetworkStatusIcons() {
    constexpr int margin = 4;  // pixels
    if (options->monitorMode || !IsNetworkGame()) return;
    if (ReadBetweenSteps([] { return netComm->IsBusy(); })) DrawSpinner();
    const int size = vidMan->uiHeight / 8;
    if (const std::optional<StatusBitmap> icon = ChooseNetworkIcon())
        DrawStatusBitmap(*icon, vidMan->uiWidth - size - margin, vidMan->uiHeight / 2 - size / 2, size, size,
                         PulseColor(0x08FFFFFF, opaqueWhite));
}
