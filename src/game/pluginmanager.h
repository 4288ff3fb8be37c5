// The plug-in libraries and what the game tells and asks them.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/engineerror.h"
#include "game/pluginobject.h"
#include "platform/system.h"

struct PluginRecord {
    std::string path, name;
    bool enabled = false;  // not affected by the player's key: see `ShouldCall`
    int32_t version = 0;   // the version of `PluginObject` that the library was built for
    PluginObject* object = nullptr;

    platform::SharedLibrary library;
    std::function<void(PluginObject*)> destroy;
};

class PluginManager : public GameComponent {
  public:
    ~PluginManager() override { UnloadAll(); }

    void LoadAll();  // every library of the plug-in folder
    void UnloadAll();

    // Held while plug-in objects are called. Who needs the input lock too takes that one first.
    std::recursive_mutex lock;  // recursive, since a plug-in may cause a call that comes back here
    std::vector<std::unique_ptr<PluginRecord>>& GetPlugins() { return plugins; }  // under the lock
    bool callAll = true;         // switched by the player's key: see `ShouldCall`
    bool hasUnapproved = false;  // a loaded plug-in is not on the approved list
    bool allowUnapproved = false;
    // Whether the plug-in is asked for telemetry, controls, force feedback and commentary.
    bool ShouldCall(const PluginRecord& plugin) const { return plugin.enabled || callAll; }

    void UpdateFrame();  // called on the main thread in every frame
    void NotifySessionEnd();
    // The plug-ins hear once that driving begins and once that it ends, however often `NotifyEnterDriving`
    // and `NotifyLeaveDriving` are called.
    void NotifyEnterDriving();
    void NotifyLeaveDriving();
    void WriteCustomOptions();
    // Takes text that was added to the results stream. The plug-ins get it in the next frame, and the rest
    // before they hear that the session has ended. At most 100000 characters wait.
    void CollectStreamText(std::string_view text);
    void DeliverStreamText();  // a dedicated server, which has no frames, calls it itself
    PluginScreenInfo FillScreenInfo() const;

  private:
    void Load(const std::string& path);
    template <class Function>
    void ForEach(int32_t version, Function function);

    std::vector<std::unique_ptr<PluginRecord>> plugins;
    bool driving = false;  // what the plug-ins were told most recently
    std::mutex streamLock;
    std::string streamText;
};

inline PluginManager* pluginManager = nullptr;
