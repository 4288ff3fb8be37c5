// A suspension spring with its damper, its packers and its stops.
#pragma once

#include <vector>

struct SpringDefinition;

// A spring and its damper as the garage sets them.
struct SpringSettings {
    double rate = 0;                    // N/m
    double packer = 0;                  // m
    double fastBump = 0, slowBump = 0;  // N s/m
    double fastRebound = 0, slowRebound = 0;
    double rideHeight = 0, offset = 0;  // m, where the stops' travels are counted from
};

class SpringDamperUnit {
  public:
    // The factor turns rates at the wheel into those of the spring. False when the unit gives no force at
    // all.
    bool Setup(double factor, const SpringSettings& settings, const SpringDefinition& definition);
    // N, positive when compressed; travel in m and its speed in m/s, positive in bump.
    double Force(double travel, double speed) const;

    double linearRate = 0;  // N/m; unused with a table
    bool HasTable() const { return !table.empty(); }

  private:
    // Damping in one direction: slow up to a speed, then with another slope.
    struct Damper {
        double fast = 0, slow = 0, threshold = 0, offset = 0;
        void Set(double fastRate, double slowRate, double kneeSpeed);
    };
    double SpringForce(double travel) const;
    double StopForce(double travel, double speed) const;

    static constexpr int tableSize = 512;
    double tableOrigin = 0, tableScale = 0;  // travel of the first entry; entries per metre
    std::vector<double> table;               // N
    Damper bump, rebound;
    double stopSpring = 0, stopSpringRise = 0, stopDamper = 0, stopDamperRise = 0;
    double bumpStop = 0, reboundStop = 0;  // m of travel
};
