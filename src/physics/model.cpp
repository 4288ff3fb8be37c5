// The articulated model at work: its links, stepping and moving.
#include "physics/model.h"

#include "foundation/text.h"

void pmModelJoint::UpdateLinks() {
    positiveLink->worldOffset = positiveBody->orientation * positiveLink->localOffset;
    negativeLink->worldOffset = negativeBody->orientation * negativeLink->localOffset;
}

void pmModelHinge::UpdateLinks() {
    positiveLink->worldPerpendicular1 = positiveBody->orientation * positiveLink->perpendicular1;
    positiveLink->worldPerpendicular2 = positiveBody->orientation * positiveLink->perpendicular2;
    // The negative body takes over the positive body's perpendiculars, made square to its own axis.
    const Vec3d& axis = negativeLink->axis;
    // The cross products with the axis drop the part that lies along it. With axis (0, 0, 1) and
    // first (0.8, 0, 0.6), perpendicular2 becomes (0, 0.8, 0) and perpendicular1 (0.8, 0, 0).
    const Vec3d first = negativeBody->orientation.TransposeTimes(positiveLink->worldPerpendicular1);
    negativeLink->perpendicular2 = Cross(axis, first);
    negativeLink->perpendicular1 = Cross(negativeLink->perpendicular2, axis);
    negativeLink->worldPerpendicular1 = negativeBody->orientation * negativeLink->perpendicular1;
    negativeLink->worldPerpendicular2 = negativeBody->orientation * negativeLink->perpendicular2;
}

// Works from the bodies' present orientations, so the links need no update before the call.
Vec3d pmModelHinge::AxisError() const {
    return RotationVectorBetween(negativeBody->orientation * negativeLink->axis,
                                 positiveBody->orientation * positiveLink->axis);
}

void pmModelBar::UpdateLinks() {
    positiveLink->worldOffset = positiveBody->orientation * positiveLink->localOffset;
    negativeLink->worldOffset = negativeBody->orientation * negativeLink->localOffset;
    // Needs both world offsets from just above. The two links share one direction, from the
    // negative end to the positive one.
    positiveLink->direction = negativeLink->direction =
        ((positiveBody->position + positiveLink->worldOffset) -
         (negativeBody->position + negativeLink->worldOffset))
            .Normalized();
}

// Turns the local offsets itself instead of reading worldOffset, so ResetLinks can call it before
// UpdateLinks.
void pmModelBar::ResetLength() {
    const Vec3d from = negativeBody->position + negativeBody->orientation * negativeLink->localOffset;
    const Vec3d to = positiveBody->position + positiveBody->orientation * positiveLink->localOffset;
    positiveLink->restLength = negativeLink->restLength = (to - from).Length();
}

pmModelBody* pmModel::FindBody(std::string_view name) {
    for (pmModelBody& body : bodies)
        if (TextEqualNoCase(body.name, name)) return &body;
    return nullptr;
}

// Unnamed bars are passed over, so an empty name finds nothing.
pmModelBar* pmModel::FindBar(std::string_view name) {
    for (pmModelBar& bar : bars)
        if (!bar.name.empty() && TextEqualNoCase(bar.name, name)) return &bar;
    return nullptr;
}

void pmModel::UpdateLinks() {
    ForEachRecord([](auto& record, int) { record.UpdateLinks(); });
}

void pmModel::ClearForces() {
    for (pmModelBody& body : bodies) body.force = body.torque = {};
}

void pmModel::StepExplicit(double step) {
    for (pmModelBody& body : bodies) body.StepExplicit(step);
}

void pmModel::StepSemiImplicit(double step) {
    for (pmModelBody& body : bodies) body.StepSemiImplicit(step);
}

// Every body takes its step, even after one has returned a small scale. Results of 1 and 0.4 give
// 0.4; without bodies it is 1.
double pmModel::StepFromSaved(double step) {
    double scale = 1;
    for (pmModelBody& body : bodies) scale = std::min(scale, body.StepFromSaved(step));
    return scale;
}

void pmModel::RestoreSaved() {
    for (pmModelBody& body : bodies) body.RestoreSaved();
}

void pmModel::MoveConnected(const pmModelBody& body, const Vec3d& position, const Vec3d& angles,
                            bool connectedOnly) {
    std::vector<char> moved(bodies.size(), !connectedOnly);
    // The index comes from the address, so `body` and the records' bodies must be elements of
    // `bodies`.
    const auto mark = [&](const pmModelBody* of) -> char& { return moved[size_t(of - bodies.data())]; };
    mark(&body) = true;
    // Spreads the marks along the records until a whole pass adds none, since a record may be
    // visited before the one that reaches its bodies. Not needed when all are marked from the
    // start.
    for (bool again = connectedOnly; again;) {
        again = false;
        ForEachRecord([&](const pmModelRecord& record, int) {
            char &a = mark(record.positiveBody), &b = mark(record.negativeBody);
            if (record.released || a == b) return;
            a = b = true;
            again = true;
        });
    }

    Matrix33d target;
    target.SetEuler(angles);
    // The old position and the turn are worked out before the loop, because `body` is itself among
    // the bodies changed there.
    const Vec3d oldPosition = body.position;
    const Matrix33d turn = target * Transposed(body.orientation);
    for (size_t i = 0; i < bodies.size(); ++i) {
        if (!moved[i]) continue;
        // Turns each body about the old position. The given body has offset 0 there, so it lands
        // exactly on `position`.
        bodies[i].position = turn * (bodies[i].position - oldPosition) + position;
        bodies[i].SetOrientationEuler((turn * bodies[i].orientation).GetEuler());
    }
}
