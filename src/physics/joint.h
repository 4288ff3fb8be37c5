// What all constraint types but the contact share: bodies, parameters and the work on their rows. A type only
// says how its rows lie at the bodies' present pose.
#pragma once

#include "physics/constraint.h"

namespace pTavik {

// Which bodies a type takes.
enum class BodyKinds { pointPoint, rigidPoint, rigidRigid, threeRigid, fourRigid };

enum class OriOffset { none, fixed, adjustable };

struct JointSpecials {
    OriOffset oriOffset = OriOffset::none;
    double restError = 0;
    bool solvesLocation = true;
};

struct JointType {
    std::string_view name;
    BodyKinds bodies;
    int rows;
    bool isotropic;    // one set of parameters serves all rows
    uint64_t scalars;  // a bit for each parameter that it has
    uint8_t vectors;
    JointSpecials special = {};
};

class pmJoint : public pmBaseConstraint {
  public:
    pmJoint(int number, const JointType& description);

    int GetType() const override { return typeNumber; }
    bool BindFourBodies(pmRigidBody& a, pmRigidBody& b, pmRigidBody& c, pmRigidBody& d, double step) override;
    bool BindThreeBodies(pmRigidBody& a, pmRigidBody& b, pmRigidBody& c, double step) override;
    bool BindPointPoint(pmPointMass& a, pmPointMass& b, double step) override;
    bool BindRigidPoint(pmRigidBody& a, pmPointMass& b, double step) override;
    bool BindRigidRigid(pmRigidBody& a, pmRigidBody& b, double step) override;
    std::span<pmRow> GetRows() override { return {rows.data(), size_t(type.rows)}; }

    bool SetOriOffset(const Matrix33d& offset) override;
    std::optional<Matrix33d> GetOriOffset() const override;
    bool SetScalarParam(int number, double value) override;
    std::optional<double> GetScalarParam(int number) const override;
    bool SetVectorParam(int number, const Vec3d& value) override;
    std::optional<Vec3d> GetVectorParam(int number) const override;

    pmRigidBody* GetBodyARigid() const override { return rigid[0]; }
    pmPointMass* GetBodyAPoint() const override { return rigid[0] ? nullptr : points[0]; }
    pmRigidBody* GetBodyBRigid() const override { return rigid[1]; }
    pmPointMass* GetBodyBPoint() const override { return rigid[1] ? nullptr : points[1]; }
    pmRigidBody* GetBodyC() const override { return rigid[2]; }
    pmRigidBody* GetBodyD() const override { return rigid[3]; }

    void PrepareRows() override;
    void IterateMotion() override;
    void IterateLocation() override;

  protected:
    // Errors and parts of all rows at the present pose.
    virtual void ComputeRows() = 0;
    virtual void SetGeometryDefaults() {}
    virtual void AdvanceAngles() {}  // only types that count turns need it
    virtual std::optional<double> GetAngle(int) const { return {}; }
    virtual bool SetAngle(int, double) { return false; }
    // The error at or below which a row pushes the bodies back.
    virtual double GetLowestError(int row) const { return SettingsOf(row).minError; }

    // Settings of a row, in N and m, or in N m and rad for a row that turns.
    struct RowSettings {
        double springRate = 0, damperRate = 0, motor = 0, minForce = 0, maxForce = 0;
        double minError = 0, maxError = 0, autoError = 0, breakability = 0;
    };
    RowSettings& SettingsOf(int row) { return settings[type.isotropic ? 0 : size_t(row)]; }
    const RowSettings& SettingsOf(int row) const { return settings[type.isotropic ? 0 : size_t(row)]; }

    bool IsBound() const { return points[0] != nullptr; }
    bool CanWork() const { return IsBound() && stepLength > 0 && std::isfinite(stepLength); }
    bool Has(int scalar) const { return type.scalars >> scalar & 1; }
    // Adds a body's part to a row.
    void AddPart(int row, int body, const Vec3d& linear, const Vec3d& angular);
    void BeginRow(int row, double error);
    Vec3d GetOffset(int body) const;  // from the body's centre to its anchor, in world axes
    Vec3d GetAnchor(int body) const { return points[size_t(body)]->position + GetOffset(body); }
    Vec3d GetAxisA(int i) const { return rigid[0]->orientation * axesA[size_t(i)]; }

    const JointType& type;
    std::array<Vec3d, 3> axesA;
    Vec3d axisB;
    std::array<Vec3d, 3> offsets;
    Matrix33d oriOffset;
    double weight = 0.5, ratio = 1;
    std::array<RowSettings, 3> settings;
    std::array<pmRow, 3> rows;
    std::array<pmRigidBody*, 4> rigid{};

  private:
    bool Bind(std::initializer_list<pmPointMass*> bodies, std::initializer_list<pmRigidBody*> rigidOnes,
              double step);
    double* FindRowSetting(int number);
    double GetSoftness(const RowSettings& row) const;
    void BreakRows();
    void MoveErrorBound(RowSettings& row, bool upper, double to) const;
    void AdjustErrors(int row);
    void SetLimits(int row);

    const int typeNumber;
    std::array<pmPointMass*, 4> points{};
    double stepLength = 0;
    uint8_t stability = 15;
    bool isoBreakLimit = false, locationSolving = true;
    uint8_t counter = 0;
};

}  // namespace pTavik
