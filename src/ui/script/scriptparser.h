// Reads one script into the screen manager, in three passes over its text.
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
        // Names that either script may give. They are looked up when both scripts have been read.
        std::string loadingPage{};
        std::vector<std::string> disabledGizmos{};
    };

    // None when the file cannot be read.
    static std::optional<ScriptParser> OpenScript(Reading& reading, std::string_view path, ScriptFile file);

    void ReadHeaders();        // the resolution and the archives
    void ReadDefinitions();    // fonts and attribute sets
    void ReadOptionsObject();  // layers, widgets and commands

  private:
    ScriptParser(Reading& shared, std::string_view path, ScriptFile scriptFile, std::string content);

    // Calls `readKey` for each line of the block, up to and including the first that holds a "}".
    template <class ReadKey>
    void ReadBlock(ReadKey readKey) {
        ++depth;
        for (bool last = false; !last && lines.ReadLine();) {
            last = lines.Contains("}");
            readKey();
        }
        --depth;
    }
    bool IsTooDeep();  // true when blocks are nested too deeply: the block has then been skipped
    void Warn(std::string_view text) {
        reading.log.ReportError(text, ScriptLog::warning, lines.GetLineNumber());
    }
    void ReadName(Options_BaseLocation& location);

    void ReadResolution();
    // `Scale` and the functions below it turn places from the script's own resolution into design units.
    MenuPoint Scale(float x, float y) const;
    std::optional<MenuPoint> ReadPoint(std::string_view key) const;
    std::optional<MenuRect> ReadTwoPoints(std::string_view key) const;
    std::optional<MenuRect> ReadPlaceAndSize() const;
    std::optional<MenuRect> ReadRectangle() const;  // reads either of the two ways to give a rectangle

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
        // True when the widget itself gives them: those of the attribute set then do not replace them.
        bool size = false, offsets = false;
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
