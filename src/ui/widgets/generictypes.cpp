#include "ui/widgets/generictypes.h"

#include <algorithm>
#include <array>

#include "foundation/text.h"
#include "ui/widgets/checkbox.h"
#include "ui/widgets/dropdown.h"
#include "ui/widgets/movie.h"
#include "ui/widgets/pagetimer.h"
#include "ui/widgets/picture.h"
#include "ui/widgets/scenedisplay.h"
#include "ui/widgets/scrollbox.h"
#include "ui/widgets/scrollingselect.h"
#include "ui/widgets/slider.h"
#include "ui/widgets/tabnavbar.h"
#include "ui/widgets/text.h"
#include "ui/widgets/textinputbox.h"

namespace {

constexpr struct GenericType {
    std::string_view name;
    GizmoPointer (*make)();
} genericTypes[] = {
    {"Generic_Button_Normal", MakeGizmo<Options_ClickButton>},
    {"Generic_Button_Toggle", MakeGizmo<Options_ToggleButton>},
    {"Generic_Slider", MakeGizmo<Options_SliderBar>},
    {"Generic_Text_Align_Left", MakeGizmo<Options_Text, Justify::left>},
    {"Generic_Text_Align_Center", MakeGizmo<Options_Text, Justify::centre>},
    {"Generic_Text_Align_Right", MakeGizmo<Options_Text, Justify::right>},
    {"Generic_Text_Box", MakeGizmo<Options_TextBox>},
    {"Generic_Text_InputBox", MakeGizmo<Options_TextInputBox>},
    {"Generic_SelectBox", MakeGizmo<Options_ScrollingSelect>},
    {"Generic_ThreeColoredBorder", MakeGizmo<Options_ThreeLineOpenTopBox>},
    {"Generic_Static_Picture", MakeGizmo<Options_Picture>},
    {"Generic_Animation", MakeGizmo<Options_Animation_Gizmo>},
    {"Generic_DropDownMenu", nullptr},  // scripts may still name this type, but it makes no widget
    {"Generic_DropDownMenuSpinBox", MakeGizmo<Options_DropDownSpinBox>},
    {"Generic_ToolTipGizmo", MakeGizmo<Options_ToolTip>},
    {"Generic_BinkAnimation", MakeGizmo<Options_BinkAnimation>},
    {"Generic_BinkAnimButton", MakeGizmo<Options_BinkAnimButton>},
    {"Generic_3DObjectGizmo", MakeGizmo<Options_SceneDisplay>},
    {"Generic_ScrollBox", MakeGizmo<Options_ScrollBox>},
    {"Generic_CheckBox", MakeGizmo<Options_CheckBox>},
    {"Generic_DropDown", MakeGizmo<Options_DropDown>},
    {"Generic_Tab_NavBar", MakeGizmo<Options_TabNavBar>},
    {"Generic_Bouncer", MakeGizmo<Options_Bouncer>},
};

GizmoPointer (*FindMaker(std::string_view typeName))() {
    for (const GenericType& type : genericTypes)
        if (TextEqualNoCase(type.name, typeName)) return type.make;
    return nullptr;
}

}  // namespace

bool CanCreateGenericGizmo(std::string_view typeName) { return FindMaker(typeName) != nullptr; }

GizmoPointer CreateGenericGizmo(std::string_view typeName) {
    const auto make = FindMaker(typeName);
    return make ? make() : nullptr;
}

std::span<const std::string_view> GetGenericTypeNames() {
    static constexpr auto names = [] {
        std::array<std::string_view, std::size(genericTypes)> list;
        std::ranges::transform(genericTypes, list.begin(), &GenericType::name);
        return list;
    }();
    return names;
}
