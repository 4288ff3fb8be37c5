// The table of the player profile's settings: one entry a line, in the order of the file. An entry is named
// after its key ("Tire Wear Multiplier": tireWearMultiplier).
#pragma once

#include <array>

#include "game/settings/settings.h"

enum ProfileMode : int32_t { currentMode, grandPrixMode, championshipMode, multiplayerMode, replayMode };
inline constexpr int gameModeCount = 5;

// The settings of which every game mode has a value of its own. The set of `currentMode` is the one in use.
struct GameModeSettings {
    explicit GameModeSettings(ProfileMode gameMode);

    const ProfileMode mode;
    const std::string prefix;  // the beginning of this mode's keys: "CURNT ", "GPRIX ", ...

    PFDataSeparator heading{prefix + "GAME OPTIONS"};
    PFLong failureRate{prefix + "Failure Rate", 1, 0, 3, "0=off, 1=normal, 2=time scaled, 3=scripted"};
    PFLong numQualSessions{prefix + "Num Qual Sessions", 0, 0, 4};
    PFLong numRaceSessions{prefix + "Num Race Sessions", 1, 0, 4};
    PFLong reconnaissance{prefix + "Reconnaissance", 0, 0, 1, "Reconnaissance laps before the race"};
    PFLong gridWalkthrough{prefix + "Grid Walkthrough", 0, 0, 1};
    PFLong formationLap{prefix + "Formation Lap", 3, 0, 4,
                        "0=standing start, 1=formation lap and standing start, 2=rolling start, 3=as the "
                        "track says, 4=fast rolling start"};
    PFFloat unsportsmanlikeSensitivity{prefix + "Unsportsmanlike Sensitivitity", 1.5f, 0.1f, 10};
    PFBool safetyCarCollidable{prefix + "Safety Car Collidable", true};
    PFFloat safetyCarThreshold{prefix + "Safety Car Thresh", 1, 0, 10,
                               "How easily a blocked track calls out the safety car"};
    PFLong flagRules{prefix + "Flag Rules", 2, 0, 2, "0=none, 1=penalties only, 2=also full-course yellows"};
    PFLong blueFlags{prefix + "BlueFlags", 7, 0, 7, "0-6=how strict, 7=as the track says"};
    PFLong weather{prefix + "Weather", 3, 0, 6,
                   "0=sun, 1=clouds, 2=rain, 3=default, 4=your own plan, 5=scripted, 6=changing"};
    PFBool timeScaledWeather{prefix + "TimeScaledWeather", true, "Weather follows the session's time scale"};
    PFLong raceStartingTime{prefix + "RaceStartingTime", 840, -3, 1439,
                            "Minutes after midnight; -1=as the track says, -2=random daytime, -3=random"};
    PFLong raceTimeScale{prefix + "RaceTimeScale", 5, -1, 60,
                         "-1=by race percentage, 0=none, 1=normal, else factor"};
    PFLong privateQualifying{prefix + "PrivateQualifying", 2, 0, 2, "0=off, 1=on, 2=as the track says"};
    PFLong privatePractice{prefix + "PrivatePractice", 0, 0, 1};
    PFLong parcFerme{prefix + "ParcFerme", 3, 0, 3, "0=off, 1-2=on, 3=as the track says"};
    PFLong aiDriverStrength{prefix + "AI Driver Strength", 95, 10, 120, "Percent"};
    PFLong freeSettings{prefix + "FreeSettings", -1, -1, 255,
                        "Free under parc ferme: 1=steering lock, 2=brake pressure, 4=fuel, 8=fuel strategy, "
                        "16=tires, 32=brake bias, 64=front wing, 128=engine, -1=as the track says"};
    PFLong damageMultiplier{prefix + "Damage Multiplier", 50, 0, 200, "Percent"};
    PFLong raceFinishCriteria{prefix + "Race Finish Criteria", 1, -2, 3,
                              "-2=% of laps, -1=% of time, 0=% of both, 1=laps, 2=time, 3=laps and time"};
    PFLong raceLaps{prefix + "Race Laps", 5, 0, 1500, "0=no limit"};
    PFLong raceTime{prefix + "Race Time", 120, 0, 1440, "Minutes, 0=no limit"};
    PFFloat raceLength{prefix + "Race Length", 0.1f, 0.05f, 2, "Fraction of the full distance"};
    PFLong opponents;
    PFLong fuelConsumptionMultiplier{prefix + "Fuel Consumption Multiplier", 1, 0, 7,
                                     "0=off, 1=normal, else factor"};
    PFLong tireWearMultiplier{prefix + "Tire Wear Multiplier", 1, 0, 7, "0=off, 1=normal, else factor"};
    PFLong speedCompensation{prefix + "Speed Compensation", 0, 0, 5, "Strength, 0=off"};
    PFLong crashRecovery{prefix + "CrashRecovery", 1, 0, 3,
                         "0=none, 1=artificially keep cars on track, 2=flip cars upright, 3=both"};
    PFLong reconPitOpen{prefix + "Recon Pit Open", 120, 0, 1275, "Seconds"};
    PFLong reconPitClosed{prefix + "Recon Pit Closed", 60, 0, 1275, "Seconds"};
    PFString allowedVehicles{prefix + "Allowed Vehicles", "", "Vehicle filter"};
};

