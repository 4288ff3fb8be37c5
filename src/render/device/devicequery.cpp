/*
 * Runs questions to the graphics device through a fixed cycle of Begin, End and GetResult, and
 * keeps the list of them that the render device owns. The issued flag guards the cycle: Begin sets
 * it, End demands it, and only a result that was really read, or Release, clears it. A step out of
 * turn gives an engine error and leaves the state as it was.
 */
#include "render/device/devicequery.h"

#include "foundation/engineerror.h"
#include "foundation/text.h"
#include "render/renderdevice.h"

namespace {
int FailQuery(const char* what, const std::string& name) {
    SetEngineError(-1, "%s %s", what, name.c_str());
    return -1;
}
}  // namespace

int DeviceQuery::Create(std::string_view newName, platform::QueryKind newKind,
                        platform::GraphicsDevice* device) {
    if (!device) {
        SetEngineError(-1, "No HW device available for creating device query");
        return -1;
    }
    // An empty name keeps the one the query already has; a longer one is cut to 63 characters.
    if (!newName.empty()) name = newName.substr(0, maxNameLength);
    kind = newKind;
    issued = false;
    return CreateObject(*device);
}

int DeviceQuery::CreateObject(platform::GraphicsDevice& device) {
    // The stored kind is used, so a query can get a new object without being named again.
    query = device.CreateQuery(kind);
    if (query) return 0;
    SetEngineError(-1, "Query type for %s not available", name.c_str());
    return -1;
}

int DeviceQuery::Begin() {
    if (!query) return FailQuery("No hw query object for", name);
    if (issued) return FailQuery("Query already issued for", name);
    // Only an occlusion query is begun on the device. For other kinds just the flag is set, yet
    // End still insists on it.
    if (NeedsBegin() && !query->Begin()) {
        SetEngineError(-1, "Error issuing query begin.");
        return -1;
    }
    issued = true;
    return 0;
}

int DeviceQuery::End() {
    if (!query) return FailQuery("No hw query object for", name);
    if (!issued) return FailQuery("No pending query for", name);
    if (query->End()) return 0;
    SetEngineError(-1, "Error issuing query end.");
    return -1;
}

std::optional<uint64_t> DeviceQuery::GetResult(bool flush) {
    if (!query || !issued) {
        FailQuery(query ? "No pending query for" : "No hw query object for", name);
        return std::nullopt;
    }
    const std::optional<uint64_t> result = query->GetResult(flush);
    // Without a result the flag stays, so the caller can ask again later.
    if (result) issued = false;
    return result;
}

void DeviceQuery::Release() {
    query.reset();
    issued = false;
}

// --- the device's list ----------------------------------------------------------------------------

DeviceQuery* RenderDevice::CreateQuery(std::string_view name, platform::QueryKind kind) {
    auto query = std::make_unique<DeviceQuery>();
    if (!graphics || query->Create(name, kind, drawing) != 0) return nullptr;
    // The list holds pointers to the queries, so the returned address stays valid when the list
    // grows.
    return queries.emplace_back(std::move(query)).get();
}

DeviceQuery* RenderDevice::FindQuery(std::string_view name) {
    // Names may occur twice: the query made first is found.
    for (const auto& query : queries)
        if (TextEqualNoCase(query->name, name)) return query.get();
    return nullptr;
}

// A null or unknown pointer matches nothing, so a name that is not found can be passed on from
// DestroyQueryByName.
void RenderDevice::DestroyQuery(DeviceQuery* query) {
    std::erase_if(queries, [&](const auto& known) { return known.get() == query; });
}
void RenderDevice::DestroyQueryByName(std::string_view name) { DestroyQuery(FindQuery(name)); }

// --- the raster -----------------------------------------------------------------------------------
// No adapter of this platform tells which line its monitor draws.

int RenderDevice::GetScanLine() { return -1; }
// Returns at once, so callers get no pacing from it.
void RenderDevice::WaitForVerticalBlank(bool, bool) {}
