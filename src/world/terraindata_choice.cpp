// Which file describes the grounds of a track: its own or the general one.
#include "content/catalogue/trackcatalogue.h"
#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "world/specialfx.h"
#include "world/terraindata.h"

// The terrain data file may lie in an archive beside the scene, or in one that a track's layouts share.
std::optional<TerrainData> ReadTrackTerrain(const std::string& fileName) {
    const TrackEntry* track = GetCurrentTrackEntry();
    if (!track) return ReadTerrainData(fileName, "");
    const std::string_view path = track->path;
    const size_t topFolderEnd = path.find('\\', MakePath(Folder::locations).size());
    const FolderArchives archives(StripToFolder(path), path.substr(0, topFolderEnd + 1));
    return ReadTerrainData(fileName, track->name);
}

std::string GetCommonTerrainFileName() { return MakePath(Folder::locations, "terrain.tdf"); }

std::string GetTerrainDataFileName() {
    const TrackEntry* track = GetCurrentTrackEntry();
    const std::optional<std::string> own = GetTrackProperty("TerrainDataFile");
    if (!track || !own) return GetCommonTerrainFileName();
    return std::string(StripToFolder(track->path)).append(StripExtension(*own)).append(".tdf");
}
