// A widget that notes what the toolkit calls on it, and performs its actions as a button does.
#pragma once

#include <string>
#include <utility>

#include "support/baremenus.h"
#include "ui/script/scriptlines.h"
#include "ui/script/scriptwriter.h"

// All probes of a test write into one string, so the order of calls between different widgets can
// be checked as well as that within one.
struct Probe : Options_BaseGizmo {
    explicit Probe(std::string& sharedLog) : log(sharedLog) {}

    // Adds "NAME.event", with a space before it unless the log is empty, as in "A.focus A.press".
    // It returns the toolkit's handled value, so an override can note and answer in one
    // expression.
    int Note(std::string_view event) {
        log.append(log.empty() ? "" : " ").append(GetName()).append(".").append(event);
        return handled;
    }
    void OnPageEnter() override {
        Options_BaseGizmo::OnPageEnter();
        Note("enter");
        GoToPage(pageOnEnter);
    }
    void Apply() override { Note("apply"), GoToPage(pageOnApply); }
    void Shutdown() override { Note("shutdown"); }
    void Draw() override { ++drawn, GetPen().DrawIn(caption1, *this, justification); }
    int OnFocus() override { return Note("focus"); }
    void OnLostFocus() override { Note("lost"); }
    // The click actions run before the note, even when they lead to another page.
    int OnMousePress() override { return RunClickActions(), Note("press"); }
    int OnMouseRelease() override {
        Note("release");
        // The release is noted wherever the pointer is, but the actions need it to be still on the
        // widget.
        if (IsUnderPointer()) RunReleaseActions();
        return handled;
    }
    void OnDoubleClick() override { Note("double"); }
    int OnRightPress() override { return Note("rightpress"); }
    int OnRightRelease() override { return Note("rightrelease"); }
    // The payload is the probe's own name with the value 7, so a drop of A on B is noted as
    // "B.got(A,7)".
    void BeginDrag() override { Note("drag"), screens->StartDrag("card", GetName(), 7, nullptr); }
    void OnWheelUp() override { Note("up"); }
    void OnWheelDown() override { Note("down"); }
    // A probe takes only the kind that its second caption names. Scripts must put that caption in
    // quotes, as a bare word is read in upper case.
    bool CanAcceptDrop(std::string_view kind) override { return kind == caption2; }
    bool AcceptDrop(std::string_view, std::string_view payload, int value) override {
        return Note(FormatText("got(%s,%d)", std::string(payload).c_str(), value)), true;
    }
    bool AcceptsKeyboardFocus() const override { return takesKeys; }
    bool OnKeys(KeyCodes keys) override {
        for (const uint16_t key : keys) Note(FormatText("key%d", key));
        return true;
    }
    bool ReadCustomData(ScriptLines& lines) override {
        while (lines.NextInBlock()) {
            lines.Text("Enter", pageOnEnter), lines.Text("Apply", pageOnApply);
            lines.Ints("Keys", takesKeys);
        }
        return true;
    }
    bool WriteCustomData(ScriptWriter& out) const override {
        out.BeginCustomData();
        out.WriteInt("Keys", takesKeys);
        out.EndBlock();
        return true;
    }
    using Options_BaseGizmo::frameIndex;

    std::string& log;
    std::string pageOnEnter, pageOnApply;
    int takesKeys = 0, drawn = 0;
};

// This is a base listed before BareMenus, so the log is built before the menus and outlives them.
// The probes keep a reference to it.
struct ProbeLog {
    std::string log;
};

// Menus that know two types of widgets: "Probe", and "Plain", which is just the base widget.
struct ProbeMenus : ProbeLog, BareMenus {
    ProbeMenus() {
        types["PROBE"] = [this] { return std::make_unique<Probe>(log); };
        types["PLAIN"] = [] { return std::make_unique<Options_BaseGizmo>(); };
    }
    // Empties the log too, so each check sees only what came after the last one.
    std::string TakeLog() { return std::exchange(log, {}); }
    // The name must belong to an existing probe. For another type of widget the cast throws
    // std::bad_cast.
    Probe& Get(std::string_view name) const { return dynamic_cast<Probe&>(*Screens().FindGizmo(name)); }
};
