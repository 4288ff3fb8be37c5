// The files that need no game around them: archives, pictures and fonts, shaders, meshes and animations.
#include "collision/mesh/collisionmesh.h"
#include "collision/mesh/heightgrid.h"
#include "foundation/bytestream.h"
#include "foundation/keyvalue.h"
#include "kit/packarchive.h"
#include "platform/shaders.h"
#include "platform/window.h"
#include "render/drawingdevice.h"
#include "render/font.h"
#include "scene/nullscene.h"
#include "smallrace.h"
#include "target.h"

namespace {

// Tests archives, key-value trees and the script that mounts archives. One example tree reaches
// the readers in three forms: inside an archive, compressed with gzip, and plain.
class ArchiveTarget : public FuzzTarget {
  public:
    ArchiveTarget() {
        const std::string tree = SmallRace::ExampleFile("Forgeyard/KVN/example.kvn");
        // The three entries are a real tree, an empty file, and a short one whose last line has no
        // line end. Both the index 2 below and the name short.txt in Mount refer to the last
        // entry, so keep its place and name.
        const std::vector<PackedFile> files = {
            {"Tree.kvn", tree}, {"empty.txt", ""}, {"short.txt", "a\r\nb"}};
        AddFile("any.mas", {}, ReadArchive, {PackArchive(files), PackArchive({files[2]}, true)});
        (void)WriteWholeFile("packed.kvn", tree, SmartFile::gzipSmallest);
        // No contents are given here: the line above has written the compressed file.
        AddFile("packed.kvn", {}, [] { return ReadTree("packed.kvn") && ReadLines("packed.kvn"); });
        AddFile("plain.kvn", {"foundation/keyvalue"}, [] { return ReadTree("plain.kvn"); }, {tree});
        // This archive is only a fixture for the script registered below, which names both the
        // folder Maps and any.mas.
        WriteBytes("Maps/any.mas", PackArchive(files));
        AddFile("mounts.scn", {"foundation/masmanager"}, Mount, {"SearchPath=Maps\nMASFile=any.mas\n"});
    }

  private:
    // Reads a tree and writes it out again to a copy in memory. The lookup of a missing name takes
    // the path on which nothing is found.
    static bool ReadTree(std::string_view name) {
        KeyValueTree tree;
        SmartFile copy;
        if (!tree.ReadFile(name) || !copy.OpenWrite("?|copy")) return false;
        tree.root.Write(copy, 0, false);
        (void)tree.root.Find("Nothing", 100);
        // The copy is closed before it is deleted, and deleted so that none is left over for the
        // next run.
        return copy.Close() && DeleteMemoryFile("?|copy");
    }
    static bool ReadLines(std::string_view name) {
        SmartFile file;
        if (!file.OpenRead(name)) return false;
        // The body is empty because Gets does the work; the loop ends when it finds no further
        // line.
        for (std::string line; file.Gets(line);) continue;
        return file.Rewind() && file.Skip(1) && ComputeFileChecksum(name, 1, 2, 3);
    }
    static bool ReadArchive() {
        MasArchive* archive = nullptr;
        // Zero means success. The second attempt, with the flag set, is made only if the first one
        // fails.
        const bool opened =
            MasOpenArchive(archive, "any.mas") == 0 || MasOpenArchive(archive, "any.mas", true) == 0;
        // What each file yields is ignored, since an archive may rightly hold an empty one. The
        // manager is reset only after the loop, because the files are read through it.
        for (const FoundFile& file : MasFindArchivedFiles("*")) ReadLines(file.name);
        ResetMasManager();
        return opened;
    }
    // The constructor puts short.txt only into archives, so opening it shows that the script's
    // mount took effect. The answer is kept in a variable, because unmounting and the reset must
    // follow in either case.
    static bool Mount() {
        MountSceneSearchPaths(".\\mounts.scn");
        const bool mounted = MasOpenFile("short.txt") != nullptr;
        UnmountSceneSearchPaths();
        ResetMasManager();
        return mounted;
    }

