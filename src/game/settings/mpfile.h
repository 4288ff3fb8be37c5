// The settings of network games, in Multiplayer.ini, and the values of the session that was joined. An entry
// is named after its key ("WAN Join Port": wanJoinPort).
#pragma once

#include <array>

#include "foundation/engineerror.h"
#include "game/settings/settings.h"

// The driving aids, as they index the lists of allowed levels (`allowedAids`).
enum DrivingAid {
    aidThrottleControl,
    aidAntilockBrakes,
    aidStabilityControl,
    aidShiftMode,
    aidAutoClutch,
    aidInvulnerability,
    aidOppositeLock,
    aidSteeringHelp,
    aidBrakeHelp,
    aidSpinRecovery,
    aidAutopit,
    aidAutoLift,
    aidAutoBlip,
    aidCount
};

// What the host of the current network session allows and asks for.
struct ReceivedSessionValues {
    bool mustBeStopped = false, uniqueVehicleCheck = false, driverSwapSetups = false, fixedUpgrades = false;
    int qualifyingLaps = 255;                                           // 255: unlimited
    int practiceMinutes = 0, qualifyingMinutes = 0, warmupMinutes = 0;  // 0: the track's default
    int raceClientWait = 0;                                             // s
    float collisionFadeThreshold = 0;                                   // s
    bool allowSpectators = false, allowPassengers = false, allowHotswaps = false, allowSpectatorChat = false,
         allowPassengerChat = false, enableAutodownloads = false, allowAIToggle = false;
    std::array<int, aidCount> allowedAids{};  // highest level, 0 not allowed
    int forcedDrivingView = 0;
};

class MPFile : public GameComponent {
  public:
    MPFile();

    // Read and write the file in the user-data folder. Without a file Load gives false and keeps the
    // defaults. Save replaces the old file only once the new one is complete.
    bool Load();
    [[nodiscard]] bool Save();
    // The file, with its passwords, belongs to another account of this machine. The player then has the
    // defaults, cannot host, and loses his changes at the program's end.
    bool isAnothers = false;
    // The highest level of an aid that this host allows.
    int GetAllowedAid(DrivingAid aid) const { return *allowedAids[aid]; }

    ReceivedSessionValues received;

    SettingsList settings{SettingsList::openStart};

    PFLong netConnectionType{
        "Net Connection Type", 2, 0, 6,
        "0=28k, 1=56k, 2=ISDN, 3=128kbps cable/dsl 4=256kbps cable/dsl, 5=LAN, 6=custom"};
    PFLong upstreamRatedKBPS{"Upstream Rated KBPS", 64, 10, 2147483647,
                             "Rated uploading speed of connection, in kilobits per second"};
    PFLong downstreamRatedKBPS{"Downstream Rated KBPS", 64, 10, 2147483647,
                               "Rated downloading speed of connection, in kilobits per second"};
    PFLong maxDataPerClient{"Max Data Per Client", 9999, 10, 9999,
                            "if desired, a per-client upload limit (in kbps) will be used if lower than the "
                            "computed throttle rate"};
    PFString unthrottlePrefix{"Unthrottle Prefix", "_"};
    PFLong unthrottleID{"Unthrottle ID", -9999999, -9999999, 9999999};
    PFBool nagleAlgorithm{"Nagle Algorithm", false};
    PFLong netFlushThreshold{"Net Flush Threshold", 500, 0, 65535, "Bytes"};
    PFString bindIP{"Bind IP", "", "Address on which the file server listens; the game itself uses all"};
    PFLong wanJoinPort{"WAN Join Port", 54297, 1025, 65535};
    PFLong wanQueryPort{"WAN Query Port", 44297, 1025, 65535};
    PFLong lanJoinPort{"LAN Join Port", 54297, 1025, 65535};
    PFLong lanQueryPort{"LAN Query Port", 44297, 1025, 65535};
    PFBool httpServerEnabled{"HTTP Server Enabled", true,
                             "Whether the dedicated server starts a HTTP server"};
    PFLong httpServerPort{"HTTP Server Port", 64297, 1025, 65535,
                          "range is 1025 - 65535. Used for file sharing"};
    PFLong httpServerMaxFileSize{"HTTP Server Max File Size", 50, 10, 100,
                                 "Maximum file size, in MB, that the HTTP server will provide"};
    PFString httpServerDocumentRoot{"HTTP Server Document Root", "Packages"};
    PFString matchmakerAddress{"Matchmaker Address"};
    PFLong matchmakerTCPPort{"Matchmaker TCP Port", 0, 0, 65535};
    PFString defaultIPAddress{"Default IP Address"};
    PFLong loadingSleepTime{"Loading Sleep Time", 0, 0, 1000, "Milliseconds"};

