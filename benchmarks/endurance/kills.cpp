// The game is killed at random moments while it saves. A copy of this process saves the player's files and
// the editors' over and over, each time with a higher number in them; when it is dead, the game's own readers
// must find every file whole, and no older than the last round that was finished.
#include <signal.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <random>
#include <thread>

#include "ai/path/aidatabase.h"
#include "camera/cameramanager.h"
#include "camera/tracksidecameramanager.h"
#include "content/career/career.h"
#include "endurance.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "hud/layout/hudlayout.h"
#include "input/controller.h"
#include "support/session.h"
#include "vehicledata/setup/setupselection.h"
#include "world/weather/weatherschedule.h"

namespace {

const std::string track = "Forgeyard\\Locations\\Larkfield\\Larkfield";
const std::string profile = "Forgeyard\\UserData\\Ann\\";
const std::string setupFile = profile + "mine.svm";

// --- the player's files carry the number of their round -------------------------------------------

// The controls have theirs as a steering wheel's range, and so the numbers begin anew after that many.
constexpr int leastRange = 40, rounds = 1400;

bool SavePlayersFiles(int round) {
    playerFile->location.Set(std::to_string(round));
    controller->steeringWheelRange.SetClamped(leastRange + round);
    career.Money = round;
    PlayerGarageSetup.notes = std::to_string(round);
    return playerFile->Save() && SavePlayerSetupAs(setupFile);
}

// The kill may have come before or after each file of the round that followed. Gives the number of bad files.
int CheckPlayersFiles(int finished) {
    PlayerGarageSetup.notes.clear();
    controller->LoadForProfile("");  // the same file would not be read twice
    const bool profileRead = playerFile->LoadFile("Ann\\Ann.plr"),
               setupRead = PlayerGarageSetup.ReadFile(setupFile);
    const std::pair<const char*, int> found[] = {
        {"profile", profileRead ? std::atoi(playerFile->location.current.c_str()) : -1},
        {"controls", controller->steeringWheelRange - leastRange},
        {"career", career.Money},
        {"setup", setupRead ? std::atoi(PlayerGarageSetup.notes.c_str()) : -1}};
    return int(std::ranges::count_if(found, [finished](const auto& file) {
        const bool bad = file.second != finished % rounds && file.second != (finished + 1) % rounds;
        if (bad) std::printf("the %s is of round %d, not %d\n", file.first, file.second, finished);
        return bad;
    }));
}

// --- the editors' files are the same in every round -----------------------------------------------

struct EditedFile {
    std::string name;
    bool (*save)();
    std::string whole{};
};

std::vector<EditedFile> ListEditedFiles() {
    return {{track + ".aiw", [] { return aiDatabase->WriteAIW(); }},
            {track + ".cam", [] { return cameraManager->trackside->SaveCamFile(track + ".cam"); }},
            {track + ".wet", [] { return weatherSchedule.Write(track + ".wet"); }},
            {GetHudLayoutPath(), [] { return WriteHudLayout(hudLayout); }}};
}

// Laying the path on the ground anew may move a last digit, so a file counts as whole by its lines.
bool IsWhole(const EditedFile& file, const std::string& found) {
    return !found.empty() && std::ranges::count(found, '\n') == std::ranges::count(file.whole, '\n');
}

// --- killing --------------------------------------------------------------------------------------

[[noreturn]] void SaveForEver(std::atomic<int>& finished, const EditedFile& edited) {
    while (SavePlayersFiles((finished + 1) % rounds) && edited.save()) ++finished;
    _exit(1);
}

// False when the victim has ended by itself.
bool KillAfter(std::chrono::microseconds wait, std::atomic<int>& finished, const EditedFile& edited) {
    const pid_t victim = fork();
    if (victim < 0) return false;
    if (victim == 0) SaveForEver(finished, edited);
    std::this_thread::sleep_for(wait);
    kill(victim, SIGKILL);
    int status = 0;
    return waitpid(victim, &status, 0) == victim && WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL;
}

// The newest of the files that were never finished.
std::filesystem::file_time_type FindLastLeftover(const Session& session) {
    auto last = std::filesystem::file_time_type::min();
    for (const auto& entry : std::filesystem::recursive_directory_iterator(session.folder))
        if (const auto extension = entry.path().extension(); extension == ".TMP" || extension == ".new")
            last = std::max(last, entry.last_write_time());
    return last;
}

}  // namespace

void KillWhileSaving(int kills) {
    constexpr int longestWait = 100000;  // microseconds: some rounds
    Session session;
    playerFile->recordReplays.SetClamped(false);  // a copy of the process has no writer's thread
    if (!playerFile->CreateProfile("Ann") || !session.Load() || !SavePlayersFiles(0))
        throw std::runtime_error(session.ReadTrace());
    std::vector<EditedFile> edited = ListEditedFiles();
    for (EditedFile& file : edited) file.whole = file.save() ? session.Read(file.name) : "";

    auto& finished =
        *new (mmap(nullptr, sizeof(int), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0))
            std::atomic<int>(0);
    std::minstd_rand chance(std::random_device{}());
    int killed = 0, inMidFile = 0, losses = 0;
    for (int i = 0; i < kills; ++i) {
        const auto leftBefore = FindLastLeftover(session);
        const EditedFile& file = edited[size_t(i) % edited.size()];
        killed += KillAfter(std::chrono::microseconds(chance() % longestWait), finished, file);
        inMidFile += FindLastLeftover(session) > leftBefore;
        losses += CheckPlayersFiles(finished) + !IsWhole(file, session.Read(file.name));
    }
    std::printf("%d rounds were saved; %d kills came in the middle of a file\n", finished.load(), inMidFile);
    Demand(killed == kills && inMidFile > 0, FormatText("killed %d times, and no save has failed", killed));
    Demand(losses == 0, FormatText("%d files are lost, damaged or out of date", losses));
    session.Unload();
    Demand(session.Load(), "the next session loads among the leftovers");
}
