// The tool bar for the materials: how strongly they mirror at a low angle.
#include "foundation/text.h"
#include "render/textures/texturestage.h"
#include "scene/material.h"
#include "world/editor/weatherbars.h"

using platform::BarVariable;
using platform::ToolBar;

namespace {

using Fresnel = std::array<float*, 3>;  // minimum, maximum, exponent

// A group of three numbers. Its material may go with a vehicle at any time, so it is looked for by its name.
void AddFresnel(ToolBar& bar, const Material& material, const std::string& name, const char* kind,
                const char* group, const std::function<Fresnel(Material&)>& locate) {
    const auto find = [wanted = material.FullName(), locate]() -> Fresnel {
        for (const auto& listed : GetMaterialLibrary().materials)
            if (listed->FullName() == wanted) return locate(*listed);
        return {};
    };
    for (size_t i = 0; const char* part : {"Min", "Max", "Exp"}) {
        const auto get = [find, i] { return find()[i] ? *find()[i] : 0; };
        const auto set = [find, i](float value) {
            if (float* const number = find()[i]) *number = value;
        };
        const std::string label = FormatText("%s Fres %s", kind, part), entry = name + "." + label;
        if (!bar.AddVariable(entry, BarVariable::With<float>(get, set),
                             i++ < 2 ? " min=0 max=5 step=0.01 " : " min=0 max=100 step=0.1 "))
            return;  // another material of that name is listed
        bar.SetParameter(entry, "label", label);
        bar.SetParameter(entry, "group", name);
    }
    bar.Define(name, FormatText(" group='%s' opened=false ", group));
}

}  // namespace

void CreateMaterialBar() {
    constexpr int bumpKind = 2, reflectingKinds[] = {4, 11, 13, 16};
    ToolBar* const bar = platform::NewToolBar(materialBarName);
    if (!bar) return;
    bar->Define("", " label='Mat Props' position='0 0' help='edit fresnel mats.' iconify ");
    for (const auto& material : GetMaterialLibrary().materials)
        for (int n = 0; n < material->GetStageCount(); ++n) {
            const auto ofMaterial = [](Material& m) { return Fresnel{&m.env.a, &m.env.b, &m.env.c}; };
            const auto ofStage = [n](Material& m) {
                TextureStage* const stage = m.GetStage(n);
                return stage ? Fresnel{&stage->envA, &stage->envB, &stage->envC} : Fresnel();
            };
            const int kind = material->GetStage(n)->kind;
            if (kind == bumpKind)
                AddFresnel(*bar, *material, material->name, "Spec", "fresnel specular", ofMaterial);
            if (std::ranges::count(reflectingKinds, kind))
                AddFresnel(*bar, *material, material->name + " ", "Ref", "fresnel reflect", ofStage);
        }
    if (bar->ListEntries().empty()) bar->Define("", "hide");  // an empty bar would only be in the way
}