    TempFolder folder;
};

// Tests pictures, used as a texture and as a font, and cursors. Pictures go through a file, while
// a cursor is made straight from the bytes.
class PictureTarget : public FuzzTarget {
  public:
    PictureTarget() {
        using enum platform::ImageFileKind;
        using enum platform::SurfaceFormat;
        // There are twelve seeds: this example, one for each of seven file kinds, and four more
        // DDS files in other pixel formats. All of them go under the one name PICTURE.TGA,
        // whatever their kind.
        Seeds pictures{SmallRace::ExampleFile("Core/slresources/RAINDROP.DDS")};
        for (const auto kind : {bmp, jpg, png, dds, tga, hdr, pfm})
            pictures.push_back(Encode(kind, a8r8g8b8));
        for (const auto format : {dxt1, dxt5, r5g6b5, l8}) pictures.push_back(Encode(dds, format));
        AddFile("PICTURE.TGA", {}, UseAsTexture, pictures);
        AddFile("FONT.TGA", {}, [this] { return UseAsFont(); }, {MakeFontSheet()});
        readers.push_back(
            {"cursor", {}, [](auto bytes) { return !!platform::MakeCursor(bytes); }, {MakeCursorFile()}});
    }

  private:
    // Both sides of the image are multiples of 4, so the block formats dxt1 and dxt5 come out as
    // two whole blocks of 4 x 4 pixels.
    static std::string Encode(platform::ImageFileKind kind, platform::SurfaceFormat format) {
        const auto image = platform::CreateSystemImage({.format = format, .width = 8, .height = 4});
        const std::vector<uint8_t> file = platform::WriteImageFile({image}, kind);
        return {file.begin(), file.end()};
    }
    // A TGA file of 4 x 4 cells with their grid, each with the tick that tells its glyph's width.
    static std::string MakeFontSheet() {
        // A cell is 6 pixels from one grid line to the next, and one more line closes the sheet: 4
        // * 6 + 1 = 25 pixels a side, with lines at 0, 6, 12, 18 and 24.
        constexpr uint16_t cell = 6, side = 4 * cell + 1;
        constexpr uint32_t grid = 0xFF0000FF, tick = 0xFFFF0000, background = 0;
        constexpr uint8_t trueColour = 2, bits = 32, topDownWithAlpha = 0x28;
        ByteWriter file;
        // The types of the values matter, for they make up the 18 bytes of a TGA header: 2 + 1 + 9
        // zeroes + 2 + 2 + 1 + 1. In the last byte, 0x20 puts the top row first and 8 is the
        // number of alpha bits.
        file.Put(uint16_t(0), trueColour), file.PutZeroes(9), file.Put(side, side, bits, topDownWithAlpha);
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x) {
                // The ticks stand in the first row inside each cell, at columns 4, 10, 16 and 22.
                // One more stands at column 22 of row 23, the lowest row inside the last cell.
                const bool ticked = (y % cell == 1 && x % cell == 4) || (x == side - 3 && y == side - 2);
                file.Put(x % cell == 0 || y % cell == 0 ? grid : ticked ? tick : background);
            }
        return file.bytes;
    }
    // A cursor of 2 x 2 pixels with 24 bits each, and their mask.
    static std::string MakeCursorFile() {
        // The header is 6 bytes for the directory and 16 for its one entry. A row of two pixels
        // takes 6 bytes, padded to 8, and a mask row takes 4, so the pixels need 2 * 8 + 2 * 4 =
        // 24.
        constexpr uint32_t headerSize = 22, infoSize = 40, pixelsSize = 24;
        ByteWriter file;
        file.Put(uint16_t(0), uint16_t(2), uint16_t(1)), file.PutZeroes(8);
        // The entry ends with the size of the data, 64, and its offset, 22. The bitmap header then
        // gives a height of 4 for a cursor of 2 rows, because it counts the mask's rows as well.
        file.Put(infoSize + pixelsSize, headerSize, infoSize, 2, 4, uint16_t(1), uint16_t(24));
        // 16 bytes of the bitmap header are written already, so 24 remain, followed by 24 of
        // pixels and mask. The file has 86 bytes, which is 22 + 64.
        file.PutZeroes(infoSize - 16 + pixelsSize);
        return file.bytes;
    }

