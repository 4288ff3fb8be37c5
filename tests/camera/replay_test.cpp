// Races that are recorded and watched again, in a stepped session.
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>

#include "ai/path/aidatabase.h"
#include "camera/cameramanager.h"
#include "camera/presentation/letterboxandlogos.h"
#include "camera/replay/checkpoints.h"
#include "camera/replay/replayman.h"
#include "collision/objects/collisionobject.h"
#include "collision/objects/looseobjectbody.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "hud/messagecenter.h"
#include "hud/onscreen.h"
#include "hud/readouts/lampsandgauges.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "scene/instance.h"
#include "scene/view.h"
#include "screens/session/restofsession.h"
#include "sound/vehicle/soundslots.h"
#include "support/session.h"
#include "support/testinput.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/weather/weather.h"

namespace {

// Records races step by step, plays them again and compares what is shown with what was seen live.
// StartRace installs a hook that stores one Moment per step in history, and Play unloads the
// session, which saves the recording, then loads it again for playback. JumpTo moves the replay,
// and ExpectAsItWas looks up the step that belongs to the replay's time. History must therefore
// come from the same race as the file being played.
constexpr int cars = 4;
const std::string replays = "Forgeyard\\UserData\\Replays\\";

struct Replay : testing::Test {
    struct Moment {
        std::array<Vec3, cars> positions;
        std::array<int32_t, cars> places;
        std::array<bool, cars> wingOff;
    };
    Session session;
    std::vector<Moment> history;  // one for each step

