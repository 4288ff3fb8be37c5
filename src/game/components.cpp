/*
 * Holds the program's components as members of one struct on the heap and publishes each through
 * its global pointer. The order of the members decides everything: a constructor finds the
 * pointers of the components above it set and those below it not yet. Destruction runs from the
 * last member to the first, so a component can still reach those above it while it ends.
 */
#include "game/components.h"

#include "ai/editor/waypointeditor.h"
#include "ai/path/aidatabase.h"
#include "camera/cameramanager.h"
#include "camera/replay/replayman.h"
#include "collision/objects/searchgrid.h"
#include "devtools/editormenu.h"
#include "game/automode.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/game.h"
#include "game/gamedictionary.h"
#include "game/osman.h"
#include "game/physicsthread.h"
#include "game/pluginmanager.h"
#include "game/settings/config.h"
#include "game/settings/mpfile.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "input/controller.h"
#include "input/forcefeedback.h"
#include "input/hwinput.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/pits/pitman.h"
#include "racecontrol/steward.h"
#include "sound/soundman.h"
#include "ui/options.h"
#include "world/render.h"
#include "world/specialfx.h"
#include "world/vidman.h"
#include "world/weather/weather.h"

namespace {

// A component and the pointer by which everybody reaches it.
template <class Component, Component*& pointer>
struct Owned {
    Component component;
    // Runs once `component` is complete. A constructor therefore cannot reach its own object
    // through the pointer.
    Owned() { pointer = &component; }
    // This body runs before `component` is destroyed, so the pointer is already null during the
    // component's own destructor.
    ~Owned() { pointer = nullptr; }
};

}  // namespace

// Moving a line changes which other components exist while this one is made and destroyed.
struct Components::All {
    Owned<Game, game> game_;
    Owned<OSMan, osMan> osMan_;
    Owned<Config, config> config_;
    Owned<GameDictionary, gameDictionary> gameDictionary_;
    Owned<EventQueues, eventQueues> eventQueues_;
    Owned<PlayerFile, playerFile> playerFile_;
    Owned<MPFile, mpFile> mpFile_;
    Owned<HWInput, hwInput> hwInput_;
    Owned<ForceFeedback, forceFeedback> forceFeedback_;
    Owned<Controller, controller> controller_;
    Owned<NetComm, netComm> netComm_;
    Owned<DedicatedServer, dedicatedServer> dedicatedServer_;
    Owned<VidMan, vidMan> vidMan_;
    Owned<SpecialFX, specialFX> specialFX_;
    Owned<DynMan, dynMan> dynMan_;
    Owned<SoundMan, soundMan> soundMan_;
    Owned<Render, render> render_;
    Owned<ReplayMan, replayMan> replayMan_;
    Owned<OnScreen, onScreen> onScreen_;
    Owned<Options, options> options_;
    Owned<Steward, steward> steward_;
    Owned<AIDatabase, aiDatabase> aiDatabase_;
    Owned<CameraManager, cameraManager> cameraManager_;
    Owned<SearchGrid, searchGrid> searchGrid_;
    Owned<Weather, weather> weather_;
    Owned<PitMan, pitMan> pitMan_;
    Owned<AutoMode, autoMode> autoMode_;
    Owned<WaypointEditor, waypointEditor> waypointEditor_;
    Owned<PuppetMaster, puppetMaster> puppetMaster_;
    Owned<PluginManager, pluginManager> pluginManager_;
    // Last, so that it ends first: it calls all the others.
    Owned<PhysicsThreadManager, physicsThread> physicsThread_;
};

// If a constructor throws, the language destroys the members already made, in reverse, and their
// pointers become null again.
Components::Components() : all(std::make_unique<All>()) {}
// Stands here because unique_ptr can delete `All` only where the type is complete.
Components::~Components() = default;
