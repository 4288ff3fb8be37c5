// Draws each frame. So far that is a standing picture: the track, with one car on its start and finish
// straight. Views that follow the cars, effects and displays are still missing.
#include "world/render.h"

#include <numbers>

#include "content/catalogue/vehicleentry.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "render/font.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "scene/scene.h"
#include "world/vidman.h"

namespace {

// In the world, in m. The road leads along z here.
constexpr float carX = -2.6f, carZ = 88.7f;  // in the first place of the grid
constexpr float wheelbase = 2.5f;
constexpr Vec3 eye{-7.2f, 1.3f, 96.8f}, target{-2.6f, 0.95f, 88.2f};  // heights above the ground

// What stands over the picture, in a layout of 1280 x 720.
struct Caption {
    std::string track, driver;
    Font *large = nullptr, *small = nullptr;
    Polygon* badge = nullptr;

    void Create(const VehicleEntry& vehicle);
    void Draw() const;
    void Release();
};
Caption caption;

void Caption::Create(const VehicleEntry& vehicle) {
    constexpr uint32_t white = 0xFFFFFFFF, black = 0xFF000000;
    constexpr uint32_t options = Font::deviceDrawn | Font::outline;
    const float scale = float(vidMan->screenHeight) / 720;
    track = StripExtension(GetPathFileName(vidMan->sceneFile));
    driver = vehicle.drivers[0] + "   " + vehicle.description;
    large = LoadFont("ARIAL.TTF", "Caption", int(44 * scale), 800, white, black, options);
    small = LoadFont("ARIAL.TTF", "Subtitle", int(22 * scale), 400, white, black, options);

    // One of the boards that stand beside the track.
    constexpr float top = 1 / 8.f, bottom = 2 / 8.f;
    const float left = 40 * scale, right = left + 200 * scale, low = 608 * scale, high = low - 25 * scale;
    Texture* boards = FindTexture("BOARDS.TGA");
    badge = boards ? CreatePolygon(Polygon::screen, boards, Polygon::alphaBlended) : nullptr;
    if (!badge) return;
    badge->SetScreenVertex(0, left, high, 0, 0, top, white);
    badge->SetScreenVertex(1, left, low, 0, 0, bottom, white);
    badge->SetScreenVertex(2, right, low, 0, 1, bottom, white);
    badge->SetScreenVertex(3, right, high, 0, 1, top, white);
}

void Caption::Draw() const {
    Texture* target = renderDevice->GetActiveColorTarget();
    const int scale = vidMan->screenHeight;
    if (badge) (void)badge->Draw(target, nullptr);
    if (large) large->DrawText(track, 40 * scale / 720, 610 * scale / 720, target);
    if (small) small->DrawText(driver, 40 * scale / 720, 669 * scale / 720, target);
}

void Caption::Release() {
    if (badge) DestroyPolygon(badge);
    if (large) ReleaseFont(large);
    if (small) ReleaseFont(small);
    *this = {};
}

// Of the track's ground; 0 where there is none.
float FindGroundHeight(const Scene& scene, float x, float z) {
    for (const auto& instance : scene.statics)
        for (const auto& mesh : instance->meshes) {
            if (!(mesh->flags & Mesh::groundTarget)) continue;
            Vec3 a, b, c;
            for (int i = 0; mesh->GetTriangle(i, a, b, c); ++i) {
                const auto side = [&](const Vec3& from, const Vec3& to) {
                    return (to.x - from.x) * (z - from.z) - (to.z - from.z) * (x - from.x);
                };
                const float atA = side(b, c), atB = side(c, a), atC = side(a, b), sum = atA + atB + atC;
                if (sum != 0 && atA / sum >= 0 && atB / sum >= 0 && atC / sum >= 0)
                    return (a.y * atA + b.y * atB + c.y * atC) / sum;
            }
        }
    return 0;
}

// The scene file of a vehicle in slot 0, made from its graphics file.
std::string WriteVehicleScene(const VehicleEntry& vehicle) {
    std::string text = ReadWholeFile(vehicle.graphicsFile).value_or("");
    const std::pair<std::string_view, std::string> names[] = {
        {"<ID>", "000"},
        {"<VEHDIR>", MakePath(Folder::vehicles)},
        {"<TEAMDIR>", std::string(vehicle.GetFolder())}};
    for (const auto& [token, value] : names)
        for (size_t at = 0; (at = text.find(token, at)) != std::string::npos; at += value.size())
            text.replace(at, token.size(), value);
    const std::string fileName = MakePath(Folder::log, "VehGen0.scn");
    return WriteWholeFile(fileName, text) ? fileName : "";
}

}  // namespace

void Render::Enter() { TRACE(2, "Entered Render::Enter()"); }
void Render::Setup() { TRACE(2, "Entered Render::Setup()"); }

void Render::Init() {
    TRACE(2, "Entered Render::Init()");
    DirectoryScan scan;
    scan.Scan("*.veh", MakePath(Folder::vehicles), {.recursive = true});
    scan.Sort();
    if (!vidMan->trackScene || scan.Count() == 0) return;
    Scene& scene = *vidMan->trackScene;
    VehicleEntry vehicle;
    vehicle.file = scan.GetPath(0);
    if (ReadVehicleFile(vehicle, "*") != 0) return;
    const std::string file = WriteVehicleScene(vehicle);
    if (scene.LoadSceneFile(file, Scene::keepUnprepared) != 0)
        TRACE(1, "Cannot load the vehicle %s: %s", vehicle.file.c_str(), GetEngineError().text.c_str());
    DeleteFileForced(file);
    caption.Create(vehicle);

    const float front = FindGroundHeight(scene, carX, carZ + wheelbase / 2);
    const float rear = FindGroundHeight(scene, carX, carZ - wheelbase / 2);
    if (Instance* car = scene.FindInstance("SLOT000"))
        car->SetPositionAndOrientation({carX, (front + rear) / 2, carZ},
                                       {std::atan2(front - rear, wheelbase), std::numbers::pi_v<float>, 0});
}

void Render::Restart() {
    TRACE(2, "Entered Render::Restart()");
    View* view = vidMan->trackScene ? vidMan->trackScene->FindView("MAINVIEW") : nullptr;
    if (!view) return;
    const float ground = FindGroundHeight(*vidMan->trackScene, carX, carZ);
    const Vec3 direction = target - eye;
    const float distance = std::hypot(direction.x, direction.z);
    constexpr float verticalAngle = 0.56f;
    view->SetEnabled(true);
    view->SetFOV(view->hFov, verticalAngle);
    view->SetPositionAndOrientation(
        -Vec3{eye.x, eye.y + ground, eye.z},
        {std::atan2(direction.y, distance), std::atan2(-direction.x, direction.z), 0});
    if (Instance* sky = vidMan->trackScene->FindInstance("SKYBOXI")) sky->SetPosition(view->eyePoint);
}

void Render::DrawFrame() {
    if (!vidMan->trackScene) return;
    vidMan->trackScene->Render(false);
    caption.Draw();
}

void Render::Update(bool) {}
void Render::RestoreAfterReset() {}

void Render::Post() {
    TRACE(2, "Entered Render::Post()");
    caption.Release();
}
void Render::Exit() { TRACE(2, "Entered Render::Exit()"); }
