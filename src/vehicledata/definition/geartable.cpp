#include "vehicledata/definition/geartable.h"

#include <algorithm>

#include "foundation/keywordfile.h"

namespace {

void SortByFallingRatio(std::vector<GearPair>& pairs) {
    std::stable_sort(pairs.begin(), pairs.end(),
                     [](const GearPair& a, const GearPair& b) { return a.GetRatio() > b.GetRatio(); });
}

}  // namespace

void GearTable::Read(std::string_view fileName) {
    Clear();
    KeywordFile file;
    if (!file.Open(fileName)) return;
    while (file.NextLine()) {
        const bool finalDrive = file.Contains("[FINAL_DRIVE]");
        if (!finalDrive && !file.Contains("[GEAR_RATIOS]")) {
            file.ReportIfCutOff();
            continue;
        }
        std::vector<GearPair>& pairs = finalDrive ? finalDrives : gears;
        while (file.NextKeyLine()) {
            if (GearPair pair; file.Ints("ratio", pair.driving, pair.driven)) {
                if (pair.driving <= 0) file.Report("A ratio needs tooth counts above 0");
                pairs.push_back(pair);
            }
            if (finalDrive) file.Ints("bevel", bevel.driving, bevel.driven);
        }
        SortByFallingRatio(pairs);
    }
}

double GearTable::GetFinalDriveRatio(int i) const {
    const GearPair pair = GetFinalDrive(i);
    if (pair.driving <= 0 || bevel.driving <= 0) return 0;
    return double(pair.driven) * bevel.driven / (double(pair.driving) * bevel.driving);
}
