// What the time to load content depends on: parsing text and finding files.
#include "../example/tools/kit/packarchive.h"
#include "../tests/support/tempfolder.h"
#include "foundation/configline.h"
#include "foundation/keyvalue.h"
#include "foundation/masmanager.h"
#include "support/figure.h"

namespace {

// `bytes` is what one iteration handles, not the total: the counter multiplies it by the
// iterations and divides by the time. With 1,000,000 bytes and 200 iterations in 2 s it shows 1 *
// 200 / 2 = 100 MB/s.
void SetMegabytesPerSecond(benchmark::State& state, size_t bytes) {
    state.counters["value"] =
        benchmark::Counter(double(bytes) * 1e-6, benchmark::Counter::kIsIterationInvariantRate);
}

void ReadKeyValueText(benchmark::State& state) {
    std::string text;
    for (int i = 0; i < 20000; ++i)
        text += FormatText("Vehicle %d\n{\n  Description = Wren %d  // a comment\n  Power = %d\n}\n", i, i,
                           i * 3);
    for (auto _ : state) {
        // Each pass gets a new tree, so that none adds to the entries of the one before.
        // Destroying the tree is timed as well.
        KeyValueTree tree;
        tree.ReadText(text, "bench");
        benchmark::DoNotOptimize(tree.root.children.size());
    }
    SetMegabytesPerSecond(state, text.size());
}

void ReadConfigLines(benchmark::State& state) {
    constexpr std::string_view lines[] = {"  SpringRange=(45000.0, 5000.0, 12) // N/m",
                                          "TireCompound=\"Soft\"   // name", "Mass=1045.5", ""};
    ConfigLine line;
    std::string name;
    double a = 0, b = 0, c = 0;
    size_t bytes = 0;
    // The 1 stands for the line end that a file would have, so a pass counts 42 + 29 + 11 + 0 + 4
    // = 86 bytes.
    for (const std::string_view text : lines) bytes += text.size() + 1;
    for (auto _ : state) {
        for (const std::string_view text : lines) {
            line.Normalize(text);
            // The first match ends the chain: the Mass line takes one attempt, the SpringRange
            // line all three.
            const bool read = line.ReadDoubles("Mass", a) || line.ReadQuoted("TireCompound", name) ||
                              line.ReadDoubles("SpringRange", a, b, c);
            benchmark::DoNotOptimize(read);
        }
    }
    SetMegabytesPerSecond(state, bytes);
}

void OpenArchivedFile(benchmark::State& state) {
    const TempFolder folder;
    std::vector<PackedFile> files;
    for (int i = 0; i < 10000; ++i) files.push_back({FormatText("file%05d.txt", i), std::string(200, 'x')});
    folder.Write("many.mas", PackArchive(files));
    MasArchive* archive = nullptr;
    if (MasOpenArchive(archive, "many.mas") != 0) state.SkipWithError("the archive does not open");
    platform::SleepMs(100);  // waits, since the listing of a folder that has just changed is not kept
    size_t i = 0;
    for (auto _ : state) {
        if (!MasOpenFile(files[i].name)) state.SkipWithError("a file is missing");
        // 7919 shares no factor with 10,000, so the order 0, 7919, 5838, 3757 and so on reaches
        // each file once before any repeats, and neighbours in the list are not opened in turn.
        i = (i + 7919) % files.size();
    }
    // Reached after a skip too, and while `folder` still exists, since that is destroyed only when
    // the function returns.
    ResetMasManager();
}

}  // namespace

int main() {
    return RunFigures({
        {"foundation", "key/value text", "MB/s", 50, true, ReadKeyValueText},
        {"foundation", "keyword lines", "MB/s", 50, true, ReadConfigLines},
        {"foundation", "a file opened among 10,000 archived ones", "us", 5, false, OpenArchivedFile},
    });
}
