// What plug-ins are told of the vehicles, and the commentary that they ask for.
#include "game/dynman.h"
#include "game/pluginmanager.h"
#include "sound/commentary.h"
#include "vehicle/plugintelemetry.h"
#include "vehicle/vehicle.h"

void DynMan::SendPluginTelemetry() {
    // Held during all calls into the plug-ins, so a slow plug-in delays whoever waits for this
    // lock.
    const std::lock_guard lock(pluginManager->lock);
    for (const auto& plugin : pluginManager->GetPlugins()) {
        // A plug-in that should not be called is not even asked for its wish.
        const TelemetryWish wish =
            pluginManager->ShouldCall(*plugin) ? plugin->object->WantsTelemetry() : TelemetryWish::none;
        const auto send = [&](const VehicleSlot* slot) {
            // Each call gets its own record, so nothing that one plug-in changes in it reaches the
            // next.
            PluginTelemetry record;
            slot->vehicle->FillPluginTelemetry(record);
            plugin->object->ReceiveTelemetry(record);
        };
        if (wish == TelemetryWish::player && IsPlayerVehicleActive()) send(playerSlot);
        // Covers the slot map, hence not the safety car.
        if (wish == TelemetryWish::all) std::ranges::for_each(slotMap, send);
    }
}

void DynMan::ProcessPluginCommentary() {
    const std::lock_guard lock(pluginManager->lock);
    for (const auto& plugin : pluginManager->GetPlugins()) {
        PluginCommentaryRequest request;
        if (!pluginManager->ShouldCall(*plugin) || !plugin->object->RequestCommentary(request)) continue;
        // The plug-in may fill the whole array without a closing zero; strnlen then stops at the
        // array's size.
        const std::string_view name(request.name, strnlen(request.name, sizeof request.name));
        TriggerCommentaryEvent(name, request.force, request.input1, request.input2, request.input3);
    }
}
