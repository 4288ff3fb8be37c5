#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "foundation/bytestream.h"
#include "nullscene.h"

using testing::HasSubstr;

namespace {

constexpr size_t blockStart = 4, versionAt = blockStart + 440;

std::string Scrambled(std::string_view version) {
    uint8_t plain[16] = {}, scrambled[16];
    std::copy(version.begin(), version.end(), plain);
    ScrambleBlock16(plain, scrambled, 0);
    return {reinterpret_cast<const char*>(scrambled), 16};
}

}  // namespace

TEST(MeshFile, KeepsMeshAndMaterials) {
    const TempFolder folder;
    const NullDeviceScope device;
    std::unique_ptr<Mesh> mesh = MakePrimitive(Scene::diamond);
    mesh->lodIn = 12, mesh->lodOut = 340, mesh->shadowRange = 50;
    mesh->parts[1].extraData = {3, 1, 4};
    MeshBone bone{-1, "ARM", {}, {}, {}};
    bone.rest.m[3][1] = 0.5f;
    mesh->bones = {bone};
    MaterialLibrary library;
    auto glass = std::make_unique<Material>();
    glass->name = "GLASS";
    glass->shaderName = "L2DIFFUSET0";
    glass->SetColor(2, 0x3366FF);
    glass->SetBlend(5, 6);
    glass->env = {2, 0.5f, 3};
    TextureStage& stage = glass->stages.emplace_back();
    stage.textureName = "FIRE.TGA", stage.frameCount = 3, stage.sequence = {0, 2, 1};
    stage.animationSettings = TextureStage::loop, stage.animationPeriod = 0.25f;
    stage.mipBias = 12.5f;
    library.Add(std::move(glass));
    ASSERT_EQ(0, mesh->SaveGMTFile({}, "shape", library)) << GetEngineError().text;

    MaterialLibrary read;
    const std::unique_ptr<Mesh> same = ReadMeshFile("SHAPE.GMT", read);
    ASSERT_TRUE(same) << GetEngineError().text;
    EXPECT_EQ("SHAPE", same->name) << "a mesh takes the name of its file";
    EXPECT_EQ(340, same->lodOut);
    EXPECT_EQ(8u, same->parts.size());
    EXPECT_EQ(mesh->parts[1].extraData, same->parts[1].extraData);
    EXPECT_EQ(mesh->indices, same->indices);
    ASSERT_EQ(mesh->vertices.size(), same->vertices.size());
    EXPECT_EQ(0, std::memcmp(mesh->vertices.data(), same->vertices.data(), mesh->vertices.size() * 96));
    EXPECT_EQ(0, std::memcmp(mesh->triangles.data(), same->triangles.data(), mesh->triangles.size() * 32));
    EXPECT_EQ("ARM", same->bones[0].name);
    EXPECT_EQ(0.5f, same->bones[0].rest.m[3][1]);

    const Material& material = *read.GetFileMaterial(0);
    EXPECT_EQ(0xFF3366FFu, material.GetColorPacked(2));
    EXPECT_TRUE(material.flags & Material::blended);
    EXPECT_EQ(0.5f, material.env.b);
    EXPECT_EQ((std::vector<int>{0, 2, 1}), material.stages[0].sequence);
    EXPECT_EQ(0, material.stages[0].mipBias) << "out of range";
}

// The files of both older versions have smaller parts and three sets of stages for each material. Those of
// the oldest have larger vertices as well.
TEST(MeshFile, ReadsOlderVersions) {
    const TempFolder folder;
    const NullDeviceScope device;
    for (const auto& [version, vertexSize] :
         {std::pair("GTAVIK_GMT_2.51", size_t(96)), std::pair("GTAVIK_GMT_2.50", size_t(128))}) {
        const std::unique_ptr<Mesh> shape = MakePrimitive(Scene::triangle);
        ByteWriter file;
        file.PutZeroes(blockStart + 712);
        const auto setArray = [&](size_t field, size_t count) {
            file.Set(blockStart + field, uint32_t(count));
            file.Set(blockStart + field + 4, uint32_t(file.bytes.size() - blockStart));
        };
        file.bytes.replace(versionAt, 16, Scrambled(version));
        setArray(328, 1);
        const size_t part = file.bytes.size();
        file.PutZeroes(136);
        file.Set(part + 4, shape->parts[0].vertexCount), file.Set(part + 12, shape->parts[0].indexCount);
        setArray(312, shape->vertices.size());
        for (const MeshVertex& vertex : shape->vertices) file.Put(vertex), file.PutZeroes(vertexSize - 96);
        setArray(320, shape->indices.size());
        file.PutArray(shape->indices);
        file.Set(0, uint32_t(file.bytes.size() - blockStart));

        file.Put(uint32_t(1));
        file.PutText("OLD", 64);
        file.PutZeroes(4 + 4 * 16 + 3 * 4);
        const auto putSet = [&](uint32_t first, uint32_t count, std::string_view shader) {
            file.Put(first, count), file.PutText(shader, 64);
        };
        putSet(0, 1, "L0SET1"), file.PutZeroes(192);
        putSet(1, 1, "L1SET2"), file.PutZeroes(4 + 188);
        putSet(0, 0, "L2UseVertexOnly"), file.PutZeroes(180 + 12 + 32);
        file.Put(uint32_t(2));
        for (const char* texture : {"FIRST", "SECOND"}) {
            file.PutText(texture, 64);
            file.Put(uint32_t(0), int32_t(1), int32_t(1), int32_t(1), int32_t(3), 100.0f);
            file.PutZeroes(16 + 12 + 56);
        }
        folder.Write("old.gmt", file.bytes);

        MaterialLibrary library;
        const std::unique_ptr<Mesh> mesh = ReadMeshFile("old.gmt", library);
        ASSERT_TRUE(mesh) << version << ": " << GetEngineError().text;
        EXPECT_EQ(shape->indices, mesh->indices);
        EXPECT_EQ(shape->vertices.back().position, mesh->vertices.back().position);
        EXPECT_EQ("L1SET2", library.GetFileMaterial(0)->shaderName) << "the best set that names a shader";
        EXPECT_EQ("SECOND", library.GetFileMaterial(0)->stages.at(0).textureName);
    }
}

