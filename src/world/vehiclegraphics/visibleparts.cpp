// Which pieces of a vehicle are drawn, by where the camera is.
#include "camera/cameramanager.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "racecontrol/steward.h"
#include "scene/scene.h"
#include "sound/vehiclesound.h"
#include "vehicle/vehicle.h"
#include "world/render.h"
#include "world/vehiclegraphics/vehiclefittings.h"

namespace {

void Show(Instance* instance, bool withChildren = false) {
    if (instance) instance->SetVisibility(1, 1, withChildren);
}
void Hide(Instance* instance, bool withChildren = false) {
    if (instance) instance->SetVisibility(0, 0, withChildren);
}
// Parts that have come off are passed over, so a change of view doesn't touch them here. An
// attached part always has an instance.
void Show(const VehiclePart& part) {
    if (part.attached) part.instance->Show();
}
void Hide(const VehiclePart& part) {
    if (part.attached) part.instance->Hide();
}

// Applies one view to a vehicle. The exterior starts with everything shown and takes pieces away;
// the other views hide everything and bring back what they need. The body's instance must not be
// null, because the constructor dereferences it.
class ViewModeSwitch {
  public:
    explicit ViewModeSwitch(VehicleGraphics& vehicle)
        : graphics(vehicle), fittings(*vehicle.fittings), body(*vehicle.body.instance) {}

    void ShowExterior() {
        Show(&body, true);
        body.scene->SetTrackingInstanceByName("WORLDREF", &body);
        Hide(fittings.cockpit, true);
        Hide(graphics.visor, true);
        if (!AreWheelsOn())
            for (const WheelGraphics& wheel : graphics.wheels) Hide(wheel.tyre);

        const int32_t view = cameraManager->GetViewType();
        // On-board cameras use the exterior model but hear the sound from inside. This holds only
        // for the vehicle being viewed.
        const bool onBoard =
            graphics.IsViewed() &&
            (view == ViewType::tvCockpit || (view >= ViewType::onboard && view <= ViewType::threeSeater));
        HearFrom(onBoard);
        // For a camera attached as the TV cockpit, the rear wing and rear tyres go unless bit 0 of
        // the setting asks for them.
        if (onBoard && cameraManager->GetAttachedKind() == AttachedKind::tvCockpit &&
            !(playerFile->selfInTVRearview & 1)) {
            Hide(graphics.rearWing);
            Hide(graphics.wheels[2].tyre), Hide(graphics.wheels[3].tyre);
        }
        FollowWithReflections(true);
        if (!graphics.driverShown) Hide(fittings.helmet.instance), Hide(fittings.driver.instance);
        // Showing the body with its children also revealed pieces that the loaded model keeps
        // hidden.
        for (const VehiclePart& part : graphics.debris)
            if (!part.visible) Hide(part);
        // The model has separate pieces for the whole and the damaged state. Both were shown with
        // the body, so the set that doesn't apply is hidden.
        Hide(graphics.AnyPartDetached() ? fittings.whileWhole : fittings.onceDamaged);
    }

    void ShowCockpit() {
        const PlayerFile& profile = *playerFile;
        HideAll();
        // Any nonzero value leaves out the body and the cockpit and keeps the front wheels; bit 0
        // adds the front suspension. The value 2 thus shows wheels and spindles alone.
        if (profile.partialCockpitView != 0) {
            ShowFrontWheels();
            if (profile.partialCockpitView & 1) ShowSuspension(2);
            return;
        }
        body.Show();
        FollowWithReflections(false);
        Show(graphics.frontWing);
        if (profile.selfInCockpitRearview & 1) ShowRear();
        if (fittings.info.frontWheelsInCockpit) ShowFrontWheels(), ShowSuspension(2);
        // The profile's choice applies only to a vehicle driven on this machine; others show the
        // moving wheel.
        const int32_t steering =
            graphics.controlMode == localPhysics ? profile.steeringWheel.current : movingWheel;
        // This relies on the order of the enum: values below noWheelOrArms show driver and wheel,
        // and those above it the wheel alone.
        if (steering < noWheelOrArms) Show(fittings.driver.instance);
        if (steering != noWheelOrArms) Show(fittings.steeringWheel);
        Show(fittings.cockpit, true);
        Show(graphics.visor, true);
        ShowDamage();
    }

    void ShowTvCockpit() {
        HideAll();
        body.Show();
        FollowWithReflections(false);
        if (playerFile->selfInTVRearview & 1) ShowRear();
        Show(graphics.frontWing);
        ShowFrontWheels();
        ShowSuspension(4);
        Show(fittings.driver.instance);
        Show(fittings.steeringWheel);
        Show(fittings.cockpit, true);
        Hide(graphics.visor, true);
        for (const VehiclePart& part : graphics.debris)
            if (part.visible) Show(part);
        ShowDamage();
    }