struct ProfileSettings {
    ProfileSettings();

    SettingsList settings{SettingsList::openStart};

    std::array<GameModeSettings, gameModeCount> mode{
        GameModeSettings(currentMode), GameModeSettings(grandPrixMode), GameModeSettings(championshipMode),
        GameModeSettings(multiplayerMode), GameModeSettings(replayMode)};

    PFDataSeparator sessionHeading{"SESSION"};
    PFLong settingsType{"Settings Type", grandPrixMode, 0, 4,
                        "1=grand prix, 2=championship, 3=multiplayer, 4=replay"};
    PFLong basicRules{"Basic Rules", 2, 0, 2, "0=custom, 1=casual, 2=strict"};
    PFLong championshipBasicRules{"Championship Basic Rules", 1, 0, 4};
    PFLong difficulty{"Difficulty", 3, 0, 5,
                      "0=custom, 1=beginner, 2=novice, 3=intermediate, 4=professional, 5=veteran"};
    PFLong startingPos{"Starting Pos", 0, 0, 104, "0=random"};
    PFBool runPractice1{"Run Practice1", true};
    PFBool runPractice2{"Run Practice2", false};
    PFBool runPractice3{"Run Practice3", false};
    PFBool runPractice4{"Run Practice4", false};
    PFBool runWarmup{"Run Warmup", false};
    PFLong practice1StartingTime{"Practice1StartingTime", -1, -3, 1439,
                                 "Minutes after midnight; -1=default, -2=random daytime, -3=random"};
    PFLong qualifyingStartingTime{"QualifyingStartingTime", -1, -3, 1439};
    PFLong warmupStartingTime{"WarmupStartingTime", -1, -3, 1439};
    PFLong practiceLength{"practice length", 120, 0, 1440, "Minutes, 0=default"};
    PFLong qualifyingLength{"qualifying length", 120, 0, 1440, "Minutes, 0=default"};
    PFLong qualifyingLaps{"qualifying laps", 3, 2, 255, "2=default"};
    PFLong warmupLength{"warmup length", 120, 0, 1440, "Minutes, 0=default"};
    PFBool fixedSetups{"Fixed Setups", false};
    PFBool fixedAISetups{"Fixed AI Setups", false};
    PFBool fixedUpgrades{"Fixed Upgrades", false};
    PFBool autoChangeOpponentList{"Auto-change Opponent List", true};
    PFLong disableDisqualificationTriggers{"Disable Disqualification Triggers", 0, 0, 1};
    PFBool noAIControl{"No AI Control", false, "The AI never takes over the player's vehicle"};
    PFFloat vehicleRemoval{"Vehicle Removal", 30, 0, 1e9f, "Seconds"};
    PFFloat debrisRemoval{"Debris Removal", 30, 0, 1e9f, "Seconds"};
    PFFloat partsDuration{"Parts Duration", 1000, 0, 1e9f, "Seconds"};
    PFLong startTypeOverride{
        "Start Type Override", 0, 0, 15,
        "Bits: 1=standing start gets a formation lap, 2=formation lap becomes a standing "
        "start, 8=rolling start becomes a fast one"};
    PFBool pitCountdownMessage{"Pit Countdown Message", true};
    PFLong timeRemainingMessages{"Time Remaining Messages", 300, 0, 3600, "Interval in seconds, 0=off"};
    PFFloat safetyCarSeverity{"Safety Car Severity", 0, 0, 10, "Multiplier, 0=off"};
    PFLong doubleFileRestarts{"Double File Restarts", -1, -1, 1500,
                              "-1=as the track says, 0=off, else laps that must remain"};
    PFLong luckyDog{"Lucky Dog", -1, -1, 3, "-1=as the track says, bits: 1=ovals, 2=road courses"};
    PFFloat speedCompensationRange{"Speed Compensation Range", 0.25f, 0, 1e5f,
                                   "Up to 2 a fraction of the lap, above it meters"};
    PFFloat stalenessLimit{"Multiplayer Staleness Limit", 1, 0, 60, "Seconds"};
    PFString vehicleFilter{"Vehicle Filter", "", "Of the current mod"};