// Whatever is wrong with a file, it is reported, and no mesh, material or vertex of it stays loaded.
TEST(MeshFile, RefusesDamagedFiles) {
    NullScene test;
    WriteShape("BOX");
    const std::string good = test.folder.Read("BOX.gmt");
    const size_t blockSize = *reinterpret_cast<const uint32_t*>(good.data());
    const auto with = [&](size_t at, uint32_t value) {
        std::string bytes = good;
        std::memcpy(bytes.data() + at, &value, 4);
        return bytes;
    };
    const auto offsetOf = [&](size_t field) {
        return blockStart + *reinterpret_cast<const uint32_t*>(good.data() + blockStart + field + 4);
    };
    std::string otherVersion = good;
    otherVersion.replace(versionAt, 16, Scrambled("GTAVIK_GMT_2.49"));
    const struct {
        const char* what;
        std::string bytes;
        const char* message;
    } cases[] = {
        {"empty", "", "Wrong GMT version"},
        {"other version", otherVersion, "Wrong GMT version"},
        {"cut in the block", good.substr(0, blockSize / 2), "Error reading mesh"},
        {"cut in the materials", good.substr(0, good.size() - 60), "Error reading material lib"},
        {"size beyond the file", with(0, 0x7FFFFFFF), "Error reading mesh"},
        {"vertices beyond the block", with(blockStart + 316, uint32_t(blockSize)), "Error reading mesh"},
        {"too many vertices", with(blockStart + 312, 0xFFFFFFFF), "Error reading mesh"},
        {"more indices than a part has", with(offsetOf(328) + 12, 0x10000), "Error reading mesh"},
        {"an index beyond the vertices", with(offsetOf(320), 0x0001FFFF), "Error reading mesh"},
        {"a triangle of an unknown part", with(offsetOf(336) + 8, 7), "Error reading mesh"},
        {"a vertex that is no number", with(offsetOf(312), 0x7FC00000), "Error reading mesh"},
        {"a part of an unknown material", with(offsetOf(328) + 36, 9), "Material global/local mismatch."},
        {"too many stages", with(good.size() - 4, 17),
         "Too many textures stages specified for material ROAD"},
    };
    for (const auto& each : cases) {
        test.folder.Write("bad.gmt", each.bytes);
        Instance instance(&test.scene);
        instance.Init("TEST", 0);
        EXPECT_EQ(-1, instance.LoadGMTFile("bad.gmt")) << each.what;
        EXPECT_THAT(GetEngineError().text, HasSubstr(each.message)) << each.what;
        EXPECT_TRUE(instance.meshes.empty()) << each.what;
        EXPECT_EQ(0, GetMaterialLibrary().Count()) << each.what;
        EXPECT_EQ(0, instance.GetGroupVertexCount()) << each.what;
    }
    Instance instance(&test.scene);
    EXPECT_EQ(-1, instance.LoadGMTFile("missing.gmt"));
    EXPECT_THAT(GetEngineError().text, HasSubstr("missing.gmt"));
}

