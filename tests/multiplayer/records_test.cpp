// The messages and records of a network game against their bytes, and its command line.
#include <gtest/gtest.h>

#include "../net/loopback.h"
#include "content/catalogue/trackcatalogue.h"
#include "game/events/eventtypes.h"
#include "game/events/locationstate.h"
#include "game/settings/plrfile.h"
#include "multiplayer/messages/wiremessage.h"
#include "multiplayer/netplayerinfo.h"
#include "multiplayer/netsessionsettings.h"
#include "multiplayer/session/launchoptions.h"
#include "racecontrol/racelength.h"
#include "support/session.h"

namespace {

// Compares what the game writes for the wire with bytes spelled out by hand and reads such bytes
// back, so that a layout change shared by writer and reader still fails. The settings tests also
// go through the local files: FillSettings collects from them while a Session is alive, and Apply
// changes them to what a server asks for. The last tests parse launch switches. Padded fills
// fixed-width text fields with zeros; its text must not exceed the size, as the subtraction is
// unsigned.
std::string Padded(std::string text, size_t size) { return text.append(size - text.size(), '\0'); }

NetSessionSettings FillSettings() {
    NetSessionSettings settings;
    settings.serverName = "Club night";
    settings.FillFromLocal();
    return settings;
}

}  // namespace

TEST(RateCode, IsExactForSlowLinesAndRoundsDownAboveThem) {
    constexpr struct {
        // Up to 42 kbps there is a code for each whole value from 10 on, so 14 gives 4. Beyond
        // that codes are shared: 43 falls back to 42, and 1000 returns as 986. Below 10 the code
        // stays 0, and from 8042 on it stays 255.
        int kbps, code, decoded;
    } cases[] = {{0, 0, 10},       {10, 0, 10},       {14, 4, 14},       {42, 32, 42},          {43, 32, 42},
                 {1000, 159, 986}, {8041, 254, 7914}, {8042, 255, 8042}, {INT32_MAX, 255, 8042}};
    for (const auto& [kbps, code, decoded] : cases) {
        EXPECT_EQ(EncodeRateCode(kbps), code) << kbps;
        EXPECT_EQ(DecodeRateCode(uint8_t(code)), decoded) << kbps;
    }
}

TEST(SessionLength, ArrivesAsOneOfThoseThatFitFiveBits) {
    // Large values need not keep their order: 100 arrives as 120, yet 110 as 105. Both ends must
    // therefore use the decoded value, not the one that was set.
    constexpr std::pair<int, int> cases[] = {{0, 0},   {7, 7},    {12, 10},   {15, 15},   {90, 90},
                                             {94, 90}, {95, 105}, {100, 120}, {110, 105}, {165, 165}};
    for (const auto& [sent, received] : cases)
        EXPECT_EQ(DecodeSessionLength(EncodeSessionLength(sent)), received) << sent;
}

TEST(WireMessage, IsStampCodeWordAndPayloadAndNothingElse) {
    GameEvent event;
    event.SetHeader(EventCategory::system, 10, Delivery::reliable, 255, SystemEvent::NetRestart, 1);
    event.Put(0, int8_t(9));
    event.time = 33.5f;
    // The stamp fits a count of 1/4096 s that starts again every 16 s: 33.5 is 1.5 past 32, and
    // 1.5 * 4096 is 0x1800, low byte first.
    const std::string bytes = Hex("00 18  ff 01 50 7d  09");
    EXPECT_EQ(AsNetText(WireMessage(event).GetBytes()), bytes);

    GameEvent read;
    // The 30 is the reader's own time. The short stamp alone can't tell 33.5 from 17.5 or 49.5, so
    // the reader needs a time close by.
    ASSERT_TRUE(WireMessage::Read(AsNetBytes(bytes), 30, read));
    EXPECT_EQ(std::tuple(read.time, read.code, read.Get<int8_t>(0)), std::tuple(33.5f, event.code, 9));
    // The changed code word announces 511 payload bytes and 511 follow, so this message is refused
    // for its size and not because the two disagree.
    const std::string tooLong = Hex("00 18  ff ff 51 7d") + std::string(511, 'x');
    // The others have a byte too many, a header without its announced payload, and less than a
    // header.
    for (const std::string& damaged : {bytes + "x", bytes.substr(0, 6), bytes.substr(0, 3), tooLong})
        EXPECT_FALSE(WireMessage::Read(AsNetBytes(damaged), 30, read)) << damaged.size();
}

