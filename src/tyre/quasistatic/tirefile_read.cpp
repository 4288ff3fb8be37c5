// Reads a tyre file (.tgm): the construction, the lookup data found for it, and what the realtime tyre adds.
#include <bit>
#include <charconv>

#include "foundation/keywordfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "foundation/units.h"
#include "tyre/quasistatic/quasistatictiremodel.h"
#include "tyre/quasistatic/realtimeparameters.h"

namespace {

// Works on one current line, held by the file. A section's loop stops at the next header without
// passing it, so Read still finds that header as the current line. Within a section, a line is
// offered to one key after another, and those that don't match leave their values alone.
class TireFileReader {
  public:
    TireFileReader(KeywordFile& from, QuasiStaticTireModel& into, RigidRingRealtimeParameters* parameters)
        : file(from), model(into), lookup(into.results), realtime(parameters) {}

    void Read() {
        // The loop has no step of its own: each branch must move the file on, or it would never
        // end.
        for (NextLine(); hasLine;) {
            if (IsSection("[QuasiStaticAnalysis]")) {
                while (NextKey()) ReadAnalysisKey();
            } else if (IsSection("[Node]")) {
                // Each header starts a new node, even if no keys follow it. The keys go to the
                // newest node.
                for (model.nodes.emplace_back(); NextKey();) ReadNodeKey(model.nodes.back());
            } else if (IsSection("[MirrorNodesAbove]")) {
                ReadMirror();
            } else if (IsSection("[Realtime]") && realtime) {
                while (NextKey()) ReadRingKey(*realtime), ReadFrictionKey(*realtime), ReadHeatKey(*realtime);
            } else if (IsSection("[LookupData]")) {
                ReadLookup();
            } else {
                // Passes over one line. Unknown sections go by here line by line, and so does
                // [Realtime] when the caller gave no place for its parameters.
                NextLine();
            }
        }
        // These wait for the end of the file, since nodes, layers and sections may come in any
        // order.
        OrderProfile();
        LimitMesh();
    }

  private:
    static constexpr size_t mostNodes = 1000, mostPoints = 200000;

    KeywordFile& file;
    QuasiStaticTireModel& model;
    RigidRingLookup& lookup;
    RigidRingRealtimeParameters* realtime;
    bool hasLine = false;

    // --- lines and values -------------------------------------------------------------------------

    bool NextLine() { return hasLine = file.NextLine(); }
    bool NextKey() { return NextLine() && !file.Text().starts_with('['); }  // blank lines end no section
    bool IsSection(std::string_view name) const { return TextEqualNoCase(file.Text(), name); }
    bool IsKey(std::string_view key) const { return TextEqualNoCase(file.Key(), key); }

    // True when all numbers were read; those before a faulty one are taken all the same. Infinite numbers are
    // allowed.
    template <class... Doubles>
    bool AnyNumbers(const char* key, Doubles&... values) {
        // False can mean another key or a faulty line; a report is made for the second alone.
        if (!IsKey(key)) return false;
        if (file.Line().ReadDoubles(key, values...)) return true;
        file.Report("%s needs %zu number%s", key, sizeof...(values), sizeof...(values) == 1 ? "" : "s");
        return false;
    }
    template <class... Doubles>
    bool Numbers(const char* key, Doubles&... values) {
        // Lets an infinite or NaN line be undone as a whole, so the values from before stay in
        // force. A line that is merely too short keeps what was read.
        const std::tuple<Doubles...> before(values...);
        const bool complete = AnyNumbers(key, values...);
        // The key is tested first, so values that belong to other lines are not judged or reported
        // here.
        if (!IsKey(key) || (std::isfinite(values) && ...)) return complete;
        file.Report("%s must be finite", key);
        std::tie(values...) = before;
        return false;
    }
    template <size_t count>
    bool Numbers(const char* key, std::array<double, count>& values) {
        // Hands the elements over one by one, so an array of four needs a line of four numbers.
        return std::apply([&](auto&... value) { return Numbers(key, value...); }, values);
    }
    void Count(const char* key, uint32_t& count, int least, int most) {
        // Read as a signed number, so that -1 is refused and does not turn into a huge count. A
        // refused value leaves the old one in place.
        int value = 0;
        if (!file.Ints(key, value)) return;
        if (value >= least && value <= most)
            count = uint32_t(value);
        else
            file.Report("%s must lie between %d and %d", key, least, most);
    }
    bool Rises(const char* key, const BreakpointTable& table, double x) {
        // After breakpoints 300 and 350, a line with 340 is reported and left out, and reading
        // goes on.
        if (!table.CanAppend(x)) file.Report("%s must rise from line to line", key);
        return table.CanAppend(x);
    }
    void Breakpoint(const char* key, BreakpointTable& axis) {
        // Rises is asked after the number has been read; the other way round, lines with other
        // keys would cause false reports.
        if (double x = 0; Numbers(key, x) && Rises(key, axis, x)) axis.Append(x);
    }
    void MaterialRow(const char* key, MaterialTable& table) {
        // The fifth number has to be there but is not used. A row is added with its temperature or
        // not at all, so rows and temperatures stay in step.
        double temperature = 0, unused = 0;
        TireMaterial row;
        if (Numbers(key, temperature, row.density, row.youngsModulus, row.poissonsRatio, unused,
                    row.specificHeat, row.conductivity) &&
            Rises(key, table.temperatures, temperature))
            table.Append(temperature, row);
    }

