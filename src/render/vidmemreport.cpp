// The text report of the buffer pools, for developers.
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "render/bufferpools.h"
#include "render/engine.h"
#include "render/renderdevice.h"
#include "scene/instance.h"

namespace {

std::string TypeOf(const VertexBuffer& buffer) {
    const char* name = "Unknown";
    switch (buffer.kinds) {
        case worldVertices:
            name = "Wrld";
            break;
        case screenVertices:
            name = "Scrn";
            break;
        case worldBumpVertices:
            name = "Bump";
            break;
        case standardVertices:
            name = "Std";
            break;
        case slVertices:
            name = "SL";
            break;
        default:
            break;
    }
    return std::string(name) + (buffer.flags & dynamicBuffer ? " Dyn" : "");
}
std::string TypeOf(const IndexBuffer&) { return "Index"; }

template <class BufferType>
std::string ReportPool(const char* name, const std::vector<BufferType*>& pool) {
    std::string text = FormatText("%s: %d\n", name, int(pool.size()));
    if (!pool.empty()) {
        std::string line(68, '-');
        line += '\n';
        text += "Type     Owner            Refs     Size     Used     %Used     \n" + line;
        const auto row = [&](const std::string& type, const char* owner, int references, int size, int used) {
            const float share = size > 0 ? 100.0f * float(used) / float(size) : 0;
            text += FormatText("%-8s %-16s %-8d %-8d %-8d %-.1f", type.c_str(), owner, references, size, used,
                               share);
        };
        int references = 0, size = 0, used = 0;
        for (const BufferType* buffer : pool) {
            // The key of a buffer that is not everybody's is the instance that it belongs to.
            const auto* owner = static_cast<const Instance*>(buffer->key);
            const int count = std::max(buffer->references, 0);
            row(TypeOf(*buffer), owner ? owner->name.c_str() : "None", count, buffer->capacity, buffer->fill);
            text += "\n";
            references += count, size += buffer->capacity, used += buffer->fill;
        }
        text += line;
        row("Totals:", "", references, size, used);
        text += FormatText(" (Unused: %d)\n", size - used);
    }
    return text + "\n\n";
}

}  // namespace

void WriteVidmemReport(const RenderDevice& device) {
    const BufferPools& pools = *device.pools;
    const std::string text = ReportPool("Static Vertex", pools.staticVertices) +
                             ReportPool("Dynamic Vertex", pools.dynamicVertices) +
                             ReportPool("Static Index", pools.staticIndices) +
                             ReportPool("Dynamic Index", pools.dynamicIndices);
    (void)WriteWholeFile("VidmemReport.txt", text);  // a report that cannot be written is no failure
}
