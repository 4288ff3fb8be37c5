// Builds meshes face by face and writes them with the materials that they use.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/vector.h"
#include "scene/material.h"
#include "scene/mesh.h"

// How a material looks; its name decides what the track's surface does.
struct MaterialLook {
    std::string texture = "PLAIN.TGA";  // a white picture; empty only for what is never drawn
    std::string shader = "L2DIFFUSET0";
    int frames = 1;         // above 1 the game chooses among textures whose names end with 00, 01 and so on
    float framePeriod = 0;  // s for each frame; above 0 the frames follow each other by themselves
    bool cutOut = false;    // the texture's alpha is a shape
    bool blended = false;   // the texture's alpha is transparency
    bool twoSided = false;
    bool background = false;  // drawn first and behind everything
    bool drawnInto = false;   // the program draws the texture: a mirror
    bool isDisplay = false;   // it shows plain colours, such as text, and no part of a lit scene
    uint32_t color = 0xFFFFFF;
    uint32_t gloss = 0;  // colour of the sun's highlight
    float glossPower = 20;
    std::string secondTexture = {};  // of a road: laid over the first by the corners' second coordinates
    std::string savedName = {};      // empty: saved under its name here
};
using MaterialTable = std::map<std::string, MaterialLook>;

struct Uv {
    float u = 0, v = 0;
};

struct Corner {
    Vec3 position;
    Uv uv;
    Vec3 normal;                  // unset: the face's own normal
    uint32_t color = 0xFFFFFFFF;  // ARGB
    uint8_t bone = 0;             // the builder sets it
    Uv secondUv = {};
};

// The place and the directions of something that is built around an origin of its own.
struct Frame {
    Vec3 origin;
    Vec3 x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

    Vec3 Turn(const Vec3& v) const { return x * v.x + y * v.y + z * v.z; }
    Vec3 Place(const Vec3& point) const { return origin + Turn(point); }
};

class MeshBuilder {
  public:
    Frame frame;  // of what is added from now on
    // Of a mesh that animations bend: its bones, and the one that moves what is added from now on.
    std::vector<MeshBone> bones;
    uint8_t bone = 0;
    std::string materialSuffix;  // added to the names under which the materials are saved

    explicit MeshBuilder(std::string_view meshName) : name(meshName) {}

    void SetMaterial(const std::string& material) { current = &parts[material]; }
    // Corners counter-clockwise for someone who looks at the face. Degenerate triangles are left out.
    void Triangle(const Corner& a, const Corner& b, const Corner& c);
    void Quad(const Corner& a, const Corner& b, const Corner& c, const Corner& d) {
        Triangle(a, b, c), Triangle(a, c, d);
    }
    // A box between two points; the picture covers each side once, or repeats every so many metres.
    void Box(const Vec3& low, const Vec3& high, float repeat = 0);
    // Gives corners at one place a common normal where their faces meet at less than this angle, in degrees.
    void SmoothNormals(float angle);
    bool Empty() const { return parts.empty(); }
    int TriangleCount() const;
    template <class Visit>
    void VisitTriangles(Visit visit) const {  // with the material's name and the three corners
        for (const auto& [material, part] : parts)
            for (size_t i = 0; i < part.corners.size(); i += 3)
                visit(material, part.corners[i], part.corners[i + 1], part.corners[i + 2]);
    }

    void Save(const std::string& folder, const MaterialTable& looks) const;

  private:
    struct Part {
        std::vector<Corner> corners;  // three a triangle
    };
    std::string name;
    std::map<std::string, Part> parts;
    Part* current = nullptr;
};

// The outward normal of three corners that are counter-clockwise for the one who looks.
Vec3 FaceNormal(const Vec3& a, const Vec3& b, const Vec3& c);
