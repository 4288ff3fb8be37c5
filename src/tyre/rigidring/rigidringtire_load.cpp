// Makes a realtime tyre of a tyre file.
#include "foundation/tracelog.h"
#include "tyre/quasistatic/quasistatictiremodel.h"
#include "tyre/rigidring/rigidringtire.h"

namespace {

using Lookup = RigidRingLookup;

// Converts a block of the lookup to the realtime tyre's nodes, which lie in the middle of each strip of
// tread.
Lookup::RealtimeBlock ConvertBlock(std::span<const double> source, const ZoneSources& zones,
                                   const std::array<double, 2>& size) {
    Lookup::RealtimeBlock block;
    // The header holds no values per node, so it goes over unchanged.
    std::copy_n(source.begin(), Lookup::headerSize, block.begin());
    for (size_t strip = 0; strip < treadStrips; ++strip) {
        // Zones count the left sidewall as 0, so the strips of tread begin at 1.
        const ZoneSource& zone = zones[strip + 1];
        // `to` is the source node after `from`, so `zone.node` must never be the last node of the
        // block.
        const auto from = source.subspan(Lookup::NodeStart(zone.node)), to = from.subspan(Lookup::nodeSize);
        std::array<double, Lookup::nodeSize> values;
        // Linear between the two nodes: with 10 and 14 and a fraction of 0.25 the strip gets 11.
        for (size_t i = 0; i < values.size(); ++i) values[i] = from[i] + zone.fraction * (to[i] - from[i]);
        values[Lookup::surfaceX] *= size[0];
        values[Lookup::surfaceY] *= size[1];
        double &x = values[Lookup::normalX], &y = values[Lookup::normalY];
        // A mean of two unit vectors that differ is shorter than 1, so the normal is stretched
        // again. With no direction left it points straight outwards, which is -y because radii
        // count negative.
        if (const double length = std::hypot(x, y); length > 0)
            x /= length, y /= length;
        else
            x = 0, y = -1;
        std::ranges::copy(values, &block[Lookup::NodeStart(strip)]);
    }
    return block;
}

// Whether the block has all results that the tyre needs. In a file of partial results some are missing.
bool IsAnalysed(const Lookup::RealtimeBlock& block) {
    // These stiffnesses must be above 0: `MakeRing` takes the roots of their products with mass
    // and inertia, and would give a freedom without stiffness no damping. `UpdateGas` divides by a
    // volume looked up from these blocks. The comparisons also turn down NaN.
    const RingStiffness k = RingStiffness::Of(block);
    const auto finite = [&](size_t first, size_t count) {
        return std::all_of(&block[first], &block[first] + count, [](float v) { return std::isfinite(v); });
    };
    // Only a node's values up to `normalY` are tested; a gap in a later one does not reject the
    // file.
    for (size_t strip = 0; strip < treadStrips; ++strip)
        if (!finite(Lookup::NodeStart(strip), Lookup::normalY + 1)) return false;
    return finite(Lookup::stiffness, Lookup::headerSize - Lookup::stiffness) &&
           block[Lookup::cavityVolume] > 0 && k.forceXByX > 0 && k.forceYByY > 0 && k.torqueXByTurnX > 0 &&
           k.torqueYByTurnY > 0;
}

}  // namespace

void RigidRingTire::LoadFromFile(const pTavik::pmRigidBody* rim, std::string_view path, double radius,
                                 double defaultStatic, double defaultSliding, double gaugePressure,
                                 double temperature) {
    // From here until `MakeTread` fills `elements`, the tyre counts as not loaded, so each early
    // return leaves it that way.
    Clear();
    if (path.empty()) return;
    QuasiStaticTireModel construction(false);
    if (!construction.ReadContents(path, &parameters)) {
        TRACE(1, "Could not find tire file \"%s\"", std::string(path).c_str());
        return;
    }
    construction.ComputeInnerPoints();
    // `TakeConstruction` may have filled the zones and the lookup before it finds a fault, hence
    // the second `Clear`.
    if (const char* const fault = TakeConstruction(construction)) {
        TRACE(1, "Tire file \"%s\" is of no use: %s", std::string(path).c_str(), fault);
        return Clear();
    }

    // Written as a negation so that NaN gets the default too, like 0 and negative values.
    if (!(parameters.staticBaseCoefficient > 0)) parameters.staticBaseCoefficient = defaultStatic;
    if (!(parameters.slidingBaseCoefficient > 0)) parameters.slidingBaseCoefficient = defaultSliding;
    pressureSensitivity = parameters.pressureTable.chosen
                              ? PressureSensitivityCurve::FromTable(parameters.pressureTable)
                              : PressureSensitivityCurve::FromPower(parameters.pressurePower);
    // The state at rest, with a squared spin of 0. The block must be there before `MakeTread`
    // reads the strips and `MakeRing` the stiffnesses. `StartHeat` comes after `MakeTread` because
    // `Inflate` does nothing while there are no elements.
    lookup.Interpolate(block, {gaugePressure, temperature, 0});
    MakeTread();
    StartHeat(gaugePressure, temperature);
    MakeRing(rim, radius);
}

