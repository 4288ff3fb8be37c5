/*
 * Lays out the dedicated server's status page and keeps it up to date with the running session.
 * The constructor builds the controls and keeps pointers to them, and the refresh methods then
 * rewrite their texts. A command button only posts a DedicatedCommand with the selected vehicle's
 * slot index to the server; nothing is carried out here. RefreshStatus is meant to be called
 * often: it returns early until its sampling interval is over, and RefreshRates restarts that
 * interval. The vehicle list and listedSlots are filled in step, so a selected row leads back to
 * its vehicle, on which RefreshButtons bases what may be pressed.
 */
#include "multiplayer/dedicated/statuspage.h"

#include "foundation/text.h"
#include "game/commandline.h"
#include "game/settings/plrfile.h"
#include "multiplayer/browser/serverbrowser.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/dedicated/frontend.h"
#include "multiplayer/dedicated/sessionend.h"
#include "multiplayer/messages/netreceiver.h"
#include "multiplayer/messages/netsender.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/netopponents.h"
#include "multiplayer/session/netvehicles.h"
#include "multiplayer/traffic/throttle.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"

namespace {

// The phase is added in race sessions only. It is an unsigned index here, so a negative phase
// becomes a huge number and, like one past the end of the table, falls back to the first name. The
// joined text is translated as a whole, not in its two parts.
std::string DescribeSession() {
    static constexpr const char* phases[] = {
        " - Before", " - Reconnaissance", " - Walkthrough", " - Formation", " - Countdown",
        " - Green",  " - Yellow",         " - Red",         " - Checkered"};
    if (game->IsSessionSkipped()) return {};
    const int32_t session = game->GetSession();
    const auto phase = size_t(game->GetSessionPhase());
    std::string text(session == SessionNumber::testDay ? "Testing" : Game::GetSessionDisplayName(session));
    if (game->IsRaceSession()) text += phases[phase < std::size(phases) ? phase : 0];
    return TranslateText(text);
}

std::string DescribeTimeLeft() {
    // The added half second makes the cut to whole seconds below round to the nearest one, and a
    // phase that has overrun shows zero instead of a negative time. With 3725.4 s left, 3725.9 is
    // cut to 3725, which reads 1:02:05.
    const double left = std::max(steward->times.phaseEnd + 0.5 - game->GetSimTime(), 0.0);
    // Written as a negation so that a NaN ends here too. Neither that nor a value beyond the range
    // of int may reach the conversion below.
    if (!(left < INT32_MAX)) return {};
    const int seconds = int(left);
    return FormatText("%d:%02d:%02d", seconds / 3600, seconds / 60 % 60, seconds % 60);
}

// Outside races this is the time left, once the session is past its first phase. A race shows the
// time alone until it is green, or throughout when the lap limit is INT16_MAX or more; otherwise
// it shows the leader's laps, with the time in brackets if there is one.
std::string DescribeSessionProgress() {
    const int32_t phase = game->GetSessionPhase(), limit = steward->lapLimit;
    const std::string time = DescribeTimeLeft();
    if (!game->IsRaceSession()) return phase != SessionPhase::before && !game->IsSessionSkipped() ? time : "";
    if (phase < SessionPhase::green || limit >= INT16_MAX) return time;
    const float done = std::clamp(steward->GetLeaderProgress(), 0.f, float(limit));
    // Rounded down to tenths, because the format alone would round up and show the full distance
    // too early: 9.97 of 10 laps reads 9.9/10, not 10.0/10.
    const std::string laps =
        FormatText("%.1f/%d %s", std::floor(done * 10) / 10, limit, TranslateText("laps").c_str());
    return time.empty() ? laps : FormatText("%s (%s)", laps.c_str(), time.c_str());
}

// Whether the vehicle's driver has left a race. The vehicle stays in the list, but there is nobody to remove.
bool HasLeft(const VehicleSlot& slot) { return netComm->vehicles->IsStored(slot.index); }

std::string DescribeVehicle(const VehicleSlot& slot) {
    constexpr float worstShown = 3;  // s
    std::string line = slot.GetDriverName();
    // The -1 for a driver who has left fails the range check below, so his line shows no latency.
    // The same check drops readings above worstShown; 0.045 s reads 45ms.
    const float latency = HasLeft(slot) ? -1 : netComm->GetSlotLatency(slot.index);
    if (slot.GetControlMode() == aiKinematic)
        line = FormatText("%s (AI)", line.c_str());
    else if (latency >= 0 && latency <= worstShown)
        line = FormatText("%s (%dms)", line.c_str(), RoundFloatToInt(latency * 1000));
    return line + FormatText("  id=%d", slot.index);
}

}  // namespace

