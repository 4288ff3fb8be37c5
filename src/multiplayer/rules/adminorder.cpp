#include "multiplayer/rules/adminorder.h"

#include <charconv>

#include "camera/replay/replayman.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "multiplayer/departeddriver.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/session/netopponents.h"
#include "multiplayer/session/netvehicles.h"
#include "multiplayer/session/playertable.h"
#include "multiplayer/traffic/throttle.h"
#include "racecontrol/field.h"
#include "racecontrol/racelength.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"

namespace {

constexpr size_t wholeName = 23, shortName = 10;  // characters
constexpr int32_t longestLineOrder = -2, driveThruOrder = -1, allPenalties = 3;

struct Syntax {
    std::string_view command;
    AdminOrder::Kind kind;
    enum Arguments { none, name, number, numberAndName, numberAndDriver, lengths } arguments;
    int32_t least = 0, most = 0;
    size_t minimumMatch = 1;
};
constexpr Syntax syntaxes[] = {
    {"/editgrid", AdminOrder::editGrid, Syntax::numberAndDriver, 1, VehicleSlot::fieldCount, shortName},
    {"/setmass", AdminOrder::setMass, Syntax::numberAndName, 0, UINT8_MAX, shortName},
    {"/score", AdminOrder::score, Syntax::name},
    {"/unscore", AdminOrder::unscore, Syntax::name},
    {"/changelaps", AdminOrder::changeLaps, Syntax::numberAndDriver, -10, 10},
    {"/addpenalty", AdminOrder::addPenalty, Syntax::numberAndDriver, longestLineOrder, 60},
    {"/subpenalty", AdminOrder::subPenalty, Syntax::numberAndDriver, 0, allPenalties},
    {"/throwyellow", AdminOrder::throwYellow, Syntax::number, 0, UINT16_MAX},
    {"/clearyellow", AdminOrder::clearYellow, Syntax::none},
    {"/racelength", AdminOrder::raceLength, Syntax::lengths},
};

const Syntax* FindSyntax(std::string_view line) {
    const auto found = std::ranges::find_if(
        syntaxes, [&](const Syntax& syntax) { return StartsWithNoCase(line, syntax.command); });
    return found != std::end(syntaxes) ? found : nullptr;
}

// Takes the digits off the text; none without any, or for more than a number holds.
std::optional<int32_t> TakeDigits(std::string_view& text) {
    int32_t number = 0;
    if (text.starts_with('-')) return {};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    text.remove_prefix(size_t(end - text.data()));
    return error == std::errc() ? std::optional(number) : std::nullopt;
}

// --- the race's length ----------------------------------------------------------------------------

GameModeSettings& GetRaceSettings() { return playerFile->mode[size_t(playerFile->GetGameMode())]; }

std::optional<AdminOrder> ParseRaceLength(std::string_view rest) {
    std::array<int32_t, 3> numbers{};
    std::istringstream words{std::string(rest)};
    size_t count = 0;
    for (std::string word; count < numbers.size() && words >> word; ++count) {
        const bool negative = std::erase(word, '-') > 0;
        std::string_view digits = word;
        numbers[count] = TakeDigits(digits).value_or(0) * (negative ? -1 : 1);
    }
    const auto [finish, first, second] = numbers;
    const GameModeSettings& settings = GetRaceSettings();
    const auto fits = [](auto value, const auto& entry) {
        return value >= entry.minimum && value <= entry.maximum;
    };
    const bool valid = finish <= RaceFinish::shareOfBoth ? fits(float(first) / 100, settings.raceLength)
                       : finish == RaceFinish::time      ? fits(first, settings.raceTime)
                                                         : fits(first, settings.raceLaps);
    if (!valid || !fits(finish, settings.raceFinishCriteria)) return {};
    if (finish == RaceFinish::lapsAndTime && !fits(second, settings.raceTime)) return {};
    return AdminOrder{.kind = AdminOrder::raceLength, .number = finish, .lengths = {first, second}};
}

void SetRaceLength(int32_t finish, int32_t first, int32_t second) {
    for (GameModeSettings* settings : {&GetRaceSettings(), &playerFile->Current()}) {
        settings->raceFinishCriteria.SetClamped(finish);
        if (finish <= RaceFinish::shareOfBoth) settings->raceLength.SetClamped(float(first) / 100);
        if (finish == RaceFinish::laps || finish == RaceFinish::lapsAndTime)
            settings->raceLaps.SetClamped(first);
        if (finish >= RaceFinish::time)
            settings->raceTime.SetClamped(finish == RaceFinish::time ? first : second);
    }
    if (std::optional<NetSessionSettings> session = netComm->ReadSessionSettings()) {
        session->FillFromLocal();
        netComm->WriteSessionSettings(*session);
    }
}

// --- drivers --------------------------------------------------------------------------------------

// Who has left a race and come back has two vehicles, one of them stored: the one that he drives is meant.
struct NamedDriver {
    VehicleSlot* slot = nullptr;
    DepartedDriver* departed = nullptr;
};

NamedDriver FindDriver(std::string_view name) {
    for (const size_t length : {wholeName, shortName}) {
        const auto matches = [&](std::string_view other) {
            return TextEqualNoCase(name.substr(0, length), other.substr(0, length));
        };
        VehicleSlot* found = nullptr;
        for (VehicleSlot& slot : field::Slots())
            if (matches(slot.GetDriverName()) && (!found || netComm->vehicles->IsStored(found->index)))
                found = &slot;
        if (found) return {.slot = found};
        for (DepartedDriver& driver : departedDrivers)
            if (matches(driver.name)) return {.departed = &driver};
    }
    return {};
}

void PostAdjustment(int type, int slot, int32_t value) {
    const EventHandle event = field::Post(Delivery::reliable, EventCategory::misc, type, 2);
    event->Put(0, uint8_t(slot));
    event->Put(1, uint8_t(value));
}

void RemovePenalties(VehicleScoring& scoring, int32_t which) {
    for (const int32_t kind : {stopGoPenalty, driveThruPenalty, longestLinePenalty})
        for (int count = which == allPenalties ? scoring.penalties.Count(kind) : which == kind; count > 0;
             --count)
            scoring.RequestServePenalty(kind, true);
}

// Gives the change that was possible.
int32_t AdjustLaps(VehicleScoring& scoring, int32_t change) {
    const int32_t before = scoring.laps, most = std::max(int32_t(scoring.lapRecords.size()) - 1, 0);
    scoring.laps = std::clamp(before + change, 0, most);
    // The present lap goes on under its new number, since gaps are measured from its start. The two records
    // are swapped, so that the opposite order restores them.
    LapRecord *const begun = scoring.FindLapRecord(before), *const now = scoring.FindLapRecord(scoring.laps);
    if (begun && now)
        for (float LapRecord::*const time : {&LapRecord::start, &LapRecord::sector1, &LapRecord::sector2})
            std::swap(begun->*time, now->*time);
    return scoring.laps - before;
}

// The green flag comes as soon as the field has been gathered.
void ClearYellow() {
    constexpr int32_t fewestLaps = 2;
    Caution& caution = steward->caution;
    if (caution.state == YellowState::pending) caution.forcedLaps = fewestLaps;
    if (caution.state > YellowState::pending) caution.laps = std::min(caution.laps, fewestLaps);
}

}  // namespace

