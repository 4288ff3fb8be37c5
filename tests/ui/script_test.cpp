// Menu scripts: reading them, their errors, and writing them back.
#include <gmock/gmock.h>

#include "foundation/text.h"
#include "screens/widgettype.h"
#include "support/paths.h"
#include "support/tempfolder.h"
#include "ui/probe.h"
#include "ui/script/oscreader.h"
#include "ui/script/scriptkeys.h"

using namespace testing;

namespace {

// A script with every key that there is.
constexpr std::string_view wholeScript = R"(// a comment
Screen_Rez_X=320 ; Screen_Rez_Y=180
OptionsFont="Red" { File="Mono" ; ColorARGB=(255, 200, 10, 20) ; Scale=(0.5, 2) ; }
AttributeSet="Zebra" { Size=(50,20) ; Font="Red" ; Font3=Mono.bmp ; Sound_Click="c.wav" ; Sound_Aux="x.wav"
  Sound_Aux="y.wav" ; Offset_Pair=(9,9) ; SecondaryOffset=(1,2,3,4) ; Offset_Pair=(5,6)
  Frame=X { Location=(2,12,1,31) ; Surface="back.tga" ; Pos-w-h=(0,0,1,1) ; AnimDelta=0.25 ; AnimRule=1
    SubAnimFrame=1 { Surface="back.tga" ; Pos-w-h=(0,0,7,8) ; }
  }
  Frame=X { Pos-w-h=(0,0,9,9) ; Surface="back.tga" ; }
}
AttributeSet="ant" { Size=(-5,3) ; }
Gizmo=plain { Name=Global ; }
Layer="Normal" { Name="Top" ; Sound_Focus="f.wav"
  Gizmo=Plain { Name=Bar ; Position=(1,2) ; AttributeSet=zebra ; CUSTOMDATA { Of { Another=1 ; } ; } ; }
  Page=X { Name="Main menu-2" ; Surface="back.tga" ; EnterTarget=Bar ; ESCTarget="Go"
    Gizmo=Probe { Name="Go" ; Pos-w-h=(10,20,30,40) ; AttributeSet=Zebra ; Offset=(7,8) ; Justification="r"
      Caption1="Mixed, case" ; Caption2=upper ; Caption3="about CUSTOMDATA" ; Caption1=""
      ToolTip="Tip" ; ToolTip3="Third" ; ToolTipBGMap=None ; ToolTipFontScale=(1.25,1.2) ; ToolTipFont="Red"
      ToolTipBGColorARGB=(1,2,3,4) ; ToolTipFontColorARGB=(5,6,7,8) ; ToolTipTextJustification=2
      FriendGizmo="Bar" ; CUSTOMDATA { Enter="}" ; Keys=3 ; Of { Another=1 ; } ; }
      Actions=Release { Run_Code="Do it" ; Do_Page="Alias" ; Drop_Popups ; Do_Sound="s" ; }
      Actions=Never { Exit_Game=X ; }
      Actions=LostFocus { SimulateClick="Bar" ; Do_Last_Page=X ; Exit_Game=X ; Do_Layer=Top ; }
      Child=Plain { Name=Kid ; Position=(3,4) ; Width_Height=(5,6) ; Justification=l ; }
    }
  }
  Page=X { Name=Alias ; Page_Pointer="Main menu-2" ; }
  Page=X { Name=Other ; Gizmo=Plain { Name=Covered ; } ; Page_Pointer="Main menu-2" ; }
}
DoPage="Main menu-2" ; DoPage=Alias ; MainMenu=Alias ; LoadingScreenPage=Alias ; SystemFont=Red
Disable_Gizmo=Go ; Builder_Max_Menuitems=99 ; Builder_Verbose=0 ; Builder_Color_B_Inside=255
)";

struct MenuScript : Test, ProbeMenus {
    // Finds widgets of every type, where Get would throw for those that aren't probes. The name
    // must exist.
    Options_BaseGizmo& Any(std::string_view name) const { return *Screens().FindGizmo(name); }
    bool Write() const { return Screens().reader->WriteOSC(); }
    void ExpectWholeScript() const;
};

