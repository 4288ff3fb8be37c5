// Stands between the game and a plug-in's object. A plug-in that throws is named in the log and not called
// again, and the game goes on.
#pragma once

#include <exception>
#include <string>
#include <type_traits>

#include "game/pluginobject.h"

// Has the same interface as the object it wraps, so callers need not know which of the two they
// hold. A method added to `PluginObject` needs its forwarding override here as well.
class GuardedPlugin final : public PluginObject {
    // Calls through a pointer to a virtual method, which still reaches the plug-in's own override.
    // It is const so that the const methods can use it too; `plugin` is a reference and can be
    // changed all the same.
    template <class Operation, class... Arguments>
    auto Call(Operation operation, Arguments&&... arguments) const {
        using Result = std::invoke_result_t<Operation, PluginObject&, Arguments...>;
        if (!failed) try {
                return (plugin.*operation)(std::forward<Arguments>(arguments)...);
            } catch (const std::exception& error) {
                // The text belongs to the exception and is used before the handler ends.
                TakeOut(error.what());
            } catch (...) {
                // Catches what does not derive from `std::exception`, such as a thrown number.
                TakeOut("an error without a text");
            }
        // Reached after a failure, in this call or an earlier one. The answer is then the empty
        // value of the type: false for a bool, 0 for the version, and nothing for void.
        return Result();
    }

  public:
    // Only a reference is kept: the plug-in's object has to outlive its guard.
    GuardedPlugin(PluginObject& plugin, std::string path) : plugin(plugin), path(std::move(path)) {}

    int32_t GetVersion() const override { return Call(&PluginObject::GetVersion); }
    void EnterDriving() override { Call(&PluginObject::EnterDriving); }
    void LeaveDriving() override { Call(&PluginObject::LeaveDriving); }
    void EndSession() override { Call(&PluginObject::EndSession); }
    void UpdateFrame() override { Call(&PluginObject::UpdateFrame); }
    // The request is passed on by reference. A plug-in that throws half-way may have changed it
    // already, so on false its contents mean nothing. The same holds for the other methods that
    // fill in an argument.
    bool WantsCamera(PluginCameraRequest& request) override {
        return Call(&PluginObject::WantsCamera, request);
    }
    void ReceiveStreamText(const char* text) override { Call(&PluginObject::ReceiveStreamText, text); }
    TelemetryWish WantsTelemetry() const override { return Call(&PluginObject::WantsTelemetry); }
    void ReceiveTelemetry(const PluginTelemetry& record) override {
        Call(&PluginObject::ReceiveTelemetry, record);
    }
    bool HasHardwareControl() const override { return Call(&PluginObject::HasHardwareControl); }
    bool OverrideControl(const char* name, double& value) override {
        return Call(&PluginObject::OverrideControl, name, value);
    }
    bool OverrideForceFeedback(double& value) override {
        return Call(&PluginObject::OverrideForceFeedback, value);
    }
    bool RequestCommentary(PluginCommentaryRequest& request) override {
        return Call(&PluginObject::RequestCommentary, request);
    }
    void ReceiveDrivingAids(const DrivingAidInfo& info) override {
        Call(&PluginObject::ReceiveDrivingAids, info);
    }
    void ReceiveWindow(void* window) override { Call(&PluginObject::ReceiveWindow, window); }
    void WriteCustomOptions(const char* userData, const char* options, const char* results) override {
        Call(&PluginObject::WriteCustomOptions, userData, options, results);
    }
    void ScreenCreated(const PluginScreenInfo& info) override { Call(&PluginObject::ScreenCreated, info); }
    void ScreenReleased(const PluginScreenInfo& info) override { Call(&PluginObject::ScreenReleased, info); }
    void BeforeOverlays(const PluginScreenInfo& info) override { Call(&PluginObject::BeforeOverlays, info); }
    void AfterOverlays(const PluginScreenInfo& info) override { Call(&PluginObject::AfterOverlays, info); }

  private:
    // Const because `Call` is, which is why `failed` is mutable.
    void TakeOut(const char* reason) const;

    PluginObject& plugin;
    std::string path;
    mutable bool failed = false;  // guarded by the plug-in manager's lock, as every call to a plug-in is
};
