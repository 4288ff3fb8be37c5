// A vehicle's score as it is sent to other instances. Numbers are little-endian, but for the times in three
// bytes.
#include <algorithm>
#include <cmath>

#include "foundation/bytestream.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/vehicleslot.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"

namespace {

// Packing and unpacking both loop over this count, so changing it changes the record's layout for
// sender and receiver alike.
constexpr int recentLapCount = 9;

template <class T>
T Saturate(float value) {
    using Limits = std::numeric_limits<T>;
    // std::clamp lets NaN through, and NaN has no integer to convert to, so it is caught first.
    // Other values stop at the type's ends: 70000 as uint16_t gives 65535.
    if (std::isnan(value)) return 0;
    return T(RoundFloatToInt(std::clamp(value, float(Limits::min()), float(Limits::max()))));
}

// Writes milliseconds as a signed 24-bit number, highest byte first. The limit gives 8388600, just
// under the largest such number, 8388607. Negative times keep their two's complement: -1 s is
// -1000, sent as FF FC 18.
void PutShortTime(ByteWriter& out, float seconds) {
    constexpr double longest = 8388.6;
    const auto milliseconds = uint32_t(std::lrint(std::clamp(double(seconds), -longest, longest) * 1000));
    out.Put(uint8_t(milliseconds >> 16), uint8_t(milliseconds >> 8), uint8_t(milliseconds));
}

float GetShortTime(ByteReader& in) {
    // The first byte is read as signed so that the sign carries over to the whole number. FF FC 18
    // goes from -1 to -4 to -1000, which is -1 s again.
    int32_t milliseconds = in.Get<int8_t>();
    for (int i = 0; i < 2; ++i) milliseconds = milliseconds * 256 + in.Get<uint8_t>();
    return float(milliseconds / 1000.0);
}

float GetFinite(ByteReader& in, float otherwise) {
    const auto value = in.Get<float>();
    return std::isfinite(value) ? value : otherwise;
}

// The copy is bounded by the writer alone, so the writer must not hold more bytes than the record.
// Bytes that it does not reach stay zero.
template <class Record>
Record ToRecord(const ByteWriter& out) {
    Record record{};
    std::ranges::copy(out.bytes, record.begin());
    return record;
}

// What `Score` and `ScoreWithSession` begin with.
struct CommonScore {
    // From the lowest bit up: sector (2 bits), session (4), finish status (2), lap timing (2) and
    // retirement reason (6). Sector 1 in session 10 with finish status 1 gives 1 + 40 + 64 = 105.
    // The constructor, the getters and `Apply` must agree on these shifts.
    uint32_t bits = 0;
    int16_t laps = 0, cautionLaps = 0;
    uint8_t penaltyMass = 0, compounds = 0;
    uint16_t pitValue = 0;

    explicit CommonScore(const VehicleScoring& scoring)
        : bits(uint32_t((scoring.sector & 3) | (game->GetSession() & 15) << 2 |
                        (scoring.finishStatus & 3) << 6 | (scoring.lapTiming & 3) << 8 |
                        (scoring.retirementReason & 63) << 10)),
          laps(Saturate<int16_t>(float(scoring.laps))),
          cautionLaps(Saturate<int16_t>(float(scoring.cautionLaps))),
          penaltyMass(Saturate<uint8_t>(scoring.slot->penaltyMass)),
          compounds(scoring.PackQualifyingCompounds()),
          pitValue(Saturate<uint16_t>(scoring.pitValue)) {}
    explicit CommonScore(ByteReader& in) {
        // The fields have to be read in the same order and with the same types as `Write` puts
        // them.
        in.Get(bits, laps, cautionLaps, penaltyMass, compounds, pitValue);
    }

    // Two bits can carry a 3, which is cut to 2 here.
    int32_t GetSector() const { return std::min<int32_t>(bits & 3, 2); }
    int32_t GetLapTiming() const { return std::min<int32_t>(bits >> 8 & 3, lapTimed); }

    ByteWriter Write() const {
        ByteWriter out;
        out.Put(bits, laps, cautionLaps, penaltyMass, compounds, pitValue);
        return out;
    }
    // False when the score is of another session. Then only what lasts for the weekend was taken from it.
    bool Apply(VehicleScoring& scoring) const {
        scoring.slot->SetPenaltyMass(penaltyMass);
        scoring.UnpackQualifyingCompounds(compounds);
        scoring.pitValue = pitValue;
        // The assignments above come before this test because they hold across sessions; those
        // below would overwrite the current session's results with another's.
        if (int32_t(bits >> 2 & 15) != game->GetSession()) return false;
        scoring.finishStatus = bits >> 6 & 3;
        scoring.retirementReason = bits >> 10 & 63;
        scoring.laps = laps;
        scoring.cautionLaps = cautionLaps;
        return true;
    }
};

}  // namespace

