// The widgets of a running session.
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "screens/session/racegrid.h"
#include "screens/session/sessionbuttons.h"
#include "screens/session/sessiontexts.h"
#include "screens/widgetfactory.h"
#include "ui/page.h"
#include "ui/widgets/text.h"

namespace {

class SessionText : public Options_Text {
  public:
    using Source = std::string (*)();
    explicit SessionText(Source text) : source(text) { translate = false; }

    void Update() override { SetText(source()); }

  private:
    Source source;
};

// The title of the third column, which holds vehicles or sector times.
class Options_GridHeading : public Options_Text {
  public:
    void Update() override {
        if (!page) return;
        for (const GizmoPointer& gizmo : page->gizmos) {
            const auto* grid = dynamic_cast<const Options_SelboxRaceGrid*>(gizmo.get());
            const std::optional<WidgetType> type = grid ? FindWidgetType(grid->typeName) : std::nullopt;
            if (type && type != APP_Unique_SelBox_RaceGrid_Monitor_IRC &&
                type != APP_Unique_SelBox_HostRaceGrid_IRC)
                SetText(grid->ShowsStandings() ? "TEAM" : "SECTORS");
        }
    }
};

std::string YesOrNo(bool yes) { return TranslateText(yes ? "YES" : "NO"); }
const GameModeSettings& GetChosenMode() { return playerFile->mode[playerFile->GetGameMode()]; }

constexpr struct {
    WidgetType type;
    SessionText::Source source;
} texts[] = {
    {APP_TextValue_CurrentSession, DescribeSession},
    {APP_TextValue_CurrentSessionTime, DescribeSessionTime},
    {APP_TextValue_FastestLap, DescribePlayersFastestLap},
    {APP_TextValue_TotalTime, DescribePlayersTotalTime},
    {APP_TextValue_RunPractice, [] { return YesOrNo(playerFile->runPractice1); }},
    {APP_TextValue_RunQualifying, [] { return YesOrNo(GetChosenMode().numQualSessions > 0); }},
    {APP_TextValue_RunRace, [] { return YesOrNo(GetChosenMode().numRaceSessions > 0); }},
};

}  // namespace

NewWidget CreateSessionWidget(WidgetType type) {
    for (const auto& text : texts)
        if (text.type == type) return std::make_unique<SessionText>(text.source);
    if (IsBetween(type, APP_Unique_SelBox_RaceGrid, APP_Unique_SelBox_PostRaceGrid))
        return std::make_unique<Options_SelboxRaceGrid>();
    switch (type) {
        case APP_TextValue_GridHeadingTeam:
            return std::make_unique<Options_GridHeading>();
        case APP_Button_ToRealtime:
            return std::make_unique<Options_ToRealtimeButton>();
        case APP_Button_FinishSession:
            return std::make_unique<Options_FinishSessionButton>();
        case APP_Button_NextSession:
            return std::make_unique<Options_NextSessionButton>();
        case APP_Button_PostRaceNavigation:
            return std::make_unique<Options_ButtonPostRaceNav>();
        case APP_Button_KV_PrintResults:
            return std::make_unique<Options_Button_PrintResults>();
        default:
            return nullptr;
    }
}
