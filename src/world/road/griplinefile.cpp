// The state of the road, kept in a file beside the track.
#include "content/catalogue/trackcatalogue.h"
#include "foundation/bytestream.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "world/road/roadsurface.h"

namespace {

// The version goes in with its closing zero, then the size of a cell and the number of points.
// LoadGripline compares the whole header, so a file with another cell size or point count is
// refused.
std::string MakeFileHeader(size_t pointCount) {
    constexpr char version[] = "0.113";
    ByteWriter header;
    header.Write(version, sizeof version);
    header.Put(int32_t(sizeof(RoadCell)), int32_t(pointCount));
    return header.bytes;
}

std::string GetFilePath(const TrackEntry& track) {
    constexpr size_t longestName = 63;
    return std::string(StripToFolder(track.path)) + WetRoad::fileName.substr(0, longestName);
}

}  // namespace

// Gripline::Setup puts in the hook; without one, loading and saving go ahead without its lock.
void WetRoad::Notify(Access access) const {
    if (notify) notify(access);
}

bool WetRoad::LoadGripline() {
    const TrackEntry* const track = GetCurrentTrackEntry();
    if (!track) return false;
    const std::string path = GetFilePath(*track), wanted = MakeFileHeader(points.size());
    SmartFile file;
    if (!file.OpenRead(path)) {
        TRACE(1, "Could not open %s", path.c_str());
        return false;
    }
    // Header and cells are read into buffers first, so that a short or unfitting file leaves the
    // road as it was.
    std::string header(wanted.size(), '\0');
    std::vector<RoadCell> read(points.size());
    const size_t length = read.size() * sizeof(RoadCell);
    const bool fits = file.Read(header.data(), header.size()) == header.size() && header == wanted &&
                      (read.empty() || file.Read(read.data(), length) == length);
    if (!fits) {
        TRACE(1, "%s is damaged or does not fit this track", path.c_str());
        return false;
    }
    // beforeLoad takes Gripline's lock, and afterLoad frees it once the simulation has the new
    // cells. No return may come between the two, or the next simulation step would wait forever.
    Notify(Access::beforeLoad);
    std::ranges::copy(read, cells.begin());
    Notify(Access::afterLoad);
    return true;
}

bool WetRoad::SaveGripline() {
    const TrackEntry* const track = GetCurrentTrackEntry();
    if (!track) return false;
    ByteWriter file{MakeFileHeader(points.size())};
    // The lock is held just while the cells are copied to memory, so that the simulation need not
    // wait for the file to be written.
    Notify(Access::beforeSave);
    file.PutArray(cells);
    Notify(Access::afterSave);
    const std::string path = GetFilePath(*track);
    if (WriteWholeFile(path, file.bytes, SmartFile::gzipSmallest)) return true;
    TRACE(1, "Could not write %s", path.c_str());
    return false;
}
