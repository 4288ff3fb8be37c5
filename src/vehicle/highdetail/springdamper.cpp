/*
 * Turns a spring, its damper and its end stops into one force along the spring. Setup has to run
 * first: it scales the garage's settings and the car's definition by one factor and stores the
 * rates, the knees, the stops and, where there is one, a force table of fixed length. Force then
 * adds three parts for a given travel and speed: the spring from the table or the linear rate, the
 * damper from the line for that speed, and the stops.
 */
#include "vehicle/highdetail/springdamper.h"

#include "vehicledata/definition/vehicledefinition.h"

// With 2000 fast, 5000 slow and a knee at 0.1 the offset is 300, and both lines give 500 at the
// knee, so the force doesn't jump there.
void SpringDamperUnit::Damper::Set(double fastRate, double slowRate, double kneeSpeed) {
    fast = fastRate;
    slow = slowRate;
    threshold = kneeSpeed;
    offset = (slow - fast) * threshold;  // the two lines meet at the knee
}

bool SpringDamperUnit::Setup(double factor, const SpringSettings& settings,
                             const SpringDefinition& definition) {
    // Forces grow by the root and travels shrink by it, so the table's slope grows by the whole
    // factor, as the linear rate does. With a factor of 4 the forces double over half the travel:
    // four times the rate.
    const double forceFactor = std::sqrt(factor), travelFactor = 1 / forceFactor;
    tableOrigin = definition.StiffnessTableParams[0] * travelFactor;
    table.clear();
    if (!definition.stiffnessTable.empty() && definition.StiffnessTableParams[1] > 0) {
        tableScale = 1 / (definition.StiffnessTableParams[1] * travelFactor);
        for (double force : definition.stiffnessTable)
            if (int(table.size()) < tableSize) table.push_back(force * forceFactor);
        // The straight line needs two entries to go on from; a lone one is doubled and gives a
        // constant force.
        if (table.size() == 1) table.push_back(table[0]);
        while (int(table.size()) < tableSize)  // the table goes on in a straight line
            table.push_back(2 * table[table.size() - 1] - table[table.size() - 2]);
    }
    linearRate = factor * settings.rate;
    // The speeds of the knees are scaled like the rates, since cars are tuned to that.
    bump.Set(factor * settings.fastBump, factor * settings.slowBump, factor * definition.BumpStage2);
    rebound.Set(factor * settings.fastRebound, factor * settings.slowRebound,
                factor * definition.ReboundStage2);
    stopSpring = factor * definition.BumpStopSpring;
    stopSpringRise = factor * definition.BumpStopRisingSpring;
    stopDamper = factor * definition.BumpStopDamper;
    stopDamperRise = factor * definition.BumpStopRisingDamper;
    const double origin = settings.rideHeight + settings.offset;
    bumpStop = (definition.BumpTravel + origin - settings.packer) * travelFactor;
    reboundStop = (definition.ReboundTravel + origin) * travelFactor;
    return HasTable() || linearRate != 0 || bump.fast != 0 || bump.slow != 0 || rebound.fast != 0 ||
           rebound.slow != 0 || stopSpring != 0 || stopSpringRise != 0 || stopDamper != 0 ||
           stopDamperRise != 0;
}

double SpringDamperUnit::SpringForce(double travel) const {
    if (!HasTable()) return linearRate * travel;
    const double place = (travel - tableOrigin) * tableScale;
    // The index stops at 510, so the entry after it exists. The fraction isn't limited, so a
    // travel outside the table follows the line through its first or last pair.
    const int i = int(std::fmin(std::fmax(place, 0), tableSize - 2));  // NaN gives 0
    return table[size_t(i)] + (table[size_t(i) + 1] - table[size_t(i)]) * (place - i);
}

// The stops only push: what their dampers would pull is left out.
double SpringDamperUnit::StopForce(double travel, double speed) const {
    const bool inBump = travel > reboundStop;
    const double depth = inBump ? travel - bumpStop : reboundStop - travel;
    if (depth <= 0) return 0;
    const double damping = (stopDamper + stopDamperRise * depth) * speed;
    const double spring = (stopSpring + stopSpringRise * depth) * depth;
    // A force table already holds the bump stop's spring.
    return inBump ? std::max(0.0, damping + (HasTable() ? 0 : spring)) : std::min(0.0, damping - spring);
}

double SpringDamperUnit::Force(double travel, double speed) const {
    double damping;
    if (speed > 0)
        damping = speed > bump.threshold ? bump.fast * speed + bump.offset : bump.slow * speed;
    else
        damping = speed < rebound.threshold ? rebound.fast * speed + rebound.offset : rebound.slow * speed;
    return SpringForce(travel) + damping + StopForce(travel, speed);
}
