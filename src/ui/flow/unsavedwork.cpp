#include "ui/flow/unsavedwork.h"

#include "ai/editor/waypointeditor.h"
#include "camera/editor/cameraeditor.h"
#include "hud/editor/hudeditor.h"
#include "ui/options.h"

// When the program is to end, editors with unsaved changes ask whether to save them. True while an answer is
// missing.
bool IsEditorAskingToSave() {
    if (options->monitorMode || options->endAtOnce) return false;
    const bool pathIsSaved = !waypointEditor->HasUnsavedWork() || waypointEditor->ConfirmSaveBeforeLeaving();
    return !(pathIsSaved && cameraEditor.AskToSave() && AskToSaveHud());
}
