// The screen manager of the menus. It holds the tree of layers, pages and widgets that the scripts describe,
// keeps the stack of shown layers and the history of pages, and runs both frame by frame. Main thread.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "ui/builder/buildersettings.h"
#include "ui/cornernotes.h"
#include "ui/drawing/resources.h"
#include "ui/layer.h"
#include "ui/menuresult.h"
#include "ui/mouseclicks.h"

class OptionsBuilder;
class Options_OSC_Reader;
class ToolTipDisplay;

// Where the menus begin, and what is their main page.
struct MenuStartPages {
    std::string start, multiplayerStart, mainMenu, multiplayerMainMenu;
};

// What the command line says about that.
struct MenuStartOptions {
    std::string mainMenu;  // "mainmenu="
    std::string page;      // "+page="
    bool multiplayer = false;
};
inline MenuStartOptions menuStartOptions;

class Options_Screens : public MenuResources {
  public:
    explicit Options_Screens(MenuHost& menuHost = GetGameMenuHost());
    virtual ~Options_Screens();
    static void ParseCommandLine(std::string_view text);  // "mainmenu=" and "+multiplayer"
    void Shutdown();                                      // before it is deleted

    // --- what the application adds ---
    virtual std::string GetScriptPath() = 0;  // builds it
    virtual std::string GetDictionaryPath() = 0;
    virtual GizmoPointer CreateGizmo(std::string_view /*typeName*/) { return nullptr; }  // before the generic
    virtual std::span<const std::string_view> GetTypeNames() const { return {}; }
    virtual Options_BaseGizmo* GetRegisteredGizmo(int /*typeIndex*/) const { return nullptr; }
    virtual int RunCode(std::string_view /*command*/, Options_BaseGizmo& /*gizmo*/) { return -1; }
    virtual void OnKeys(KeyCodes /*keys*/, bool /*consumedByFocus*/) {}
    virtual void OnPageEntered() {}  // after its widgets
    virtual void DrawOverlay() {}
    virtual void ForgetGizmo(const Options_BaseGizmo& gizmo);  // it is about to go; overrides call this one

    // --- a frame ---
    void ProcessInput();             // mouse and keys; while the result is `stay`, `RefreshTopLayer`
    bool Draw(bool present = true);  // false when there was nothing to draw
    void Present(bool present = true);
    void ClearScreen(uint32_t colour);
    void RefreshTopLayer();                           // enters a page that is due, and updates the widgets
    void EnterShownPage();                            // only the first of these, at once
    float GetFrameTime() const { return frameTime; }  // s
    float GetTotalTime() const { return float(totalTime); }

    // --- the tree ---
    Options_Layer& AddLayer(std::unique_ptr<Options_Layer> layer);
    Options_BaseGizmo& AddGizmoToPage(GizmoPointer gizmo, Options_Page& page);
    Options_BaseGizmo& AddGizmoToLayer(GizmoPointer gizmo, Options_Layer& layer);
    Options_BaseGizmo& AddScreenGizmo(GizmoPointer gizmo);
    void ForgetPage(const Options_Page& page);                        // it is about to go, with its widgets
    bool RemoveAttributeSet(const Options_GizmoBaseAttributes* set);  // its widgets have none then
    Options_Page* FindPage(std::string_view name) const;              // the last of that name
    Options_BaseGizmo* FindGizmo(std::string_view name) const;        // the first of that name
    // The screen's own, then of each layer its own and those of its pages. No children.
    std::vector<Options_BaseGizmo*> GetAllGizmos() const;
    std::vector<Options_BaseGizmo*> GetShownGizmos() const;  // of the top layer, then of its page
    template <class Gizmo>
    std::vector<Gizmo*> FindGizmos(bool onlyShown = false) const {
        std::vector<Gizmo*> found;
        for (Options_BaseGizmo* gizmo : onlyShown ? GetShownGizmos() : GetAllGizmos())
            if (auto* wanted = dynamic_cast<Gizmo*>(gizmo)) found.push_back(wanted);
        return found;
    }
    void MarkChanged() { changed = true; }
    void SetLoadingScreenPage(Options_Page* page);  // nothing for none
    void RegisterSceneDisplay(Options_BaseGizmo& gizmo);
    void ReleaseSceneDisplays();

