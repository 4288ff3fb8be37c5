// The widgets of what the next session is made of, and the buttons that begin it.
#include "content/catalogue/contentlists.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "screens/boundwidgets.h"
#include "screens/selection/starteventbutton.h"
#include "screens/selection/trackstats.h"
#include "screens/selection/vehiclechosenbutton.h"
#include "screens/widgetfactory.h"
#include "ui/capitals.h"

namespace {

// Gives an empty text while there is no current vehicle, so the entry is read only when it exists.
std::string DescribeVehicle() {
    const VehicleEntry* vehicle = GetCurrentVehicleEntry();
    return vehicle ? TranslateText(vehicle->description) : "";
}

// The capitals are made before the translation, so TranslateText gets the capitalised name and not
// the name as GetTrackName gives it.
std::string DescribeTrack() { return TranslateText(CapitalLetters(GetTrackName())); }

std::string DescribeMod() { return TranslateText(modManager.GetName(modManager.current)); }

}  // namespace

// Ties a widget type to the code that makes its widget. The three rows with Options_LiveText also
// name the function above that supplies the text, so that one class serves vehicle, track and mod.
// A further type of this group needs its own row.
NewWidget CreateSelectionWidget(WidgetType type) {
    static constexpr WidgetMaker table[] = {
        {APP_Button_CircuitSelect, MakeGizmo<Options_CircuitSelectButton>},
        {APP_Button_TeamDriver, MakeGizmo<Options_TeamDriverButton>},
        {APP_Button_TrackPageBack, MakeGizmo<Options_ClickButton>},  // the script's actions do its work
        {APP_TextValue_TrackStats, MakeGizmo<Options_TrackStatsText>},
        {APP_Unique_Display_TrackStats, MakeGizmo<Options_TextValuePlayerTrackStats>},
        {APP_TextValue_CarClass, MakeGizmo<Options_LiveText, DescribeVehicle>},
        {APP_TextValue_CurrentTrack, MakeGizmo<Options_LiveText, DescribeTrack>},
        {APP_TextValue_CurrentKVN, MakeGizmo<Options_LiveText, DescribeMod>}};
    return MakeFromTable(table, type);
}
