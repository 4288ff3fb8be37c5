// Writes a tyre file (.tgm): the whole of it, or new lookup data into one that a person wrote.
#include <bit>

#include "foundation/numbertext.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/units.h"
#include "tyre/quasistatic/quasistatictiremodel.h"

namespace {

// Used both to write the section and to find the old one, so the two can't drift apart.
constexpr std::string_view lookupSection = "[LookupData]";

// The numbers are written so that reading gives the same double back. One value stands bare, as in
// TreadDepth=0.008; several are put in brackets, as in RingAndRim=(1,0).
std::string Line(std::string_view key, std::initializer_list<double> values) {
    std::string list;
    for (const double value : values) list += (list.empty() ? "" : ",") + FormatRoundTripNumber(value);
    return std::string(key) + (values.size() > 1 ? "=(" + list + ")\n" : "=" + list + "\n");
}

std::string AxisLines(std::string_view key, const BreakpointTable& axis) {
    std::string text;
    // One line for each breakpoint, in the table's rising order, because the reader refuses a line
    // that does not rise. An empty axis gives no text.
    for (size_t i = 0; i < axis.Count(); ++i) text += Line(key, {axis[i]});
    return text;
}

std::string MaterialLines(std::string_view key, const MaterialTable& table) {
    std::string text;
    for (size_t i = 0; i < table.rows.size(); ++i) {
        const TireMaterial& row = table.rows[i];
        // The -1 fills the fifth place, which the reader skips. Without it the row would have six
        // numbers, and the reader would refuse it.
        text += Line(key, {table.temperatures[i], row.density, row.youngsModulus, row.poissonsRatio, -1,
                           row.specificHeat, row.conductivity});
    }
    return text;
}

// This section comes first in the file, as the reader needs the axes and NumNodes to size the
// lookup data. The camber limit goes out in degrees, and the reader turns it back into radians.
std::string FormatAnalysis(const QuasiStaticTireModel& model) {
    const RigidRingLookup& results = model.results;
    const Vec3d &total = results.TotalInertiaStandard, &ring = results.RingInertiaStandard;
    return FormatText("[QuasiStaticAnalysis]\nNumLayers=%d\nNumSections=%d\n", int(model.NumLayers),
                      int(model.NumSections)) +
           Line("RimVolume", {model.RimVolume}) +
           Line("RealtimeCamberLimit", {model.RealtimeCamberLimit * degreesPerRadian}) +
           AxisLines("GaugePressure", results.GaugePressure) +
           AxisLines("CarcassTemperature", results.CarcassTemperature) +
           AxisLines("RotationSquared", results.RotationSquared) +
           FormatText("NumNodes=%d\n", int(results.NumNodes)) + Line("VolumeLoad", {results.VolumeLoad}) +
           Line("LoadCamber", {results.LoadCamber}) + Line("LoadInclination", {results.LoadInclination}) +
           Line("LoadDeflection", {results.LoadDeflection}) + Line("TotalMass", {results.TotalMass}) +
           Line("TotalInertiaStandard", {total.x, total.y, total.z}) + Line("RingMass", {results.RingMass}) +
           Line("RingInertiaStandard", {ring.x, ring.y, ring.z}) + "\n";
}

std::string FormatNode(const TireNode& node, size_t index) {
    // The order across, through, around is that of the array, which the reader fills by position.
    const auto& [across, through, around] = node.conductivityFactors;
    std::string text = FormatText("[Node] // %d\n", int(index)) +
                       Line("Geometry", {node.outer.x, node.outer.y, node.thickness}) +
                       MaterialLines("BulkMaterial", node.bulkMaterial) +
                       Line("AnisoCarcassConductivityMult", {across, through, around}) +
                       Line("TreadDepth", {node.treadDepth}) +
                       MaterialLines("TreadMaterial", node.treadMaterial) +
                       Line("RingAndRim", {node.ringShare, node.rimStiffness});
    // A ply's material rows must follow its PlyParams directly, since the reader gives them to the
    // latest ply.
    for (const TirePly& ply : node.plies)
        text += Line("PlyParams", {ply.angle * degreesPerRadian, ply.thickness, double(ply.flags)}) +
                MaterialLines("PlyMaterial", ply.material);
    return text + "\n";
}

std::string FormatLookup(const RigidRingLookup& lookup) {
    constexpr double version = 1.101;
    constexpr size_t valuesPerLine = 8;  // each value is two words, the low one first
    std::string text = std::string(lookupSection) + FormatText("\nVersion=%.3f", version);
    for (size_t i = 0; i < lookup.data.size(); ++i) {
        // The line break comes before each row and before the checksum, not after, so empty data
        // still gives a well-formed section.
        if (i % valuesPerLine == 0) text += "\nBin=";
        const auto bits = std::bit_cast<uint64_t>(lookup.data[i]);
        // Written as bits, so nothing is rounded and the checksum still fits after reading. 1.0
        // becomes 000000003ff00000, and a full row has 128 digits.
        text += FormatText("%08x%08x", uint32_t(bits), uint32_t(bits >> 32));
    }
    return text + FormatText("\nChecksum=%d\n\n", lookup.Checksum());
}

std::string WithoutLookup(std::string_view file) {
    std::string kept;
    for (bool skipping = false; !file.empty();) {
        const std::string_view line = file.substr(0, file.find('\n'));
        // The last line may lack its line break; one step past it would go beyond the end of the
        // text, hence the smaller of the two.
        file.remove_prefix(std::min(line.size() + 1, file.size()));
        // The comment is cut off, as the reader does. Otherwise an old lookup section whose header has a
        // comment would stay, and hide the new one.
        const std::string_view bare = TrimBlanks(line.substr(0, line.find("//")));
        // A header settles the matter until the next one, so sections after the old lookup data
        // are kept.
        if (bare.starts_with('[')) skipping = TextEqualNoCase(bare, lookupSection);
        // A line break is added even if the last line had none, so the new section's header starts
        // on a line of its own.
        if (!skipping) kept.append(line) += '\n';
    }
    return kept;
}

}  // namespace

bool QuasiStaticTireModel::WriteFile(std::string_view path, bool lookupOnly) const {
    // With lookupOnly, a person's file keeps its text and comments. The backup comes first, and if
    // it fails the file is not touched. If there is no old text to read, the whole file is written
    // from the model.
    if (const std::optional<std::string> old = lookupOnly ? ReadWholeFile(path) : std::nullopt)
        return CopyFileContents(path, std::string(path) + ".bak") &&
               WriteWholeFile(path, WithoutLookup(*old) + FormatLookup(results));
    // The lookup data goes last, because the reader takes it up to the end of the file and needs
    // the nodes before it. Mirrored nodes are written out like the others, and no [Realtime]
    // section is written.
    std::string text = FormatAnalysis(*this);
    for (size_t i = 0; i < nodes.size(); ++i) text += FormatNode(nodes[i], i);
    return WriteWholeFile(path, text + FormatLookup(results));
}