    // --- construction -----------------------------------------------------------------------------

    void ReadAnalysisKey() {
        Count("NumLayers", model.NumLayers, 1, 100);
        // From three sections up, the neighbours on the two sides of a section are different ones.
        Count("NumSections", model.NumSections, 3, 10000);
        Numbers("RimVolume", model.RimVolume);
        // The file has degrees and the model radians: 90 becomes about 1.571. The local value
        // keeps the conversion from touching the stored limit on lines with other keys.
        if (double limit = 0; Numbers("RealtimeCamberLimit", limit))
            model.RealtimeCamberLimit = limit * radiansPerDegree;
        Breakpoint("GaugePressure", lookup.GaugePressure);
        Breakpoint("CarcassTemperature", lookup.CarcassTemperature);
        Breakpoint("RotationSquared", lookup.RotationSquared);
        // 0 stands for a number that is not given; ReadLookupData then counts the nodes. The upper
        // limit leaves room for 1000 nodes and their mirror images.
        Count("NumNodes", lookup.NumNodes, 0, 2 * mostNodes);
        // From here on infinite numbers are accepted, unlike the keys above.
        AnyNumbers("VolumeLoad", lookup.VolumeLoad);
        AnyNumbers("LoadCamber", lookup.LoadCamber);
        AnyNumbers("LoadInclination", lookup.LoadInclination);
        AnyNumbers("LoadDeflection", lookup.LoadDeflection);
        AnyNumbers("TotalMass", lookup.TotalMass);
        AnyNumbers("RingMass", lookup.RingMass);
        Vec3d &total = lookup.TotalInertiaStandard, &ring = lookup.RingInertiaStandard;
        AnyNumbers("TotalInertiaStandard", total.x, total.y, total.z);
        AnyNumbers("RingInertiaStandard", ring.x, ring.y, ring.z);
    }

    void ReadNodeKey(TireNode& node) {
        Numbers("Geometry", node.outer.x, node.outer.y, node.thickness);
        MaterialRow("BulkMaterial", node.bulkMaterial);
        Numbers("AnisoCarcassConductivityMult", node.conductivityFactors);
        Numbers("TreadDepth", node.treadDepth);
        MaterialRow("TreadMaterial", node.treadMaterial);
        Numbers("RingAndRim", node.ringShare, node.rimStiffness);
        // Opens a new ply; the PlyMaterial lines after it belong to it until the next PlyParams.
        // The flags are read as a double and rounded to the nearest whole number.
        if (double angle = 0, thickness = 0, flags = 0; Numbers("PlyParams", angle, thickness, flags))
            node.plies.push_back({angle * radiansPerDegree, thickness, uint8_t(std::lrint(flags)), {}});
        // Before the first PlyParams there is no ply to take a material, and the line is passed
        // over.
        if (!node.plies.empty()) MaterialRow("PlyMaterial", node.plies.back().material);
    }

    // Mirrors once the section's keys are read, as they decide how, and takes the nodes read so
    // far. Nodes further down the file are not mirrored. The limit keeps repeated sections from
    // growing the list without bound.
    void ReadMirror() {
        int complement = 1;
        while (NextKey()) file.Ints("ComplementPlyAngles", complement);
        if (model.nodes.size() <= mostNodes)
            model.MirrorNodes(complement != 0);
        else
            file.Report("Too many nodes to mirror");
    }

    // Puts the nodes in order, from the bead at the greater x. Which side of the profile is outside follows
    // from that order.
    void OrderProfile() {
        std::vector<TireNode>& nodes = model.nodes;
        // The two ends alone decide: a profile from x = -0.15 to 0.15 is reversed, one from 0.15
        // to -0.15 stays. With equal ends, or a single node, nothing is changed.
        if (nodes.empty() || nodes.front().outer.x >= nodes.back().outer.x) return;
        std::ranges::reverse(nodes);
        for (TireNode& node : nodes)
            for (TirePly& ply : node.plies) ply.TurnRound();
    }

