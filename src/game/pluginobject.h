// What a plug-in library looks like to the game. The library exports, as plain C names,
//   const char* GetPluginName();       int GetPluginType();      // 3
//   int GetPluginVersion();            // of this interface
//   PluginObject* CreatePluginObject();
//   void DestroyPluginObject(PluginObject*);
// How to build and install one: docs/plugins.md. A plug-in that throws is named in the log and then left out.
#pragma once

#include <cstdint>

struct PluginTelemetry;  // vehicle/plugintelemetry.h
struct DrivingAidInfo;   // vehicle/drivingaidinfo.h

inline constexpr int32_t pluginType = 3;
inline constexpr int32_t pluginInterfaceVersion = 5;

struct PluginScreenInfo {
    void* window = nullptr;        // the host's main window
    void* device = nullptr;        // the render device
    void* renderTarget = nullptr;  // what is drawn into now
    int32_t width = 0, height = 0;
    int32_t viewLeft = 0, viewTop = 0, viewWidth = 0, viewHeight = 0;
};

struct PluginCommentaryRequest {
    char name[32] = {};
    double input1 = 0, input2 = 0, input3 = 0;
    bool force = false;
};

// The game fills in what is shown. A plug-in that answers true changes it to the vehicle and the view that it
// wants.
struct PluginCameraRequest {
    char cameraName[64] = {};   // for information; changes have no effect
    int32_t slot = -1;          // viewed vehicle
    int32_t startingView = -1;  // numbered like the profile's "Starting View"
};

enum class TelemetryWish : int32_t { none = 0, player = 1, all = 2 };

// A library compiled against an older version lacks the later operations. "Since version 4" beside an
// operation means that the game does not call it in older libraries.
class PluginObject {
  public:
    virtual ~PluginObject() = default;

    // --- the life of the game ---------------------------------------------------------------------
    virtual int32_t GetVersion() const { return pluginInterfaceVersion; }
    virtual void EnterDriving() {}  // on the main thread, as all calls up to `ReceiveStreamText`
    virtual void LeaveDriving() {}
    virtual void EndSession() {}
    virtual void UpdateFrame() {}
    virtual bool WantsCamera(PluginCameraRequest&) { return false; }
    // The results stream as it grows, zero-terminated.
    virtual void ReceiveStreamText(const char*) {}

    // --- driving ----------------------------------------------------------------------------------
    // On the simulation thread, 100 to 400 times a second. The race waits until a call returns, also for
    // those on the main thread. docs/plugins.md says when each operation is called.
    virtual TelemetryWish WantsTelemetry() const { return TelemetryWish::none; }
    virtual void ReceiveTelemetry(const PluginTelemetry&) {}
    virtual bool HasHardwareControl() const { return false; }
    // The control's name without "CC_"; true when the plug-in has replaced its value. It counts only while
    // the player drives a car whose .hdv names the library: [PLUGIN], Plugin="driver.so". Where the player
    // has the control on a key, or nowhere, a value acts as a key: from 0.5 on it is pressed.
    virtual bool OverrideControl(const char*, double&) { return false; }
    virtual bool OverrideForceFeedback(double&) { return false; }
    virtual bool RequestCommentary(PluginCommentaryRequest&) { return false; }
    // On the main thread; read it during the call only.
    virtual void ReceiveDrivingAids(const DrivingAidInfo&) {}  // since version 2

    // --- display ----------------------------------------------------------------------------------
    virtual void ReceiveWindow(void*) {}
    // The arguments are paths: the user-data folder, the profile's "CustomPluginOptions.ini", the last
    // results file.
    virtual void WriteCustomOptions(const char*, const char*, const char*) {}  // since version 4
    virtual void ScreenCreated(const PluginScreenInfo&) {}                     // since version 5
    virtual void ScreenReleased(const PluginScreenInfo&) {}                    // since version 5
    // Called before and after the HUD is drawn, on the main thread. The OpenGL context is current: draw, and
    // put its state back.
    virtual void BeforeOverlays(const PluginScreenInfo&) {}  // since version 5
    virtual void AfterOverlays(const PluginScreenInfo&) {}   // since version 5
};
