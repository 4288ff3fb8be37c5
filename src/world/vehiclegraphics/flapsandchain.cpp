// Moving flaps, and the chain of a car that has one.
#include "world/vehiclegraphics/movingparts.h"

#include <algorithm>

#include "scene/instance.h"
#include "world/vehiclegraphics/vehiclefittings.h"

void FlapAnimator::Init(Instance* flap, const CockpitInfo::FlapChange& byHowMuch) {
    instance = flap;
    change = byHowMuch;
    if (flap) restPosition = flap->GetPosition(), restAngles = flap->GetOrientation();
}

void FlapAnimator::Step(float target, float frameTime) {
    if (current == target) return;
    current = target > current ? std::min(current + frameTime * rateUp, target)
                               : std::max(current - frameTime * rateDown, target);
    if (instance)
        instance->SetPositionAndOrientation(restPosition + change.position * current,
                                            restAngles + change.angles * current);
}

void Chain::Update(float speed, float frameTime) {
    if (!instance) return;
    position = std::fmod(position - frameTime * speed * 10, float(frameCount));
    if (position < 0) position += float(frameCount);
    if (!std::isfinite(position)) position = 0;
    instance->SetTextureAnimationFrame(RoundFloatToInt(position));
}

void VehicleGraphics::SetFlapRates(int flap, float opening, float closing) {
    FlapAnimator& animator = fittings->flaps.at(size_t(flap));
    animator.rateUp = opening, animator.rateDown = closing;
}
