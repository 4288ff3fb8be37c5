#include "tyre/quasistatic/elements.h"

#include <bit>

namespace {

double Determinant(const Matrix33d& m) { return Dot(m.Row(0), Cross(m.Row(1), m.Row(2))); }

Matrix33d FromRows(const Vec3d& a, const Vec3d& b, const Vec3d& c) {
    return {{{a.x, a.y, a.z}, {b.x, b.y, b.z}, {c.x, c.y, c.z}}};
}

}  // namespace

double FastInverseRoot(double square) {
    const double guess = std::bit_cast<float>(0x5F3759D5u - (std::bit_cast<uint32_t>(float(square)) >> 1));
    return guess * (1.5 - 0.5 * square * guess * guess);
}

void TireTetrahedron::Init(const std::array<TireMeshPoint*, 4>& points, const Elasticity& elasticity) {
    vertices = points;
    for (TireMeshPoint* const vertex : vertices) vertex->tetrahedra.push_back(this);
    if (GetVolume() < 0) std::swap(vertices[2], vertices[3]);
    ComputeShapeGradients(elasticity.scale);
    UpdateRotation();

    const double volume = GetVolume() * std::pow(elasticity.scale, 6);
    const double modulus = elasticity.youngsModulus, ratio = elasticity.poissonsRatio;
    mu = volume * modulus / (2 * (1 + ratio));
    lambda = volume * modulus * ratio / ((1 - 2 * ratio) * (1 + ratio));
}

TireTetrahedron::Positions TireTetrahedron::GetPositions() const {
    return {vertices[0]->position, vertices[1]->position, vertices[2]->position, vertices[3]->position};
}

double TireTetrahedron::GetVolume() const {
    const Positions p = GetPositions();
    return Dot(p[1] - p[0], Cross(p[2] - p[0], p[3] - p[0])) / 6;
}

// The gradients are the inverse of the matrix whose columns are the edges from vertex 0, at rest.
void TireTetrahedron::ComputeShapeGradients(double scale) {
    const Positions p = GetPositions();
    const Vec3d a = (p[1] - p[0]) * scale, b = (p[2] - p[0]) * scale, c = (p[3] - p[0]) * scale;
    const double determinant = Dot(a, Cross(b, c)), inverse = determinant == 0 ? 0 : 1 / determinant;
    gradients = FromRows(Cross(b, c) * inverse, Cross(c, a) * inverse, Cross(a, b) * inverse);
}

Matrix33d TireTetrahedron::GetDeformation(const Positions& p) const {
    return Transposed(FromRows(p[1] - p[0], p[2] - p[0], p[3] - p[0])) * gradients;
}

void TireTetrahedron::UpdateRotation() {
    Matrix33d deformation = GetDeformation(GetPositions());
    if (Determinant(deformation) <= 0) deformation = RecoverInverted();
    if (!(Determinant(deformation) > 0)) return;  // a flat element keeps its last rotation
    rotation = deformation;
    rotation.Orthonormalize();
}

// The deformation of an element that has been turned inside out. The vertex that has gone least far through
// the opposite face is mirrored back first.
Matrix33d TireTetrahedron::RecoverInverted() const {
    constexpr size_t faces[4][3] = {{1, 2, 3}, {0, 3, 2}, {0, 1, 3}, {0, 2, 1}};
    Positions p = GetPositions();
    size_t nearest = 0;
    double least = HUGE_VAL;
    Vec3d way;
    for (size_t k = 0; k < p.size(); ++k) {
        const auto [a, b, c] = faces[k];
        Vec3d normal = Cross(p[b] - p[a], p[c] - p[a]);
        normal *= FastInverseRoot(normal.LengthSquared());
        if (const double height = Dot(normal, p[k] - p[a]); height < least)
            nearest = k, least = height, way = normal;
    }
    p[nearest] -= way * (2 * (least + FLT_EPSILON));
    return GetDeformation(p);
}

// The forces are worked out from strain and stress. That takes half the work of a 12 x 12 stiffness matrix,
// and no memory for one.
TireTetrahedron::Positions TireTetrahedron::GetForces() const {
    const Vec3d& origin = vertices[0]->position;
    const Vec3d a = rotation.TransposeTimes(vertices[1]->position - origin),
                b = rotation.TransposeTimes(vertices[2]->position - origin),
                c = rotation.TransposeTimes(vertices[3]->position - origin);
    const Vec3d ga = gradients.Row(0), gb = gradients.Row(1), gc = gradients.Row(2);
    const Vec3d alongX = a * ga.x + b * gb.x + c * gc.x, alongY = a * ga.y + b * gb.y + c * gc.y,
                alongZ = a * ga.z + b * gb.z + c * gc.z;

    const Vec3d stretch(alongX.x - 1, alongY.y - 1, alongZ.z - 1);
    const double bulk = lambda * (stretch.x + stretch.y + stretch.z);
    const double xy = mu * (alongX.y + alongY.x), yz = mu * (alongY.z + alongZ.y),
                 zx = mu * (alongZ.x + alongX.z);
    const Matrix33d stress{{{bulk + 2 * mu * stretch.x, xy, zx},
                            {xy, bulk + 2 * mu * stretch.y, yz},
                            {zx, yz, bulk + 2 * mu * stretch.z}}};
    const Vec3d fa = rotation * (stress * ga), fb = rotation * (stress * gb), fc = rotation * (stress * gc);
    return {fa + fb + fc, -fa, -fb, -fc};
}

void TireTetrahedron::AddForces() const {
    const Positions forces = GetForces();
    for (size_t k = 0; k < forces.size(); ++k) vertices[k]->force += forces[k];
}

Vec3d TireTetrahedron::GetForceOn(const TireMeshPoint& vertex) const {
    return GetForces()[size_t(std::ranges::find(vertices, &vertex) - vertices.begin())];
}

void TireMeshCell::Init(const std::array<TireMeshPoint*, 8>& corners, const Elasticity& elasticity) {
    constexpr size_t cuts[10][4] = {{0, 1, 2, 4}, {1, 2, 3, 7}, {1, 2, 4, 7}, {1, 4, 5, 7}, {2, 4, 6, 7},
                                    {3, 5, 7, 6}, {0, 5, 4, 6}, {0, 3, 5, 6}, {0, 3, 2, 6}, {1, 0, 3, 5}};
    Elasticity half = elasticity;
    half.youngsModulus /= 2;
    for (size_t i = 0; i < tetrahedra.size(); ++i) {
        const auto [a, b, c, d] = cuts[i];
        tetrahedra[i].Init({corners[a], corners[b], corners[c], corners[d]}, half);
    }
}

void TireMeshCell::AddLumpedMass(double density) const {
    for (const TireTetrahedron& tetrahedron : tetrahedra) {
        // Each tetrahedron has four vertices, and the cell is cut into tetrahedra in two ways at once.
        const double share = density * tetrahedron.GetVolume() / 8;
        for (TireMeshPoint* const vertex : tetrahedron.vertices) vertex->SetMass(vertex->mass + share);
    }
}
