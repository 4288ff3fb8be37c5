#include "hud/race/damagedisplay.h"

#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/physicsthread.h"
#include "hud/readouts/lampsandgauges.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "vehicle/vehicle.h"

namespace {

constexpr size_t mostPictures = 16;
constexpr size_t wheelPicture = DamagePart::count;  // its alpha gives the tyres' marks their shape
constexpr int zones = 3, quadsOfWheel = 1 + zones;
constexpr uint32_t stateColours[] = {0xFF909090, 0xFFFFE310, 0xFFFF0000, 0xFF000000};

// Places in pixels of the pictures. The cells for the zones of a tread go from the outside of the car
// inwards.
constexpr float barWidth = 4, barHeight = 29, cellWidth = 5, cellHeight = 19;
constexpr struct {
    float bar, firstCell, direction, top;
} wheelMarks[] = {{17, 22, 1, 25}, {106, 100, -1, 25}, {17, 22, 1, 85}, {106, 100, -1, 85}};

}  // namespace

void DamageDisplay::Load() {
    while (pictures.size() < mostPictures) {
        const std::string name = FormatText("DAMAGE_%.2d.TGA", int(pictures.size()));
        OwnedTexture picture =
            MasOpenFile(name) ? LoadFlatTexture(name, pictures.size() == wheelPicture) : nullptr;
        if (!picture) break;
        pictures.push_back(std::move(picture));
    }
    if (pictures.empty()) return;
    const int width = pictures[0]->width, height = pictures[0]->height;
    canvas.reset(CreateTexture("HUDDAMAGEBKGD", width, height, rgb8888,
                               Texture::fullSize | Texture::renderTarget | Texture::videoTexture |
                                   Texture::noZBuffer | Texture::ownFormat));
    stampPolygon = CreateQuad(nullptr, {-0.5f, -0.5f, float(width), float(height)}, wholeRect, opaqueWhite);
    wheelPolygon = CreateQuads(nullptr, int(std::size(wheelMarks)) * quadsOfWheel);
}

void DamageDisplay::Place(const FlatRect& pixels, uint32_t tint) {
    if (canvas) canvasPolygon = CreateQuad(canvas.get(), pixels, wholeRect, tint);
}

void DamageDisplay::UpdateTyreDisplayColours() {
    const StepLock lock;
    const uint32_t missingColour = IsBlinkOn() ? 0xFF000000 : 0xFFFF0000;
    for (int wheel = 0; const auto& [bar, firstCell, direction, top] : wheelMarks) {
        const bool missing = dynMan->GetViewedSlot()->vehicle->IsPartOff(size_t(wheel));
        const TyreWear wear = missing ? TyreWear{missingColour, 0} : TyreWearColour(wheel);
        SetQuad(*wheelPolygon, wheel * quadsOfWheel, {bar, top, barWidth, barHeight * wear.tread}, {},
                wear.colour);
        for (int cell = 0; cell < zones; ++cell) {
            const double heat =
                GetPlayerModel().GetTireTemperature(wheel, direction > 0 ? cell : zones - 1 - cell);
            SetQuad(*wheelPolygon, wheel * quadsOfWheel + 1 + cell,
                    {firstCell + direction * cellWidth * float(cell), top, cellWidth, cellHeight}, {},
                    missing ? missingColour : TemperatureColour(float(heat)));
        }
        ++wheel;
    }
}

void DamageDisplay::Stamp(Texture& picture, uint32_t colour, bool first) {
    stampPolygon->SetLayerFrameTexture(&picture, 0, 0);
    stampPolygon->SetColor(colour);
    (void)stampPolygon->Draw(canvas.get(), nullptr, first ? Polygon::clearTargets : 0u);
}

Texture* DamageDisplay::DrawDamageDisplay() {
    if (!canvas || !stampPolygon) return nullptr;
    const bool withWheels = pictures.size() > wheelPicture && wheelPolygon;
    if (withWheels) {
        constexpr uint32_t coloursOnly = 7, withAlpha = 15;
        Texture& marks = *pictures[wheelPicture];
        UpdateTyreDisplayColours();
        RestoreTexture(marks);
        renderDevice->SetColorWriteMask(coloursOnly);
        DrawFlat(wheelPolygon, &marks);
        renderDevice->SetColorWriteMask(withAlpha);
        Stamp(marks, opaqueWhite, true);
    }
    for (size_t part = 0; part < std::min(pictures.size(), wheelPicture); ++part)
        Stamp(*pictures[part], stateColours[GetDamagePartState(int(part))], part == 0 && !withWheels);
    return canvas.get();
}

void DamageDisplay::DrawOnScreen() {
    if (canvasPolygon && DrawDamageDisplay()) DrawFlat(canvasPolygon);
}
