// The geometry that an instance shows: vertices, indices, triangles with their planes, bones, and parts that
// each draw a range of it with one material and one shader.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/transform.h"
#include "render/buffers.h"
#include "scene/boundingbox.h"
#include "scene/renderpass.h"

class Animation;
class AnimationFile;
class Instance;
class Light;
class Material;
class MaterialLibrary;
class Projector;
class Shader;
class Skeleton;
class View;

class Mesh;

struct MeshPart {
    static constexpr uint32_t hasEnvStage = 0x20;
    static constexpr uint32_t hasCubeStage = 0x100;  // reflects a cube map, chosen for this part
    static constexpr uint32_t ownVertexBuffer = 0x200;
    static constexpr uint32_t ownIndexBuffer = 0x400;
    static constexpr uint32_t hasDepthBias = 0x2000;
    static constexpr uint32_t moveable = 0x8000;
    static constexpr uint32_t hasColor4 = 0x40000;
    static constexpr uint32_t animatedStages = 0x80000;
    static constexpr uint32_t facing = 0x100000;  // turned to the view by its shader
    static constexpr uint32_t fading = 0x200000;  // the part is left out while its mesh fades
    static constexpr uint32_t mirrored = 0x400000;
    static constexpr uint32_t noCulling = 0x800000;
    static constexpr uint32_t deformable = 0x10000000;
    static constexpr uint32_t counted = 0x20000000;
    static constexpr uint32_t bound = 0x40000000;  // holds a material load and a shader reference

    uint32_t flags = 0;
    // The part's ranges of the mesh's vertices and indices. An index of 0 stands for its first vertex.
    int32_t vertexCount = 0, firstVertex = 0;
    int32_t indexCount = 0, firstIndex = 0;
    VertexBuffer* vertexBuffer = nullptr;
    int32_t baseVertex = 0;  // in the buffer
    IndexBuffer* indexBuffer = nullptr;
    int32_t startIndex = 0;    // in the buffer
    int32_t fileMaterial = 0;  // index in the library of its file
    Material* material = nullptr;
    int32_t passList = RenderPass::solid;
    int32_t drawMode = 4;  // triangle list
    int32_t primitiveCount = 0;
    Shader* shader = nullptr;
    float depthBias = 0;
    float bumpScale = 1;
    Mesh* mesh = nullptr;
    std::vector<uint8_t> extraData;  // skinned parts: the skeleton bones that their blend indices name
    int8_t stageFrames[8] = {};      // current frame of the first texture stages
    int32_t savedPassList = RenderPass::solid;  // to go back to after fading
    // Projectors that fall on the part, with the triangles that each reaches. The device draws and empties
    // them.
    struct Projection {
        const Projector* projector;
        std::vector<uint16_t> indices;
    };
    std::vector<Projection> projectors;
    // State 0x800: drawn as a fading part, with the values as source and destination blend.
    int16_t fadeState = 0, fadeValue1 = 0, fadeValue2 = 0;
    uint32_t color = 0x08080808;

    void ReceiveProjectors(const std::vector<Projector*>& visible);

    // The state that the material's stage n keeps for this part (textureanimation.cpp).
    uint8_t GetStageFlags(int n) const;
    void SetStageFlags(int n, uint8_t bits);
    void ClearStageFlags(int n, uint8_t bits);
    uint8_t GetStageMode(int n) const;
    void SetStageMode(int n, uint8_t mode);
    uint8_t GetStageLoopStart(int n) const;
    void SetStageLoopStart(int n, uint8_t frame);
    uint8_t GetStageLoopEnd(int n) const;
    void SetStageLoopEnd(int n, uint8_t frame);
    int StepTextureAnimations();
};

struct MeshTriangle {
    // The side that the normal points to most.
    enum Direction : uint16_t { plusX, minusX, plusY, minusY, plusZ, minusZ };
    uint16_t vertices[3] = {};  // of the mesh
    uint16_t direction = 0;
    int32_t part = 0, plane = 0;
    Vec3 centre;
    float radius = 0;
};

struct MeshBone {
    int32_t parent = -1;
    std::string name;
    Matrix44 rest;    // where the bone stands in the mesh
    Matrix44 bind;    // mesh space to bone space
    Matrix44 offset;  // applied after the pose
};

// Where scenes that convert old mesh files put the new ones; empty: nowhere.
inline std::string meshConversionFolder;