StatusPage::StatusPage(DedicatedServer& owner)
    : ServerPage(serverCaption, 720, 610, [&] { owner.frontEnd->AskToExit(); }), server(owner) {
    AddInformation();
    AddVehicles();
    AddChat();
    constexpr int top = 572;
    restartWeekend =
        &AddCommand("<< Restart Weekend", {margin, top, 140, buttonHeight}, DedicatedCommand::restartWeekend);
    restartRace = &AddCommand("< Restart Race", {156, top, 116, buttonHeight}, DedicatedCommand::restartRace);
    nextSession = &AddCommand("Next Session >", {276, top, 116, buttonHeight}, DedicatedCommand::nextSession);
    nextRace = &AddCommand("Go To Next Race >>", {396, top, 140, buttonHeight}, DedicatedCommand::nextEvent);
    // Unlike its neighbours this button opens a page and posts no command, so it is not disabled
    // by a press. RefreshButtons still allows it only while the server is running.
    options = &AddButton("Options", {554, top, 75, buttonHeight},
                         [this] { server.frontEnd->ShowPage(server.frontEnd->pages->events); });
    AddButton("Exit", {633, top, 75, buttonHeight}, [this] { server.frontEnd->AskToExit(); });
}

void StatusPage::AddInformation() {
    Add(Control::frame, "Game Information:", {margin, 26, 380, 326});
    int top = 10;
    const auto addLine = [&](std::string_view caption) {
        // top moves on before it is used, so the first row is at 34. The comma operator runs the
        // calls below from left to right, which makes their order the order of the rows.
        return &AddField(Control::label, caption, {22, top += 24, 362, rowHeight}, 110);
    };
    gameName = addLine("Game Name:"), version = addLine("Game Version:");
    dataRate = addLine("Data Rate:"), frameRate = addLine("Frame Rate:"), clients = addLine("Clients:");
    track = addLine("Track:"), event = addLine("Event:");
    sessionInfo = addLine("Session Info:"), sessionStatus = addLine("Session Status:");
    voteStatus = addLine("Vote Status:"), uptime = addLine("Uptime:");
    matcherStatus = addLine("Matcher Status:"), submitId = addLine("Submit ID:");
    // Set once, as the version cannot change while the page exists; RefreshStatus leaves this row
    // alone.
    version->text = FormatText("%s %.3f", programName, ProgramVersion);
}

void StatusPage::AddVehicles() {
    Add(Control::frame, "Vehicles:", {402, 26, 306, 326});
    vehicles = &Add(Control::list, "Vehicles:", {412, 36, 240, 272});
    OnChange(*vehicles, [this] { RefreshButtons(); });
    Add(Control::label, "Edit", {664, 112, 40, rowHeight});
    Add(Control::label, "Grid", {664, 130, 40, rowHeight});
    forward = &AddCommand("+", {660, 156, 38, buttonHeight}, DedicatedCommand::gridForward);
    back = &AddCommand("-", {660, 186, 38, buttonHeight}, DedicatedCommand::gridBack);
    boot = &AddCommand("Boot", {412, 316, 76, buttonHeight}, DedicatedCommand::boot);
    ban = &AddCommand("Ban", {494, 316, 76, buttonHeight}, DedicatedCommand::ban);
    addAI = &AddCommand("Add AI", {576, 316, 76, buttonHeight}, DedicatedCommand::addAI);
}

// Adds the button of a command. Once pressed, it stays disabled until the command has been carried out.
StatusPage::Control& StatusPage::AddCommand(std::string_view text, Control::Place place,
                                            DedicatedCommand::Type type) {
    Control& button = Add(Control::button, text, place);
    // Disabled from the start: RefreshButtons is what enables it, once the state of the server and
    // the selection allow the command.
    button.enabled = false;
    // The type is copied because the parameter is gone when the button is pressed, while the
    // control is held by reference and has to live as long as its handler.
    OnChange(button, [this, &button, type] {
        const VehicleSlot* slot = GetSelectedSlot();
        // The selection is read at the time of the press, and -1 stands for no selected vehicle.
        server.PostCommand({type, slot ? slot->index : -1});
        button.enabled = false;
    });
    return button;
}

// --- chat -----------------------------------------------------------------------------------------

