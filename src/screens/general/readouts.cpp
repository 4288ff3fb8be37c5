/*
 * Sets a check box from a key lookup, hiding it while a carousel scrolls, and paints a half-filled
 * bar.
 */
#include "screens/general/readouts.h"

#include "content/catalogue/trackcatalogue.h"
#include "foundation/keyvalue.h"
#include "screens/menustate.h"
#include "ui/drawing/drawing.h"

void Options_ReadOnlyCheckBox::UpdateCheckBox() {
    SetVisible(!menuState.CarouselScrolling);
    ShowChecked(FindKeyInTrees(key, GetSeasonRacesNode(), FindSeasonNode()) != nullptr);
}

void Options_PictureProgressBar::Draw() {
    constexpr uint32_t white = 0xFFFFFF, fill = 0x48AAB3;
    // The outline stands outside the rectangle that is filled.
    DrawOutline({left - 3, top - 3, right + 2, bottom + 2}, white);
    FillRect({left, top, left + Width() / 2, bottom}, fill);
}