// Runs on the script above and again on what the writer made of it, so every value here must
// survive a writing.
void MenuScript::ExpectWholeScript() const {
    using enum ActionKind;
    EXPECT_EQ(ReadErrors(), "");
    EXPECT_EQ(Page(), "MAIN MENU-2");
    EXPECT_EQ(Screens().GetCurrentPage()->escapeTarget, "Go");
    // The loading screen is the pointer page Alias, which leads to the page shown. DoPage stands
    // twice in the script, and its last value is Alias too.
    EXPECT_EQ(Screens().loadingScreenPage->ResolvePointer(), Screens().GetCurrentPage());
    EXPECT_EQ(Screens().startPages.mainMenu, "ALIAS");
    // The four numbers of ColorARGB become one byte each: 255, 200, 10, 20 are FF, C8, 0A, 14.
    EXPECT_EQ(Screens().GetPen().colour, 0xFFC80A14);
    // In Mono the text measures 32 by 14, and the font's scale of (0.5, 2) makes that 16 by 28.
    EXPECT_EQ(Screens().MeasureTextWithFont("", "four"), (MenuSize{16, 28}));
    const BuilderSettings& builder = Screens().builderSettings;
    // The script asks for 99 menu items, but 35 is the most allowed.
    EXPECT_EQ(std::tuple(builder.maxMenuItems, builder.verbose, builder.coloursB.inside),
              std::tuple(35, false, 255u));

    const Probe& go = Get("go");
    EXPECT_EQ(go.GetRect(), MenuRect::At(10, 20, 30, 40));
    // Bar has a position but no size of its own, so the 50 by 20 come from its attribute set.
    // Global has neither and gets 100 by 100.
    EXPECT_EQ(Any("Bar").GetRect(), MenuRect::At(1, 2, 50, 20));
    EXPECT_EQ(Any("Global").GetRect(), MenuRect::At(0, 0, 100, 100));
    // This page names its target only after the widget, so the widget stays on OTHER instead of
    // moving to the target.
    EXPECT_EQ(Any("Covered").page->GetName(), "OTHER");
    // SecondaryOffset replaces the pairs before it, so the set holds (1,2), (3,4) and (5,6). Go's
    // own (7,8) covers the first: 10 + 7 and 20 + 8 give the upper left corner, and 10 + 3 and 20
    // + 4 the lower right.
    EXPECT_EQ(go.GetOffsetRect(0), (MenuRect{17, 28, 13, 24})) << "its own pair, then the set's";
    // There are pairs 0 to 2, and an index past them gives -1.
    EXPECT_EQ(go.GetOffsetPairX(3), -1);
    // The empty Caption1 later in the script doesn't clear the first one. A bare word is read in
    // upper case, a quoted one as it stands, and CUSTOMDATA inside quotes opens no block.
    EXPECT_EQ(std::tuple(go.caption1, go.caption2, go.caption3, go.justification, go.takesKeys),
              std::tuple("Mixed, case", "UPPER", "about CUSTOMDATA", Justify::right, 3));
    const GizmoToolTip& tip = go.toolTip;
    // ToolTip2 isn't given, but its place stays empty so that the third line keeps its number.
    EXPECT_THAT(tip.lines, ElementsAre("Tip", "", "Third"));
    EXPECT_EQ(std::tuple(tip.backgroundMap, tip.backgroundColour, tip.fontColour, tip.fontScaleX,
                         tip.justification),
              std::tuple("", 0x01020304u, 0x05060708u, 1.25f, 2));
    EXPECT_EQ(go.releaseActions,
              (ActionList{{runCode, "Do it"}, {doPage, "Alias"}, {dropPopups}, {doSound, "s"}}));
    EXPECT_EQ(go.lostFocusActions,
              (ActionList{{simulateClick, "Bar"}, {doLastPage}, {exitGame}, {doLayer, "TOP"}}));
    EXPECT_EQ(go.GetFriendGizmoName(0), "Bar");
    ASSERT_EQ(go.GetChildCount(), 1);
    const Options_BaseGizmo& kid = *go.GetChild(0);
    // The child's position isn't moved by its parent's. Disable_Gizmo names only Go, and the child
    // is disabled with it. Its bare l leaves the text centred, while Go's quoted "r" was
    // understood.
    EXPECT_EQ(std::tuple(kid.GetRect(), kid.page, kid.IsDisabled(), kid.justification),
              std::tuple(MenuRect::At(3, 4, 5, 6), go.page, true, Justify::centre));

    const Options_GizmoBaseAttributes& set = *go.attributes;
    // Font3 fills the third place, and the name loses its ending.
    EXPECT_THAT(set.fonts, ElementsAre("Red", "", "MONO", ""));
    // Each named sound has a fixed place, while Sound_Aux may be repeated, and its sounds are
    // added at the end.
    EXPECT_THAT(set.sounds, ElementsAre("c.wav", "", "", "", "", "x.wav", "y.wav"));
    ASSERT_EQ(set.frames.size(), 2u);
    // Location gives top, bottom, left and right, so (2,12,1,31) becomes the rectangle {1, 2, 31,
    // 12}.
    const OptionsFrame& frame = set.frames[0];
    EXPECT_EQ(std::tuple(MenuRect(frame), frame.animationStep, frame.animationRule),
              std::tuple(MenuRect{1, 2, 31, 12}, 0.25f, 1));
    EXPECT_EQ(frame.GetAnimationFrame(1)->Height(), 8);
    EXPECT_EQ(frame.GetAnimationFrame(2), nullptr);
    // A negative size is taken as 0.
    EXPECT_EQ(Screens().FindAttributeSet("ANT")->GetSize(), (MenuSize{0, 3}));
}

}  // namespace

