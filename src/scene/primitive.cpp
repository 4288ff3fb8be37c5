// The built-in shapes.
#include "render/renderdevice.h"
#include "scene/scene.h"

namespace {

class ShapeBuilder {
  public:
    explicit ShapeBuilder(std::string_view name) : mesh(std::make_unique<Mesh>()) { mesh->name = name; }

    void BeginPart() {
        MeshPart& part = mesh->parts.emplace_back();
        part.firstVertex = mesh->GetVertexCount();
        part.firstIndex = int32_t(mesh->indices.size());
    }

    // A flat polygon, its corners clockwise for someone who looks along the normal.
    void AddFace(std::initializer_list<Vec3> corners) {
        MeshPart& part = mesh->parts.back();
        const Vec3* const c = corners.begin();
        const Vec3 normal = Cross(c[2] - c[0], c[1] - c[0]).Normalized();
        const int32_t plane = int32_t(mesh->planes.size());
        mesh->planes.push_back({normal, -Dot(normal, c[0])});
        const int first = mesh->GetVertexCount();
        for (size_t i = 0; i < corners.size(); ++i) {
            MeshVertex& vertex = mesh->vertices.emplace_back();
            vertex.position = c[i];
            vertex.normal = normal;
            vertex.color = 0xFFFFFFFF;
            vertex.secondColor = 1;
            vertex.uv[0][0] = i == 1 || i == 2 ? 1 : 0;
            vertex.uv[0][1] = i >= 2 ? 1 : 0;
        }
        for (size_t i = 2; i < corners.size(); ++i) {
            const int order[3] = {0, int(i) - 1, int(i)};
            MeshTriangle& triangle = mesh->triangles.emplace_back();
            for (int j = 0; j < 3; ++j) {
                triangle.vertices[j] = uint16_t(first + order[j]);
                mesh->indices.push_back(uint16_t(first + order[j] - part.firstVertex));
            }
            triangle.part = int32_t(mesh->parts.size()) - 1;
            triangle.plane = plane;
        }
        part.vertexCount = mesh->GetVertexCount() - part.firstVertex;
        part.indexCount = int32_t(mesh->indices.size()) - part.firstIndex;
    }

    std::unique_ptr<Mesh> Finish() {
        mesh->ComputeTriangleBounds();
        mesh->ComputeBounds(true);
        return std::move(mesh);
    }

  private:
    std::unique_ptr<Mesh> mesh;
};

std::unique_ptr<Mesh> MakeTriangle() {
    ShapeBuilder shape("Tri");
    shape.BeginPart();
    const Vec3 top{0, 0.5f, 0}, left{-0.5f, -0.5f, 0}, right{0.5f, -0.5f, 0};
    shape.AddFace({top, left, right});
    shape.AddFace({top, right, left});
    return shape.Finish();
}

std::unique_ptr<Mesh> MakeQuad() {
    ShapeBuilder shape("Quad");
    shape.BeginPart();
    const Vec3 a{-0.5f, 0.5f, 0}, b{-0.5f, -0.5f, 0}, c{0.5f, -0.5f, 0}, d{0.5f, 0.5f, 0};
    shape.AddFace({a, b, c, d});
    shape.AddFace({a, d, c, b});
    return shape.Finish();
}

std::unique_ptr<Mesh> MakeBox() {
    constexpr float half = 0.508f;
    ShapeBuilder shape("Box");
    shape.BeginPart();
    for (int axis = 0; axis < 3; ++axis) {
        for (const float side : {half, -half}) {
            const auto corner = [&](float u, float v) {
                Vec3 point;
                point[axis] = side;
                point[(axis + 1) % 3] = u * half;
                point[(axis + 2) % 3] = v * half;
                return point;
            };
            const float turn = side > 0 ? 1.0f : -1.0f;
            shape.AddFace({corner(-turn, -1), corner(-turn, 1), corner(turn, 1), corner(turn, -1)});
        }
    }
    return shape.Finish();
}

std::unique_ptr<Mesh> MakePyramid() {
    constexpr float h = 0.5f;
    const Vec3 top{0, h, 0}, corners[4] = {{-h, -h, -h}, {h, -h, -h}, {h, -h, h}, {-h, -h, h}};
    ShapeBuilder shape("Pyramid");
    shape.BeginPart();
    for (int i = 0; i < 4; ++i) {
        const Vec3 &a = corners[i], &b = corners[(i + 1) % 4];
        shape.AddFace({top, b, (a + b) * 0.5f, a});
    }
    const Vec3 front = (corners[0] + corners[1]) * 0.5f, back = (corners[2] + corners[3]) * 0.5f;
    shape.AddFace({corners[0], front, corners[3]});
    shape.AddFace({front, corners[1], back, corners[3]});
    shape.AddFace({corners[1], corners[2], back});
    return shape.Finish();
}

std::unique_ptr<Mesh> MakeDiamond() {
    constexpr float r = 0.498f;
    const Vec3 ring[4] = {{r, 0, 0}, {0, 0, r}, {-r, 0, 0}, {0, 0, -r}};
    ShapeBuilder shape("Diamond");
    for (const float tip : {r, -r}) {
        for (int i = 0; i < 4; ++i) {
            const Vec3 &a = ring[i], &b = ring[(i + 1) % 4];
            shape.BeginPart();
            shape.AddFace({{0, tip, 0}, tip > 0 ? a : b, tip > 0 ? b : a});
        }
    }
    return shape.Finish();
}

}  // namespace

std::unique_ptr<Mesh> MakePrimitive(int primitive) {
    switch (primitive) {
        case Scene::triangle:
            return MakeTriangle();
        case Scene::quad:
            return MakeQuad();
        case Scene::box:
            return MakeBox();
        case Scene::pyramid:
            return MakePyramid();
        case Scene::diamond:
            return MakeDiamond();
        default:
            return nullptr;
    }
}

Instance* Scene::CreatePrimitive(std::string_view name, std::string_view texture, int primitive) {
    std::unique_ptr<Mesh> mesh = MakePrimitive(primitive);
    if (!mesh) {
        SetEngineError(-1, "Unknown primitive %d", primitive);
        return nullptr;
    }
    MaterialLibrary library;
    for (MaterialLibrary* each : {&library, &GetMaterialLibrary()})
        each->CreateMaterial("PrimMat", Material::inLibrary | Material::notLoaded, 0, texture, "L2DiffuseT0");
    auto instance = std::make_unique<Instance>(this);
    instance->Init(name, Instance::moveable);
    mesh->instance = instance.get();
    if (mesh->Bind(library) != 0) {
        mesh->Release();
        SetEngineError(-256, "Error during mesh initialization for primitive");
        return nullptr;
    }
    instance->AddMesh(std::move(mesh));
    instance->FinishLoading();
    return AddInstance(std::move(instance));
}
