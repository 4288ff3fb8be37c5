#include "sound/developerpanel.h"

#include <utility>

#include "devtools/devtoolbox.h"
#include "foundation/text.h"
#include "foundation/timer.h"
#include "input/devices/mouse.h"
#include "sound/mixer/mixer.h"
#include "world/vidman.h"

using platform::BarVariable;

namespace {

constexpr int32_t returnToHub = 0;
constexpr float unlimited = 1e8f, fineStep = 0.001f;

struct SoundEditor {
    bool open = false;
    DevToolBox toolBox;
    int32_t cpuUsage = 0, latency = 0;                      // %, ms
    float reverbLevel = 0, reflectTime = 0, decayTime = 0;  // shown, but used by no sound
    Stopwatch sinceReading;
    double mixingTime = 0;  // s spent on mixing when the load was last read

    void ShowPage();
    void AddVector(const char* name, Vec3& vector);
    void ReadLoad(const platform::AudioOutput& output);
} editor;

void SoundEditor::ShowPage() {
    beepSoundSystem::beepObjectMixer& mixer = GetSoundSystem();
    toolBox.Reset("Sound Editor");
    toolBox.Define(" size='280 440' ");
    toolBox.AddCallbackVar("CPU Usage (%)", BarVariable::Of(std::as_const(cpuUsage)));
    toolBox.AddCallbackVar("Latency (msec)", BarVariable::Of(std::as_const(latency)));
    toolBox.AddCallbackVar("Queue Size", BarVariable::With<int32_t>([&] { return mixer.GetVoiceCount(); }));
    toolBox.AddCallbackVar("Sample Freq", BarVariable::With<int32_t>([&] { return mixer.GetSampleRate(); }),
                           " val='0 {11 KHz}, 1 {22 KHz}, 2 {44 KHz}' ");
    toolBox.AddCallbackVar("Max Volume",
                           BarVariable::With<float>([&] { return mixer.GetMasterVolume(); },
                                                    [&](float volume) { mixer.SetMasterVolume(volume); }),
                           "min=0 max=1 step=0.01");
    AddVector("Ear Position", mixer.listener.position);
    AddVector("EarOrientation", mixer.listener.orientation);
    AddVector("EarPan", mixer.listener.panAxis);
    AddVector("EarVelocity", mixer.listener.velocity);
    toolBox.AddFloatVar("Reverb Level", reverbLevel, 0, 1, fineStep);
    toolBox.AddFloatVar("Reflect Time", reflectTime, 0, unlimited, fineStep);
    toolBox.AddFloatVar("Decay Time", decayTime, 0, unlimited, fineStep);
    toolBox.AddItem("", returnToHub, "Return to Menu Hub");
}

void SoundEditor::AddVector(const char* name, Vec3& vector) {
    for (int axis = 0; axis < 3; ++axis)
        toolBox.AddFloatVar(FormatText("%s %c", name, "XYZ"[axis]), vector[axis], -unlimited, unlimited,
                            fineStep);
}

void SoundEditor::ReadLoad(const platform::AudioOutput& output) {
    constexpr double averagedOver = 0.5;  // s
    latency = RoundFloatToInt(float(output.GetLatency() * 1000));
    if (sinceReading.GetLapTime() < averagedOver) return;
    const double before = std::exchange(mixingTime, output.GetMixingTime());
    cpuUsage = RoundFloatToInt(float(100 * std::max(mixingTime - before, 0.0) / sinceReading.Lap()));
}

}  // namespace

void OpenSoundEditor() {
    if (std::exchange(editor.open, true)) return;
    ShowMouseCursor();
    DevToolBox::CreateBar();
    RequestMouseCursor(true);
    editor.ShowPage();
}

void CloseSoundEditor() {
    if (!std::exchange(editor.open, false)) return;
    HideMouseCursor();
    RequestMouseCursor(false);
    DevToolBox::DeleteBar();
}

bool IsSoundEditorOpen() { return editor.open; }

void UpdateSoundEditor() {
    if (!editor.open) return;
    if (const platform::AudioOutput* output = GetSoundSystem().GetOutput()) editor.ReadLoad(*output);
    if (editor.toolBox.Poll() == returnToHub) CloseSoundEditor();
}
