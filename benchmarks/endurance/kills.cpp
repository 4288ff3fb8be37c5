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

// The file of the controls keeps the number as the steering wheel's range. That has a limit, so the numbers
// begin anew after `rounds`.
constexpr int leastRange = 40, rounds = 1400;

bool SavePlayersFiles(int round) {
    playerFile->location.Set(std::to_string(round));
    controller->steeringWheelRange.SetClamped(leastRange + round);
    career.Money = round;
    PlayerGarageSetup.notes = std::to_string(round);
    return playerFile->Save() && SavePlayerSetupAs(setupFile);
}

// Each file must be of the last finished round, or of the next one, in which the kill came. Returns the
// number of bad files.
int CheckPlayersFiles(int finished) {
    PlayerGarageSetup.notes.clear();
    controller->LoadForProfile("");  // otherwise the controller would not read the same file again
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

// A file is whole when it has all its lines. Their text may differ in a last digit, since the editor lays the
// path on the ground anew.
bool IsWhole(const EditedFile& file, const std::string& found) {
    return !found.empty() && std::ranges::count(found, '\n') == std::ranges::count(file.whole, '\n');
}

// --- killing --------------------------------------------------------------------------------------

[[noreturn]] void SaveForEver(std::atomic<int>& finished, const EditedFile& edited) {
    while (SavePlayersFiles((finished + 1) % rounds) && edited.save()) ++finished;
    _exit(1);
}

// Starts a copy of the process that saves, and kills it. False when the copy has ended by itself.
bool KillAfter(std::chrono::microseconds wait, std::atomic<int>& finished, const EditedFile& edited) {
    const pid_t victim = fork();
    if (victim < 0) return false;
    if (victim == 0) SaveForEver(finished, edited);
    std::this_thread::sleep_for(wait);
    kill(victim, SIGKILL);
    int status = 0;
    return waitpid(victim, &status, 0) == victim && WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL;
}

// The time of the newest temporary file that a kill has left behind.
std::filesystem::file_time_type FindLastLeftover(const Session& session) {
    auto last = std::filesystem::file_time_type::min();
    for (const auto& entry : std::filesystem::recursive_directory_iterator(session.folder))
        if (const auto extension = entry.path().extension(); extension == ".TMP" || extension == ".new")
            last = std::max(last, entry.last_write_time());
    return last;
}

}  // namespace

void KillWhileSaving(int kills) {
    constexpr int longestWait = 100000;  // microseconds, in which several rounds are saved
    Session session;
    // Off, since only this process has the thread that writes replays, not its copies.
    playerFile->recordReplays.SetClamped(false);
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
