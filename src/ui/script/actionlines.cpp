#include "ui/script/actionlines.h"

#include "ui/script/scriptkeys.h"
#include "ui/script/scriptlines.h"
#include "ui/script/scriptwriter.h"
#include "ui/widgets/widgettext.h"

std::string_view GetActionName(ActionKind kind) {
    return PickName({"Do nothing", "Do page", "Do layer", "Do Sound", "Drop Popups", "Exit Game",
                     "Simulate Click", "Do Last Page", "Run Code"},
                    int(kind));
}

bool ReadCustomAction(const ScriptLines& lines, ActionList& actions) {
    for (const ActionKey& action : actionKeys) {
        const std::string_view key = GetActionName(action.kind);
        if (std::string name; lines.Text(key, name) || (!action.named && lines.HasKey(key))) {
            actions.push_back({action.kind, name});
            return true;
        }
    }
    return false;
}

void WriteCustomActions(ScriptWriter& out, const ActionList& actions) {
    for (const OptionsAction& action : actions) WriteQuoted(out, GetActionName(action.kind), action.name);
}

void WriteQuoted(ScriptWriter& out, std::string_view key, std::string_view text) {
    text.empty() ? out.WriteLine(std::string(key) + "=\"\"") : out.WriteText(key, text);
}
