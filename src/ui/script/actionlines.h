// Actions as lines of a widget's custom data, such as `Do page="MAIN"`.
#pragma once

#include <string_view>

#include "ui/clickactions.h"

class ScriptLines;
class ScriptWriter;

[[nodiscard]] std::string_view GetActionName(ActionKind kind);
bool ReadCustomAction(const ScriptLines& lines, ActionList& actions);  // false when the line holds no action
void WriteCustomActions(ScriptWriter& out, const ActionList& actions);
// Unlike `ScriptWriter::WriteText`, this also writes an empty text.
void WriteQuoted(ScriptWriter& out, std::string_view key, std::string_view text);