    // Valid pictures may be far larger than their files. They are left out, since they only take time.
    static bool IsHuge(std::string_view name) {
        // A picture of exactly 512 x 512 still passes. The product is taken in 64 bits, since
        // 65535 x 65535 would overflow an int. A file without readable information is not huge, so
        // the loader still gets to see it.
        const auto info = GetTextureFileInfo(name);
        return info && int64_t(info->width) * info->height > 512 * 512;
    }
    // After the release the pointer is only compared with null, never followed.
    static bool UseAsTexture() {
        if (IsHuge("PICTURE.TGA")) return false;
        Texture* const texture = LoadTexture("PICTURE.TGA", {.levels = -1});
        if (texture) ReleaseTexture(texture);
        return texture;
    }
    bool UseAsFont() {
        Font* const font = IsHuge("FONT.TGA") ? nullptr : LoadFontFile("FONT.TGA", 0);
        if (!font) return false;
        // The text holds each byte value from 1 to 255 once, far more than the 16 cells of the
        // seed's sheet, so characters without a cell are measured and drawn too. Zero is left out.
        std::string text(255, 0);
        std::iota(text.begin(), text.end(), 1);
        renderDevice->BeginScene();
        // The text starts half its width left of the edge: 600 pixels would start at -300. So
        // glyphs outside, across and inside the target are all drawn.
        font->DrawText(text, -font->GetTextExtent(text).width / 2, 0, renderDevice->GetActiveColorTarget());
        renderDevice->EndScene();
        ReleaseFont(font);
        return true;
    }

    // One device serves all runs of this target, whereas the shader and mesh targets make a
    // NullDeviceScope within the runs that need one.
    DrawingDevice device;
};

// Tests shader source, both kinds of assembler, saved code and shader descriptions. What compiles
// or loads is also linked, so a change that survives the first stage reaches the second.
class ShaderTarget : public FuzzTarget {
  public:
    ShaderTarget() {
        // The array's initialiser mixes plain values with a call: 1, 2, 3 and max(4, 5) fill two
        // float2, so a[1] is (3, 5) and a[1].xyxy is (3, 5, 3, 5).
        const std::string highLevel =
            "texture sky < string Name = \"a\"; >;\nsampler map : register(s1);\n"
            "static const float2 a[2] = {1, 2, 3, max(4, 5)};\nfloat4 tint : register(c3);\n"
            "float4 main(float2 uv : TEXCOORD0, uniform bool on) : COLOR {\n"
            "  return on ? tex2D(map, uv) * tint : a[1].xyxy;\n}\n";
        // The inner function copies the profile's pointer, not its text, so only strings that
        // outlive the target, such as literals, may be passed.
        const auto compiling = [](const char* profile, bool assembler) {
            return [=](std::string_view text) { return Link(Compile(text, profile, assembler)); };
        };
        readers.push_back({"source", {"platform/shaders/source"}, compiling("ps_3_0", false), {highLevel}});
        readers.push_back(
            {"pixel assembler",
             {"platform/shaders/assembler"},
             compiling("ps_1_1", true),
             {"ps_1_1\ndef c0, 1, 0.5, 0, 1\ntex t0\nmul_x2_sat r0.rgb, t0_bx2, 1-v0\n+mov r0.a, c0\n"}});
        readers.push_back(
            {"vertex assembler",
             {"platform/shaders/assembler"},
             compiling("vs_1_1", true),
             {"vs_1_1\ndcl_position v0\nmov a0.x, v0.w\nm4x4 oPos, v0, c0\nmov oD0, -c[a0.x + 4].zyxw\n"}});
        // One seed is pixel code and the other vertex code, so both branches of Link are taken. If
        // the source above did not compile, value() would throw and the target would not be made.
        readers.push_back({"compiled",
                           {"platform/shaders/store", "platform/shaders/link"},
                           [](std::string_view saved) { return Link(platform::ShaderCode::Load(saved)); },
                           {Compile(highLevel, "ps_3_0", false).value().Save(),
                            platform::GetFixedVertexCode(false).Save()}});
        readers.push_back({"description",
                           {"render/shaders/shaderfile"},
                           ReadDescription,
                           {SmallRace::ExampleFile("Installed/Shared/tyre.gfx"),
                            SmallRace::ExampleFile("Installed/Shared/sky.gfx")}});
    }

  private:
    using Code = std::optional<platform::ShaderCode>;

