// The numbers that a HUD layout file can set, in the order of their indices, with their defaults.
//
// Places and sizes are fractions of the HUD area, or of the box to which a number is attached; those with
// XTEXT or YTEXT in their names are fractions of their own box. Numbers with TEXX or TEXY in their names are
// pixels of the HUD texture, those with aidsTex are fractions of it. The begin and end of the needles are in
// degrees. Every box has four numbers in a row: x, y, width, height.
#pragma once

// clang-format off
#define HUD_PARAMETERS(X) \
    X(TVOP_largePosX, 0.882) X(TVOP_largePosY, 0.796) X(TVOP_smallPosX, 0.882) X(TVOP_smallPosY, 0.866) \
    X(TVOP_statsPosX, 0.51) X(TVOP_statsPosY, 0.898) X(TVOP_statsOffsetX, 0.006) \
    X(TVOP_statsLapY, 0.924) X(TVOP_gearPosX, 0.675) X(TVOP_gearPosY, 0.828) X(TVOP_speedPosX, 0.68) \
    X(TVOP_speedPosY, 0.951) X(TVOP_unitsPosX, 0.682) X(TVOP_unitsPosY, 0.959) X(TVOP_fuelPosX, 0.68) \
    X(TVOP_fuelPosY, 0.93) X(TVOP_tachNeedlePosX, 0.675) X(TVOP_tachNeedlePosY, 0.828) \
    X(TVOP_spdNeedlePosX, 0.68) X(TVOP_spdNeedlePosY, 0.951) X(TVOP_tachNeedleScale, 1) \
    X(TVOP_spdNeedleScale, 1) X(TVOP_tachNeedleAbsoluteMax, -1) \
    X(AUTOMAP_XSTART, 0.018) X(AUTOMAP_XEND, 0.564) X(AUTOMAP_YCENTER, 0.976) \
    X(HUDSTATSBAR_SCREENXPOS, 0.002) X(HUDSTATSBAR_SCREENYPOS, 0.89) X(HUDSTATSBAR_SCREENXSIZE, 0.618) \
    X(HUDSTATSBAR_SCREENYSIZE, 0.107) \
    X(HUDTACH_SCREENXPOS, 0.6) X(HUDTACH_SCREENYPOS, 0.77) X(HUDTACH_SCREENXSIZE, 0.164) \
    X(HUDTACH_SCREENYSIZE, 0.232) \
    X(HUDMFDA_SCREENXPOS, 0.767) X(HUDMFDA_SCREENYPOS, 0.845) X(HUDMFDA_SCREENXSIZE, 0.23) \
    X(HUDMFDA_SCREENYSIZE, 0.153) \
    X(HUDMFDB_SCREENXPOS, 0.767) X(HUDMFDB_SCREENYPOS, 0.775) X(HUDMFDB_SCREENXSIZE, 0.23) \
    X(HUDMFDB_SCREENYSIZE, 0.222) \
    X(HUDMFDC_SCREENXPOS, 0.766) X(HUDMFDC_SCREENYPOS, 0.788) X(HUDMFDC_SCREENXSIZE, 0.15) \
    X(HUDMFDC_SCREENYSIZE, 0.196) \
    X(HUDMFDD_SCREENXPOS, 0.767) X(HUDMFDD_SCREENYPOS, 0.775) X(HUDMFDD_SCREENXSIZE, 0.23) \
    X(HUDMFDD_SCREENYSIZE, 0.222) \
    X(HUDMFDE_SCREENXPOS, 0.767) X(HUDMFDE_SCREENYPOS, 0.775) X(HUDMFDE_SCREENXSIZE, 0.23) \
    X(HUDMFDE_SCREENYSIZE, 0.222) \
    X(HUDFLAGS_SCREENXPOS, 0.01) X(HUDFLAGS_SCREENYPOS, 0.015) X(HUDFLAGS_SCREENXSIZE, 0.44) \
    X(HUDFLAGS_SCREENYSIZE, 0.1) \
    X(TVOP_timeXOffset, 0.008) X(TVOP_timePosX, 0.885) X(TVOP_timeAPosY, 0.856) X(TVOP_timeBPosY, 0.882) \
    X(TVOP_timeCPosY, 0.908) X(TVOP_timeDPosY, 0.934) X(TVOP_timeEPosY, 0.96) \
    X(TVOP_standingsXOffset, 0.004) X(TVOP_standingsAPosX, 0.794) X(TVOP_standingsBPosX, 0.9) \
    X(TVOP_standingsBPosLf, 0.805) X(TVOP_standingsPosY, 0.856) X(TVOP_standingsIncrY, 0.026) \
    X(TVOP_pitPosX, 0.782) X(TVOP_pitPosY, 0.806) X(TVOP_vehXtireText1, 0.805) \
    X(TVOP_vehXtireText2, 0.875) X(TVOP_vehYtireText1, 0.8) X(TVOP_vehYtireText2, 0.965) \
    X(TVOP_vehXOffset, 0.005) X(TVOP_vehPosX, 0.936) X(TVOP_vehAPosY, 0.874) X(TVOP_vehBPosY, 0.898) \
    X(TVOP_aidsScreenXOffset, 0.032) X(TVOP_aidsScreenXOffsetText, 0.066) \
    X(TVOP_aidsScreenYOffset, 0.036) X(TVOP_aidsScreenYOffsetText, 0.036) X(TVOP_aidsScreenX, 0.85) \
    X(TVOP_aidsScreenY, 0.791) X(TVOP_aidsScreenW, 0.028) X(TVOP_aidsScreenH, 0.034) \
    X(TVOP_aidsTexX, 0.902) X(TVOP_aidsTexY, 0.707) X(TVOP_aidsTexXOffset, 0.049) \
    X(TVOP_aidsTexYOffset, 0.049) X(TVOP_aidsTexW, 0.043) X(TVOP_aidsTexH, 0.043) \
    X(TVOP_xtraPosX, 0.782) X(TVOP_xtraPosY, 0.856) X(TVOP_xtraIncrY, 0.022) X(TVOP_xtraAPosX, 0.885) \
    X(TVOP_xtraBPosX, 0.893) X(TVOP_infoPosY, 0.856) X(TVOP_infoIncrY, 0.026) X(TVOP_infoAPosX, 0.885) \
    X(TVOP_infoBPosX, 0.893) \
    X(TVOP_SpeedNeedleBegin, 330) X(TVOP_SpeedNeedleEnd, 180) X(TVOP_SpeedNeedleMax, -1) \
    X(TVOP_RPMNeedleBegin, 0) X(TVOP_RPMNeedleEnd, 270) X(TVOP_RPMNeedleMax, -1) \
    X(TVOP_MCfont, 0) X(TVOP_MCfontScale, 1) X(TVOP_fontScale, 1) X(TVOP_specialfontScale, 1) \
    X(TVOP_flagfontScale, 1) \
    X(MSG_MAXIMUM_WIDTH, 0.425) X(MSG_LINE_SIZE_Y, 0.022) X(MSG_STAY_TIME, 5) X(MSGCTR_SCREENXPOS, 0) \
    X(MSGCTR_SCREENYPOS, 0.84) X(MSGCTR_SCREENXSIZE, 0.44) X(MSGCTR_SCREENYSIZE, 0.1) \
    X(MSGCTR_SCREENXTEXT, 0) X(MSGCTR_SCREENYTEXT, 0) \
    X(CHATBOX_SCREENXPOS, 0) X(CHATBOX_SCREENYPOS, 0.81) X(CHATBOX_SCREENXSIZE, 0.59) \
    X(CHATBOX_SCREENYSIZE, 0.03) X(CHATBOX_SCREENXTEXT, 0.01) X(CHATBOX_SCREENYTEXT, 0.015) \
    X(CHAT_MAXIMUM_WIDTH, 0.582) \
    X(HUDSTATSBAR_TEXXPOS, 0) X(HUDSTATSBAR_TEXYPOS, 146) X(HUDSTATSBAR_TEXXSIZE, 494) \
    X(HUDSTATSBAR_TEXYSIZE, 64) \
    X(HUDTACH_TEXXPOS, 0) X(HUDTACH_TEXYPOS, 0) X(HUDTACH_TEXXSIZE, 131) X(HUDTACH_TEXYSIZE, 135) \
    X(HUDMFDA_TEXXPOS, 4) X(HUDMFDA_TEXYPOS, 216) X(HUDMFDA_TEXXSIZE, 145) X(HUDMFDA_TEXYSIZE, 107) \
    X(HUDMFDB_TEXXPOS, 4) X(HUDMFDB_TEXYPOS, 216) X(HUDMFDB_TEXXSIZE, 145) X(HUDMFDB_TEXYSIZE, 107) \
    X(HUDMFDC_TEXXPOS, 0) X(HUDMFDC_TEXYPOS, 384) X(HUDMFDC_TEXXSIZE, 128) X(HUDMFDC_TEXYSIZE, 128) \
    X(HUDMFDD_TEXXPOS, 4) X(HUDMFDD_TEXYPOS, 216) X(HUDMFDD_TEXXSIZE, 145) X(HUDMFDD_TEXYSIZE, 107) \
    X(HUDMFDE_TEXXPOS, 4) X(HUDMFDE_TEXYPOS, 216) X(HUDMFDE_TEXXSIZE, 145) X(HUDMFDE_TEXYSIZE, 107) \
    X(HUDFLAGS_TEXXPOS, 154) X(HUDFLAGS_TEXYPOS, 216) X(HUDFLAGS_TEXXSIZE, 352) X(HUDFLAGS_TEXYSIZE, 59) \
    X(MSGCTR_TEXXPOS, 154) X(MSGCTR_TEXYPOS, 216) X(MSGCTR_TEXXSIZE, 352) X(MSGCTR_TEXYSIZE, 59) \
    X(CHATBOX_TEXXPOS, 154) X(CHATBOX_TEXYPOS, 216) X(CHATBOX_TEXXSIZE, 352) X(CHATBOX_TEXYSIZE, 59) \
    X(EXITCONF_TEXXPOS, 154) X(EXITCONF_TEXYPOS, 216) X(EXITCONF_TEXXSIZE, 352) X(EXITCONF_TEXYSIZE, 59)
// clang-format on

struct HudParam {
#define HUD_PARAMETER_ENUMERATOR(name, value) name,
    enum : int { HUD_PARAMETERS(HUD_PARAMETER_ENUMERATOR) count };
#undef HUD_PARAMETER_ENUMERATOR
    static constexpr int attachable = AUTOMAP_XSTART;  // parameters before this one can be relative to a box
};