size_t CountAgreeingCharacters(std::string_view a, std::string_view b) {
    const auto upper = [](char character) { return std::toupper(uint8_t(character)); };
    return size_t(std::ranges::mismatch(a, b, {}, upper, upper).in1 - a.begin());
}

std::optional<SlotArgument> ParseSlotArgument(std::string_view arguments, size_t minimumMatch) {
    std::string_view text = SkipSeparator(arguments);
    const bool negative = text.starts_with('-');
    if (negative || text.starts_with('+')) text.remove_prefix(1);
    const std::optional<int32_t> number = TakeDigits(text);
    if (!number || (!text.empty() && text.front() != ' ')) return {};
    SlotArgument parsed{negative ? -*number : *number, {}};
    if (text.empty()) return parsed;

    parsed.name = SkipSeparator(text);
    std::pair best(minimumMatch - 1, true);
    for (const VehicleSlot& slot : field::Slots()) {
        const size_t agreeing = TextEqualNoCase(*parsed.name, slot.GetDriverName())
                                    ? SIZE_MAX
                                    : CountAgreeingCharacters(*parsed.name, slot.GetDriverName());
        const std::pair match(agreeing, !netComm->vehicles->IsStored(slot.index));
        if (match > best) best = match, parsed.slot = slot.index;
    }
    return parsed;
}

bool AdminOrder::IsOrder(std::string_view line) { return FindSyntax(line); }

std::optional<AdminOrder> AdminOrder::Parse(std::string_view line) {
    const Syntax* syntax = FindSyntax(line);
    if (!syntax) return {};
    const std::string_view rest = line.substr(syntax->command.size());
    if (syntax->arguments == Syntax::lengths) return ParseRaceLength(rest);
    if (syntax->arguments == Syntax::none) return AdminOrder{syntax->kind};
    if (syntax->arguments == Syntax::name)
        return AdminOrder{.kind = syntax->kind, .name = std::string(SkipSeparator(rest))};
    if (syntax->arguments == Syntax::number && TrimBlanks(rest).empty()) return AdminOrder{syntax->kind};

    const std::optional<SlotArgument> parsed = ParseSlotArgument(rest, syntax->minimumMatch);
    if (!parsed || parsed->number < syntax->least || parsed->number > syntax->most) return {};
    if (syntax->arguments == Syntax::numberAndName && !parsed->name) return {};
    if (syntax->arguments == Syntax::numberAndDriver && parsed->slot < 0) return {};
    if (syntax->kind == changeLaps && parsed->number == 0) return {};
    return AdminOrder{syntax->kind, parsed->number, parsed->slot, std::string(parsed->name.value_or(""))};
}

