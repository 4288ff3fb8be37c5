// The votes by which a dedicated server's players decide how it goes on.
#pragma once

#include <optional>
#include <string>

#include "multiplayer/dedicated/adminlogin.h"
#include "multiplayer/dedicated/dedicatedcommand.h"
#include "multiplayer/rules/noticetexts.h"

class ServerConfig;

class DedicatedVoteState {
  public:
    DedicatedVoteState(const Administrators& administrators, const ServerConfig& serverConfig)
        : admins(administrators), config(serverConfig) {}

    void Reset();  // called when a new event has been loaded
    void ClearVote() { issue = VoteIssue::none; }
    void CallVote(VoteIssue called, int node, std::string_view rest = {});  // `rest` follows the command
    void CastVote(int node, bool yes, bool silent = false);
    void ForgetNode(int node);
    void Tick(float elapsed);                                    // lets that many seconds pass
    [[nodiscard]] std::optional<DedicatedCommand> TakePassed();  // what is to be done when a vote has passed
    [[nodiscard]] std::string Describe() const;

  private:
    static constexpr float duration = 45, restAfterVote = 15;  // s

    [[nodiscard]] std::optional<ControlMessage> CheckCaller(VoteIssue called, int node) const;
    [[nodiscard]] std::optional<ControlMessage> CheckIssue(VoteIssue called, bool admin,
                                                           bool hasSubject) const;
    [[nodiscard]] std::optional<std::string> FindSubject(VoteIssue called, std::string_view text,
                                                         bool admin) const;
    [[nodiscard]] std::optional<std::string> FindEvent(std::string_view request, bool admin) const;
    [[nodiscard]] std::string GetDisplayName(int node, std::string_view name) const;
    int CountYes() const { return decided ? needed : int(yesNodes.count()); }
    int CountNo() const { return int(noNodes.count()); }

    const Administrators& admins;
    const ServerConfig& config;

    VoteIssue issue = VoteIssue::none;
    std::string subject;  // the event's name, or the driver's
    int voters = 0, needed = 0;
    NodeSet yesNodes, noNodes;
    bool decided = false;          // by an administrator
    float timer = -restAfterVote;  // s left; below 0: since the last vote has ended
    float sinceCount = 0;          // s
    int raceRestarts = 0;
};