    void LimitMesh() {
        // 100 nodes, 4 layers and 200 sections make 80000 points and pass; with 600 sections they
        // make 240000 and do not.
        if (model.nodes.size() * model.NumLayers * model.NumSections <= mostPoints) return;
        file.Report("Nodes, layers and sections make more than %zu points: the tyre can't be analysed",
                    mostPoints);
        // No sections means no points to solve. The nodes and the lookup data stay as they were
        // read.
        model.NumSections = 0;
    }

    // --- realtime ---------------------------------------------------------------------------------

    void ReadRingKey(RigidRingRealtimeParameters& p) {
        auto &spring = p.bristleSpring, &damper = p.bristleDamper;
        Numbers("TemporaryBristleSpring", spring.lateral, spring.normal, spring.longitudinal);
        Numbers("TemporaryBristleDamper", damper.lateral, damper.normal, damper.longitudinal);
        Numbers("TemporaryRingMassInertia", p.ringMassInertia);
        Numbers("TemporaryRingDamper", p.ringDamper);
        Numbers("SizeMultiplier", p.sizeMultiplier);
        Numbers("BristleLength", p.bristleLength);
        Numbers("MaxRadiusWithExtension", p.maxRadiusWithExtension);
    }

    void ReadFrictionKey(RigidRingRealtimeParameters& p) {
        // The numbers of this key are doubled, so 0.8 is stored as 1.6, while the two keys below
        // store theirs as they stand. If a file has both kinds, the later line wins.
        if (Numbers("TemporaryCoefficients", p.staticBaseCoefficient, p.slidingBaseCoefficient))
            p.staticBaseCoefficient *= 2, p.slidingBaseCoefficient *= 2;
        Numbers("StaticBaseCoefficient", p.staticBaseCoefficient);
        Numbers("SlidingBaseCoefficient", p.slidingBaseCoefficient);
        Numbers("MarbleEffectOnEffectiveLoad", p.marbleEffectOnEffectiveLoad);
        auto& power = p.pressurePower;
        // The line is read as four doubles, so the switch comes as a number too and is rounded: 1
        // turns it on, 0 off.
        if (double flag = 0;
            Numbers("RubberPressureSensitivityPower", power.exponent, power.reference, power.maximum, flag))
            power.normalise = std::nearbyint(flag) != 0;
        auto& table = p.pressureTable;
        // This line makes the table the chosen one; the entries on their own do not.
        if (Numbers("RubberPressureSensitivityTableParams", table.spacing, table.startSlope, table.endSlope))
            table.chosen = true;
        Numbers("RubberPressureSensitivityTableEntries", table.entries);
        Numbers("TerrainWeightOnContactTemperature", p.terrainWeightOnContactTemperature);
        Numbers("WLFParameters", p.wlf.glassTemperature, p.wlf.offset, p.wlf.c1, p.wlf.c2);
        Numbers("StaticRoughnessEffect", p.staticRoughnessEffect);
        Numbers("GrooveEffects", p.grooveEffects);
        Numbers("DampnessEffects", p.dampnessEffects);
        // The names stand in the order of p.curves and must be kept in it. The curve at p.sticking
        // is built from the points directly, the others through OverSpeed.
        constexpr const char* curveKeys[] = {"StaticCurve", "SlidingAdhesionCurve",
                                             "SlidingMicroDeformationCurve", "SlidingMacroDeformationCurve"};
        for (size_t i = 0; i < p.curves.size(); ++i)
            if (FrictionCurve::Points points{}; Numbers(curveKeys[i], points))
                p.curves[i] = i == p.sticking ? FrictionCurve(points) : FrictionCurve::OverSpeed(points);
        Numbers("TemporaryAbrasion", p.abrasion);
    }

