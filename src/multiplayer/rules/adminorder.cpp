#include "multiplayer/rules/adminorder.h"

#include <charconv>

#include "camera/replay/replayman.h"
#include "foundation/text.h"
#include "game/events/raceevents.h"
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

// --- drivers --------------------------------------------------------------------------------------

// A driver who has left a race and come back has two vehicles, one of them stored. The order is about the one
// that he drives.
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

void RemovePenalties(VehicleScoring& scoring, int32_t which) {
    for (const int32_t kind : {stopGoPenalty, driveThruPenalty, longestLinePenalty})
        for (int count = which == allPenalties ? scoring.penalties.Count(kind) : which == kind; count > 0;
             --count)
            scoring.RequestServePenalty(kind, true);
}

// Shortens a caution: the green flag comes as soon as the field has been gathered.
void ClearYellow() {
    constexpr int32_t fewestLaps = 2;
    Caution& caution = steward->caution;
    if (caution.state == YellowState::pending) caution.forcedLaps = fewestLaps;
    if (caution.state > YellowState::pending) caution.laps = std::min(caution.laps, fewestLaps);
}

}  // namespace

std::optional<int32_t> TakeDigits(std::string_view& text) {
    int32_t number = 0;
    if (text.starts_with('-')) return {};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    text.remove_prefix(size_t(end - text.data()));
    return error == std::errc() ? std::optional(number) : std::nullopt;
}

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
            if (driver.slot)
                field::Post(Delivery::reliable, EventCategory::misc, MiscEvent::SetPenaltyMass,
                            SetPenaltyMass{uint8_t(driver.slot->index), uint8_t(number)});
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
            if (vehicle)
                field::Post(Delivery::reliable, EventCategory::misc, MiscEvent::ChangeLaps,
                            LapAdjustment{uint8_t(slot), int8_t(number)});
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
