#include "instruments.h"

#include <cmath>
#include <numbers>

#include "foundation/smartfile.h"
#include "kit/fontsheet.h"
#include "kit/meshbuilder.h"
#include "kit/packarchive.h"

namespace {

constexpr Paint white{1, 1, 1}, glass{0.02f, 0.03f, 0.06f}, gold{0.96f, 0.72f, 0.1f}, red{1, 0.12f, 0.08f};
constexpr const char* glowing = "L2NOLIGHTINGT0";

Picture PaintPlain(int width, int height, const Paint& paint) {
    Picture picture(width, height);
    picture.Fill([&](float, float) { return paint; });
    return picture;
}

// The dial has the range that "TachometerRange" gives in wren_cockpit.ini.
Picture PaintTachometer() {
    constexpr int first = 3, last = 9, firstRed = 8;  // thousands of revolutions a minute
    constexpr float startAngle = 225, sweep = 270, middle = 64;
    Picture face = PaintPlain(128, 128, glass);
    const Lettering figures(22, 0.9f, 1.5f);
    for (int half = 2 * first; half <= 2 * last; ++half) {
        const float degrees = startAngle - sweep * float(half - 2 * first) / (2 * (last - first));
        const float angle = degrees * std::numbers::pi_v<float> / 180, x = std::cos(angle),
                    y = -std::sin(angle);
        const Paint& paint = half >= 2 * firstRed ? red : white;
        PaintDisc(face, middle + 59 * x, middle + 59 * y, 2.5f, paint);
        if (half % 2 == 0)
            figures.PaintCentred(face, std::to_string(half / 2), middle + 44 * x, middle + 44 * y, paint);
    }
    return face;
}

// The pod behind the steering wheel. Metres: x to the left, y up.
class Pod {
  public:
    explicit Pod(const std::string& target) : folder(target) {
        looks["POD"] = {.color = 0x1C1D22};
        mesh.SetMaterial("POD");
        mesh.Box({-0.124f, 0.53f, front - 0.05f}, {0.124f, 0.604f, front - 0.001f});
        // The part with the shift lights stands above the steering wheel's rim.
        mesh.Box({-0.094f, 0.604f, front - 0.02f}, {0.094f, 0.642f, front - 0.001f});
    }

    void Screen(const std::string& name, const Picture& picture, float left, float top, float width,
                float height) {
        picture.Save(folder + "\\" + name + ".TGA");
        looks[name] = {.texture = name + ".TGA", .shader = glowing, .drawnInto = true, .isDisplay = true};
        Face(name, left, top, width, height);
    }

    // A shift light. Its texture has two frames: dark and lit.
    void Light(const std::string& material, const std::string& colour, const Paint& paint, float left) {
        PaintPlain(4, 4, Mix(glass, paint, 0.12f)).Save(folder + "\\LED" + colour + "00.TGA");
        PaintPlain(4, 4, paint).Save(folder + "\\LED" + colour + "01.TGA");
        looks[material] = {.texture = "LED" + colour + ".TGA", .shader = glowing, .frames = 2};
        Face(material, left, 0.639f, 0.008f, 0.006f);
    }

    void Save() const { mesh.Save(folder, looks); }

  private:
    static constexpr float front = -0.395f;

    void Face(const std::string& material, float left, float top, float width, float height) {
        const float right = left - width, bottom = top - height;
        mesh.SetMaterial(material);
        mesh.Quad({{left, top, front}, {0, 0}, {}}, {{left, bottom, front}, {0, 1}, {}},
                  {{right, bottom, front}, {1, 1}, {}}, {{right, top, front}, {1, 0}, {}});
    }

    std::string folder;
    MeshBuilder mesh{"WREN_POD"};
    MaterialTable looks;
};

}  // namespace

Picture PaintNeedle() {
    Picture needle = MakeClearPicture(16, 128);
    PaintBox(needle, {5.5f, 10, 5, 62}, 2.5f, gold);
    PaintDisc(needle, 8, 64, 7, gold);
    return needle;
}

void SaveArchive(const std::string& path, const std::vector<PackedFile>& files) {
    MakeDirectoryTree(StripToFolder(path));
    if (!WriteBinaryFile(path, PackArchive(files))) throw std::runtime_error("cannot write " + path);
}

void BuildWrenInstruments(const std::string& root) {
    const std::string vehicles = root + "\\Forgeyard\\Vehicles";
    // The LCD's letters are narrow: its texture is square, but the display far wider than high.
    SaveArchive(vehicles + "\\CMAPS.MAS",
                {{"NEEDLE_01.TGA", PaintNeedle().Encode()},
                 {"FONTREAD.BMP", EncodeBmp(MakeTextFont({52, 0.9f, 2}, 127, true))},
                 {"FONTLCD.BMP", EncodeBmp(MakeTextFont({33, 0.4f, 3}))}});
    MakeDirectoryTree(vehicles + "\\Wren");
    Pod pod(vehicles + "\\Wren");
    pod.Screen("WREN_TACH", PaintTachometer(), 0.092f, 0.584f, 0.045f, 0.045f);
    pod.Screen("WREN_GEAR", PaintPlain(48, 64, glass), 0.042f, 0.592f, 0.026f, 0.035f);
    pod.Screen("WREN_SPEED", PaintPlain(104, 64, glass), 0.046f, 0.558f, 0.031f, 0.019f);
    pod.Screen("WREN_LCD", PaintPlain(256, 256, glass), 0.014f, 0.589f, 0.104f, 0.052f);

    // The program has 32 shift lights, which come on one by one up to the rev limit. The Wren has the last
    // eight.
    constexpr Paint green{0.1f, 1, 0.2f}, blue{0.15f, 0.35f, 1};
    for (int i = 0; i < 8; ++i)
        pod.Light(FormatText("SHIFT%02d", 24 + i),
                  i < 4   ? "GREEN"
                  : i < 6 ? "GOLD"
                          : "RED",
                  i < 4   ? green
                  : i < 6 ? gold
                          : red,
                  0.0425f - 0.011f * float(i));
    pod.Light("LEDFY", "GOLD", gold, 0.086f);
    pod.Light("LEDFB", "BLUE", blue, 0.075f);
    pod.Light("LEDFR", "RED", red, 0.064f);
    pod.Light("LEDSL", "BLUE", blue, -0.056f);
    pod.Light("LEDPSY", "GOLD", gold, -0.067f);
    pod.Light("LEDLF", "RED", red, -0.078f);
    pod.Save();
}

// The mark of the player's grid place. It begins at the car's nose and reaches backwards.
void BuildGridMarker(const std::string& root) {
    constexpr float half = 1.25f, length = 4.6f, line = 0.12f, low = 0.01f, high = 0.04f;  // m
    const std::string folder = root + "\\Forgeyard\\PitCrew";
    MakeDirectoryTree(folder);
    PaintPlain(4, 4, gold).Save(folder + "\\GRIDMARKER.TGA");
    MeshBuilder marker("GridMarker");
    marker.SetMaterial("GRIDMARKER");
    marker.Box({-half, low, -line}, {half, high, 0});
    for (const float x : {-half, half - line}) marker.Box({x, low, 0}, {x + line, high, length});
    marker.Save(folder, {{"GRIDMARKER", {.texture = "GRIDMARKER.TGA", .shader = glowing}}});
}