    PFDataSeparator aidsHeading{"DRIVING AIDS"};
    PFLong throttleControl{"Throttle Control", 2, 0, 3, "0=off, 1=low, 2=medium, 3=high"};
    PFLong antilockBrakes{"Antilock Brakes", 2, 0, 2, "0=off, 1=low, 2=high"};
    PFLong stabilityControl{"Stability Control", 1, 0, 2, "0=off, 1=low, 2=high"};
    PFLong shiftMode{"Shift Mode", 3, 0, 3, "0=off, 1=upshifts, 2=downshifts, 3=on"};
    PFLong autoClutch{"Auto Clutch", 1, 0, 1};
    PFLong invulnerability{"Invulnerability", 1, 0, 1};
    PFLong oppositeLock{"Opposite Lock", 0, 0, 1};
    PFLong steeringHelp{"Steering Help", 1, 0, 3, "0=off, 1=low, 2=high, 3=full"};
    PFLong brakeHelp{"Brake Help", 0, 0, 2, "0=off, 1=low, 2=high"};
    PFLong spinRecovery{"Spin Recovery", 0, 0, 1};
    PFLong autopit{"Autopit", 0, 0, 1};
    PFLong autoLift{"Auto Lift", 1, 0, 1, "Throttle lift on manual upshifts"};
    PFLong autoBlip{"Auto Blip", 1, 0, 1, "Throttle blip on manual downshifts"};
    PFLong repeatShifts{"Repeat Shifts", 3, 0, 5};
    PFLong holdClutchOnStart{"Hold Clutch On Start", 1, 0, 1};
    PFFloat manualShiftOverrideTime{"Manual Shift Override Time", 0.6f, 0, 100, "Seconds"};
    PFFloat autoShiftOverrideTime{"Auto Shift Override Time", 1, 0, 100, "Seconds"};
    PFBool holdBrakes{"Hold Brakes", true};
    PFBool onboardBrakeBias{"Onboard Brake Bias", true, "Allow changes of the brake bias while driving"};
    PFBool onboardBoost{"Onboard Boost", true, "Allow changes of the engine boost while driving"};
    PFBool autoDownshiftBySpeed{"Auto Downshift By Speed", true};

    PFDataSeparator modelHeading{"VEHICLE MODEL"};
    PFBool oldTireModel{"Old Tire Model", false, "Slip curves in place of the rigid ring"};
    PFBool tgmDisplay{"TGM Display", false};
    PFBool alwaysRebuildCollision{
        "Always Rebuild Collision", false,
        "Build collision database everytime tracks are loaded (for development purposes)"};
    PFFloat headPhysics{"Head Physics", 0.5f, 0, 1, "Fraction of head movement shown in the cockpit"};
    PFFloat headRotation{"Head Rotation", 0.5f, 0, 1, "Fraction of head rotation shown in the cockpit"};
    PFLong miscellaneous{"Miscellaneous", 0, 0, 9999};

    PFDataSeparator aiHeading{"AI"};
    PFFloat aiAggression{"AI Aggression", 0.1f, 0, 1};
    PFFloat aiLimiter{"AI Limiter", 1, 0, 1};
    PFFloat aiMistakes{"AI Mistakes", 0, 0, 10};
    PFLong aiPowerCalibration{
        "AI Power Calibration", 7, 0, 7,
        "Adjustments with AI strength (0=none, or add the following: 1=power, 2=gearing, 4=fuel)"};
    PFLong autoLineSmooth{"Auto Line Smooth", 0, 0, 3,
                          "1 = fastest line, 2 = inside/outside, 3 = fastest and inside/outside"};
    PFBool autocalibrateAIMode{"Autocalibrate AI Mode", false, "Learn the track"};
    PFLong aiControlsDriver{"AI Controls Driver", 0, 0, 15, "One bit per driver"};

    PFDataSeparator pitHeading{"PIT AND GARAGE"};
    PFBool smartPitcrew{"Smart Pitcrew", true};
    PFLong pitcrewDetail{"Pitcrew Detail", 2, 0, 3, "0=off, 1=own, 2=with shadows, 3=also of other vehicles"};
    PFBool pitstopDescription{"Pitstop Description", true};
    PFBool relativeFuelStrategy{"Relative Fuel Strategy", true, "Pitstop fuel is the amount to add"};
    PFLong raceStintOffset{"Race Stint Offset", 0, -10, 10, "Laps"};
    PFBool findDefaultSetup{"Find Default Setup", true};
    PFBool relevantSetupsOnly{"Relevant Setups Only", true};
    PFBool horizontalTireTemps{"Horizontal Tire Temps", false};
    PFLong keepReceivedSetups{"Keep Received Setups", 2, 0, 2, "0=off, 1=emptied after the session, 2=kept"};
    PFLong numberRaceResults{
        "Number Race Results", 10, 0, 10000,
        "How many results files of each kind of session are kept; older ones are deleted"};
    PFBool disconnectedResults{"Disconnected Results", true};
    PFBool multiSessionResults{"Multi-session Results", false};

    PFDataSeparator driverHeading{"DRIVER"};
    PFString playerName{"Player Name"};
    PFString playerNick{"Player Nick"};
    PFLong uniqueID{"Unique ID", 0, -32768, 32767};
    PFString birthDate{"Birth Date"};
    PFString location{"Location"};
    PFString nationality{"Nationality"};
    PFString helmet{"Helmet"};
    PFString originalDriver{"Original Driver"};
    PFString gameDescription{"Game Description", "", "Mod file"};
    PFString gameVersion{"Game Version"};
    PFString season{"Season"};
    PFString sceneFile{"Scene File"};
    PFString sceneDescription{"Scene Description"};
    PFString aiDatabaseFile{"AI Database File"};
    PFString vehicleFile{"Vehicle File"};
    PFString team{"Team"};
    PFString playerLivery{"Player Livery"};

