// Draws the physics editor's model; what has its bar open stands out in another colour.
#include "devtools/physicseditor/objectbars.h"
#include "devtools/physicseditor/pictures.h"
#include "devtools/physicseditor/ptool.h"

void pTool::UpdateAndDraw() {
    // A body counts as open when a bar is found under its current name.
    const auto colorOf = [](const EditedBody& edited) {
        return uint32_t(FindBodyBar(NameOf(edited)) ? edited.rep.Highlight : edited.rep.Color);
    };
    for (const auto& edited : model.bodies) DrawBody(edited->body, edited->rep, colorOf(*edited));

    for (const auto& edited : model.constraints) {
        if (!edited->IsActive()) continue;
        const ConstraintGraphicsRep& rep = edited->rep;
        ConstraintColors colors{uint32_t(FindConstraintBar(NameOf(*edited)) ? rep.Highlight : rep.Color)};
        const pTavik::pmEnds ends = GetEnds(*edited->constraint);
        // An end attached to one of the model's bodies takes that body's present colour,
        // highlighted or not. An end that matches none, such as one on the static world, keeps
        // what ConstraintColors was constructed with.
        for (const auto& body : model.bodies)
            for (size_t end = 0; end < ends.size(); ++end)
                if (ends[end] == &body->body) colors.ends[end] = colorOf(*body);
        DrawConstraint(*edited->constraint, rep, colors);
    }
}
