// Rising breakpoints to interpolate between. The values that belong to them are kept by the table's user.
#pragma once

#include <algorithm>
#include <cfloat>
#include <cstddef>
#include <vector>

class BreakpointTable {
  public:
    // `Find` gives a value outside the table a fraction below 0 or above 1 in the outermost segment. It grows
    // with this slope, up to this limit: `low` below the first breakpoint, `high` above the last one.
    float lowSlope = 1, lowLimit = -FLT_MAX, highSlope = 1, highLimit = FLT_MAX;

    struct Place {
        int index;  // of the segment between two breakpoints; below 0 in a table without any segment
        double fraction;

        // The indices of the two values to blend. In a table without a segment both are 0.
        size_t Lower() const { return size_t(std::max(index, 0)); }
        size_t Upper() const { return size_t(std::max(index + 1, 0)); }
    };

    bool CanAppend(double x) const { return entries.empty() || x > entries.back().x; }
    void Append(double x) {
        if (!entries.empty()) entries.back().inverseSpan = 1 / (x - entries.back().x);
        entries.push_back({x, 0});
    }
    void Assign(const BreakpointTable& source) { entries = source.entries; }  // copies the breakpoints alone
    void Clear() { entries.clear(); }

    size_t Count() const { return entries.size(); }
    double operator[](size_t i) const { return entries[i].x; }

    Place Find(double value) const {
        if (entries.size() < 2) return {int(entries.size()) - 2, 0};
        const auto above = std::upper_bound(entries.begin() + 1, entries.end() - 1, value,
                                            [](double v, const Entry& entry) { return v < entry.x; });
        double fraction = (value - above[-1].x) * above[-1].inverseSpan;
        if (fraction < 0)
            fraction = std::max(lowSlope * fraction, double(lowLimit));
        else if (fraction > 1)
            fraction = std::min(1 + highSlope * (fraction - 1), double(highLimit));
        return {int(above - entries.begin()) - 1, fraction};
    }

  private:
    struct Entry {
        double x, inverseSpan;
    };
    std::vector<Entry> entries;
};