    void ReadHeatKey(RigidRingRealtimeParameters& p) {
        Numbers("ThermalDepthAtSurface", p.thermalDepthAtSurface);
        Numbers("ThermalDepthBelowSurface", p.thermalDepthBelowSurface);
        auto& heat = p.dampingHeatEnergy;
        Numbers("DampingHeatEnergy", heat.sidewall, heat.carcass, heat.tread);
        // The switch fills in 1, 1, 0 if no damping heat has been given. A DampingHeatEnergy line
        // wins in either order: before this one it makes the sum of tests fail, after it it
        // overwrites the values.
        if (double on = 0; Numbers("TemporaryIncludeDampingHeat", on) && on != 0 && heat.sidewall == 0 &&
                           heat.carcass == 0 && heat.tread == 0)
            heat = {1, 1, 0};
        auto &inside = p.internalGasHeatTransfer, &outside = p.externalGasHeatTransfer;
        Numbers("InternalGasHeatTransfer", inside.still, inside.moving, inside.exponent);
        Numbers("ExternalGasHeatTransfer", outside.still, outside.moving, outside.exponent);
        Numbers("GroundContactConductance", p.groundContactConductance);
        Numbers("TireRadiationEmissivity", p.emissivity);
        Numbers("IgnitionParameters", p.ignition.temperature, p.ignition.coefficient, p.ignition.most);
        constexpr const char* gasKey = "InternalGasSpecificHeatAtConstantVolume";
        // Temperature and specific heat are added together or not at all, since the two lists are
        // matched by index.
        if (double at = 0, value = 0; Numbers(gasKey, at, value) && Rises(gasKey, p.gasTemperatures, at)) {
            p.gasTemperatures.Append(at);
            p.gasSpecificHeats.push_back(value);
        }
    }

    // --- lookup data ------------------------------------------------------------------------------

    void ReadLookup() {
        // A fault costs the lookup data but not the tyre: the construction stays, and the empty
        // data makes ReadFile ask Setup for new results.
        const char* const fault = ReadLookupData();
        if (!fault) return;
        file.Report("The lookup data is dropped: %s", fault);
        lookup.data.clear();
        model.analyse = true;
        // Some faults are found before a line is read, with the header still current. Without this
        // step Read would meet the same header again and never end.
        NextLine();
    }

    // Reads the lookup data, up to the end of the file. Gives what is wrong with it, or null.
    const char* ReadLookupData() {
        // A file that was written by hand may leave the numbers of nodes out: they are counted here.
        if (lookup.NumNodes == 0) lookup.NumNodes = uint32_t(model.nodes.size());
        // The size of a block follows from NumNodes, so another number would shift the values of
        // each block after the first. The nodes and axes must therefore stand before this section.
        if (lookup.NumNodes != model.nodes.size()) return "NumNodes is not the number of nodes";
        if (!lookup.AllocateData()) return "its axes are too long";
        size_t words = 0;
        // Headers do not end this loop, so a section that follows sound lookup data is not read.
        while (NextLine()) {
            if (file.Text().starts_with("BIN=") && !ReadWords(std::string_view(file.Text()).substr(4), words))
                return "it is longer than its axes and nodes need";
            // Tested when its line comes, over what has been filled in by then, so it must follow
            // the last words.
            if (int checksum = 0; file.Ints("Checksum", checksum) && checksum != lookup.Checksum())
                return "its checksum is wrong";
        }
        // Two words make a value: 3 grid points with 7 nodes need 3 * (24 + 7 * 40) = 912 values,
        // or 1824 words.
        return words < 2 * lookup.data.size() ? "it is cut short" : nullptr;
    }

    // Reads a line of words. Two words make a value, the low one first. False when there are more than the
    // data has room for.
    bool ReadWords(std::string_view digits, size_t& words) {
        // The count of words runs on from line to line, so a value may begin on one line and end
        // on the next. Fewer than eight digits left over are dropped.
        constexpr size_t wordLength = 8;
        for (; digits.size() >= wordLength; digits.remove_prefix(wordLength), ++words) {
            const char* const end = digits.data() + wordLength;
            uint32_t word = 0;
            // A word with a character that is not a hex digit ends the line. Its words are then
            // missing from the count.
            if (std::from_chars(digits.data(), end, word, 16).ptr != end) break;
            if (words / 2 >= lookup.data.size()) return false;
            double& value = lookup.data[words / 2];
            // Each word is put into its half by OR, which relies on AllocateData having filled the
            // data with zeros. 1.0 comes as 00000000, then 3ff00000.
            value =
                std::bit_cast<double>(std::bit_cast<uint64_t>(value) | uint64_t(word) << (words % 2 * 32));
        }
        return true;
    }
};

}  // namespace

bool QuasiStaticTireModel::ReadContents(std::string_view path, RigidRingRealtimeParameters* realtime) {
    // Done before the file is opened, so a failed read leaves an empty model and not the previous
    // tyre.
    Reset();
    KeywordFile file;
    if (!file.Open(path)) {
        TRACE(1, "could not open \"%s\"", std::string(path).c_str());
        return false;
    }
    TireFileReader(file, *this, realtime).Read();
    return true;
}

bool QuasiStaticTireModel::ReadFile(std::string_view path, RigidRingRealtimeParameters* realtime) {
    if (!ReadContents(path, realtime)) return false;
    // Setup is told whether results are lacking, which is so both for a file without lookup data
    // and for one whose data was dropped.
    Setup(results.data.empty());
    return true;
}
