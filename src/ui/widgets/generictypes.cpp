#include "ui/widgets/generictypes.h"

#include <algorithm>
#include <array>

#include "foundation/text.h"
#include "ui/widgets/bouncer.h"
#include "ui/widgets/checkbox.h"
#include "ui/widgets/dropdown.h"
#include "ui/widgets/movie.h"
#include "ui/widgets/picture.h"
#include "ui/widgets/scenedisplay.h"
#include "ui/widgets/scrollbox.h"
#include "ui/widgets/scrollingselect.h"
#include "ui/widgets/slider.h"
#include "ui/widgets/tabnavbar.h"
#include "ui/widgets/text.h"
#include "ui/widgets/textinputbox.h"

namespace {

template <class Widget, auto... arguments>
GizmoPointer Make() {
    return std::make_unique<Widget>(arguments...);
}

constexpr struct GenericType {
    std::string_view name;
    GizmoPointer (*make)();
} genericTypes[] = {
    {"Generic_Button_Normal", Make<Options_ClickButton>},
    {"Generic_Button_Toggle", Make<Options_ToggleButton>},
    {"Generic_Slider", Make<Options_SliderBar>},
    {"Generic_Text_Align_Left", Make<Options_Text, Justify::left>},
    {"Generic_Text_Align_Center", Make<Options_Text, Justify::centre>},
    {"Generic_Text_Align_Right", Make<Options_Text, Justify::right>},
    {"Generic_Text_Box", Make<Options_TextBox>},
    {"Generic_Text_InputBox", Make<Options_TextInputBox>},
    {"Generic_SelectBox", Make<Options_ScrollingSelect>},
    {"Generic_ThreeColoredBorder", Make<Options_ThreeLineOpenTopBox>},
    {"Generic_Static_Picture", Make<Options_Picture>},
    {"Generic_Animation", Make<Options_Animation_Gizmo>},
    {"Generic_DropDownMenu", nullptr},  // only its name is left
    {"Generic_DropDownMenuSpinBox", Make<Options_DropDownSpinBox>},
    {"Generic_ToolTipGizmo", Make<Options_ToolTip>},
    {"Generic_BinkAnimation", Make<Options_BinkAnimation>},
    {"Generic_BinkAnimButton", Make<Options_BinkAnimButton>},
    {"Generic_3DObjectGizmo", Make<Options_SceneDisplay>},
    {"Generic_ScrollBox", Make<Options_ScrollBox>},
    {"Generic_CheckBox", Make<Options_CheckBox>},
    {"Generic_DropDown", Make<Options_DropDown>},
    {"Generic_Tab_NavBar", Make<Options_TabNavBar>},
    {"Generic_Bouncer", Make<Options_Bouncer>},
};

}  // namespace

GizmoPointer CreateGenericGizmo(std::string_view typeName) {
    for (const GenericType& type : genericTypes)
        if (type.make && TextEqualNoCase(type.name, typeName)) return type.make();
    return nullptr;
}

std::span<const std::string_view> GetGenericTypeNames() {
    static constexpr auto names = [] {
        std::array<std::string_view, std::size(genericTypes)> list;
        std::ranges::transform(genericTypes, list.begin(), &GenericType::name);
        return list;
    }();
    return names;
}
