// Chooses, announces and places the clouds' pictures.
#include "world/weather/cloudtextureset.h"

#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "world/sky/skyrenderer.h"

namespace {

using Clouds = WeatherSample::Clouds;

constexpr std::string_view pictureExtension = ".DDS";
constexpr int scaleAt = 1, namesAt = 5;  // offsets in the event

std::string GetPathStart(size_t type) {
    return GetSkyResourceFolder() + "\\" + std::string(GetCloudTypeName(type));
}

// Lists the pictures of a type of clouds, without the second ones: each picture has one, with "_b" at the end
// of its name.
std::vector<std::string> ListPictures(size_t type) {
    std::vector<std::string> found;
    for (const FoundFile& file : MasFindFilesWithDisk(GetPathStart(type) + "*")) {
        const std::string path = GetSkyResourceFolder() + "\\" + file.name;
        const auto same = [&](const std::string& other) { return TextEqualNoCase(path, other); };
        if (!ContainsNoCase(file.name, "_b.") && std::ranges::none_of(found, same)) found.push_back(path);
    }
    std::ranges::sort(found, LessNoCase());
    return found;
}

// The part of the file's name that distinguishes a picture from the others of its type.
std::string_view GetSuffix(std::string_view path, size_t type) {
    std::string_view name = GetPathFileName(path);
    name.remove_prefix(std::min(name.size(), GetCloudTypeName(type).size()));
    return name.substr(0, FindTextNoCase(name, pictureExtension));
}

std::string GetMaterialName(size_t type, size_t number) {
    return FormatText("_CLOUDTYPE%02d_NUM%02d_", int(type), int(number));
}

bool SetPictures(const std::string& material, std::string_view path) {
    const std::string name(GetPathFileName(path));
    std::string second = name;
    second.insert(std::min(name.find('.'), name.size()), "_b");
    const bool hasSecond = AdjustMaterialTexture(nullptr, material, 1, {second}) == 0;
    return AdjustMaterialTexture(nullptr, material, 0, {name}) == 0 && hasSecond;
}

// The height at which a cloud is drawn. No two are equal, and the rain clouds are lowest.
float GetAltitude(size_t type, size_t number) {
    const float base = type < Clouds::lightRain     ? 700
                       : type < Clouds::thickLower  ? 1200
                       : type < Clouds::firstCirrus ? 1300
                                                    : 2200;
    return base + 1.5f * float(type) + 0.15f * float(number);
}

// Puts a cloud's picture at its place. The picture sinks with the distance, so that the clouds reach the
// horizon, and rises when the camera does.
void Place(const CloudLayer& layer, float x, float z, const Vec3& camera) {
    constexpr float sinking = 0.015f, drawRange = 500000;
    Mesh& mesh = *layer.mesh;
    if (mesh.GetVertexCount() < 4) return;
    const float risen = std::max(0.0f, camera.y / layer.altitude);
    const float height = layer.altitude + camera.y * risen / (risen + 1);
    for (int i = 0; i < 4; ++i) {
        Vec3 corner{x + float(i / 2) * layer.width, height, z + float(i % 2) * layer.depth};
        corner.y -= sinking * std::hypot(corner.x - camera.x, corner.z - camera.z);
        mesh.SetVertexPosition(i, corner);
    }
    mesh.ComputeBounds(true);
    mesh.lodOut = drawRange;
    if (mesh.instance)
        mesh.instance->radius = std::max(mesh.instance->radius, mesh.localCentre.Length() + mesh.radius);
}

}  // namespace

std::string_view GetCloudTypeName(size_t type) {
    constexpr std::string_view kinds[] = {"CloudDarkRain",  "CloudLightRain",   "CloudThickLower",
                                          "CloudThinLower", "CloudThickCirrus", "CloudThinCirrus"};
    return type < CloudTextureSet::typeCount ? kinds[type / 2] : "Unknown";
}

std::string GetSkyResourceFolder() { return MakePath(Folder::coreData, "slresources"); }

void CloudTextureSet::ChooseTextures() {
    cirrusAlongX = NextRandomUnit() > 0.5f;
    scale = 2000;
    for (size_t type = 0; type < typeCount; ++type) {
        const std::vector<std::string> pictures = ListPictures(type);
        paths[type].clear();
        if (pictures.empty()) continue;
        size_t chosen = size_t(RunTimeRandom()) % pictures.size();
        if (pictures.size() > 1 && (type == 0 || TextEqualNoCase(pictures[chosen], paths[type - 1])))
            chosen = size_t(RunTimeRandom()) % (pictures.size() - 1);
        paths[type] = pictures[chosen];
    }
}

void CloudTextureSet::CreateBillboards(SkyRenderer& sky) {
    for (size_t type = typeCount; type-- > 0;) {
        const bool high = type >= Clouds::firstCirrus;
        const size_t count = high ? Clouds().cirrus.size() : Clouds().cells.size();
        for (size_t number = 0; number < count; ++number) {
            CloudLayer* layer = sky.CreateCloudLayer();
            if (!layer) return;
            RenameMaterial(GetMaterialName(type, number));
            layer->width = layer->depth = high ? 20000 : 15000;
            layer->altitude = GetAltitude(type, number);
            billboards[type].push_back(layer);
        }
    }
}