    PFLong multiplayerEnumType{"Multiplayer Enum Type", 1, 0, 1, "0=LAN, 1=Internet"};
    PFLong multiplayerSortType{"Multiplayer Sort Type", 0, 0, 1, "0=ascending, 1=descending"};
    PFString filterFirstOperand{"Multiplayer filter first operand"};
    PFString filterOperator{"Multiplayer filter operator"};
    PFString filterSecondOperand{"Multiplayer filter second operand"};
    PFBool filterPasswordServers{"Multiplayer filter password servers", false};
    PFBool autoRetrieveServers{"Multiplayer auto retrieve servers", true};
    PFString filterListText{"Multiplayer filter", "", "Names, each followed by a blank"};
    PFBool buddyListAnnounce{"Buddy List Announce", false, "No effect"};
    PFBool spectatorMode{"Spectator Mode", false};
    PFString spectateVehicle{"Spectate Vehicle"};
    PFBool autoscrollChat{"Autoscroll Chat", true};
    PFBool allowChatInCar{"Allow Chat In Car", true};
    PFLong leaveJoinMessages{"Leave/Join Messages", 3, 0, 3, "Bits: 1=on screen, 2=chat"};
    PFBool displayLaggyLabels{"Display Laggy Labels", true};
    PFBool showSeating{"Show Seating", true,
                       "Show vehicle seating and status (driver/passenger/spectator) when vehicle labels are "
                       "on"};

    PFString defaultGameName{"Default Game Name"};
    PFString joinPassword{"Join Password"};
    PFString motd{"MOTD"};
    PFLong maxMPPlayers{"Max MP Players", 20, 2, 104};
    PFBool announceHost{"Announce Host", true};
    PFBool announceAllowed{"Announce Allowed", true};
    PFBool postResults{"Post Results", true};
    PFBool inDevelopment{"In developement", false};
    PFBool enforceRealName{"Enforce Real Name", false};
    PFBool lessenRestrictions{"Lessen Restrictions", false};
    PFBool uniqueVehicleCheck{"Unique Vehicle Check", false};
    PFBool driverSwapSetups{"Driver Swap Setups", true};
    PFBool allowSpectators{"Allow Spectators", true};
    PFBool allowPassengers{"Allow Passengers", true};
    PFBool allowHotswaps{"Allow Hotswaps", true};
    PFBool allowSpectatorChat{"Allow Spectator Chat", true};
    PFBool allowPassengerChat{"Allow Passenger Chat", true};
    PFBool enableAutodownloads{"Enable Autodownloads", true, "No effect"};
    PFBool allowAIToggle{"Allow AI Toggle", true};
    PFBool mustBeStopped{"Must Be Stopped", false};
    PFLong closedQualifySessions{"Closed Qualify Sessions", 0, 0, 2, "0=open, 1=joiners wait, 2=closed"};
    PFLong closedRaceSessions{"Closed Race Sessions", 1, 0, 2, "0=open, 1=joiners wait, 2=closed"};
    PFLong minimumAI{"Minimum AI", 0, 0, 104};
    PFLong maximumAI{"Maximum AI", 32, 0, 104};
    PFLong clientFuelVisible{"Client Fuel Visible", 0, 0, 3, "Bits: 1=on clients, 2=on the server"};
    PFFloat pitSpeedOverride{"Pit Speed Override", 0, 0, 260, "Meters per second, 0=none"};
    PFLong raceClientWait{"Race Client Wait", 60, 0, 255, "Seconds"};
    PFBool autoExit{"Auto Exit", false};
    PFBool testDay{"Test Day", false};
    PFLong practice1Time{"Practice 1 Time", 20, 0, 165, "Minutes, 0=track default"};
    PFLong qualifyingTime{"Qualifying Time", 10, 0, 165, "Minutes, 0=track default"};
    PFLong qualifyingLaps{"Qualifying Laps", 255, 0, 255, "255=unlimited"};
    PFLong warmupTime{"Warmup Time", 5, 0, 165, "Minutes, 0=track default"};
    PFLong rcRankType{"RC Rank Type", 0, 0, 3, "0=none, 1=overall, 2=series, 3=vehicle; no effect"};
    PFFloat rcRankMinimum{"RC Rank Minimum", 0, 0, 0.99f, "No effect"};
    PFFloat rcRankMaximum{"RC Rank Maximum", 1, 0.01f, 1, "No effect"};

