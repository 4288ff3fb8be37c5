// The colours that tell drivers apart.
#include "ui/drivercolours.h"

#include <vector>

#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"

namespace {

// Colours that are next to each other in the table are hard to tell apart, so successive slots get colours
// from places that lie far apart.
uint32_t PickColour(const std::vector<uint32_t>& table, uint32_t slot) {
    constexpr uint64_t stride = 17;
    return table[(slot + uint64_t(1)) * stride % table.size()];
}

void WriteColourList(const std::vector<uint32_t>& table) {
    constexpr uint32_t slots = 104;
    std::string list;
    for (uint32_t slot = 0; slot < slots; ++slot) {
        const uint32_t colour = PickColour(table, slot);
        list += FormatText("Slot%03d: %2d %2d %2d\n", int(slot), uint8_t(colour >> 16), uint8_t(colour >> 8),
                           uint8_t(colour));
    }
    if (!WriteBinaryFile(MakePath(Folder::log, "devcolorbyslot.txt"), list))
        TRACE(2, "Cannot write the list of the drivers' colours");
}

// All colours that differ from white by no more than a few steps.
std::vector<uint32_t> BuildTable() {
    constexpr uint32_t levels = 6, step = 0x11, furthestSquared = 30;
    std::vector<uint32_t> table;
    for (uint32_t red = 0; red < levels; ++red)
        for (uint32_t green = 0; green < levels; ++green)
            for (uint32_t blue = 0; blue < levels; ++blue) {
                const uint32_t squared = red * red + green * green + blue * blue;
                if (squared > 0 && squared <= furthestSquared)
                    table.push_back(0xFFFFFFFF - (red << 16 | green << 8 | blue) * step);
            }
    WriteColourList(table);
    return table;
}

}  // namespace

uint32_t GetDevColourBySlot(uint32_t slot) {
    static const std::vector<uint32_t> table = BuildTable();
    return PickColour(table, slot);
}

uint32_t GetDevColourForName(std::string_view name) {
    constexpr size_t counted = 3;
    if (name.size() <= counted) return 0xFF000000;
    uint32_t sum = 0;
    for (const uint8_t character : name.substr(0, counted))
        sum += character >= 'A' ? character - 'A' : character;
    return GetDevColourBySlot(sum);
}
