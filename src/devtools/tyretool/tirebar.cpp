// The tyre tool's bar: every setting, button and result of the tool.
#include "devtools/harness/barbuilder.h"
#include "devtools/tyretool/tiretool.h"
#include "foundation/units.h"

using platform::BarVariable;
using Model = QuasiStaticTireModel;

namespace {

// The model keeps volumes in cubic metres and pressures in pascals; the bar shows litres and
// kilopascals.
constexpr double litresPerCubicMetre = 1000, pascalsPerKilopascal = 1000;

// The bar shows stored / unit - zero.
BarVariable InUnits(double& stored, double unit, double zero = 0) {
    // The setter is the exact inverse, with zero counted in shown units. With unit 1 and zero
    // 273.15, a stored 293.15 shows as 20, and typing 30 stores 303.15. The variable keeps a
    // reference to the stored value, which must outlive the bar.
    return BarVariable::With<double>([&stored, unit, zero] { return stored / unit - zero; },
                                     [&stored, unit, zero](double shown) { stored = (shown + zero) * unit; });
}

// Rounds a value that is to stay the same while another one is dragged: rounding errors would make it creep.
double Rounded(double value, double step) { return std::round(value / step) * step; }

// The table holds references into the rig, so each entry shows the current value whenever it is
// read. TireTestRig::Mount loads a new tyre into the same tire object, which keeps these
// references good after a reload.
void AddRigResults(BarBuilder& entries, const TireTestRig& rig) {
    const RigidRingTire::Powers& powers = rig.tire.powers;
    const struct {
        const char* name;
        const double& value;
        double sign = 1;
    } results[] = {{"Vertical Force (N)", rig.force.y},
                   {"Long Force (N)", rig.force.z, -1},
                   {"Lat Force (N)", rig.force.x},
                   {"Aligning Torque (Nm)", rig.torque.y},
                   {"Overturning Torque (Nm)", rig.torque.z, -1},
                   {"Roll Resist Torque (Nm)", rig.torque.x},
                   {"Bristle Vertical Power (W)", powers.normalDamping},
                   {"Bristle In-Plane Power (W)", powers.tangentialDamping},
                   {"Bristle Sliding Power (W)", powers.sliding},
                   {"Ring Damping Power (W)", powers.ringDamping}};
    // Each lambda copies its row, because the table ends with this function; the reference inside
    // the copy still leads to the rig. Adding 0 matters for the rows with sign -1: a force of 0.0
    // becomes -0.0, and 0 + -0.0 is 0.0.
    for (const auto& result : results)
        entries.Number(result.name, "precision=2",
                       [result] { return 0 + result.sign * result.value; });  // never "-0"
}

void AddShape(BarBuilder& entries, Model& model) {
    // The model is a reference parameter, so capturing it by reference leads to the tool's own
    // model and not to something that ends with this function. The volume is taken from one
    // section or from all, as the symmetric test is on or off.
    const auto airVolume = [&] { return model.CavityVolume(model.solver.oneSection) * litresPerCubicMetre; };
    // airVolume is a local and is therefore copied into the lambda. The beads enclose the air and
    // the rim's share: 25 L of air and a RimVolume of 0.012 cubic metres show 37 L. Without mesh
    // points it shows 0.
    entries.Number("Bead Enclosed Volume (L)", "precision=4", [&, airVolume] {
        return model.points.empty() ? 0 : airVolume() + model.RimVolume * litresPerCubicMetre;
    });
    entries.Add("Rim Volume (L)", InUnits(model.RimVolume, 1 / litresPerCubicMetre),
                "min=0.0 max=100.0 precision=4 step=0.1");
    entries.Number("Current Air Volume (L)", "precision=4", airVolume);
    entries.Add("Cross Section Nodes",
                BarVariable::With<uint32_t>([&] { return uint32_t(model.nodes.size()); }));
    // The axle runs along x, so a point's radius comes from y and z alone: y = 0.18 and z = 0.24
    // give 0.3 m, whatever x is. An empty mesh gives 0.
    entries.Number("Peak Radius (m)", "precision=6", [&] {
        double peak = 0;
        for (const TireMeshPoint& point : model.points)
            peak = std::max(peak, std::hypot(point.position.y, point.position.z));
        return peak;
    });
    entries.Number("Load (N)", "precision=4", [&] { return model.TotalGroundForce(); });
    entries.Vector("Ground Force * (N)", "precision=4", [&] { return model.GroundForceVector(); });
    entries.Vector("Ground Torque * (Nm)", "precision=4", [&] { return model.GroundForceMoment(); });
}

void AddMasses(BarBuilder& entries, const Model& model) {
    // One row for each body whose mass properties are shown, as pointers to the model's methods. A
    // further row adds a full set of four entries, provided its methods have the same signatures.
    const struct {
        std::string name;
        double (Model::*mass)() const;
        Vec3d (Model::*centre)() const, (Model::*inertia)() const, (Model::*turn)() const;
    } shares[] = {{"Total", &Model::ComputeTotalMass, &Model::CentreOfMass, &Model::ComputeTotalInertia,
                   &Model::MeanRotation},
                  {"Ring", &Model::ComputeRingMass, &Model::RingCentre, &Model::ComputeRingInertia,
                   &Model::RingMeanRotation}};
    for (const auto& share : shares) {
        entries.Separator();
        // bind_front copies the method pointer and the model's address, so the entry does not
        // depend on the table, which is gone when the bar is drawn.
        entries.Vector(share.name + " CG * (m)", "precision=7", std::bind_front(share.centre, &model));
        entries.Number(share.name + " Mass (kg)", "precision=6", std::bind_front(share.mass, &model));
        entries.Vector(share.name + " Inertia * (kgm^2)", "precision=6",
                       std::bind_front(share.inertia, &model));
        // The rotation comes in radians, so it needs a lambda to convert it instead of a plain
        // binding. The method pointer is copied for the same reason as above.
        entries.Vector(share.name + " Ori * (deg)", "precision=5",
                       [&model, turn = share.turn] { return (model.*turn)() * degreesPerRadian; });
    }
}

void AddStiffnesses(BarBuilder& entries, const Model& model) {
    // The numbers are places counted from RigidRingLookup::stiffness in the lookup header, so they
    // must follow its layout. Pitch, for example, is read at stiffness + 7.
    constexpr std::pair<const char*, size_t> stiffnesses[] = {{"Stiffness X/X", 0},
                                                              {"Stiffness Y/Y & Z/Z", 2},
                                                              {"Stiffness Pitch/Pitch", 7},
                                                              {"Stiffness Yaw/Yaw & Roll/Roll", 10}};
    entries.Separator();
    for (const auto& [name, place] : stiffnesses)
        entries.Number(name, "precision=5", [&model, index = RigidRingLookup::stiffness + place] {
            // Only the index is fixed when the bar is built; the value is looked up at each
            // reading and so follows a changed header.
            return model.LookupHeaderValue(index);
        });
}

void AddGas(BarBuilder& entries, Model& model) {
    Model::Conditions& conditions = model.conditions;
    // Gauge pressure is the absolute cavity pressure less the ambient one: 301325 Pa inside and
    // 101325 Pa outside show 200 kPa.
    const auto getGauge = [&] {
        return (model.CavityPressure(model.solver.oneSection) - conditions.ambientPressure) /
               pascalsPerKilopascal;
    };
    // The model takes absolute pressure, which cannot fall below a vacuum. With 101325 Pa outside,
    // a gauge pressure of -200 kPa would come to -98675 Pa and is set to 0.
    const auto setGauge = [&](double kPa) {
        model.SetGasPressure(std::max(kPa * pascalsPerKilopascal + conditions.ambientPressure, 0.0));
    };
    entries.Number(
        "Ambient Pressure (kPa)", "min=0.0 max=10000.0 precision=3 step=0.1",
        [&] { return conditions.ambientPressure / pascalsPerKilopascal; },
        [&model, getGauge, setGauge](double kPa) {
            // The gauge pressure is read before the ambient one changes and put back afterwards.
            // At 200 kPa gauge, going from 100 to 90 kPa outside moves the absolute pressure from
            // 300 to 290 kPa; left at 300, the gauge would jump to 210.
            const double gauge = getGauge();
            model.SetAmbientPressure(kPa * pascalsPerKilopascal);
            setGauge(Rounded(gauge, 1e-5));
        });
    // Read straight from the conditions but written through the model's method, as is the carcass
    // temperature below. Binding the field directly would bypass that method.
    entries.Flag(
        "Hold Pressure Constant", [&] { return conditions.constantPressure; },
        [&](bool on) { model.SetConstantPressure(on); });
    entries.Number("Tire Gauge Pressure (kPa)", "min=-10000.0 max=10000.0 precision=3 step=0.1", getGauge,
                   setGauge);
    constexpr std::string_view temperatures = "min=-40.0 max=1000.0 precision=4 step=0.1";
    entries.Add("Air Cavity Temp (C)", InUnits(conditions.gasTemperature, 1, celsiusZero), temperatures);
    entries.Number(
        "Carcass Temp (C)", temperatures, [&] { return conditions.carcassTemperature - celsiusZero; },
        [&](double celsius) { model.SetCarcassTemperature(celsius + celsiusZero); });
}

void AddLoads(BarBuilder& entries, Model::Conditions& conditions) {
    entries.Add("Quasi Rotation (rad/s)", BarVariable::Of(conditions.spin),
                "min=-1000.0 max=1000.0 precision=4 step=0.1");
    Vec3d& normal = conditions.groundNormal;
    // The ground is the plane of points whose dot product with the normal equals groundOffset, so
    // this is its height at x = 0. With a normal.y of 0.5, an offset of -0.15 means a height of
    // -0.3 m. The camber limits of 80 degrees keep normal.y above 0.17, and so the division away
    // from zero.
    const auto getHeight = [&] { return conditions.groundOffset / normal.y; };
    const auto setHeight = [&](double height) { conditions.groundOffset = normal.y * height; };
    entries.Number("Surface Height (m)", "min=-2.0 max=0.0 precision=6 step=0.001", getHeight, setHeight);
    entries.Number(
        "Surface Camber (deg)", "min=-80.0 max=80.0 precision=4 step=0.1",
        [&] { return std::atan2(normal.x, normal.y) * degreesPerRadian; },
        [&normal, getHeight, setHeight](double degrees) {
            // The height must be read with the old normal and set again with the new one, so that
            // the ground turns about its point below the middle of the tyre. From 0 to 60 degrees
            // at -0.3 m the offset goes from -0.3 to -0.15; an unchanged offset would drop the
            // ground to -0.6 m.
            const double height = getHeight();
            normal = {std::sin(degrees / degreesPerRadian), std::cos(degrees / degreesPerRadian), 0};
            setHeight(Rounded(height, 1e-9));
        });

    entries.Separator();
    // Shows a load vector and writes one axis at a time, leaving the other two alone. The load is
    // a field of the conditions, so the reference stays good after this helper returns.
    const auto addLoad = [&entries](std::string_view names, Vec3d& load) {
        entries.Vector(
            names, "precision=2 min=-100000 max=100000 step=10", [&load] { return load; },
            [&load](int axis, double value) { load[axis] = value; });
    };
    addLoad("Ring Test Force * (N)", conditions.externalForce);
    addLoad("Ring Test Torque * (Nm)", conditions.externalTorque);
    entries.Add("Use Orig Pos For Torque", BarVariable::Of(conditions.loadAtReferenceGeometry));
}

}  // namespace