TEST_F(MenuScript, IsReadWrittenAndReadAgainWithoutADifference) {
    ASSERT_TRUE(Read(wholeScript));
    ExpectWholeScript();
    EXPECT_THAT(
        Folder().Read("osc.information"),
        HasSubstr("****TOP\n        BAR\n        MAIN MENU-2\n            GO\n                KID\n"));

    const std::string original = Folder().Read("ui.osc");
    // Writing a file there makes the Log folder exist, and the header with the page names is
    // written into it.
    Folder().Write("Log\\other", "");
    ASSERT_TRUE(Write());
    const std::string written = Folder().Read("ui.osc");
    EXPECT_EQ(Folder().Read("ui.osc.bak"), original);
    EXPECT_THAT(written,
                HasSubstr("  \n  Gizmo=\"PLAIN\"\n  {\n    Position=(1,2)\n    AttributeSet=\"Zebra\"\n"));
    // Bar's widget type doesn't know this block. It is kept as text and written back without
    // indentation, so nothing is lost.
    EXPECT_THAT(written, HasSubstr("    CUSTOMDATA\n{\nOf\n{\nAnother=1\n}\n}\n  }\n"));
    // The sets are sorted without regard to case. By their bytes, "Zebra" would come before "ant".
    EXPECT_LT(written.find("\"ant\""), written.find("\"Zebra\""));
    // Page names become C names: in "MAIN MENU-2" the space turns into an underscore and the minus
    // sign into an A. The quoted text keeps the real name.
    EXPECT_THAT(Folder().Read("Log\\O_OSCRef.hpp"),
                EndsWith(FormatText("#define %-45s \"MAIN MENU-2\"\n#define %-45s \"OTHER\"\n\n\n#endif\n",
                                    "OSCREF_MAIN_MENUA2", "OSCREF_OTHER")));

    ASSERT_TRUE(Read());
    ExpectWholeScript();
    ASSERT_TRUE(Write());
    // A second writing must give the same bytes, or the script would change a little each time it
    // is saved.
    EXPECT_EQ(Folder().Read("ui.osc"), written);
}

