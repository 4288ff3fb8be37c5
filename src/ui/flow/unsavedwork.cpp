#include "ui/flow/unsavedwork.h"

#include "ai/editor/waypointeditor.h"
#include "camera/editor/cameraeditor.h"
#include "hud/editor/hudeditor.h"
#include "ui/options.h"

// Before the window closes, an editor with unsaved changes asks.
bool IsEditorAskingToSave() {
    if (options->monitorMode || options->endAtOnce) return false;
    const bool pathIsSaved = !waypointEditor->HasUnsavedWork() || waypointEditor->ConfirmSaveBeforeLeaving();
    return !(pathIsSaved && cameraEditor.AskToSave() && AskToSaveHud());
}
