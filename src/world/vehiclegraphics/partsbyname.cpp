// Finds the pieces of a vehicle's model by their names: wheels, wings, cockpit, driver, wipers.
#include <bit>

#include "foundation/text.h"
#include "input/controller.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclefittings.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

// Fills a VehicleGraphics and its fittings from the named instances below a loaded model.
// ModelSurvey::Run goes from the body to the wheels, then to loose parts, cockpit, driver,
// accessories and lights, and finally measures the whole. The order matters: extra tyres are
// placed relative to wheels already captured, and the final bounds include the parts found before.
// The graphics keep plain pointers into the model, so it has to outlive them or be surveyed again.
constexpr const char* tyreNames[] = {"LFTIRE", "RFTIRE", "LRTIRE", "RRTIRE"};
constexpr const char* spindleNames[] = {"LFSPINDLE", "RFSPINDLE", "LRSPINDLE", "RRSPINDLE"};
constexpr const char* wiperNames[] = {"WIPER", "WIPERLEFT", "WIPERFIGHT", "WIPERREAR"};

// Mixes the raw bits of each vertex position of the collision meshes into one number. The rotation
// and the multiplication make the order of the vertices count, unsigned overflow simply wraps, and
// a model without such meshes gives 0.
int32_t ComputeCollisionChecksum(const Instance& body) {
    uint32_t sum = 0;
    for (const auto& mesh : body.meshes)
        if (mesh->flags & Mesh::collisionTarget)
            for (const MeshVertex& vertex : mesh->vertices)
                for (int axis = 0; axis < 3; ++axis)
                    sum = (std::rotl(sum, 5) ^ std::bit_cast<uint32_t>(vertex.position[axis])) * 0x9E3779B1u;
    return int32_t(sum);
}

// All names are looked up here, once, so that no frame has to.
class ModelSurvey {
  public:
    // The fittings must already exist, because they are dereferenced here.
    ModelSurvey(VehicleGraphics& result, Instance& model)
        : graphics(result), fittings(*result.fittings), info(fittings.info), body(model) {}

    void Run() {
        body.Show();
        graphics.body.Capture(&body);
        graphics.bodyBounds = Measure(body);
        graphics.checksum = ComputeCollisionChecksum(body);
        for (size_t i = 0; i < graphics.wheels.size(); ++i) FindWheel(i);
        FindLooseParts();
        FindCockpit();
        FindDriver();
        FindAccessories();
        fittings.lights.Find(*body.scene, body);
        MeasureModel();
    }

  private:
    Instance* Find(std::string_view name) const { return body.scene->FindInstance(name, &body); }

    static MeshBounds Measure(const Instance& instance) {
        // A model part without vertices has empty bounds, which would spoil later sums; a box of
        // zero size at the origin takes their place.
        const MeshBounds bounds = ComputeMeshBounds(instance);
        return bounds.IsEmpty() ? MeshBounds{{}, {}} : bounds;
    }

    void FindWheel(size_t i) {
        constexpr float markShare = 0.3675f;  // of the tyre's width
        WheelGraphics& wheel = graphics.wheels[i];
        Instance *tyre = Find(tyreNames[i]), *spindle = Find(spindleNames[i]);
        // Has to come before the captures, so that they record the poses after the recentring.
        RecentreWheel(tyre, spindle, info.wheelOffsets[i]);
        wheel.tyre.Capture(tyre);
        wheel.spindle.Capture(spindle);
        // A wheel without a spindle mesh still needs a spindle pose, and borrows the tyre's.
        if (!spindle) wheel.spindle.SetPose(wheel.tyre.position, wheel.tyre.orientation);
        FindGlowMeshes(wheel);
        wheel.tyrePosition = wheel.tyre.position;
        // Reset first, so that a missing tyre leaves a box of zero size and not the one of an
        // earlier model.
        wheel.tyreBounds = {{}, {}};
        if (!tyre) return;
        wheel.tyreBounds = Measure(*tyre);
        // A tyre 0.4 m wide leaves marks 0.147 m wide.
        wheel.markWidth = markShare * (wheel.tyreBounds.maximum.x - wheel.tyreBounds.minimum.x);
        tyre->SetTextureAnimationFrame(0);
    }

    static void FindGlowMeshes(WheelGraphics& wheel) {
        const auto glows = [](const MeshPart& part) {
            return TextEqualNoCase(part.material->name, "DISCGLOW");
        };
        size_t found = 0;
        // Spindle meshes come first, and each list is walked from its end; the search stops once
        // the array is full, so this order decides which glows are kept.
        for (const Instance* instance : {wheel.spindle.instance, wheel.tyre.instance})
            for (size_t n = instance ? instance->meshes.size() : 0;
                 n-- > 0 && found < wheel.glowMeshes.size();) {
                Mesh& mesh = *instance->meshes[n];
                if (std::ranges::none_of(mesh.parts, glows)) continue;
                // The glow is shown by the colours of the vertices, which only a deformable mesh can change.
                if (!(mesh.flags & Mesh::deformable)) mesh.SetDeformable(true);
                wheel.glowMeshes[found++] = &mesh;
            }
    }