// Entries go into the group opened last, so the order of the calls is the layout of the bar. They
// hold references to fields of the tool or its this pointer, so the tool must neither move nor end
// while the bar is in use.
void TireTool::BuildBar() {
    platform::ToolBar& bar = *platform::NewToolBar(barName);
    bar.Define("", "refresh=0.05 alpha=170 position='25 45' size='305 810' valueswidth='100' label='TGM'");
    BarBuilder entries(bar);

    entries.Group("Realtime Test Parameters");
    AddRigSwitches(entries);
    AddRigSettings(entries);
    entries.Group("Realtime Test Results");
    AddRigResults(entries, rig);

    entries.Group("I/O");
    entries.Add("File Name", BarVariable::Of(fileName));
    entries.Button("Load File", [this] { LoadFile(); });
    entries.Button("Save File", [this] { SaveFile(); });

    entries.Group("Quasi Static Model");
    entries.Add("Display 3D", BarVariable::Of(display3D));
    AddShape(entries, model);
    AddMasses(entries, model);
    AddStiffnesses(entries, model);

    entries.Group("Quasi Static Testing");
    AddGas(entries, model);
    AddLoads(entries, model.conditions);
    AddIterations(entries);
    AddAutomation(entries);
}

void TireTool::AddRigSwitches(BarBuilder& entries) {
    entries.Add("Run Physics", BarVariable::Of(rig.runPhysics));
    // Continuous running is switched off as well, so the rig halts after the step.
    // TireTestRig::Step then takes one step of 1 / sampleRate, 1 ms at a rate of 1000, whatever
    // the time multiplier.
    entries.Button("Run Single Timestep", [this] { rig.singleStepPending = true, rig.runPhysics = false; });
    entries.Add("Sample Rate", BarVariable::Of(rig.sampleRate), "min=1 max=10000 step=1");
    entries.Add("Time Mult", BarVariable::Of(rig.timeMultiplier), "min=0.001 max=100 step=0.001");
    // The flag is written before the reload, because Mount saves both switches and restores them
    // after loading the tyre.
    const auto addSwitch = [&](std::string_view name, bool& flag) {
        entries.Flag(
            name, [&flag] { return flag; }, [this, &flag](bool on) { flag = on, ReloadTire(); });
    };
    addSwitch("Thermodynamics", rig.tire.thermodynamics);
    addSwitch("Rigid Ring Dynamics", rig.tire.ringDynamics);
    // Switching on needs nothing more, as the rig reads the flag at each step. Switching off sets
    // the spin to itself: with the axle along x, an angular velocity of (-32, 0.5, 0) reads as
    // spin 32 and is written back as (-32, 0, 0).
    const auto setFreeRolling = [this](bool on) {
        rig.freeRolling = on;
        if (on) return;
        rig.SetSpin(rig.GetSpin());  // takes away what the rim turned about other axes than its axle
        ReloadTire();
    };
    entries.Flag(
        "Free Rolling", [this] { return rig.freeRolling; }, setFreeRolling);
    constexpr std::string_view coefficients = "min=0.0001 max=4.000 step=0.01 precision=4";
    entries.Add("Static Coeff", BarVariable::Of(rig.staticFriction), coefficients);
    entries.Add("Sliding Coeff", BarVariable::Of(rig.slidingFriction), coefficients);
}