TEST(WireMessage, AFullLocationTravelsPacked) {
    GameEvent event, read;
    event.SetHeader(EventCategory::location, 1, Delivery::repeated, 3, LocationEvent::ZipLoc2, 61);
    LocationState state;
    state.position = {100.25f, 3, -700};
    state.Write(event);
    const WireMessage message(event);
    // Fewer bytes than the 61 of the payload alone: building the WireMessage packs the location.
    EXPECT_EQ(message.length, 55u);
    ASSERT_TRUE(WireMessage::Read(message.GetBytes(), 0, read));
    // Read leaves the payload packed, so it has to be unpacked before LocationState can make sense
    // of it.
    UnpackLocationEvent(read);
    EXPECT_EQ(LocationState::Read(read).position, state.position);
}

TEST(NetPlayerInfo, IsAHeaderAloneUntilItHasASlot) {
    NetPlayerInfo info, read;
    info.name = "Ada";
    info.uniqueId = -2;
    info.nationality = 7;
    info.kind = PlayerKind::driver;
    info.adminLevel = 2;
    const std::string header = Padded("Ada", 24) + Hex("fe ff 07 26  00 00 00 00  04");
    EXPECT_EQ(info.Write(), header);

    info.vehicle = {5, "", "red", "plain", {1, 2, 3, 4, 5, 6, 7, 8}};
    // Folder and extension are dropped, which is why the bytes below hold only wren_08.
    info.vehicle.StoreVehicleFileName("Cars\\wren_08.veh");
    const std::string whole = header + "\5" + Padded("wren_08", 20) + Padded("red", 24) +
                              Padded("plain", 24) + Hex("01 02 03 04 05 06 07 08");
    EXPECT_EQ(info.Write(), whole);
    EXPECT_TRUE(read.Read(AsNetBytes(whole)));
    EXPECT_EQ(read, info);
    // The same object is read into again on purpose: a record without a vehicle must clear the one
    // left from the previous read.
    EXPECT_TRUE(read.Read(AsNetBytes(header)));
    EXPECT_EQ(read.vehicle, NetPlayerInfo::VehiclePart());
}

TEST(NetPlayerInfo, APeersRecordIsCutToSizeAndToOneLine) {
    NetPlayerInfo read;
    std::string bytes(NetPlayerInfo::fullSize, 'x');
    // No field here has a closing zero, so the name stops at 23 of its 24 bytes, and the line
    // break becomes a question mark.
    bytes[1] = '\n';
    ASSERT_TRUE(read.Read(AsNetBytes(bytes)));
    EXPECT_EQ(read.name, "x?" + std::string(21, 'x'));
    // The slot byte is 'x' too, and 120 doesn't count as a slot.
    EXPECT_FALSE(read.HasSlot());
    EXPECT_FALSE(read.Read(AsNetBytes(bytes + "x")));
    // A refused record leaves nothing of the earlier one behind.
    EXPECT_EQ(read, NetPlayerInfo());
}