// Base widgets stand in the place of the game's.
TEST_F(MenuScript, TheExamplesMenusSurviveAWriting) {
    std::filesystem::copy(BuildFolder() + "/content/Forgeyard/Options/UIDATA", Folder().folder);
    for (const std::string_view type : GetWidgetTypeNames()) types[UpperCase(type)] = types["PLAIN"];
    const auto describe = [&] {
        // A multiset ignores the order, which a writing may change, but still notices when one of
        // several equal widgets is missing.
        std::multiset<std::string> widgets;
        for (const Options_BaseGizmo* each : Screens().GetAllGizmos())
            widgets.insert(FormatText("%s %s \"%s\" %d %d %zu",
                                      each->page ? each->page->GetName().c_str() : "", each->typeName.c_str(),
                                      each->caption1.c_str(), each->left, each->bottom,
                                      each->releaseActions.size()));
        return widgets;
    };
    ASSERT_TRUE(Read());
    const std::multiset<std::string> original = describe();
    ASSERT_TRUE(Write());
    const std::string written = Folder().Read("ui.osc");
    ASSERT_TRUE(Read());
    EXPECT_EQ(ReadErrors(), "");
    EXPECT_THAT(messageBoxes, IsEmpty());
    EXPECT_EQ(Page(), "KV2_MAIN");
    EXPECT_EQ(describe(), original);
    ASSERT_TRUE(Write());
    EXPECT_TRUE(Folder().Read("ui.osc") == written);
}

TEST_F(MenuScript, AWritingThatFailsKeepsTheOldOneAndNoTextBreaksTheNew) {
    ReadPage("GIZMO=Plain { NAME=A ; } ; GIZMO=Plain { NAME=B ; }");
    // Quotes, a closing brace and a line break would each end the text or its block too early if
    // they were written as they are.
    ChangeText(Any("A"), "Caption1", Any("A").caption1, "a \"}\"\nb");
    const std::string original = Folder().Read("ui.osc");
    // A file inside it makes ui.TMP a folder, so the writer can't create its temporary file of
    // that name. The old script must then be left as it was.
    Folder().Write("ui.TMP\\in the way", "");
    EXPECT_FALSE(Write());
    EXPECT_EQ(Folder().Read("ui.osc"), original);

    platform::RemoveFolderTree("ui.TMP");
    ASSERT_TRUE(Write());
    Read();
    // The writer puts harmless signs in place of the dangerous ones: single quotes, a closing
    // parenthesis and a space.
    EXPECT_EQ(Find("A").caption1, "a ')' b");
    EXPECT_TRUE(Look("B"));
}

TEST_F(MenuScript, TheCoreScriptIsScaledAndItsDefinitionsWin) {
    // Both scripts define the set S with different sizes, to show which one counts. The returned
    // text is the core script before any writing.
    const auto writeCore = [&](const std::string& resolution) {
        WriteScript("Core\\core.osc", resolution + R"(
            ATTRIBUTESET=S { SIZE=(10,10) ; }
            LAYER=MODAL { PAGE=X { NAME=CORE ; POS-W-H=(8,8,100,100) ; SURFACE=back.tga
              GIZMO=Plain { NAME=C ; POSITION=(5,5) ; ATTRIBUTESET=S ; } ; } ; }
            DOPAGE=CORE)");
        ReadPage("GIZMO=Plain { NAME=U ; ATTRIBUTESET=S ; }", "ATTRIBUTESET=S { SIZE=(77,77) ; }");
        return Folder().Read("Core\\core.osc");
    };
    const std::string scaled = writeCore("Screen_Rez_X=160 ; Screen_Rez_Y=240");
    EXPECT_EQ(Page(), "MAIN");
    for (int reading = 0; reading < 2; ++reading, Read()) {
        // From 160 by 240 to 320 by 180 the factors are 2 and 0.75. The corner 8 + 5 = 13 becomes
        // 26 and 9.75, cut to 9, and the size of 10 becomes 20 and 7.5, cut to 7.
        EXPECT_EQ(Any("C").GetRect(), MenuRect::At(26, 9, 20, 7));
        // U belongs to the other script, yet it gets the core's size and not its own script's 77.
        EXPECT_EQ(Any("U").GetRect(), MenuRect::At(0, 0, 20, 7));
        ASSERT_TRUE(Write());
        // The core script is written in its own units. Written with the scaled numbers, it would
        // be scaled once more at each reading.
        EXPECT_EQ(Folder().Read("Core\\core.osc"), scaled);
    }
    writeCore("");
    ASSERT_TRUE(Write());
    EXPECT_THAT(Folder().Read("Core\\core.osc"), HasSubstr("AttributeSet=\"S\"\n{"));
    Read();
    // Without a resolution of its own the core script isn't scaled, so 8 + 5 = 13 stays.
    EXPECT_EQ(Any("C").GetRect(), MenuRect::At(13, 13, 10, 10));
}