void StatusPage::AddChat() {
    chatLines = &AddList(Control::logList, "Chat:", {margin, 356, 696, 172});
    chatEntry = &Add(Control::edit, "Chat entry", {margin, 534, 574, buttonHeight});
    chatEntry->maximum = 80;
    sendChat = &AddButton(
        "Send Chat", {592, 534, 116, buttonHeight}, [this] { SendChat(); }, true);
    sendChat->enabled = false;
    // Both kinds of event lead to the same test, so the button follows the text however the entry
    // reports an edit.
    for (const auto kind : {platform::DialogEvent::typed, platform::DialogEvent::changed})
        On(kind, *chatEntry, [this] { sendChat->enabled = !chatEntry->text.empty(); });
}

void StatusPage::SendChat() {
    // Takes the text and empties the entry in one step. The button is then disabled directly,
    // without relying on an event for a change made by the program.
    const std::string line = std::exchange(chatEntry->text, {});
    sendChat->enabled = false;
    server.TypeChat(line);
}

void StatusPage::AddChatLine(std::string_view text) {
    constexpr size_t mostLines = 128;
    std::vector<std::string>& lines = chatLines->items;
    lines.emplace_back(text);
    // Lines come in one at a time, so dropping one is enough to keep the list at mostLines.
    if (lines.size() > mostLines) lines.erase(lines.begin());
}

// --- status ---------------------------------------------------------------------------------------

void StatusPage::RestartSampling() {
    // The frame count and the clock have to restart together, since the frame rate is the one
    // divided by the other. Otherwise the time spent loading an event would count as time in which
    // frames were due.
    frames = 0;
    sinceSample.Start();
}

void StatusPage::RefreshStatus() {
    constexpr double interval = 0.49;  // s
    const DedicatedServer::State state = server.GetState();
    // The waiting texts come before the check of the interval, so they appear at once and leave
    // the sampling clock untouched.
    if (state == DedicatedServer::starting) return ShowWaiting("Starting server...");
    if (state == DedicatedServer::loadingEvent) return ShowWaiting("Loading...");
    if (!server.HasStarted() || state == DedicatedServer::ending || sinceSample.GetElapsed() <= interval)
        return;

    // Default settings stand in when the session's cannot be read, so the rows below still get a
    // text.
    const NetSessionSettings settings = netComm->ReadSessionSettings().value_or(NetSessionSettings());
    gameName->text = settings.serverName;
    clients->text = FormatText("%d / %d", CountClients(), settings.maxPlayers - 1);
    // This also restarts the clock tested above. Without it, every later call would pass the
    // interval check and rebuild the whole page.
    RefreshRates();
    RefreshTrackLabels();
    sessionInfo->text = DescribeSession();
    sessionStatus->text = DescribeSessionProgress();
    voteStatus->text = server.votes.Describe();
    uptime->text = FormatUptime(int64_t(server.GetUptime()));
    RefreshAdvert();
    RefreshVehicleList();
}

void StatusPage::ShowWaiting(std::string_view activity) {
    gameName->text = TranslateText(activity);
    // Clears the figures of the previous event so that they do not pass for current ones. Track
    // and event are filled again only while an event is loading, not while the server starts.
    for (Control* line : {dataRate, frameRate, clients, track, event}) line->text.clear();
    if (server.GetState() == DedicatedServer::loadingEvent) RefreshTrackLabels();
}

void StatusPage::RefreshTrackLabels() {
    track->text = GetTrackText("TrackName");
    event->text = GetTrackText("EventName");
}

void StatusPage::RefreshRates() {
    // Moves each sample one place back and drops the oldest, which frees the front for the new
    // one. The interval must be read before RestartSampling resets the clock.
    std::shift_right(samples.begin(), samples.end(), 1);
    samples.front() = {sinceSample.GetElapsed(), double(frames), double(netComm->sender->TakeBytesSent()),
                       double(netComm->receiver->TakeBytesReceived())};
    RestartSampling();
    // Divides the total count by the total time instead of averaging five rates, so longer samples
    // weigh more. Samples not yet filled have an interval of 0 and change nothing: 30 and 20
    // frames in two samples of 0.5 s give 50 per second from the start.
    const auto perSecond = [this](double Sample::*count) {
        double sum = 0, time = 0;
        for (const Sample& sample : samples) sum += sample.*count, time += sample.interval;
        return sum / time;
    };
    const auto describeUse = [](double rate, int32_t allowed, const char* direction, const char* overloaded) {
        constexpr double full = 98;  // %
        // A rate equal to the allowed one reads 98%, which leaves a small margin before the
        // overload text appears. At 1.02 times the allowed rate the result still rounds to 100, at
        // 1.03 times it is 101 and counts as overloaded.
        const int use = int(std::lround(rate * full / allowed));
        return FormatText("%d%% %s", use, TranslateText(use > 100 ? overloaded : direction).c_str());
    };
    dataRate->text =
        describeUse(perSecond(&Sample::bytesSent), NetCommThrottle::RateFromKbps(mpFile->upstreamRatedKBPS),
                    "up", "up!") +
        ", " +
        describeUse(perSecond(&Sample::bytesReceived),
                    NetCommThrottle::ClassBoundFromKbps(mpFile->downstreamRatedKBPS), "down", "down!");
    frameRate->text = dynMan->GetActiveCount() > 0
                          ? FormatText("%d fps", int(std::lround(perSecond(&Sample::frames))))
                          : TranslateText("N/A");
}

