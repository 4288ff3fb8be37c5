// Opening a script, and its headers.
#include "ui/script/scriptparser.h"

ScriptParser::ScriptParser(Reading& shared, std::string_view path, ScriptFile scriptFile, std::string content)
    : reading(shared),
      screens(shared.screens),
      folder(StripToFolder(path)),
      text(std::move(content)),
      file(scriptFile) {}

std::optional<ScriptParser> ScriptParser::OpenScript(Reading& reading, std::string_view path,
                                                     ScriptFile file) {
    if (path.empty()) return std::nullopt;
    reading.screens.MountFolder(StripToFolder(path));
    std::optional<std::string> content = ReadTextFile(path);
    if (!content) return std::nullopt;
    return ScriptParser(reading, path, file, std::move(*content));
}

bool ScriptParser::IsTooDeep() {
    constexpr int deepest = 32;
    if (depth < deepest) return false;
    Warn("blocks nested too deeply");
    lines.SkipBlock();
    return true;
}

void ScriptParser::ReadHeaders() {
    constexpr int headerLines = 33;
    lines = ScriptLines(text);
    for (int i = 0; i < headerLines && lines.ReadLine(); ++i) {
        ReadResolution();
        if (std::string name; lines.Text("SOURCE_MAS", name) && !screens.OpenUIArchive(name, folder, file))
            Warn(FormatText("Could Not Load MAS file %s (line %d)", name.c_str(), lines.GetLineNumber()));
    }
}