TEST(NetSessionSettings, HoldTheHostsChoicesInTheirBits) {
    Session session;
    GameModeSettings& rules = playerFile->mode[multiplayerMode];
    rules.raceLaps.SetClamped(12);
    rules.raceStartingTime.SetClamped(1439);
    rules.formationLap.SetClamped(4);
    rules.freeSettings.SetClamped(17);
    rules.fuelConsumptionMultiplier.SetClamped(3);
    // Sixty characters leave no room for a closing zero in the field of 60, so the list goes out
    // as \"*\" instead of being cut.
    rules.allowedVehicles.Set(std::string(60, 'W'));
    mpFile->upstreamRatedKBPS.SetClamped(5000);
    mpFile->pitSpeedOverride.SetClamped(20);
    mpFile->clientFuelVisible.SetClamped(2);
    mpFile->forcedDrivingView.SetClamped(3);

    // Filled only after the rules are set, since FillFromLocal reads them and also writes rounded
    // values back, as the checks at the end show.
    const NetSessionSettings settings = FillSettings();
    const std::string bytes = settings.Write();
    // Text fields take 28 + 4 * 32 + 60 = 216 bytes, and the packed numbers the other 32.
    ASSERT_EQ(bytes.size(), 248u);
    EXPECT_EQ(bytes.substr(0, 216), Padded("Club night", 28) + Padded(settings.track, 32) +
                                        Padded(settings.mod, 32) + Padded("1.0", 32) + Padded("", 32) +
                                        Padded("*", 60));
    EXPECT_EQ(bytes.substr(216), Hex("78 60 c0 7f  45 31 43 fc  00 00 00 00  14 31 32 01 e7 ee 88 11 24 fe"
                                     "eb d5 6f  1e 18 0c  bc 02  ec 84"));
    EXPECT_EQ(NetSessionSettings::Read(AsNetBytes(bytes)), settings);
    EXPECT_FALSE(NetSessionSettings::Read(AsNetBytes(bytes.substr(1))));
    EXPECT_EQ(settings.GetAllowedAidsMask(), 3u << 13 | 0x1fdf);

    // The host runs on the rounded values that its clients get. Only its fast rolling start stays: the host
    // tells the clients when that formation lap ends.
    EXPECT_EQ(playerFile->Current().raceStartingTime, 1425);
    EXPECT_EQ(playerFile->Current().formationLap, 4);
    EXPECT_EQ(mpFile->received.practiceMinutes, 20);
}

TEST(NetSessionSettings, APercentageGivesEveryNodeTheSameLaps) {
    Session session;
    GameModeSettings& rules = playerFile->mode[multiplayerMode];
    rules.raceFinishCriteria.SetClamped(-2);
    rules.raceLength.SetClamped(1.234f);
    // The length travels in whole hundredths: 1.234 becomes 123 in the low bits.
    EXPECT_EQ(FillSettings().raceLengthWord, 255u << 22 | 123);
    // The host's own value is rounded as well; otherwise it could work out another number of laps
    // than its clients.
    EXPECT_FLOAT_EQ(rules.raceLength, 1.23f);
    EXPECT_EQ(GetChosenRaceLength().laps, 12);  // 123 % of the track's ten
    EXPECT_EQ(GetChosenRaceLength().minutes, 0);
}

TEST(NetSessionSettings, NameOnlyWhatIsInstalled) {
    Session session;
    NetSessionSettings settings = FillSettings();
    settings.track = "rookmoor";
    EXPECT_FALSE(settings.NamesCurrentTrack());
    // Apply returns nothing on success and the text for the user on failure.
    EXPECT_EQ(settings.Apply(), std::nullopt);
    EXPECT_TRUE(settings.NamesCurrentTrack());
    settings.modVersion.clear();  // as when the host's mod tells none
    EXPECT_TRUE(settings.NamesCurrentTrack());
    // Put back because the message about the missing mod quotes the version.
    settings.modVersion = "1.0";

    settings.track = "..\\Larkfield\\Larkfield";
    EXPECT_EQ(settings.Apply(), "The server's track is not installed: ..\\Larkfield\\Larkfield");
    // The track is still a bad one, so this also shows that the mod is checked before it.
    settings.mod = "other";
    EXPECT_EQ(settings.Apply(), "The server's mod is not installed: other 1.0");
}

