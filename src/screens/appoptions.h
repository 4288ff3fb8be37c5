// The game's screen manager: it gives the toolkit the game's widgets, commands and script.
#pragma once

#include <array>

#include "screens/widgettype.h"
#include "ui/optionsscreens.h"

class AppOptions : public Options_Screens {
  public:
    static std::string GetDefaultScriptPath();  // the menus that come with the program

    std::string GetScriptPath() override;
    std::string GetDictionaryPath() override;
    GizmoPointer CreateGizmo(std::string_view typeName) override;  // null for a second one of a unique type
    std::span<const std::string_view> GetTypeNames() const override { return GetWidgetTypeNames(); }
    Options_BaseGizmo* GetRegisteredGizmo(int typeIndex) const override;
    void ForgetGizmo(const Options_BaseGizmo& gizmo) override;
    int RunCode(std::string_view command, Options_BaseGizmo& gizmo) override;
    void OnKeys(KeyCodes keys, bool consumedByFocus) override;
    void DrawOverlay() override;
    void OnPageEntered() override;

    int SetStatusText(std::string_view text);  // returns how many characters it keeps
    const std::string& GetStatusText() const { return statusText; }

    bool showsVersion = true;
    bool versionAtBottom = false;  // the version line makes way for the pointer

  private:
    std::array<Options_BaseGizmo*, widgetTypeCount> uniqueWidgets{};  // by their type
    std::string statusText;
};

inline AppOptions* GetAppOptions() { return dynamic_cast<AppOptions*>(optionsScreens); }
