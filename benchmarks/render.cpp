// What a frame costs the processor: sending a crowded view to the device, whose driver does nothing here, and
// the memory that a frame asks for once everything is loaded.
#include "../tests/render/drawingdevice.h"
#include "render/font.h"
#include "render/polygon.h"
#include "support/allocations.h"
#include "support/figure.h"
#include "support/idledriver.h"

namespace {

// 100 * 50 makes 5,000 boxes, and with 50 looks each look is shared by 100 of them.
constexpr int columns = 100, rows = 50, looks = 50;
// Global, since the function that replaces the driver's draw call can't capture anything.
int draws = 0;

// 5,000 boxes of 50 looks, all in view.
struct Crowd {
    DrawingDevice device;
    Scene* scene = CreateEmptyScene();
    View* view = scene->CreateView("Main");

    Crowd() {
        view->SetEnabled(true);
        view->SetViewport(0, 0, 320, 180);
        view->SetClipPlanes(0.1f, 1000);
        view->SetPosition({0, 0, 200});
        // The looks come first, since the instances below name their .GMT files.
        for (int i = 0; i < looks; ++i) WriteLook("LOOK" + std::to_string(i));
        for (int i = 0; i < columns * rows; ++i) {
            Instance* instance = scene->CreateInstance(
                "Box" + std::to_string(i), "LOOK" + std::to_string(i % looks) + ".GMT", Instance::moveable);
            if (!instance) throw std::runtime_error(GetEngineError().text);
            // A grid with 2 between neighbours, centred on the view's axis: box 0 is at (-100,
            // -50), box 4999 at (98, 48).
            instance->SetPosition(
                {float(i % columns - columns / 2) * 2, float(i / columns - rows / 2) * 2, 0});
        }
        scene->PrepareResources(true, true);
        // The first frames may still set things up, so three are drawn before anything is
        // measured.
        for (int i = 0; i < 3; ++i) scene->Render(false), renderDevice->Present();
    }
    // A box with a material and a picture of its own.
    void WriteLook(const std::string& name) const {
        const std::vector<uint8_t> picture = platform::WriteImageFile(
            {platform::CreateSystemImage({.width = 8, .height = 8})}, platform::ImageFileKind::bmp);
        device.folder.Write(name + ".BMP", {reinterpret_cast<const char*>(picture.data()), picture.size()});
        MaterialLibrary library;
        library.CreateMaterial(name, 0, 0, name + ".BMP", "L2DIFFUSET0");
        if (MakePrimitive(Scene::box)->SaveGMTFile({}, name, library) != 0)
            throw std::runtime_error(GetEngineError().text);
    }
};

// Times only the sending: it runs within a frame, when the view's pass lists are filled.
void SendParts(benchmark::State& state) {
    Crowd crowd;
    MakeDriverIdle();
    // Counts the indexed draws in place of the driver's call, so that the end of the run can tell
    // whether every box was sent.
    epoxy_glDrawRangeElementsBaseVertex = [](auto...) { ++draws; };
    // The callback captures nothing and its one pointer carries the scene, so the state reaches it
    // this way. It is assigned apart from the declaration because a static is initialised only
    // once, while the benchmark may call this function several times, each with another state.
    static benchmark::State* running;
    running = &state;
    crowd.view->AddPreDrawCallback(
        [](View& view, void* scene) {
            for (auto _ : *running) {
                // Set back in each pass, so that the check below sees the draws of the last pass
                // alone.
                draws = 0;
                renderDevice->RenderScene(*static_cast<Scene*>(scene), view, Scene::drawFront, false);
            }
            // One draw is expected for each box. With fewer, the time would look better than it
            // is.
            if (draws != columns * rows) running->SkipWithError("some boxes are not in view");
        },
        crowd.scene);
    // A single frame is enough: all passes of the benchmark run inside its callback.
    crowd.scene->Render(false);
}

double CountFrameAllocations() {
    Crowd crowd;
    Font* font = LoadFont("DejaVuSans", "", 14, 400, 0xFFFFFF00, 0xFF000000, Font::outline);
    Polygon* overlay = CreatePolygon(Polygon::screen, FindTexture("LOOK0.BMP"));
    if (!font || !overlay) throw std::runtime_error("no font or no polygon");
    // Gives the corners in order around the square: (0, 0), (0, 1), (1, 1), (1, 0).
    for (int i = 0; i < 4; ++i) overlay->SetScreenVertex(i, float(i / 2), float(i % 3 != 0), 0, 0, 0, ~0u);
    const auto draw = [&] {
        crowd.scene->Render(false);
        (void)overlay->Draw(nullptr, nullptr);
        font->DrawText("Lap 12 of 45   1:23.456", 10, 10, renderDevice->GetActiveColorTarget());
        renderDevice->DrawWorldLine(crowd.view, nullptr, {}, {1, 0, 0}, ~0u);
        renderDevice->Present();
    };
    // Memory that is asked for once, on first use, is taken in these frames. The next one, with
    // the same content, is counted.
    for (int i = 0; i < 3; ++i) draw();
    return AllocationsOf(draw);
}

}  // namespace

int main() {
    return RunFigures({
        {"render", "5,000 mesh parts sent to the device", "ms", 3, false, SendParts, 100},
        {"render", "allocations in a steady frame", "", 0, false, Once<CountFrameAllocations>},
    });
}