void CloudTextureSet::ApplyTextures(SkyRenderer* sky) {
    if (!sky) return;
    const std::string folder = GetSkyResourceFolder() + "\\";
    const bool listed = MasAddSearchPath(folder) != -1;
    if (billboards.back().empty()) CreateBillboards(*sky);
    for (size_t type = 0; type < typeCount; ++type) {
        pictured[type] = !paths[type].empty();
        for (size_t number = 0; pictured[type] && number < billboards[type].size(); ++number)
            pictured[type] = SetPictures(GetMaterialName(type, number), paths[type]);
    }
    if (const auto missing = std::ranges::find(pictured, false);
        missing != pictured.end() && sky->cloudInstance)
        TRACE(1, "Clouds without their pictures are not drawn: \"%s\"",
              GetPathStart(size_t(missing - pictured.begin())).c_str());
    HideBillboards();
    if (listed) MasRemoveSearchPath(folder);
    if (Instance* all = sky->cloudInstance; all && !all->scene->PrepareInstance(*all, true)) pictured = {};
}

// --- the event ------------------------------------------------------------------------------------
void CloudTextureSet::SendCloudMap(float time) const {
    std::string names;
    for (size_t type = 0; type < typeCount; ++type) (names += GetSuffix(paths[type], type)) += '\0';
    const auto event = eventQueues->stepB.AddEvent();
    event->Init(Delivery::reliable, EventCategory::vfx, time, VfxEvent::CloudMap,
                std::min(namesAt + int(names.size()), GameEvent::longestPayload));
    event->Put<uint8_t>(0, cirrusAlongX);
    event->Put(scaleAt, scale);
    event->PutText(namesAt, names);
}

void CloudTextureSet::ReceiveCloudMap(const GameEvent& event, SkyRenderer* sky, bool atOnce) {
    if (event.payloadLength < namesAt) return;
    std::array<std::string, typeCount> received;
    int offset = namesAt;
    for (size_t type = 0; type < typeCount; ++type) {
        const std::string_view suffix = event.GetText(offset);
        if (suffix.find_first_of("\\/:") != std::string_view::npos)
            return;  // such a name would lead out of the folder
        received[type] = GetPathStart(type).append(suffix).append(pictureExtension);
        offset = std::min<int>(offset + int(suffix.size()) + 1, event.payloadLength);
    }
    cirrusAlongX = event.Get<uint8_t>(0) != 0;
    scale = event.Get<float>(scaleAt);
    if (std::ranges::equal(received, paths, TextEqualNoCase)) return;

    paths = std::move(received);
    if (atOnce || event.session == game->GetSession())
        ApplyTextures(sky);
    else
        pendingSession = event.session;
}

// --- every frame ----------------------------------------------------------------------------------
void CloudTextureSet::HideBillboards() {
    for (const auto& ofType : billboards)
        for (const CloudLayer* layer : ofType) layer->mesh->flags |= Mesh::hidden;
}

CloudLayer* CloudTextureSet::TakeBillboard(uint8_t type) {
    if (type >= typeCount || !pictured[type]) return nullptr;
    for (CloudLayer* layer : billboards[type]) {
        if (!(layer->mesh->flags & Mesh::hidden)) continue;
        layer->mesh->flags &= ~Mesh::hidden;
        return layer;
    }
    return nullptr;
}

void CloudTextureSet::PlaceBillboards(const Clouds& clouds, const Vec3& camera, SkyRenderer* sky) {
    constexpr float spacing = 0.8f;  // share of the clouds' size: neighbours overlap
    if (pendingSession == game->GetSession()) {
        pendingSession = noSession;
        ApplyTextures(sky);
    }
    HideBillboards();

    for (int cell = 0; cell < int(clouds.cells.size()); ++cell) {
        const CloudLayer* layer = TakeBillboard(clouds.cells[size_t(cell)]);
        if (!layer) continue;
        const auto start = [&](int index, double offset) {
            return (float(index - 1) * spacing - 0.9f) * layer->width + float(offset);
        };
        Place(*layer, start(cell / Clouds::side, clouds.gridOffsetU),
              start(cell % Clouds::side, clouds.gridOffsetV), camera);
    }
    for (int band = 0; band < int(clouds.cirrus.size()); ++band) {
        const CloudLayer* layer = TakeBillboard(clouds.cirrus[size_t(band)]);
        if (!layer) continue;
        float x = -layer->width / 2, z = -layer->depth / 2;
        (cirrusAlongX ? x : z) += spacing * (cirrusAlongX ? layer->width : layer->depth) * float(band - 1) +
                                  float(clouds.cirrusDrift);
        Place(*layer, x, z, camera);
    }
}