TEST_F(MenuScript, ALayerMovesIntoANewCoreScriptAndBack) {
    ReadPage("GIZMO=Plain { NAME=A ; ATTRIBUTESET=S ; }", "ATTRIBUTESET=S { SIZE=(77,77) ; }");
    for (const ScriptFile file : {ScriptFile::core, ScriptFile::ui}) {
        // The layer's mark decides which file it is written to. After each turn there must be one
        // layer and not a copy in both files, and its widget must still find its set.
        Screens().layers.at(0)->script = file;
        ASSERT_TRUE(Write());
        Read();
        EXPECT_EQ(Page(), "MAIN") << "the menus have no start page";
    }
    EXPECT_THAT(Screens().layers, SizeIs(1));
    EXPECT_NE(Any("A").attributes, nullptr);
}

TEST_F(MenuScript, TheCommandLineChoosesTheStartPage) {
    // A page given in the start options goes before the one for multiplayer, and that before
    // DOPAGE. An unknown page is passed over. "mainmenu=" changes only the main menu.
    const struct {
        const char *line, *page, *start, *mainMenu;
    } cases[] = {{"", "", "A", "A"},
                 {"+Multiplayer mainmenu=C", "", "B", "C"},
                 {"+multiplayer", "c", "C", "A"},
                 {"", "nowhere", "A", "A"}};
    for (const auto& [line, page, start, mainMenu] : cases) {
        // The options are set anew before the line is parsed, so that nothing of the last case
        // carries over.
        menuStartOptions = {{}, page};
        Options_Screens::ParseCommandLine(line);
        Read(
            "LAYER=NORMAL { PAGE { NAME=A ; } ; PAGE { NAME=B ; } ; PAGE { NAME=C ; } ; }\n"
            "DOPAGE=A ; MAINMENU=A ; MultiplayerDOPAGE=B");
        EXPECT_EQ(std::pair(Page(), Screens().startPages.mainMenu),
                  (std::pair<std::string, std::string>(start, mainMenu)));
    }
    // None of these scripts gives a resolution, so the default stays.
    EXPECT_EQ(designSize, defaultDesignSize);
}

TEST_F(MenuScript, TheMenusBeginWithAnotherPageWhenTheirOwnIsMissing) {
    const std::string pages =
        "LAYER=Modal { PAGE { NAME=ASK ; } ; } ; LAYER=NORMAL { PAGE { NAME=A ; } ; PAGE { NAME=B ; } ; } ; ";
    Read(pages);
    // The first page of all is ASK, but a dialog can't be the start, so the first page of a normal
    // layer is taken.
    EXPECT_EQ(Page(), "A");
    Read(pages + "DOPAGE=GONE");
    EXPECT_EQ(Page(), "A");
    EXPECT_THAT(ReadErrors(), HasSubstr("DOPAGE=GONE names no page"));
    Read(pages + "DOPAGE=GONE ; MAINMENU=B");
    // When DOPAGE leads nowhere, the main menu is tried before the first page.
    EXPECT_EQ(Page(), "B");
}

TEST_F(MenuScript, TheStartPageMayHaveSignsInItsName) {
    // Within quotes, two slashes begin no comment, and a space at the end belongs to the name.
    for (const std::string name : {"NEWS // (1 OF 2)", "NEWS "}) {
        Read("LAYER=NORMAL { PAGE { NAME=A ; } ; PAGE { NAME=\"" + name + "\" ; } ; } ; DOPAGE=\"" + name +
             '"');
        ASSERT_TRUE(Write());
        Read();
        EXPECT_EQ(Page(), name);
    }
}