uint8_t VehicleScoring::PackQualifyingCompounds() const {
    // Only one wheel of each pair is sent, the front in the upper half-byte and the rear in the
    // lower. Compounds 3 and 5 give 0x35. Unpacking takes 15 for no compound, so a real compound
    // has to be below that.
    return uint8_t((qualifyingCompounds[0] & 15) << 4 | (qualifyingCompounds[2] & 15));
}

void VehicleScoring::UnpackQualifyingCompounds(uint8_t packed) {
    const auto unpack = [](int32_t halfByte) { return halfByte == 15 ? noCompound : halfByte; };
    const int32_t front = unpack(packed >> 4), rear = unpack(packed & 15);
    qualifyingCompounds = {front, front, rear, rear};
}

VehicleScoring::Score VehicleScoring::PackScore() const {
    ByteWriter out = CommonScore(*this).Write();
    for (const float time : {bestSector1, bestSector2, fastest.sector1, fastest.sector2})
        PutShortTime(out, time);
    out.Put(bestLap);
    // The count is fixed so that the record keeps its length early in a session too: after 3 laps
    // the loop runs from -6 to 2.
    for (int lap = laps - recentLapCount; lap < laps; ++lap) PutShortTime(out, GetLapTime(lap));
    return ToRecord<Score>(out);
}

VehicleScoring::ScoreWithSession VehicleScoring::PackScoreWithSession() const {
    ByteWriter out = CommonScore(*this).Write();
    // The caution state takes the upper four bits and the session phase the lower four, so both
    // must stay below 16.
    out.Put(uint8_t(steward->caution.state << 4 | game->GetSessionPhase()), float(lapStart),
            steward->times.phaseStart, steward->times.phaseEnd, pitSpeed.total);
    return ToRecord<ScoreWithSession>(out);
}

// False means only that the size is wrong. A score of another session still gives true, though its
// times are left unread.
bool VehicleScoring::UnpackScore(std::span<const uint8_t> record) {
    Expect(HoldsSteps());
    if (record.size() != Score().size()) return false;
    ByteReader in(record);
    if (!CommonScore(in).Apply(*this)) return true;
    for (float* time : {&bestSector1, &bestSector2, &fastest.sector1, &fastest.sector2})
        *time = GetShortTime(in);
    bestLap = fastest.lap = GetFinite(in, -1);
    // `Apply` has just set `laps` to the sender's count, so these lap numbers are the ones that
    // the sender packed.
    for (int lap = laps - recentLapCount; lap < laps; ++lap) SetLapTime(lap, GetShortTime(in));
    return true;
}

bool VehicleScoring::UnpackScoreWithSession(std::span<const uint8_t> record, bool fromHost) {
    Expect(HoldsSteps());
    if (record.size() != ScoreWithSession().size()) return false;
    ByteReader in(record);
    const CommonScore common(in);
    if (!common.Apply(*this)) return true;
    sector = common.GetSector();
    lapTiming = common.GetLapTiming();
    const auto states = in.Get<uint8_t>();
    // The reader moves on with each call, so every field is read in the order of packing, even
    // when the host's part is not used below. A value that is not finite leaves the lap start and
    // phase times as they are here.
    lapStart = GetFinite(in, float(lapStart));
    const float phaseStart = GetFinite(in, steward->times.phaseStart);
    const float phaseEnd = GetFinite(in, steward->times.phaseEnd);
    pitSpeed.total = GetFinite(in, 0);
    const int32_t sessionPhase = states & 15, yellowState = states >> 4;
    // Phase and caution belong to the whole session, not to this vehicle. One value out of range
    // rejects all four, so that a phase is not combined with times that do not fit it.
    if (fromHost && sessionPhase <= SessionPhase::over && yellowState <= YellowState::greenPending) {
        if (sessionPhase != game->GetSessionPhase()) game->SetSessionPhase(sessionPhase);
        steward->caution.state = yellowState;
        steward->times.phaseStart = phaseStart;
        steward->times.phaseEnd = phaseEnd;
    }
    return true;
}

void VehicleScoring::ApplyScoreEvent(const GameEvent& event) {
    Expect(HoldsSteps());
    const std::span record(event.payload.data(), event.payloadLength);
    if (event.type == OtherEvent::BasicScoreHotSwap) {
        // An instance with authority passes false and so keeps its own session phase, caution
        // state and phase times.
        UnpackScoreWithSession(record, !game->HasAuthority());
        return;
    }
    if (!slot->IsInUse() && lapRecords.empty()) StartSession();  // the score has come before the vehicle
    UnpackScore(record);
}