// Takes over what the realtime tyre needs of a construction. Gives what is wrong with that, or null.
const char* RigidRingTire::TakeConstruction(const QuasiStaticTireModel& construction) {
    const Lookup& results = construction.results;
    // A strip is interpolated between a node and the next one, so a single node can't serve.
    if (construction.nodes.size() < 2 || results.data.empty()) return "it has no lookup data";
    const ZoneSources sources = BuildLateralZones(construction);
    if (!(sources[1].outerWidth > 0)) return "its profile has no tread between RealtimeCamberLimit's angles";
    if (!(parameters.maxRadiusWithExtension > 0)) return "MaxRadiusWithExtension must be above 0";
    // The layers at and below the surface that carry the heat must fit into the tread of each
    // strip, with some depth to spare.
    const double warmed = parameters.thermalDepthAtSurface + parameters.thermalDepthBelowSurface;
    for (size_t strip = 0; strip < treadStrips; ++strip)
        if (!(sources[strip + 1].treadDepth > warmed))
            return "its tread needs a TreadDepth above ThermalDepthAtSurface + ThermalDepthBelowSurface";
    heat.zones = DeriveLateralZones(sources, parameters);

    // Copies the grid's axes and drops the full blocks. Assigning a new vector frees their memory,
    // which `clear` would keep. From here on the blocks must be read from `results`, and the node
    // count is that of the strips.
    lookup = results;
    lookup.data = std::vector<double>();
    lookup.NumNodes = treadStrips;
    for (size_t i = 0; i < results.GridPointCount(); ++i)
        lookup.realtimeBlocks.push_back(ConvertBlock(results.Block(i), sources, parameters.sizeMultiplier));
    // Tested after the conversion, on the values that the tyre will really use. One bad grid point
    // is enough to refuse the file.
    return std::ranges::all_of(lookup.realtimeBlocks, IsAnalysed) ? nullptr : "its lookup data is unfinished";
}

void RigidRingTire::MakeTread() {
    elements.resize(nodeCount);
    probes.Allocate(nodeCount);
    for (size_t i = 0; i < elements.size(); ++i) {
        TreadElement& element = elements[i];
        // With 7 strips, element 16 is strip 2 at angle 2.
        element.angle = uint8_t(i / treadStrips), element.strip = uint8_t(i % treadStrips);
        const auto [sine, cosine] = ringAngleTable[element.angle];
        const Strip strip = GetStrip(element.strip);
        // The axle lies along x. As `strip.y` is a negative radius, angle 0 lies at -z and a
        // quarter turn further at -y.
        const Vec3d tip(strip.x, strip.y * sine, strip.y * cosine);
        const Vec3d normal(strip.normalX, strip.normalY * sine, strip.normalY * cosine);
        // The probe runs from one bristle length inside the tread out to the surface, along the
        // strip's normal.
        probes.segments[i] = {tip - normal * parameters.bristleLength, tip};
        profile[element.strip] = {strip.x, strip.y};
    }
    std::ignore = probes.Build();  // the tree can take far more probes than there are
    contacts.reserve(nodeCount);
    hits.reserve(nodeCount);
    walls.reserve(256);
    // Taken while `block` still holds the state without spin.
    unloadedRadius = lastReport.radius = FindRadius();
}

void RigidRingTire::MakeRing(const pTavik::pmRigidBody* rim, double radius) {
    const auto [mass, aboutX, aboutY, aboutZ] = parameters.ringMassInertia;
    ring.SetName("Tire Rigid Ring");
    // A mass that is missing or not above 0 becomes 10.5 kg.
    ring.SetMass(mass > 0 ? mass : 10.5);
    // The file's inertia counts only if all three values are above 0. Otherwise the default grows
    // with the radius: 0.62 m gives twice the values for 0.31 m.
    ring.SetInertia(aboutX > 0 && aboutY > 0 && aboutZ > 0 ? Vec3d(aboutX, aboutY, aboutZ)
                                                           : Vec3d(0.9, 0.65, 0.65) * (radius / 0.31));
    if (rim) ResetState(rim->position, rim->GetEulerAngles(), rim->velocity, rim->angularVelocity);

    const RingStiffness k = RingStiffness::Of(block);
    const auto damping = [&](size_t freedom, double inertia, double stiffness) {
        // `ringDamper` is a share of the critical damping, 2 sqrt(m k). A share of 0.05 with 10 kg
        // and 400000 N/m gives 0.05 * 2 * 2000 = 200 N s/m.
        return parameters.ringDamper[freedom] * 2 * std::sqrt(std::max(inertia * stiffness, 0.0));
    };
    // Needs the ring's mass, set above. The ring is round, so y and z share one stiffness, yet
    // each has its own share of damping.
    shiftDamping = {damping(0, ring.mass, k.forceXByX), damping(1, ring.mass, k.forceYByY),
                    damping(2, ring.mass, k.forceYByY)};
    turnDamping = {damping(3, ring.inertia.x, k.torqueXByTurnX), damping(4, ring.inertia.y, k.torqueYByTurnY),
                   damping(5, ring.inertia.z, k.torqueYByTurnY)};
}