    PFDataSeparator menuHeading{"MENUS"};
    PFString showroom{"Showroom", "Vview.scn"};
    PFBool displayTrackStats{"Display Track Stats", true};
    PFBool displayDriverStats{"Display Driver Stats", false};
    PFLong uiState{"UI State", 0, 0, 3, "Lists in place of carousels: 1=vehicles, 2=tracks"};
    PFLong uiBackgroundAnimation{"UI Background Animation", 1, 0, 1};
    PFString optionsDir{"Options Dir", "UIDATA\\"};
    PFString optionsFile{"Options File", "ui.osc"};
    std::array<PFString, 12> quickChat;  // "Quick Chat #1" to "Quick Chat #12"
    PFString monitorAIPostfix{"Monitor AI Postfix", " (AI)"};
    PFString monitorAdminPostfix{"Monitor Admin Postfix", " (admin)"};
    PFLong playMovies{"Play Movies", 1, 0, 1};
    PFFloat menuVolume{"Menu Volume", 1, 0, 1, "Clicks"};
    PFBool chatColors{"Chat Colors", true};
    PFLong exitMenu{"Exit Menu", 1, 0, 2, "0=never, 1=race only, 2=always"};
    PFLong noRaceRestart{"No Race Restart", 1, 0, 1, "0=leaving for the menus restarts the race"};
    PFBool preRaceMovie{"Pre-race Movie", true};
    PFString alertSound{"Alert Sound", "alert.wav", "Somebody joins the multiplayer game"};

    PFDataSeparator unitsHeading{"UNITS"};
    PFLong measurementUnits{"Measurement Units", 0, 0, 1, "0=metric, 1=imperial"};
    PFBool speedUnits{"Speed Units", true, "0=mph, 1=km/h"};
    PFLong damperUnits{"Damper Units", 0, 0, 1, "0=setting, 1=rate"};

    PFDataSeparator graphicsHeading{"GRAPHICS"};
    PFLong basicDisplay{"Basic Display", 3, 0, 5, "0=custom, 1=basic, 2=normal, 3=high, 4=ultra, 5=auto"};
    PFLong trackDetail{"Track Detail", 2, 0, 3, "0=low, 1=medium, 2=high, 3=full"};
    PFLong playerDetail{"Player Detail", 3, 0, 3, "0=low, 1=medium, 2=high, 3=full"};
    PFLong opponentDetail{"Opponent Detail", 2, 0, 3, "0=low, 1=medium, 2=high, 3=full"};
    PFLong textureDetail{"Texture Detail", 3, 0, 3, "0=low, 1=medium, 2=high, 3=full"};
    PFLong playerTextureOverride{"Player Texture Override", -1, -1, 3, "-1=as the vehicle detail"};
    PFLong opponentTextureOverride{"Opponent Texture Override", -1, -1, 3, "-1=as the vehicle detail"};
    PFBool loadOpponentCockpits{"Load Opponent Cockpits", false};
    PFFloat garageDetail{"Garage Detail", 0.5f, 0.01f, 10, "Level-of-detail multiplier in garages"};
    PFLong textureFilter{"Texture Filter", 1, 0, 5,
                         "Texture Filtering level: 0 = bilinear, 1 = trilinear, 2 = X2 AF, 3 = X4 AF, 4 = X8 "
                         "AF, 5 = X16 AF"};
    PFLong mipMapping{"MIP Mapping", 1, 0, 1};
    PFLong compressedTextures{"Compressed Textures", 0, 0, 1};
    PFLong shadows{"Shadows", 3, 0, 4, "0=off, 1=low, 2=medium, 3=high, 4=max"};
    PFBool shadowBlur{"Shadow Blur", true};
    PFLong specialFX{"Special FX", 3, 0, 4, "0=off, 1=low, 2=medium, 3=high, 4=full"};
    PFBool sunOcclusion{"Sun Occlusion", true};
    PFBool rainDrops{"Rain Drops", true};
    PFBool griplineSystem{"Gripline System", true};
    PFBool roadReflections{"Road Reflections", true};
    PFBool environmentReflections{"Environment Reflections", true};
    PFBool windAndCrowdMotion{"Wind and Crowd Motion", true};
    PFBool fullTireShader{"Full Tire Shader", true};
    PFFloat tireGroundOffset{"Tire Ground Offset", 0, -1, 1, "Meters"};
    PFLong maxHeadlights{"Max Headlights", 20, 0, 105};
    PFLong maxVisibleVehicles{"Max Visible Vehicles", 20, 6, 105};
    PFLong extraVisibleVehicles{"Extra Visible Vehicles", 105, 0, 105,
                                "Extra vehicles shown in non-driving situations"};
    PFLong autoDetailFramerate{"Auto Detail Framerate", 0, 0, 150, "0=off"};
    PFFloat maxFramerate{"Max Framerate", 0, 0, 1000, "0=no limit"};
    PFFloat steadyFramerateThresh{"Steady Framerate Thresh", 0, 0, 1, "Seconds"};
    PFFloat synchronizeFrame{"Synchronize Frame", 0, 0, 1};
    PFBool delayVideoSwap{"Delay Video Swap", false};
    PFLong renderOncePerVSync{"Render Once Per VSync", 0, 0, 5,
                              "1 = at most one frame per vsync, by the timer; higher values change nothing"};
    PFLong activeSleepTime{"Active Sleep Time", 0, -1, 250, "Milliseconds, -1=none"};
    PFLong inactiveSleepTime{"Inactive Sleep Time", 25, -1, 250, "Milliseconds, -1=none"};
    PFLong screenshotFileType{"Screenshot File Type", 0, 0, 4, "0=default (jpg), 1=bmp, 2=jpg, 3=png, 4=dds"};
    PFLong loadingBarColor{"Loading Bar Color", 0xFF9900, 0, 0xFFFFFF};