    void ShowNothing() {
        HideAll();
        // Turns on again the reflection faces that an inside view may have switched off.
        FollowWithReflections(true);
    }

    // In a private session, the parts that have come off other vehicles are hidden, too.
    void ShowLooseParts() {
        // The second flag follows the slot, so loose parts are not drawn for a vehicle that isn't
        // shown.
        for (int i = 0; i < Vehicle::partCount; ++i)
            if (const VehiclePart& part = graphics.GetPart(i); part.IsDetached())
                part.instance->SetVisibility(1, graphics.slot->shown, true);
    }

  private:
    // The body itself stays in the scene, so that some of its children can be shown again.
    void HideAll() {
        Hide(&body, true);
        body.SetVisibility(1, 0);
        HearFrom(true);
    }

    // Tells the vehicle's sound where it is heard from, but only when that has changed. When a part comes
    // off, the view is applied again, and that must not silence the blow.
    void HearFrom(bool inside) {
        VehicleSound& sound = *graphics.slot->vehicle->sound;
        if (sound.IsInside() != inside) sound.SetInside(inside);
    }

    // Wheels that are off count as on while the crew is hidden, so that the vehicle doesn't stand
    // without tyres and nobody working on it.
    bool AreWheelsOn() const { return graphics.wheelsOn || !graphics.crewShown; }
    void ShowTyre(size_t wheel) {
        if (AreWheelsOn()) Show(graphics.wheels[wheel].tyre);
    }
    void ShowFrontWheels() {
        for (const size_t wheel : {0, 1}) ShowTyre(wheel), Show(graphics.wheels[wheel].spindle);
    }
    void ShowRear() {
        Show(graphics.rearWing);
        ShowTyre(2), ShowTyre(3);
    }
    // The front wheels come first, so a count of 2 shows the front suspension and 4 shows all of
    // it.
    void ShowSuspension(size_t wheelCount) {
        Show(fittings.suspension);
        for (size_t wheel = 0; wheel < wheelCount; ++wheel) Show(fittings.deformation.suspension[wheel]);
    }
    void ShowDamage() { Show(graphics.AnyPartDetached() ? fittings.onceDamaged : fittings.whileWhole); }

    // Lets the reflections on the paint follow this vehicle. From inside, two sides of the reflected
    // surroundings are never seen.
    void FollowWithReflections(bool allFaces) {
        // The mapper is found by one fixed name, so only the viewed vehicle may claim it;
        // otherwise the last vehicle to change its view would take the reflections.
        ReflectionMapper* mapper =
            graphics.IsViewed() ? body.scene->FindReflectionMapper("REFMAP0") : nullptr;
        if (!mapper) return;
        mapper->SetTrackingInstance(&body);
        for (const int face : {5, 3}) mapper->SetFaceEnabled(face, allFaces);
    }

    VehicleGraphics& graphics;
    VehicleGraphics::Fittings& fittings;
    Instance& body;
};

}  // namespace

// Applies the view for the camera's mode, or nothing at all when the slot isn't shown. Unless
// forced, a repeated mode returns early.
void VehicleGraphics::SetVehicleViewMode(VehicleViewMode mode, bool force) {
    if (!slot->shown) mode = VehicleViewMode::nothing;
    if (mode == viewMode && !force) return;
    // The mode is stored even without a body, so applying the same mode once a body exists takes
    // `force`.
    viewMode = mode;
    if (!body.instance) return;
    render->ForgetVisibleVehicles();

    ViewModeSwitch change(*this);
    switch (mode) {
        case VehicleViewMode::exterior:
            change.ShowExterior();
            break;
        case VehicleViewMode::cockpit:
            change.ShowCockpit();
            break;
        case VehicleViewMode::tvCockpit:
            change.ShowTvCockpit();
            break;
        case VehicleViewMode::nothing:
            change.ShowNothing();
            break;
    }
    // The views above show or hide the body's children wholesale, so the backfire is set again
    // afterwards by whether it has started.
    fittings->backfire.start > 0 ? Show(fittings->backfire.instance) : Hide(fittings->backfire.instance);
    SetVehicleShadows();
    // Makes the next lights update apply the head lamp switch again, even if it hasn't changed.
    fittings->lights.ForgetHeadLights();
    // Comes after the view, so that its setting for loose parts is the one that stands.
    if (steward->rules.privateSession) change.ShowLooseParts();
}
