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

// The pages on which the menus begin, and their main pages.
struct MenuStartPages {
    std::string start, multiplayerStart, mainMenu, multiplayerMainMenu;
};

// What the command line says about the start pages.
struct MenuStartOptions {
    std::string mainMenu;  // the value of "mainmenu="
    std::string page;      // the value of "+page="
    bool multiplayer = false;
};
inline MenuStartOptions menuStartOptions;

class Options_Screens : public MenuResources {
  public:
    explicit Options_Screens(MenuHost& menuHost = GetGameMenuHost());
    virtual ~Options_Screens();
    static void ParseCommandLine(std::string_view text);  // reads "mainmenu=" and "+multiplayer"
    void Shutdown();                                      // must be called before the object is deleted

    // --- what the application adds ---
    virtual std::string GetScriptPath() = 0;  // the menu script to read
    virtual std::string GetDictionaryPath() = 0;
    // Makes a widget of one of the application's own types. When this gives null, the type is looked for
    // among the generic ones.
    virtual GizmoPointer CreateGizmo(std::string_view /*typeName*/) { return nullptr; }
    virtual std::span<const std::string_view> GetTypeNames() const { return {}; }
    virtual Options_BaseGizmo* GetRegisteredGizmo(int /*typeIndex*/) const { return nullptr; }
    virtual int RunCode(std::string_view /*command*/, Options_BaseGizmo& /*gizmo*/) { return -1; }
    virtual void OnKeys(KeyCodes /*keys*/, bool /*consumedByFocus*/) {}
    virtual void OnPageEntered() {}  // called after the page's widgets were entered
    virtual void DrawOverlay() {}
    // The widget is about to be destroyed; overrides call this one.
    virtual void ForgetGizmo(const Options_BaseGizmo& gizmo);

    // --- a frame ---
    void ProcessInput();             // handles mouse and keys, and updates the widgets
    bool Draw(bool present = true);  // false when there was nothing to draw
    void Present(bool present = true);
    void ClearScreen(uint32_t colour);
    void RefreshTopLayer();                           // enters a page that is due, and updates the widgets
    void EnterShownPage();                            // enters a page that is due, at once
    float GetFrameTime() const { return frameTime; }  // s
    float GetTotalTime() const { return float(totalTime); }

    // --- the tree ---
    Options_Layer& AddLayer(std::unique_ptr<Options_Layer> layer);
    Options_BaseGizmo& AddGizmoToPage(GizmoPointer gizmo, Options_Page& page);
    Options_BaseGizmo& AddGizmoToLayer(GizmoPointer gizmo, Options_Layer& layer);
    Options_BaseGizmo& AddScreenGizmo(GizmoPointer gizmo);
    void ForgetPage(const Options_Page& page);  // the page and its widgets are about to be destroyed
    // Widgets that use the set are left without one.
    bool RemoveAttributeSet(const Options_GizmoBaseAttributes* set);
    Options_Page* FindPage(std::string_view name) const;        // the last page of that name
    Options_BaseGizmo* FindGizmo(std::string_view name) const;  // the first widget of that name
    // The screen's own widgets, then for each layer its own and those of its pages. Children are left out.
    std::vector<Options_BaseGizmo*> GetAllGizmos() const;
    // The top layer's widgets, then those of its page.
    std::vector<Options_BaseGizmo*> GetShownGizmos() const;
    template <class Gizmo>
    std::vector<Gizmo*> FindGizmos(bool onlyShown = false) const {
        std::vector<Gizmo*> found;
        for (Options_BaseGizmo* gizmo : onlyShown ? GetShownGizmos() : GetAllGizmos())
            if (auto* wanted = dynamic_cast<Gizmo*>(gizmo)) found.push_back(wanted);
        return found;
    }
    void MarkChanged() { changed = true; }
    void SetLoadingScreenPage(Options_Page* page);  // a null pointer changes nothing
    void RegisterSceneDisplay(Options_BaseGizmo& gizmo);
    void ReleaseSceneDisplays();

    // --- pages and layers ---
    // Applies the page that was shown before. The new page is entered before it is next updated or drawn.
    bool ShowPage(Options_Page* page, bool remember = true);
    bool GoToPage(std::string_view name);
    bool GoBack();  // false when there is no page to go back to
    void PushLayer(Options_Layer& layer);
    Options_Layer* PopLayer();  // does nothing when only one layer is left
    void RemoveLayerFromStack(const Options_Layer& layer);
    bool DropPopups();
    void KeepOnlyDuePages();  // the stack and the history lose all pages that are not due
    const std::vector<Options_Layer*>& GetLayerStack() const { return stack; }  // from the bottom up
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
    Options_BaseGizmo* GetHoveredGizmo() const { return hovered; }  // stays the same while a button is held
    Options_BaseGizmo* GetToolTipGizmo() const;
    void RestartHoverTime();  // so that a new tooltip appears only after the usual delay
    void StartDrag(std::string_view kind, std::string_view payload, int value, OptionsSurface* icon);
    void ClearDrag() { drag = {}; }
    // Presses and releases the widget, as a click on its top left corner does. Gives the answer of
    // `OnMouseRelease`.
    int ActivateGizmo(Options_BaseGizmo& gizmo);
    int ActivateGizmoByName(std::string_view name);

    // --- keyboard: it is in text entry while a widget has the focus ---
    void SetKeyFocus(Options_BaseGizmo* gizmo);
    // With `force`, text entry ends even when no widget has the focus.
    void ReleaseKeyFocus(bool force = false);
    Options_BaseGizmo* GetKeyFocus() const { return keyFocus; }
    // False in the frame in which a key has led to the shown page: its widgets must not act on that key too.
    bool AreKeysForShownPage() const { return keyPage == GetCurrentPage(); }

    // --- notes for the user ---
    void AddStatusLine(std::string_view text) { statusLines.Add(text); }
    void ShowMessage(std::string_view text);  // shows it over the menus, at once
    void ToggleBuilderFrameRate() { builderSettings.showFrameRate = !builderSettings.showFrameRate; }

    std::vector<std::unique_ptr<Options_Layer>> layers;  // in the order of the scripts
    GizmoList screenGizmos;  // widgets of no layer: they are updated but never drawn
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
    std::vector<Options_Page*> history;  // the latest page is at the end
    std::vector<Options_BaseGizmo*> sceneDisplays;
    // Widgets whose click is being handled, each clicked by the one before.
    std::vector<const Options_BaseGizmo*> activating;
    MenuPointer pointer;
    Options_BaseGizmo *hovered = nullptr, *keyFocus = nullptr;
    const Options_Page* keyPage = nullptr;    // the page that showed when the frame's keys came
    const Options_Page* pressPage = nullptr;  // the page that showed after a mouse button went down
    const Options_Page* clickPage = nullptr;  // the page on which the last click began
    bool strayClick = false;  // the second half of a double click fell on another page, and is ignored
    Drag drag;
    std::unique_ptr<ToolTipDisplay> toolTip;
    float frameTime = 0;   // s
    double totalTime = 0;  // s; as a float it would stand still after a day
    FrameRate frameRate;
    bool showingMessage = false;
};

// The menus of the program. Null before their first frame and after their end.
inline Options_Screens* optionsScreens = nullptr;