    PFDataSeparator effectsHeading{"EFFECTS"};
    PFFloat vehicleFlowRadius{"Vehicle Flow Radius", 4, 0, 100, "Meters"};
    PFFloat vehicleFlowOffset{"Vehicle Flow Offset", 3.1f, -100, 100, "Meters"};
    PFBool engineEmitterFlow{"Engine Emitter Flow", true};
    PFBool tireEmitterFlow{"Tire Emitter Flow", true};
    PFBool smokeFlow{"Smoke Flow", true};
    PFLong rainsprayFlow{"Rainspray Flow", 3, 0, 3, "1=around the viewed vehicle, 2=the others, 3=both"};
    PFLong sparkFlow{"Spark Flow", 3, 0, 3, "1=around the viewed vehicle, 2=the others, 3=both"};
    PFLong overlayZBias{"Overlay Z Bias", 10, 0, 50};
    PFFloat backfireAnimSpeed{"Backfire Anim Speed", 30, 0, 1000, "Frames per second"};
    PFFloat heatFXFadeSpeed{"Heat FX Fade Speed", 30, 0, 1000, "Meters per second"};
    PFFloat cockpitVibrationFreq1{"Cockpit Vibration Freq1", 23, 0, 1000};
    PFFloat cockpitVibrationFreq2{"Cockpit Vibration Freq2", 37, 0, 1000};
    PFFloat cockpitVibrationMult1{"Cockpit Vibration Mult1", 1, 0, 100, "Position"};
    PFFloat cockpitVibrationMult2{"Cockpit Vibration Mult2", 1, 0, 100, "Rotation"};
    PFFloat carVibrationMult1{"Car Vibration Mult1", 1, 0, 100, "Position"};
    PFFloat carVibrationMult2{"Car Vibration Mult2", 1, 0, 100, "Rotation"};

