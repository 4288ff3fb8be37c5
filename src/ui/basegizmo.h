// The base of every widget ("gizmo"): a rectangle of a page or a layer with the texts, the look and the
// actions that the script gives it. It draws the picture of its state; all else is a hook with a default.
//
// A widget is constructed bare. Then it gets `screens`, `layer`, `page` and the keys of its block, and
// `OnLoaded` and `Initialize` run, while the widgets after it in the script do not exist yet. From then on:
// `OnPageEnter`; in each frame input, `Update` and `Draw`; `Apply` when another page is shown.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "ui/attributes.h"
#include "ui/clickactions.h"
#include "ui/drawing/menufont.h"
#include "ui/location.h"

class Options_BaseGizmo;
class Options_Layer;
class Options_Page;
class Options_Screens;
class ScriptLines;
class ScriptWriter;

using GizmoPointer = std::unique_ptr<Options_BaseGizmo>;
using GizmoList = std::vector<GizmoPointer>;  // later ones lie over earlier ones
using KeyCodes = std::span<const uint16_t>;   // typed keys, coded as `TypedKey` describes

struct GizmoToolTip {
    static constexpr std::string_view defaultFont = "FTIM14BLKOUTLINED", defaultMap = "ToolTip_bg_01.tga";
    static constexpr float defaultScale = 1.2f;

    std::array<std::string, 3> lines;
    uint32_t backgroundColour = fullAlpha, fontColour = opaqueWhite;  // ARGB
    std::string backgroundMap{defaultMap}, font{defaultFont};
    int justification = 0;  // an `Anchor`
    float fontScaleX = defaultScale, fontScaleY = defaultScale;
};

// A text of the script that the widget itself does not keep: a caption or tooltip, which may be shown
// translated or replaced by the game, or custom data that the widget's type does not read. The builder writes
// it back as it was.
struct GivenText {
    std::string_view key;
    std::string text;
};

class Options_BaseGizmo : public Options_BaseLocation {
  public:
    // What input hooks return. After `handled` the sound of the event plays, and a button performs its
    // actions.
    static constexpr int handled = 0, refused = -1;

    Options_BaseGizmo();
    ~Options_BaseGizmo() override;
    Options_BaseGizmo(const Options_BaseGizmo&) = delete;
    Options_BaseGizmo& operator=(const Options_BaseGizmo&) = delete;

    // --- life ---
    virtual void OnLoaded() {}    // the widget's block of the script has been read
    virtual void Initialize() {}  // the widget was placed or moved, or `RequestInitialize` was called
    virtual void OnPageEnter();   // restarts the state's animation if that is to run on entering a page
    virtual void Update() {}
    virtual void Apply() {}
    virtual void ReleaseScene() {}  // called when the 3-D scene that all displays share is replaced
    virtual void Shutdown() {}      // called when the menus end, while all widgets still exist

    // --- drawing ---
    virtual void DrawFrame();  // the picture of the state, then `Draw`; nothing for a hidden widget
    virtual void Draw() {}
    virtual bool HidesPageBackground() const { return false; }
    virtual std::array<uint32_t, 4> GetColours() const;

    // --- mouse: what follows a press goes to the widget that got the press ---
    bool Contains(int x, int y) const override { return visible && Holds({x, y}); }
    virtual int OnFocus() { return handled; }  // the pointer has come onto the widget
    virtual void OnLostFocus() {}
    virtual int OnMousePress() { return handled; }
    virtual int OnMouseRelease() { return handled; }
    virtual void OnDoubleClick() {}  // after the second `OnMousePress`
    virtual int OnRightPress() { return refused; }
    virtual int OnRightRelease() { return refused; }
    virtual void BeginDrag() {}    // in the first frame with the left button held, in each with the right
    virtual void OnMouseMove() {}  // in every frame in which a button is held
    virtual void OnWheelUp() {}
    virtual void OnWheelDown() {}
    virtual bool CanAcceptDrop(std::string_view /*kind*/) { return false; }
    virtual bool AcceptDrop(std::string_view /*kind*/, std::string_view /*payload*/, int /*value*/) {
        return false;
    }
    // Some widget types call `OnPress`, `OnClick` and `OnDrag` from their mouse events, so that their
    // subclasses can override them.
    virtual int OnPress() { return handled; }
    virtual int OnClick() { return handled; }
    virtual void OnDrag() {}

    // --- keyboard ---
    virtual bool AcceptsKeyboardFocus() const { return false; }
    virtual void TakeKeyboardFocus() {}
    // Called in every frame in which the widget has the focus; true when it has used a key.
    virtual bool OnKeys(KeyCodes /*keys*/) { return false; }

    // --- the type's own lines of the widget's script block: false when the type has none ---
    virtual bool ReadCustomData(ScriptLines& /*lines*/) { return false; }
    virtual bool WriteCustomData(ScriptWriter& /*out*/) const { return false; }
    virtual bool EditCustomData() { return false; }  // shows the builder's menu for the custom data