// Adds the settings of the rig. A change of any of them mounts a fresh tyre.
void TireTool::AddRigSettings(BarBuilder& entries) {
    constexpr const char *speeds = "min=-200 max=200 step=0.01 precision=2",
                         *sizes = "min=0.01 max=1.50 step=0.001 precision=4",
                         *angles = "min=-90 max=90 step=0.1 precision=3",
                         *gas = "min=0 max=1000 step=0.1 precision=3";
    // Makes a variable from a getter and a setter of the rig. Several of these entries are views
    // of the same rim motion: a new rotation, for example, also changes the slip ratio that is
    // shown.
    const auto of = [this](auto get, auto set) {
        return BarVariable::With<double>(std::bind_front(get, &rig), std::bind_front(set, &rig));
    };
    const struct {
        const char *name, *definition;
        BarVariable variable;
    } settings[] = {
        {"Long Vel (m/s)", speeds, of(&TireTestRig::GetForwardVelocity, &TireTestRig::SetForwardVelocity)},
        {"Lat Vel (m/s)", speeds, of(&TireTestRig::GetSidewaysVelocity, &TireTestRig::SetSidewaysVelocity)},
        {"Rotation (rad/s)", "min=-500 max=500 step=0.01 precision=2",
         of(&TireTestRig::GetSpin, &TireTestRig::SetSpin)},
        {"Rotation (m/s)", speeds, of(&TireTestRig::GetSurfaceSpeed, &TireTestRig::SetSurfaceSpeed)},
        {"Nominal Radius (m)", sizes, BarVariable::Of(rig.nominalRadius)},
        {"Width (m)", sizes, BarVariable::Of(rig.width)},
        {"Deflection (m)", "min=0.0 max=1.50 step=0.001 precision=4",
         of(&TireTestRig::GetDeflection, &TireTestRig::SetDeflection)},
        {"Slip Angle (deg)", angles, of(&TireTestRig::GetSlipAngle, &TireTestRig::SetSlipAngle)},
        {"Slip Ratio (%)", "min=-100 max=100 step=0.1 precision=3",
         of(&TireTestRig::GetSlipRatio, &TireTestRig::SetSlipRatio)},
        {"Camber (deg)", angles, of(&TireTestRig::GetCamber, &TireTestRig::SetCamber)},
        {"Gauge Pressure (kPa)", gas, InUnits(rig.gaugePressure, pascalsPerKilopascal)},
        {"Temperature (C)", gas, InUnits(rig.temperature, 1, celsiusZero)}};
    for (const auto& setting : settings) {
        BarVariable reloading = setting.variable;
        // The old setter is copied into the lambda before it is replaced, so the new one calls the
        // original and not itself. It must run before ReloadTire, since mounting takes the radius,
        // pressure and temperature from the rig's fields.
        reloading.set = [this, set = reloading.set](const platform::BarValue& value) {
            set(value), ReloadTire();
        };
        entries.Add(setting.name, reloading, setting.definition);
    }
}