class Mesh {
  public:
    static constexpr uint32_t reflectNoLod = 0x1;
    static constexpr uint32_t noTurn = 0x2;  // facing parts keep their turn at 0
    static constexpr uint32_t hasAlphaStage = 0x4;
    static constexpr uint32_t noTilt = 0x8;
    static constexpr uint32_t background = 0x10;  // drawn first, without depth
    static constexpr uint32_t ambientObject = 0x20;
    static constexpr uint32_t boxValid = 0x40;
    static constexpr uint32_t animatedStages = 0x80;
    static constexpr uint32_t blended = 0x100;
    static constexpr uint32_t shadowObject = 0x200;
    static constexpr uint32_t readsScreen = 0x400;
    static constexpr uint32_t verticesReady = 0x800, indicesReady = 0x1000, buffersPrepared = 0x2000;
    static constexpr uint32_t vertexKinds = 0x4000;
    static constexpr uint32_t centreValid = 0x8000;
    static constexpr uint32_t outOfRange = 0x10000, crossing = 0x20000, culled = 0x40000;  // last cull test
    static constexpr uint32_t ambientCaster = 0x80000;
    static constexpr uint32_t collisionTarget = 0x100000;
    static constexpr uint32_t texturedShadow = 0x200000;
    static constexpr uint32_t groundTarget = 0x400000;  // counts as ground (HATTARGET)
    static constexpr uint32_t shadowCaster = 0x800000;
    static constexpr uint32_t hidden = 0x1000000;
    static constexpr uint32_t pixelLit = 0x2000000;
    static constexpr uint32_t lit = 0x4000000;  // by the scene's omni and spot lights
    static constexpr uint32_t reflected = 0x8000000;
    static constexpr uint32_t registeredCaster = 0x10000000;
    static constexpr uint32_t deformable = 0x20000000;
    static constexpr uint32_t blendedSolid = 0x40000000;
    static constexpr uint32_t alternatePasses = 0x80000000;

    Mesh();
    Mesh(const Mesh&) = delete;
    Mesh& operator=(const Mesh&) = delete;
    ~Mesh();

    // These fields stand first in memory, since every view reads them of every mesh.
    uint32_t flags = 0;
    float radius = 0;  // around the centre
    Vec3 worldCentre;
    float lodIn = 0, lodOut = 1e8f;         // m
    int32_t planeCount = 6;                 // view planes that are tested when culling
    const Vec3* sortCentre = &worldCentre;  // meshes that are LODs of one thing share it
    Instance* instance = nullptr;
    std::unique_ptr<Skeleton> skeleton;
    int32_t bucket = RenderPass::solid;  // the scene's bucket that takes the mesh
    float eyeDistance = 0;               // squared, when it was last put into a bucket
    std::vector<MeshPart> parts;

    BoundingBox box;  // transformed: in world space
    Vec3 localCentre;
    float facingValue = 0;  // handed to the shaders of facing parts
    Vec3 position, angles;  // from the file; passed on to the instance
    uint32_t highlight = 0;
    std::vector<MeshVertex> vertices;
    std::vector<uint16_t> indices;
    std::vector<MeshTriangle> triangles;
    std::vector<Plane> planes;
    std::vector<MeshBone> bones;
    VertexBuffer* vertexBuffer = nullptr;
    int32_t baseVertex = 0;
    IndexBuffer* indexBuffer = nullptr;
    int32_t baseIndex = 0;
    std::vector<Light*> lamps;  // omni lights that reach it, while its instance does not move
    std::string name;
    float shadowRange = 0;  // m in files, squared once bound
    uint32_t shadowGroups = 0;
    Plane boxPlanes[6];
    // What other parts of the system note about a mesh.
    int32_t responseValue = 0;  // handed to responses when a vehicle crosses it
    int32_t ambientSound = 0;   // kind of the sound that it makes, 0 none