    static Code Compile(std::string_view text, const char* profile, bool assembler) {
        std::string messages;
        // Each include is answered with nothing, so a changed text cannot draw in other files.
        const auto noInclude = [](std::string_view) { return std::optional<std::string>(); };
        return platform::CompileShader({text, "ANY.FX", "main", profile, {}, noInclude, assembler}, messages);
    }
    // Linking needs a vertex and a pixel half, so the half that is missing comes from the fixed
    // code. The result tells only whether there was code, not whether it linked.
    static bool Link(const Code& code) {
        if (code && code->vertex) (void)platform::LinkShaders(*code, platform::MakeFixedPixelCode({}));
        if (code && !code->vertex) (void)platform::LinkShaders(platform::GetFixedVertexCode(false), *code);
        return code.has_value();
    }
    static bool ReadDescription(std::string_view text) {
        // The device must exist before renderDevice is used below, and lasts for this run only.
        const NullDeviceScope device;
        WriteBytes("any.gfx", text);
        return renderDevice->LoadShaderFile("any.gfx", nullptr, {}, 0) != -1;
    }

    TempFolder folder;
};

// Tests meshes, animations, cached collision meshes and scenes. The seeds are written by the
// program's own savers, then read back, rendered and turned into collision meshes.
class MeshTarget : public FuzzTarget {
  public:
    MeshTarget() {
        // This comes first, because the lines below read or register BOX.gmt, FIGURE.gmt, WALK.anm
        // and ground.cbash.
        WriteSeedFiles();
        AddFile("FIGURE.gmt", {}, UseFigure, {ReadBytes("BOX.gmt")});
        AddFile("WALK.anm", {}, UseFigure);
        AddFile("ground.cbash", {}, [] {
            CollisionMesh mesh;
            return mesh.ReadCache("ground.cbash") && Query(mesh);
        });
        const std::string example = SmallRace::ExampleFile(trackFolder + "Larkfield.scn");
        // The example is cut off before its first INCLUDEFILE, and everyBlock follows. Its
        // instances use the meshes and the animation from WriteSeedFiles, so the names must agree.
        AddFile("any.scn", {"scene/files/scenefile"}, UseScene,
                {example.substr(0, example.find("INCLUDEFILE")) + everyBlock});
    }

  private:
    // The device is the base class and so is made before the scene. The destructor destroys the
    // scene while the device still exists.
    struct Stage : NullDeviceScope {
        Scene& scene = *CreateEmptyScene();
        ~Stage() { DestroyScene(&scene); }
    };
    static constexpr char everyBlock[] =
        "REFLECTIONMAPPER=MAP {\nTYPE=CUBIC\nTEXTURESIZE=(16)\nUPDATERATE=(2)\nINCLUDEINS=GROUND\n}\n"
        "INSTANCE=GROUND {\nMESHFILE=BOX.GMT HATTARGET=TRUE COLLTARGET=TRUE LODIN=(0) LODOUT=(90)\n}\n"
        "INSTANCE=MAN {\nMOVEABLE=TRUE\nMESHFILE=FIGURE.GMT COLLTARGET=TRUE SHADOWCASTER=(DYNAMIC)\n"
        "ANIMFILE=WALK.ANM\nPOS=(0,0,5)\nACTOR=VEHICLE\nLIGHT=LAMP {\nTYPE=OMNI\nRANGE=(1,20)\n}\n"
        "INSTANCE=HAT {\nMOVEABLE=TRUE\nMESHFILE=BOX.GMT\n}\n}\nGROUP=ALL {\nINCLUDEINS=GROUND\n}\n";

