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
    bool enabled = false;  // stays in use when the player's key takes the others out
    int32_t version = 0;   // of the interface
    PluginObject* object = nullptr;

    platform::SharedLibrary library;
    std::function<void(PluginObject*)> destroy;
};

class PluginManager : public GameComponent {
  public:
    ~PluginManager() override { UnloadAll(); }

    void LoadAll();  // every library of the plug-in folder
    void UnloadAll();

    // Held while plug-in objects are called; the input lock may be held outside it, never the reverse.
    std::recursive_mutex lock;  // a plug-in may cause a call that comes back here
    std::vector<std::unique_ptr<PluginRecord>>& GetPlugins() { return plugins; }  // under the lock
    bool callAll = true;         // whatever their enabled flag; the player's key switches it
    bool hasUnapproved = false;  // a loaded one is not on the approved list
    bool allowUnapproved = false;
    bool ShouldCall(const PluginRecord& plugin) const { return plugin.enabled || callAll; }

    void UpdateFrame();  // main thread, every frame
    void NotifySessionEnd();
    // Each drive is told once, and its end once, however often and however it comes.
    void NotifyEnterDriving();
    void NotifyLeaveDriving();
    void WriteCustomOptions();
    // What joins the results stream reaches the plug-ins with the next frame, the last of it before they hear
    // of the session's end. At most 100000 characters wait.
    void CollectStreamText(std::string_view text);
    void DeliverStreamText();  // a dedicated server, which has no frames, calls it itself
    PluginScreenInfo FillScreenInfo() const;

  private:
    void Load(const std::string& path);
    template <class Function>
    void ForEach(int32_t version, Function function);

    std::vector<std::unique_ptr<PluginRecord>> plugins;
    bool driving = false;  // as they were told
    std::mutex streamLock;
    std::string streamText;
};

inline PluginManager* pluginManager = nullptr;
