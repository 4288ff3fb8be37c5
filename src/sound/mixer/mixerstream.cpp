#include "sound/mixer/mixerstream.h"

#include "foundation/masmanager.h"
#include "sound/samplefiles.h"

namespace beepSoundSystem {

namespace {

constexpr size_t longestQueue = 16;

void ReportFile(const SoundRequest& request, const char* fault) {
    ReportSoundFault(FormatText("Sound file \"%s\" is %s", request.fileName.c_str(), fault));
}

}  // namespace

beepStreamMixer::beepStreamMixer(beepObjectMixer& owner) : system(owner) {
    const std::lock_guard lock(system.streamLock);
    system.streams.push_back(this);
}

beepStreamMixer::~beepStreamMixer() {
    const std::lock_guard lock(system.streamLock);
    Close();
    std::erase(system.streams, this);
}

void beepStreamMixer::Open(std::span<const SoundRequest> requests, bool append) {
    const std::lock_guard lock(system.streamLock);
    if (std::ranges::count(system.streams, this) == 0) return;  // the stream has outlived a Shutdown
    if (!append) Close();
    for (const SoundRequest& request : requests) {
        if (queue.size() == longestQueue) break;
        if (const std::unique_ptr<MasFile> file = OpenStreamFile(request.fileName))
            queue.push_back({request, file->contents});
        else
            ReportFile(request, "missing");
    }
    Advance();
}

void beepStreamMixer::Advance() {
    for (; !queue.empty(); queue.pop_front()) {
        if (!player) {
            player = platform::AudioStream::Open(queue.front().image);
            SetVolume(GetVolume());
        }
        if (!player)
            ReportFile(queue.front().request, "damaged");
        else if (player->Feed(system.bufferLength))
            return;
        player.reset();
    }
}

bool beepStreamMixer::IsActive() const {
    const std::lock_guard lock(system.streamLock);
    return player != nullptr;
}

void beepStreamMixer::Close() {
    const std::lock_guard lock(system.streamLock);
    player.reset();
    queue.clear();
}

void beepStreamMixer::SetPaused(bool on) {
    const std::lock_guard lock(system.streamLock);
    if (player) player->SetPaused(on);
}

void beepStreamMixer::SetVolume(float value) {
    const std::lock_guard lock(system.streamLock);
    beepStream::SetVolume(value);
    if (player) player->SetLevel(queue.front().request.volume * value);
}

}  // namespace beepSoundSystem
