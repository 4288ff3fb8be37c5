// A test day of the example's mod "Workshop", whose one car is the prototype.
#pragma once

#include "game/vehicleslot.h"
#include "support/session.h"
#include "vehicle/vehicle.h"

struct PrototypeSession : Session {
    explicit PrototypeSession(const std::function<void(StartFolder&)>& prepare = {})
        : Session(1, [&](StartFolder& folder) {
              std::filesystem::remove(folder.folder / "Forgeyard/KVN/example.kvn");
              if (prepare) prepare(folder);
          }) {}

    void PutOnGrid() const {  // with the straight ahead of it
        const VehicleSlot::Place place = Slot().GetGridLocation();
        Car().SetReferencePose(place.angles, place.position, true);
    }
};
