// How far the loading of scenes is, told to whoever shows it.
#include "foundation/engineerror.h"
#include "foundation/timer.h"
#include "scene/scene.h"

namespace {

struct LoadingProgress {
    SceneLoadCallback callback = nullptr;
    float callsPerSecond = 10;
    int expected = 0, done = 0;
    float scale = 1;
    Stopwatch pace;
} loading;

}  // namespace

void SetSceneLoadCallback(SceneLoadCallback callback, float callsPerSecond) {
    loading.callback = callback;
    loading.callsPerSecond = callsPerSecond;
}

void SetLoadingTotals(int expectedSteps, float scale) {
    loading.expected = expectedSteps, loading.done = 0;
    loading.scale = scale;
}

void SceneLoadProgressStep(bool forced) {
    if (!loading.callback) return;
    if (forced) loading.pace.Start();
    if (++loading.done > loading.expected) SetEngineError(-2, "Total scene callback ins count is incorrect");
    const bool isDue = loading.callsPerSecond > 0 && loading.pace.GetElapsed() > 1 / loading.callsPerSecond;
    if (!forced && !isDue) return;
    loading.pace.Start();
    const float part = loading.expected > 0 ? float(loading.done) / float(loading.expected) : 1;
    loading.callback(std::min(part, 1.0f) * loading.scale, forced);
}
