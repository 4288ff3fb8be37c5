// The plug-in libraries and what the game tells and asks them.
#pragma once

#include <cstdint>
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
    bool enabled = true;
    int32_t version = 0;  // of the interface
    PluginObject* object = nullptr;

    platform::SharedLibrary library;
    void (*destroy)(PluginObject*) = nullptr;
};

class PluginManager : public GameComponent {
  public:
    ~PluginManager() override { UnloadAll(); }

    void LoadAll();  // every library of the plug-in folder
    void UnloadAll();

    // Held while plug-in objects are called; the input lock may be held outside it, never the reverse.
    std::recursive_mutex lock;
    std::vector<std::unique_ptr<PluginRecord>>& GetPlugins() { return plugins; }  // under the lock
    bool callAll = false;  // whatever their enabled flag
    bool ShouldCall(const PluginRecord& plugin) const { return plugin.enabled || callAll; }

    void UpdateFrame();  // main thread, every frame
    void NotifySessionEnd();
    void NotifyEnterDriving();
    void NotifyLeaveDriving();
    void WriteCustomOptions();
    // Appends to the results stream that plug-ins are offered; at most 100000 characters are kept.
    void CollectStreamText(std::string_view text);
    PluginScreenInfo FillScreenInfo() const;

  private:
    std::vector<std::unique_ptr<PluginRecord>> plugins;
    std::string streamText;
};

inline PluginManager* pluginManager = nullptr;