TEST(MeshFile, ExportsHeaders) {
    const TempFolder folder;
    const NullDeviceScope device;
    MaterialLibrary library;
    const std::unique_ptr<Mesh> mesh = MakePrimitive(Scene::quad);
    EXPECT_EQ(-1, mesh->SaveHeaders(".", "quad", library)) << "it needs a material";
    library.CreateMaterial("PLAIN", 0, 0, {}, "L2DIFFUSET0");
    ASSERT_EQ(0, mesh->SaveHeaders(".", "quad", library));
    const std::string material = folder.Read("mat.h"), text = folder.Read("quad.h");
    EXPECT_THAT(material, HasSubstr("static unsigned char PrimMat[916]="));
    EXPECT_THAT(text, HasSubstr("#define QUAD_SIZE "));
    // A line of the header holds 14 bytes, each written with 6 characters.
    const size_t first = text.find("{ \n") + 3;
    EXPECT_EQ(14 * 6, text.find('\n', first) - first);
}

// --- binding --------------------------------------------------------------------------------------

TEST(MeshBinding, ChoosesPassAndBucketByMaterial) {
    NullScene test;
    const struct {
        uint32_t materialFlags;
        int bias;
        uint32_t meshFlags;
        int pass, bucket;
    } cases[] = {
        {0, 0, 0, 10, 10},
        {0, 0, Mesh::alternatePasses, 12, 12},
        {Material::blended, 0, 0, 15, 15},
        {Material::background, 0, 0, 0, 0},
        {Material::background | Material::blended, 0, 0, 1, 1},
        {Material::readsScreen, 0, 0, 31, 31},
        {Material::blendedSolid, 0, 0, 14, 14},
        {0, -3, 0, 7, 10},
        {0, 5, 0, 27, 10},
        {0, 12, 0, 10, 10},  // a bias out of range counts as none
    };
    int n = 0;
    for (const auto& each : cases) {
        const std::string name = "SHAPE" + std::to_string(n++);
        WriteShape(name, name, Scene::quad, each.materialFlags);
        MaterialLibrary library;
        const std::unique_ptr<Mesh> mesh = ReadMeshFile(name + ".gmt", library);
        library.GetMaterial(0)->sortBias = each.bias;
        ASSERT_EQ(0, mesh->SaveGMTFile({}, name, library));
        Instance instance(&test.scene);
        ASSERT_EQ(0, instance.LoadGMTFile(name + ".gmt", each.meshFlags)) << GetEngineError().text;
        EXPECT_EQ(each.pass, instance.meshes[0]->parts[0].passList) << name;
        EXPECT_EQ(each.bucket, instance.meshes[0]->bucket) << name;
    }
    EXPECT_EQ(0, GetMaterialLibrary().Count()) << "the last user takes the material with it";
}

TEST(MeshBinding, MeshesShareMaterials) {
    NullScene test;
    WriteShape("A", "ROAD"), WriteShape("B", "ROAD");
    Instance* const a = test.scene.CreateInstance("A", "A.GMT", 0);
    Instance* const b = test.scene.CreateInstance("B", "B.GMT", 0);
    ASSERT_TRUE(a && b) << GetEngineError().text;
    EXPECT_EQ(a->meshes[0]->parts[0].material, b->meshes[0]->parts[0].material);
    UnloadInstance(a);
    EXPECT_EQ(1, GetMaterialLibrary().Count());
    UnloadInstance(b);
    EXPECT_EQ(0, GetMaterialLibrary().Count());
}

TEST(MeshBinding, AMeshWithoutVerticesTakesNoRoom) {
    NullScene test;
    ASSERT_TRUE(AddShape(test.scene, "BOX", {})) << GetEngineError().text;
    Mesh nothing;
    ASSERT_EQ(0, nothing.SaveGMTFile({}, "NOTHING", MaterialLibrary()));
    const Instance* const instance = test.scene.CreateInstance("NOTHING", "NOTHING.GMT", 0);
    ASSERT_TRUE(instance) << GetEngineError().text;
    EXPECT_EQ(0, instance->radius);
    EXPECT_LT(test.scene.bounds.max.x, 1);
}

TEST(Mesh, BoundsOfTrianglesAndBoxes) {
    const struct {
        Vec3 normal;
        int direction;
    } directions[] = {{{-0.7f, 0.7f, 0}, MeshTriangle::plusY},
                      {{0.8f, 0.1f, -0.9f}, MeshTriangle::minusZ},
                      {{-1, 0, 0}, MeshTriangle::minusX}};
    for (const auto& each : directions) EXPECT_EQ(each.direction, DominantDirection(each.normal));

    // A flat bar that stands askew: its own axes give a narrow box.
    std::vector<Vec3d> bar;
    for (const double along : {-5.0, 5.0})
        for (const double across : {-0.5, 0.5})
            bar.push_back({along * 0.6 - across * 0.8, 0, along * 0.8 + across * 0.6});
    const OrientedBox box(bar);
    const Vec3d size = box.max - box.min;
    EXPECT_NEAR(11, size.x + size.y + size.z, 1e-6);
    EXPECT_NEAR(0, box.centre.Length(), 1e-6);
}
