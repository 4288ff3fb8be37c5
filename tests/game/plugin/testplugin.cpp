// A plug-in library as its makers write it: it notes what it is told in "plugin.txt" of the working folder.
#include <fstream>

#include "game/pluginobject.h"

namespace {

class NotingPlugin : public PluginObject {
  public:
    void EnterDriving() override { Note("enter driving"); }
    void LeaveDriving() override { Note("leave driving"); }
    void EndSession() override { Note("end session"); }
    void ReceiveStreamText(const char* text) override { Note(text); }
    void WriteCustomOptions(const char*, const char* options, const char*) override { Note(options); }

  private:
    static void Note(const char* text) { std::ofstream("plugin.txt", std::ios::app) << text << "\n"; }
};

}  // namespace

extern "C" {
const char* GetPluginName() { return "Notes"; }
int GetPluginType() { return pluginType; }
int GetPluginVersion() { return pluginInterfaceVersion; }
PluginObject* CreatePluginObject() { return new NotingPlugin; }
void DestroyPluginObject(PluginObject* object) { delete object; }
}
