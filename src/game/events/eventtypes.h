// The types of game events by category, with what their payloads hold where it is short. A vehicle's slot is
// in the event's header.
//
// The numbers travel in replays and over the network. A replay leaves out the events that operate the
// program: `MiscEvent` from ChatLine on, `SystemEvent` from ReplayControl on, `OtherEvent` from KickVote on.
// A new event that replays shall contain needs a number below these, or an exception in
// camera/replay/playback.cpp.
#pragma once

struct LocationEvent {
    enum : int {
        Cone = 0,
        Post = 1,
        Sign = 2,
        Wheel = 3,
        Wing = 4,
        Part = 5,
        ZipLocR = 7,
        ZipLocN = 8,
        ZipLoc1 = 9,
        ZipLoc2 = 10,
        ZipLoc3 = 11,
        ZipLoc4 = 12,
        ZipLoc5 = 13,
        ZipLoc6 = 14,
        ZipLoc7 = 15,
        ZipLoc8 = 16,
        ZipLoc9 = 17,
        SimpleLoc = 18,  // the types up to LastSimpleLoc tell how fast the car turns
        LastSimpleLoc = 50,
    };
};

struct VfxEvent {
    enum : int {
        Backfire = 0,
        Terrain = 2,
        WallSkid = 3,
        CloudMap = 4,
        Lightning = 5,
        DentBody = 6,
        ResetBody = 7,
        FixDents = 8,
        RaceLights = 10,
        VehSoundStart = 11,
        Thunder = 12,
        PitHorn = 13,
        AddMessage = 14,
        RemoveMessage = 15,
        ActivateChatInputBox = 16,
        DeactivateChatInputBox = 17,
        AddChatMsg = 18,
        GameNotice = 19,
        GameNoticeNow = 20,
        SetCamera = 22,
        StartLightSound = 23,
    };
};

struct MiscEvent {
    enum : int {
        LuckyDog = 1,
        AdjFormLaps = 2,
        SetPenaltyMass = 3,
        ChangeLaps = 4,
        Penalty = 5,
        PenaltyLive = 6,
        ServePenalty = 7,
        ServePenaltyLive = 8,
        Gripline = 9,
        Weather = 10,
        ChatLine = 11,
    };
};

struct SystemEvent {
    enum : int {
        SyncNotify = 0,
        PlayerReady = 1,
        PlayerVerify = 2,
        TrackToLoad = 3,
        ChatMsg = 4,
        ScoreBoard = 5,
        CheckPoint = 6,
        SpeedComp = 7,
        NewStations = 8,
        CountDown = 9,
        NextPhase = 10,
        SkipFormation = 11,
        YellowFlag = 12,
        VoiceMixed = 13,
        VoiceClient = 14,
        DNF = 15,
        UndoDNF = 16,
        Disqualify = 17,
        ClientKick = 18,
        PitExitLight = 19,
        AuthResponse = 20,
        DrivingView = 21,
        TrackOrder = 22,
        SafetyCarOn = 23,
        SafetyCarOff = 24,
        SafetyCarLaps = 25,
        NewEngine = 26,
        TrackOrderAdd = 27,
        TrackOrderRemove = 28,
        TrackOrderMoveToBack = 29,
        TrackClosed = 30,
        TrackOpened = 31,
        EntryData = 32,
        EntryDataOK = 33,
        EntryDataNotOK = 34,
        DriverChange = 35,
        DriverChangeNotify = 36,
        RideAlong = 37,
        NetAIInfo = 38,
        NetAIRequest = 39,
        NetRestart = 40,
        Viewer = 41,
        ReplayControl = 43,
        ReplayPosition = 44,
        ToggleRTOptions = 45,
    };
};

// The numbers 7 to 41 and 49 are those of the control messages (multiplayer/rules/noticetexts.h).
struct OtherEvent {
    enum : int {
        Fix = 0,
        FixMore = 1,
        PitState = 2,
        BasicScoreClient = 3,
        BasicScoreHotSwap = 4,
        RaceState = 5,
        KickVote = 6,
        Setup = 42,
        FixedSetup = 43,
        ParcFerme = 44,
        DisableDrive = 45,
        SimulateInternet = 46,
        QualCompounds = 47,
        AdminStatus = 48,
    };
};
