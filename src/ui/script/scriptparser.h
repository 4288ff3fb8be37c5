// One script on its way into the screen manager, in three passes over its text.
#pragma once

#include <optional>
#include <string>

#include "ui/optionsscreens.h"
#include "ui/script/oscreader.h"
#include "ui/script/scriptlines.h"
#include "ui/script/scriptlog.h"

class ScriptParser {
  public:
    // What the scripts of one reading share.
    struct Reading {
        Options_Screens& screens;
        ScriptRecord& record;
        ScriptLog log;
        // Of either script: they are looked up when both are read.
        std::string loadingPage{};
        std::vector<std::string> disabledGizmos{};
    };

    // None when it cannot be read.
    static std::optional<ScriptParser> OpenScript(Reading& reading, std::string_view path, ScriptFile file);

    void ReadHeaders();        // the resolution and the archives
    void ReadDefinitions();    // fonts and attribute sets
    void ReadOptionsObject();  // layers, widgets and commands

  private:
    ScriptParser(Reading& shared, std::string_view path, ScriptFile scriptFile, std::string content);

    // Calls `readKey` for each line, up to and with the first that holds a "}".
    template <class ReadKey>
    void ReadBlock(ReadKey readKey) {
        ++depth;
        for (bool last = false; !last && lines.ReadLine();) {
            last = lines.Contains("}");
            readKey();
        }
        --depth;
    }
    bool IsTooDeep();  // then the block is skipped
    void Warn(std::string_view text) {
        reading.log.ReportError(text, ScriptLog::warning, lines.GetLineNumber());
    }
    void ReadName(Options_BaseLocation& location);

    // Places come in the script's own resolution.
    void ReadResolution();
    MenuPoint Scale(float x, float y) const;
    std::optional<MenuPoint> ReadPoint(std::string_view key) const;
    std::optional<MenuRect> ReadTwoPoints(std::string_view key) const;
    std::optional<MenuRect> ReadPlaceAndSize() const;
    std::optional<MenuRect> ReadRectangle() const;  // in either of its two forms

    void ReadFont(std::string_view name);
    void ReadAttributeSet(std::string_view name);
    void ReadSetSound(Options_GizmoBaseAttributes& set);
    void ReadSetFont(Options_GizmoBaseAttributes& set);
    void ReadFrame(Options_GizmoBaseAttributes& set, int parentState);

    void ReadCommand();
    void ReadBuilderSetting();
    void ReadLayer(const std::string& type);
    void ReadPage(Options_Layer& layer);
    GizmoPointer ReadGizmoObject(std::string_view type, Options_Layer* layer, Options_Page* page);
    struct GivenLayout {
        bool size = false, offsets = false;  // the attribute set's do not replace them
    };
    bool ReadGizmoLayout(Options_BaseGizmo& gizmo, GivenLayout& given);
    bool ReadGizmoTexts(Options_BaseGizmo& gizmo);
    void ReadActions(Options_BaseGizmo& gizmo, std::string_view listName);

    Reading& reading;
    Options_Screens& screens;
    std::string folder, text;
    ScriptFile file;
    ScriptLines lines;
    int depth = 0;
};
