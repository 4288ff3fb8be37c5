// The widgets of a running session.
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "screens/boundwidgets.h"
#include "screens/session/afterrace.h"
#include "screens/session/drivebutton.h"
#include "screens/session/nextsession.h"
#include "screens/session/sessiontexts.h"
#include "screens/session/standingslist.h"
#include "screens/settings/settingspinbox.h"
#include "screens/widgetfactory.h"
#include "ui/page.h"

namespace {

// The title of the third column, which holds vehicles or sector times.
class Options_GridHeading : public Options_Text {
  public:
    // Follows what the page's grid shows at the moment, so the title changes along with the list.
    // If a page has several grids that count, the last one decides. On a page without one, the
    // text stays as it was.
    void Update() override {
        if (!page) return;
        for (const GizmoPointer& gizmo : page->gizmos) {
            // Widgets of other classes give a null pointer here, hence no type, and are passed
            // over. Grids of different types share one class, so only typeName can tell the two
            // left out below from the rest.
            const auto* grid = dynamic_cast<const Options_SelboxRaceGrid*>(gizmo.get());
            const std::optional<WidgetType> type = grid ? FindWidgetType(grid->typeName) : std::nullopt;
            if (type && type != APP_Unique_SelBox_RaceGrid_Monitor_IRC &&
                type != APP_Unique_SelBox_HostRaceGrid_IRC)
                SetText(grid->ShowsStandings() ? "TEAM" : "SECTORS");
        }
    }
};

// The words are translated here, so the three functions below only have to supply a condition.
std::string YesOrNo(bool yes) { return TranslateText(yes ? "YES" : "NO"); }
// Looks at the first practice alone; the switches of the later ones have no influence on this
// text.
std::string DescribePractice() { return YesOrNo(playerFile->runPractice1); }
// Qualifying and racing have no switch but a number of sessions, taken from the settings of the
// chosen mode: 0 gives "NO", 1 or more gives "YES".
std::string DescribeQualifying() { return YesOrNo(GetChosenModeSettings().numQualSessions > 0); }
std::string DescribeRace() { return YesOrNo(GetChosenModeSettings().numRaceSessions > 0); }

}  // namespace

// Makes the widgets of this group, either by range or by table. A row pairs a type with its maker,
// and for live texts also with the function that is asked for the text.
NewWidget CreateSessionWidget(WidgetType type) {
    static constexpr WidgetMaker table[] = {
        {APP_TextValue_CurrentSession, MakeGizmo<Options_LiveText, DescribeSession>},
        {APP_TextValue_CurrentSessionTime, MakeGizmo<Options_LiveText, DescribeSessionTime>},
        {APP_TextValue_FastestLap, MakeGizmo<Options_LiveText, DescribePlayersFastestLap>},
        {APP_TextValue_TotalTime, MakeGizmo<Options_LiveText, DescribePlayersTotalTime>},
        {APP_TextValue_RunPractice, MakeGizmo<Options_LiveText, DescribePractice>},
        {APP_TextValue_RunQualifying, MakeGizmo<Options_LiveText, DescribeQualifying>},
        {APP_TextValue_RunRace, MakeGizmo<Options_LiveText, DescribeRace>},
        {APP_TextValue_GridHeadingTeam, MakeGizmo<Options_GridHeading>},
        {APP_Button_ToRealtime, MakeGizmo<Options_ToRealtimeButton>},
        {APP_Button_FinishSession, MakeGizmo<Options_FinishSessionButton>},
        {APP_Button_NextSession, MakeGizmo<Options_NextSessionButton>},
        {APP_Button_PostRaceNavigation, MakeGizmo<Options_ButtonPostRaceNav>},
        {APP_Button_KV_PrintResults, MakeGizmo<Options_Button_PrintResults>}};
    // All types in this range of the enumeration become the same class of list, so they need no
    // rows in the table. The order of the enumerators matters: one inserted between these two
    // would be made into a grid as well.
    if (IsBetween(type, APP_Unique_SelBox_RaceGrid, APP_Unique_SelBox_PostRaceGrid))
        return std::make_unique<Options_SelboxRaceGrid>();
    return MakeFromTable(table, type);
}
