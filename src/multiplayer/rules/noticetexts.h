// Control messages: vote buttons, answers to votes and notices travel as numbers, so that each node shows
// them in its own language.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct GameEvent;

enum class VoteIssue : uint8_t {
    none,
    nextSession,
    straightToRace,
    nextCircuit,
    loadCircuit,
    restartRace,
    restartWarmup,
    restartWeekend,
    addAI,
    addFiveAI,
    remoteAccess,
    kick,
    ban,
};

struct ControlMessage {
    // The type of the Other event that carries the message.
    enum Type : int32_t {
        callNextSession = 7,
        callStraightToRace,
        callNextRace,
        callAddAI,
        callAddFiveAI,
        callKingMe,
        callRestartWeekend,
        callRestartRace,
        voteYes,
        voteNo,
        mayNotVote = 17,
        noVoteRunning,
        alreadyVoted,
        votedYes = 20,
        votedNo,
        issueDisabled,
        voteRunning,
        voteJustEnded,
        mayNotCall = 25,
        noRaceToRestart,
        noWarmupToRestart,
        noSessionPastRace,
        tooFewVoters,
        noMoreRestarts = 30,
        noMoreAI,
        testDayOnly,
        proposed,
        cannotWaveGreen,
        mismatch = 35,
        playerNotFound,
        administration,
        circuitNotFound,
        movedOnGrid,
        storedInGarage = 40,
        longestLine,
        unthrottled = 49,
    };
    enum Administration : int32_t {
        becameAdmin,
        noLongerAdmin,
        noAdminPassword,
        onlyAdminsCall,
        adminIsPresent,
        adminPasswordReset,
    };

    int32_t type = 0;
    int32_t value = 0;   // an issue, a number or a kind, as the type has it
    std::string name{};  // of a player
    int32_t votesNeeded = 0;
    std::string argument{};  // what a vote is about, or the file that does not match

    [[nodiscard]] static bool IsType(int32_t type);
    [[nodiscard]] static bool IsVoteButton(int32_t type) { return type >= callNextSession && type <= voteNo; }
    [[nodiscard]] static std::optional<ControlMessage> Read(const GameEvent& event);
    [[nodiscard]] GameEvent MakeEvent() const;
    [[nodiscard]] std::string GetText() const;  // a button's chat command, else the translated notice
};
