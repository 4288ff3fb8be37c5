// Sun and shade on the road are worked out once for a track and kept in a file.
#include "foundation/bytestream.h"
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "world/road/roadshade.h"
#include "world/sky/weathergfx.h"
#include "world/vidman.h"

namespace {

constexpr int32_t fileVersion = 211;

// The part of the file's header that must match exactly: all but the track detail.
std::string MakeIdentity(const RoadShade::Key& key) {
    ByteWriter file;
    file.Put(fileVersion, key.vertexCount, uint8_t(key.date.daylightSaving), key.date.timeZone);
    file.Put(key.date.year, key.date.month, key.date.day);
    file.Put(key.location.latitude, key.location.longitude, key.location.altitude);
    return file.bytes;
}

bool IsDirection(const Vec3& vector) { return std::fabs(vector.Length() - 1) < 0.01f; }

}  // namespace

// The shade is that of the date and the place that the sky has before a session gives it the track's.
RoadShade BuildShadeWords(WeatherGfx& gfx, std::span<const Vec3> points) {
    const RoadShade::Key key{int32_t(points.size()), gfx.GetTime(), gfx.GetLocation(),
                             int32_t(playerFile->trackDetail)};
    const std::string besideScene = std::string(StripExtension(vidMan->sceneFile)) + ".rrshd";
    const std::string cached = MakePath(Folder::log, "CBash\\" + std::string(GetPathFileName(besideScene)));
    RoadShade shade;
    if (shade.Read(besideScene, key) || shade.Read(cached, key)) return shade;

    platform::LocalTime time = key.date;
    for (size_t sample = 0; sample < RoadShade::sampleCount; ++sample) {
        const int seconds = RoadShade::firstSample + int(sample) * RoadShade::sampleInterval;
        time.hour = seconds / 3600, time.minute = seconds / 60 % 60, time.seconds = seconds % 60;
        shade.sunPath[sample] = gfx.GetSunDirection(time);
    }
    shade.Compute(points, CollectShadeCasters(gfx.scene));
    MakeDirectoryTree(StripToFolder(cached));
    shade.Write(cached, key);  // if writing fails, the shade is computed again the next time
    return shade;
}

bool RoadShade::Read(const std::string& fileName, const Key& key) {
    const std::optional<std::string> content = ReadWholeFile(fileName);
    if (!content) return false;
    const std::string identity = MakeIdentity(key);
    ByteReader file({reinterpret_cast<const uint8_t*>(content->data()), content->size()});
    file.Skip(identity.size());
    const auto detail = file.Get<int32_t>();
    if (!content->starts_with(identity) || detail < key.trackDetail) {
        TRACE(1, "Shadow cache %s does not fit this track", fileName.c_str());
        return false;
    }
    RoadShade read;
    file.Get(read.sunPath);
    if (!file.GetArray(read.words, size_t(key.vertexCount)) || file.Failed() ||
        !std::ranges::all_of(read.sunPath, IsDirection)) {
        TRACE(1, "Shadow cache %s is damaged", fileName.c_str());
        return false;
    }
    *this = std::move(read);
    return true;
}

bool RoadShade::Write(const std::string& fileName, const Key& key) const {
    ByteWriter file{MakeIdentity(key)};
    file.Put(key.trackDetail, sunPath);
    file.PutArray(words);
    return WriteBinaryFile(fileName, file.bytes);
}