    PFDataSeparator viewHeading{"VIEW"};
    PFLong startingView{"Starting View", 1, 0, 1004,
                        "0=TV cockpit, 1=cockpit, 2=nose, 3=swingman, 4=trackside, from 5=onboard"};
    PFLong spectatorStartingView{"Spectator Starting View", 4, 0, 1004};
    PFBool autoSkipGaragedVehicles{"Auto Skip Garaged Vehicles", false};
    PFLong verticalFOVDegrees{"Vertical FOV Degrees", 10, 10, 100, "10=the camera's own"};
    PFLong steeringWheel{"Steering Wheel", 0, 0, 3, "0=on, 1=fixed, 2=off, 3=no arms"};
    PFLong partialCockpitView{"Partial Cockpit View", 0, 0, 3, "2=front wheels only, 3=also suspension"};
    PFFloat glanceRate{"Glance Rate", 1, 0, 100};
    PFFloat glanceAngle{"Glance Angle", 0.785f, 0, 3.15f, "Radians"};
    PFFloat lookUpDownAngle{"Look Up/Down Angle", 0.5f, -1.6f, 1.6f, "Radians"};
    PFFloat lookRollAngle{"Look Roll Angle", 0.5f, -1.6f, 1.6f, "Radians"};
    PFFloat lookaheadAngle{"Lookahead Angle", 0, 0, 1, "Radians"};
    PFFloat leanaheadAngle{"Leanahead Angle", 0, 0, 1, "Radians"};
    PFFloat exaggerateYaw{"Exaggerate Yaw", 0, -10, 10};
    PFFloat seatAdjustmentAft{"Seat Adjustment Aft", 0, -1, 1, "Meters"};
    PFFloat seatAdjustmentUp{"Seat Adjustment Up", 0, -1, 1, "Meters"};
    PFFloat seatPitch{"Seat Pitch", 0, -90, 90, "Degrees"};
    PFFloat seatYaw{"Seat Yaw", 0, -90, 90, "Degrees"};
    PFFloat seatRoll{"Seat Roll", 0, -90, 90, "Degrees"};
    PFLong rearview{"Rearview", 1, 0, 3, "0=off, 1=center and side, 2=center only, 3=side only"};
    PFBool allowRearviewInSwingman{"Allow Rearview In Swingman", false};
    PFBool virtualRearviewInCockpit{"Virtual Rearview In Cockpit", false};
    PFFloat rearviewWidth{"Rearview Width", 90, 1, 179, "Degrees"};
    PFFloat rearviewHeight{"Rearview Height", 12, 1, 179, "Degrees"};
    PFBool rearviewIndependent{"Rearview Independent", false};
    PFBool rearviewCull{"Rearview Cull", true};
    PFFloat rearviewFrontClip{"Rearview_Front_Clip", 0, 0, 1e5f, "0=the view's own"};
    PFFloat rearviewBackClip{"Rearview_Back_Clip", 0, 0, 1e5f, "0=the view's own"};
    PFBool rearviewParticles{"Rearview Particles", true};
    PFLong movingRearview{"Moving Rearview", 3, 0, 7,
                          "0=off, bits: 1=position follows the mirror, 2=so do direction and zoom, "
                          "4=keeps the head-tracking offset"};
    PFLong selfInTVRearview{"Self In TV Rearview", 1, 0, 15};
    PFLong selfInCockpitRearview{"Self In Cockpit Rearview", 1, 0, 15};
    PFFloat mirrorAdjustmentHoriz{"Mirror Adjustment Horiz", 0, -3.15f, 3.15f};
    PFFloat mirrorAdjustmentVert{"Mirror Adjustment Vert", 0, -3.15f, 3.15f};
    PFFloat mirrorPhysicalX{"Mirror Physical X", 0, -10, 10};
    PFFloat mirrorPhysicalY{"Mirror Physical Y", 0, -10, 10};
    PFFloat mirrorPhysicalZ{"Mirror Physical Z", 0, -10, 10};
    PFFloat leftMirrorHoriz{"Left Mirror Horiz", 0, -3.15f, 3.15f};
    PFFloat leftMirrorVert{"Left Mirror Vert", 0, -3.15f, 3.15f};
    PFFloat leftMirrorSize{"Left Mirror Size", 1, 0.01f, 100};
    PFFloat centerMirrorHoriz{"Center Mirror Horiz", 0, -3.15f, 3.15f};
    PFFloat centerMirrorVert{"Center Mirror Vert", 0, -3.15f, 3.15f};
    PFFloat centerMirrorSize{"Center Mirror Size", 1, 0.01f, 100};
    PFFloat rightMirrorHoriz{"Right Mirror Horiz", 0, -3.15f, 3.15f};
    PFFloat rightMirrorVert{"Right Mirror Vert", 0, -3.15f, 3.15f};
    PFFloat rightMirrorSize{"Right Mirror Size", 1, 0.01f, 100};
    PFBool allowHUDInCockpit{"Allow HUD in cockpit", true};
    PFBool anyCameraHUD{"Any Camera HUD", false};
    PFBool allowLetterboxing{"Allow Letterboxing", true};
    PFFloat logoSeconds{"Logo Seconds", 5, 0, 1e5f};

    PFDataSeparator cameraEditorHeading{"CAMERA EDITOR"};
    PFFloat camedSlowMultiplier{"CAMED_slow_multiplier", 0.1f, -1e8f, 1e8f};
    PFFloat camedMouseXRotationMultiplier{"CAMED_MOUSE_X_ROTATION_MULTIPLIER", 0.02f, -1e8f, 1e8f};
    PFFloat camedMouseYRotationMultiplier{"CAMED_MOUSE_Y_ROTATION_MULTIPLIER", 0.02f, -1e8f, 1e8f};
    PFBool camedMouseRotationRelative{"CAMED_MOUSE_ROTATION_RELATIVE", false};
    PFBool camedMouseYInvert{"CAMED_MOUSE_Y_INVERT", false};
    PFFloat camedAnalogForwardAccel{"CAMED_CAM_ANALOG_FOREWARD_ACCEL", 120, -1e8f, 1e8f};
    PFFloat camedAnalogBackwardAccel{"CAMED_CAM_ANALOG_BACKWARD_ACCEL", 100, -1e8f, 1e8f};
    PFFloat camedAnalogLeftRightAccel{"CAMED_CAM_ANALOG_LEFT_RIGHT_ACCEL", 100, -1e8f, 1e8f};
    PFFloat camedAnalogUpDownAccel{"CAMED_CAM_ANALOG_UP_DOWN_ACCEL", 90, -1e8f, 1e8f};
    PFFloat camedAnalogRXAccel{"CAMED_CAM_ANALOG_RX_ACCEL", 10, -1e8f, 1e8f};
    PFFloat camedAnalogRYAccel{"CAMED_CAM_ANALOG_RY_ACCEL", 10, -1e8f, 1e8f};
    PFFloat camedAnalogRZAccel{"CAMED_CAM_ANALOG_RZ_ACCEL", 10, -1e8f, 1e8f};
    PFFloat camedMaxAnalogForwardSpeed{"CAMED_CAM_MAX_ANALOG_FORWARD_SPEED", 150, -1e8f, 1e8f};
    PFFloat camedMaxAnalogBackwardSpeed{"CAMED_CAM_MAX_ANALOG_BACKWARD_SPEED", 100, -1e8f, 1e8f};
    PFFloat camedMaxAnalogLeftRightSpeed{"CAMED_CAM_MAX_ANALOG_LEFT_RIGHT_SPEED", 75, -1e8f, 1e8f};
    PFFloat camedMaxAnalogUpDownSpeed{"CAMED_CAM_MAX_ANALOG_UP_DOWN_SPEED", 60, -1e8f, 1e8f};
    PFFloat camedMaxAnalogRXSpeed{"CAMED_CAM_MAX_ANALOG_RX_SPEED", 4.5f, -1e8f, 1e8f};
    PFFloat camedMaxAnalogRYSpeed{"CAMED_CAM_MAX_ANALOG_RY_SPEED", 4.5f, -1e8f, 1e8f};
    PFFloat camedMaxAnalogRZSpeed{"CAMED_CAM_MAX_ANALOG_RZ_SPEED", 4.5f, -1e8f, 1e8f};

