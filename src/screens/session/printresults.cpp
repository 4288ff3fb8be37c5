// The button that prints the results, with a tool beside the program.
#include "foundation/directoryscan.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "platform/system.h"
#include "racecontrol/steward.h"
#include "screens/session/afterrace.h"
#include "ui/optionsscreens.h"

namespace {

// The folder is joined as it comes, so `GetWorkingFolder` has to end in a separator.
std::string GetReportPath(std::string_view file) {
    return platform::GetWorkingFolder() + "Support\\kVReport\\" + std::string(file);
}
constexpr std::string_view reportTool = "kVReport.exe", reportTemplate = "Templates\\kVReport.xls";

}  // namespace

// Looks for the tool before anything else, as both the automatic print below and `UpdateButton` go
// by `toolInstalled`; a tool added while the page is open is noticed on the next entry.
void Options_Button_PrintResults::OnPageEnter() {
    Options_ClickButton::OnPageEnter();
    toolInstalled = platform::FileExists(GetReportPath(reportTool));
    DirectoryScan scan;
    scan.Scan("autoprint*", platform::GetWorkingFolder() + "Support\\", {.archives = false});
    if (scan.Count() > 0 && toolInstalled && !steward->lastResultsFile.empty()) OnClick();
}

int Options_Button_PrintResults::OnClick() {
    constexpr float printingShownFor = 7.5f;  // s
    const std::string tool = GetReportPath(reportTool);
    if (!platform::StartProcess(
            tool, {playerFile->GetDriverName(), platform::DiskPath(GetReportPath(reportTemplate)),
                   platform::DiskPath(steward->lastResultsFile)})) {
        TRACE(1, "Cannot start %s", tool.c_str());
        screens->AddStatusLine(TranslateText("The report tool cannot be started"));
        return refused;
    }
    // Set only after a successful start; a failed one returns above and leaves the caption alone.
    printingTime = printingShownFor;
    return handled;
}

// Runs the time down by each frame's length and stops at zero: at 0.02 s a frame, 7.5 s last about
// 375 updates.
void Options_Button_PrintResults::UpdateButton() {
    printingTime = std::max(printingTime - GetFrameTime(), 0.f);
    caption1 = printingTime > 0 ? "Printing..." : "Print Results";
    SetDisabled(!toolInstalled || steward->lastResultsFile.empty());
}