    // --- state: the first two also apply to all children ---
    virtual void SetDisabled(bool on);
    virtual void SetVisible(bool on);
    virtual void SetState(int newState);
    bool IsDisabled() const { return disabled; }
    bool IsVisible() const { return visible; }
    int GetState() const { return state; }
    void RequestInitialize() { initializePending = true; }  // `Initialize` runs before the next drawing

    // --- places: the widget's own offset pairs, and past their end those of its attribute set ---
    std::optional<MenuPoint> GetOffsetPoint(int index) const;
    std::optional<MenuRect> GetOffsetRect(int first) const;  // from the point `first` to the next one
    int GetOffsetPairX(int index) const;                     // `noPoint` when there is no such pair
    int GetOffsetPairY(int index) const;
    int GetX1() const override { return GetOffsetPairX(0); }
    int GetY1() const override { return GetOffsetPairY(0); }
    int GetX2() const override { return GetOffsetPairX(1); }
    int GetY2() const override { return GetOffsetPairY(1); }
    void MoveBy(int dx, int dy);  // moves the children too; ends with `Initialize`
    void ApplyAttributeLayout(bool useSize, bool useOffsets);

    // --- from the attribute set: null or "" when that lacks the thing. Fonts count from 1. ---
    const OptionsFrame* GetStateFrame(int index) const;
    std::string_view GetFontName(int number) const;
    // A pen for the font of that number, which becomes the current font. If there is none, a pen for the font
    // that is current.
    MenuPen GetPen(int number = 1) const;
    std::string_view GetSoundName(int index) const;
    void PlaySound(int index) const;  // see `GizmoSound`

    // --- shorthands for functions of the screen manager ---
    MenuPoint GetPointer() const;
    bool IsUnderPointer() const;
    float GetFrameTime() const;  // s
    bool HasKeyFocus() const;
    bool GoToPage(std::string_view pageName);

    // --- actions ---
    void RunActions(const ActionList& actions);
    void RunClickActions() { RunActions(clickActions); }
    void RunReleaseActions() { RunActions(releaseActions); }

    // --- pictures ---
    void DrawSprite(OptionsSurface* surface, int x, int y, int width, int height) const;
    void DrawSprite(OptionsSurface* surface, int x, int y) const;    // at its own size
    void DrawSprite(const OptionsFrame* frame, int x, int y) const;  // at the frame's own size
    void RebuildSprites();                                           // makes one sprite for each state
    OptionsSprite& AddSpriteForSurface(OptionsSurface& surface);
    OptionsSprite& AddBlankSprite(int width, int height);
    void PlaceSprite(int index, const MenuRect& place);  // moves the sprite and draws it

    // --- children: the widget itself must draw them and pass input on to them ---
    Options_BaseGizmo& AddChild(GizmoPointer child, bool atFront = false);
    Options_BaseGizmo* GetChild(int index) const;
    int GetChildCount() const { return int(children.size()); }

    // --- texts: "" for an index past the end ---
    void AddString(std::string_view text) { strings.emplace_back(text); }
    std::string_view GetString(int index) const;
    void AddFriendGizmo(std::string_view gizmoName) { friendGizmoNames.emplace_back(gizmoName); }
    std::string_view GetFriendGizmoName(int index) const;

    // --- for the script reader and the builder ---
    // Attaches the children too.
    void Attach(Options_Screens* owner, Options_Layer* onLayer, Options_Page* onPage);
    void LoadedFromScript();
    void CopyFrom(const Options_BaseGizmo& source);

    Options_Screens* screens = nullptr;
    Options_Layer* layer = nullptr;
    Options_Page* page = nullptr;  // null for a widget of the layer itself
    std::string typeName;          // in upper case
    Options_GizmoBaseAttributes* attributes = nullptr;
    std::string caption1, caption2, caption3;
    int justification = Justify::centre;
    GizmoToolTip toolTip;
    std::vector<GivenText> givenTexts;
    std::vector<MenuPoint> offsetPairs;  // from the widget's top left corner
    // Focus and lost-focus actions are kept in scripts, but nothing performs them.
    ActionList clickActions, releaseActions, focusActions, lostFocusActions;
    std::vector<std::string> strings, friendGizmoNames;
    std::vector<OptionsSprite> sprites;
    GizmoList children;

  protected:
    bool AdvanceStateAnimation();  // true when the animation took a step

    bool disabled = false, visible = true;
    int state = 0;
    int frameIndex = 0;       // in the animation of the state
    float frameTimer = 0;     // s since the animation's last step
    int focusSoundDelay = 0;  // steps until the focus sound plays

  private:
    bool initializePending = false;
};

// Takes the widget out of the list. Null when the list does not have it.
GizmoPointer RemoveGizmo(GizmoList& list, const Options_BaseGizmo* gizmo);
