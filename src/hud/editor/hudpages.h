// The HUD editor's pages on the shared tool bar, and the values of their buttons.
#pragma once

#include <variant>

#include "devtools/devtoolbox.h"
#include "hud/layout/hudlayout.h"

struct HudCommand {
    enum : int32_t {
        saveAndLeave = -3,
        discardAndLeave,
        save = 0,
        firstBoxTexture = 1,  // one for each rectangle of the texture, in the order of the parameters
        deleteText = 12,
        deleteLamp,
        deleteGauge,
        hub = 15,
        globalVariables,
        attachVariables,
        statBarSection = 18,
        tachSection,
        lastSection = 30,
        closeEditor,
        addLamp = 32,  // adds a lamp to the tachometer; the next number adds one to the stat bar
        addText = 34,
        addGauge = 36,
        lampTexture = 38,
        gaugeTexture,
        firstElement = 40,  // plus the element's place in `ListHudElements`
    };
};

// Points into the lists of the layout, and is valid until one of them changes.
using HudElementPointer = std::variant<std::monostate, HudImage*, HudText*, HudGauge*>;
[[nodiscard]] std::vector<HudElementPointer> ListHudElements();

class HudPages {
  public:
    DevToolBox toolBox;
    HudElementPointer selected;  // the element whose page is shown
    // What has changed since the editor last looked.
    struct Changes {
        bool boxes = false, messageBox = false, chatBox = false;
        void NoteParameter(int index);
    } changes;

    void ShowMainHudHub();
    void ShowSaveQuestion();
    void ShowAttachBar();
    void ShowGlobalHudVariables();
    void ShowHudSectionBar(int32_t section);
    void ShowLedEditBar(HudImage& lamp);
    void ShowTextEditBar(HudText& text);
    void ShowGaugeEditBar(HudGauge& gauge);

  private:
    struct Range {
        float minimum = 0, maximum = 1, step = 0.001f;
    };

    void BeginPage(std::string_view title, HudElementPointer element = {});
    void EndPage();
    void AddElementButtons(HudElements& elements, bool ofStatBar);
    void AddNumber(std::string_view name, platform::BarVariable variable, const Range& range);
    void AddParameter(int index, const Range& range);
    void AddPlace(std::string_view name, float& value, const Range& range);
    void AddChoice(std::string_view name, int32_t& value, std::string_view list, int count,
                   const std::function<std::string_view(int)>& getLabel);
    void SetPointCount(std::vector<FlatPoint>& points, size_t count);

    std::vector<FlatPoint> droppedPoints;  // from the shown gauge, the last one first
};