    PFDataSeparator replayHeading{"REPLAY"};
    PFLong recordReplays{"Record Replays", 1, 0, 1};
    PFLong recordHotlaps{"Record Hotlaps", 1, 0, 1};
    PFLong instantReplayLength{"Instant Replay Length", 20, 10, 180, "Seconds"};
    PFLong replayBaseFidelity{"Replay Base Fidelity", 2, 0, 4, "0=minimum, 1=low, 2=medium, 3=high, 4=full"};
    PFBool fullPlayerReplay{"Full Player Replay", true};
    PFBool saveAllReplaySessions{"Save All Replay Sessions", false};
    PFLong numberTrackReplays{"Number Track Replays", 5, 1, 5000};
    PFBool recordToMemory{"Record To Memory", false};
    PFBool compressReplay{"Compress Replay", true};

    PFDataSeparator soundHeading{"SOUND"};
    PFFloat soundFXVolume{"SoundFX Volume", 1, 0, 1};
    PFFloat engineVolume{"Engine Volume", 1, 0, 1};
    PFFloat engineVolumeReduction{"Engine Volume Reduction", 0, 0, 1,
                                  "0.0-1.0 How much engine volume will be reduced after 53.3 m/s, linearly, "
                                  "until 80 m/s"};
    PFFloat tractionControlVolume{"Traction Control", 1.75f, 0, 16, "Volume multiplier"};
    PFFloat tireVolumeRatio{"Tire Volume Ratio", 1, 0, 4};
    PFFloat playerVolumeRatio{"Player Volume Ratio", 1, 0, 4};
    PFFloat otherVolumeRatio{"Other Volume Ratio", 0.7f, 0, 4};
    PFFloat musicVolume{"Music Volume", 0.35f, 0, 1};
    PFFloat pitVolume{"Pit Volume", 0.5f, 0, 1};
    PFFloat cameraVolume{"Camera Volume", 1, 0, 1};
    PFFloat spotterVolume{"Spotter Volume", 1, 0, 1};
    PFLong spotterDetail{"Spotter Detail", 3, 0, 4, "0=off, 1=low, 2=medium, 3=high, 4=full"};
    PFLong spotterLaptimes{"Spotter Laptimes", 2, 0, 2, "Report laptimes: 0=never 1=non-race 2=always"};
    PFFloat spotterBehind{"Spotter Behind", 10, 0, 100,
                          "Range behind at which spotter may comment on vehicles around you (range ahead is "
                          "40% of this value because those vehicles are easier to see)"};
    PFLong maximumEffects{"Maximum Effects", 32, 1, 128};
    PFLong outputChannels{"Number of output channels", 2, -1, 8,
                          "-1=as the system, 0=headphones, 1=mono, 2=stereo, 3=SRS, 4=4.0, 5=5.1, 6=6.1, "
                          "7=7.1, 8=8.1"};
    PFLong bufferLatency{"Buffer Latency", 4, 1, 100, "Units of 8 ms"};
    PFBool realtimeInMonitor{"Realtime In Monitor", true};
    PFFloat speedOfSound{"Speed Of Sound", 300, 1, 1e5f, "Meters per second"};
    PFFloat reverbMaxDist{"Reverb Max Dist", 13, 2, 20, "Meters"};
    PFFloat reverbWetVolume{"Reverb Wet Volume", 0.75f, 0, 1};
    PFFloat reverbDryVolume{"Reverb Dry Volume", 1, 0, 1};
    PFFloat reverbDecay{"Reverb Decay", 0.2f, 0, 20};
    PFFloat rainVolumeMultiplier{"Rain Volume Multiplier", 0.75f, 0, 1};
    PFFloat thunderVolumeMultiplier{"Thunder Volume Multiplier", 0.75f, 0, 1};
    PFFloat crowdRange{"Crowd Range", 75, 2.5f, 5000, "Volume range parameter"};
    PFFloat crowdShape{"Crowd Shape", 0.75f, 0, 1, "Shape of volume attenuation"};
    PFFloat crowdAmbient{"Crowd Ambient", 2.5f, 0.1f, 1024, "Ambient range where volume is maximum"};
    PFFloat airhornRange{"Airhorn Range", 75, 2.5f, 5000};
    PFFloat airhornShape{"Airhorn Shape", 0.75f, 0, 1};
    PFFloat airhornAmbient{"Airhorn Ambient", 2.5f, 0.1f, 1024};
    PFFloat publicAddressRange{"Public Address Range", 50, 2.5f, 5000};
    PFFloat publicAddressShape{"Public Address Shape", 0.75f, 0, 1};
    PFFloat publicAddressAmbient{"Public Address Ambient", 2.5f, 0.1f, 1024};
    PFFloat pithornRange{"Pithorn Range", 30, 2.5f, 5000};
    PFFloat pithornShape{"Pithorn Shape", 0.45f, 0, 1};
    PFFloat pithornAmbient{"Pithorn Ambient", 1.5f, 0.1f, 1024};
    PFFloat helicopterRange{"Helicopter Range", 400, 2.5f, 5000};
    PFFloat helicopterShape{"Helicopter Shape", 0.5f, 0, 1};
    PFFloat helicopterAmbient{"Helicopter Ambient", 20, 0.1f, 1024};
    PFFloat vehicleScrubbingVolMult{"Vehicle Scrubbing VolMult", 0.0004f, 0, 100, "For each N of tire load"};
    PFFloat vehicleSkiddingVolMult{"Vehicle Skidding VolMult", 0.0008f, 0, 100, "For each N of tire load"};
    PFFloat vehicleSkiddingFreqGrip{"Vehicle Skidding FreqGrip", 0.5f, 0, 100};
    PFFloat vehicleSkiddingFreqSpeed{"Vehicle Skidding FreqSpeed", 0.01f, 0, 100};
    PFFloat vehicleRoadnoiseVolSpeed{"Vehicle Roadnoise VolSpeed", 60, 0, 1000};
    PFFloat vehicleRoadnoiseVolMult{"Vehicle Roadnoise VolMult", 0.000005f, 0, 100,
                                    "For each N of tire load and m/s"};
    PFFloat vehicleRoadnoiseFreqMin{"Vehicle Roadnoise FreqMin", 0.5f, 0, 100};
    PFFloat vehicleRoadnoiseFreqMult{"Vehicle Roadnoise FreqMult", 0.01f, 0, 100};