TEST_F(MenuScript, WarningsNameTheirLineAndReadingGoesOn) {
    ASSERT_TRUE(
        Read("SOURCE_MAS=\"gone.mas\"\n\n"
             "ATTRIBUTESET=S { FRAME=X { POS-W-H=(0,0,1,1) ; SURFACE=\"gone.tga\" ; } ; }\n"
             "LAYER=NORMAL { PAGE=X { NAME=MAIN\n"
             "GIZMO=\"Nonsense\" {\nNAME=LOST ; ACTIONS=CLICK { EXIT_GAME=X ; } ; }\n"
             "GIZMO=Plain { CUSTOMDATA { NAME=INNER ; } ; NAME=AFTER ; ATTRIBUTESET=S ; }\n"
             "} ; } ; DOPAGE=MAIN"));
    EXPECT_THAT(ReadErrors(),
                EndsWith("OSC Warning on line 1 : \"Could Not Load MAS file gone.mas (line 1)\" "
                         "--Attempting to Continue\n\n"
                         "OSC Warning on line 16 : \"undefined gizmo type NONSENSE\" "
                         "--Attempting to Continue\n\n"));
    EXPECT_THAT(messageBoxes, ElementsAre("Options Frame Add Error: Could not load \"gone.tga\""));
    // The unknown widget is skipped with its whole block, so LOST doesn't exist. The NAME inside
    // CUSTOMDATA doesn't rename the widget around it.
    EXPECT_THAT(Screens().GetAllGizmos(), ElementsAre(Look("AFTER")));
    // A frame whose picture is missing isn't added, but the set itself can still be used.
    EXPECT_TRUE(Find("AFTER").attributes->frames.empty());

    ReadPage("");
    EXPECT_EQ(ReadErrors(), "") << "the log is that of the last reading";
}

TEST_F(MenuScript, AnUnknownLayerTypeEndsTheProgram) {
    // Unlike an unknown widget, this can't be skipped. The message is both shown and written to
    // the log before the program ends.
    EXPECT_THROW(Read("\nLAYER=Floating { }"), ProgramEnded);
    const std::string entry = "OSC Critical Error on line 2 : \"undefined layer type FLOATING\"\n";
    EXPECT_THAT(messageBoxes, ElementsAre("Options Error: " + entry));
    EXPECT_THAT(ReadErrors(), HasSubstr(entry));
}

TEST_F(MenuScript, AMissingScriptIsNamedOrGivesWayToAnother) {
    EXPECT_FALSE(Read());
    EXPECT_THAT(messageBoxes, ElementsAre(HasSubstr(Folder().Path() + "ui.osc")));
    WriteScript("spare\\ui.osc", "LAYER=NORMAL { PAGE { NAME=SPARE ; } ; } ; DOPAGE=SPARE");
    EXPECT_TRUE(Screens().reader->ReadOSC(Folder().Path() + "spare\\ui.osc"));
    EXPECT_EQ(Page(), "SPARE");
}

TEST_F(MenuScript, BrokenScriptsDoNoHarm) {
    std::string nested;
    // None of these blocks is ever closed. The reader has to stop at a limit of its own, before
    // the recursion uses up the stack.
    for (int i = 0; i < 50000; ++i) nested += "CHILD=Plain\n{\n";
    ReadPage("GIZMO=Plain\n{\n" + nested);
    EXPECT_THAT(ReadErrors(), HasSubstr("nested too deeply"));

    // The numbers are too large for an int, or even for a float, and reading them only has to end
    // well. The caption is cut to 127 characters, and a resolution of zero or less is ignored.
    ReadPage(
        "GIZMO=Probe { NAME=A ; POS-W-H=(1e30,-1e30,1e999,2e9) ; CAPTION1=" + std::string(400, 'x') + " ; }",
        "Screen_Rez_X=0 ; Screen_Rez_Y=-4");
    EXPECT_EQ(Find("A").caption1.size(), 127u);
    EXPECT_EQ(designSize, (MenuSize{320, 180}));

    // Cutting the text every 37 characters ends it inside names, quotes, numbers and blocks. Each
    // piece must be read and written again or end the program in the regular way.
    for (size_t length = 0; length < wholeScript.size(); length += 37) {
        try {
            Read(wholeScript.substr(0, length));
            EXPECT_TRUE(Write());
        } catch (const ProgramEnded&) {  // the text ended within a layer's type
        }
    }
}

