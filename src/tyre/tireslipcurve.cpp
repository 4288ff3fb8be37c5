// Slip curves: a smooth line through the points of the file, scaled so that its peak is 1.
#include <cstdlib>

#include "foundation/keywordfile.h"
#include "foundation/linear.h"
#include "tyre/tirebrand.h"

namespace {

void ReadPoints(KeywordFile& file, const std::string& curveName, std::vector<double>& points) {
    const std::string& line = file.Text();
    for (size_t at = line.find_first_not_of(" \t,"); at != std::string::npos;) {
        const size_t end = std::min(line.find_first_of(" \t,", at), line.size());
        const std::string token = line.substr(at, end - at);
        at = line.find_first_not_of(" \t,", end);
        if (token.find_first_not_of("0123456789.-") != std::string::npos)
            file.Report("Unexpected numeric character in data point \"%s\" from tire slip curve \"%s\"",
                        token.c_str(), curveName.c_str());
        char* rest = nullptr;
        const double value = std::strtod(token.c_str(), &rest);
        if (rest == token.c_str() || !std::isfinite(value))
            file.Report("Skipping unexpected data point \"%s\" in tire slip curve \"%s\"", token.c_str(),
                        curveName.c_str());
        else
            points.push_back(value);
    }
}

}  // namespace

void TireSlipCurve::Read(KeywordFile& file) {
    Clear();
    double step = 0.01;
    bool inData = false;
    std::vector<double> points;
    while (file.NextKeyLine()) {
        if (inData) {
            ReadPoints(file, Name, points);
        } else if (file.Contains("DATA:")) {
            inData = true;
        } else {
            file.Quoted("Name", Name);
            file.Plain("Step", step);
            file.Plain("DropoffFunction", DropoffFunction);
        }
    }
    if (!(step > 0))
        file.Report("Tire slip curve step must be positive for curve \"%s\"", Name.c_str());
    else if (points.size() < 3)
        file.Report("Need at least %d data points found for tire slip curve \"%s\"", 3, Name.c_str());
    else if (points[0] != 0)
        file.Report("First data point must be zero in tire slip curve \"%s\"", Name.c_str());
    else if (*std::max_element(points.begin(), points.end()) <= 0)
        file.Report("No data point is above zero in tire slip curve \"%s\"", Name.c_str());
    else
        Build(points, step);
}

void TireSlipCurve::Build(const std::vector<double>& p, double step) {
    const size_t count = p.size();
    // Between each two points lies a cubic. Its slope at a point is that of the line through the point's
    // neighbours; at the last point it is level.
    double slope = count >= 4 ? ((p[2] - p[0]) * 2 - (p[3] - p[1])) * 0.5 : p[1] - p[0];
    segments.resize(count);
    for (size_t k = 0; k + 1 < count; ++k) {
        const double nextSlope = k + 2 < count ? (p[k + 2] - p[k]) / 2 : 0;
        const double u = double(k), v = u + 1;
        double rows[4][5] = {{u * u * u, u * u, u, 1, p[k]},
                             {v * v * v, v * v, v, 1, p[k + 1]},
                             {3 * u * u, 2 * u, 1, 0, slope},
                             {3 * v * v, 2 * v, 1, 0, nextSlope}};
        if (SolveLinear4(rows) == 0) {
            segments[k] = {rows[0][4], rows[1][4], rows[2][4], rows[3][4]};
        } else {
            const double rise = p[k + 1] - p[k];
            segments[k] = {0, 0, rise, p[k] - rise * u};
        }
        slope = nextSlope;
    }
    segments.back() = {0, 0, 0, p.back()};

    double peak = 0;
    PeakPosition = 0;
    for (size_t k = 0; k < count; ++k) {
        const Segment& s = segments[k];
        const double start = double(k), end = start + 1;
        const auto consider = [&](double u) {
            const double value = s.At(u);
            if (value > peak) peak = value, PeakPosition = u;
        };
        consider(start);
        const double discriminant = 4 * s.b * s.b - 12 * s.a * s.c;
        if (s.a != 0 && discriminant >= 0) {
            for (const double sign : {1.0, -1.0}) {
                const double u = -(2 * s.b + sign * std::sqrt(discriminant)) / (6 * s.a);
                if (u > start && u < end) consider(u);
            }
        }
        consider(end);
    }
    for (Segment& s : segments) s.a /= peak, s.b /= peak, s.c /= peak, s.d /= peak;
    DropoffScale = (1 - DropoffFunction) / (PeakPosition * step);
}