    PFLong allowedTractionControl{"Allowed Traction Control", 3, 0, 3, "max level 0-3"};
    PFLong allowedAntilockBrakes{"Allowed Antilock Brakes", 2, 0, 2, "max level 0-2"};
    PFLong allowedStabilityControl{"Allowed Stability Control", 2, 0, 2, "max level 0-2"};
    PFLong allowedAutoShift{"Allowed Auto Shift", 3, 0, 3, "max level 0-3"};
    PFLong allowedAutoClutch{"Allowed Auto Clutch", 1, 0, 1, "max level 0-1"};
    PFLong allowedInvulnerability{"Allowed Invulnerability", 0, 0, 1, "max level 0-1"};
    PFLong allowedOppositeLock{"Allowed Opposite Lock", 1, 0, 1, "max level 0-1"};
    PFLong allowedSteeringHelp{"Allowed Steering Help", 2, 0, 3, "max level 0-3"};
    PFLong allowedBrakeHelp{"Allowed Brake Help", 2, 0, 2, "max level 0-2"};
    PFLong allowedSpinRecovery{"Allowed Spin Recovery", 1, 0, 1, "max level 0-1"};
    PFLong allowedAutoPit{"Allowed Auto Pit", 1, 0, 1, "max level 0-1"};
    PFLong allowedAutoLift{"Allowed Auto Lift", 1, 0, 1, "max level 0-1"};
    PFLong allowedAutoBlip{"Allowed Auto Blip", 1, 0, 1, "max level 0-1"};
    PFLong forcedDrivingView{"Forced Driving View", 0, 0, 4,
                             "0=no restrictions on driving view, 1=cockpit/tv cockpit/nosecam only, "
                             "2=cockpit/nosecam only, 3=cockpit only, 4=tracksides"};

    PFString adminPassword{"Admin Password"};
    PFString superAdminPassword{"SuperAdminPassword"};
    PFLong adminFunctionality{"Admin Functionality", 1, 0, 3,
                              "0=others never vote, 1=not while an administrator is present, 2=an "
                              "administrator's vote wins, 3=normal vote, an administrator's call wins"};
    PFLong allowAnyEvent{"Allow Any Event", 1, 0, 2,
                         "0=no votes for tracks, 1=tracks of the rotation, 2=any track"};
    PFLong votePercentageAddAI{"Vote Percentage Add AI", 50, 0, 100};
    PFLong votePercentageNextSession{"Vote Percentage Next Session", 60, 0, 100};
    PFLong votePercentageOther{"Vote Percentage Other", 70, 0, 100};
    PFLong voteMinVoters{"Vote Min Voters", 2, 1, 104};
    PFLong voteMaxRaceRestarts{"Vote Max Race Restarts", 1, 0, 1000};
    PFBool pauseWhileZeroPlayers{"Pause While Zero Players", true};
    PFLong allowHotlapCompletion{
        "Allow Hotlap Completion", 0, 0, 63,
        "Bits: 1=test day and practice 1, 2-8=practice 2-4, 16=qualifying, 32=warmup"};
    PFLong delayBetweenSessions{"Delay Between Sessions", 30, 0, 1000000, "Seconds"};
    PFLong delayAfterRace{"Delay After Race", 30, 0, 1000000, "Seconds, added to the delay between sessions"};
    PFLong serverSessionEndTimeout{"Server Session End Timeout", 300, 0, 1000000, "Seconds"};

    PFFloat extrapolationTime{"Extrapolation Time", 2, 0, 1e9f,
                              "Extrapolation time (in seconds) before car disappears"};
    PFFloat pathPrediction{"Path Prediction", 1, 0, 1};
    // The limits of the two springs keep them stable in steps of 0.02 s.
    PFFloat positionSpring{"Position Spring", 12, 0, 1000,
                           "Position spring at 1000ms latency (lower latencies have stronger springs, higher "
                           "latencies have same springs)"};
    PFFloat orientationSpring{"Orientation Spring", 8, 0, 1000, "Orientation spring at 1000ms latency"};
    PFFloat dampingMultiplier{"Damping Multiplier", 1, 0, 100,
                              "1.0 = critical damping, higher values are overdamped, lower values are "
                              "underdamped and not recommended"};
    PFFloat collisionFadeThresh{"Collision Fade Thresh", 0.7f, 0, 60, "Seconds"};
    PFFloat driverHotswapDelay{"Driver Hotswap Delay", 5, 0, 60, "Seconds"};
    PFBool reportMismatches{"Report Mismatches", false, "No effect"};
    PFLong mismatchResponse{"Mismatch Response", 0, 0, 3, "No effect"};

  private:
    const std::array<const PFLong*, aidCount> allowedAids{
        &allowedTractionControl, &allowedAntilockBrakes,  &allowedStabilityControl, &allowedAutoShift,
        &allowedAutoClutch,      &allowedInvulnerability, &allowedOppositeLock,     &allowedSteeringHelp,
        &allowedBrakeHelp,       &allowedSpinRecovery,    &allowedAutoPit,          &allowedAutoLift,
        &allowedAutoBlip};
};
inline MPFile* mpFile = nullptr;
