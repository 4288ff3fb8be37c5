// The TV director: the view changes by itself now and then, and the car that it follows.
#include <algorithm>

#include "camera/cameramanager.h"
#include "foundation/random.h"
#include "world/vidman.h"

void CameraManager::StartTvDirector(int32_t shortest, int32_t longest) {
    constexpr int32_t usualSpread = 5;  // s
    tvDirector.on = true;
    tvDirector.shortest = std::max(shortest, 0);
    tvDirector.longest = longest > 0 && longest > shortest ? longest : shortest + usualSpread;
    const int32_t spread = std::max(tvDirector.longest - tvDirector.shortest, 1);
    tvDirector.countdown = float(tvDirector.shortest + RunTimeRandom() % spread);
}

bool CameraManager::StepTvDirector() {
    if (scriptControl || (tvDirector.countdown -= float(vidMan->graphicsStep)) > 0) return false;
    constexpr int32_t choices[] = {ViewType::nose, ViewType::swingman, ViewType::onboard,
                                   ViewType::firstTrackside};
    const int32_t before = GetViewType(), type = choices[size_t(RunTimeRandom()) % std::size(choices)];
    SelectView(type, true);
    if (type != before) SelectView(type, true);  // a second call takes the next camera of the new type
    if (RunTimeRandom() % 3 == 0) CycleViewedVehicle(true, false);
    StartTvDirector(tvDirector.shortest, tvDirector.longest);
    return true;
}
