// The editor inside the running menus, switched on and off with Ctrl+D. It changes the live tree; the script
// files change only when the editor writes them.
#pragma once

#include <memory>
#include <vector>

#include "ui/basegizmo.h"
#include "ui/mouseclicks.h"

class OptionsBuilder {
  public:
    explicit OptionsBuilder(Options_Screens& owner);
    ~OptionsBuilder();

    void OnKeys(KeyCodes keys);                                     // called in every frame
    void OnMouseEvent(MouseEvent event, Options_BaseGizmo& gizmo);  // called while the builder is active
    void DrawOverlay();
    // Writes the scripts: with `waitForAnswer` only after a yes, else at once, even when the question is
    // drawn. Without anybody to answer, the answer is no. False when the scripts are not written; a failure
    // to write them is shown.
    bool WriteScripts(bool waitForAnswer, bool drawQuestion);

    std::vector<std::string> DescribeState() const;  // the lines of the information box
    bool FlipColourSet() { return coloursA = !coloursA; }

  private:
    // --- keys: optionsbuilder.cpp ---
    void HandleKey(uint16_t key);
    bool HandleArrow(uint16_t key);
    void MoveInfoBox();
    void Note(const std::string& text);  // shows a note, but only in verbose mode

    // --- cutting and pasting: clipboard.cpp ---
    enum class Target { page, layer };
    void CutGizmo(bool keep);
    bool CopyGizmo(const Options_BaseGizmo* gizmo);
    void CopyAreaToClipboard();
    bool PasteGizmo(Target target, bool atPointer);
    void ClearClipboard();
    void Discard(GizmoPointer gizmo);  // deletes a widget that was taken out of the tree

    void MainMenu();

    // --- saving: savemenus.cpp ---
    void ConfirmExit();
    void WriteDictionaries();

    // --- preferences.cpp ---
    void Preferences();
    void EditMenuColours();
    void SelectSystemFont();

    // --- widgets: widgetmenu.cpp ---
    void EditGizmo(Options_BaseGizmo* gizmo);
    void NewGizmoOnPage(Options_Page* page);
    void NewGizmoOnLayer(Options_Layer* layer);
    void BringToLife(Options_BaseGizmo& gizmo);

    // --- pages and layers: pagemenus.cpp ---
    void EditPage();
    void EditLayer();
    void AddLayer();
    void AddPage();
    void MovePage(Options_Page* page);
    void DeletePage(Options_Page* page);
    std::unique_ptr<Options_Page> CutPageFromLayer(Options_Page& page);
    void DeleteLayer(Options_Layer& layer);
    void Unlink(const Options_BaseGizmo& gizmo);  // takes the widget out of the other widgets that hold it

    // --- the tree as a whole: generalmenu.cpp ---
    void GeneralOptions();
    void AddFont();
    void ShowTreeInfo();

    // --- attribute sets: attributemenus.cpp ---
    void AddAttributeSet();
    void EditAttributeSet(Options_GizmoBaseAttributes* set);
    void DeleteAttributeSet();
    void RemoveAttributeSet(const Options_GizmoBaseAttributes* set);

    // --- the information box: overlay.cpp ---
    struct FrameRate {
        int frames = 0;
        float seconds = 0, average = 0;
    };
    void DrawInfoBox(const std::vector<std::string>& lines) const;

    Options_Screens& screens;
    GizmoList clipboard;
    // What has been deleted lives on here, since widgets of the application may still point to it.
    GizmoList deletedGizmos;
    std::vector<std::unique_ptr<Options_Page>> deletedPages;
    std::vector<std::unique_ptr<Options_Layer>> deletedLayers;
    Options_Layer* activeLayer = nullptr;
    bool coloursA = true, showsMouse = false;
    MenuPoint infoBoxCorner{10, 40};
    FrameRate frameRate;
};

// The list of the layer or page that holds the widget; null for a widget that neither holds.
[[nodiscard]] GizmoList* FindHoldingList(const Options_BaseGizmo& gizmo);
// Moves the widget so that its upper left corner is at `corner`, or as near to that as its page or layer has
// room.
void PlaceInside(Options_BaseGizmo& gizmo, MenuPoint corner);