TEST(NetSessionSettings, FindAModWhoseNameWasTooLong) {
    const std::string file = "touring_cars_of_the_north_and_south.kvn";
    const Session session(1, [&](StartFolder& folder) {
        folder.Write("Forgeyard/KVN/" + file, "Mod Version = 2\nVehicle Filter = WREN\n");
    });
    NetSessionSettings settings = FillSettings();
    // A field of 32 bytes carries 31 characters, which here loses the extension too. Apply has to
    // find the file by this beginning and then select it under its full name.
    settings.mod = file.substr(0, 31);
    settings.modVersion = "2";
    EXPECT_EQ(settings.Apply(), std::nullopt);
    EXPECT_EQ(playerFile->gameDescription.current, file);
}

TEST(NetSessionSettings, ASeasonKeepsWhatFollowsADot) {
    Session session;
    playerFile->season.Set("Cup 2.0");
    const NetSessionSettings settings = FillSettings();
    // If the part after the dot were taken for an extension, both seasons would shrink to \"Cup
    // 2\" and the difference would go unnoticed.
    playerFile->season.Set("Cup 2.1");
    EXPECT_FALSE(settings.NamesCurrentTrack());
    EXPECT_EQ(settings.Apply(), std::nullopt);
    EXPECT_EQ(playerFile->season.current, "Cup 2.0");
    EXPECT_TRUE(settings.NamesCurrentTrack());
}

TEST(NetSessionSettings, TheUsersOwnSurviveTheMakingOfAProfile) {
    const Session session(1, [](StartFolder&) { playerFile->ParseCommandLine("+profile Newcomer"); });
    EXPECT_EQ(mpFile->upstreamRatedKBPS, 1500);  // the example content's value
}

TEST(LaunchOptions, TellWhomToJoin) {
    constexpr struct {
        const char *line, *address;
        // The switch alone doesn't decide this: +connect with a host and port gives an address,
        // but with the bare word Club it gives a name.
        bool byName;
    } cases[] = {
        {"+connect 10.0.0.1:5000 +skipoptions", "10.0.0.1:5000", false},
        {"+CONNECT kv2://host:77/more", "host:77", false},
        {"+autojoin=\"KV2://Club night\" +x", "Club night", true},
        {"+autojoin=other +connect=Club", "Club", true},
    };
    for (const auto& [line, address, byName] : cases) {
        const LaunchOptions options = LaunchOptions::Parse(line);
        EXPECT_EQ(std::tuple(options.mode, options.joinAddress, options.joinsByName),
                  std::tuple(LaunchOptions::Mode::join, address, byName));
    }
    EXPECT_EQ(WithPort("host", 54297), "host:54297");
    // Port 0 counts as no port and is replaced; any other given port stays.
    EXPECT_EQ(WithPort("host:0", 54297), "host:54297");
    EXPECT_EQ(WithPort("host:77", 54297), "host:77");
}

TEST(LaunchOptions, AServerGoesBeforeAHostAndValuesKeepToTheirLimits) {
    const DataRoot root;
    const LaunchOptions options = LaunchOptions::Parse(
        "+host +dedicated +oneclick +maxplayers 500 +portstart 3000 +queryportstart 2000 +gamename Club "
        "+password \"a secret without an end");
    EXPECT_EQ(options.mode, LaunchOptions::Mode::dedicated);
    EXPECT_EQ(options.serverDisplay, LaunchOptions::oneClick);
    // 500 players are cut to 104, the query port leaves the game port alone, and the unclosed
    // quote runs to the end of the line before the password is cut to 15 characters.
    EXPECT_EQ(std::tuple(options.maxPlayers, options.port, options.gameName, options.password),
              std::tuple(104, 3000, "Club", "a secret withou"));
    EXPECT_EQ(LaunchOptions::Parse("+host +connect x +maxplayers 1").maxPlayers, 2);
    // The command line holds a password, so parsing must not copy it into the trace.
    EXPECT_EQ(root.ReadTrace().find("secret"), std::string::npos);
}