    int GetVertexCount() const { return int(vertices.size()); }
    MeshVertex& GetVertex(int n) { return vertices[size_t(n)]; }
    const MeshVertex& GetVertex(int n) const { return vertices[size_t(n)]; }
    Vec3 GetVertexPosition(int n) const { return vertices[size_t(n)].position; }
    void SetVertexPosition(int n, const Vec3& position);
    void SetVertexColor(int n, uint32_t color);
    void SetAllVertexColors(uint32_t color);
    // Triangle records are there for collisions: a mesh that is only drawn may have none.
    int GetTriangleCount() const { return int(triangles.size()); }
    // Calls the function with the corners of each triangle that is drawn.
    template <class Function>
    void ForEachDrawnTriangle(Function visit) const {
        for (const MeshPart& part : parts)
            for (int i = part.firstIndex; i + 2 < part.firstIndex + part.indexCount; i += 3) {
                const auto corner = [&](int n) {
                    return GetVertexPosition(part.firstVertex + indices[size_t(i + n)]);
                };
                visit(corner(0), corner(1), corner(2));
            }
    }
    // False, nothing changed, for an n outside the triangles.
    bool GetTriangle(int n, Vec3& a, Vec3& b, Vec3& c) const;
    [[nodiscard]] Material* GetTriangleMaterial(int n) const;
    void SetName(std::string_view text) { name = text.substr(0, 63); }

    // GetLodIn, GetLodOut and GetShadowRange take the instance's LOD scale into account.
    float GetLodIn() const;
    float GetLodOut() const;
    float GetShadowRange() const;  // squared distance
    bool IsMoveable() const;
    [[nodiscard]] Instance* GetTopInstance() const;  // none for an instance without parent and children
    const Vec3& GetWorldCenter();

    void SetDepthBias(float value);
    void SetNoCulling(bool on);
    void SetDeformable(bool on);
    void SetReflected(bool on);  // the mesh and its parts are also drawn mirrored
    // The two blend arguments say how solid parts mix with what is behind them; without them, by opacity.
    void SetFadeMode(bool on, int alpha = 255, bool keepFlag = false,
                     int sourceBlend = platform::blendSourceAlpha,
                     int destinationBlend = platform::blendInverseSourceAlpha);

    void ComputeBounds(bool setCentre);
    void ComputeOrientedBounds(bool setCentre);
    void ComputeTriangleBounds();
    void ComputeBoxPlanes();
    void TransformBox(const Matrix44* matrix = nullptr);
    // CullSphere and CullBox store their results in the mesh's flags and return them. The sphere lies around
    // the given point, but the distance that chooses the LOD is measured to the sort centre.
    uint32_t CullSphere(const View& view, const Vec3& point, bool useLod = true);
    uint32_t CullBox(const View& view, const BoundingBox& tested);
    uint32_t CullBox(const View& view) { return CullBox(view, box); }

    // Ties a mesh whose instance is set into the engine: materials, shaders, pass lists, textures, bounds. 0,
    // or -1 after an engine error.
    int Bind(const MaterialLibrary& library);
    void Release();  // gives back what binding took

    // Skeletal animation
    int BindAnimation(AnimationFile& file);  // 0, or below 0 after an engine error
    [[nodiscard]] Animation* FindAnimation(std::string_view name) const;
    int GetAnimationCount() const;
    void UpdateSkeleton();
    void ClearSkeletonUpdated();

    // Texture animation (textureanimation.cpp). A null material stands for all materials, stage -1 for all
    // stages.
    int SetTextureAnimationFrame(int frame, const Material* material = nullptr, int stage = -1);
    int GetAnimatedFrameCount(const Material* material = nullptr, int stage = 0) const;

    // Writes a mesh file; a part's material is the one at its file index in the library. 0, or -1 after an
    // engine error.
    int SaveGMTFile(std::string_view folder, std::string_view fileName, const MaterialLibrary& library,
                    bool materialsFirst = false) const;
    // Writes the mesh and the library's first material as two C headers of bytes.
    int SaveHeaders(std::string_view folder, std::string_view fileName, const MaterialLibrary& library) const;

  private:
    void ChooseBucket();
    int BindPart(MeshPart& part, const MaterialLibrary& library);
    void BindStages(MeshPart& part, uint32_t& renderFlags);
    void CountPart(MeshPart& part, int sign);
};

// Turns a plane's normal into the side that it points to most.
MeshTriangle::Direction DominantDirection(const Vec3& normal);

// Reads a mesh file without binding the mesh: none after an engine error. Its parts name their materials by
// their place in the file (MaterialLibrary::GetFileMaterial).
[[nodiscard]] std::unique_ptr<Mesh> ReadMeshFile(std::string_view path, MaterialLibrary& library,
                                                 bool* olderVersion = nullptr);
// One of the built-in shapes, Scene::Primitive, with one material; none for another number.
[[nodiscard]] std::unique_ptr<Mesh> MakePrimitive(int primitive);
