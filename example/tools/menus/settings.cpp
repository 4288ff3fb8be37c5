// Difficulty, display, video and sound, and the looks of the HUD and of the menus themselves.
#include "menus.h"

using namespace colour;

namespace {

// Builds the settings pages: difficulty, display, video, sound, replays and plug-ins, and the
// looks of HUD and menus. Most pages fill columns from top to bottom with groups of rows, where a
// row joins a widget type of the program to a label and perhaps a tip, and this helper puts short
// texts between them. The pages for looks differ: each paints a preview under a fixed name and
// shows its choices in a carousel. The order of calls within a page matters, both for the places
// of the rows and for boxes that collect widgets.
void AddNote(Page& page, Column& column, int rows, std::string_view text) {
    page.Paragraph(column.Next(rows).Inset(2, 6), text);
}

void AddDifficultyPage(Menus& menus) {
    Page& page = menus.AddPage(Section::settings, "DIFFICULTY", "Driving aids and opponents");
    Column left{0, 6}, right{6, 6};
    page.Group(left, "Preset", {{"APP_SpinBox_GameOpt_Difficulty", "Difficulty"}});
    AddNote(page, left, 2, "It sets aids, opponents and damage. Change one, and it becomes Custom.");
    // Shared by strength and damage. The slider for aggression has no tip.
    const std::string ownTip = "In single races. Seasons and network games have their own.";
    // The sliders come before the box of driving aids, which would otherwise collect them without their
    // labels.
    page.Group(left, "Opponents and damage",
               {{"APP_Slider_GameOpt_AIDriverStrength", "Opponents' strength", ownTip},
                {"APP_Slider_GameOpt_AIDriverAggression", "Opponents' aggression"},
                {"APP_Slider_GameOpt_DamageMultiplier", "Damage", ownTip}});
    // The box named here takes in the twelve rows that follow. A further slider for this page
    // belongs above this call, with the others.
    page.Group(
        right, "Driving aids", "APP_Unique_ScrollBox_DifficultyGizmo",
        {{"APP_SpinBox_DrivingAid_ShiftMode", "Automatic gears"},
         {"APP_SpinBox_DrivingAid_AutoClutch", "Automatic clutch"},
         {"APP_SpinBox_DrivingAid_AutoReverse", "Automatic reverse",
          "With automatic gears, holding the brake at a standstill drives backwards. It belongs to your "
          "controls, "
          "not to the difficulty."},
         {"APP_SpinBox_DrivingAid_ThrottleControl", "Traction control"},
         {"APP_SpinBox_DrivingAid_AntilockBrakes", "Anti-lock brakes"},
         {"APP_SpinBox_DrivingAid_DrivingAssist", "Stability control"},
         {"APP_SpinBox_DrivingAid_SteeringHelp", "Steering help",
          "Full steers along the racing line for you; steer to get past others. Low and High hold back how "
          "far you can turn the wheel."},
         {"APP_SpinBox_DrivingAid_BrakingPoint", "Braking help", "Brakes for corners."},
         {"APP_SpinBox_DrivingAid_OppositeLock", "Opposite lock",
          "In a slide it gives back the lock that Less lock at speed takes."},
         {"APP_SpinBox_DrivingAid_SpinRecovery", "Spin recovery", "Turns the car round after a spin."},
         {"APP_SpinBox_DrivingAid_AutoPit", "Automatic pit lane", "Drives through the pit lane for you."},
         {"APP_SpinBox_DrivingAid_Invulnerability", "Invulnerability"}});
}

void AddDisplayPage(Menus& menus) {
    Page& page = menus.AddPage(Section::settings, "DISPLAY", "Detail, effects and the view from the car");
    Column left{0, 4}, middle{4, 4}, right{8, 4};
    // The preset stands first because it sets many of the rows below and beside it at once.
    page.Group(left, "Preset",
               {{"APP_SpinBox_GameOpt_BasicDisplay", "Quality",
                 "Sets detail, mirrors and view at once. Lower it when the picture stutters."}});
    page.Group(
        left, "View",
        {{"APP_SpinBox_GraphOpt_FOV", "Field of view", "Degrees, from top to bottom."},
         {"APP_SpinBox_GraphOpt_Rearveiw", "Mirrors"},
         {"APP_SpinBox_GraphOpt_MovingSWheel", "Steering wheel"},
         {"APP_Slider_GraphOpt_LookaheadAngle", "Look into corners"},
         {"APP_Slider_GraphOpt_HeadPhysics", "Head movement"},
         {"APP_Slider_GraphOpt_ExaggerateYaw", "Exaggerate yaw", "Turns the view when the car slides."}});
    page.Group(left, "Frame rate",
               {{"APP_SpinBox_GraphOpt_VisibleVehicles", "Visible cars"},
                {"APP_SpinBox_GraphOpt_MinFramerate", "Aim for",
                 "Frames a second. Below them, detail is given up."}});
    // These twelve rows share one scroll box, so the list may grow without moving what stands
    // below it by as many rows.
    page.Group(middle, "Detail and displays", "APP_Unique_ScrollBox_AdvDisplay",
               {{"APP_SpinBox_Video_TrackDetail", "Track"},
                {"APP_SpinBox_GraphOpt_PlayerDetail", "Your car"},
                {"APP_SpinBox_GraphOpt_OpponentDetail", "Other cars"},
                {"APP_SpinBox_Video_TextureDetail", "Textures"},
                {"APP_SpinBox_GraphOpt_TextureFilter", "Texture filter"},
                {"APP_SpinBox_GraphOpt_Shadows", "Shadows"},
                {"APP_SpinBox_GraphOpt_SpecialFX", "Special effects"},
                {"APP_SpinBox_GameOpt_PlayMovies", "Films"},
                {"APP_SpinBox_GraphOpt_StartingView", "Starting view"},
                {"APP_SpinBox_GameOpt_HUD", "HUD", "Position, times and instruments over the picture."},
                {"App_SpinBox_GameOpt_MessageCenterDetail", "Messages"},
                {"APP_SpinBox_GameOpt_KPH_or_MPH", "Speed in"}});
    // The empty heading lets this row carry on below the box as if it belonged to the same group,
    // though it is not among the rows of the box.
    page.Group(middle, "", {{"APP_SpinBox_GameOpt_Units", "Other units"}});
    page.Group(
        right, "Effects",
        {{"APP_SpinBox_GraphOpt_ShadowBlur", "Soft shadows"},
         {"APP_SpinBox_GameOpt_Sun_Occlusion", "Sun occlusion", "What hides the sun also hides its glare."},
         {"APP_SpinBox_GameOpt_Rain_Drops", "Raindrops"},
         {"APP_SpinBox_GameOpt_Gripline_System", "Rubber and water", "Shows what lies on the road."},
         {"APP_SpinBox_GameOpt_Road_Reflections", "Road reflections",
          "Of what stands beside a wet road, on tracks that are made for it."},
         {"APP_SpinBox_GameOpt_Environment_Reflections", "Car reflections",
          "Of the surroundings, on tracks and cars that are made for it."},
         {"APP_SpinBox_GameOpt_Wind_And_Crowd_Motion", "Wind and crowd",
          "Both move on tracks that are made for it."}});
    AddNote(page, right, 2, "Most changes show when the next track is loaded.");
    // This page has no tick or spin box for the screen's mode; those are on the VIDEO page, and
    // this button is the way there.
    page.Button(Footer(9, 3), "Screen and window", "APP_Button_OnlySetupPhase").GoTo("VIDEO");
}

void AddVideoPage(Menus& menus) {
    Page& page = menus.AddPage(Section::settings, "VIDEO", "The screen's mode, which the button applies");
    Column left{0, 6}, right{6, 6};
    page.Heading(left.Next(), "Screen");
    // Placed by hand rather than through the group below, because the field gets a width of its
    // own, 460, for the long names of graphics adapters. The group then has an empty heading, so
    // its rows carry on under the same title.
    page.Spin(left.Next(), "APP_Unique_SpinBox_Config_Video_Driver", "Adapter", 460);
    page.Group(left, "",
               {{"APP_Unique_SpinBox_Config_Video_Resolution", "Resolution"},
                {"APP_Unique_SpinBox_Config_Video_Refresh", "Refresh rate"},
                {"APP_Unique_SpinBox_Config_Video_Sync", "Synchronise frames",
                 "Video waits for the screen, against tearing."},
                {"APP_Unique_CheckBox_Config_Video_Windowed", "In a window"},
                {"APP_Unique_CheckBox_Config_Video_WidescreenUI", "Menus and HUD use the whole width"},
                {"APP_Unique_CheckBox_Config_Video_MultiView", "A view for each of three screens"}});
    page.Group(left, "Picture",
               {{"APP_Unique_SpinBox_Config_Video_FSAA", "Anti-aliasing"},
                {"APP_Unique_SpinBox_Config_Video_FXAA", "FXAA", "Smooths edges at little cost."},
                {"APP_Unique_SpinBox_Config_Video_HDR", "High dynamic range"}});
    // These rows are texts that the program fills in; nothing in this group can be set.
    page.Group(right, "This machine",
               {{"APP_Unique_Text_Config_CPU_Desc", "Processor"},
                {"APP_Unique_Text_Config_OS_Desc", "System"},
                {"APP_Unique_Text_Config_GPU_Desc", "Graphics"},
                {"APP_Unique_Text_Config_Video_Driver_Desc", "Driver"},
                {"APP_Unique_Text_Config_DirectX_Desc", "Feature level"}});
    AddNote(page, right, 2, "Nothing changes until you apply it. The menus then start anew.");
    // What is chosen on this page waits for this button. Enter presses it too, so that key
    // restarts the menus from here.
    page.OnEnter(page.Primary("Apply", "APP_Unique_Button_Config_Apply_Changes"));
}

void AddSoundPage(Menus& menus) {
    Page& page = menus.AddPage(Section::settings, "SOUND", "Volumes, speakers and the spotter");
    Column left{0, 6}, right{6, 6};
    page.Group(left, "Volume",
               {{"APP_Slider_Sound_SoundFXVolume", "Effects"},
                {"APP_Slider_Sound_EngineVolume", "Engines"},
                {"APP_Slider_Sound_SpotterVolume", "Spotter"},
                {"APP_Slider_Sound_MusicVolume", "Music"}});
    page.Group(left, "Balance",
               {{"APP_Slider_Sound_PlayerVolume", "Your car"},
                {"APP_Slider_Sound_OpponentVolume", "Other cars"},
                {"APP_Slider_Sound_TireVolume", "Tyres"}});
    page.Group(right, "Spotter",
               {{"APP_SpinBox_GameOpt_SpotterDetail", "How much he says"},
                {"APP_SpinBox_GameOpt_SpotterLaptimes", "Reads lap times"}});
    // Brings Output level with Balance at the left. Volume has four rows and Spotter two, so two
    // rows are skipped; adding a row to either group changes this number.
    right.row += 2;
    page.Group(
        right, "Output",
        {{"APP_SpinBox_Sound_Speak_Config", "Speakers"}, {"APP_SpinBox_Sound_Channels", "Sounds at once"}});
}

// Adds two pages: one with the settings for replays and plug-ins, and a spare one for widgets
// whose values are not read.
void AddOtherPages(Menus& menus) {
    Page& page = menus.AddPage(Section::settings, "OTHER_OPTIONS", "Replays and plug-ins");
    Column left{0, 6}, right{6, 6};
    page.Heading(left.Next(), "Replays");
    // Spin is called by hand for this type, whose name speaks of a toggle button. The group below
    // has no heading and carries on beneath it.
    page.Spin(left.Next(), "APP_ToggleButton_Replay", "Record replays");
    page.Group(left, "",
               {{"APP_SpinBox_Replay_ReplayFidelity", "Fidelity", "More takes more room on the disk."},
                {"APP_SpinBox_Replay_RecordHotLaps", "Record best laps"},
                {"APP_SpinBox_Replay_InstantReplay_Length", "Instant replay"}});
    page.Heading(right.Next(), "For makers of plug-ins");
    // The name is the key to the section of the same name in CustomPluginOptions.ini. If it
    // changes, the note below must change with it.
    page.Spin(right.Next(), "APP_SpinBox_Custom_Plugin", "Plug-in option").Name("Example option");
    AddNote(page, right, 2,
            "Its values come from the section [Example option] of CustomPluginOptions.ini in the profile's "
            "folder.");

    // A spare page keeps these widgets at hand for makers of menus, apart from the settings that
    // have an effect.
    Page& idle = menus.AddSparePage("IDLE_OPTIONS", "What the program offers and does not read");
    Column video{0, 6};
    idle.Group(video, "Video",
               {{"APP_Unique_SpinBox_Config_Video_Shader", "Shader level"},
                {"APP_Unique_SpinBox_Config_Video_Bloom", "Bloom"},
                {"APP_SpinBox_HDR_Profile", "HDR profile"},
                {"APP_Unique_CheckBox_Config_Video_VSync", "Vertical sync"}});
    AddNote(idle, video, 2, "A script may hold these widgets, but nothing reads what they are set to.");
    // No widget joins these two boxes, so they stay unseen.
    for (const char* box : {"APP_Unique_ScrollBox_AdvJoystickOne", "APP_Unique_ScrollBox_AdvJoystickTwo"})
        idle.CollectingBox(video.Next(), box, 1);
}

// --- looks, each with a picture of its name -------------------------------------------------------

constexpr int previewWidth = 640, previewHeight = 360;

// Paints a road under a sky with instruments over it. In Fill, u and v run from 0 to 1 across the
// picture; the shapes after it are placed in pixels and suit only 640 by 360. Above v = 0.45 the
// sky grows paler towards the horizon. Below it, `edge` is half the width of the road: 0.02 at the
// horizon and 0.02 + 0.55 * 0.85 = 0.4875 at the bottom, where the road spans nearly the whole
// picture. Smooth blends road into grass over 0.004, which keeps the border from looking jagged.
void PaintHudPreview(Picture& picture) {
    picture.Fill([](float u, float v) {
        constexpr float horizon = 0.45f;
        if (v < horizon) return Mix(Paint{0.2f, 0.4f, 0.72f}, Paint{0.62f, 0.75f, 0.9f}, v / horizon);
        const float edge = 0.02f + (v - horizon) * 0.85f;
        return Mix(Paint{0.2f, 0.21f, 0.24f}, Paint{0.2f, 0.38f, 0.18f},
                   Smooth(edge, edge + 0.004f, std::abs(u - 0.5f)));
    });
    // Two panels, at the lower left and the upper right, each 12 from the nearest edges: 488 + 140
    // = 628 of 640, and 270 + 78 = 348 of 360. Each holds three bars 18 apart, a gold one first
    // and then muted ones, and each is 24 shorter than the one before: 126, 102 and 78 in the
    // wider panel. The last bar ends 57 below the top of its panel, so both heights have room for
    // it.
    for (const Area& panel : {Area{12, 270, 150, 78}, Area{488, 12, 140, 70}}) {
        PaintBox(picture, panel, 6, night);
        for (float row = 0; row < 3; ++row)
            PaintBox(picture, {panel.x + 12, panel.y + 14 + row * 18, panel.width - 24 - row * 24, 7}, 3,
                     row ? muted : gold);
    }
    // A dial, painted from back to front. The needle is about 47 long and stays inside the radius
    // of 58; the white hub comes last because it covers the needle's inner end.
    PaintDisc(picture, 566, 290, 58, night);
    PaintStroke(picture, {{566, 290}, {600, 258}}, 4, gold);
    PaintDisc(picture, 566, 290, 8, white);
}

// Paints a menu page in small: rows of fields in two columns, and a button at each side below.
// Like the other preview it uses fixed pixels for 640 by 360.
void PaintMenuPreview(Picture& picture) {
    picture.Fill([](float, float) { return well; });
    // Seven rows, 32 apart, in two columns of 288. The columns reach from 24 to 312 and from 328
    // to 616, which leaves 24 free at both sides. The last row ends at 70 + 6 * 32 + 26 = 288,
    // above the buttons at 310.
    for (float row = 0; row < 7; ++row)
        for (const float x : {24.0f, 328.0f}) PaintBox(picture, {x, 70 + row * 32, 288, 26}, 4, hover);
    PaintBox(picture, {24, 310, 96, 28}, 4, line);
    // The gold button ends at 520 + 96 = 616, in line with the right column.
    PaintBox(picture, {520, 310, 96, 28}, 4, gold);
}

// The common frame of both pages for looks: heading in row 0, carousel in rows 1 to 10, note in
// rows 11 and 12. The heading also serves as the description given to AddPage. The page is
// returned so that the caller can add buttons.
Page& AddCarouselPage(Menus& menus, std::string_view name, std::string_view heading, std::string_view type,
                      std::string_view note) {
    Page& page = menus.AddPage(Section::settings, name, heading);
    // In this function `well` is the box and hides the colour of the same name, so a colour for
    // the plate must be another one. The carousel is drawn in by 12 at the sides and 28 above and
    // below, which leaves a rim of the plate visible.
    const Box well = Grid(0, 12, 1, 10), inner = well.Inset(12, 28);
    page.Heading(Grid(0, 12, 0), heading);
    page.Plate(well, night);
    // The lines are handed to the widget as they stand. The inner quotation marks are part of the
    // first one, as its value holds spaces.
    page.Add(inner, type, menus.look.Text(Type::strong))
        .CustomData({"ItemSizes=\"55 100 55\"", "TextX1=0.06", "TextX2=-1", "TextY=0.05", "TextScale=0.65"});
    page.Paragraph(Grid(0, 12, 11, 2).Inset(2, 6), note);
    return page;
}

void AddLookPages(Menus& menus) {
    // The file name ties this picture to the look that asks for it, so it must stay as it is. The
    // size must remain the one that the painter's fixed positions are made for.
    menus.look.Paint("Ponscreen.tga", previewWidth, previewHeight, PaintHudPreview);
    AddCarouselPage(
        menus, "HUD", "The displays while you drive", "APP_Selbox_HUDScalingScroll",
        "The layout in the middle is used. Further ones appear here when their files lie in Forgeyard\\HUD.");
    // Works as above for the menus: the picture goes by its name, and the carousel below is given
    // no reference to it.
    menus.look.Paint("ui.tga", previewWidth, previewHeight, PaintMenuPreview);
    // This page is kept in a variable, unlike that of the HUD, because two buttons are added to
    // it.
    Page& skins =
        AddCarouselPage(menus, "SKINS", "The look of these menus", "APP_Selbox_OptionsScalingScroll",
                        "Further menus appear here when their scripts lie in folders beside UIDATA.");
    // One button returns to the standard menus and the other takes the chosen ones. Both act
    // through their types alone and name no page to go to.
    skins.Button(Footer(8), "Back to standard", "APP_Button_Reset_UI");
    skins.Primary("Use these", "APP_Button_Cycle_UI");
}

}  // namespace

// Runs the page functions in the order of the list. They stand in one braced list, so each must
// take a Menus& and return nothing, or the type of the list cannot be worked out. A new settings
// page needs an entry here, or it is never added.
void AddSettingsPages(Menus& menus) {
    for (const auto add :
         {AddDifficultyPage, AddDisplayPage, AddVideoPage, AddSoundPage, AddOtherPages, AddLookPages})
        add(menus);
}
