#include "hud/drawing/flat.h"

#include <cmath>

#include "foundation/masmanager.h"
#include "game/settings/plrfile.h"
#include "render/font.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "scene/view.h"
#include "world/vidman.h"

namespace {

bool DeviceDraws() { return renderDevice && !(renderDevice->flags & nullDevice); }

}  // namespace

int ToPixel(float value) {
    constexpr float farthest = 1e6f;
    return std::isnan(value) ? 0 : int(std::clamp(value, -farthest, farthest));
}

int RoundToPixel(float value) { return ToPixel(std::round(value)); }

FlatRect GetHudArea() {
    return {float(vidMan->uiLeft), float(vidMan->uiTop), float(vidMan->uiWidth), float(vidMan->uiHeight)};
}

Texture* GetScreenTarget() { return renderDevice ? renderDevice->GetActiveColorTarget() : nullptr; }

FlatRect ToTextureCoordinates(const FlatRect& pixels, const Texture* texture) {
    if (!texture || texture->width <= 0 || texture->height <= 0) return pixels;
    return FlatRect{0, 0, 1 / float(texture->width), 1 / float(texture->height)}.Part(pixels);
}

// --- the device's objects: its end takes them all with it -----------------------------------------

void ReleaseToDevice::operator()(Font* font) const {
    if (renderDevice) ReleaseFont(font);
}
void ReleaseToDevice::operator()(Polygon* polygon) const {
    if (renderDevice) DestroyPolygon(polygon);
}
void ReleaseToDevice::operator()(Texture* texture) const {
    if (renderDevice) ReleaseTexture(texture);
}

OwnedFont LoadFlatFont(std::string_view file) {
    return OwnedFont(DeviceDraws() ? LoadFontFile(file, Font::deviceDrawn) : nullptr);
}

OwnedTexture LoadFlatTexture(std::string_view file, bool drawnInto) {
    if (file.empty() || !DeviceDraws()) return nullptr;
    Texture::LoadOptions options;
    options.levels = 1;
    options.flags = Texture::fullSize | Texture::systemTexture | Texture::uncompressed;
    if (drawnInto) options.flags |= Texture::renderTarget | Texture::videoTexture | Texture::noZBuffer;
    return OwnedTexture(LoadTexture(file, options));
}

void RestoreTexture(Texture& target) {
    // When this fails, the engine reports it, and the last picture stays.
    if (DeviceDraws()) (void)target.Refresh(Texture::systemTexture, Texture::videoTexture);
}

// --- rectangles -----------------------------------------------------------------------------------

OwnedPolygon CreateQuads(Texture* texture, int count) {
    if (!renderDevice) return nullptr;
    OwnedPolygon polygon(
        CreatePolygon(Polygon::screen, texture, Polygon::alphaBlended, Polygon::clampedTexture));
    if (!polygon) return nullptr;
    // The usual shader would multiply the colours by a texture that is not there.
    if (!texture) polygon->SetLayerShaderByName(renderDevice->FindShader("L0SCREENT0", true), {});
    polygon->flags |= Polygon::triangleList;
    polygon->AllocateVertices(Polygon::screen, count * verticesOfQuad);
    polygon->SetVertexCount(count * verticesOfQuad);
    return polygon;
}

OwnedPolygon CreateQuad(Texture* texture, const FlatRect& pixels, const FlatRect& coordinates,
                        uint32_t color) {
    OwnedPolygon polygon = CreateQuads(texture);
    if (polygon) SetQuad(*polygon, 0, pixels, coordinates, color);
    return polygon;
}

void SetQuad(Polygon& polygon, int quad, const FlatRect& pixels, const FlatRect& coordinates, uint32_t color,
             float z) {
    constexpr FlatPoint corners[verticesOfQuad] = {{0, 0}, {0, 1}, {1, 1}, {1, 1}, {1, 0}, {0, 0}};
    int vertex = quad * verticesOfQuad;
    for (const auto& [right, down] : corners)
        polygon.SetScreenVertex(vertex++, pixels.x + right * pixels.width, pixels.y + down * pixels.height, z,
                                coordinates.x + right * coordinates.width,
                                coordinates.y + down * coordinates.height, color);
}

void SetQuadColor(Polygon& polygon, int quad, uint32_t color) {
    const int end = (quad + 1) * verticesOfQuad;
    if (end > polygon.GetVertexCount()) return;
    for (int n = end - verticesOfQuad; n < end; ++n) {
        const ScreenVertex v = *polygon.GetScreenVertex(n);
        polygon.SetScreenVertex(n, v.x, v.y, v.z, v.uvw[0][0], v.uvw[0][1], color);
    }
}

void DrawFlat(const OwnedPolygon& polygon, Texture* target) {
    if (polygon) (void)polygon->Draw(target ? target : GetScreenTarget(), nullptr);
}

void ReturnToScreen() {
    if (!DeviceDraws()) return;
    View& view = GetDefaultView();
    view.SetRenderTarget(GetScreenTarget());
    view.Activate(View::activateConstants | View::activateTarget | View::activateViewport);
}

// --- archives -------------------------------------------------------------------------------------

ScopedArchive::ScopedArchive(std::string_view path, std::string searchFolder)
    : folder(std::move(searchFolder)), packageMode(MasIsPackageMode()) {
    MasSelectPackageMode(false);
    if (!folder.empty()) MasAddSearchPath(folder);
    if (path.empty() || MasOpenArchive(archive, path) != 0) archive = nullptr;
}

ScopedArchive::~ScopedArchive() {
    if (archive) MasReleaseArchive(archive);
    if (!folder.empty()) MasRemoveSearchPath(folder);
    MasSelectPackageMode(packageMode);
}

InterfaceFiles::InterfaceFiles() : ScopedArchive(playerFile->GetUIFolder() + "uifont.mas") {}

// --- colours --------------------------------------------------------------------------------------

uint32_t LerpColor(uint32_t a, uint32_t b, float t) {
    t = std::clamp(t, 0.0f, 1.0f);
    uint32_t result = 0;
    for (const int shift : {0, 8, 16, 24})
        result |= uint32_t(std::lerp(float(b >> shift & 0xFF), float(a >> shift & 0xFF), t)) << shift;
    return result;
}

uint32_t PulseColor(uint32_t from, uint32_t to) {
    const float phase = float(vidMan->graphicsTime - std::floor(vidMan->graphicsTime));
    return LerpColor(to, from, 1 - std::fabs(2 * phase - 1));
}