    PFDataSeparator displayHeading{"ON-SCREEN DISPLAY"};
    PFLong hud{"HUD", 7, 0, 7, "Bits: 1=race stats, 2=tachometer, 4=MFD"};
    PFLong hudRaceStats{"HUD Race Stats", 1, 0, 1};
    PFLong hudTachometer{"HUD Tachometer", 1, 0, 1};
    PFLong hudMFD{"HUD MFD", 1, 0, 7, "0=none, else the page shown first"};
    PFString hudFile{"HUD file", "Ponscreen.ini"};
    PFLong lcdDisplayModes{"LCD Display Modes", 31, 0, 31,
                           "Bits: 1=status, 2=aids, 4=temperatures, 8=race info, 16=standings"};
    PFLong displayIcons{"Display Icons", 2, 0, 3, "0=none, 1=flags, 2=flags and vehicle"};
    PFLong broadcastOverlay{"Broadcast Overlay", 1, 0, 1};
    PFLong automaticPitMenu{"Automatic Pit Menu", 4, 0, 4,
                            "0=never, 1=on pit entry, 2=on entry with the HUD on, 3=on a request, 4=on a "
                            "request with the HUD on"};
    PFLong automap{"Automap", 3, 0, 3, "0=off, 1=race only, 2=non-race only, 3=all sessions"};
    PFLong displayVehicleLabels{"Display Vehicle Labels", 2, 0, 3,
                                "0=never, 1=single player, 2=multiplayer, 3=always"};
    PFLong messageCenterDetail{"Message Center Detail", 3, 0, 3, "0=off"};
    PFBool realtimeSplits{"Realtime Splits", true};
    PFLong standingsFunc{"Standings Func", 0, 0, 2, "0=off, 1=wraparound, 2=autoscroll"};
    PFLong showExtraLap{"Show Extra Lap", -1, -1, 1,
                        "-1=fractional lap, 0=laps completed, 1=lap being driven"};
    PFLong oneLapToGoWarning{"One Lap To Go Warning", 1, 0, 7,
                             "Bits: 1=message, 2=white flag, 4=also in qualifying"};
    PFLong boxOutline{"Box Outline", 0xFF0000, -1, 0xFFFFFF, "-1=off, else RGB color"};
};