    void FindLooseParts() {
        graphics.frontWing.Capture(Find("FWING"), true);
        graphics.rearWing.Capture(Find("RWING"), true);
        for (size_t i = 0; i < graphics.debris.size(); ++i)
            graphics.debris[i].Capture(Find(FormatText("DEBRIS%d", int(i))), true);
    }

    void FindCockpit() {
        graphics.visor = Find("VISOR");
        fittings.steeringWheel = Find("WHEEL");
        Instance* cockpit = fittings.cockpit = Find("COCKPIT");
        if (cockpit) {
            // The indices 0, 1 and 2 are left, centre and right, as UpdateCockpitMirrors unpacks
            // them. A mirror that is not found keeps a null mesh, and Apply then does nothing.
            fittings.mirrors[0].Find(*cockpit, "LMIRROR_IN");
            fittings.mirrors[1].Find(*cockpit, "CMIRROR_IN");
            fittings.mirrors[2].Find(*cockpit, "RMIRROR_IN");
        }
        for (size_t i = 0; i < fittings.wipers.size(); ++i) {
            fittings.wipers[i].Find(Find(wiperNames[i]), cockpit);
            fittings.wipers[i].rates = info.wiperMeshRates[i];
        }
        fittings.rainGlass[0].Find(cockpit, info, 0);
        fittings.rainGlass[1].Find(&body, info, 1);
    }

    void FindDriver() {
        fittings.helmet.Init(Find("HELMET"), info);
        DriverFigure& driver = fittings.driver;
        driver.instance = Find("BODY");
        if (!driver.instance) {  // only a driver named "DRIVER" can be animated
            driver.instance = Find("DRIVER");
            if (driver.instance) driver.FindAnimations();
        }
        // The controller's range is the fallback; an animated driver replaces it below.
        fittings.steeringLock = float(controller->steeringWheelRange.maximum);
        const Animation* steer = driver.animations[DriverFigure::steer];
        // There is one step fewer than there are frames: 31 frames at 12 degrees each give a lock
        // of 360. A single frame has no step, so it does not count.
        if (steer && steer->file->frameCount >= 2 && info.steeringDegreesPerFrame > 0)
            fittings.steeringLock = float(steer->file->frameCount - 1) * info.steeringDegreesPerFrame;
    }

    void FindAccessories() {
        fittings.flaps[0].Init(Find("FRONTFLAP"), info.flaps[0]);
        fittings.flaps[1].Init(Find("REARFLAP"), info.flaps[1]);
        fittings.suspension = Find("SUSPENSION");
        fittings.backfire.instance = Find("BACKFIRE");
        // This goes through direct children only, unlike the lookups by exact name above, because
        // here part of a name is enough. When several match as chain or haze, the last one wins.
        for (const auto& child : body.children) {
            // At least one frame, since Chain::Update takes the remainder by this count.
            if (ContainsNoCase(child->name, "chain"))
                fittings.chain = {child.get(), std::max(child->GetAnimatedFrameCount(), 1)};
            if (ContainsNoCase(child->name, "heat_fx")) fittings.heatHaze.instance = child.get();
            if (ContainsNoCase(child->name, "AUX") && ContainsNoCase(child->name, "TIRE")) AddAuxTyre(*child);
        }
    }

    void AddAuxTyre(Instance& tyre) {
        constexpr size_t most = 8;
        // Further extra tyres are ignored and stay where the model has them.
        if (fittings.auxTyres.size() == most) return;
        // The loop starts at 1 because the left front wheel is the default, also for a name that
        // matches no wheel.
        size_t wheel = 0;
        for (size_t i = 1; i < std::size(tyreNames); ++i)
            if (ContainsNoCase(tyre.name, tyreNames[i])) wheel = i;
        // Stored relative to the wheel's tyre, which FindWheel must have captured by now.
        fittings.auxTyres.push_back({&tyre, wheel, tyre.GetPosition() - graphics.wheels[wheel].tyrePosition});
    }

    void MeasureModel() {
        // Starts from the body and grows, so the body's own bounds stay as they were.
        graphics.modelBounds = graphics.bodyBounds;
        for (const WheelGraphics& wheel : graphics.wheels)
            if (wheel.spindle.instance) AddPartToBounds(*wheel.spindle.instance, graphics.modelBounds);
        for (int i = 0; i < Vehicle::partCount; ++i) {
            const VehiclePart& part = graphics.GetPart(i);
            // Parts before firstBodyPart count even when hidden; later ones count only while
            // visible.
            if (part.instance && (part.visible || i < Vehicle::firstBodyPart))
                AddPartToBounds(*part.instance, graphics.modelBounds);
        }
    }

    VehicleGraphics& graphics;
    VehicleGraphics::Fittings& fittings;
    const CockpitInfo& info;
    Instance& body;
};

}  // namespace

// The survey holds references to both arguments but lives just for this call.
void FindPartsByName(VehicleGraphics& graphics, Instance& model) { ModelSurvey(graphics, model).Run(); }
