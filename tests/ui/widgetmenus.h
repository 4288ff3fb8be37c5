// Bare menus with short ways to write a widget's block and an attribute set.
#pragma once

#include <gmock/gmock.h>

#include "support/baremenus.h"
#include "support/tempfolder.h"
#include "ui/script/scriptwriter.h"

struct WidgetMenus : BareMenus {
    struct Picture {
        int width, height;
        uint32_t argb = 0xFF808080;
    };

    // Defines an attribute set with the font "Mono" and a picture for each frame, called NAME0.tga and so on.
    void DefineSet(const std::string& name, const std::vector<Picture>& frames,
                   const std::vector<MenuPoint>& pairs = {}, const std::string& keys = "FONT2=Mono") {
        definitions += "ATTRIBUTESET=" + name + " { FONT=Mono ; " + keys + '\n';
        for (const auto [x, y] : pairs) definitions += FormatText("OFFSET_PAIR=(%d,%d)\n", x, y);
        for (int i = 0; const auto [width, height, argb] : frames) {
            const std::string file = FormatText("%s%d.tga", name.c_str(), i++);
            AddPicture(file, width, height, argb);
            definitions +=
                FormatText("FRAME=X { POS-W-H=(0,0,%d,%d) ; SURFACE=%s ; }\n", width, height, file.c_str());
        }
        definitions += "}\n";
    }
    // The widget takes the attribute set of its own name.
    void Place(const std::string& type, const std::string& name, const MenuRect& at,
               const std::string& keys = "") {
        widgets +=
            FormatText("GIZMO=%s { NAME=%s ; POS-W-H=(%d,%d,%d,%d) ; ATTRIBUTESET=%s\n%s\n}\n", type.c_str(),
                       name.c_str(), at.left, at.top, at.Width(), at.Height(), name.c_str(), keys.c_str());
    }
    void Open() {
        ASSERT_TRUE(ReadPage(widgets, definitions));
        EXPECT_EQ(ReadErrors(), "");
    }
    // Opens a page with a widget of that class, which is called "IT".
    template <class Widget>
    Widget& OpenWith(const MenuRect& at, const std::string& keys = "") {
        types["OWN"] = [] { return std::make_unique<Widget>(); };
        Place("OWN", "IT", at, keys);
        Open();
        return Find<Widget>("IT");
    }
    void Hold(MenuPoint point, float seconds) {
        MoveTo(point);
        Press();
        Wait(seconds);
        Release();
    }

    std::string definitions, widgets;
};

// The custom data that the widget writes into a script, without blanks at the ends of lines.
inline std::string GetCustomData(const Options_BaseGizmo& gizmo) {
    ScriptWriter out;
    gizmo.WriteCustomData(out);
    std::string text = out.GetText();
    for (size_t at; (at = text.find(" \n")) != text.npos;) text.erase(at, 1);
    return text;
}
