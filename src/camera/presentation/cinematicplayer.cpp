#include "camera/presentation/cinematicplayer.h"

#include "camera/cameramanager.h"
#include "camera/presentation/gridwalk.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/masmanager.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "racecontrol/vehiclescoring.h"
#include "world/vidman.h"

namespace {

// In the order of `CinematicEvent::Type`.
constexpr std::string_view typeWords[] = {"",
                                          "CAMERA_ACQUIRE_CONTROL",
                                          "CAMERA_RELEASE_CONTROL",
                                          "CAMERA_SELECT",
                                          "CAMERA_TARGET_SELECT",
                                          "CAMERA_SET_LAST",
                                          "COMMENTARY_START",
                                          "COMMENTARY_STOP",
                                          "FLY_OVER",
                                          "GRIDWALK",
                                          "WAIT",
                                          "SCRIPT_END"};
constexpr std::string_view commentaryWords[] = {"GREETING", "WELCOME_TO_COUNTRY", "TRACK_INFO", "WEATHER",
                                                "CROWD"};

std::optional<size_t> FindWord(std::span<const std::string_view> words, std::string_view text) {
    for (size_t i = 0; i < words.size(); ++i)
        if (TextEqualNoCase(words[i], text)) return i;
    return {};
}

std::string GetText(const KeyValueNode& entry, std::string_view key, std::string_view otherwise = "") {
    return std::string(entry.GetValue(key).value_or(otherwise));
}

VehicleSlot* FindTarget(const KeyValueNode& entry) {
    if (!entry.Find("Position"))
        return TextEqualNoCase(GetText(entry, "Driver"), "<PLAYER>") ? dynMan->GetPlayerSlot() : nullptr;
    const int place = std::atoi(GetText(entry, "Position").c_str());
    for (int i = 0; VehicleSlot* slot = dynMan->GetSlot(i); ++i)
        if (place >= 1 && slot->scoring->place == place) return slot;
    return nullptr;
}

}  // namespace

CinematicPlayer::CinematicPlayer() = default;
CinematicPlayer::~CinematicPlayer() = default;

// --- life -----------------------------------------------------------------------------------------

bool CinematicPlayer::LoadTrackScript() {
    const TrackEntry* track = GetCurrentTrackEntry();
    script.Clear();
    if (!track) return false;
    const FolderArchives archives(StripToFolder(track->path));  // the script may lie in an archive
    return script.ReadFile(track->path + ".cin");
}

bool CinematicPlayer::StartPresentation() {
    const KeyValueNode* presentation = script.root.Find("PreRacePresentation");
    state = presentation && Parse(presentation->Find("CinematicEvent")) ? started : idle;
    eventClock = 0;
    return state == started;
}

void CinematicPlayer::Begin() {
    if (state != started) return;
    originalCamera = lastCamera = cameraManager->GetActiveCamera();
    originalViewed = dynMan->GetViewedSlot();
    state = running;
    Parse(event.entry);  // parsed again: only now are the cameras and places that it names known
}

void CinematicPlayer::Reset() {
    gridwalk.reset();
    if (std::exchange(controlTaken, false)) cameraManager->scriptControl = false;
    if (originalViewed) cameraManager->SetViewedSlot(originalViewed->index);
    cameraManager->SetActiveCamera(lastCamera.Find());
    originalCamera = lastCamera = nullptr;
    originalViewed = nullptr;
    state = idle;
    event = {};
    script.Clear();
}

// --- events ---------------------------------------------------------------------------------------

oxaCam::oxaBaseCam* CinematicPlayer::ResolveCameraTarget(std::string_view name) const {
    if (TextEqualNoCase(name, "<player>")) return cameraManager->GetPreferredAttachedCamera();
    if (TextEqualNoCase(name, "<original>")) return originalCamera.Find();
    if (TextEqualNoCase(name, "<last>")) return lastCamera.Find();
    if (TextEqualNoCase(name, "<any trackside>") || TextEqualNoCase(name, "<none>")) return nullptr;
    return cameraManager->FindCamera(name);
}

bool CinematicPlayer::Parse(const KeyValueNode* entry) {
    if (!entry || !entry->Find("Type")) return false;
    event = {.entry = entry,
             .type = CinematicEvent::Type(FindWord(typeWords, GetText(*entry, "Type")).value_or(0)),
             .probability = std::strtof(GetText(*entry, "Probability", "1").c_str(), nullptr),
             .time = std::strtof(GetText(*entry, "Time").c_str(), nullptr),
             .iterations = std::max(std::atoi(GetText(*entry, "Iterations").c_str()), 1),
             .restartsClock = !TextEqualNoCase(GetText(*entry, "Wait"), "no")};

    bool understood = event.type != CinematicEvent::unknown;
    if (event.type == CinematicEvent::selectCamera || event.type == CinematicEvent::setLastCamera)
        understood = (event.camera = ResolveCameraTarget(GetText(*entry, "Camera"))).Find();
    else if (event.type == CinematicEvent::selectTarget)
        understood = (event.target = FindTarget(*entry));
    else if (event.type == CinematicEvent::startCommentary)
        understood = FindWord(commentaryWords, GetText(*entry, "Commentary")).has_value();
    if (!understood) event.iterations = 0;
    return true;
}

// True when the event has done its work.
bool CinematicPlayer::Perform(float step) {
    switch (event.type) {
        case CinematicEvent::acquireControl:
            cameraManager->scriptControl = controlTaken = true;
            break;
        case CinematicEvent::releaseControl:
            if (std::exchange(controlTaken, false)) cameraManager->scriptControl = false;
            break;
        case CinematicEvent::selectCamera:
            cameraManager->SetActiveCamera(event.camera.Find());
            break;
        case CinematicEvent::selectTarget:
            cameraManager->SetViewedSlot(event.target->index);
            break;
        case CinematicEvent::setLastCamera:
            lastCamera = event.camera;
            break;
        case CinematicEvent::gridwalk:
            if (!gridwalk) gridwalk = std::make_unique<Gridwalk>();
            if (!gridwalk->Step(step)) return false;
            gridwalk.reset();
            break;
        case CinematicEvent::scriptEnd:
            state = idle;
            break;
        default:  // commentary and fly-over only take their time
            break;
    }
    return true;
}

bool CinematicPlayer::StepEvent(float step) {
    switch (event.state) {
        case CinematicEvent::ready: {
            const bool tried = event.iterations > 0;
            const bool chosen = tried && event.probability > float(RunTimeRandom()) / 32768;
            event.iterations -= tried;
            event.state = chosen ? CinematicEvent::armed : CinematicEvent::done;
            return true;
        }
        case CinematicEvent::armed:
            if (eventClock < event.time || !Perform(step)) return false;
            event.state = CinematicEvent::done;
            return event.type != CinematicEvent::wait;
        case CinematicEvent::done:
            if (event.restartsClock) eventClock = 0;
            if (event.iterations > 0)
                event.state = CinematicEvent::ready;
            else if (!Parse(event.entry->GetNext()))
                state = idle;
            return true;
    }
    return false;
}

void CinematicPlayer::Update() {
    constexpr int mostRounds = 10;
    const auto step = float(vidMan->graphicsStep);
    eventClock += step;
    for (int round = 0; round < mostRounds && state == running; ++round)
        if (!StepEvent(step)) break;
}