    // --- pages and layers ---
    // Applies the shown page first. The new one is entered before it is next updated or drawn.
    bool ShowPage(Options_Page* page, bool remember = true);
    bool GoToPage(std::string_view name);
    bool GoBack();  // false when the way back is forgotten
    void PushLayer(Options_Layer& layer);
    Options_Layer* PopLayer();  // the last one stays
    void RemoveLayerFromStack(const Options_Layer& layer);
    bool DropPopups();
    void KeepOnlyDuePages();  // in the stack and in the history: those that are still to be entered
    const std::vector<Options_Layer*>& GetLayerStack() const { return stack; }  // from the bottom
    Options_Layer* GetTopLayer() const { return stack.empty() ? nullptr : stack.back(); }
    Options_Page* GetCurrentPage() const;
    std::string_view GetCurrentPageName() const;

    // --- mouse ---
    void ReadMouse();
    MenuPoint GetMousePosition() const { return pointer.position; }
    const MenuPointer& GetCursorState() const { return pointer; }
    void SetCursor(int shape);
    float GetDragTime() const { return pointer.dragTime; }
    Options_BaseGizmo* GizmoAtPointer() const;
    Options_BaseGizmo* GetHoveredGizmo() const { return hovered; }  // it stays while a button is held
    Options_BaseGizmo* GetToolTipGizmo() const;
    void RestartHoverTime();  // so that a new tooltip waits its delay
    void StartDrag(std::string_view kind, std::string_view payload, int value, OptionsSurface* icon);
    void ClearDrag() { drag = {}; }
    // Presses and releases it, as a click on its top left corner does. The answer of `OnMouseRelease`.
    int ActivateGizmo(Options_BaseGizmo& gizmo);
    int ActivateGizmoByName(std::string_view name);

    // --- keyboard: it is in text entry while a widget has the focus ---
    void SetKeyFocus(Options_BaseGizmo* gizmo);
    void ReleaseKeyFocus(bool force = false);  // forced: ends text entry even without a focus
    Options_BaseGizmo* GetKeyFocus() const { return keyFocus; }
    // False in the frame in which a key has led to the shown page: its widgets must not act on that key too.
    bool AreKeysForShownPage() const { return keyPage == GetCurrentPage(); }

    // --- notes for the user ---
    void AddStatusLine(std::string_view text) { statusLines.Add(text); }
    void ShowMessage(std::string_view text);  // over the menus, at once
    void ToggleBuilderFrameRate() { builderSettings.showFrameRate = !builderSettings.showFrameRate; }

    std::vector<std::unique_ptr<Options_Layer>> layers;  // in the order of the scripts
    GizmoList screenGizmos;                              // of no layer: updated, never drawn
    MenuStartPages startPages;
    Options_Page* loadingScreenPage = nullptr;
    StatusLines statusLines;
    bool changed = false;
    BuilderSettings builderSettings;
    const std::unique_ptr<Options_OSC_Reader> reader;
    const std::unique_ptr<OptionsBuilder> builder;

  private:
    struct Drag {
        std::string kind, payload;
        int value = 0;
        OptionsSurface* icon = nullptr;
    };
    struct FrameRate {
        bool shown = false;
        int value = 0, frames = 0;
        float seconds = 0;
    };

    void DropStrayClick();
    bool TrackHoveredGizmo();
    void DeliverMouseEvent(Options_BaseGizmo& gizmo, bool arrived);
    void Drop();
    void ProcessKeys();
    void ActivateTargets(KeyCodes keys);
    void CountFrame();
    void DrawLayers();
    void DrawFrameRate() const;
    void DrawDragIcon();
    void DrawMessage(std::string_view text);
    void OfferToSave();
    void DeleteTree();

    std::vector<Options_Layer*> stack;
    std::vector<Options_Page*> history;  // the latest last
    std::vector<Options_BaseGizmo*> sceneDisplays;
    std::vector<const Options_BaseGizmo*> activating;  // one inside the other
    MenuPointer pointer;
    Options_BaseGizmo *hovered = nullptr, *keyFocus = nullptr;
    const Options_Page* keyPage = nullptr;    // that showed when the frame's keys came
    const Options_Page* pressPage = nullptr;  // that showed after a mouse button went down
    const Options_Page* clickPage = nullptr;  // on which the last click was begun
    bool strayClick = false;                  // its second one, on another page
    Drag drag;
    std::unique_ptr<ToolTipDisplay> toolTip;
    float frameTime = 0;   // s
    double totalTime = 0;  // s; as a float it would stand still after a day
    FrameRate frameRate;
    bool showingMessage = false;
};

// The menus of the program; none before their first frame and after their end.
inline Options_Screens* optionsScreens = nullptr;
