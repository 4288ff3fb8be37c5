// The end of the program waits for an editor with unsaved work.
#pragma once

[[nodiscard]] bool IsEditorAskingToSave();