TEST_F(MenuScript, ATranslatedTextIsWrittenAsTheOriginalUnlessItWasChanged) {
    // The hook fills in the translation only for a text it knows. Two originals share one
    // translation, so the writer can't find the original by looking backwards; it has to be
    // remembered for each text.
    translateHook = [](std::string_view text, std::string& translation) {
        return (text == "Back" || text == "Return") && (translation = "Zurueck", true);
    };
    ReadPage(R"(GIZMO=Plain { NAME=A ; CAPTION1="Back" ; TOOLTIP="Return" ; TOOLTIP3="Back" ; })");
    EXPECT_EQ(Find("A").caption1 + Find("A").toolTip.lines[0], "ZurueckZurueck");
    ChangeText(Find("A"), "ToolTip3", Find("A").toolTip.lines[2], "Home");
    EXPECT_TRUE(Write());
    translateHook = nullptr;
    Read();
    EXPECT_EQ(Find("A").caption1, "Back");
    // The first line was only translated and returns to its original. The third was changed
    // through ChangeText, so the new text is kept.
    EXPECT_THAT(Find("A").toolTip.lines, ElementsAre("Return", "", "Home"));
}

TEST_F(MenuScript, WhatTheRunningGameShowsIsNotWritten) {
    ReadPage(R"(GIZMO=Plain { NAME=A ; CAPTION1="Front wing" ; CAPTION3="c" ; }
        GIZMO=Generic_Text_Align_Left { NAME=TEXT ; POS-W-H=(20,30,60,20) ; CAPTION1="Weather" ; }
        GIZMO=Generic_Text_Align_Left { NAME=EMPTIED ; CAPTION1="Old" ; })");
    // These are set directly, as the running game does, and not through ChangeText. That is the
    // difference by which the writer knows what to keep.
    Find("A").caption1 = "95%", Find("A").caption2 = "Tom", Find("A").caption3 = "";
    Find("TEXT").caption1 = "Sunny, with a light wind from the south and a chance of rain at the end";
    ChangeText(Find("EMPTIED"), "Caption1", Find("EMPTIED").caption1, "");
    // The text widget grows to its long caption while a frame is drawn, so the writer must use the
    // box from the script and not the present one.
    Frame();
    EXPECT_GT(Find("TEXT").Width(), 60);
    EXPECT_TRUE(Write());
    Read();
    EXPECT_EQ(Find("A").caption1 + Find("A").caption2 + Find("A").caption3, "Front wingc");
    EXPECT_EQ(Find("TEXT").caption1, "Weather");
    EXPECT_EQ(Find("TEXT").GetRect(), MenuRect::At(20, 30, 60, 20));
    // The emptied caption is written as a single space, which keeps it different from one that was
    // never given.
    EXPECT_EQ(Find("EMPTIED").caption1, " ") << "without a caption it would say \"Nothing\"";
}

TEST_F(MenuScript, ItsTextsGoIntoDictionaries) {
    translateHook = [](std::string_view text, std::string& translation) {
        return text == "Yes" && (translation = "Ja", true);
    };
    ReadPage(R"(GIZMO=Plain { NAME=A ; CAPTION1="Yes" ; CAPTION2="Yes" ; CAPTION3="No, no" ; TOOLTIP="NO NO"
                TOOLTIP2="left out" ; })");
    // Only the first caption is translated, and the second keeps its "Yes".
    EXPECT_EQ(Find("A").caption1 + Find("A").caption2, "JaYes");
    Find("A").AddString("Auto");
    EXPECT_TRUE(Screens().reader->ExtractDictionary("ui.osc", "ui.dic"));
    translateHook = nullptr;
    EXPECT_EQ(Folder().Read("ui.dic"),
              "\"Auto\", =, \"Auto\"\n\"No no\", =, \"No no\"\n\"Yes\", =, \"Yes\"\n");
    EXPECT_EQ(Folder().Read("trans.dic"), "\"Yes\", =, \"Ja\"\n");
    EXPECT_EQ(Folder().Read("nottrans.dic"), "Auto\nNo no\n");
    EXPECT_FALSE(Screens().reader->ExtractDictionary("gone.osc", "ui.dic"));
    // A script that can't be read must not cost the dictionary that is already there.
    EXPECT_NE(Folder().Read("ui.dic"), "");
}
