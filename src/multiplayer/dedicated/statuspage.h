// The dedicated server's main page: how it is doing, its vehicles and its chat.
#pragma once

#include <array>

#include "foundation/timer.h"
#include "multiplayer/dedicated/dedicatedcommand.h"
#include "multiplayer/dedicated/serverpage.h"

class DedicatedServer;
class VehicleSlot;

class StatusPage : public ServerPage {
  public:
    explicit StatusPage(DedicatedServer& owner);

    void CountFrame() { ++frames; }
    void RestartSampling();  // called after an event has been loaded
    void RefreshStatus();    // shows how a running server is doing, about twice a second
    void RefreshButtons();
    void AddChatLine(std::string_view text);

    [[nodiscard]] static std::string FormatUptime(int64_t seconds);

  private:
    struct Sample {
        double interval = 0;  // s
        double frames = 0, bytesSent = 0, bytesReceived = 0;
    };
    void AddInformation();
    void AddVehicles();
    void AddChat();
    Control& AddCommand(std::string_view text, Control::Place place, DedicatedCommand::Type type);
    void SendChat();

    void ShowWaiting(std::string_view activity);
    void RefreshRates();
    void RefreshTrackLabels();
    void RefreshAdvert();
    void RefreshVehicleList();
    [[nodiscard]] const VehicleSlot* GetSelectedSlot() const;

    DedicatedServer& server;
    Control *gameName, *version, *dataRate, *frameRate, *clients, *track, *event;
    Control *sessionInfo, *sessionStatus, *voteStatus, *uptime, *matcherStatus, *submitId;
    Control *vehicles, *forward, *back, *boot, *ban, *addAI;
    Control *restartRace, *nextSession, *restartWeekend, *nextRace, *options;
    Control *chatLines, *chatEntry, *sendChat;

    std::vector<int> listedSlots;
    Stopwatch sinceSample;
    std::array<Sample, 5> samples;  // the newest first
    int frames = 0;
};