    static void WriteSeedFiles() {
        Stage stage;
        WriteShape("BOX");
        MaterialLibrary library;
        library.CreateMaterial("SKIN", 0, 0, {}, "L2DIFFUSET0");
        const std::unique_ptr<Mesh> figure = MakePrimitive(Scene::triangle);
        // The first bone has no parent, hence -1, and the second hangs on bone 0. The tracks of
        // WALK below carry the same two names.
        figure->bones = {{-1, "ROOT", {}, {}, {}}, {0, "TIP", {}, {}, {}}};
        figure->SaveGMTFile({}, "FIGURE", library);

        AnimationFile walk;
        walk.name = "WALK", walk.kind = AnimationFile::boneTracks, walk.frameTime = 0.25f;
        // The number of tracks so far serves as the bone's number: 0 for ROOT, then 1 for TIP.
        // Each track has two keys, a frame time of 0.25 apart.
        for (const char* bone : {"ROOT", "TIP"})
            walk.tracks.push_back(
                {bone, "", int32_t(walk.tracks.size()), {{0, {}, {}}, {0.25f, {0, 1, 0}, {}}}});
        walk.Save("WALK.anm");

        stage.scene.CreateInstance("BOX", "BOX.GMT", 0)->meshes[0]->flags |= solid;
        CollisionMesh ground;
        ground.BuildFromScene(stage.scene, CollisionBuildKind::Track);
        ground.WriteCache("ground.cbash");
    }

    // The points lie near the origin above and below, and far outside. Each segment runs to the
    // mirrored point, so it passes through the origin. The grid is shared and is emptied at the
    // end, so that no run sees the last one's.
    static bool Query(const CollisionMesh& mesh) {
        mesh.BuildHeightGrid(heightGrid);
        TriangleList found;
        for (const Vec3d point : {Vec3d(0.1, 1, 0.2), Vec3d(-0.5, -3, 0.5), Vec3d(900, 0, -900)}) {
            (void)mesh.QueryHeight(point, 2), (void)mesh.FindGround(point, 2);
            mesh.CollectTrianglesAlongSegment(point, -point, found);
        }
        heightGrid = {};
        return true;
    }
    static bool Show(Scene& scene) {
        // Animations move by `frameStep`, not by the clock on the wall.
        scene.flags &= ~Scene::animateTextures;
        // Three frames of 0.2 go beyond the last key of WALK at 0.25, so the time after the
        // animation's end is covered too.
        scene.frameStep = 0.2;
        for (int frame = 0; frame < 3; ++frame) scene.Render(false);
        CollisionMesh ground;
        ground.BuildFromScene(scene, CollisionBuildKind::Track);
        // These meshes are dropped as soon as they are built, since only the building is tested.
        // The one of the whole scene goes on to Query.
        for (const auto& instance : scene.moveables)
            CollisionMesh().BuildFromInstances(8, 0.1, CollisionBuildKind::Track, *instance);
        return Query(ground);
    }
    static bool UseFigure() {
        Stage stage;
        stage.scene.CreateView("MAINVIEW");
        Instance* const statue = stage.scene.CreateInstance("STATUE", "FIGURE.GMT", 0);
        Instance* const walker = stage.scene.CreateInstance("WALKER", "FIGURE.GMT", Instance::moveable);
        AnimationFile* const walk = stage.scene.LoadAnimation("WALK.anm");
        if (!statue || !walker || !walk) return false;
        Mesh& mesh = *walker->meshes.at(0);
        statue->meshes.at(0)->flags |= solid, mesh.flags |= solid;
        // Zero means that the animation was bound, and only then can it be found by name and
        // started. A figure that does not fit it is still shown, without movement.
        if (mesh.BindAnimation(*walk) == 0) mesh.FindAnimation(walk->name)->Start();
        stage.scene.PrepareResources(true, true);
        return Show(stage.scene);
    }
    static bool UseScene() {
        Stage stage;
        // Here too zero is success, and a scene that fails to load is not shown.
        return stage.scene.InitFromFile("any.scn", Scene::useVisTree | Scene::shadowOptions) == 0 &&
               Show(stage.scene);
    }

    static constexpr uint32_t solid = Mesh::groundTarget | Mesh::collisionTarget;
    DataRoot root;
};

}  // namespace

// Making a target runs its constructor, which already writes, encodes or compiles the seeds. The
// caller gets a finished target or an exception.
std::unique_ptr<FuzzTarget> MakeArchiveTarget() { return std::make_unique<ArchiveTarget>(); }
std::unique_ptr<FuzzTarget> MakePictureTarget() { return std::make_unique<PictureTarget>(); }
std::unique_ptr<FuzzTarget> MakeShaderTarget() { return std::make_unique<ShaderTarget>(); }
std::unique_ptr<FuzzTarget> MakeMeshTarget() { return std::make_unique<MeshTarget>(); }
