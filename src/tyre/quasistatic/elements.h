// The rubber of the analysed tyre: cells of tetrahedra that are linearly elastic in a frame that turns with
// them.
#pragma once

#include <array>
#include <vector>

#include "physics/rigidbody.h"
#include "tyre/quasistatic/construction.h"

class TireTetrahedron;

struct TireMeshPoint : pTavik::pmPointMass {
    enum LayerKind : uint8_t { between, innerLayer, outerLayer };

    Vec3d scratch;  // the force of the step before, or the position before a sweep
    const TireNode* node = nullptr;
    LayerKind layerKind = between;
    double groundForce = 0;  // N
    std::array<TireMeshPoint*, CordSpring::directions> neighbours{};
    std::vector<const TireTetrahedron*> tetrahedra;

    // Calls visit(edge, edge) for each triangle of two fans around the point, with the edges from the point
    // to two of its neighbours. One fan goes through all neighbours, the other leaves out the diagonal ones.
    template <class Visit>
    void VisitFans(Visit visit) const {
        for (const size_t stride : {1, 2})
            for (size_t i = 0; i < neighbours.size(); i += stride)
                if (const TireMeshPoint* a = neighbours[i], *b = neighbours[(i + stride) % neighbours.size()];
                    a && b)
                    visit(a->position - position, b->position - position);
    }
};

struct Elasticity {
    double youngsModulus, poissonsRatio;
    double scale = 1;  // size at rest, as a multiple of the size in which it is built: warm rubber is larger
};

class TireTetrahedron {
  public:
    std::array<TireMeshPoint*, 4> vertices{};  // ordered for a positive volume

    // The points remember the element, so it must stay where it is.
    void Init(const std::array<TireMeshPoint*, 4>& points, const Elasticity& elasticity);
    double GetVolume() const;
    void UpdateRotation();
    void AddForces() const;
    Vec3d GetForceOn(const TireMeshPoint& vertex) const;

  private:
    using Positions = std::array<Vec3d, 4>;

    Positions GetPositions() const;
    void ComputeShapeGradients(double scale);
    Matrix33d GetDeformation(const Positions& positions) const;
    Matrix33d RecoverInverted() const;
    Positions GetForces() const;

    Matrix33d gradients;  // of the shape functions of vertices 1 to 3, in rows; all 0 for a flat element
    Matrix33d rotation;
    double lambda = 0, mu = 0;  // N m: the Lame constants times the volume
};

// A hexahedron, cut into five tetrahedra in both possible ways, each at half the stiffness.
struct TireMeshCell {
    std::array<TireTetrahedron, 10> tetrahedra;

    // Corner 4 s + 2 l + n lies s sections, l layers and n nodes further than the first.
    void Init(const std::array<TireMeshPoint*, 8>& corners, const Elasticity& elasticity);
    void AddLumpedMass(double density) const;
    void UpdateRotations() {
        for (TireTetrahedron& tetrahedron : tetrahedra) tetrahedron.UpdateRotation();
    }
    void AddForces() const {
        for (const TireTetrahedron& tetrahedron : tetrahedra) tetrahedron.AddForces();
    }
};

// One over the square root, within 0.2 %.
double FastInverseRoot(double square);
