/*
 * Picks a part's label from bits packed into the flags: a single bit chooses between two names, a
 * field of two bits is the index into four.
 */
#include "screens/garage/aerolabels.h"

#include "vehicledata/setup/garagesetup.h"

const char* FindAeroLabel(int index, uint32_t flags) {
    constexpr uint32_t radiatorSize = 0x02, flipUps = 0x80;
    constexpr const char* front[] = {"FRONT DOWNFORCE", "FRONT WING", "FRONT SPLITTER", "FRONT AIR DAM"};
    constexpr const char* rear[] = {"REAR DOWNFORCE", "REAR WING", "REAR SPOILER", "REAR DOWNFORCE"};
    switch (index) {
        case GarageSetup::LeftFenderFlare:
        case GarageSetup::RightFenderFlare:
            return flags & flipUps ? "FLIP UPS" : "FENDER FLARE";
        case GarageSetup::FW:
            // The shift comes before the mask, which keeps the index within 0 to 3: flags of 0x10
            // give 2, "FRONT SPLITTER".
            return front[flags >> 3 & 3];
        case GarageSetup::RW:
            return rear[flags >> 5 & 3];
        case GarageSetup::Radiator:
            return flags & radiatorSize ? "RADIATOR SIZE" : "GRILLE TAPE";
        default:
            return nullptr;
    }
}