void AdminOrder::Execute() const {
    VehicleSlot* vehicle = field::Find(slot);
    switch (kind) {
        case editGrid:
            return MoveOnGrid(slot, number);
        case setMass: {
            const NamedDriver driver = vehicle ? NamedDriver{vehicle} : FindDriver(name);
            if (driver.slot) PostAdjustment(MiscEvent::SetPenaltyMass, driver.slot->index, number);
            if (driver.departed) driver.departed->penaltyMass = float(number);
            return;
        }
        case score:
        case unscore: {
            const NamedDriver driver = FindDriver(name);
            if (driver.slot) driver.slot->scoring->serverScored = kind == score;
            if (driver.departed) driver.departed->serverScored = kind == score;
            return;
        }
        case changeLaps:
            if (vehicle) PostAdjustment(MiscEvent::ChangeLaps, slot, number);
            return;
        case addPenalty: {
            const int32_t penalty = number == longestLineOrder ? longestLinePenalty
                                    : number == driveThruOrder ? driveThruPenalty
                                                               : stopGoPenalty;
            if (vehicle) vehicle->scoring->GivePenalty({}, penalty, std::max(number, 0), 0, true);
            return;
        }
        case subPenalty:
            if (vehicle) RemovePenalties(*vehicle->scoring, number);
            return;
        case throwYellow:
            return steward->ThrowYellow(number);
        case clearYellow:
            return ClearYellow();
        case raceLength:
            return SetRaceLength(number, lengths[0], lengths[1]);
    }
}

void MoveOnGrid(int slot, int position) {
    VehicleSlot* moved = field::Find(slot);
    if (!moved || game->GetSession() != SessionNumber::warmup || position < 1 ||
        position > VehicleSlot::fieldCount)
        return;
    const int old = moved->gridNumber;
    for (VehicleSlot& other : field::Slots()) {
        if (other.gridNumber >= position && other.gridNumber < old)
            ++other.gridNumber;
        else if (other.gridNumber > old && other.gridNumber <= position)
            --other.gridNumber;
    }
    moved->gridNumber = position;
    netComm->opponents->MarkGridEdited();
    netComm->chat->SendControlMessage({ControlMessage::movedOnGrid, position, moved->GetDriverName()});
}

int FindNodeByName(std::string_view name) {
    for (const NetPlayer& entry : netComm->players->GetEntries())
        if (!name.empty() && TextEqualNoCase(entry.info.name, name)) return entry.node;
    return noNode;
}

void Unthrottle(int node) {
    const auto player = netComm->players->GetPlayerInfoOfNode(node);
    mpFile->unthrottleID.SetClamped(player ? player->info.uniqueId : mpFile->unthrottleID.minimum);
    mpFile->unthrottlePrefix.Set(player ? player->info.name : "_");
    netComm->throttle->ClearUnthrottled();
    netComm->throttle->SetUnthrottled(node, player.has_value());
}

// --- on every node --------------------------------------------------------------------------------

void NetComm::ApplyPenaltyMass(const GameEvent& event) {
    constexpr float poundsPerKilogram = 2.205375731937313f;
    VehicleSlot* slot = field::Find(event.Get<uint8_t>(0));
    if (!slot) return;
    const float mass = event.Get<uint8_t>(1);
    slot->SetPenaltyMass(mass);
    const bool imperial = playerFile->UsesImperialUnits();
    NetChat::ShowMessage(
        FormatText("%.1f %s ", imperial ? mass * poundsPerKilogram : mass, imperial ? "lb" : "kg") +
        TranslateText("penalty mass applied to") + ' ' + slot->GetDriverName());
}

void NetComm::ApplyLapAdjustment(const GameEvent& event) {
    VehicleSlot* slot = field::Find(event.Get<uint8_t>(0));
    if (!slot) return;
    // A replay counts no laps, and only tells of the order.
    int32_t change = event.Get<int8_t>(1);
    if (!replayMan->replayLoaded) change = AdjustLaps(*slot->scoring, change);
    NetChat::ShowMessage(FormatText("%s%d %s %s", change > 0 ? "+" : "", change,
                                    TranslateText("lap adjustment applied to").c_str(),
                                    slot->GetDriverName().c_str()));
}