    void StartRace() {
        session.SetUpRace(cars - 1, 5);
        ASSERT_TRUE(session.Load());
        session.HandPlayerToAI();
        session.beforeStep = [this] {
            // While a replay is viewed, Look shows the past, which must not get into the history
            // of the live race.
            if (replayMan->viewActive) return;
            // The step number is the index: at step 800 the list has 801 entries. Steps without a
            // look are filled with the present one, and a counter that starts again at a low
            // number cuts the list short. The last entry may exist already, so it is overwritten
            // afterwards.
            history.resize(size_t(game->GetStepCounter()) + 1, Look());
            history.back() = Look();
        };
    }
    Moment Look() const {  // at the cars as the frames show them
        Moment moment;
        for (int i = 0; i < cars; ++i) {
            const FrameState& frame = session.Car(i).frameState;
            const double now = replayMan->viewActive ? replayMan->GetTargetTime() : session.Time();
            // A frame state is a little older than the moment shown, so the car is moved on by its
            // speed: at 50 m/s and 0.01 s of age that is half a metre. Replay and live race have
            // clocks of their own.
            moment.positions[size_t(i)] = frame.position + frame.velocity * float(now - frame.time);
            moment.places[size_t(i)] = session.Slot(i).scoring->place;
            moment.wingOff[size_t(i)] = frame.partStates[Vehicle::rearWingPart] == Vehicle::partOff;
        }
        return moment;
    }
    // The replay's time must lie at least 20 steps inside the history at both ends, because at()
    // throws beyond them. Those 20 steps are 0.05 s, the leeway for sampled values.
    void ExpectAsItWas(bool withStandings = true) {
        const double time = replayMan->GetTargetTime();
        const size_t step = size_t(std::lround(time * Game::stepsPerSecond));
        const Moment now = Look(), &then = history.at(step);
        for (size_t i = 0; i < cars; ++i)
            EXPECT_LT((now.positions[i] - then.positions[i]).Length(), 0.08f)
                << "car " << i << " at " << time;
        // Wings and places are sampled, so a change may show a little sooner or later than it happened.
        const Moment &before = history.at(step - 20), &after = history.at(step + 20);
        EXPECT_TRUE(now.wingOff == before.wingOff || now.wingOff == after.wingOff) << time;
        EXPECT_TRUE(!withStandings || now.places == before.places || now.places == after.places) << time;
    }
    void Play(std::string file) {
        session.Unload();
        // Without this, the first steps of the newly loaded session could shrink the history to
        // their own low step number.
        session.beforeStep = {};
        ASSERT_TRUE(session.Load([&] {
            // An empty name means the recording just made. It is read inside the callback, after
            // Unload, because only saving sets it.
            replayMan->playbackFile = file.empty() ? replayMan->lastSavedName : file;
            replayMan->state = ReplayMan::playback;
            playerFile->SetGameMode(replayMode);
        }));
    }
    bool IsOutOfPicture() const {
        const View& seen = *cameraManager->GetActiveView();
        const Vec3 car = TransformPoint(dynMan->GetViewedSlot()->vehicle->graphics->referencePosition,
                                        seen.transform.matrix);
        // In view space the picture is z * tan(hFov / 2) wide to each side: with 90 degrees and a
        // distance of 20, a car at x = 25 is out. A car behind the camera has a negative z and is
        // out as well, as is one whose numbers are not valid. Height is not looked at.
        return !(std::fabs(car.x) < car.z * std::tan(seen.hFov / 2));
    }
    void JumpTo(double time) {
        // The position is a share of the whole: 12 s of 36 s is a third. This fits recordings that
        // begin at about 0 s. The clock stands still for a while after a jump, so the 16 steps
        // that follow show the new moment without moving on.
        replayMan->SetPosition(float(time / replayMan->GetEndTime()));
        session.Run(0.04);
    }
    std::vector<std::string> ListReplays() const {
        std::vector<std::string> names;
        for (const platform::FolderEntry& entry : platform::ListFolder(replays)) names.push_back(entry.name);
        return names;
    }
};

TEST_F(Replay, ShowsTheRaceAsItWasForwardsBackwardsAndAfterJumps) {
    playerFile->compressReplay.SetClamped(true);
    StartRace();
    session.Run(16);
    // The cone, the retirement, the penalty and the dent all come at 16 s, and the wing goes at 20
    // s. The jumps below land on both sides of these times.
    CollisionObject& cone = *collisionObjects.Find(ObjectKind::cone, 0);
    const Vec3 coneBefore = cone.loose->instance->GetPosition();
    CollisionObjectState thrown{};
    thrown.time = float(session.Time()), thrown.position = cone.loose->body.position;
    thrown.orientation = cone.loose->body.orientation, thrown.velocity = {1, 3, 2};
    ApplyCollisionObjectState(cone, thrown);
    const VehicleSlot& retired = steward->GetLeader();
    const VehicleSlot& punished = session.Slot(steward->GetSlotInPlace(1));
    retired.scoring->PostDNF();
    punished.scoring->GivePenalty("Test", stopGoPenalty, 5, 0, true);
    GameEvent dent;
    dent.Init(Delivery::reliable, EventCategory::vfx, float(session.Time()), VfxEvent::DentBody, 6, 2);
    dent.PutSignedUnits(3, {0, 0, 1});
    PostEventCopy(dent);
    session.Run(4);
    session.Car(2).DetachPart(Vehicle::rearWingPart);
    session.Run(16);
    const Vec3 coneAfter = cone.loose->instance->GetPosition();
    // If the cone had stayed and no places had changed, the comparisons below would pass without
    // proving anything.
    ASSERT_GT((coneAfter - coneBefore).Length(), 1);
    ASSERT_NE(history[14 * 400].places, history.back().places);
    // Copied as text, since loading the replay fills slots and cars anew.
    const std::string driver = session.Slot(3).GetDriverName(), skin = session.Car(3).graphics->skinName;

    Play("");
    ASSERT_EQ(replayMan->loadFault, "");
    EXPECT_EQ(dynMan->GetActiveCount(), cars);
    EXPECT_EQ(session.Slot(3).GetDriverName(), driver);
    EXPECT_TRUE(TextEqualNoCase(session.Car(3).graphics->skinName, skin));
    EXPECT_TRUE(!dynMan->IsSafetyCarInUse() || dynMan->GetSafetyCar().replayPosed);
    const auto watch = [&](int32_t mode, int looks) {
        replayMan->SetPlaybackMode(mode);
        // 0.1825 s are 73 steps, an uneven interval that makes the looks fall at changing points
        // between two samples.
        for (int look = 0; look < looks; ++look) session.Run(0.1825), ExpectAsItWas();
    };
    const auto isAnnounced = [](std::string_view decision) {
        return std::ranges::any_of(messageCenter.messages.GetLines(), [&](const MessageLine& line) {
            return ContainsNoCase(line.key, decision);
        });
    };
    // Cleared first, so that a line found later must come from the playback and not from the live
    // race.
    ClearMessageCenter();
    watch(PlaybackMode::forwardScan, 47);
    EXPECT_TRUE(isAnnounced("assigned by live steward"));
    ClearMessageCenter();
    // Reverse scan runs at four times the speed, so 40 looks of 0.1825 s go back about 29 s, past
    // both 20 s and 16 s. Going back must undo the wing and the places, too.
    watch(PlaybackMode::reverseScan, 40);
    watch(PlaybackMode::slowMotion, 3);
    const Instance& shownCone = *collisionObjects.Find(ObjectKind::cone, 0)->loose->instance;
    // Far forward, far back and again: each jump crosses 16 s and 20 s, so state has to be both
    // applied and taken back. At 12 s the wing is on and no penalty stands; at 30 s it is the
    // reverse.
    for (const double time : {35.0, 2.0, 30.0, 12.0}) {
        JumpTo(time);
        ExpectAsItWas();
        EXPECT_EQ(session.Car(2).graphics->rearWing.IsDetached(), time > 20);
        EXPECT_EQ(retired.scoring->IsRunning(), time < 16);
        EXPECT_EQ(punished.scoring->penalties.Count(), time > 16);
        EXPECT_EQ(std::ranges::max(session.Car(2).graphics->impactSectors) > 0, time > 16);
        EXPECT_LT((shownCone.GetPosition() - (time > 16 ? coneAfter : coneBefore)).Length(), 0.15f) << time;
    }
    EXPECT_FALSE(isAnnounced("assigned by live steward")) << "what was decided long before is no news";
    replayMan->SetPlaybackMode(PlaybackMode::stop);
    // A camera that only follows while time moves would miss these; short and long jumps, mostly
    // backwards, have to aim it even when stopped.
    for (const double time : {30.0, 29.4, 29.2, 29.7, 12.0}) {
        JumpTo(time);
        EXPECT_FALSE(IsOutOfPicture()) << "paused at " << time;
    }
    GameEvent order;
    // Two bytes: the slot, then the laps as a signed number. An order given now is news even while
    // an old race is shown.
    order.Init(Delivery::reliable, EventCategory::misc, 0, MiscEvent::ChangeLaps, 2);
    order.Put(0, uint8_t(punished.index));
    order.Put(1, int8_t(-1));
    DispatchEvent(order);
    session.Run(0.04);
    EXPECT_TRUE(isAnnounced("-1 lap adjustment"));
    const size_t viewed = size_t(dynMan->GetViewedSlot()->index), at = 12 * 400, tenth = 40;  // slot, steps
    const Vec3 way = history[at + tenth].positions.at(viewed) - history[at].positions.at(viewed);
    // The way of 40 steps is that of a tenth of a second: 5 m become 50 m/s and thus 180 km/h.
    EXPECT_NEAR(GetSpeedKPH(), way.Length() * 10 * 3.6f, 8) << "the instruments are those of the shown car";
    const std::vector<SoundCue>& heard = session.Car(int(viewed)).frameState.cues;
    EXPECT_EQ(std::ranges::count(heard, SoundSlot::windNoise, &SoundCue::kind), 1);
    // No looks here, since the end of the history leaves no later steps to compare with. Playing
    // on from the end must stop but stay in the replay.
    watch(PlaybackMode::end, 0);
    watch(PlaybackMode::play, 0);
    session.Run(2);
    EXPECT_TRUE(replayMan->IsStopped() && replayMan->viewActive);

    session.Unload();
    ASSERT_TRUE(session.Load());
    EXPECT_EQ(replayMan->state, ReplayMan::recording);
    EXPECT_EQ(session.Slot().GetControlMode(), localPhysics) << "the player drives again";
}

TEST_F(Replay, AJumpFindsTheWeatherAsItWas) {
    const std::string track = "Forgeyard\\Locations\\Larkfield\\";
    // The shower's weather replaces the track's own before loading, so that the race has changes
    // worth comparing.
    session.Write(track + "Larkfield.wet", session.Read(track + "Shower.wet"));
    session.SetUpRace(0, 5);
    playerFile->Current().raceTimeScale.SetClamped(30);
    ASSERT_TRUE(session.Load());
    std::vector<WeatherSample> live;  // every ten seconds
    // The sample is taken before the 10 s run, so entry i belongs to 10 * i seconds and the last
    // one to 60 s, with 10 s of recording left after it.
    for (int i = 0; i < 7; ++i) live.push_back(weather->frameSample), session.Run(10);
    // On a dry track every jump would match, whatever it did.
    ASSERT_GT(live.back().GetDampness(), 0.05);

    Play("");
    for (const size_t i : {6, 1, 4, 5}) {
        JumpTo(10.0 * double(i));
        EXPECT_NEAR(weather->frameSample.GetRainDensity(), live[i].GetRainDensity(), 0.01) << i;
        EXPECT_NEAR(weather->frameSample.GetDampness(), live[i].GetDampness(), 0.01) << i;
        EXPECT_NEAR(weather->frameSample.airTemperature, live[i].airTemperature, 0.2) << i;
    }
}

TEST_F(Replay, AfterAJumpTheNoisesBeforeItAreNotHeard) {
    StartRace();
    session.Run(3);
    const double sounded = session.Time();
    eventQueues->stepB.AddEvent()->Init(Delivery::repeated, EventCategory::vfx, float(sounded),
                                        VfxEvent::PitHorn, 0);
    session.Run(3);
    Play("");
    // The live race has set this already, so it is put back to tell a new horn from the old one.
    steward->lastPitHorn = 0;
    JumpTo(sounded + 1);
    EXPECT_EQ(steward->lastPitHorn, 0);
    // With a horn at 3 s, the jump to 4 s skipped it; from 2.5 s the playback now runs over it and
    // has to sound it.
    JumpTo(sounded - 0.5);
    session.Run(1);
    EXPECT_EQ(steward->lastPitHorn, float(sounded));
}

TEST_F(Replay, AnInstantReplayLeavesTheLiveRaceAsItWas) {
    playerFile->instantReplayLength.SetClamped(10);
    StartRace();
    session.Run(14);
    session.Slot(1).scoring->GivePenalty("Test", stopGoPenalty, 5);
    // A repair for car 2 is recorded a second before its wing comes off. The replay passes it
    // again, and the live car must still lack its wing afterwards.
    eventQueues->stepB.AddEvent()->Init(Delivery::reliable, EventCategory::other, 14, OtherEvent::Fix, 0, 2);
    session.Run(1);
    session.Car(2).DetachPart(Vehicle::rearWingPart);
    session.Run(3);
    const int32_t view = cameraManager->GetViewType(),
                  penalties = session.Slot(1).scoring->CountStopGoPenalties();
    // Set on the live slot just before the replay, so that a replay that wrote its own older state
    // there would be noticed.
    session.Slot(1).wiperState = 2;  // rain has just come

    TapControl(CC_InstantReplay);
    session.Run(1);
    ASSERT_TRUE(replayMan->viewActive);
    const double pausedAt = session.Time();
    const Vec3 position = session.Car(1).position;
    const Moment live = history.back();
    EXPECT_TRUE(cameraManager->IsTracksideCurrent());
    EXPECT_EQ(letterboxFade.GetLevel(), 1);
    // The replay began 10 s back, and 0.25 s of it have been played by now.
    EXPECT_NEAR(replayMan->GetTargetTime(), pausedAt - 9.75, 0.05);
    TapControl(CC_Pause);  // a pause of the replay does not let the race go on behind it
    // Places are left out of the comparison here; positions and wings are still checked.
    for (int look = 0; look < 9; ++look) session.Run(1), ExpectAsItWas(false);
    HoldKey(ScanCode::left, true);
    EXPECT_FALSE(session.RunUntil([&] { return IsOutOfPicture(); }, 2)) << "the camera follows it backwards";
    HoldKey(ScanCode::left, false);
    // From 9.75 s back, nine seconds forwards and two backwards lead to 2.75 s back. This also
    // shows that the pause control did not halt the replay.
    EXPECT_NEAR(replayMan->GetTargetTime(), pausedAt - 2.75, 0.05);

    ASSERT_TRUE(session.RunUntil([] { return letterboxFade.GetLevel() < 0.1f; }, 5)) << "it ends by itself";
    // Compared exactly, not roughly: not a single step of the live race may have run behind the
    // replay.
    EXPECT_EQ(session.Time(), pausedAt);
    EXPECT_EQ(session.Car(1).position, position);
    EXPECT_EQ(Look().places, live.places);
    session.Run(0.5);
    EXPECT_FALSE(replayMan->viewActive || game->IsPaused());
    EXPECT_EQ(cameraManager->GetViewType(), view);
    EXPECT_EQ(session.Slot(1).GetControlMode(), aiKinematic);
    EXPECT_EQ(session.Slot(1).scoring->CountStopGoPenalties(), penalties);
    EXPECT_EQ(session.Slot(1).wiperState, 2);
    EXPECT_TRUE(session.Car(2).graphics->rearWing.IsDetached());

    for (const bool byWheelButton : {false, true}) {
        TapControl(CC_InstantReplay);
        session.Run(2);
        EXPECT_TRUE(replayMan->viewActive);
        byWheelButton ? TapControl(CC_AlternateEsc) : TapKey(ScanCode::escape);
        session.Run(4);
        EXPECT_FALSE(replayMan->viewActive || options->endProgram) << "Escape ends only the replay";
    }
    Play("");
    // This moment came after the instant replay had ended. The saved race must go straight on
    // there, with no gap and nothing of the replay in it.
    JumpTo(pausedAt + 1);
    ExpectAsItWas();
}

TEST_F(Replay, UnderAnInstantReplayTheLiveCarsAreStillSeenAsTheyAre) {
    StartRace();
    session.Run(14);
    options->monitorMode = true;  // a replay that is begun at the monitor does not stop the race
    replayMan->viewRequested = true;
    session.Step();
    options->monitorMode = false;
    session.Run(1);
    ASSERT_TRUE(replayMan->viewActive && !game->IsPaused());
    // Set on the live car while the replay is shown; the packed byte must reach its full value
    // from these and not from the replayed state.
    for (VehicleWheelState& wheel : session.Car(1).wheels) wheel.brakeGlowStart = 0, wheel.brakeGlowScale = 1;
    session.Run(0.5);
    EXPECT_EQ(session.Car(1).graphics->packedState[4], 0xFF) << "what others and the recording get";
}

TEST_F(Replay, TheBestLapIsSavedApart) {
    // No whole races are kept, so the only file found at the end is that of the lap.
    playerFile->recordReplays.SetClamped(0);
    session.SetUpRace(0, 5);
    ASSERT_TRUE(session.Load());
    session.HandPlayerToAI();
    const VehicleScoring& scoring = *session.Slot().scoring;
    ASSERT_TRUE(session.RunUntil([&] { return scoring.bestLap > 0; }, 200));
    // The file goes on for 1.5 s after the lap, so the race has to run on for at least that long.
    session.Run(3);
    const float lap = scoring.bestLap, start = scoring.bestLapStart;
    Play(replays + "Larkfield Ring HOT LAP.Vcr");
    EXPECT_NEAR(replayMan->GetTargetTime(), start - 3, 0.4);
    EXPECT_NEAR(replayMan->GetEndTime(), start + lap + 1.5, 0.4);
    // The file spans 3 s before to 1.5 s after the lap, so for a lap of 80 s its middle is 39.25 s
    // into the lap. The car is then near half the lap length, with a fifth allowed for uneven
    // speed.
    replayMan->SetPosition(0.5f);
    session.Run(0.1);
    EXPECT_NEAR(replayMan->GetCheckPointInfo(0).lapTime, lap, 0.001f);
    EXPECT_EQ(scoring.lapTiming, lapTimed);
    EXPECT_NEAR(scoring.lapStart, start, 0.001);
    EXPECT_NEAR(scoring.lapDistance, aiDatabase->lap_length / 2, aiDatabase->lap_length / 5);
    session.Unload();
    EXPECT_EQ(ListReplays(), std::vector<std::string>{"Larkfield Ring HOT LAP.Vcr"});
}

TEST_F(Replay, ABestLapOfBeforeTheRecordingIsNotSavedApart) {
    StartRace();
    session.Run(6);
    session.Slot().scoring->bestLap = 62;  // as a host tells it to a player who has come back
    session.Unload();
    EXPECT_EQ(ListReplays(), std::vector<std::string>{"Larkfield Ring 1.Vcr"});
}

TEST_F(Replay, EndsWhereTheRestOfTheSessionIsOnlyComputed) {
    StartRace();
    session.Run(6);
    session.beforeStep = {};
    // The seconds that are only computed have no pictures, so the replay may not reach beyond this
    // time.
    const double end = session.Time();
    SimulateRestOfSession(nullptr);
    session.Run(1);
    Play("");
    EXPECT_NEAR(replayMan->GetEndTime(), end, 0.1);
}

TEST_F(Replay, ANewOneTakesThePlaceOfTheTracksOldest) {
    playerFile->numberTrackReplays.SetClamped(2);
    // Only the first two count as numbered replays of this track. The new one gets 11, one above
    // the highest, and 9 goes because its number is lowest, although "10" would come before "9" as
    // text. The other two names stay untouched.
    for (const char* name :
         {"Larkfield Ring 9", "Larkfield Ring 10", "Larkfield Ring 1 GP 3", "Larkfield Ring"})
        session.Write(replays + name + ".Vcr", "older");
    StartRace();
    session.Run(6);
    TapControl(CC_RestartRace);  // a recording that ends in a restart is not saved
    session.Run(0.1);
    session.Restart();
    session.Run(4);
    session.Unload();  // a recording of only 4 s is not saved
    EXPECT_EQ(replayMan->lastSavedName, "");
    StartRace();
    session.Run(6);
    session.Unload();
    EXPECT_EQ(ListReplays(), (std::vector<std::string>{"Larkfield Ring 1 GP 3.Vcr", "Larkfield Ring 10.Vcr",
                                                       "Larkfield Ring 11.Vcr", "Larkfield Ring.Vcr"}));
}

TEST_F(Replay, NamesWhatIsMissingAndLoadsLatecomers) {
    playerFile->recordToMemory.SetClamped(true);
    StartRace();
    session.Run(6);
    const std::string driver = session.Slot(2).GetDriverName();
    const std::string vehicle(GetPathFileName(session.Slot(2).vehicleFile));
    session.Unload();
    const std::string saved = session.Read(replayMan->lastSavedName);
    // Two slots may use the same vehicle, so the search starts at the driver's name to hit the
    // entry of slot 2.
    const size_t vehicleAt = saved.find(vehicle, saved.find(driver));
    const auto playWith = [&](size_t at, std::string_view bytes) {
        // Each change starts from the saved bytes again and replaces as many as it puts in, so
        // everything behind keeps its place in the file.
        session.Write("changed.Vcr", std::string(saved).replace(at, bytes.size(), bytes));
        Play("changed.Vcr");
    };

    playWith(saved.find("Larkfield"), "Nowhere__");
    EXPECT_NE(replayMan->loadFault.find("Nowhere__"), std::string::npos) << replayMan->loadFault;
    EXPECT_FALSE(replayMan->viewActive);

    // A replay whose mod has none of its cars left is not played, and the player's own mod stays loaded.
    const std::string mod = playerFile->gameDescription.current;
    session.Write("Forgeyard\\KVN\\nothing.kvn", "Vehicle Filter = NOBODY\n");
    playWith(saved.find("example.kvn"), "nothing.kvn");
    // The message has no room for the names of all four cars.
    EXPECT_TRUE(replayMan->loadFault.ends_with(", ...")) << replayMan->loadFault;
    EXPECT_EQ(playerFile->gameDescription.current, mod);
    EXPECT_GT(dynMan->GetActiveCount(), 0);

    playWith(vehicleAt, "gone");
    EXPECT_EQ(dynMan->GetActiveCount(), cars - 1);
    EXPECT_NE(session.ReadTrace().find("missing vehicles: gone"), std::string::npos);

    // The vehicle and skin fields take 32 bytes each and 8 more follow, so the start time lies 72
    // bytes behind the vehicle's name. The length is given because the bytes contain zeros, which
    // would end a plain string.
    playWith(vehicleAt + 72, {"\0\0\x40\x40", 4});  // its driver comes at 3 s
    EXPECT_EQ(dynMan->GetActiveCount(), cars - 1);
    session.Run(4);
    ASSERT_EQ(dynMan->GetActiveCount(), cars);
    ExpectAsItWas();
}

TEST_F(Replay, WhoseDriverHasLeftStandsInItsGarageWithTheEngineOff) {
    StartRace();
    session.Run(12);
    session.Car(2).SetControlMode(remoteVehicle);  // a car of which nothing is heard any more
    session.Run(12);
    session.Unload();
    Play({});
    const FrameState& shown = session.Car(2).frameState;
    // One jump lands before the car falls silent at 12 s and one 10 s after it, so the engine is
    // seen both running and off.
    JumpTo(11);
    ASSERT_GT(shown.engineSpeed, 0);
    JumpTo(22);
    EXPECT_EQ(shown.gear, 0);
    EXPECT_EQ(shown.engineSpeed, 0);
    EXPECT_EQ(shown.throttle, 0);
    EXPECT_TRUE(session.Car(2).IsInGarage());
}

TEST_F(Replay, AFullDiskEndsTheRecordingButNotTheRace) {
    session.Write(replays + "Larkfield Ring 1.Vcr", "older");
    playerFile->numberTrackReplays.SetClamped(1);
    playerFile->replayBaseFidelity.SetClamped(4);
    StartRace();
    rlimit limit{};
    getrlimit(RLIMIT_FSIZE, &limit);
    // Only the soft limit is lowered. The hard one stays, since without it the old limit could not
    // be restored below.
    const rlimit small{100000, limit.rlim_max};
    // A write beyond the limit raises this signal, which would end the whole test program;
    // ignored, it lets the write fail with an error instead.
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    // EXPECT goes on after a failure, so the limit, which holds for every file this process
    // writes, is lifted in any case.
    EXPECT_TRUE(session.RunUntil([] { return replayMan->state == 0; }, 120));
    setrlimit(RLIMIT_FSIZE, &limit);
    const Vec3 position = session.Car(1).position;
    session.Run(2);
    EXPECT_NE(session.Car(1).position, position);
    session.Unload();
    EXPECT_NE(session.ReadTrace().find("The recording has ended"), std::string::npos);
    // With room for one replay, a saved recording would have pushed out the older file. The broken
    // one must not do so.
    EXPECT_EQ(ListReplays(), std::vector<std::string>{"Larkfield Ring 1.Vcr"});
}

}  // namespace