void TireTool::AddIterations(BarBuilder& entries) {
    Model::Solver& solver = model.solver;
    // The choices must be defined before the entry that names them. Their order has to follow the
    // values of forceBased and pointByPoint, which also index iterationCounts.
    DefineNumberedChoices("IterationEnum", {"Force-Based", "Point-by-Point"});
    entries.Separator();
    entries.Flag(
        "Symmetric Test", [&solver] { return solver.oneSection; },
        [this](bool on) { model.SetOneSectionMode(on, true); });
    entries.Add("Iteration Type", BarVariable::Of(iterationType).From("IterationEnum"));
    entries.Add("Adaptive Velocity Damper", BarVariable::Of(solver.adaptiveDamping));
    entries.Add("User DT Multiplier", BarVariable::Of(solver.timeStepMultiplier),
                "precision=2 min=0.01 max=1.50 step=0.01");
    entries.Add("Velocity Damper (Force)", BarVariable::Of(solver.damping),
                "precision=7 min=0.9 max=1.0 step=0.00001");
    entries.Add("Convergence Mult (Point)", BarVariable::Of(solver.overRelaxation),
                "precision=2 min=1.0 max=1000.0 step=0.01");
    entries.Add("Iterations Per Frame", BarVariable::Of(iterationsPerFrame), "min=0 max=1000");
    // Sets the iterations per frame to 0, so that the result of this one iteration stays to be
    // looked at.
    entries.Button("Perform One Iteration", [this] { PerformIteration(), iterationsPerFrame = 0; });
    // This and the next entry work out the residual anew at each reading; one shows its sum, the
    // other its largest part.
    entries.Number("Convergence Criteria", "precision=3",
                   [this] { return model.ForceResidual(model.solver.oneSection, true).sum; });
    entries.Number("Peak Criteria", "precision=7",
                   [this] { return model.ForceResidual(model.solver.oneSection, false).largest; });
    // as_const passes the counts as constants, so the bar can show them but not change them.
    entries.Add("Force-Based Iterations", BarVariable::Of(std::as_const(iterationCounts)[forceBased]));
    entries.Add("Point-by-Point Iterations", BarVariable::Of(std::as_const(iterationCounts)[pointByPoint]));
}

void TireTool::AddAutomation(BarBuilder& entries) {
    entries.Separator();
    entries.Number("Percent Done", "precision=3 max=100.0", [this] { return model.ConvergencePercent(); });
    entries.Add("Run Automated", BarVariable::Of(runAutomated));
    entries.Add("Automated Test Index", BarVariable::With<uint32_t>([this] { return automatedTestIndex; },
                                                                    [this](uint32_t index) {
                                                                        // The count is asked for at each change, because it
                                                                        // depends on the model's current lookup. With 12
                                                                        // jobs, 50 becomes 12; the count itself is an
                                                                        // accepted index.
                                                                        automatedTestIndex = std::min(
                                                                            index, model.LookupJobCount());
                                                                    }));
    entries.Add("Num Automated Tests",
                BarVariable::With<uint32_t>([this] { return model.LookupJobCount(); }));
}
