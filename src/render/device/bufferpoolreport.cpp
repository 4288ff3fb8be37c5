// The text report of the buffer pools, for developers.
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "render/device/bufferpools.h"
#include "render/engine.h"
#include "render/renderdevice.h"
#include "scene/scene.h"

namespace {

// The whole set of kinds is compared, not single bits, so a buffer with any other mix of kinds
// shows as "Unknown". "Wrld Dyn" has eight characters and just fills the type column of the
// report.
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
// With this overload the template below can call TypeOf for both buffer types.
std::string TypeOf(const IndexBuffer&) { return "Index"; }

// A buffer that one instance owns has that instance as its key. The instance may be gone already: so the key
// is only compared, never followed.
std::string OwnerOf(const void* key) {
    std::string name = "None";
    // The lambda gets itself as an argument because it has no name to call itself by. It walks the
    // instances depth first, children included.
    const auto search = [&](const auto& self, const std::vector<std::unique_ptr<Instance>>& list) -> void {
        for (const auto& instance : list) {
            if (instance.get() == key) name = instance->name;
            self(self, instance->children);
        }
    };
    // A null key gives "None" without a search, and so does a key that matches no living instance.
    if (key)
        for (const auto& scene : GetSceneList())
            search(search, scene->moveables), search(search, scene->statics);
    return name;
}

template <class BufferType>
std::string ReportPool(const char* name, const std::vector<BufferType*>& pool) {
    std::string text = FormatText("%s: %d\n", name, int(pool.size()));
    if (!pool.empty()) {
        std::string line(68, '-');
        line += '\n';
        text += "Type     Owner            Refs     Size     Used     %Used     \n" + line;
        const auto row = [&](const std::string& type, const std::string& owner, int references, int size,
                             int used) {
            // A buffer without capacity counts as 0 percent, which avoids a division by zero. A
            // fill of 32768 in a capacity of 131072 gives 25.0.
            const float share = size > 0 ? 100.0f * float(used) / float(size) : 0;
            text += FormatText("%-8s %-16s %-8d %-8d %-8d %-.1f", type.c_str(), owner.c_str(), references,
                               size, used, share);
        };
        int references = 0, size = 0, used = 0;
        for (const BufferType* buffer : pool) {
            // A negative count is shown as 0, so it cannot lower the total.
            const int count = std::max(buffer->references, 0);
            row(TypeOf(*buffer), OwnerOf(buffer->key), count, buffer->capacity, buffer->fill);
            // The row leaves its line open, because the totals row below gets its unused part
            // appended on the same line.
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
    (void)WriteBinaryFile("VidmemReport.txt", text);  // a report that cannot be written is no failure
}
