// A host that is no game: it lets the one under test join, and sends what the test tells it to.
#pragma once

#include "serverrig.h"

class ScriptedHost : public TestNode {
  public:
    ScriptedHost()
        : TestNode([](NetInterfaceParams& params) { params.applicationId = "Kelvane2Editor 1.080"; }) {
        Host();
        settings.FillFromLocal();
        Publish();
        info.name = "Host", info.ready = true, info.kind = PlayerKind::driver;
        info.vehicle.slot = 0, info.vehicle.file = "wren_08";
        net->SetLocalNodeData(AsNetBytes(info.Write()));
    }
    ~ScriptedHost() override { DestroyNetInterface(net); }

    NetSessionSettings settings;
    NetPlayerInfo info;
    std::atomic<int> session{SessionNumber::practice};

    void Publish() {
        SessionDesc description = net->GetSessionDesc();
        const std::string bytes = settings.Write();
        description.data.assign(bytes.begin(), bytes.end());
        net->SetSessionDesc(description);
    }
    void Tell(int type, std::string_view payload = {}, EventCategory category = EventCategory::system) {
        GameEvent event = MakeNetEvent(category, type);
        event.SetHeader(category, session, Delivery::reliable, GameEvent::noSlot, type, int(payload.size()));
        std::ranges::copy(payload, event.payload.begin());
        (void)net->SendAppData(WireMessage(event).GetBytes(), nullptr, {.reliable = true});
    }
    // The next message of this kind from the host's session. All that came before it is dropped.
    std::optional<GameEvent> Take(EventCategory category, int type) {
        uint8_t bytes[WireMessage::longest];
        GameEvent event;
        for (ReceivedAppData got; (got = net->ReceiveAppData(bytes)).result == NetResult::ok;)
            if (WireMessage::Read({bytes, got.length}, 0, event) && event.Is(category, type) &&
                event.session == session)
                return event;
        return std::nullopt;
    }

  private:
    std::optional<SyncAnswer> GetSyncAnswer(int) override {
        return SyncAnswer{game->GetContinuousSimTime(), {uint8_t(session)}};
    }
};