// Shows the largest unit that fits and the next smaller one: 93784 s reads "1 day 02 hours", the
// remaining minutes being dropped. Below a minute there are only seconds, and 0 reads "0 seconds".
std::string StatusPage::FormatUptime(int64_t seconds) {
    struct Unit {
        int64_t seconds;
        const char *one, *several;
    };
    static constexpr Unit units[] = {
        {86400, "day", "days"}, {3600, "hour", "hours"}, {60, "minute", "minutes"}, {1, "second", "seconds"}};
    // Takes the whole units out of seconds and leaves the remainder for the next call, so the
    // larger unit has to be taken first.
    const auto take = [&](const Unit& unit, int digits) {
        const auto count = int(seconds / unit.seconds);
        seconds %= unit.seconds;
        return FormatText("%0*d %s", digits, count,
                          TranslateText(count == 1 ? unit.one : unit.several).c_str());
    };
    const Unit* unit = units;
    while (unit->seconds > 1 && seconds < unit->seconds) ++unit;
    const std::string larger = take(*unit, 1);
    // The test keeps unit[1] within the table, because the last unit is the one of 1 second.
    return unit->seconds > 1 ? larger + ' ' + take(unit[1], 2) : larger;
}

void StatusPage::RefreshAdvert() {
    Matchmaker& matchmaker = netComm->browser->matchmaker;
    // An empty answer leaves the last known text on the page instead of blanking the row; the same
    // goes for the status.
    if (const std::string id = matchmaker.GetAdvertisedListing()->modId; !id.empty()) submitId->text = id;
    if (const std::string status = matchmaker.GetAdvertiseStatus(); !status.empty())
        matcherStatus->text = status;
}

// --- vehicles and buttons -------------------------------------------------------------------------

const VehicleSlot* StatusPage::GetSelectedSlot() const {
    // Looks the vehicle up anew by its slot index, so no pointer is kept between refreshes. The
    // result is null unless a single row is selected, and callers have to allow for that.
    return GetSingleSelection(*vehicles) ? field::Find(listedSlots[size_t(vehicles->selection.front())])
                                         : nullptr;
}

void StatusPage::RefreshVehicleList() {
    // Has to be read before the list is emptied, since the selected row only has a meaning
    // together with the old listedSlots.
    const VehicleSlot* selected = GetSelectedSlot();
    SetItems(*vehicles, {});
    listedSlots.clear();
    for (const VehicleSlot* slot : ListByGridPlace()) {
        // Restores the selection by vehicle, not by row, so it follows a vehicle whose grid place
        // has changed. The size before the push is the row that this vehicle is about to get.
        if (slot == selected) vehicles->selection = {int(listedSlots.size())};
        listedSlots.push_back(slot->index);
        vehicles->items.push_back(DescribeVehicle(*slot));
    }
}

void StatusPage::RefreshButtons() {
    const VehicleSlot* slot = GetSelectedSlot();
    // Grid places can be changed in warmup only. They count from 1: among 20 active vehicles,
    // number 1 cannot go forward and number 20 cannot go back.
    const bool movable = slot && game->GetSession() == SessionNumber::warmup;
    boot->enabled = slot && !HasLeft(*slot);
    // Banning needs a remote driver, while booting also works for other vehicles, such as AI ones,
    // as long as the driver has not left.
    ban->enabled = boot->enabled && slot->GetControlMode() == remoteVehicle;
    forward->enabled = movable && slot->gridNumber > 1;
    back->enabled = movable && slot->gridNumber < dynMan->GetActiveCount();

    const bool running = server.GetState() == DedicatedServer::running;
    addAI->enabled = running && netComm->opponents->CanAddAI(1);
    restartRace->enabled = running && game->IsRaceSession();
    restartWeekend->enabled = nextRace->enabled = options->enabled = running;
    // Besides a running server this needs a session to go on to, and an empty server must not be
    // one that pauses without players.
    nextSession->enabled = running && !IsLastRace() &&
                           (CountClients() > 0 || !mpFile->pauseWhileZeroPlayers) &&
                           !game->IsSessionSkipped() && !mpFile->testDay;
}
