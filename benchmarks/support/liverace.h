// A dedicated server, a driver and a watcher: three processes that run the whole game in real time, and meet
// over the loopback address. Each notes its clock and the driver's car against the machine's clock.
#pragma once

#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <thread>

#include "../../tests/multiplayer/serverrig.h"
#include "game/events/locationstate.h"
#include "game/physicsthread.h"

class LiveRace {
  public:
    struct Errors {
        double clock = 0;  // s, the largest difference between a client's clock and the server's
        double car = 0;    // m, the largest distance between the driver's car and where the watcher sees it
    };

    // To be called before this process has a second thread, since it forks.
    static Errors Measure() {
        void* shared =
            mmap(nullptr, sizeof(LiveRace), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
        if (shared == MAP_FAILED) throw std::runtime_error("no shared memory");
        LiveRace& race = *new (shared) LiveRace;
        const pid_t server = Fork([&] { race.Serve(); }), driver = Fork([&] { race.Join(race.driver); }),
                    watcher = Fork([&] { race.Join(race.watcher); });
        const bool driven = Succeeds(driver), watched = Succeeds(watcher);
        kill(server, SIGTERM);
        if (!Succeeds(server) || !driven || !watched)
            throw std::runtime_error("a node of the race has failed");
        const Errors errors = race.Compare();
        munmap(shared, sizeof(LiveRace));
        return errors;
    }

  private:
    // s; the pits open after half a minute
    static constexpr double settling = 30, duration = 75, interval = 0.01;

    struct Note {
        double wall, clock;  // s
        double carWall;      // s, the moment for which the last step has placed the car
        Vec3 car;
    };
    struct Diary {
        std::array<Note, size_t(4 * duration / interval)> notes;
        size_t count = 0;

        std::span<const Note> Get() const { return {notes.data(), count}; }
        void Write() {
            const StepLock lock;
            const double clock = game->GetContinuousSimTime(), wall = ReadWall();
            // The AI's cars are not moved in every step: their state tells where they are by now.
            const double stepTime = game->GetStepCounter() * Game::stepLength;
            const VehicleSlot& slot = dynMan->slots[0];
            const Vec3 car = slot.IsInUse() ? LocationState::Read(slot.PackState(stepTime)).position : Vec3();
            if (count < notes.size()) notes[count++] = {wall, clock, wall - (clock - stepTime), car};
        }
        template <class Value>
        std::optional<Value> Interpolate(Value Note::*value, double Note::*time, double at) const {
            const std::span<const Note> all = Get();
            const auto after = std::ranges::upper_bound(all, at, {}, time);
            if (after == all.begin() || after == all.end()) return {};
            const Note &a = after[-1], &b = *after;
            return a.*value + (b.*value - a.*value) * float((at - a.*time) / (b.*time - a.*time));
        }
    };

    static double ReadWall() {
        return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
    }
    static pid_t Fork(const std::function<void()>& work) {
        const pid_t child = fork();
        if (child < 0) throw std::runtime_error("no further process");
        if (child > 0) return child;
        work();
        std::_Exit(0);
    }
    static bool Succeeds(pid_t child) {
        int status = 0;
        return waitpid(child, &status, 0) == child && status == 0;
    }

    void Serve() {
        const ServerRig rig;
        mpFile->pauseWhileZeroPlayers.SetClamped(false);  // or the server's clock stops too early
        const std::jthread scribe([this](const std::stop_token& stop) {
            for (; !stop.stop_requested(); platform::SleepMs(interval * 1000)) {
                if (game->GetState() != GameState::Run) continue;
                port = netComm->net->GetSessionDesc().endpoint.port;
                server.Write();
            }
        });
        if (!dedicatedServer->Run()) throw std::runtime_error(rig.ReadTrace());
    }

    void Join(Diary& diary) {
        Session session(1, [](StartFolder&) { netComm->anyPort = true; });
        mpFile->spectatorMode.SetClamped(&diary == &watcher);
        const auto joined = [] { return netComm->PollJoin() == NetComm::JoinState::joined; };
        if (!Eventually([&] { return port != 0; }) || !netComm->Join(EndpointText(Loopback(port)), {}) ||
            !Eventually(joined) || !session.Load())
            throw std::runtime_error(session.ReadTrace());
        physicsThread->Stop();
        physicsThread->steppedByCaller = false;
        physicsThread->Start();

        for (const double start = ReadWall(); ReadWall() < start + duration;
             platform::SleepMs(interval * 1000)) {
            game->RunOnMainThread([&] {
                if (session.Slot().IsPlayer()) session.HandPlayerToAI();
            });
            game->RunPass();
            if (ReadWall() > start + settling) diary.Write();
        }
    }

    Errors Compare() const {
        constexpr double racingPace = 20;  // m/s on average
        Errors errors;
        for (const Diary* client : {&driver, &watcher})
            for (const Note& note : client->Get())
                if (const auto truth = server.Interpolate(&Note::clock, &Note::wall, note.wall))
                    errors.clock = std::max(errors.clock, std::fabs(note.clock - *truth));
        double distance = 0;
        for (const Note* last = nullptr; const Note& note : watcher.Get()) {
            if (const auto truth = driver.Interpolate(&Note::car, &Note::carWall, note.carWall))
                errors.car = std::max<double>(errors.car, (note.car - *truth).Length());
            if (last) distance += (note.car - last->car).Length();
            last = &note;
        }
        if (distance < racingPace * (duration - settling)) throw std::runtime_error("the car has not raced");
        return errors;
    }

    std::atomic<uint16_t> port{0};
    Diary server, driver, watcher;
};
